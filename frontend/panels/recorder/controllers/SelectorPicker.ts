import type {Selector} from '../models/Schema.ts';

export interface PickedElement {
  selectors: Selector[];
  offsetX: number;
  offsetY: number;
  target: string;
  frame: number[];
}

export class SelectorPickedEvent extends Event {
  static readonly eventName = 'selectorpicked';

  readonly data: PickedElement;

  constructor(data: PickedElement) {
    super(SelectorPickedEvent.eventName, {bubbles: true, composed: true});
    this.data = data;
  }
}

/** Whoever knows the recording calls `send` with its selector attribute, or with nothing. */
export class RequestSelectorAttributeEvent extends Event {
  static readonly eventName = 'requestselectorattribute';

  readonly send: (attribute?: string) => void;

  constructor(send: (attribute?: string) => void) {
    super(RequestSelectorAttributeEvent.eventName, {bubbles: true, composed: true});
    this.send = send;
  }
}

export interface PickerOwner extends EventTarget {
  requestUpdate(): void;
}

export class SelectorPicker {
  readonly #owner: PickerOwner;
  active = false;

  constructor(owner: PickerOwner) {
    this.#owner = owner;
  }

  toggle(): Promise<void> {
    return this.active ? this.stop() : this.start();
  }

  async start(): Promise<void> {
    this.#owner.requestUpdate();
  }

  async stop(): Promise<void> {}
}
