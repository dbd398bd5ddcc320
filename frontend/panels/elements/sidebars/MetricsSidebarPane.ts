/*
 * Draws the box model of the current element as nested boxes, whose values come from the computed
 * style and can be edited after a double click. A change in the CSS model rebuilds the whole
 * diagram, except during an edit. An edit converts the typed text to a CSS value and writes it to
 * the inline style, at each step of a number and again on commit, or takes its writes back on
 * cancel. Writes and reverts queue in one mutex, and the diagram is refreshed after the last of
 * them. Hovering over a box marks it in the diagram and in the page.
 */
import {Mutex} from '#core/common/async/Mutex.ts';
import {PageHighlight} from '#core/common/color/ColorPalettes.ts';
import {Console} from '#core/common/events/Console.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {toFixedIfFloating} from '#core/platform/StringUtilities.ts';
import {DOMModelUndoStack} from '#core/sdk/dom/DOMModelUndoStack.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import {isBeingEdited} from '#ui/legacy/dom/ElementHelpers.ts';
import {Config, InplaceEditor} from '#ui/legacy/editing/InplaceEditor.ts';
import {handleElementValueModifications} from '#ui/legacy/editing/ValueStepping.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {ComputedStyleModel} from '../ComputedStyleModel.ts';
import {ElementsSidebarPane} from '../ElementsSidebarPane.ts';
import styles from './metricsSidebarPane.css?inline';

const UIStrings = {
  onlyAbsoluteSizes: 'For elements with box-sizing: border-box, only absolute content area dimensions can be applied',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/sidebars/MetricsSidebarPane', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

type Box = 'content' | 'padding' | 'border' | 'margin' | 'position';
type Style = ReadonlyMap<string, string>;

/**
 * Shown in place of 0px, or of auto for a position. valueOfInput() translates it back, so the dash
 * may also be typed or left in the field.
 */
const NOTHING = '\u2012';
/**
 * Padding and margin don't apply to these display types. A table cell isn't among them, because it
 * has padding; its missing margin is handled in #buildBoxes().
 */
const WITHOUT_PADDING = /^table-(column|column-group|footer-group|header-group|row|row-group)$/;
const COLORS = {
  content: PageHighlight.Content,
  padding: PageHighlight.Padding,
  border: PageHighlight.Border,
  margin: PageHighlight.Margin,
};

/** The size of border and padding, if the element's width and height include them; else 0. */
function frameSize(style: Style, dimension: string): number {
  const sides = dimension === 'width' ? ['left', 'right'] : ['top', 'bottom'];
  const names =
    style.get('box-sizing') === 'border-box' ? sides.flatMap(side => [`border-${side}-width`, `padding-${side}`]) : [];
  // A missing or non-numeric value parses to NaN and counts as 0. With borders of 1px and paddings
  // of 10px, the width gets 1 + 10 + 1 + 10 = 22.
  return names.reduce((sum, name) => sum + (Number.parseFloat(style.get(name) ?? '') || 0), 0);
}

/** Turns typed text into a CSS value; null for a size that can't be converted. */
function valueOfInput(text: string, box: Box, property: string, style: Style): string | null {
  let value = text.trim().toLowerCase();
  if (!value || value === NOTHING) {
    value = box === 'position' ? 'auto' : '0px';
  } else if (/^[+-]?(\d+|\d*\.\d+)$/.test(value)) {
    // A bare number means pixels: "12" becomes "12px" and "-.5" becomes "-.5px", while "50%" or
    // "auto" stays as typed.
    value += 'px';
  }
  // Only the content size of a border-box element needs converting. Elsewhere, the number in the
  // diagram is the one that the property takes.
  if (box !== 'content' || style.get('box-sizing') !== 'border-box') {
    return value;
  }
  if (!value.endsWith('px')) {
    Console.instance().error(i18nString(UIStrings.onlyAbsoluteSizes));
    return null;
  }
  // The diagram shows the content without its frame, but the width of a border-box includes it.
  // With a frame of 22, typing "100" writes "122px". Text such as "abcpx" gives NaN and is dropped
  // without a message.
  const size = Number(value.slice(0, -2)) + frameSize(style, property);
  return Number.isNaN(size) ? null : `${size}px`;
}

/** The box model of the selected element. Its values are edited in the element's inline style. */
export class MetricsSidebarPane extends ElementsSidebarPane {
  readonly #diagram = this.contentElement.createChild('div', 'metrics');
  /**
   * Shared by all edits in this pane, so what a finished edit still has to write comes before the
   * writes of the next one.
   */
  readonly #writes = new Mutex();
  #highlighted: Box | null = null;
  /**
   * While true, doUpdate() leaves the diagram alone, as replacing it would remove the element that
   * is being edited.
   */
  #isEditing = false;

  constructor(model: ComputedStyleModel) {
    super(model);
    this.registerRequiredCSS(styles);
    this.contentElement.setAttribute('jslog', `${VisualLogging.pane('styles-metrics')}`);
    // The event bubbles, so one listener serves boxes that are rebuilt again and again. The
    // nearest ancestor with a data-box is the innermost box under the pointer, also when the
    // pointer is on a label or a value.
    this.#diagram.addEventListener('mouseover', ({target}) =>
      this.#highlight(((target as Element).closest<HTMLElement>('[data-box]')?.dataset.box as Box | undefined) ?? null),
    );
    this.#diagram.addEventListener('mouseleave', () => this.#highlight(null));
    this.update();
  }

  toggleVisibility(visible: boolean): void {
    this.element.classList.toggle('invisible', !visible);
  }

  override onCSSModelChanged(): void {
    this.update();
  }

  override async doUpdate(): Promise<void> {
    const node = this.node();
    const style =
      node?.nodeType() === Node.ELEMENT_NODE && node.id ? await this.cssModel()?.getComputedStyle(node.id) : null;
    // Checked after the await, because an edit may have begun or another node may have been
    // selected in the meantime. A late style must not be drawn for the wrong node.
    if (this.#isEditing || node !== this.node() || this.staysShown()) {
      return;
    }
    // For a node that isn't an element, or a style without display or position, the list stays
    // empty, which clears the diagram and collapses the pane.
    const boxes = node && style?.get('display') && style.get('position') ? [this.#buildBoxes(node, style)] : [];
    this.#diagram.replaceChildren(...boxes);
    this.element.classList.toggle('collapsed', !boxes.length);
    // The new boxes carry no highlight class yet, though the pointer may still be over one of
    // them.
    this.#paint();
  }

  #buildBoxes(node: DOMNode, style: Style): HTMLElement {
    const createBox = (box: Box): HTMLElement => {
      const element = document.createElement('div');
      element.className = box;
      element.dataset.box = box;
      element.setAttribute('jslog', `${VisualLogging.metricsBox(box).track({hover: true})}`);
      if (box !== 'position') {
        element.style.setProperty('--box-color', COLORS[box].asString('rgba'));
      }
      return element;
    };
    const addValue = (parent: HTMLElement, box: Box, property: string, className: string, text: string): void => {
      const element = parent.createChild('div', `value ${className}`);
      element.textContent = text;
      const keydown = 'Enter|Escape|ArrowUp|ArrowDown|PageUp|PageDown';
      element.setAttribute('jslog', `${VisualLogging.value(property).track({dblclick: true, change: true, keydown})}`);
      element.addEventListener('dblclick', () => this.#startEditing(element, node, box, property, style));
    };
    const size = (dimension: string): string => {
      // Takes the frame off again: a computed "122px" with a frame of 22 is shown as 100. Values
      // without px, such as "auto", are shown unchanged.
      const value = style.get(dimension) ?? '';
      return value.endsWith('px')
        ? toFixedIfFloating(String(Number.parseFloat(value) - frameSize(style, dimension)))
        : value;
    };

    let inner = createBox('content');
    addValue(inner, 'content', 'width', 'width', size('width'));
    inner.append(' × ');
    addValue(inner, 'content', 'height', 'height', size('height'));

    const display = style.get('display')!;
    // Ordered from the inside outwards, as each box wraps the one before. Table cells have no
    // margin, and the offsets of a static element have no effect, so those boxes are left out.
    const boxes = [
      !WITHOUT_PADDING.test(display) && 'padding',
      'border',
      !WITHOUT_PADDING.test(display) && display !== 'table-cell' && 'margin',
      style.get('position') !== 'static' && 'position',
    ].filter(Boolean) as Box[];
    for (const box of boxes) {
      const element = createBox(box);
      element.createChild('div', 'label').textContent = box;
      for (const side of ['top', 'left', 'right', 'bottom']) {
        // Builds names such as "margin-top" and "border-top-width", whereas a position uses the
        // plain side, "top".
        const property = box === 'position' ? side : `${box}-${side}${box === 'border' ? '-width' : ''}`;
        const value = style.get(property);
        if (value !== undefined) {
          const isNothing = !value || value === (box === 'position' ? 'auto' : '0px');
          addValue(element, box, property, side, isNothing ? NOTHING : toFixedIfFloating(value.replace(/px$/, '')));
        }
        // Puts the inner box after the left value, so the children run top, left, inner box,
        // right, bottom.
        if (side === 'left') {
          element.append(inner);
        }
      }
      inner = element;
    }
    return inner;
  }

  #highlight(box: Box | null): void {
    // The event fires for every child that the pointer enters, so an unchanged box is skipped here
    // and the page isn't asked to highlight again.
    if (box !== this.#highlighted) {
      this.#highlighted = box;
      this.#highlightInPage();
      this.#paint();
    }
  }

  #highlightInPage(): void {
    if (this.#highlighted) {
      this.node()?.highlight(this.#highlighted === 'position' ? 'all' : this.#highlighted);
    } else {
      OverlayModel.hideDOMNodeHighlight();
    }
  }

  #paint(): void {
    // The position box stands for the whole element, so it lights up all boxes, just as
    // #highlightInPage() asks the page for "all".
    const all = !this.#highlighted || this.#highlighted === 'position';
    for (const element of this.#diagram.querySelectorAll<HTMLElement>('[data-box]')) {
      element.classList.toggle('highlighted', all || element.dataset.box === this.#highlighted);
    }
  }

  #startEditing(element: HTMLElement, node: DOMNode, box: Box, property: string, style: Style): void {
    // A double click within an open editor is for selecting text and must not start a second edit.
    if (isBeingEdited(element)) {
      return;
    }
    // Fetched anew for each write, since the previous write has changed the text that the old
    // style's ranges refer to.
    const inlineStyle = async () => (await node.domModel().cssModel().getInlineStyles(node.id))?.inlineStyle;
    // Whether this edit has changed the page yet. If not, revert() has nothing to take back and
    // must leave earlier changes alone.
    let hasWritten = false;

    // Writes run one after the other, each from the page's current style: a held key is faster than the page.
    const write = (text: string, commit: boolean): Promise<void> =>
      this.#writes.run(async () => {
        const value = valueOfInput(text, box, property, style);
        const inline = value === null ? undefined : await inlineStyle();
        if (!inline || value === null) {
          return;
        }
        if (!hasWritten) {
          hasWritten = true;
          // Done once, ahead of the first write, to separate this edit's minor changes from
          // earlier ones, which revert() must not undo.
          await DOMModelUndoStack.instance().closeMinorChanges();
        }
        const existing = inline
          .allProperties()
          .find(each => each.name === property && each.activeInStyle() && each.range);
        // Keeps the priority of the declaration that is replaced, as in "margin-top: 12px
        // !important;". Without an active declaration that has a source range, a blank property is
        // added instead.
        const declaration = `${property}: ${value}${existing?.important ? ' !important' : ''};`;
        await (existing ?? inline.newBlankProperty()).setText(declaration, commit, Boolean(existing));
        // The write may have changed the element's size or place, so its highlight is drawn again.
        if (this.#highlighted) {
          this.#highlightInPage();
        }
      });
    const revert = (): Promise<void> =>
      this.#writes.run(async () => {
        if (hasWritten) {
          await DOMModelUndoStack.instance().revertMinorChanges(node.domModel());
        }
      });
    // The flag is cleared first, or the refresh would be skipped. The refresh waits for the last
    // write and also runs if that fails, so the diagram shows what the page really has.
    const end = (lastWrite: Promise<void>): void => {
      this.#isEditing = false;
      void lastWrite.finally(() => this.update());
    };

    // Text equal to the old one counts as a cancel, because steps in between may already have been
    // written to the page.
    const config = new Config(
      (_element, text, oldText) => end(text === oldText ? revert() : write(text, true)),
      () => end(revert()),
    );
    config.setPostKeydownFinishHandler(event => {
      // Sizes, paddings and borders can't be negative: a step down from 0 stays at 0, while a
      // margin goes on to -1.
      const mayBeNegative = box === 'margin' || box === 'position';
      const format = (prefix: string, number: number, suffix: string): string =>
        `${prefix}${mayBeNegative ? number : Math.max(0, number)}${suffix}`;
      handleElementValueModifications(event, element, () => void write(element.textContent, false), undefined, format);
      return '';
    });
    this.#isEditing = true;
    InplaceEditor.startEditing(element, config);
    // Selects the whole value, so that typing replaces it.
    element.ownerDocument.getSelection()?.selectAllChildren(element);
  }
}
