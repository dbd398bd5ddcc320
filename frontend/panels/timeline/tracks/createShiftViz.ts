import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import type {SyntheticLayoutShift, TraceRect} from '#models/trace/types/Events.ts';
import {getOrQueue} from '../utils/ImageCache.ts';

const TIMING: KeyframeAnimationOptions = {duration: 3000, iterations: Infinity, fill: 'forwards', easing: 'ease-out'};

/**
 * Plays a layout shift over the screenshots before and after it. Null while they are loading, and for a trace that
 * doesn't tell its viewport. It brings its own styles, so it can be put anywhere.
 */
export function createShiftViz(
  shift: SyntheticLayoutShift,
  {Meta: {viewportRect, devicePixelRatio}}: ParsedTrace,
  maxSize: {width: number; height: number},
): HTMLElement | null {
  const {screenshots} = shift.parsedData;
  const [before, after] = [screenshots.before, screenshots.after].map(
    screenshot => screenshot && getOrQueue(screenshot),
  );
  if (!before || !after || !viewportRect || !devicePixelRatio) {
    return null;
  }
  const {naturalWidth, naturalHeight} = before;
  const screenScale = Math.min(naturalWidth / viewportRect.width, naturalHeight / viewportRect.height, 1);
  const fitScale = Math.min(maxSize.width / naturalWidth, maxSize.height / naturalHeight, 1);
  const size = `width: ${naturalWidth * fitScale}px; height: ${naturalHeight * fitScale}px`;

  const container = document.createElement('div');
  container.className = 'layout-shift-viz';
  container.style.cssText = `position: relative; overflow: hidden; ${size}`;
  // The cached images may be on show elsewhere too.
  const [, afterImage] = [before, after].map(image => {
    const copy = container.appendChild(image.cloneNode() as HTMLImageElement);
    copy.style.cssText = `position: absolute; inset: 0; ${size}`;
    return copy;
  });

  const frameOf = (rect: TraceRect, opacity: number): Keyframe => {
    const [left, top, width, height] = rect.map(value => `${(value / devicePixelRatio) * fitScale * screenScale}px`);
    return {left, top, width, height, opacity, outlineWidth: '1px'};
  };
  const animations: Array<[HTMLElement, Keyframe[]]> = [[afterImage, [0, 0, 1, 1, 1].map(opacity => ({opacity}))]];
  for (const {old_rect: oldRect, new_rect: newRect} of shift.args.data.impacted_nodes ?? []) {
    const element = container.createChild('div', 'layout-shift-viz-rect');
    element.style.cssText =
      'position: absolute; outline: solid var(--sys-color-purple-bright); background: var(--app-color-rendering)';
    // An empty rectangle stands for a node that comes into view or leaves it.
    const from = oldRect.some(Boolean) ? frameOf(oldRect, 0.7) : frameOf(newRect, 0);
    const to = newRect.some(Boolean) ? frameOf(newRect, 0.4) : frameOf(oldRect, 0);
    animations.push([element, [from, from, {...to, outlineWidth: '4px'}, to, to]]);
  }

  // An endless animation would keep the page drawing, and the element alive, after it is gone.
  const observer = new IntersectionObserver(([{isIntersecting}]) => {
    for (const [element, keyframes] of animations) {
      for (const running of element.getAnimations()) {
        running.cancel();
      }
      if (isIntersecting) {
        element.animate(keyframes, TIMING);
      }
    }
  });
  observer.observe(container);
  return container;
}
