import {Mutex} from '#core/common/async/Mutex.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {DOMModel} from './DOMModel.ts';

/** For edits whose refusal is an error. */
export const isAccepted = (answer: Protocol.ProtocolResponseWithError): boolean => !answer.getError();

let instance: DOMModelUndoStack | undefined;

/**
 * The order of DOM and style edits across all targets. Each backend keeps its own history, divided into states by marks;
 * this stack knows which backend is next. Edits, undos and redos run in the order in which they were asked for.
 */
export class DOMModelUndoStack {
  /** One entry for each undoable state. */
  #stack: DOMModel[] = [];
  /** How many states can be undone. */
  #index = 0;
  #modelWithMinorChange: DOMModel | null = null;
  /** Models whose next edit needs a mark before it, because an undo also takes back the mark below the undone state. */
  readonly #withoutMark = new Set<DOMModel>();
  readonly #operations = new Mutex();

  static instance({forceNew = false} = {}): DOMModelUndoStack {
    if (!instance || forceNew) {
      instance = new DOMModelUndoStack();
    }
    return instance;
  }

  /**
   * Sends an edit and, if the backend accepts it, records it as a state. Consecutive minor changes, such as the steps of
   * a drag, are undone together with the major change after them.
   */
  edit<T>(model: DOMModel, minorChange: boolean, send: () => Promise<T>, accepts: (answer: T) => boolean): Promise<T> {
    return this.#operations.run(async () => {
      if (this.#withoutMark.delete(model)) {
        // The backend now forgets what was undone, even if it refuses the edit.
        this.#stack.length = this.#index;
        void model.getAgent().invoke_markUndoableState();
      }
      const answer = await send();
      if (accepts(answer)) {
        this.markUndoableState(model, minorChange);
      }
      return answer;
    });
  }

  /** Records an edit that the backend has accepted. */
  markUndoableState(model: DOMModel, minorChange: boolean): void {
    if (this.#modelWithMinorChange !== model) {
      this.#closeMinorChanges();
      this.#stack.length = this.#index;
      this.#index = this.#stack.push(model);
    }
    // The minor changes already have an entry, and the backend combines them with this change into one state.
    this.#modelWithMinorChange = model;
    if (!minorChange) {
      this.#closeMinorChanges();
    }
  }

  #closeMinorChanges(): void {
    void this.#modelWithMinorChange?.getAgent().invoke_markUndoableState();
    this.#modelWithMinorChange = null;
  }

  /** Completes the current minor changes as a state of their own, so that later ones can be dropped without them. */
  closeMinorChanges(): Promise<void> {
    return this.#operations.run(() => this.#closeMinorChanges());
  }

  /** Takes back the minor changes since the last state. Returns false if there are none, or the page can't undo them. */
  revertMinorChanges(model: DOMModel): Promise<boolean> {
    return this.#operations.run(async () => {
      if (this.#modelWithMinorChange !== model) {
        return false;
      }
      this.#modelWithMinorChange = null;
      this.#stack.length = --this.#index;
      return await this.#undo(model);
    });
  }

  undo(): Promise<void> {
    return this.#operations.run(async () => {
      if (this.#index > 0) {
        this.#modelWithMinorChange = null;
        await this.#undo(this.#stack[--this.#index]);
      }
    });
  }

  #undo(model: DOMModel): Promise<boolean> {
    this.#withoutMark.add(model);
    return this.#follow(model, model.getAgent().invoke_undo());
  }

  redo(): Promise<void> {
    return this.#operations.run(async () => {
      if (this.#index < this.#stack.length) {
        const model = this.#stack[this.#index++];
        this.#withoutMark.delete(model);
        await this.#follow(model, model.getAgent().invoke_redo());
      }
    });
  }

  /** A backend drops its whole history if the page has changed so much that a step has failed. */
  async #follow(model: DOMModel, step: Promise<Protocol.ProtocolResponseWithError>): Promise<boolean> {
    const isDone = isAccepted(await step);
    if (!isDone) {
      this.dispose(model);
    }
    return isDone;
  }

  /** Forgets the states of a model, as when its document is gone. */
  dispose(model: DOMModel): void {
    this.#index = this.#stack.slice(0, this.#index).filter(entry => entry !== model).length;
    this.#stack = this.#stack.filter(entry => entry !== model);
    this.#withoutMark.delete(model);
    if (this.#modelWithMinorChange === model) {
      this.#modelWithMinorChange = null;
    }
  }
}
