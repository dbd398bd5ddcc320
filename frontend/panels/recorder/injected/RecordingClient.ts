import type {PointerButton, PointerDeviceType, Selector} from '../models/Schema.ts';
import {clickTarget, isUnderMouse, isWithin, offsetWithin} from './clicks.ts';
import {editableText} from './editableText.ts';
import {ClientLogger} from './Logger.ts';
import type {ChangeMessage, SetupOptions, StepMessage, StopShortcut} from './messages.ts';
import type {AccessibilityFunctions} from './selectors/ARIASelector.ts';
import {noteTraits} from './selectors/lastingTraits.ts';
import {SelectorComputer} from './selectors/SelectorComputer.ts';

/** Bindings that the panel adds to this world. */
declare const addStep: (message: string) => void;
declare const stopShortcut: (keyCount: string) => void;

const LONG_PRESS = 350;
/** Within this time, pages draw what a press has changed, also if they ask a server on the same machine for it. */
const PRESS_EFFECT = 20;
/** The key code of keys that an input method handles. */
const INPUT_METHOD = 229;

const buttons: PointerButton[] = ['auxiliary', 'secondary', 'back', 'forward'];

export const defaultSetupOptions: Readonly<SetupOptions> = Object.freeze<SetupOptions>({
  debug: false,
  allowUntrustedEvents: false,
  selectorTypesToRecord: ['aria', 'css', 'text', 'xpath', 'pierce'],
});

/** The element of the last event, whose selectors are kept while it stays the same. */
class Target {
  readonly #computer: SelectorComputer;
  #element: Element | null = document.documentElement;
  selectors: string[][] = [];

  constructor(computer: SelectorComputer) {
    this.#computer = computer;
  }

  get element(): Element | null {
    return this.#element;
  }

  update(element: Element): void {
    if (this.#element !== element) {
      this.selectors = this.#computer.getSelectors(element);
      this.#element = element;
    }
  }
}

const attributesOf = ({attributes}: Element) => Array.from(attributes, ({name, value}) => `${name}=${value}`).join();

/** Whether the page has replaced an element by one just like it. If a press has selected it, it looks different. */
function isDrawnAnew(old: Element, current: Element): boolean {
  let isSame = !old.isConnected && current.isEqualNode(old);
  let [oldParent, parent] = [old.parentElement, current.parentElement];
  while (isSame && oldParent && parent) {
    isSame = attributesOf(oldParent) === attributesOf(parent);
    [oldParent, parent] = [oldParent.parentElement, parent.parentElement];
  }
  return isSame;
}

/** Reports what the user does in this frame. */
export class RecordingClient {
  readonly #logger: ClientLogger;
  readonly #computer: SelectorComputer;
  readonly #isTrusted: (event: Event) => boolean;
  readonly #stopShortcuts: readonly StopShortcut[];
  #inputTarget: Target;
  #clickTarget: Target;
  /** Codes of pressed keys whose release is no step. */
  readonly #silentKeys = new Set<string>();
  #lastKeyDown?: {element: Element | null; key: string; code: string};
  #lastPointerDown = 0;
  /** What was pressed last and where, with all that contained it. */
  #pressed?: {
    element: Element;
    box: DOMRect;
    path: EventTarget[];
    pointerType: string;
    offsetX: number;
    offsetY: number;
    /** Whether it was still there a moment later. What has gone by then has most likely gone by the press. */
    outlastsPress?: boolean;
  };
  /** What the press on a number field's arrow has changed. It is a step only if no click follows, which does it again. */
  #arrowChange?: ChangeMessage;
  #lastClick = 0;
  /** The page got no click for the last press. The next one is no second click, whatever the browser counts. */
  #hasLostClick = false;

  readonly #listeners: {[type: string]: (event: never) => void} = {
    keydown: (event: KeyboardEvent) => this.#onKeyDown(event),
    beforeinput: (event: Event) => this.#updateInputTarget(event),
    input: (event: Event) => this.#onInput(event),
    keyup: (event: KeyboardEvent) => this.#onKeyUp(event),
    pointerover: noteTraits,
    pointerdown: (event: PointerEvent) => {
      this.#sendArrowChange();
      this.#lastPointerDown = event.timeStamp;
      this.#lastKeyDown = undefined;
      const element = clickTarget(event);
      // The page may have put other content into the same elements, as lists do that are sorted or scrolled.
      this.#inputTarget = new Target(this.#computer);
      this.#clickTarget = new Target(this.#computer);
      this.#clickTarget.update(element);
      const box = element.getBoundingClientRect();
      const {pointerType} = event;
      const pressed = {element, box, path: event.composedPath(), pointerType, ...offsetWithin(element, event)};
      this.#pressed = pressed;
      setTimeout(() => Object.assign(pressed, {outlastsPress: element.isConnected}), PRESS_EFFECT);
    },
    pointerup: (event: PointerEvent) => {
      // The page gets no click if a timer has drawn it anew in between, as in a list that changes every second.
      if (this.#pressed?.outlastsPress && isDrawnAnew(this.#pressed.element, clickTarget(event))) {
        this.#pressed = undefined;
        this.#hasLostClick = true;
      }
    },
    mouseup: (event: MouseEvent) => {
      // The browser sends no click if what was pressed has gone, such as a menu's item that takes effect at the release.
      const pressed = this.#pressed;
      if (pressed?.pointerType === 'mouse' && !pressed.element.isConnected && isWithin(pressed.box, event)) {
        this.#onClick(event);
      }
    },
    click: (event: MouseEvent) => this.#onClick(event),
    auxclick: (event: MouseEvent) => this.#onClick(event),
    beforeunload: () => {
      this.#logger.log('Unloading...');
      this.#send({type: 'beforeUnload'});
    },
  };

  constructor(accessibility: AccessibilityFunctions | null, options: SetupOptions = defaultSetupOptions) {
    this.#logger = new ClientLogger(options.debug ? 'debug' : 'silent');
    this.#logger.log('creating a RecordingClient');
    this.#computer = new SelectorComputer(
      accessibility,
      this.#logger,
      options.selectorAttribute,
      options.selectorTypesToRecord,
    );
    this.#inputTarget = new Target(this.#computer);
    this.#clickTarget = new Target(this.#computer);
    this.#isTrusted = options.allowUntrustedEvents ? () => true : event => event.isTrusted;
    this.#stopShortcuts = options.stopShortcuts ?? [];
  }

  start(): void {
    this.#logger.log('Setting up recording listeners');
    for (const type of Object.keys(this.#listeners)) {
      window.addEventListener(type, this.#onEvent, true);
    }
    // Once more, after the page has handled the release and perhaps removed what was pressed.
    window.addEventListener('mouseup', this.#onEvent);
  }

  stop(): void {
    this.#logger.log('Tearing down client listeners');
    for (const type of Object.keys(this.#listeners)) {
      window.removeEventListener(type, this.#onEvent, true);
    }
    window.removeEventListener('mouseup', this.#onEvent);
    this.#sendArrowChange();
  }

  readonly #onEvent = (event: Event): void => {
    if (this.#isTrusted(event)) {
      this.#listeners[event.type](event as never);
    }
  };

  getSelectors(element: Element): string[][] {
    return this.#computer.getSelectors(element);
  }

  getCSSSelector(element: Element): string[] | null {
    return this.#computer.getCSSSelector(element);
  }

  getTextSelector(element: Element): string[] | null {
    return this.#computer.getTextSelector(element);
  }

  /** In a list, each selector searches the shadow root (or else the content) of what the previous one found. */
  queryCSSSelectorAllForTesting(selector: Selector): Element[] {
    const parts = [selector].flat();
    let found: Element[] = parts.length ? [document.documentElement] : [];
    for (const part of parts) {
      found = found.flatMap(scope => [...(scope.shadowRoot ?? scope).querySelectorAll(part)]);
    }
    return found;
  }

  #updateInputTarget(event: Event): void {
    const [target] = event.composedPath();
    if (!(target instanceof Element)) {
      throw new Error('Assertion failed!');
    }
    this.#inputTarget.update(target);
  }

  #onKeyDown(event: KeyboardEvent): void {
    const shortcut = this.#stopShortcuts.find(
      ({shift, ctrl, meta, keyCode}) =>
        event.shiftKey === shift && event.ctrlKey === ctrl && event.metaKey === meta && event.keyCode === keyCode,
    );
    if (shortcut) {
      this.stop();
      event.preventDefault();
      event.stopImmediatePropagation();
      const {meta, ctrl, shift, alt, keyCode} = shortcut;
      stopShortcut(String([meta, ctrl, shift, alt, keyCode].filter(Boolean).length));
      return;
    }
    if (event.isComposing || event.keyCode === INPUT_METHOD) {
      // The composed text is reported as a change. Replaying the keys would type something else.
      this.#silentKeys.add(event.code);
      return;
    }
    this.#updateInputTarget(event);
    const {key, code} = event;
    this.#silentKeys.delete(code);
    this.#lastKeyDown = {element: this.#inputTarget.element, key, code};
    this.#send({type: 'keyDown', key});
  }

  #onKeyUp(event: KeyboardEvent): void {
    this.#lastKeyDown = undefined;
    if (!this.#silentKeys.delete(event.code)) {
      this.#send({type: 'keyUp', key: event.key});
    }
  }

  #onInput(event: Event): void {
    // Formats aren't part of the text. The keys or clicks that set them are steps already.
    if (event instanceof InputEvent && event.inputType.startsWith('format')) {
      return;
    }
    this.#updateInputTarget(event);
    const {element, selectors} = this.#inputTarget;
    // Switches are recorded as clicks. Of a chosen file, pages learn only the name, and nobody can fill that in. A list
    // with several chosen options has no single value; the clicks and keys that choose them are steps already.
    if (
      (element instanceof HTMLInputElement && ['checkbox', 'radio', 'file'].includes(element.type)) ||
      (element instanceof HTMLSelectElement && element.multiple)
    ) {
      return;
    }
    const keyDown = this.#lastKeyDown;
    this.#lastKeyDown = undefined;
    if (keyDown && keyDown.element !== element) {
      // The key has opened the field that its text went to, as in the cells of a spreadsheet. So it is a step of its own.
      this.#send({type: 'keyUp', key: keyDown.key});
      this.#silentKeys.add(keyDown.code);
    }
    // The value of an editable list item is its number.
    const hasText = element && 'value' in element && typeof element.value === 'string';
    const value = hasText ? (element.value as string) : element ? editableText(element) : '';
    const change: ChangeMessage = {type: 'change', selectors, value};
    if (element instanceof HTMLInputElement && element.type === 'number' && element === this.#pressed?.element) {
      // While the arrow is held, the number changes again and again. The click makes the last change only.
      this.#sendArrowChange();
      this.#arrowChange = change;
    } else {
      this.#send(change);
    }
  }

  #onClick(event: MouseEvent): void {
    if (event.timeStamp === this.#lastClick) {
      // After a click on a label the browser clicks its field too. A replay of both would switch a checkbox twice.
      return;
    }
    this.#lastClick = event.timeStamp;
    const target = clickTarget(event);
    // A menu that opens at the press covers its button. The click then goes to what contains both. It also does so if the
    // mouse has left the button before the release, because the user doesn't want to click it.
    const pressed = this.#pressed;
    this.#pressed = undefined;
    const isCovered =
      pressed &&
      pressed.element !== target &&
      (event.type === 'mouseup' || pressed.path.includes(target)) &&
      isWithin(pressed.box, event);
    const {element, offsetX, offsetY} = isCovered ? pressed : {element: target, ...offsetWithin(target, event)};
    this.#clickTarget.update(element);
    let deviceType: PointerDeviceType | undefined;
    if (event instanceof PointerEvent && event.pointerType !== 'mouse') {
      if (event.pointerType !== 'pen' && event.pointerType !== 'touch') {
        // Some clicks don't come from a pointer, as for the Enter key on a button.
        return;
      }
      deviceType = event.pointerType;
    }
    // The mouse may have left the view or a slider before the release. What a style draws beside its element, as the
    // checkbox of a label, belongs to it.
    if ((offsetX < 0 || offsetY < 0) && !isUnderMouse(element, event)) {
      return;
    }
    const isOnArrow = this.#arrowChange && element === pressed?.element;
    if (isOnArrow) {
      this.#arrowChange = undefined;
    }
    const isSecond = event.detail === 2 && !this.#hasLostClick;
    this.#hasLostClick = false;
    const duration = event.timeStamp - this.#lastPointerDown;
    this.#send({
      type: isSecond ? 'doubleClick' : 'click',
      selectors: this.#clickTarget.selectors,
      duration: duration > LONG_PRESS && !isOnArrow ? duration : undefined,
      button: buttons[event.button - 1],
      deviceType,
      offsetX,
      offsetY,
    });
  }

  #sendArrowChange(): void {
    const change = this.#arrowChange;
    this.#arrowChange = undefined;
    if (change) {
      this.#send(change);
    }
  }

  #send(message: StepMessage): void {
    this.#sendArrowChange();
    const text = JSON.stringify(message);
    this.#logger.log(`Adding step: ${text}`);
    addStep(text);
  }
}
