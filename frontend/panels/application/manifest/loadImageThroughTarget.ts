import {loadThroughTarget} from '#core/sdk/page/loadThroughTarget.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {loadImage} from '#ui/legacy/controls/UIUtils.ts';

/**
 * Loads an image as the inspected page would, with its cookies and from its network. Null if the page can't load it, or
 * if it is no image.
 */
export async function loadImageThroughTarget(target: Target, url: string): Promise<HTMLImageElement | null> {
  // Not every browser has the command.
  const blob = /^https?:/.test(url) ? await loadThroughTarget(target, url).catch(() => undefined) : undefined;
  if (!blob) {
    return blob === undefined ? loadImage(url) : null;
  }
  // A vector image needs its type, which only the blob knows.
  const blobURL = URL.createObjectURL(blob);
  const image = await loadImage(blobURL);
  URL.revokeObjectURL(blobURL);
  return image;
}
