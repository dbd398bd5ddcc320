/*
 * Has the browser load a resource for a given frame and reads the resulting stream in chunks until
 * its end.
 */
import {decode} from '#core/common/resources/Base64.ts';
import type {Session} from '#services/dedezuduz/Session.ts';

/** Loads a text as the page's frame would. Null if that fails. */
export async function readText(session: Session, frameId: string, url: string): Promise<string | null> {
  const options = {disableCache: false, includeCredentials: true};
  const {resource} = await session.send('Network.loadNetworkResource', {frameId, url, options});
  const {success, httpStatusCode = 0, stream: handle} = resource;
  if (!handle) {
    return null;
  }
  const decoder = new TextDecoder();
  let text = '';
  let atEnd = false;
  while (!atEnd) {
    const {data, eof, base64Encoded} = await session.send('IO.read', {handle});
    // A character of several bytes may be split between two chunks. The decoder holds back the
    // incomplete part until the next one.
    text += base64Encoded ? decoder.decode(decode(data), {stream: !eof}) : data;
    atEnd = eof;
  }
  await session.send('IO.close', {handle});
  return success && httpStatusCode < 400 ? text : null;
}
