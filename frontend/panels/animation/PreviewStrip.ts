/*
 * Turns animation groups into a row of tiles and takes tiles away again. add() first makes room,
 * then collects the group; a throttled run sorts what has been collected and creates those tiles
 * together. Clicks and the delete keys are passed on to the owner, which decides about selection
 * and removal, while select() and drop() only change what the strip displays. #groups, #tiles and
 * #popovers are keyed by or made of the same groups, so a group has to leave them together, as it
 * does in drop().
 */
import {Throttler} from '#core/common/async/Throttler.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {AnimationGroup} from '#core/sdk/animation/AnimationGroup.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {AnimationGroupPreviewUI} from './AnimationGroupPreviewUI.ts';
import {AnimationScreenshotPopover} from './AnimationScreenshotPopover.ts';
import {moveFocusByArrows, setTabStop} from './tabStops.ts';

const UIStrings = {
  animationPreviews: 'Animation previews',
  /** @example {1} PH1 */
  animationPreviewS: 'Animation Preview {PH1}',
} as const;
const str_ = i18n.registerUIStrings('panels/animation/PreviewStrip', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The width that each tile should have, in pixels. */
const ROOM_PER_TILE = 50;

/** The part of the view that the strip uses. */
export interface StripOwner {
  width(): number;
  selectedGroup(): AnimationGroup | null;
  selectAnimationGroup(group: AnimationGroup): Promise<void>;
  /** By the user. */
  removeAnimationGroup(group: AnimationGroup, event: Event): void;
  /**
   * Called after each batch of new tiles, but not when tiles are dropped.
   */
  tilesChanged(): void;
}

/** A tile for each group that the page has played. When there are too many, the oldest are removed. */
export class PreviewStrip {
  readonly element = document.createElement('div');
  readonly #owner: StripOwner;
  readonly #tiles = new Map<AnimationGroup, AnimationGroupPreviewUI>();
  readonly #throttler = new Throttler(10);
  /**
   * Groups waiting for the next throttled run. Because it is a set, a group added twice before
   * that run gets one tile.
   */
  readonly #collected = new Set<AnimationGroup>();
  #groups: AnimationGroup[] = [];
  readonly #popovers = new Map<AnimationGroup, AnimationScreenshotPopover>();

  constructor(owner: StripOwner) {
    this.#owner = owner;
    this.element.className = 'animation-previews';
    this.element.setAttribute('jslog', `${VisualLogging.section('film-strip')}`);
    ARIAUtils.markAsListBox(this.element);
    ARIAUtils.setLabel(this.element, i18nString(UIStrings.animationPreviews));
  }

  /** In the order of the tiles. */
  groups(): AnimationGroup[] {
    return this.#groups;
  }

  tiles(): ReadonlyMap<AnimationGroup, AnimationGroupPreviewUI> {
    return this.#tiles;
  }

  /** Completes when the group has its tile. */
  async add(group: AnimationGroup): Promise<void> {
    this.#makeRoom();
    this.#collected.add(group);
    await this.#throttler.schedule(() => this.#createTiles());
  }

  /**
   * Drops and releases the groups that started earliest, sparing the selected one, until the
   * others fit. With a width of 400 pixels, 400 / 50 = 8 tiles may remain, so of 10 groups the two
   * earliest unselected ones go. The group about to be added is not counted.
   */
  #makeRoom(): void {
    const selected = this.#owner.selectedGroup();
    const byStart = this.#groups.toSorted((a, b) => a.startTime() - b.startTime());
    for (const earliest of byStart.filter(group => group !== selected)) {
      if (this.#groups.length <= this.#owner.width() / ROOM_PER_TILE) {
        return;
      }
      this.drop(earliest);
      earliest.release();
    }
  }

  #createTiles(): void {
    // Scroll-driven groups come first, then earlier starts, then groups with fewer animations.
    // This orders one batch only, since its tiles are appended after the existing ones.
    const groups = [...this.#collected].sort(
      (a, b) =>
        Number(b.isScrollDriven()) - Number(a.isScrollDriven()) ||
        a.startTime() - b.startTime() ||
        a.animations().length - b.animations().length,
    );
    this.#collected.clear();
    for (const group of groups) {
      this.#createTile(group);
    }
    this.#owner.tilesChanged();
  }

  #createTile(group: AnimationGroup): void {
    const tile = new AnimationGroupPreviewUI(group);
    this.#groups.push(group);
    this.#tiles.set(group, tile);
    const container = this.element.createChild('div', 'animation-preview-container');
    container.append(tile.element);
    this.#addScreenshots(group, container, tile);
    tile.removeButton().addEventListener('click', event => this.#owner.removeAnimationGroup(group, event));
    tile.element.addEventListener('click', () => void this.#owner.selectAnimationGroup(group));
    tile.element.addEventListener('keydown', event => this.#onKeyDown(event, group));
    ARIAUtils.markAsOption(tile.element);
    ARIAUtils.setLabel(tile.element, i18nString(UIStrings.animationPreviewS, {PH1: this.#groups.length}));
    // The first tile becomes the tab stop; the others are reached with the arrow keys, which move
    // the tab stop along.
    tile.element.tabIndex = this.#tiles.size === 1 ? 0 : -1;
  }

  #onKeyDown(event: KeyboardEvent, group: AnimationGroup): void {
    if (event.key === 'Backspace' || event.key === 'Delete') {
      this.#owner.removeAnimationGroup(group, event);
    } else {
      moveFocusByArrows(event, this.#tileElements());
    }
  }

  #tileElements(): HTMLElement[] {
    return [...this.#tiles.values()].map(({element}) => element);
  }

  /** The film is created when the pointer first enters the tile, if there are frames by then. */
  #addScreenshots(group: AnimationGroup, container: HTMLElement, tile: AnimationGroupPreviewUI): void {
    const element = container.createChild('div', 'screenshots-container no-screenshots');
    element.createChild('span', 'screenshot-arrow');
    element.addEventListener('animationend', () => {
      // Flips the box to the left if it sticks out of the window on the right and has room on the
      // other side. In a window 1000 pixels wide, a box from 900 to 1100 is flipped, because 1100
      // > 1000 and 900 - 200 >= 0.
      const {left, right, width} = element.getBoundingClientRect();
      element.classList.toggle('to-the-left', right > window.innerWidth && left - width >= 0);
    });
    const show = (images: HTMLImageElement[]): void => {
      // The image may finish loading after the tile was dropped; a popover made then would have no
      // drop() left to detach it.
      if (this.#tiles.get(group) === tile) {
        const popover = new AnimationScreenshotPopover(images);
        this.#popovers.set(group, popover);
        popover.show(element);
      }
    };
    const load = (): void => {
      const images = group.screenshots().slice();
      if (images.length) {
        element.classList.remove('no-screenshots');
        // An image that has already loaded fires no further load event, so it has to be shown
        // directly. Only the first image is waited for.
        if (images[0].complete) {
          show(images);
        } else {
          images[0].onload = () => show(images);
        }
      }
    };
    tile.element.addEventListener('mouseover', load, {once: true});
  }

  select(selected: AnimationGroup | null): void {
    for (const [group, {element}] of this.#tiles) {
      element.classList.toggle('selected', group === selected);
      ARIAUtils.setSelected(element, group === selected);
    }
  }

  showPaused(group: AnimationGroup, isPaused: boolean): void {
    this.#tiles.get(group)?.element.classList.toggle('paused', isPaused);
  }

  /** Removes the tile, but doesn't release the group. */
  drop(group: AnimationGroup): void {
    this.#groups = this.#groups.filter(other => other !== group);
    this.#popovers.get(group)?.detach();
    this.#popovers.delete(group);
    // The parent is the container made in #createTile(), so the screenshots box next to the tile
    // goes too.
    this.#tiles.get(group)?.element.parentElement?.remove();
    this.#tiles.delete(group);
  }

  /** Focuses the tile at this index, or the last one. Returns false if there is none. */
  focusTile(index: number): boolean {
    // If the last of three tiles was removed, index 2 is undefined and the new last tile gets the
    // focus instead.
    const group = this.#groups[index] ?? this.#groups.at(-1);
    const element = group && this.#tiles.get(group)?.element;
    if (element) {
      setTabStop(this.#tileElements(), element);
      element.focus();
    }
    return Boolean(element);
  }

  clear(): void {
    // Keeps a run that is already scheduled from creating tiles for the groups that were waiting.
    this.#collected.clear();
    // drop() assigns a new array to #groups instead of changing the old one, so this loop still
    // visits every group.
    for (const group of this.#groups) {
      this.drop(group);
    }
  }
}
