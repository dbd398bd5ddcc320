/*
 * Finds colours and easing functions in the visible part of a style sheet, puts a swatch before
 * each, and lets a click open an editor for the value in a tooltip. A view plugin computes the
 * swatches from the syntax tree, while a state field holds the one open tooltip. The swatch passes
 * its position and text to the tooltip, which writes new values over the old one in the document.
 * Those edits carry an annotation, because a document change without it closes the tooltip.
 */
import {ensureSyntaxTree, syntaxTree} from '@codemirror/language';
import {Annotation, type Extension, RangeSetBuilder, StateEffect, StateField} from '@codemirror/state';
import {
  Decoration,
  type DecorationSet,
  type EditorView,
  showTooltip,
  type Tooltip,
  type TooltipView,
  ViewPlugin,
  type ViewUpdate,
  WidgetType,
} from '@codemirror/view';
import {parse as parseColor} from '#core/common/color/ColorParser.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {Spectrum} from '#ui/legacy/components/color_picker/Spectrum.ts';
import {AnimationTimingModel} from '#ui/legacy/components/inline_editor/AnimationTimingModel.ts';
import {BezierEditor} from '#ui/legacy/components/inline_editor/BezierEditor.ts';
import {BezierSwatch} from '#ui/legacy/components/inline_editor/BezierSwatch.ts';
import {ClickEvent, ColorChangedEvent, ColorSwatch} from '#ui/legacy/components/inline_editor/ColorSwatch.ts';
import {CubicBezier} from '#ui/legacy/dom/Geometry.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';

const UIStrings = {
  openColorPicker: 'Open color picker',
  openCubicBezierEditor: 'Open cubic bezier editor',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/plugins/cssSwatches', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Anchored at both ends, so color-mix does not match. The arguments of color-mix(in srgb, red,
 * blue) are still visited, and red and blue get their own swatches.
 */
const FUNCTIONS = /^(?:rgba?|hsla?|hwba?|(?:ok)?lch|(?:ok)?lab|color|cubic-bezier)$/i;
/**
 * Milliseconds that ensureSyntaxTree may spend on a visible range before it gives up and returns
 * null.
 */
const PARSE_TIME = 100;

type Kind = 'color' | 'easing';

function kindOf(text: string): Kind | null {
  return parseColor(text) ? 'color' : CubicBezier.parse(text) ? 'easing' : null;
}

// ---- The editor of a value

const setSwatchEdit = StateEffect.define<Tooltip | null>();
/** Marks changes made by the open value editor. Any other change closes it. */
const isSwatchEdit = Annotation.define<boolean>();

const swatchEdit = StateField.define<Tooltip | null>({
  create: () => null,
  update(tooltip, transaction) {
    // An effect takes priority over a document change, and the last effect wins. The tooltip's
    // position is not mapped through changes, so a foreign edit has to close it.
    const effect = transaction.effects.findLast(effect => effect.is(setSwatchEdit));
    return effect ? effect.value : transaction.docChanged && !transaction.annotation(isSwatchEdit) ? null : tooltip;
  },
  provide: field => showTooltip.from(field),
});

function createValueEditor(view: EditorView, text: string, onChange: (event: {data: string}) => void): Widget {
  const color = parseColor(text);
  if (!color) {
    // Text that is no colour must be an easing function here, as kindOf lets only these two become
    // swatches.
    const editor = new BezierEditor(AnimationTimingModel.parse(text)!);
    editor.addEventListener('BezierChanged', onChange);
    return editor;
  }
  const picker = new Spectrum();
  picker.setColor(color);
  picker.addEventListener('ColorChanged', onChange);
  picker.addEventListener('SizeChanged', () => view.requestMeasure());
  return picker;
}

function createTooltipView(view: EditorView, from: number, originalText: string): TooltipView {
  let text = originalText;
  const write = (insert: string) => {
    // The variable text holds what the document contains now, so its length gives the range to
    // replace. With red at offset 10, writing #ff0000 replaces 10 to 13, and the next write
    // replaces 10 to 17.
    const changes = {from, to: from + text.length, insert};
    text = insert;
    view.dispatch({changes, annotations: isSwatchEdit.of(true)});
  };
  let isOpen = true;
  const close = () => {
    // Closes only once, since a second null effect could close a tooltip opened meanwhile for
    // another value. That is why destroy clears the flag, too.
    if (isOpen) {
      isOpen = false;
      view.dispatch({effects: setSwatchEdit.of(null)});
    }
  };
  const editor = createValueEditor(view, text, ({data}) => write(data));
  const dom = document.createElement('div');
  dom.className = 'cm-tooltip-swatchEdit';
  dom.style.outline = 'none';
  dom.tabIndex = -1;
  dom.addEventListener('keydown', event => {
    if (event.key === 'Escape') {
      event.consume(true);
      if (text !== originalText) {
        write(originalText);
      }
      close();
      view.focus();
    }
  });
  dom.addEventListener('mousedown', event => event.stopPropagation());
  return {
    dom,
    offset: {x: -8, y: 0},
    resize: false,
    mount() {
      editor.markAsRoot();
      editor.show(dom);
      // A tooltip can't take the focus until it is placed, and the editor must not be changed during its own update.
      requestAnimationFrame(() => {
        dom.focus({preventScroll: true});
        editor.focus();
      });
      dom.addEventListener('focusout', ({relatedTarget}) => {
        // Focus that goes to no element, as when the window loses it, leaves the value editor
        // open. Closing waits for a microtask, because focus may move during an update of the
        // view, when a dispatch is not allowed.
        if (relatedTarget && !dom.contains(relatedTarget as Node)) {
          queueMicrotask(close);
        }
      });
    },
    destroy() {
      isOpen = false;
      editor.detach();
    },
  };
}

// ---- The swatches in the text

class SwatchWidget extends WidgetType {
  readonly kind: Kind;
  readonly text: string;

  constructor(kind: Kind, text: string) {
    super();
    this.kind = kind;
    this.text = text;
  }

  override eq(other: SwatchWidget): boolean {
    return this.text === other.text;
  }

  toDOM(view: EditorView): HTMLElement {
    const {text} = this;
    const openEditor = (event: Event) => {
      event.consume(true);
      if (!view.state.readOnly) {
        const pos = view.posAtDOM(swatch);
        view.dispatch({effects: setSwatchEdit.of({pos, create: () => createTooltipView(view, pos, text)})});
      }
    };
    const swatch =
      this.kind === 'color' ? new ColorSwatch(i18nString(UIStrings.openColorPicker)) : BezierSwatch.create();
    if (swatch instanceof BezierSwatch) {
      swatch.setBezierText(text);
      swatch.hideText(true);
      swatch.iconElement().title = i18nString(UIStrings.openCubicBezierEditor);
      swatch.iconElement().addEventListener('click', openEditor);
      return swatch;
    }
    swatch.renderColor(parseColor(text)!);
    swatch.setReadonly(view.state.readOnly);
    // A swatch that has a child doesn't show the text itself.
    swatch.createChild('span').hidden = true;
    swatch.addEventListener(ClickEvent.eventName, openEditor);
    // Here the swatch itself has changed the value. The edit has no annotation, so an open value
    // editor closes.
    swatch.addEventListener(ColorChangedEvent.eventName, () => {
      const from = view.posAtDOM(swatch);
      const insert = swatch.getText();
      swatch.firstElementChild?.setAttribute('hidden', '');
      view.dispatch({changes: {from, to: from + text.length, insert}});
    });
    return swatch;
  }
}

function findSwatches({state, visibleRanges}: EditorView): DecorationSet {
  const builder = new RangeSetBuilder<Decoration>();
  let last = -1;
  for (const {from, to} of visibleRanges) {
    ensureSyntaxTree(state, to, PARSE_TIME)?.iterate({
      from,
      to,
      enter({name, from, to, node}) {
        const isCall = name === 'Callee' && FUNCTIONS.test(state.sliceDoc(from, to));
        // A node that reaches into two visible ranges is entered twice. Skipping it the second
        // time avoids a double swatch and keeps the positions ascending, as RangeSetBuilder
        // requires.
        if (from <= last || !(isCall || name === 'ValueName' || name === 'ColorLiteral')) {
          return;
        }
        // A Callee node is just the function's name; its parent includes the arguments, so rgb(1 2
        // 3) is taken whole.
        const text = state.sliceDoc(from, isCall ? node.parent!.to : to);
        const kind = kindOf(text);
        if (kind) {
          last = from;
          builder.add(from, from, Decoration.widget({widget: new SwatchWidget(kind, text), side: 1}));
        }
      },
    });
  }
  return builder.finish();
}

const swatches = ViewPlugin.define(
  view => ({
    decorations: findSwatches(view),
    update({view, state, startState, docChanged, viewportChanged}: ViewUpdate) {
      // The tree can also change without an edit, when background parsing gets further. Ranges
      // that had no tree in time get their swatches then.
      if (docChanged || viewportChanged || syntaxTree(state) !== syntaxTree(startState)) {
        this.decorations = findSwatches(view);
      }
    },
  }),
  {decorations: ({decorations}) => decorations},
);

/** Colour and easing swatches in front of the values in view; a click opens the value's editor. */
export const cssSwatches: Extension = [swatches, swatchEdit];
