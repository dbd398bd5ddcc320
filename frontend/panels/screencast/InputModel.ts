import type * as Protocol from '#core/protocol_client/protocol.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {Capability, type Target} from '#core/sdk/target/Target.ts';

const MOUSE_EVENT_TYPES: Partial<Record<string, Protocol.Input.DispatchMouseEventRequestType>> = {
  mousedown: 'mousePressed',
  mouseup: 'mouseReleased',
  mousemove: 'mouseMoved',
};

const KEY_EVENT_TYPES: Partial<Record<string, Protocol.Input.DispatchKeyEventRequestType>> = {
  keydown: 'keyDown',
  keyup: 'keyUp',
  keypress: 'char',
};

/** Indexed by the `button` of a mouse event. */
const BUTTONS: readonly Protocol.Input.MouseButton[] = ['left', 'middle', 'right', 'back', 'forward'];
/** In the order of the bits in the `buttons` of a mouse event. */
const HELD_BUTTONS: readonly Protocol.Input.MouseButton[] = ['left', 'right', 'middle', 'back', 'forward'];

const MODIFIERS: ReadonlyArray<[name: string, bit: number]> = [
  ['Alt', 1],
  ['Control', 2],
  ['Meta', 4],
  ['Shift', 8],
];

/** Lets a page be operated by the events of a picture of it. */
export class InputModel extends SDKModel {
  static readonly modelName = 'InputModel';
  readonly #inputAgent = this.target().inputAgent();
  /** The page's offset at the start of a gesture, which holds until the button is released. */
  #activeMouseOffsetTop: number | null = null;

  /** Null for a target that takes no input. */
  static forTarget(target: Target): InputModel | null {
    SDKModel.register(InputModel, {capabilities: Capability.INPUT, autostart: false});
    return target.model(InputModel);
  }

  emitKeyEvent(event: KeyboardEvent): void {
    const type = KEY_EVENT_TYPES[event.type];
    if (!type) {
      return;
    }
    const text = type === 'char' ? String.fromCharCode(event.charCode) : undefined;
    const isKeypad = event.location === KeyboardEvent.DOM_KEY_LOCATION_NUMPAD;
    void this.#inputAgent.invoke_dispatchKeyEvent({
      type,
      modifiers: this.modifiersForEvent(event),
      text,
      unmodifiedText: text?.toLowerCase(),
      code: event.code,
      key: event.key,
      windowsVirtualKeyCode: event.keyCode,
      nativeVirtualKeyCode: event.keyCode,
      autoRepeat: event.repeat,
      isKeypad,
      isSystemKey: false,
      location: isKeypad ? undefined : event.location,
    });
  }

  /** Shows the text that an input method has composed so far. An empty one ends the composition without a result. */
  composeText(text: string): void {
    void this.#inputAgent.invoke_imeSetComposition({
      text,
      selectionStart: text.length,
      selectionEnd: text.length,
    });
  }

  /** In place of the text that is being composed, if there is one. */
  insertText(text: string): void {
    void this.#inputAgent.invoke_insertText({text});
  }

  /** `offsetTop` is in pixels of the page. `zoom` tells how many pixels of the picture show one pixel of the page. */
  emitMouseEvent(event: MouseEvent, offsetTop: number, zoom: number): void {
    const type = MOUSE_EVENT_TYPES[event.type];
    if (!type) {
      return;
    }
    if (type === 'mousePressed') {
      this.#activeMouseOffsetTop = null;
    }
    void this.#inputAgent.invoke_dispatchMouseEvent({
      type,
      ...this.#mouseParameters(event, offsetTop, zoom),
      // A move would otherwise look like a drag.
      button: type === 'mouseMoved' ? heldButton(event) : BUTTONS[event.button],
    });
    if (type === 'mouseReleased') {
      this.#activeMouseOffsetTop = null;
    }
  }

  emitWheelEvent(event: WheelEvent, offsetTop: number, zoom: number): void {
    void this.#inputAgent.invoke_dispatchMouseEvent({
      type: 'mouseWheel',
      ...this.#mouseParameters(event, offsetTop, zoom),
      button: heldButton(event),
      deltaX: event.deltaX / zoom,
      deltaY: event.deltaY / zoom,
    });
  }

  #mouseParameters(event: MouseEvent, offsetTop: number, zoom: number) {
    this.#activeMouseOffsetTop ??= offsetTop;
    return {
      x: Math.round(event.offsetX / zoom),
      y: Math.round(event.offsetY / zoom - this.#activeMouseOffsetTop),
      modifiers: this.modifiersForEvent(event),
      clickCount: event.detail,
    };
  }

  modifiersForEvent(event: KeyboardEvent | MouseEvent): number {
    return MODIFIERS.reduce((mask, [name, bit]) => (event.getModifierState(name) ? mask | bit : mask), 0);
  }
}

function heldButton({buttons}: MouseEvent): Protocol.Input.MouseButton {
  return HELD_BUTTONS.find((_button, index) => buttons & (1 << index)) ?? 'none';
}
