import {isEscKey} from '#core/platform/KeyboardUtilities.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {ElementFocusRestorer, markBeingEdited} from '#ui/legacy/dom/ElementHelpers.ts';

/**
 * What a key or a paste does to the edit: "commit", "cancel", "move-forward" or "move-backward" (commit and tell the
 * owner to go on with the neighbour). With any other text the editing goes on.
 */
export type FinishResult = string;
export type CommitHandler<T> = (
  element: Element,
  newText: string,
  oldText: string | null,
  context: T,
  moveDirection: string,
) => void;
export type CancelHandler<T> = (element: Element, context: T) => void;
/** Whether leaving the field commits. */
export type BlurHandler = (element: Element, event?: Event) => boolean;

export class Config<T = unknown> {
  readonly commitHandler: CommitHandler<T>;
  readonly cancelHandler: CancelHandler<T>;
  readonly context: T;
  readonly blurHandler: BlurHandler;
  pasteHandler?: (event: Event) => FinishResult;
  postKeydownFinishHandler?: (event: Event) => FinishResult;

  constructor(
    commitHandler: CommitHandler<T>,
    cancelHandler: CancelHandler<T>,
    context?: T,
    blurHandler: BlurHandler = () => true,
  ) {
    this.commitHandler = commitHandler;
    this.cancelHandler = cancelHandler;
    this.context = context as T;
    this.blurHandler = blurHandler;
  }

  /** Called for every key that doesn't end the editing by itself. */
  setPostKeydownFinishHandler(handler: (event: Event) => FinishResult): void {
    this.postKeydownFinishHandler = handler;
  }
}

export interface Controller {
  commit(): void;
  cancel(): void;
}

function isTextInput(element: Element): element is HTMLInputElement {
  return element instanceof HTMLInputElement && element.type === 'text';
}

function textOf(element: Element): string {
  return isTextInput(element) ? element.value : (element.textContent ?? '');
}

function setOrRemoveAttribute(element: Element, name: string, value: string | null): void {
  if (value === null) {
    element.removeAttribute(name);
  } else {
    element.setAttribute(name, value);
  }
}

function resultOfKey(event: KeyboardEvent): FinishResult {
  if (event.key === 'Enter') {
    return 'commit';
  }
  if (isEscKey(event)) {
    return 'cancel';
  }
  return event.key === 'Tab' ? `move-${event.shiftKey ? 'backward' : 'forward'}` : '';
}

/** The caret also scrolls blocks without a scroll bar, in which the user could not scroll back. */
function keepScrollOffsets(element: HTMLElement): () => void {
  const offsets: Array<[Element, number]> = [];
  for (let parent = element.parentElementOrShadowHost(); parent; parent = parent.parentElementOrShadowHost()) {
    if (getComputedStyle(parent).overflowX === 'hidden') {
      offsets.push([parent, parent.scrollLeft]);
    }
  }
  return () => {
    for (const [parent, offset] of offsets) {
      parent.scrollLeft = offset;
    }
  };
}

/** Makes the element an editable field; the returned operation undoes it. */
function openField(element: HTMLElement): () => void {
  const role = element.getAttribute('role');
  const tabIndex = element.getAttribute('tabindex');
  element.classList.add('editing');
  element.setAttribute('contenteditable', 'plaintext-only');
  ARIAUtils.markAsTextBox(element);
  if (tabIndex === null || element.tabIndex < 0) {
    element.tabIndex = 0;
  }
  const restoreScrollOffsets = keepScrollOffsets(element);
  const focusRestorer = new ElementFocusRestorer(element);
  return () => {
    focusRestorer.restore();
    element.classList.remove('editing');
    element.removeAttribute('contenteditable');
    setOrRemoveAttribute(element, 'role', role);
    setOrRemoveAttribute(element, 'tabindex', tabIndex);
    element.scrollTop = 0;
    element.scrollLeft = 0;
    restoreScrollOffsets();
  };
}

/** Lets the user edit the text of an element where it stands. */
export class InplaceEditor {
  /** Returns null when the element is being edited already. */
  static startEditing<T>(element: HTMLElement, config: Config<T>): Controller | null {
    if (!markBeingEdited(element, true)) {
      return null;
    }
    const closeField = openField(element);
    const oldText = textOf(element);
    const listening = new AbortController();
    let moveDirection = '';

    const end = (): void => {
      markBeingEdited(element, false);
      listening.abort();
      closeField();
    };
    const commit = (): void => {
      end();
      config.commitHandler(element, textOf(element), oldText, config.context, moveDirection);
      element.dispatchEvent(new Event('change'));
    };
    const cancel = (): void => {
      if (isTextInput(element)) {
        element.value = oldText;
      } else {
        element.textContent = oldText;
      }
      end();
      config.cancelHandler(element, config.context);
    };
    const leave = (event?: Event): void => {
      if (config.blurHandler(element, event)) {
        commit();
      }
    };
    const finish = (result: FinishResult, event: Event): void => {
      if (result === 'commit') {
        commit();
        event.consume(true);
      } else if (result === 'cancel') {
        cancel();
        event.consume(true);
      } else if (result.startsWith('move-')) {
        moveDirection = result.slice('move-'.length);
        if ((event as KeyboardEvent).key === 'Tab') {
          event.consume(true);
        }
        leave();
      }
    };

    const {signal} = listening;
    element.addEventListener('blur', leave, {signal});
    element.addEventListener(
      'keydown',
      event => {
        // While an input method composes, Enter and Escape belong to it.
        if (!event.isComposing) {
          finish(resultOfKey(event) || config.postKeydownFinishHandler?.(event) || '', event);
        }
      },
      {signal, capture: true},
    );
    const {pasteHandler} = config;
    if (pasteHandler) {
      element.addEventListener('paste', event => finish(pasteHandler(event), event), {signal, capture: true});
    }
    return {commit, cancel};
  }
}
