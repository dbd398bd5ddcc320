/*
 * Opens the bezier and shadow editors in a popover when the icon of a swatch is clicked. Each
 * change in an editor goes into the swatch first; then the text of the row as rendered is applied
 * to the style. When the popover closes, the row learns whether to commit the edit.
 */
import {userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {StylePropertyTreeElement} from '#panels/elements/styles/StylePropertyTreeElement.ts';
import {AnimationTimingModel} from '#ui/legacy/components/inline_editor/AnimationTimingModel.ts';
import {BezierEditor} from '#ui/legacy/components/inline_editor/BezierEditor.ts';
import type {BezierSwatch} from '#ui/legacy/components/inline_editor/BezierSwatch.ts';
import {CSSShadowEditor} from '#ui/legacy/components/inline_editor/CSSShadowEditor.ts';
import type {CSSShadowSwatch} from '#ui/legacy/components/inline_editor/CSSShadowSwatch.ts';
import {pressByKey} from '#ui/legacy/components/inline_editor/pressByKey.ts';
import {LINEAR_BEZIER} from '#ui/legacy/dom/Geometry.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';
import {SwatchType} from './RendererHost.ts';

const UIStrings = {
  openCubicBezierEditor: 'Open cubic bezier editor',
  openShadowEditor: 'Open shadow editor',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/values/swatchPopovers', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A click on a swatch while an editor is open only closes that editor. Tells whether one was open. */
export function closeOpenPopover(row: StylePropertyTreeElement): boolean {
  const helper = row.parentPane().swatchPopoverHelper();
  // Has to be read before `hide`, since afterwards the popover no longer shows.
  const wasOpen = helper.isShowing();
  helper.hide(true);
  return wasOpen;
}

/** Shows an editor for a declaration, whose changes are kept or taken back when it closes. */
export function showDeclarationEditor(
  row: StylePropertyTreeElement,
  editor: Widget,
  anchor: Element,
  onClosed?: () => void,
): void {
  row
    .parentPane()
    .swatchPopoverHelper()
    .show(editor, anchor, commit => {
      // Runs before the row ends the edit, so the caller has finished its own work by the time the
      // changes are kept or dropped.
      onClosed?.();
      row.endPopoverEdit(commit);
    });
  // The counterpart of `endPopoverEdit` in the callback above, which ends the edit begun here.
  row.beginPopoverEdit();
}

function openOnClick(
  row: StylePropertyTreeElement,
  icon: HTMLElement,
  title: string,
  metric: number,
  createEditor: () => Widget,
): void {
  icon.title = title;
  // Keeps the icon out of the tab order, though scripts can still focus it. Keys pressed on it go
  // to `pressByKey`.
  icon.tabIndex = -1;
  icon.role = 'button';
  icon.addEventListener('keydown', pressByKey);
  icon.addEventListener('mousedown', event => event.consume());
  icon.addEventListener('click', event => {
    event.consume(true);
    userMetrics.swatchActivated(metric);
    // The editor is created only when it will be shown, so each opening starts from the current
    // value of the swatch.
    if (!closeOpenPopover(row)) {
      showDeclarationEditor(row, createEditor(), icon);
    }
  });
}

export class BezierPopoverIcon {
  constructor(row: StylePropertyTreeElement, swatch: BezierSwatch) {
    openOnClick(
      row,
      swatch.iconElement(),
      i18nString(UIStrings.openCubicBezierEditor),
      SwatchType.ANIMATION_TIMING,
      () => {
        // A text that cannot be parsed as a timing function opens the editor with the linear
        // curve.
        const editor = new BezierEditor(AnimationTimingModel.parse(swatch.bezierText()) ?? LINEAR_BEZIER);
        editor.addEventListener('BezierChanged', ({data}) => {
          // Must come before the next line: the property's text is taken from the rendered row,
          // which would still contain the old curve.
          swatch.setBezierText(data);
          void row.applyStyleText(row.renderedPropertyText(), false);
        });
        return editor;
      },
    );
  }
}

export class ShadowSwatchPopoverHelper {
  /** `redraw` updates the text of the swatch from its model. */
  constructor(row: StylePropertyTreeElement, swatch: CSSShadowSwatch, redraw: () => void) {
    openOnClick(row, swatch.iconElement(), i18nString(UIStrings.openShadowEditor), SwatchType.SHADOW, () => {
      const editor = new CSSShadowEditor();
      editor.element.classList.add('with-padding');
      // The editor receives the swatch's own model, so the listener needs no event data. `redraw`
      // brings the text up to date before the row's text is read.
      editor.setModel(swatch.model());
      editor.addEventListener('ShadowChanged', () => {
        redraw();
        void row.applyStyleText(row.renderedPropertyText(), false);
      });
      return editor;
    });
  }
}
