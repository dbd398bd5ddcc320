import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {documentCharset} from '#core/sdk/page/documentCharset.ts';
import {Resource} from '#core/sdk/page/Resource.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';

/**
 * The bytes of a text that the page has loaded. Browsers tell neither its charset nor whether it had a byte order mark, but
 * the number of its bytes, which differs. Undefined if that fits nothing, as after an edit. Documents keep their charset then.
 */
export async function encodeAsLoaded(loaded: Resource | NetworkRequest, text: string): Promise<Blob | undefined> {
  const isResource = loaded instanceof Resource;
  const request = isResource ? loaded.request : loaded;
  const size = isResource ? loaded.contentSize() : loaded.resourceSize;
  const frame = isResource ? loaded.frame() : ResourceTreeModel.frameForRequest(loaded);
  const charset = request?.charset() ?? (frame && (await documentCharset(frame)));
  const {encodeForPage} = await import('#models/persistence/encodeForPage.ts');
  const encoded = encodeForPage(text, 'Document', charset);
  const candidates = [encoded, new Blob([text]), new Blob(['\ufeff', text])];
  return candidates.find(blob => blob?.size === size) ?? (loaded.contentType().isDocument() ? encoded : undefined);
}
