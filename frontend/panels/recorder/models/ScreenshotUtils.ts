/*
 * Takes a picture of the primary page over the protocol and redraws it on a canvas 160 pixels
 * wide. The second half also works alone, on any data URL that the browser can decode as an image.
 */
import {TargetManager} from '#core/sdk/target/TargetManager.ts';

const WIDTH = 160;
const MAX_HEIGHT = 240;
const TRANSPARENT_PIXEL = 'data:image/gif;base64,R0lGODlhAQABAIAAAAAAAP///yH5BAEAAAAALAAAAAABAAEAAAIBRAA7';

/** A small picture of what the page shows, as a data URL. */
export async function takeScreenshot(): Promise<string> {
  const target = TargetManager.instance().primaryPageTarget();
  if (!target) {
    throw new Error('Could not find main target');
  }
  const {data} = await target.pageAgent().invoke_captureScreenshot({});
  return resizeScreenshot(data ? `data:image/png;base64,${data}` : TRANSPARENT_PIXEL);
}

/** Crops tall pictures to their top. */
export async function resizeScreenshot(data: string): Promise<string> {
  const image = new Image();
  image.src = data;
  await image.decode();
  const height = (WIDTH * image.naturalHeight) / image.naturalWidth;
  const canvas = document.createElement('canvas');
  canvas.width = WIDTH;
  // The picture is drawn at its full scaled height even where the canvas is lower: 80 by 400
  // becomes 160 by 800, of which the top 240 rows remain.
  canvas.height = Math.min(height, MAX_HEIGHT);
  const context = canvas.getContext('2d');
  if (!context) {
    throw new Error('Could not create context.');
  }
  context.imageSmoothingQuality = 'high';
  context.drawImage(image, 0, 0, WIDTH, height);
  return canvas.toDataURL('image/png');
}
