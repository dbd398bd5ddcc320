import {IOModel, NetworkManager, ResourceTreeModel} from '#core/sdk/ids.ts';
import type {Target} from '#core/sdk/target/Target.ts';

/**
 * Loads a resource as the inspected page would, with its cookies and from its network. Null if the page can't load it.
 * Rejects if the target can't load anything.
 */
export async function loadThroughTarget(target: Target, url: string): Promise<Blob | null> {
  const networkManager = target.model(NetworkManager);
  const ioModel = target.model(IOModel);
  if (!networkManager || !ioModel) {
    throw new Error('The target has no network');
  }
  const frameId = target.model(ResourceTreeModel)?.mainFrame?.id ?? null;
  const options = {disableCache: false, includeCredentials: true};
  const {success, stream, headers = {}} = await networkManager.loadNetworkResource(frameId, url, options);
  if (!stream) {
    return null;
  }
  try {
    const pieces = [];
    for (let piece = await ioModel.read(stream); piece !== null; piece = await ioModel.read(stream)) {
      pieces.push(piece);
    }
    const [, type = ''] = Object.entries(headers).find(([name]) => name.toLowerCase() === 'content-type') ?? [];
    return success ? new Blob(pieces, {type: String(type)}) : null;
  } finally {
    void ioModel.close(stream);
  }
}
