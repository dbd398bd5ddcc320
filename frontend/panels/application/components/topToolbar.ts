/*
 * Creates the toolbar of a storage page and the buttons in it; both helpers attach what they make
 * before returning it.
 */
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';

/** The toolbar at the top of a storage page. */
export function createTopToolbar(parent: Element): Toolbar {
  const toolbar = parent.appendChild(new Toolbar());
  toolbar.classList.add('top-resources-toolbar');
  toolbar.setAttribute('jslog', `${VisualLogging.toolbar()}`);
  return toolbar;
}

export function addToolbarButton(
  toolbar: Toolbar,
  title: string,
  glyph: string,
  jslogContext: string,
  onClick: () => unknown,
): ToolbarButton {
  const button = new ToolbarButton(title, glyph, undefined, jslogContext);
  // `void` discards the handler's result, so a promise it returns is not awaited.
  button.addEventListener('Click', () => void onClick());
  toolbar.appendToolbarItem(button);
  return button;
}
