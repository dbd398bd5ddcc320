/*
 * Keeps the open rows of a tree as a set of string keys, so that the state outlives the row
 * objects. A key joins the id given to `watchSection` with the names on the way down to the row,
 * and events of the tree keep the set current. Rows whose key is in the set are expanded as they
 * are attached.
 */
import type {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import {Events, type TreeOutline} from '#ui/legacy/tree/TreeOutline.ts';
import {ObjectPropertyTreeElement} from './ObjectPropertyTreeElement.ts';
import type {RootElement} from './RootElement.ts';

/**
 * Weak keys, so that remembering a row doesn't keep it alive.
 */
const sectionIds = new WeakMap<TreeElement, string>();
const cachedKeys = new WeakMap<TreeElement, string>();

/** Remembers which rows of a tree were open, and opens them again when the same object is shown anew. */
export class ObjectPropertiesSectionsTreeExpandController {
  readonly #expandedKeys = new Set<string>();

  constructor(treeOutline: TreeOutline) {
    treeOutline.addEventListener(Events.ElementAttached, ({data: element}) => {
      if (element.isExpandable() && this.#isRemembered(element)) {
        element.expand();
      }
    });
    treeOutline.addEventListener(Events.ElementExpanded, ({data: element}) => {
      this.#expandedKeys.add(keyOf(element));
    });
    treeOutline.addEventListener(Events.ElementCollapsed, ({data: element}) => {
      this.#expandedKeys.delete(keyOf(element));
    });
  }

  #isRemembered(element: TreeElement): boolean {
    return this.#expandedKeys.has(keyOf(element));
  }

  /** `id` identifies the section when the same object is shown again. */
  watchSection(id: string, section: RootElement): void {
    sectionIds.set(section, id);
    // Computing the key of a section throws while it belongs to no tree, hence the check of
    // `treeOutline` first.
    if (this.#expandedKeys.has(id) || (section.treeOutline && this.#isRemembered(section))) {
      section.expand();
    }
  }

  stopWatchSectionsWithId(id: string): void {
    for (const key of this.#expandedKeys) {
      // The colon keeps id "1" from matching the keys of id "10". Deleting from a Set during its
      // own iteration is well defined.
      if (key.startsWith(`${id}:`)) {
        this.#expandedKeys.delete(key);
      }
    }
  }
}

function keyOf(element: TreeElement): string {
  const cached = cachedKeys.get(element);
  if (cached !== undefined) {
    return cached;
  }
  if (!element.treeOutline) {
    throw new Error('No tree outline available');
  }
  const names = [];
  const hiddenRoot = element.treeOutline.rootElement();
  let section = element;
  // Walks up to the topmost row below the hidden root, which is the section. With id "s", a
  // section titled "Local" and properties a and b, the key of b is "s:Local.a.b".
  for (let current: TreeElement | null = element; current && current !== hiddenRoot; current = current.parent) {
    section = current;
    names.unshift(current instanceof ObjectPropertyTreeElement ? current.property.name : current.titleAsText());
  }
  const id = sectionIds.get(section);
  const path = names.join('.');
  const key = `${id}${path ? `:${path}` : ''}`;
  // A key without an id isn't cached, because `watchSection` may still give the section one.
  if (id !== undefined) {
    cachedKeys.set(element, key);
  }
  return key;
}
