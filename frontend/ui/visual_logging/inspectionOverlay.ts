/*
 * Draws a floating box that shows the path of the visual element under the pointer, with labels
 * for registered loggables below it. Switching it on creates the box; after that, inspectElement
 * and inspectRegistered attach listeners or labels to what they are given, once per logging state.
 * The pointer listeners share one highlight and one box, and a press reads the path back from the
 * box's first child.
 */
import {describe} from './LoggingConfig.ts';
import type {Loggable, LoggingState} from './LoggingState.ts';

const GAP = 8;
/** How long a registered loggable may stay without a size before its label goes. */
const LABEL_GRACE = 10_000;
const HIGHLIGHT = '2px solid var(--sys-color-primary-bright)';

let isOn = false;
let onPick: ((path: string) => void) | null = null;
let box: HTMLElement | null = null;
/**
 * Holds the element's own inline outline, to be put back when the highlight moves on.
 */
let highlighted: {element: HTMLElement; outline: string} | null = null;
const labels = new Map<Loggable, HTMLElement>();

/** Shows the path of the visual element under the pointer; a press on it hands the path to the callback. */
export function setVeDebuggingEnabled(enabled: boolean, callback?: (path: string) => void): void {
  // Listeners attached earlier stay on their elements, so they ask for this flag themselves.
  isOn = enabled;
  if (!enabled) {
    clearHighlight();
    return;
  }
  onPick = callback ?? null;
  if (!box) {
    box = document.createElement('div');
    box.className = 've-debug';
    box.style.cssText =
      'position: absolute; z-index: 100000; padding: 2px 6px; background: #000; color: #fff; font: 12px monospace;' +
      'pointer-events: none; white-space: nowrap; display: none';
    document.body.append(box);
  }
}

/** Whether the inspected page is this workbench itself, which may then pick visual elements of this page. */
export async function isUnderInspection(origin: string): Promise<boolean> {
  return origin === location.origin;
}

export function inspectElement(element: Element, state: LoggingState): void {
  if (!isOn || state.processedForDebugging || !box) {
    return;
  }
  const shownIn = box;
  if (element instanceof HTMLOptionElement) {
    // While the select is closed its options stay unmarked, so that a later call can still add
    // their line.
    if (state.parent?.selectOpen) {
      state.processedForDebugging = true;
      const line = document.createElement('div');
      line.textContent = describe(state.config);
      shownIn.append(line);
    }
    return;
  }
  if (!(element instanceof HTMLElement)) {
    return;
  }
  state.processedForDebugging = true;
  element.addEventListener('mouseenter', () => isOn && highlight(element, state, shownIn), {capture: true});
  element.addEventListener(
    'mouseleave',
    () => {
      clearHighlight();
      shownIn.style.display = 'none';
    },
    {capture: true},
  );
  element.addEventListener(
    'mousedown',
    event => {
      // Listeners of nested elements may all see the press; just the highlighted one hands over
      // its path.
      if (isOn && onPick && highlighted?.element === element) {
        event.stopImmediatePropagation();
        event.preventDefault();
        onPick(shownIn.firstChild?.textContent ?? '');
      }
    },
    {capture: true},
  );
}

export function inspectRegistered(loggable: Loggable, state: LoggingState): void {
  if (!isOn || state.processedForDebugging || !box) {
    return;
  }
  state.processedForDebugging = true;
  const label = document.createElement('div');
  label.style.cssText = 'margin-left: 10px; background: #000; color: #fff';
  label.textContent = describe(state.config);
  labels.set(loggable, label);
  box.append(label);
  setTimeout(() => {
    // One side of zero is enough for the label to go.
    if (!state.size.width || !state.size.height) {
      label.remove();
      labels.delete(loggable);
    }
  }, LABEL_GRACE);
}

function highlight(element: HTMLElement, state: LoggingState, shownIn: HTMLElement): void {
  // Must come before the outline is saved: on entering the same element twice, the highlight
  // itself would otherwise be kept as its original outline.
  clearHighlight();
  highlighted = {element, outline: element.style.outline};
  element.style.outline = HIGHLIGHT;

  const steps: string[] = [];
  for (let step: LoggingState | null = state; step; step = step.parent) {
    steps.unshift(describe(step.config));
  }
  const path = document.createElement('div');
  path.textContent = steps.join(' > ');
  shownIn.replaceChildren(path, ...labels.values());
  // Shown before it is measured, because an undisplayed box has no size.
  shownIn.style.display = 'block';

  const target = element.getBoundingClientRect();
  const {width, height} = shownIn.getBoundingClientRect();
  // The box goes above the target if it would cross the lower edge. In a window 600 high, with a
  // target from 570 to 590 and a box 20 high, below is 598 and 618 exceeds 600, so the top becomes
  // 570 - 8 - 20 = 542.
  const below = target.bottom + GAP;
  shownIn.style.top = `${below + height > innerHeight ? target.top - GAP - height : below}px`;
  // Keeps the right edge inside the window; a box wider than the window starts at 0.
  shownIn.style.left = `${Math.max(0, Math.min(target.left, innerWidth - width))}px`;
}

function clearHighlight(): void {
  if (highlighted) {
    highlighted.element.style.outline = highlighted.outline;
    highlighted = null;
  }
}
