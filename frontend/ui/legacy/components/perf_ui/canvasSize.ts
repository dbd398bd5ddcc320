/**
 * Gives a canvas as many pixels as the screen has in that many CSS pixels, so that it is drawn sharp. It is empty
 * afterwards, and draws in device pixels.
 */
export function setCanvasSize(canvas: HTMLCanvasElement, width: number, height: number): void {
  const ratio = window.devicePixelRatio;
  canvas.width = Math.round(width * ratio);
  canvas.height = Math.round(height * ratio);
  canvas.style.width = `${canvas.width / ratio}px`;
  canvas.style.height = `${canvas.height / ratio}px`;
}
