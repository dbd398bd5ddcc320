import {Icon} from '#ui/components/icon_button/Icon.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {StylePropertiesSection} from './StylePropertiesSection.ts';

/** Consecutive sections under one title. */
export class SectionBlock {
  readonly sections: StylePropertiesSection[] = [];
  /** Holds the title and the sections. */
  readonly element = document.createElement('div');
  /** Layers follow the title of an earlier block, which stays visible as long as one of its layers is. */
  isLayer = false;
  readonly #title: HTMLElement | null = null;
  #icon: Icon | null = null;
  #expanded = true;

  constructor(title: ReadonlyArray<Node | string> = [], jslogContext?: string) {
    ARIAUtils.markAsPresentation(this.element);
    if (title.length) {
      this.#title = this.element.createChild('div', 'sidebar-separator');
      this.#title.append(...title);
      if (jslogContext) {
        this.#title.setAttribute('jslog', `${VisualLogging.sectionHeader(jslogContext)}`);
      }
    }
  }

  static createExpandable(title: string, expanded: boolean): SectionBlock {
    const block = new SectionBlock([title]);
    const element = block.#title!;
    block.#icon = Icon.create('triangle-down', 'section-block-expand-icon');
    element.prepend(block.#icon);
    element.tabIndex = 0;
    ARIAUtils.markAsButton(element);
    onInvokeElement(element, event => {
      event.consume(true);
      block.expand(!block.#expanded);
    });
    block.expand(expanded);
    return block;
  }

  titleElement(): HTMLElement | null {
    return this.#title;
  }

  /** Opens or closes the block as the one that it replaces. */
  openLike(earlier: SectionBlock): void {
    this.expand(earlier.#expanded);
  }

  insert(section: StylePropertiesSection, after?: StylePropertiesSection): void {
    section.element.classList.toggle('collapsed', !this.#expanded);
    this.sections.splice(after ? this.sections.indexOf(after) + 1 : this.sections.length, 0, section);
    this.element.insertBefore(section.element, after?.element.nextSibling ?? null);
  }

  remove(section: StylePropertiesSection): void {
    if (this.sections.includes(section)) {
      this.sections.splice(this.sections.indexOf(section), 1);
      section.element.remove();
    }
  }

  expand(expanded: boolean): void {
    if (!this.#icon || !this.#title) {
      return;
    }
    this.#expanded = expanded;
    this.#icon.name = expanded ? 'triangle-down' : 'triangle-right';
    this.#title.classList.toggle('empty-section', !expanded);
    ARIAUtils.setExpanded(this.#title, expanded);
    for (const {element} of this.sections) {
      element.classList.toggle('collapsed', !expanded);
    }
  }

  /** Returns how many sections match the filter. `countInLayers` is that number for the layers of this block. */
  updateFilter(countInLayers: number): number {
    const count = this.sections.filter(section => section.updateFilter()).length;
    this.#title?.classList.toggle('hidden', count + countInLayers === 0);
    return count;
  }
}
