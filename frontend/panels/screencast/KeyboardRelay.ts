import type {InputModel} from './InputModel.ts';

/**
 * An invisible text field that has the focus while the page is operated through its picture. Input methods only work in
 * text fields, so without one nobody could write Chinese, and dead keys would do nothing.
 */
export class KeyboardRelay {
  readonly element = document.createElement('textarea');
  readonly #model: InputModel | null;

  /** `isHandled` is asked first, and tells whether the page must not get the event. */
  constructor(model: InputModel | null, isHandled: (event: KeyboardEvent) => boolean) {
    this.#model = model;
    this.element.className = 'screencast-keyboard';
    this.element.spellcheck = false;
    for (const type of ['keydown', 'keyup', 'keypress'] as const) {
      this.element.addEventListener(type, event => {
        // The input method uses these keys itself.
        if (event.isComposing || event.keyCode === INPUT_METHOD_KEY_CODE || isHandled(event)) {
          return;
        }
        model?.emitKeyEvent(event);
        event.consume(event.type !== 'keydown' || !isFollowedByCharacter(event));
      });
    }
    this.element.addEventListener('compositionupdate', ({data}) => model?.composeText(data));
    this.element.addEventListener('compositionend', ({data}) => this.#insert(data));
    this.element.addEventListener('input', event => {
      // Text that comes without keys, as from an emoji picker.
      if (!(event as InputEvent).isComposing) {
        this.#insert(this.element.value);
      }
    });
  }

  /** Input methods show their candidates at this place of the picture. */
  focusAt(x: number, y: number): void {
    this.element.style.translate = `${x}px ${y}px`;
    this.element.focus({preventScroll: true});
  }

  #insert(text: string): void {
    this.element.value = '';
    if (text) {
      this.#model?.insertText(text);
    } else {
      this.#model?.composeText('');
    }
  }
}

/** What browsers report instead of the key that was pressed. */
const INPUT_METHOD_KEY_CODE = 229;

/** Such a press must keep its default action, or its character would never come. */
function isFollowedByCharacter({key, ctrlKey, altKey, metaKey}: KeyboardEvent): boolean {
  return key === 'Enter' || (key.length === 1 && !metaKey && (altKey || !ctrlKey));
}
