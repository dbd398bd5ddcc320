/**
 * Calls the function in each frame with values on the way from `from` to `to`, in the order of the parameters. The
 * returned operation stops it.
 */
export function animateFunction(
  window: Window,
  func: (...values: number[]) => void,
  params: ReadonlyArray<{from: number; to: number}>,
  duration: number,
  animationComplete?: () => void,
): () => void {
  const start = window.performance.now();
  const step = (timestamp: number): void => {
    const progress = Math.min(Math.max((timestamp - start) / duration, 0), 1);
    func(...params.map(({from, to}) => from + (to - from) * progress));
    if (progress < 1) {
      frame = window.requestAnimationFrame(step);
    } else {
      animationComplete?.();
    }
  };
  let frame = window.requestAnimationFrame(step);
  return () => window.cancelAnimationFrame(frame);
}

/** Restarts the CSS animation of the class, and removes the class when it has ended. */
export function runCSSAnimationOnce(element: Element, className: string): void {
  const end = (): void => {
    element.classList.remove(className);
    element.removeEventListener('animationend', end);
    element.removeEventListener('animationcancel', end);
  };
  element.classList.remove(className);
  element.addEventListener('animationend', end);
  element.addEventListener('animationcancel', end);
  element.classList.add(className);
}
