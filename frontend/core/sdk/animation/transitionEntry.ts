import {cssMetadata} from '#core/sdk/css/CSSMetadata.ts';

type Styles = ReadonlyMap<string, string>;

const OPPOSITE: Record<string, string> = {top: 'bottom', bottom: 'top', left: 'right', right: 'left'};

/** The name that a flow-relative property such as `margin-inline-start` has in the node's writing direction. */
function physicalName(name: string, styles: Styles): string {
  const mode = styles.get('writing-mode') ?? 'horizontal-tb';
  const isVertical = !mode.startsWith('horizontal');
  const isForward = (styles.get('direction') !== 'rtl') === (mode !== 'sideways-lr');
  const starts: Record<string, string> = {
    block: isVertical ? (mode.endsWith('lr') ? 'left' : 'right') : 'top',
    inline: isVertical ? (isForward ? 'top' : 'bottom') : isForward ? 'left' : 'right',
  };
  const side = (axis: string, end: string) => (end === 'start' ? starts[axis] : OPPOSITE[starts[axis]]);
  return name
    .replace(/(block|inline)-size/, (_, axis) => ((axis === 'inline') === isVertical ? 'height' : 'width'))
    .replace(/(block|inline)-(start|end)/, (_, axis, end) => side(axis, end))
    .replace(/^border-(start|end)-(start|end)-radius$/, (_, blockEnd, inlineEnd) => {
      const sides = [side('block', blockEnd), side('inline', inlineEnd)];
      return `border-${(isVertical ? sides.reverse() : sides).join('-')}-radius`;
    })
    .replace(/^inset-/, '');
}

/**
 * The position of the entry in `transition-property` that gives a property its times, or -1. An entry may also name a
 * shorthand, an alias or all properties, and the last one that includes the property counts.
 */
export function transitionEntry(entries: readonly string[], property: string, styles: Styles): number {
  const metadata = cssMetadata();
  return entries.findLastIndex(entry => {
    const name = metadata.canonicalPropertyName(entry);
    return (
      (name === 'all' && !metadata.isCustomProperty(property)) ||
      [name, ...(metadata.getLonghands(name) ?? [])].some(each => physicalName(each, styles) === property)
    );
  });
}
