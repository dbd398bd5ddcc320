import * as i18n from '#core/i18n/i18n.ts';
import type {Target} from '#core/sdk/target/Target.ts';

const UIStrings = {
  /** The developer inspects an app. */
  onlyBrowserPages: 'Only browser pages can be recorded and replayed',
} as const;
const str_ = i18n.registerUIStrings('panels/recorder/models/requireBrowserPage', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Throws for apps. They have a main frame, too, but no viewport. */
export async function requireBrowserPage(target: Target): Promise<void> {
  const {cssLayoutViewport} = await target.pageAgent().invoke_getLayoutMetrics();
  if (!cssLayoutViewport) {
    throw new Error(i18nString(UIStrings.onlyBrowserPages));
  }
}
