import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {documentCharset} from '#core/sdk/page/documentCharset.ts';
import {Resource} from '#core/sdk/page/Resource.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';

/**
 * The bytes of a text that the page has loaded. Browsers tell neither its charset nor whether it had a byte order mark, but
 * the number of its bytes, which differs. Undefined if that fits nothing, as after an edit. Documents and style sheets keep
 * their charset then.
 */
export async function encodeAsLoaded(loaded: Resource | NetworkRequest, text: string): Promise<Blob | undefined> {
  const isResource = loaded instanceof Resource;
  const request = isResource ? loaded.request : loaded;
  const size = isResource ? loaded.contentSize() : loaded.resourceSize;
  const frame = isResource ? loaded.frame() : ResourceTreeModel.frameForRequest(loaded);
  const charset = request?.charset() ?? (frame && (await documentCharset(frame)));
  const {encodeForPage} = await import('#models/persistence/encodeForPage.ts');
  const isSheet = loaded.contentType().isStyleSheet();
  const encodeIn = (charset: string | null, text: string) =>
    encodeForPage(text, isSheet ? 'Stylesheet' : 'Document', charset);
  const encodings = [
    (text: string) => encodeIn(charset, text),
    (text: string) => new Blob([text]),
    (text: string) => new Blob(['\ufeff', text]),
  ];
  let known = text;
  if (isSheet) {
    known = ContentData.textOr(await loaded.requestContentData(), text);
    // The browser reads sheets in this charset if it knows no other.
    encodings.push(text => encodeIn('windows-1252', text));
    if (!/[^\0-\x7f]/.test(known)) {
      // ASCII fits every charset, so it doesn't tell that of the page.
      encodings.shift();
    }
  }
  const encode = encodings.find(encode => encode(known)?.size === size);
  return (encode ?? (loaded.contentType().isDocument() ? encodings[0] : undefined))?.(text);
}
