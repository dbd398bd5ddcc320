import type {Scene} from './Scene.ts';

const MIN_WIDTH = 2;

/** Places the element over an entry, or over the square at its right end. Hides it while the entry is out of view. */
export function updateElementPosition(
  scene: Scene | null,
  element: HTMLElement,
  entry: number,
  isSquareAtEnd = false,
): void {
  const box = scene?.hasEntry(entry) && scene.isEntryVisible(entry) ? boxOf(scene, entry) : null;
  element.classList.toggle('hidden', !box);
  if (!scene || !box) {
    return;
  }
  const height = scene.barHeight(entry);
  const {style} = element;
  style.top = `${scene.barY(entry) - scene.viewport.scrollOffset()}px`;
  style.left = `${isSquareAtEnd ? box.right - height : box.left}px`;
  style.width = `${isSquareAtEnd ? height : box.right - box.left}px`;
  style.height = `${isSquareAtEnd ? height : height - 1}px`;
}

function boxOf(scene: Scene, entry: number): {left: number; right: number} | null {
  const duration = scene.data.entryTotalTimes[entry];
  const position =
    scene.customDrawnPositions.get(entry) ??
    (Number.isNaN(duration)
      ? scene.markerPositions.get(entry)
      : {
          x: scene.viewport.timeToPosition(scene.data.entryStartTimes[entry]),
          width: duration * scene.viewport.timeToPixel(),
        });
  const canvasWidth = scene.metrics.width;
  if (!position || position.x + position.width < 0 || position.x >= canvasWidth) {
    return null;
  }
  const widening = Math.max(MIN_WIDTH - position.width, 0) / 2;
  // Zoomed in, a long entry is wider than an element can be.
  return {
    left: Math.max(position.x - widening, -MIN_WIDTH),
    right: Math.min(position.x + position.width + widening, canvasWidth + MIN_WIDTH),
  };
}
