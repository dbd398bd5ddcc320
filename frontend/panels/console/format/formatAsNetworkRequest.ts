import {NetworkLog} from '#models/logs/NetworkLog.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import type {RowContext} from '../rows/RowContext.ts';
import {linkifyWithCustomLinkifier} from './linkifyText.ts';

/** Formats a message about a request, with a link to it. Returns null if the request is not known. */
export function formatAsNetworkRequest({message, parts, isTextOnly}: RowContext): HTMLElement | null {
  const request = NetworkLog.requestForConsoleMessage(message);
  if (!request) {
    return null;
  }
  const linkToRequest = (text: string, url: string): Node =>
    isTextOnly
      ? document.createTextNode(text)
      : parts.addLink(Linkifier.linkifyRevealable(request, text, url, undefined, undefined, 'network-request'));

  const element = document.createElement('span');
  if (message.level !== 'error') {
    element.append(
      linkifyWithCustomLinkifier(message.messageText, (text, url, lineNumber, columnNumber) =>
        url === request.url()
          ? linkToRequest(text, url)
          : parts.addLink(Linkifier.linkifyURL(url, {text, lineNumber, columnNumber})),
      ),
    );
    return element;
  }
  element.append(`${request.requestMethod} `, linkToRequest(request.url(), request.url()));
  if (request.failed) {
    element.append(' ', request.localizedFailDescription ?? '');
  }
  if (request.statusCode !== 0) {
    element.append(' ', String(request.statusCode));
  }
  const statusText = request.getInferredStatusText();
  if (statusText) {
    element.append(` (${statusText})`);
  }
  return element;
}
