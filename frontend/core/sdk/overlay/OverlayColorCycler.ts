import {Legacy} from '#core/common/color/ColorValues.ts';

const COLORS = [
  [245, 151, 148],
  [240, 191, 76],
  [212, 237, 49],
  [158, 235, 71],
  [91, 209, 215],
  [188, 206, 251],
  [198, 190, 238],
  [208, 148, 234],
  [235, 148, 207],
];

/** Provides distinct colours for layout overlays and starts again when all are used. */
export class OverlayColorCycler {
  #index = 0;

  next(): Legacy {
    return Legacy.fromRGBA(COLORS[this.#index++ % COLORS.length]);
  }
}
