/*
 * Checks with plain numbers where a dialog ends up beside its anchor: explicit sides and
 * alignments, the automatic choice of both, and the limits of the area. The cases vary one base
 * placement through a helper, so their expected values can be worked out from that base.
 */
import {describe, expect, it} from 'vitest';
import {type DialogPlacement, placeDialog} from './placeDialog.ts';

const placement: DialogPlacement = {
  area: {left: 100, top: 50, right: 900, bottom: 650},
  anchor: {left: 300, top: 200, right: 340, bottom: 220},
  page: {width: 1000, height: 700},
  size: {width: 200, height: 100},
  position: 'bottom',
  alignment: 'center',
};

/**
 * Overrides single edges of the anchor, while a field in `rest` replaces the base one whole.
 */
function at(anchor: Partial<DialogPlacement['anchor']>, rest: Partial<DialogPlacement> = {}) {
  return placeDialog({...placement, ...rest, anchor: {...placement.anchor, ...anchor}});
}

describe('a dialog', () => {
  it.each([
    ['left', 'bottom', {left: 300, top: 220}, 570, 400, {x: 300, y: 200}],
    ['right', 'bottom', {right: 660, top: 220}, 210, 400, {x: 290, y: 200}],
    ['center', 'bottom', {left: 220, top: 220}, 770, 400, {x: 295, y: 200}],
    ['center', 'top', {left: 220, bottom: 500}, 770, 70, {x: 295, y: 190}],
  ] as const)('aligned %s, at the %s', (alignment, position, inset, maxWidth, maxHeight, hit) => {
    expect(at({}, {alignment, position})).toEqual({
      alignment,
      position,
      inset,
      maxWidth,
      maxHeight,
      hitArea: {...hit, width: 50, height: 30},
    });
  });

  // In the first case 900 - 499 = 401 on the one side beats 500 - 100 = 400 on the other. A tie
  // goes to the right.
  it.each([
    [{left: 499, right: 500}, 'left'],
    // As much room on either side
    [{left: 490, right: 510}, 'right'],
    [{left: 700, right: 701}, 'right'],
  ])('with its anchor at %j chooses %s', (anchor, alignment) => {
    expect(at(anchor, {alignment: 'auto'}).alignment).toBe(alignment);
  });

  // A height of 100 leaves the upper edge at 490 - 100 = 390, within the area that starts at 50. A
  // height of 450 would put it at 40, so the dialog stays at the bottom.
  it.each([
    [{top: 480, bottom: 500}, 100, 'bottom'],
    [{top: 490, bottom: 510}, 100, 'top'],
    [{top: 490, bottom: 510}, 450, 'bottom'],
  ])('with its anchor at %j and %i high goes to the %s', (anchor, height, position) => {
    expect(at(anchor, {position: 'auto', size: {width: 200, height}}).position).toBe(position);
  });

  it('in the middle of its anchor stays within the window', () => {
    expect(at({left: 110, right: 120}).inset.left).toBe(100);
    // Centered on 895 it would start at 795, but a width of 200 allows 900 - 200 = 700 at most.
    expect(at({left: 890, right: 900}).inset.left).toBe(700);
    // The width counts as 800 - 30 = 770 here, and 320 - 385 = -65 is raised to the area's left
    // edge.
    expect(at({}, {size: {width: 2000, height: 100}}).inset.left).toBe(100);
  });
});
