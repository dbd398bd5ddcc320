/*
 * Runs pointer drags: a press on an element is checked, then moves and the release are followed on
 * the whole document until the drag ends. Listeners of one drag share an abort signal, so ending
 * it removes them together. Drags whose pointer leaves the starting component share one glass
 * pane, counted by its users and hidden when the last of them ends. The caller's callbacks decide
 * whether a drag begins, may break it off, and hear of its end.
 */
import {isMac} from '#core/host/Platform.ts';
import {GlassPane} from '#ui/legacy/overlays/GlassPane.ts';

/** Whether the drag may begin. */
export type DragStartCallback = (event: PointerEvent) => boolean;
/** True ends the drag at once, without the end callback. */
// biome-ignore lint/suspicious/noConfusingVoidType: most callbacks return nothing
export type DragCallback = (event: PointerEvent) => boolean | void;
export type DragEndCallback = (event: PointerEvent) => void;

/**
 * Compared with the bit mask `buttons`, not with `button`: the primary and secondary buttons held
 * together give 3 and end the drag.
 */
const PRIMARY_BUTTON_ONLY = 1;

/** Shields the page below from the pointer during all drags that have left their first element. */
const shield = {users: 0, pane: null as GlassPane | null};
let dragDocument: Document | null = null;

function showShield(document: Document): void {
  // The pane is created when the count goes from 0 to 1; later drags just raise the count. Each
  // call needs one matching leaveShield.
  if (!shield.users++) {
    shield.pane = new GlassPane();
    shield.pane.setPointerEventsBehavior('BlockedByGlassPane');
    shield.pane.show(document);
  }
}

function leaveShield(): void {
  if (!--shield.users) {
    shield.pane?.hide();
    shield.pane = null;
    dragDocument = null;
  }
}

function topDocument(document: Document): Document {
  // Reading the document of a top window of another origin throws. The element's own document then
  // serves, as it does when it has no window.
  try {
    return document.defaultView?.top?.document ?? document;
  } catch {
    // A window of another origin.
    return document;
  }
}

/** Lets the element be dragged, after a press of `startDelay` ms when one is given. */
export function installDragHandle(
  element: HTMLElement,
  elementDragStart: DragStartCallback | null,
  elementDrag: DragCallback | null,
  elementDragEnd: DragEndCallback | null,
  cursor: string | null,
  hoverCursor?: string | null,
  startDelay?: number,
): void {
  let startTimer: number | undefined;
  element.addEventListener('pointerdown', event => {
    const start = (): void => startDrag(element, elementDragStart, elementDrag, elementDragEnd, cursor, event);
    // A delay of 0 starts at once, like no delay. Otherwise a new press replaces the pending
    // timer, and a release before it fires cancels the drag.
    if (startDelay) {
      window.clearTimeout(startTimer);
      startTimer = window.setTimeout(start, startDelay);
    } else {
      start();
    }
  });
  if (startDelay) {
    element.addEventListener('pointerup', () => window.clearTimeout(startTimer));
  }
  // Null leaves the element's style alone, while undefined or an empty string falls back to the
  // drag cursor.
  if (hoverCursor !== null) {
    element.style.cursor = hoverCursor || cursor || '';
  }
}

/** Starts a drag from an event that the caller has received. */
export function elementDragStart(
  targetElement: HTMLElement,
  elementDragStart: DragStartCallback | null,
  elementDrag: DragCallback | null,
  elementDragEnd: DragEndCallback | null,
  cursor: string | null,
  event: PointerEvent,
): void {
  startDrag(targetElement, elementDragStart, elementDrag, elementDragEnd, cursor, event);
}

function startDrag(
  element: HTMLElement,
  onStart: DragStartCallback | null,
  onDrag: DragCallback | null,
  onEnd: DragEndCallback | null,
  cursor: string | null,
  startEvent: PointerEvent,
): void {
  // `button` is 0 for the primary one, and Ctrl with a click opens the context menu on a Mac. The
  // start callback comes last, so it isn't called for presses that can't drag.
  if (startEvent.button || (isMac() && startEvent.ctrlKey) || (onStart && !onStart(startEvent))) {
    return;
  }
  const target = startEvent.target as Node;
  const document = target.ownerDocument!;
  console.assert(!dragDocument || dragDocument === document, 'Dragging on multiple documents.');
  dragDocument = document;

  const listening = new AbortController();
  const {signal} = listening;
  const previousCursor = element.style.cursor;
  let isShielded = false;

  const end = (): void => {
    // Comes first, so that no further move, release or "pointerout" can reach this drag and raise
    // the shield after its end.
    listening.abort();
    if (typeof cursor === 'string') {
      document.body.style.removeProperty('cursor');
      element.style.cursor = previousCursor;
    }
    // A drag that never left its component took no share of the shield and must not lower the
    // count. It clears the document only if no other drag holds the shield.
    if (isShielded) {
      leaveShield();
    } else if (!shield.users) {
      dragDocument = null;
    }
  };
  const finish = (event: PointerEvent): void => {
    end();
    event.preventDefault();
    onEnd?.(event);
  };
  const move = (event: PointerEvent): void => {
    // The button was released without a "pointerup", or another button was pressed.
    if (event.buttons !== PRIMARY_BUTTON_ONLY) {
      finish(event);
    } else if (onDrag?.(event)) {
      // Uses `end`, not `finish`, so a drag callback that returns true must report the end itself.
      end();
    }
  };

  // Capturing on the document sees moves before elements below it can stop them, and wherever the
  // pointer goes in it.
  document.addEventListener('pointermove', move, {signal, capture: true});
  // In a frame, the release may reach the top document instead. The set avoids a double entry when
  // both are the same.
  for (const owner of new Set([document, topDocument(document)])) {
    owner.addEventListener('pointerup', finish, {signal, capture: true});
  }
  target.getComponentRoot()?.addEventListener(
    'pointerout',
    () => {
      isShielded = true;
      showShield(document);
    },
    {signal, capture: true, once: true},
  );
  // The body carries the cursor as well, so that it holds while the pointer is away from the
  // element.
  if (typeof cursor === 'string') {
    element.style.cursor = cursor;
    document.body.style.cursor = cursor;
  }
  startEvent.preventDefault();
}
