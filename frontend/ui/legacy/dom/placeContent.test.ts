/*
 * Checks the placement arithmetic with plain numbers, without a page. Each row names a case,
 * changes some fields of a common base and gives the resulting x, y, width and height. Rows with a
 * natural size keep it and move or flip, while those without one shrink to the room they find.
 */
import {expect, it} from 'vitest';
import {type AnchorBehavior, type Placement, placeContent} from './placeContent.ts';

const CONTAINER = {width: 1000, height: 600};
/**
 * The margin of 3 on both sides explains the 994 by 594 of the first row. The scrollbar of 15
 * explains the width of 115 where content 100 wide is too tall.
 */
const base: Placement = {
  container: CONTAINER,
  margin: 3,
  maxSize: null,
  scrollbar: 15,
  anchor: null,
  anchorBehavior: 'PreferTop',
  position: {x: null, y: null},
  ignoreLeftMargin: false,
};
/**
 * With width and height 0 the anchor is a point. At x = 980 without margin, a box 160 wide can
 * start at 840 at most, and the usual shift by 10 makes it 830.
 */
const anchor = (x: number, y: number, width = 50, height = 20) => ({x, y, width, height});
const natural = (width: number, height: number) => ({width, height});
const prefer = (anchorBehavior: AnchorBehavior) => ({anchorBehavior});

// Above an anchor at y = 400, a box 200 high with margin 3 starts at 400 - 200 - 3 = 197, and x =
// 300 shifts to 290. A box 450 high fits on neither side of an anchor at y = 200: it ends at the
// lower margin, so y is 600 - 3 - 450 = 147, and x moves the other way, to 310.
it.each<[string, Partial<Placement>, [x: number, y: number, width: number, height: number]]>([
  ['fills the container but for its margin', {}, [3, 3, 994, 594]],
  ['is centred at its largest size', {maxSize: {width: 400, height: 200}}, [300, 200, 400, 200]],
  [
    'is centred across where only the height is given',
    {maxSize: {width: 576, height: 320}, position: {x: null, y: 22}},
    [212, 22, 576, 320],
  ],
  [
    'lies above its anchor, a little to the left',
    {anchor: anchor(300, 400), natural: natural(100, 200)},
    [290, 197, 100, 200],
  ],
  [
    'flips below where there is more room',
    {anchor: anchor(300, 100), natural: natural(100, 200)},
    [290, 123, 100, 200],
  ],
  [
    'flips above where there is more room',
    {anchor: anchor(300, 500), natural: natural(100, 200), ...prefer('PreferBottom')},
    [290, 297, 100, 200],
  ],
  [
    'keeps to the left margin instead of shifting beyond it',
    {anchor: anchor(10, 400), natural: natural(100, 200)},
    [10, 197, 100, 200],
  ],
  [
    'too tall for either side, moves up and clear of its anchor',
    {anchor: anchor(300, 200), natural: natural(100, 450), ...prefer('PreferBottom')},
    [310, 147, 100, 450],
  ],
  ['shrinks to the room beside its anchor', {anchor: anchor(300, 200), ...prefer('PreferBottom')}, [3, 223, 994, 374]],
  [
    'touches the edges without margin',
    {anchor: anchor(0, 0, 0, 0), margin: 0, natural: natural(160, 90), ...prefer('PreferBottom')},
    [0, 0, 160, 90],
  ],
  [
    'stays within the right edge',
    {anchor: anchor(980, 100, 0, 0), margin: 0, natural: natural(160, 90), ...prefer('PreferBottom')},
    [830, 100, 160, 90],
  ],
  [
    'goes to the very edge when the left margin is ignored',
    {anchor: anchor(-5, 400), natural: natural(100, 200), ignoreLeftMargin: true},
    [0, 197, 100, 200],
  ],
  [
    'has room for the scrollbar of a box that is too tall',
    {natural: natural(100, 2000), position: {x: 10, y: 3}},
    [10, 3, 115, 594],
  ],
  [
    'lies right of its anchor',
    {anchor: anchor(300, 200), natural: natural(100, 200), margin: 0, ...prefer('PreferRight')},
    [350, 190, 100, 200],
  ],
  [
    'flips to the left where there is more room',
    {anchor: anchor(900, 200), natural: natural(100, 200), margin: 0, ...prefer('PreferRight')},
    [800, 190, 100, 200],
  ],
  [
    'flips to the right where there is more room',
    {anchor: anchor(50, 200), natural: natural(100, 200), ...prefer('PreferLeft')},
    [103, 190, 100, 200],
  ],
])('content %s', (_name, change, [x, y, width, height]) => {
  // The spread replaces whole fields, so a row that changes `position` has to give both
  // coordinates.
  expect(placeContent({...base, ...change})).toEqual({x, y, width, height});
});
