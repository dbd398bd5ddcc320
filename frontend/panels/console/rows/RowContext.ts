import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type {ConsoleMessage} from '#core/sdk/runtime/ConsoleMessage.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {type ScriptLinks, TextLinks} from '#ui/legacy/components/utils/TextLinks.ts';
import {TextElement} from '#ui/legacy/dom/TextElement.ts';
import {type ResizeListener, SelectableParts} from './SelectableParts.ts';

/** The maximum length of a link's text. */
const MAX_LINK_LENGTH = 40;

const textLinks = new TextLinks(MAX_LINK_LENGTH);

/** What the runtime has said about the values of a message. */
const answers = new WeakMap<ConsoleMessage, Map<string, Promise<unknown>>>();

/** What the formatters of one row share while the row has elements. */
export class RowContext {
  readonly message: ConsoleMessage;
  readonly parts: SelectableParts;
  /** Null when only the text of the elements is needed. Then nothing is fetched or made expandable. */
  readonly #onTextChanged: (() => void) | null;
  #linkifier: Linkifier | null = null;
  #isDisposed = false;
  #unfilledCount = 0;
  readonly #fillings: Array<Promise<void>> = [];
  #isShownOtherwise = false;

  constructor(message: ConsoleMessage, onResize: ResizeListener = () => {}, onTextChanged: (() => void) | null = null) {
    this.message = message;
    this.parts = new SelectableParts(onResize);
    this.#onTextChanged = onTextChanged;
  }

  /** The row's own, so that its links end with its elements. */
  get linkifier(): Linkifier {
    if (!this.#linkifier) {
      this.#linkifier = new Linkifier(MAX_LINK_LENGTH);
      if (this.#isDisposed) {
        // An answer has come too late. Its links lead nowhere.
        this.#linkifier.dispose();
      }
    }
    return this.#linkifier;
  }

  /** For the links around the message, which a text needs too. */
  get links(): ScriptLinks {
    return this.isTextOnly ? textLinks : this.linkifier;
  }

  /** Call this for a part whose elements say something else than its text, such as the beginning of it. */
  markAsShownOtherwise(): void {
    this.#isShownOtherwise = true;
  }

  /** Whether only the elements know what the row shows. */
  get isShownOtherwise(): boolean {
    return this.#isShownOtherwise;
  }

  get isTextOnly(): boolean {
    return !this.#onTextChanged;
  }

  /** An element for a part of the row. */
  createSpan(): HTMLElement {
    return this.isTextOnly ? TextElement.create() : document.createElement('span');
  }

  /**
   * Asks a question about a value of the message only once. The row is drawn again after it was out of view, and must then
   * look the same, even if the runtime has gone in the meantime.
   */
  ask<T>(question: string, {objectId}: RemoteObject, ask: () => Promise<T>): Promise<T> {
    const known = getWithDefault(answers, this.message, () => new Map<string, Promise<unknown>>());
    return getWithDefault(known, `${question} ${objectId}`, ask) as Promise<T>;
  }

  /** Replaces the element's content when the runtime has answered. On failure the old content stays. */
  fillLater(element: HTMLElement, build: () => Promise<Array<Node | string>>): void {
    const onTextChanged = this.#onTextChanged;
    if (!onTextChanged) {
      return;
    }
    this.#unfilledCount++;
    const filling = build()
      .then(
        nodes => this.#isDisposed || element.replaceChildren(...nodes),
        error => console.error('A part of a console message could not be built', error),
      )
      .then(() => {
        this.#unfilledCount--;
        if (!this.#isDisposed) {
          onTextChanged();
        }
      });
    this.#fillings.push(filling);
  }

  /** Whether no more content is on its way. */
  get isFilled(): boolean {
    return this.#unfilledCount === 0;
  }

  /** Completes when all content has come and the links name the files that they lead to. */
  async whenFilled(): Promise<void> {
    await Promise.all(this.#fillings);
    if (DebuggerWorkspaceBinding.hasInstance()) {
      await DebuggerWorkspaceBinding.instance().pendingLiveLocationChangesPromise();
    }
  }

  /** Call this when the elements are no longer needed. It ends their live links. */
  dispose(): void {
    this.#isDisposed = true;
    this.#linkifier?.dispose();
  }
}
