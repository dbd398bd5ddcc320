/*
 * Draws a group as a button with an icon, a remove button, a flash and one line per animation. The
 * constructor builds the parts once and calls render, which can be called again whenever the
 * timing has changed. Lines are placed in a box 100 units wide, so horizontal positions are
 * percentages of the tile.
 */
import type {AnimationGroup} from '#core/sdk/animation/AnimationGroup.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {addShape} from '#ui/legacy/components/inline_editor/BezierUI.ts';
import {createSVGChild} from '#ui/legacy/controls/UIUtils.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {AnimationUI} from './AnimationUI.ts';

const HEIGHT = 32;
/**
 * Further animations of a group are left out of the miniature.
 */
const MAX_LINES = 10;
/** In milliseconds. Shorter groups are drawn to this scale, so that they look short. */
const SHORTEST_SCALE = 750;

/** The tile of a group: its animations in miniature. */
export class AnimationGroupPreviewUI {
  readonly element = document.createElement('button');
  readonly #group: AnimationGroup;
  readonly #removeButton: HTMLElement;
  readonly #flash: HTMLElement;
  readonly #svg: SVGElement;

  constructor(group: AnimationGroup) {
    this.#group = group;
    const isScrollDriven = group.isScrollDriven();
    this.element.className = 'animation-buffer-preview appearing';
    const context = `animations.buffer-preview${isScrollDriven ? '-sda' : ''}`;
    this.element.setAttribute('jslog', `${VisualLogging.item(context).track({click: true})}`);
    // The class starts the entry effect. It is removed at the first end of an animation, so that
    // the effect doesn't linger.
    this.element.addEventListener('animationend', () => this.element.classList.remove('appearing'), {once: true});

    this.element.createChild('div', 'animation-paused');
    this.element.append(Icon.create(isScrollDriven ? 'mouse' : 'watch', 'preview-icon'));
    this.#removeButton = this.element.createChild('div', 'animation-remove-button');
    this.#removeButton.setAttribute(
      'jslog',
      `${VisualLogging.action('animations.remove-preview').track({click: true})}`,
    );
    this.#removeButton.append(Icon.create('cross'));
    this.#flash = this.element.createChild('div', 'animation-flash');
    this.#svg = createSVGChild(this.element, 'svg');
    this.#svg.setAttribute('viewBox', `0 0 100 ${HEIGHT}`);
    // Stretches the drawing to the tile's size, without keeping the proportions of the view box.
    this.#svg.setAttribute('preserveAspectRatio', 'none');
    this.#svg.setAttribute('shape-rendering', 'crispEdges');
    this.render();
  }

  /**
   * No click handler is attached in this class, so the button is handed out for that.
   */
  removeButton(): HTMLElement {
    return this.#removeButton;
  }

  /** Flashes the tile, because the group plays again. */
  replay(): void {
    // The flash takes 180 of its 200 ms to cross the tile and fades in the rest.
    this.#flash.animate(
      [
        {offset: 0, width: '0%', opacity: 1},
        {offset: 0.9, width: '100%', opacity: 1},
        {offset: 1, width: '100%', opacity: 0},
      ],
      {duration: 200, easing: 'cubic-bezier(0, 0, 0.2, 1)'},
    );
  }

  render(): void {
    this.#svg.replaceChildren();
    const animations = this.#group.animations().slice(0, MAX_LINES);
    // A group of 300 ms is divided by 750, so a line over its whole length ends at 40 of 100. One
    // of 3000 ms fills the tile.
    const scale = 100 / Math.max(this.#group.groupDuration(), SHORTEST_SCALE);
    for (const [index, animation] of animations.entries()) {
      const start = animation.delayOrStartTime();
      // Few lines are spaced as if there were six: two animations get y = 1 and y = 6. Ten are 3.2
      // apart, and the last, at 29, still fits into the height of 32.
      const y = Math.floor((HEIGHT / Math.max(6, animations.length)) * index + 1);
      // One iteration is drawn, however often the animation repeats.
      const line = addShape(this.#svg, 'line', 'animation-preview-line', {
        x1: start * scale,
        x2: (start + animation.iterationDuration()) * scale,
        y1: y,
        y2: y,
      });
      line.style.setProperty('--animation-color', AnimationUI.colorForAnimation(animation));
    }
  }
}
