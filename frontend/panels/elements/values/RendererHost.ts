import type {CSSMatchedStyles} from '#core/sdk/css/CSSMatchedStyles.ts';
import type {Match} from '#core/sdk/css/CSSPropertyParser.ts';
import type {CSSStyleDeclaration} from '#core/sdk/css/CSSStyleDeclaration.ts';
import type {StylePropertyTreeElement} from '#panels/elements/styles/StylePropertyTreeElement.ts';
import type {StylesSidebarPane} from '#panels/elements/styles/StylesSidebarPane.ts';
import type {MatchRenderer, RenderingContext} from './Renderer.ts';

/** What the renderers of one declaration work for. */
export interface RendererHost {
  pane: StylesSidebarPane;
  matchedStyles: CSSMatchedStyles;
  computedStyles: Map<string, string>;
  /** Null in a value trace, where every control is read-only and has no tooltip. */
  row: StylePropertyTreeElement | null;
  /** Read-only renderers for a declaration that a variable refers to. */
  readOnlyRenderers(style: CSSStyleDeclaration): MatchRenderer[];
}

/** The codes under which usage metrics count the use of a swatch. */
export const SwatchType = Object.freeze({
  VAR_LINK: 0,
  ANIMATION_NAME_LINK: 1,
  COLOR: 2,
  ANIMATION_TIMING: 3,
  SHADOW: 4,
  GRID: 5,
  FLEX: 6,
  ANGLE: 7,
  POSITION_TRY_LINK: 10,
});

export function editableRow({row}: RendererHost): StylePropertyTreeElement | null {
  return row?.editable() ? row : null;
}

/** The name of a function. With value tracing on, it opens the trace of the call. */
export function functionName(
  {row}: RendererHost,
  name: string,
  match: Match,
  context: RenderingContext,
): Node | string {
  return row?.getTracingTooltip(name, match.text, context) ?? name;
}

/** The values that the page computes for these texts on the selected node; empty if it doesn't answer. */
export async function resolveValues({pane}: RendererHost, ...texts: string[]): Promise<string[]> {
  const nodeId = pane.node()?.id;
  return (nodeId && (await pane.cssModel()?.resolveValues(nodeId, ...texts))) || [];
}
