import {isEnterOrSpaceKey} from '#core/platform/KeyboardUtilities.ts';

/** A listener for "keydown" that lets Enter and Space click the element, as they do a button. */
export function pressByKey(event: KeyboardEvent): void {
  if (isEnterOrSpaceKey(event)) {
    event.consume(true);
    (event.currentTarget as HTMLElement).click();
  }
}
