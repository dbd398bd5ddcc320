import {
  type ObjectPropertiesSection,
  registerLazySection,
} from '#ui/legacy/components/object_ui/ObjectPropertiesSection.ts';
import {jslogOf} from '#ui/legacy/tree/TreeElement.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {SelectablePart} from './SelectableParts.ts';

const UNBUILT_CLASS = 'console-closed-object';
/** The pointer comes before all else that it does. The others are for the keyboard, assistive technology and scripts. */
const FIRST_EVENTS = ['pointerover', 'focusin', 'click', 'contextmenu'] as const;

/**
 * An object in a row that nobody has opened. It looks like a closed tree, also to assistive technology, but the tree is only
 * built when the user turns to it. Few ever are, and trees are most of what a row costs.
 */
export class ClosedObject implements SelectablePart {
  /** Becomes the element of the tree. */
  readonly element = document.createElement('div');
  readonly #title: HTMLElement;
  readonly #build: (element: HTMLElement) => ObjectPropertiesSection;
  /** Stands for the arrow, as in a tree. */
  readonly #expandLoggable = {};
  #section: ObjectPropertiesSection | null = null;

  constructor(title: HTMLElement, build: (element: HTMLElement) => ObjectPropertiesSection) {
    this.#title = title;
    this.#build = build;
    const {element} = this;
    element.className = `console-view-object-properties-section ${UNBUILT_CLASS}`;
    element.role = 'tree';
    element.tabIndex = -1;
    title.role = 'treeitem';
    title.ariaExpanded = 'false';
    element.setAttribute('jslog', `${VisualLogging.tree()}`);
    title.setAttribute('jslog', jslogOf());
    VisualLogging.registerLoggable(this.#expandLoggable, `${VisualLogging.expand()}`, title);
    element.append(title);
    for (const type of FIRST_EVENTS) {
      element.addEventListener(type, this, {capture: true});
    }
    registerLazySection(element, () => this.section());
  }

  forceSelect(): void {
    this.section().forceSelect();
  }

  section(): ObjectPropertiesSection {
    if (!this.#section) {
      const {element} = this;
      for (const type of FIRST_EVENTS) {
        element.removeEventListener(type, this, {capture: true});
      }
      element.classList.remove(UNBUILT_CLASS);
      for (const attribute of ['role', 'tabindex']) {
        element.removeAttribute(attribute);
      }
      this.#title.role = null;
      this.#title.ariaExpanded = null;
      this.#section = this.#build(element);
      const row = this.#section.objectTreeElement();
      VisualLogging.replaceLoggable(element, this.#section.contentElement);
      VisualLogging.replaceLoggable(this.#title, row.listItemElement);
      VisualLogging.replaceLoggable(this.#expandLoggable, row.expandLoggable);
    }
    return this.#section;
  }

  handleEvent(event: Event): void {
    const section = this.section();
    if (event.type === 'focusin') {
      section.focus();
    } else if (event.type !== 'pointerover') {
      // The event's path was fixed before the tree was there.
      event.consume(true);
      section.objectTreeElement().listItemElement.dispatchEvent(new MouseEvent(event.type, event as MouseEvent));
    }
  }
}
