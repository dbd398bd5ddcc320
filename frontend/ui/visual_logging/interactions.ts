import type {Loggable} from './loggable.ts';

/** Logs a click that did not arrive as one on the element itself, as an item chosen in a host-drawn menu. */
export function logClick(_loggable: Loggable, _event: Event, _options?: {doubleClick?: boolean}): void {}

/** Logs a key press; without a loggable, a global shortcut. The context names the action it ran. */
export function logKeyDown(_loggable: Loggable | null, _event: Event, _context?: string): void {}

/** Logs a new size; an empty rectangle marks the loggable as gone. */
export function logResize(_loggable: Loggable, _size: DOMRect): void {}

export function logSettingAccess(_name: string, _value: string | number | boolean): void {}
