import type {DOMModel} from './DOMModel.ts';

let instance: DOMModelUndoStack | undefined;

/**
 * The order of DOM and style edits across all targets. Each backend keeps its own history; this stack knows which one
 * is next.
 */
export class DOMModelUndoStack {
  /** One entry for each undoable state. */
  #stack: DOMModel[] = [];
  /** How many states can be undone. */
  #index = 0;
  #modelWithMinorChange: DOMModel | null = null;

  static instance({forceNew = false} = {}): DOMModelUndoStack {
    if (!instance || forceNew) {
      instance = new DOMModelUndoStack();
    }
    return instance;
  }

  /** Consecutive minor changes, such as the steps of a drag, are undone together. */
  async markUndoableState(model: DOMModel, minorChange: boolean): Promise<void> {
    if (this.#modelWithMinorChange && this.#modelWithMinorChange !== model) {
      void this.markUndoableState(this.#modelWithMinorChange, false);
    }
    // The minor changes already have an entry, and the backend combines them with this change into one state.
    if (this.#modelWithMinorChange !== model) {
      this.#stack.length = this.#index;
      this.#index = this.#stack.push(model);
    }
    this.#modelWithMinorChange = minorChange ? model : null;
    if (!minorChange) {
      await model.getAgent().invoke_markUndoableState();
    }
  }

  /** Completes the current minor changes as a state of their own, so that later ones can be dropped without them. */
  async closeMinorChanges(): Promise<void> {
    if (this.#modelWithMinorChange) {
      await this.markUndoableState(this.#modelWithMinorChange, false);
    }
  }

  /**
   * Forgets the minor changes since the last state, which the caller has reverted by writing the old text. The backend
   * drops style-sheet edits that cancel out, but keeps such edits of a style attribute.
   */
  async dropMinorChanges(model: DOMModel, {ofAttribute}: {ofAttribute: boolean}): Promise<void> {
    if (this.#modelWithMinorChange === model) {
      this.#modelWithMinorChange = null;
      this.#stack.length = --this.#index;
      if (ofAttribute) {
        await model.getAgent().invoke_undo();
      }
    }
  }

  async undo(): Promise<void> {
    if (this.#index > 0) {
      this.#modelWithMinorChange = null;
      await this.#stack[--this.#index].getAgent().invoke_undo();
    }
  }

  async redo(): Promise<void> {
    if (this.#index < this.#stack.length) {
      this.#modelWithMinorChange = null;
      await this.#stack[this.#index++].getAgent().invoke_redo();
    }
  }

  /** Forgets the states of a model whose document is gone. */
  dispose(model: DOMModel): void {
    this.#index = this.#stack.slice(0, this.#index).filter(entry => entry !== model).length;
    this.#stack = this.#stack.filter(entry => entry !== model);
    if (this.#modelWithMinorChange === model) {
      this.#modelWithMinorChange = null;
    }
  }
}
