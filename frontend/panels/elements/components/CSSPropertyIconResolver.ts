export interface IconInfo {
  iconName: string;
  /** In degrees. */
  rotate: number;
  scaleX: number;
  scaleY: number;
}

type ComputedStyles = ReadonlyMap<string, string> | null | undefined;
type Direction = readonly [x: number, y: number];

/** The directions in which items follow each other (main) and lines follow each other (cross). */
interface Axes {
  main: Direction;
  cross: Direction;
}

const CONTENT_POSITIONS = ['center', 'start', 'end', 'space-around', 'space-between', 'space-evenly'];
const ITEM_POSITIONS = ['center', 'start', 'end', 'stretch'];
/** The values that have an icon, which is named after property and value. */
const POSITIONS: Readonly<Record<string, readonly string[]>> = {
  'align-content': [...CONTENT_POSITIONS, 'stretch'],
  'justify-content': CONTENT_POSITIONS,
  'align-items': ITEM_POSITIONS,
  'justify-items': ITEM_POSITIONS,
  'align-self': ITEM_POSITIONS,
};

export function reverseDirection([x, y]: Direction): Direction {
  return [0 - x, 0 - y];
}

/** The inline and block directions of an element on the screen. */
export function getPhysicalDirections(styles: ComputedStyles): Axes {
  const mode = styles?.get('writing-mode') ?? 'horizontal-tb';
  const isVertical = mode !== 'horizontal-tb';
  const inline: Direction = isVertical ? [0, mode === 'sideways-lr' ? -1 : 1] : [1, 0];
  return {
    main: styles?.get('direction') === 'rtl' ? reverseDirection(inline) : inline,
    cross: isVertical ? [mode.endsWith('rl') ? -1 : 1, 0] : [0, 1],
  };
}

/** "start" and "end" follow the writing mode; only the other values follow a reversed flex direction or wrap. */
function flexAxes(styles: ComputedStyles, value: string, direction = styles?.get('flex-direction') ?? 'row'): Axes {
  const flow = getPhysicalDirections(styles);
  const {main, cross} = direction.startsWith('column') ? {main: flow.cross, cross: flow.main} : flow;
  const reversible = !/^(self-)?(start|end)$|^(left|right)$/.test(value);
  return {
    main: reversible && direction.endsWith('reverse') ? reverseDirection(main) : main,
    cross: reversible && styles?.get('flex-wrap') === 'wrap-reverse' ? reverseDirection(cross) : cross,
  };
}

/** The icons are drawn for a main axis to the right and a cross axis downwards. */
function turned(iconName: string, {main, cross}: Axes): IconInfo {
  return main[0]
    ? {iconName, rotate: 0, scaleX: main[0], scaleY: cross[1]}
    : {iconName, rotate: 90, scaleX: main[1], scaleY: -cross[0]};
}

function alignmentIcon(name: string, value: string, axes: Axes): IconInfo | null {
  if (value === 'baseline' && name !== 'justify-content' && name in POSITIONS) {
    return {iconName: 'align-items-baseline', rotate: 0, scaleX: 1, scaleY: 1};
  }
  const side = name.startsWith('justify') ? {left: 'start', right: 'end'}[value] : undefined;
  const position = side ?? value.replace(/^(flex|self)-/, '');
  return POSITIONS[name]?.includes(position) ? turned(`${name}-${position}`, axes) : null;
}

export function findFlexContainerIcon(text: string, styles: ComputedStyles): IconInfo | null {
  const [name, value = ''] = text.split(': ');
  if (name === 'flex-direction') {
    return /^(row|column)(-reverse)?$/.test(value) ? turned(name, flexAxes(styles, value, value)) : null;
  }
  if (name === 'flex-wrap') {
    return /^(no)?wrap$/.test(value)
      ? turned(value === 'wrap' ? 'flex-wrap' : 'flex-no-wrap', flexAxes(styles, 'start'))
      : null;
  }
  return name === 'align-self' || name === 'justify-items' ? null : alignmentIcon(name, value, flexAxes(styles, value));
}

export function findGridContainerIcon(text: string, styles: ComputedStyles): IconInfo | null {
  const [name, value = ''] = text.split(': ');
  return name === 'align-self' || value.startsWith('flex-')
    ? null
    : alignmentIcon(name, value, getPhysicalDirections(styles));
}

export function findFlexItemIcon(text: string, parentStyles: ComputedStyles): IconInfo | null {
  const [name, value = ''] = text.split(': ');
  return name === 'align-self' ? alignmentIcon(name, value, flexAxes(parentStyles, value)) : null;
}

export function findGridItemIcon(text: string, parentStyles: ComputedStyles): IconInfo | null {
  const [name, value = ''] = text.split(': ');
  return name === 'align-self' && !value.startsWith('flex-')
    ? alignmentIcon(name, value, getPhysicalDirections(parentStyles))
    : null;
}

export function isFlexContainer(styles: ComputedStyles): boolean {
  return /(^|[ -])flex$/.test(styles?.get('display') ?? '');
}

export function isGridContainer(styles: ComputedStyles): boolean {
  return /(^|[ -])grid$/.test(styles?.get('display') ?? '');
}

/** The icon of a text such as "align-items: center", turned to follow the axes of the element or its parent. */
export function findIcon(text: string, styles: ComputedStyles, parentStyles: ComputedStyles): IconInfo | null {
  return (
    (isFlexContainer(styles) && findFlexContainerIcon(text, styles)) ||
    (isFlexContainer(parentStyles) && findFlexItemIcon(text, parentStyles)) ||
    (isGridContainer(styles) && findGridContainerIcon(text, styles)) ||
    (isGridContainer(parentStyles) && findGridItemIcon(text, parentStyles)) ||
    null
  );
}
