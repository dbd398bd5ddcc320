import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {ExpandableTextPropertyValue} from '#ui/legacy/components/object_ui/ExpandableTextPropertyValue.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {trimmedText} from '#ui/legacy/components/utils/linkText.ts';
import {MaxLengthForDisplayedURLs} from '#ui/legacy/dom/Labels.ts';
import type {RowContext} from '../rows/RowContext.ts';
import {tokenizeMessageText} from './messageTokens.ts';

let maxTokenizableStringLength = 10_000;
let longStringVisibleLength = 5000;

/** Longer texts get no links, and only their beginning is shown at first. */
export function getMaxTokenizableStringLength(): number {
  return maxTokenizableStringLength;
}

/** @public */
export function setMaxTokenizableStringLength(length: number): void {
  maxTokenizableStringLength = length;
}

/** How much of a long text is shown at first. @public */
export function getLongStringVisibleLength(): number {
  return longStringVisibleLength;
}

/** @public */
export function setLongStringVisibleLength(length: number): void {
  longStringVisibleLength = length;
}

/** Creates the link for a URL in a text. Lines and columns count from 0. */
export type LinkMaker = (text: string, url: string, lineNumber?: number, columnNumber?: number) => Node;

/** Replaces every URL in the text with a link. */
export function linkifyWithCustomLinkifier(text: string, makeLink: LinkMaker): DocumentFragment {
  const container = document.createDocumentFragment();
  if (text.length > maxTokenizableStringLength) {
    container.append(createLongText(text));
    return container;
  }
  for (const token of tokenizeMessageText(text)) {
    if (token.type === 'url') {
      const address = token.text.startsWith('www.') ? `http://${token.text}` : token.text;
      const {url, lineNumber, columnNumber} = ParsedURL.splitLineAndColumn(address);
      container.append(makeLink(token.text, ParsedURL.removeWasmFunctionInfoFromURL(url), lineNumber, columnNumber));
    } else {
      container.append(token.text);
    }
  }
  return container;
}

/** Replaces URLs, and paths of known files, with plain links, and makes these reachable by keyboard from the row. */
export function linkifyStringAsFragment(text: string, row: RowContext): DocumentFragment | string {
  const {parts, isTextOnly} = row;
  if (isTextOnly) {
    if (isShortened(text)) {
      row.markAsShownOtherwise();
    }
    return text;
  }
  return linkifyWithCustomLinkifier(text, (text, url, lineNumber, columnNumber) =>
    ParsedURL.isValidUrlString(url) || WorkspaceImpl.instance().uiSourceCodeForURL(url)
      ? parts.addLink(Linkifier.linkifyURL(url, {text, lineNumber, columnNumber}))
      : document.createTextNode(text),
  );
}

/** Only a long address, or one with a hash, becomes a shortened link. */
const MAYBE_SHORTENED = new RegExp(`\\S{${MaxLengthForDisplayedURLs}}|[0-9a-f]{20}`);

/** Whether elements show less than the whole text. */
export function isShortened(text: string): boolean {
  return (
    text.length > maxTokenizableStringLength ||
    (MAYBE_SHORTENED.test(text) &&
      tokenizeMessageText(text).some(
        ({type, text: part}) => type === 'url' && trimmedText(part, MaxLengthForDisplayedURLs) !== part,
      ))
  );
}

/** The beginning of a long text, with buttons to show and copy the rest. */
export function createLongText(text: string): HTMLElement {
  const element = document.createElement('span');
  return new ExpandableTextPropertyValue(element, text, longStringVisibleLength).element as HTMLElement;
}
