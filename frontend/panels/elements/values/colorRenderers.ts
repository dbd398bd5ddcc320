/*
 * Renders colour values as swatches with their text, and falls back to plain text where no colour
 * can be worked out. A renderer first renders the nodes inside its value, then computes the text
 * with variables substituted, parses it and registers its swatch under `color` in the context. An
 * expression around it finds the swatch there and listens to it, so a change travels outwards:
 * from a hue clock to its swatch, and from there to the mix or light-dark() around it. Nodes are
 * returned at once, and answers that need the page arrive later and update the same swatch in
 * place.
 */
import * as Color from '#core/common/color/Color.ts';
import type {ColorValue} from '#core/common/color/ColorFormat.ts';
import {HSL, HWB} from '#core/common/color/ColorValues.ts';
import * as i18n from '#core/i18n/i18n.ts';
import * as ASTUtils from '#core/sdk/css/ASTUtils.ts';
import {ColorMatch, ColorMixMatch, LightDarkColorMatch} from '#core/sdk/css/CSSPropertyParserMatchers.ts';
import {ColorMixSwatch} from '#ui/legacy/components/inline_editor/ColorMixSwatch.ts';
import {ColorSwatch} from '#ui/legacy/components/inline_editor/ColorSwatch.ts';
import {CSSAngle} from '#ui/legacy/components/inline_editor/CSSAngle.ts';
import {ColorSwatchPopoverIcon} from './ColorSwatchPopoverIcon.ts';
import type {RenderingContext} from './Renderer.ts';
import {addControl, type CSSControls, Renderer, rendererBase, span} from './Renderer.ts';
import {editableRow, functionName, type RendererHost, resolveValues} from './RendererHost.ts';

const UIStrings = {
  /** @example {Shift + Click to change color format.} PH1 */
  openColorPickerS: 'Open color picker. {PH1}',
  shiftClickToChangeColorFormat: 'Shift + Click to change color format.',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/values/colorRenderers', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A swatch in front of `child`; in an editable row it opens the picker and writes every change. */
export function renderColorSwatch(host: RendererHost, color: ColorValue | null, child?: Node): ColorSwatch {
  // Without an editable row the swatch is read-only: it gets no picker hint, no listener that
  // writes and no popover.
  const row = editableRow(host);
  const swatch = new ColorSwatch(
    row
      ? i18nString(UIStrings.openColorPickerS, {PH1: i18nString(UIStrings.shiftClickToChangeColorFormat)})
      : undefined,
  );
  swatch.setReadonly(!row);
  // The colour may be null, as for light-dark(), whose colour is known only after the active
  // scheme is; the caller fills the swatch then.
  if (color) {
    swatch.renderColor(color);
  }
  // This must come after renderColor(), because the fallback label is the text of the colour just
  // rendered.
  swatch.append(child ?? span(swatch.getText() ?? ''));
  if (row) {
    // Without an open editor, the change is a new format from the menu, which is a complete edit.
    swatch.addEventListener(
      'colorchanged',
      () => void row.applyStyleText(row.renderedPropertyText(), !host.pane.isEditingStyle),
    );
    new ColorSwatchPopoverIcon(row, swatch);
  }
  return swatch;
}

/** Lets a swatch around an expression show the colour of the swatches inside it. */
export function followColors(swatch: ColorSwatch, inner: CSSControls): void {
  // Several inner swatches may be registered; whichever changes last sets the colour of the outer
  // one.
  for (const control of inner.get('color') ?? []) {
    control.addEventListener('colorchanged', ({data}) => swatch.setColor(data.color));
  }
}

/** Relative colours are beyond the colour parser; the browser that runs the inspector resolves them. */
function resolveRelativeColor(text: string): string {
  // The probe has to be in the document, since a detached element has no computed style, and the
  // value has to be read before it is removed. An invalid text would be ignored and leave the
  // background as it was, which is why the caller asks CSS.supports() first.
  const probe = document.body.createChild('span');
  probe.style.backgroundColor = text;
  const resolved = getComputedStyle(probe).backgroundColor;
  probe.remove();
  return resolved;
}

export class ColorRenderer extends rendererBase<ColorMatch, RendererHost>(ColorMatch) {
  render({node, text}: ColorMatch, context: RenderingContext): Node[] {
    const {matchedResult} = context;
    const isCall = node.name === 'CallExpression';
    // A call starts with an empty span that renderInto() fills, so that angles and variables among
    // its arguments get their own controls. A name or a hex value is just its text.
    const child = isCall ? span() : span(text);
    const angle = isCall
      ? Renderer.renderInto(ASTUtils.children(node), context, child).cssControls.get('angle')?.[0]
      : undefined;
    let colorText = matchedResult.getComputedText(node);
    // Matches the relative syntax, such as `rgb(from red r g b)`. Unresolved variables have to be
    // ruled out separately: CSS.supports() accepts a value containing var(), but the probe sits in
    // the inspector's own document and couldn't resolve it.
    if (
      isCall &&
      /^[^)]*\(\W*from\W/.test(colorText) &&
      !matchedResult.hasUnresolvedVars(node) &&
      CSS.supports('color', colorText)
    ) {
      colorText = resolveRelativeColor(colorText);
    }
    const color = Color.parse(colorText);
    if (!color) {
      return [child];
    }
    const swatch = renderColorSwatch(this.host, color, child);
    addControl(context, 'color', swatch);
    // This tests the authored text, so a clock is linked only when the hue function is written
    // here, `hsla(` included. The angle in another colour function keeps its clock but doesn't
    // drive the swatch.
    if (angle instanceof CSSAngle && /^(hsl|hwb)/.test(text)) {
      linkHue(angle, swatch);
    }
    return [swatch];
  }
}

/**
 * Keeps the clock and the swatch in step: the clock is painted with the swatch's text, and turning
 * it gives the swatch a new colour.
 */
function linkHue(angle: CSSAngle, swatch: ColorSwatch): void {
  angle.updateProperty(swatch.getText() ?? '');
  angle.addEventListener('valuechanged', ({data}) => {
    const hue = Color.parseHueNumeric(data.value);
    const color = swatch.getColor();
    // The new colour keeps the other channels and the alpha. If the swatch has meanwhile been
    // switched to another format, such as hex, neither branch applies and its colour stays.
    if (hue !== null && color instanceof HSL) {
      swatch.renderColor(new HSL(hue, color.s, color.l, color.alpha));
    } else if (hue !== null && color instanceof HWB) {
      swatch.renderColor(new HWB(hue, color.w, color.b, color.alpha));
    }
    angle.updateProperty(swatch.getText() ?? '');
  });
}

export class ColorMixRenderer extends rendererBase<ColorMixMatch, RendererHost>(ColorMixMatch) {
  render(match: ColorMixMatch, context: RenderingContext): Node[] {
    const {matchedResult, tracing} = context;
    const args = [match.space, match.color1, match.color2];
    // The contexts made here must be the ones the arguments are rendered with, as
    // applyEvaluation() later reads from them how deep the evaluation inside went. With
    // `color-mix(in srgb, red, blue)` nothing inside is evaluated, so the depth is 1 and the first
    // evaluation line shows the result. A mix nested in an argument makes it 2, and the outer one
    // waits for the second line.
    const children = tracing?.evaluation(args);
    const [space, first, second] = args.map((nodes, i) =>
      Renderer.render(nodes, children?.[i].renderingContext(context) ?? context),
    );
    const text = span(
      functionName(this.host, 'color-mix', match, context),
      '(',
      ...space.nodes,
      ', ',
      ...first.nodes,
      ', ',
      ...second.nodes,
      ')',
    );
    const inputs = [first, second].map(
      ({cssControls}) => (cssControls.get('color') ?? []) as Array<ColorSwatch | ColorMixSwatch>,
    );
    // A mix needs exactly one swatch for each colour. Returning before applyEvaluation() also
    // means that a mix without them doesn't ask for a further line of the trace.
    if (matchedResult.hasUnresolvedVars(match.node) || inputs.some(controls => controls.length !== 1)) {
      return [text];
    }
    // Built from computed text, so variables are already replaced: nodes of one argument are
    // joined by spaces, as in `red 30%`, and the arguments by commas.
    const mixText = `color-mix(${args.map(nodes => nodes.map(node => matchedResult.getComputedText(node)).join(' ')).join(', ')})`;
    if (children && tracing?.applyEvaluation(children)) {
      return [this.#renderResult(mixText, text, context)];
    }

    const swatch = new ColorMixSwatch();
    for (const [index, [input]] of inputs.entries()) {
      // Index 0 feeds the first colour and index 1 the second. The text is read again at each
      // call, so the mix gets the input's current colour.
      const follow = (): void => swatch[index ? 'setSecondColor' : 'setFirstColor'](input.getText() ?? '');
      if (!input.getText()) {
        return [text];
      }
      // Called once for the initial colour and then on each change. A nested mix announces its
      // changes under a different event name than a plain swatch.
      follow();
      input.addEventListener(input instanceof ColorSwatch ? 'colorchanged' : 'colormixchanged', follow);
    }
    swatch.tabIndex = -1;
    swatch.setColorMixText(mixText);
    addControl(context, 'color', swatch);
    // The colour is read when the tooltip asks for it, so it reflects later changes of the inputs.
    // An opaque colour is shown as `hex` and others as `hexa`; if hex would clip the colour to its
    // gamut, the unclipped colour is shown instead.
    this.host.row?.attachTooltip(swatch, 'color-mix', 'elements.css-color-mix', () => {
      const color = swatch.mixedColor();
      const hex = color?.as((color.alpha ?? 1) === 1 ? 'hex' : 'hexa');
      return color && hex ? span((hex.isGamutClipped() ? color : hex).asString()) : null;
    });
    return [swatch, text];
  }

  /** Shows the expression until the page has answered. */
  #renderResult(mixText: string, symbolic: Node, context: RenderingContext): Node {
    // Black is a placeholder. If the answer is missing or can't be parsed, the swatch and the
    // expression stay as they are here.
    const swatch = renderColorSwatch(this.host, Color.parse('#000'), symbolic);
    addControl(context, 'color', swatch);
    void resolveValues(this.host, mixText).then(([result = '']) => {
      const color = Color.parse(result);
      if (color) {
        swatch.setColorText(color.as('hexa'));
      }
    });
    return swatch;
  }
}

export class LightDarkColorRenderer extends rendererBase<LightDarkColorMatch, RendererHost>(LightDarkColorMatch) {
  render(match: LightDarkColorMatch, context: RenderingContext): Node[] {
    // The colour is parsed from the computed text between the first and the last node, so both
    // arguments must have at least one node.
    const [light, dark] = [match.light, match.dark].map(nodes => {
      const element = span();
      const {cssControls} = Renderer.renderInto(nodes, context, element);
      return {
        element,
        cssControls,
        color: Color.parse(context.matchedResult.getComputedTextRange(nodes[0], nodes.at(-1)!)),
      };
    });
    const text = span('light-dark(', light.element, ', ', dark.element, ')');
    if (context.matchedResult.hasUnresolvedVars(match.node) || !light.color) {
      return [text];
    }
    const swatch = renderColorSwatch(this.host, null, text);
    addControl(context, 'color', swatch);
    // With any other answer, including none, neither argument is dimmed and the swatch gets no
    // colour.
    void this.#activeScheme(match).then(scheme => {
      if (scheme !== 'light' && scheme !== 'dark') {
        return;
      }
      const [active, inactive] = scheme === 'light' ? [light, dark] : [dark, light];
      inactive.element.classList.add('inactive-value');
      // Only the argument in use may drive the outer swatch, so the listeners have to wait until
      // the scheme is known.
      followColors(swatch, active.cssControls);
      if (active.color) {
        swatch.renderColor(active.color);
      }
    });
    return [swatch];
  }

  /**
   * Works out the scheme from the `color-scheme` that applies to the declaration. Without `dark`
   * in it, or without any declaration, the result is `light`; `dark` alone gives `dark`. Only
   * `light dark` leaves a choice, and then the CSS model is asked.
   */
  async #activeScheme({style}: LightDarkColorMatch): Promise<string | null | undefined> {
    const {matchedStyles} = this.host;
    const declared = matchedStyles.resolveProperty('color-scheme', style)?.parseValue(matchedStyles, new Map());
    const schemes = declared?.getComputedPropertyValueText().split(' ') ?? [];
    if (!schemes.includes('dark')) {
      return 'light';
    }
    return schemes.includes('light') ? await matchedStyles.cssModel().colorScheme() : 'dark';
  }
}
