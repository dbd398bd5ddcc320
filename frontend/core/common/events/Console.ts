/*
 * Collects messages in a shared console object and announces each one to listeners. The log, warn
 * and error methods differ only in the defaults they hand to addMessage, which builds a Message,
 * stores it and then dispatches it. The shared object is created on first request, and showing it
 * is delegated to the revealer.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import {ObjectWrapper} from './ObjectWrapper.ts';

export const MessageLevel = Object.freeze({
  INFO: 'info',
  WARNING: 'warning',
  ERROR: 'error',
} as const);
/**
 * Shares its name with the object above, so one import serves as both value and type; the type is
 * the union of the three strings.
 */
export type MessageLevel = (typeof MessageLevel)[keyof typeof MessageLevel];

export const FrontendMessageSource = Object.freeze({
  CSS: 'css',
  ConsoleAPI: 'console-api',
  ISSUE_PANEL: 'issue-panel',
  SELF_XSS: 'self-xss',
} as const);
export type FrontendMessageSource = (typeof FrontendMessageSource)[keyof typeof FrontendMessageSource];

export class Message {
  readonly text: string;
  readonly level: MessageLevel;
  /** Milliseconds since the epoch. */
  readonly timestamp: number;
  /** Whether the message asks for the user's attention. */
  readonly show: boolean;
  /**
   * With declare, no field is emitted, so the property is absent, rather than present and
   * undefined, when no source is given.
   */
  declare readonly source?: FrontendMessageSource;

  constructor(text: string, level: MessageLevel, timestamp?: number, show = false, source?: FrontendMessageSource) {
    this.text = text;
    this.level = level;
    // A timestamp of 0 is kept, as only null or undefined falls back to the current time.
    this.timestamp = timestamp ?? Date.now();
    this.show = show;
    if (source) {
      this.source = source;
    }
  }
}

export const Events = Object.freeze({MessageAdded: 'messageAdded'} as const);

export interface EventTypes {
  [Events.MessageAdded]: Message;
}

let consoleInstance: Console | undefined;

/** The workbench's own notes, warnings and errors, as opposed to those of the inspected app. */
export class Console extends ObjectWrapper<EventTypes> {
  readonly #messages: Message[] = [];

  /**
   * With forceNew, the replacement starts without messages or listeners; code that kept the former
   * object still holds that one.
   */
  static instance({forceNew = false} = {}): Console {
    if (!consoleInstance || forceNew) {
      consoleInstance = new Console();
    }
    return consoleInstance;
  }

  static removeInstance(): void {
    consoleInstance = undefined;
  }

  addMessage(text: string, level: MessageLevel = 'info', show = false, source?: FrontendMessageSource): void {
    const message = new Message(text, level, undefined, show, source);
    // Stored before the event goes out, so a listener that reads messages() already finds the new
    // entry.
    this.#messages.push(message);
    this.dispatchEventToListeners(Events.MessageAdded, message);
  }

  log(text: string): void {
    this.addMessage(text, MessageLevel.INFO);
  }

  warn(text: string, source?: FrontendMessageSource): void {
    this.addMessage(text, MessageLevel.WARNING, false, source);
  }

  /**
   * Unlike warnings, errors ask for attention unless the caller passes false.
   */
  error(text: string, show = true): void {
    this.addMessage(text, MessageLevel.ERROR, show);
  }

  /**
   * Hands out the live list, not a copy: it grows with later messages, and readonly holds only at
   * compile time.
   */
  messages(): readonly Message[] {
    return this.#messages;
  }

  /** Brings the Console into view. */
  show(): void {
    // Does not wait for the reveal; callers that need its completion or failure use showPromise.
    void this.showPromise();
  }

  showPromise(): Promise<void> {
    return reveal(this);
  }
}
