import * as RenderCoordinator from '../render_coordinator/render_coordinator.ts';

type RenderCallback = (this: HTMLElement) => void | Promise<void>;

const requested = new WeakSet<HTMLElement>();
const rendering = new WeakSet<HTMLElement>();
const requestedWhileRendering = new WeakMap<HTMLElement, RenderCallback>();

/**
 * Runs the element's render callback once in the write phase of a coming frame, however often this is called. Asked
 * for while the element renders, one more render follows in a later frame.
 */
export async function scheduleRender(element: HTMLElement, callback: RenderCallback): Promise<void> {
  if (rendering.has(element)) {
    requestedWhileRendering.set(element, callback);
    return;
  }
  if (requested.has(element)) {
    return;
  }
  requested.add(element);
  try {
    await RenderCoordinator.write(() => run(element, callback));
  } finally {
    const next = requestedWhileRendering.get(element);
    if (next) {
      requestedWhileRendering.delete(element);
      void scheduleRender(element, next);
    }
  }
}

async function run(element: HTMLElement, callback: RenderCallback): Promise<void> {
  requested.delete(element);
  rendering.add(element);
  try {
    await callback.call(element);
  } catch (error) {
    console.error(`ScheduledRender: rendering ${element.nodeName.toLowerCase()}:`);
    console.error(error);
    throw error;
  } finally {
    rendering.delete(element);
  }
}

/** True while a render that `scheduleRender` asked for runs: an element's render operation may insist on it. */
export function isScheduledRender(element: HTMLElement): boolean {
  return rendering.has(element);
}
