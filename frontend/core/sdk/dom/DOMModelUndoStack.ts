import type {DOMModel} from './DOMModel.ts';

let instance: DOMModelUndoStack | undefined;

/** The order of DOM and style edits across all targets. Each backend keeps its own history; this says whose turn it is. */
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

  /** Minor changes in a row, such as the steps of a drag, are undone as one. */
  async markUndoableState(model: DOMModel, minorChange: boolean): Promise<void> {
    if (this.#modelWithMinorChange && this.#modelWithMinorChange !== model) {
      void this.markUndoableState(this.#modelWithMinorChange, false);
    }
    // The minor changes have their entry already, and the backend makes one state of them and this change.
    if (this.#modelWithMinorChange !== model) {
      this.#stack.length = this.#index;
      this.#index = this.#stack.push(model);
    }
    this.#modelWithMinorChange = minorChange ? model : null;
    if (!minorChange) {
      await model.getAgent().invoke_markUndoableState();
    }
  }

  /** Makes a state of the minor changes so far, so that later ones can be dropped without them. */
  async closeMinorChanges(): Promise<void> {
    if (this.#modelWithMinorChange) {
      await this.markUndoableState(this.#modelWithMinorChange, false);
    }
  }

  /**
   * Forgets the minor changes since the last state, which the caller has taken back by writing the old text. The
   * backend drops edits of a style sheet that come to nothing, but keeps those of a style attribute.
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
