/*
 * Lays an SVG over its parent whose background is masked, so that one range stays uncovered. The
 * constructor builds all shapes once and leaves them hidden. Showing moves the hole and the
 * bracket and then reveals the picture; hiding only sets a class, so the shapes keep their place
 * until the next range.
 */
import {createSVGChild} from '#ui/legacy/controls/UIUtils.ts';

/** A picture over an element that takes the colour from everything but one range. */
export class DimHighlight {
  readonly #element: SVGSVGElement;
  readonly #punch: SVGRectElement;
  readonly #bracket: SVGPolygonElement;

  constructor(parent: HTMLElement) {
    this.#element = createSVGChild(parent, 'svg', 'timeline-minimap-dim-highlight-svg hidden');
    const mask = createSVGChild(createSVGChild(this.#element, 'defs'), 'mask');
    mask.id = 'dim-highlight-cutouts';
    const everything = createSVGChild(mask, 'rect');
    // A mask lets through what is light: nearly all under this grey, nothing under the black
    // punch, which has to come later to be painted on top.
    setAttributes(everything, {width: '100%', height: '100%', fill: 'hsl(0deg 0% 95%)'});
    this.#punch = createSVGChild(mask, 'rect', 'punch');
    setAttributes(this.#punch, {y: '0', height: '100%', fill: 'black'});
    const background = createSVGChild(this.#element, 'rect', 'background');
    setAttributes(background, {width: '100%', height: '100%', mask: `url(#${mask.id})`});
    this.#bracket = createSVGChild(this.#element, 'polygon');
  }

  /** In pixels. */
  show(start: number, end: number, withBracket: boolean): void {
    // The start must not be greater than the end, as a rectangle's width can't be negative.
    setAttributes(this.#punch, {x: `${start}`, width: `${end - start}`});
    this.#bracket.classList.toggle('hidden', !withBracket);
    const points = [
      [start, 0],
      [start, 5],
      [start + 4, 1],
      [end - 6, 1],
      [end, 5],
      [end, 0],
    ];
    this.#bracket.setAttribute('points', points.map(point => point.join(',')).join(' '));
    this.#element.classList.remove('hidden');
  }

  hide(): void {
    this.#element.classList.add('hidden');
  }
}

function setAttributes(element: Element, attributes: Record<string, string>): void {
  for (const [name, value] of Object.entries(attributes)) {
    element.setAttribute(name, value);
  }
}
