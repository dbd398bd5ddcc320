import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {documentCharset} from '#core/sdk/page/documentCharset.ts';
import {Resource} from '#core/sdk/page/Resource.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';

/**
 * The bytes of a text that the page has loaded. Browsers tell neither its charset nor whether it had a byte order mark, but
 * the number of its bytes, which differs. An edited document or style sheet keeps its charset. Undefined for other edited
 * texts.
 */
export async function encodeAsLoaded(loaded: Resource | NetworkRequest, text: string): Promise<Blob | undefined> {
  const isResource = loaded instanceof Resource;
  const request = isResource ? loaded.request : loaded;
  const size = isResource ? loaded.contentSize() : loaded.resourceSize;
  const frame = isResource ? loaded.frame() : ResourceTreeModel.frameForRequest(loaded);
  const charset = request?.charset() ?? (frame && (await documentCharset(frame)));
  const {encodeForPage} = await import('#models/persistence/encodeForPage.ts');
  const isSheet = loaded.contentType().isStyleSheet();
  const inCharset = (charset: string | null) => (text: string) =>
    encodeForPage(text, isSheet ? 'Stylesheet' : 'Document', charset);
  const asPage = inCharset(charset);
  const asUnicode = [(text: string) => new Blob([text]), (text: string) => new Blob(['\ufeff', text])];
  if (isSheet) {
    const original = ContentData.textOr(await loaded.requestContentData(), text);
    // A text in ASCII fits every charset. If the browser has misread a sheet, it did so in windows-1252.
    const isTelling = /[^\0-\x7f]/.test(original);
    const encodings = [...(isTelling ? [asPage] : []), ...asUnicode, inCharset('windows-1252')];
    return encodings.find(encode => encode(original)?.size === size)?.(text);
  }
  const encode = [asPage, ...asUnicode].find(encode => encode(text)?.size === size);
  return (encode ?? (loaded.contentType().isDocument() ? asPage : undefined))?.(text);
}
