/*
 * Creates a toolbar toggle whose click asks the ElementsPanel to show the given pane, or to show
 * none if that pane is already visible. The choice is made at each click from pane.isShowing(), so
 * it also holds after the pane was closed by other means.
 */
import {ToolbarToggle} from '#ui/legacy/toolbar/ToolbarToggle.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {ElementsPanel} from '../ElementsPanel.ts';

/** A button for the Styles toolbar that opens and closes a pane below it. */
export function createPaneToggle(title: string, glyph: string, jslogContext: string, pane: Widget): ToolbarToggle {
  const button = new ToolbarToggle(title, glyph, undefined, undefined, false);
  button.element.setAttribute('jslog', `${VisualLogging.toggleSubpane(jslogContext).track({click: true})}`);
  button.element.style.setProperty('--dot-toggle-top', '12px');
  button.element.style.setProperty('--dot-toggle-left', '18px');
  button.addEventListener('Click', () =>
    ElementsPanel.instance().showToolbarPane(pane.isShowing() ? null : pane, button),
  );
  return button;
}
