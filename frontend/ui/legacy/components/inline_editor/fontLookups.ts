/*
 * Measures the inspected page so that the font editor can list its families and convert numbers
 * between units. Values of the page itself are evaluated in the selected execution context, and
 * sizes of a node come from its computed style. A conversion asks for the pixels behind both units
 * and divides them. Nothing is kept between calls, so each one reads the current selection again.
 */
import {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import {CSSOverviewModel} from '#models/css_overview/CSSOverviewModel.ts';
import {Context} from '#ui/legacy/actions/Context.ts';

const DEFAULT_FONT_SIZE = 16;
const ABSOLUTE_UNITS: Readonly<Record<string, number>> = {
  px: 1,
  pt: 4 / 3,
  pc: 16,
  in: 96,
  cm: 96 / 2.54,
  mm: 96 / 25.4,
};

/** The value of an expression in the selected context; undefined when there is none or it fails. */
async function evaluate(expression: string): Promise<unknown> {
  // With no context selected, the optional chain skips the whole request and the result is
  // undefined.
  const context = Context.instance().flavor(ExecutionContext);
  const reply = await context
    ?.target()
    .runtimeAgent()
    .invoke_evaluate({expression, contextId: context.id, returnByValue: true, silent: true});
  return reply?.result?.value;
}

/** The font-family values in use on the page. */
export async function getComputedFonts(): Promise<string[]> {
  const values = await evaluate(
    `[...new Set([...document.querySelectorAll('body, body *')].map(element => getComputedStyle(element).fontFamily))]`,
  );
  return Array.isArray(values) ? values.filter(value => typeof value === 'string') : [];
}

async function fontSizeOf(node: DOMNode | null | undefined): Promise<number> {
  // Only elements are asked for a computed style. The parent of the root element is the document,
  // so there the default size counts.
  const model = node?.nodeType() === Node.ELEMENT_NODE ? CSSOverviewModel.forTarget(node.domModel().target()) : null;
  const reply = await model?.getComputedStyleForNode(node!.id);
  // An empty text parses to NaN, and both NaN and 0 give way to the default of 16.
  return (
    Number.parseFloat(reply?.computedStyle?.find(({name}) => name === 'font-size')?.value ?? '') || DEFAULT_FONT_SIZE
  );
}

/** The pixels per em for the selected node. For font-size itself, the parent's font counts. */
export function getReferenceFontSize(useParent: boolean): Promise<number> {
  const node = Context.instance().flavor(DOMNode);
  return fontSizeOf(useParent ? node?.parentNode : node);
}

export async function getViewportSize(): Promise<{width: number; height: number} | null> {
  const [width, height] = await Promise.all([evaluate('innerWidth'), evaluate('innerHeight')]);
  if (typeof width === 'number' && typeof height === 'number') {
    return {width, height};
  }
  // Where the page can't be evaluated, the layout metrics of the selected node's target step in. A
  // zoom that is missing or 0 counts as 1.
  const metrics = await Context.instance().flavor(DOMNode)?.domModel().target().pageAgent().invoke_getLayoutMetrics();
  const viewport = metrics?.visualViewport;
  const zoom = viewport?.zoom || 1;
  return viewport ? {width: viewport.clientWidth / zoom, height: viewport.clientHeight / zoom} : null;
}

async function pixelsPer(unit: string, isFontSize: boolean): Promise<number | undefined> {
  switch (unit) {
    // A bare number, as in "line-height: 1.5", is a multiple of the font size, just like em.
    case '':
    case 'em':
      return await getReferenceFontSize(isFontSize);
    case '%':
      return (await getReferenceFontSize(isFontSize)) / 100;
    case 'rem':
      return await fontSizeOf(Context.instance().flavor(DOMNode)?.ownerDocument?.documentElement);
    case 'vw':
    case 'vh': {
      const size = await getViewportSize();
      return size ? (unit === 'vw' ? size.width : size.height) / 100 : undefined;
    }
    default:
      return ABSOLUTE_UNITS[unit.toLowerCase()];
  }
}

/** The factor that converts a number from one unit to another; 1 if a unit can't be measured. */
export async function getUnitConversionMultiplier(from: string, to: string, isFontSize: boolean): Promise<number> {
  const [before, after] = await Promise.all([pixelsPer(from, isFontSize), pixelsPer(to, isFontSize)]);
  // From pt to px this is (4 / 3) / 1, so 12pt becomes 16px. An undefined or zero measure gives 1,
  // which leaves the number unchanged and avoids a division by zero.
  return before && after ? before / after : 1;
}
