/*
 * Describes a message through the request it belongs to. Messages below or beside the error level
 * keep their own text, in which the request's URL leads to the request and other URLs become
 * ordinary links. Errors are rebuilt from the request instead, and text-only rows get plain text
 * in place of links.
 */
import {NetworkLog} from '#models/logs/NetworkLog.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import type {RowContext} from '../rows/RowContext.ts';
import {linkifyStringAsFragment, linkifyWithCustomLinkifier} from './linkifyText.ts';

/** Formats a message about a request, with a link to it. Returns null if the request is not known. */
export function formatAsNetworkRequest(row: RowContext): HTMLElement | null {
  const {message, parts, isTextOnly} = row;
  const request = NetworkLog.requestForConsoleMessage(message);
  if (!request) {
    return null;
  }
  const linkToRequest = (text: string, url: string): Node =>
    parts.addLink(Linkifier.linkifyRevealable(request, text, url, undefined, undefined, 'network-request'));

  const element = row.createSpan();
  if (message.level !== 'error') {
    element.append(
      isTextOnly
        ? linkifyStringAsFragment(message.messageText, row)
        : linkifyWithCustomLinkifier(message.messageText, (text, url, lineNumber, columnNumber) =>
            url === request.url()
              ? linkToRequest(text, url)
              : parts.addLink(Linkifier.linkifyURL(url, {text, lineNumber, columnNumber})),
          ),
    );
    return element;
  }
  // A GET that ended with 404 and the status text "Not Found" reads as the method, the URL, then
  // "404 (Not Found)".
  const url = request.url();
  element.append(`${request.requestMethod} `, isTextOnly ? linkifyStringAsFragment(url, row) : linkToRequest(url, url));
  if (request.failed) {
    element.append(' ', request.localizedFailDescription ?? '');
  }
  // A status code of 0 is left out, as no HTTP response carries it.
  if (request.statusCode !== 0) {
    element.append(' ', String(request.statusCode));
  }
  const statusText = request.getInferredStatusText();
  if (statusText) {
    element.append(` (${statusText})`);
  }
  return element;
}
