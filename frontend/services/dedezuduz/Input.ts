import type * as Protocol from '#core/protocol_client/protocol.ts';
import {keyDefinition} from './keys.ts';
import type {Session} from './Session.ts';

export interface Point {
  x: number;
  y: number;
}

const modifierBits: Partial<Record<string, number>> = {Alt: 1, Control: 2, Meta: 4, Shift: 8};
const buttonBits = {left: 1, right: 2, middle: 4, back: 8, forward: 16};
export type MouseButton = keyof typeof buttonBits;

/** Keyboard and mouse of a page. The page takes their events for the user's. */
export class Input {
  readonly #session: Session;
  #modifiers = 0;
  readonly #pressedKeys = new Set<string>();

  constructor(session: Session) {
    this.#session = session;
  }

  async keyDown(key: string): Promise<void> {
    const {code, keyCode, text} = keyDefinition(key);
    this.#modifiers |= modifierBits[key] ?? 0;
    const isCommand = this.#modifiers & ~8;
    await this.#session.send('Input.dispatchKeyEvent', {
      type: text && !isCommand ? 'keyDown' : 'rawKeyDown',
      modifiers: this.#modifiers,
      key,
      code,
      windowsVirtualKeyCode: keyCode,
      text: isCommand ? undefined : text,
      autoRepeat: this.#pressedKeys.has(key),
    });
    this.#pressedKeys.add(key);
  }

  async keyUp(key: string): Promise<void> {
    const {code, keyCode} = keyDefinition(key);
    this.#modifiers &= ~(modifierBits[key] ?? 0);
    this.#pressedKeys.delete(key);
    await this.#session.send('Input.dispatchKeyEvent', {
      type: 'keyUp',
      modifiers: this.#modifiers,
      key,
      code,
      windowsVirtualKeyCode: keyCode,
    });
  }

  pressedKeys(): string[] {
    return [...this.#pressedKeys];
  }

  /** Replaces the selected text, as an on-screen keyboard does. Each line becomes a paragraph. */
  async insertText(text: string): Promise<void> {
    const [first, ...others] = text.split(/\r\n?|\n/);
    if (first) {
      await this.#session.send('Input.insertText', {text: first});
    } else if (!others.length) {
      await this.keyDown('Backspace');
      await this.keyUp('Backspace');
    }
    for (const line of others) {
      await this.#beginParagraph();
      if (line) {
        await this.#session.send('Input.insertText', {text: line});
      }
    }
  }

  /** Not by the Enter key, with which many pages send the text. */
  #beginParagraph(): Promise<void> {
    return this.pressUnnamedKey(['InsertParagraph']);
  }

  /** As on-screen keyboards do for all that they type. */
  async pressUnnamedKey(commands: string[] = []): Promise<void> {
    const unnamedKey = {key: 'Unidentified', windowsVirtualKeyCode: 229};
    await this.#session.send('Input.dispatchKeyEvent', {type: 'rawKeyDown', ...unnamedKey, commands});
    await this.#session.send('Input.dispatchKeyEvent', {type: 'keyUp', ...unnamedKey});
  }

  #dispatchMouse(
    event: Pick<Protocol.Input.DispatchMouseEventRequest, 'type' | 'x' | 'y' | 'button' | 'buttons' | 'clickCount'>,
  ): Promise<unknown> {
    return this.#session.send('Input.dispatchMouseEvent', {...event, modifiers: this.#modifiers});
  }

  async moveMouse({x, y}: Point): Promise<void> {
    await this.#dispatchMouse({type: 'mouseMoved', x, y});
  }

  /** A click where the mouse is, held for `duration` milliseconds. A `clickCount` of 2 makes it the second of two. */
  async click({x, y}: Point, button: MouseButton, clickCount: number, duration = 0): Promise<void> {
    await this.#dispatchMouse({type: 'mousePressed', x, y, button, buttons: buttonBits[button], clickCount});
    if (duration) {
      await new Promise(resolve => setTimeout(resolve, duration));
    }
    await this.#dispatchMouse({type: 'mouseReleased', x, y, button, buttons: 0, clickCount});
  }
}
