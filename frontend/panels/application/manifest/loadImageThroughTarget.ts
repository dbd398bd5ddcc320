import {NetworkManager} from '#core/sdk/network/NetworkManager.ts';
import {IOModel} from '#core/sdk/page/IOModel.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {loadImage} from '#ui/legacy/controls/UIUtils.ts';

/**
 * Loads an image as the inspected page would, with its cookies and from its network. Null if the page can't load it, or
 * if it is no image.
 */
export async function loadImageThroughTarget(target: Target, url: string): Promise<HTMLImageElement | null> {
  const networkManager = target.model(NetworkManager);
  const ioModel = target.model(IOModel);
  if (!networkManager || !ioModel || !/^https?:/.test(url)) {
    return loadImage(url);
  }
  const frameId = target.model(ResourceTreeModel)?.mainFrame?.id ?? null;
  const options = {disableCache: false, includeCredentials: true};
  const reply = await networkManager.loadNetworkResource(frameId, url, options).catch(() => null);
  if (!reply) {
    // Not every browser has the command.
    return loadImage(url);
  }
  const {success, stream, headers = {}} = reply;
  if (!stream) {
    return null;
  }
  try {
    const pieces = [];
    for (let piece = await ioModel.read(stream); piece !== null; piece = await ioModel.read(stream)) {
      pieces.push(piece);
    }
    // A vector image needs its type, which the blob's URL doesn't tell.
    const [, type = ''] = Object.entries(headers).find(([name]) => name.toLowerCase() === 'content-type') ?? [];
    const blobURL = URL.createObjectURL(new Blob(pieces, {type: String(type)}));
    const image = success ? await loadImage(blobURL) : null;
    URL.revokeObjectURL(blobURL);
    return image;
  } finally {
    void ioModel.close(stream);
  }
}
