import {ColorConverter} from '#core/common/color/ColorConverter.ts';
import {hsva2rgba} from '#core/common/color/ColorFormulas.ts';
import {html, render} from '#ui/lit/lit.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import * as RenderCoordinator from '../render_coordinator/render_coordinator.ts';
import styles from './srgbOverlay.css?inline';

export interface SrgbOverlayProps {
  /** A fraction of a turn. */
  hue: number;
  width: number;
  height: number;
}

interface Point {
  x: number;
  y: number;
}

const EPSILON = 0.001;
/** The middle of the label, from the bottom. */
const LABEL_OFFSET = 13;

/** Marks where the saturations and values of a display-p3 colour leave sRGB. */
export class SrgbOverlay extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});

  constructor() {
    super();
    adoptStyles(this.#shadow, styles);
  }

  /** Several calls within one frame draw once, with the last arguments. */
  render({hue, width, height}: SrgbOverlayProps): Promise<void> {
    return RenderCoordinator.write('Srgb Overlay render', () => {
      const points = linePoints({hue, width, height});
      if (points.length === 0) {
        return;
      }
      const distance = ({y}: Point): number => Math.abs(y - (height - LABEL_OFFSET));
      const nearest = points.reduce((best, point) => (distance(point) <= distance(best) ? point : best));
      render(
        html`<span class="label" style="right: ${width - nearest.x}px">sRGB</span>
          <svg>
            <polyline
              class="gamut-line"
              points=${points.map(({x, y}) => `${x.toFixed(2)},${y.toFixed(2)}`).join(' ')}
            ></polyline>
          </svg>`,
        this.#shadow,
      );
    });
  }
}

/** For each row the first column outside sRGB, which never lies left of that of the row above. */
function linePoints({hue, width, height}: SrgbOverlayProps): Point[] {
  const points: Point[] = [];
  if (width === 0 || height === 0) {
    return points;
  }
  const step = 1 / window.devicePixelRatio;
  let x = 0;
  for (let y = 0; y < height; y += step) {
    const value = 1 - y / height;
    while (x < width && isColorInSrgbGamut(hue, x / width, value)) {
      x += step;
    }
    if (x >= width) {
      break;
    }
    points.push({x, y});
  }
  const last = points.at(-1);
  if (last && last.x < width) {
    points.push({x: width, y: last.y});
  }
  return points;
}

function isColorInSrgbGamut(hue: number, saturation: number, value: number): boolean {
  const [r, g, b] = hsva2rgba([hue, saturation, value, 1]);
  const srgb = ColorConverter.xyzd50ToSrgb(...ColorConverter.displayP3ToXyzd50(r, g, b));
  return srgb.every(channel => channel + EPSILON >= 0 && channel - EPSILON <= 1);
}

customElements.define('rorezuvu-spectrum-srgb-overlay', SrgbOverlay);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-spectrum-srgb-overlay': SrgbOverlay;
  }
}
