/**
 * Names the `key` values of keyboard events and tests events or keys against them.
 */
export const ENTER_KEY = 'Enter';
export const ESCAPE_KEY = 'Escape';

export const ARROW_KEYS = Object.freeze(['ArrowUp', 'ArrowDown', 'ArrowLeft', 'ArrowRight'] as const);
export type ArrowKey = (typeof ARROW_KEYS)[number];

export function keyIsArrowKey(key: string): key is ArrowKey {
  // Widened because `includes` on the literal tuple would not accept an arbitrary string.
  return (ARROW_KEYS as readonly string[]).includes(key);
}

export function isEscKey(event: KeyboardEvent): boolean {
  return event.key === ESCAPE_KEY;
}

export function isEnterOrSpaceKey(event: KeyboardEvent): boolean {
  return event.key === ENTER_KEY || event.key === ' ';
}
