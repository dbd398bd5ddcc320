/*
 * Builds the set of renderers that turn the matches in one declaration's value into nodes. Most of
 * them share a single host object, through which they reach the pane, the styles and the row to
 * write to; a few need no host, and the one for URLs gets the rule and the node instead. Each call
 * makes new renderers, so nothing is shared between the lists of two calls except what the caller
 * passes in.
 */
import type {CSSMatchedStyles} from '#core/sdk/css/CSSMatchedStyles.ts';
import type {CSSStyleDeclaration} from '#core/sdk/css/CSSStyleDeclaration.ts';
import type {StylePropertyTreeElement} from '#panels/elements/styles/StylePropertyTreeElement.ts';
import type {StylesSidebarPane} from '#panels/elements/styles/StylesSidebarPane.ts';
import {ColorMixRenderer, ColorRenderer, LightDarkColorRenderer} from './colorRenderers.ts';
import {
  AngleRenderer,
  BezierRenderer,
  FlexGridRenderer,
  FontRenderer,
  LinearGradientRenderer,
  ShadowRenderer,
} from './editorRenderers.ts';
import {
  AutoBaseRenderer,
  GridTemplateRenderer,
  LengthRenderer,
  MathFunctionRenderer,
  PositionTryRenderer,
} from './layoutRenderers.ts';
import {
  AnchorFunctionRenderer,
  CSSWideKeywordRenderer,
  LinkableNameRenderer,
  PositionAnchorRenderer,
  VariableRenderer,
} from './linkRenderers.ts';
import type {MatchRenderer} from './Renderer.ts';
import type {RendererHost} from './RendererHost.ts';
import {BinOpRenderer, StringRenderer, URLRenderer} from './textRenderers.ts';

/** The renderers for a declaration of `style`. Without a row every control is read-only. */
export function getPropertyRenderers(
  style: CSSStyleDeclaration,
  pane: StylesSidebarPane,
  matchedStyles: CSSMatchedStyles,
  row: StylePropertyTreeElement | null,
  computedStyles: Map<string, string>,
): MatchRenderer[] {
  // The row decides what can be edited: with null here, the renderers that look for an editable
  // row find none.
  const host: RendererHost = {
    pane,
    matchedStyles,
    computedStyles,
    row,
    // For showing a value that comes from another declaration. It needs its own list because the
    // URL renderer depends on the rule of `style`, and it gets no row because a control in it
    // would otherwise write into the wrong declaration. The recursion ends by itself, since the
    // inner list is built only when this is called.
    readOnlyRenderers: other => getPropertyRenderers(other, pane, matchedStyles, null, computedStyles),
  };
  return [
    new VariableRenderer(host),
    new ColorRenderer(host),
    new ColorMixRenderer(host),
    new URLRenderer({rule: style.parentRule, node: pane.node()}),
    new AngleRenderer(host),
    new LinkableNameRenderer(host),
    new BezierRenderer(host),
    new StringRenderer(),
    new ShadowRenderer(host),
    new CSSWideKeywordRenderer(host),
    new LightDarkColorRenderer(host),
    new GridTemplateRenderer(),
    new LinearGradientRenderer(),
    new AnchorFunctionRenderer(host),
    new PositionAnchorRenderer(host),
    new FlexGridRenderer(host),
    new PositionTryRenderer(host),
    new LengthRenderer(host),
    new MathFunctionRenderer(host),
    new AutoBaseRenderer(host),
    new BinOpRenderer(),
    // Its matcher runs only with the experiment "font-editor".
    new FontRenderer(host),
  ];
}
