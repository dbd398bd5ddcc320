/**
 * Translates flow-relative property names into physical ones for a given writing mode and
 * direction. The outer call fixes which sides the block and inline axes start and end at, and the
 * returned function then only rewrites names, so one can be kept for many properties of the same
 * text.
 */
type Sides = readonly [start: string, end: string];

/**
 * Returns a function that names what a property sets in a text of this direction: `margin-inline-start` is `margin-left`
 * in English and `margin-right` in Arabic. A property competes with all others that set the same.
 */
export function physicalNames(writingMode = 'horizontal-tb', direction = 'ltr'): (name: string) => string {
  const isVertical = !/^horizontal/.test(writingMode);
  const block: Sides = !isVertical
    ? ['top', 'bottom']
    : /-rl$/.test(writingMode)
      ? ['right', 'left']
      : ['left', 'right'];
  const line: Sides = isVertical ? ['top', 'bottom'] : ['left', 'right'];
  // Two reversals cancel out: `sideways-lr` runs from bottom to top, so with `rtl` it starts at
  // the top again.
  const startsAtEnd = (direction === 'rtl') !== (writingMode === 'sideways-lr');
  const inline: Sides = startsAtEnd ? [line[1], line[0]] : line;

  const side = (axis: string, edge: string) => (axis === 'block' ? block : inline)[edge === 'start' ? 0 : 1];
  const isHeight = (axis: string) => (axis === 'block') !== isVertical;
  return name => {
    // Shorthands such as `margin-block` pass this test but fit no pattern below, so they come back
    // unchanged.
    if (!/block|inline|^border-(start|end)/.test(name)) {
      return name;
    }
    return name
      .replace(/^inset-(block|inline)-(start|end)$/, (_, axis, edge) => side(axis, edge))
      .replace(
        /^((?:scroll-)?(?:margin|padding)|border)-(block|inline)-(start|end)/,
        (_, kind, axis, edge) => `${kind}-${side(axis, edge)}`,
      )
      .replace(/^border-(start|end)-(start|end)-radius$/, (_, blockEdge, inlineEdge) => {
        // Physical corners name top or bottom first. In `vertical-rl`, `border-start-start-radius`
        // gives right and top, which must be reversed to `border-top-right-radius`.
        const corner = [side('block', blockEdge), side('inline', inlineEdge)];
        return `border-${(isVertical ? corner.reverse() : corner).join('-')}-radius`;
      })
      .replace(/(^|^min-|^max-|^contain-intrinsic-)(block|inline)-size$/, (_, limit, axis) =>
        isHeight(axis) ? `${limit}height` : `${limit}width`,
      )
      .replace(/^(overflow|overscroll-behavior)-(block|inline)$/, (_, kind, axis) =>
        isHeight(axis) ? `${kind}-y` : `${kind}-x`,
      );
  };
}
