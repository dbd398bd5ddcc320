import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';

/** For pages that show components outside the whole frontend: the light theme, for good. */
export async function setup(): Promise<void> {
  const setting = {get: () => 'default', addChangeListener: () => {}, removeChangeListener: () => {}};
  ThemeSupport.instance({forceNew: true, setting});
}
