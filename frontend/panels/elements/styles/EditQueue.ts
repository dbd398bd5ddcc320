import {currentPath} from '#panels/elements/tree/successors.ts';
import {holdKeys} from '#ui/legacy/dom/holdKeys.ts';
import type {StylePropertiesSection} from './StylePropertiesSection.ts';
import type {StylesSidebarPane} from './StylesSidebarPane.ts';
import {successorOf} from './successorOf.ts';

type Pane = Pick<
  StylesSidebarPane,
  'allSections' | 'forceUpdate' | 'nodePath' | 'once' | 'rebuildIfIdle' | 'sectionList'
>;

/** Lets the edits of the Styles pane wait for each other, and for sections that are about to be built anew. */
export class EditQueue {
  readonly #pane: Pane;
  #operations: Promise<unknown> = Promise.resolve();
  #operationCount = 0;
  /** How many undos and redos aren't shown yet. */
  #pendingRebuilds = 0;
  #postponedEdit: (() => void) | null = null;

  constructor(pane: Pane) {
    this.#pane = pane;
  }

  isEmpty(): boolean {
    return !this.#operationCount;
  }

  /** Settles once the changes asked for so far have run. */
  get settled(): Promise<unknown> {
    return this.#operations;
  }

  /**
   * Runs changes to the page one after the other, and completes when none is waiting any more. Until then the sections and
   * their rows stay, so that each change can look up in them, when its turn comes, what it is meant for. One that throws is
   * logged.
   */
  async run(operation: () => Promise<unknown>): Promise<void> {
    this.#operationCount++;
    this.#operations = this.#operations.then(operation).catch(error => console.error(error));
    await this.#operations;
    this.#operationCount--;
    while (this.#operationCount) {
      await this.#operations;
    }
    this.#pane.rebuildIfIdle();
  }

  /**
   * Runs an undo or a redo, which may change any rule, and rebuilds. What the user types or begins to edit meanwhile
   * waits for the new sections.
   */
  async rebuildAfter(operation: () => Promise<unknown>): Promise<void> {
    this.#pendingRebuilds++;
    const replayKeys = holdKeys(this.#pane.sectionList);
    await this.run(operation);
    const rebuilt = this.#pane.once('StylesUpdateCompleted');
    this.#pane.forceUpdate();
    await rebuilt;
    this.#pendingRebuilds--;
    if (!this.#pendingRebuilds) {
      this.#postponedEdit?.();
      this.#postponedEdit = null;
    }
    replayKeys();
  }

  /** Returns whether an edit has to wait for a rebuild. It then begins in the section that takes the place of this one. */
  postpone(section: StylePropertiesSection, begin: (section: StylePropertiesSection) => void): boolean {
    if (!this.#pendingRebuilds) {
      return false;
    }
    const before = this.#pane.allSections();
    this.#postponedEdit = () => {
      const successor = this.#successorOf(section, before);
      if (successor) {
        begin(successor);
      }
    };
    return true;
  }

  /** Where the page shows the same rule of the same element again, after a reload; undefined if that can't be told. */
  async findSuccessor(section: StylePropertiesSection): Promise<StylePropertiesSection | undefined> {
    const before = this.#pane.allSections();
    await this.rebuildAfter(() => Promise.resolve());
    while (!this.#pane.nodePath) {
      await this.#pane.once('StylesUpdateCompleted');
    }
    return this.#successorOf(section, before);
  }

  #successorOf(section: StylePropertiesSection, before: StylePropertiesSection[]): StylePropertiesSection | undefined {
    const isSameNode = currentPath(section.matchedStyles.node()) === this.#pane.nodePath;
    return isSameNode ? successorOf(section, before, this.#pane.allSections()) : undefined;
  }
}
