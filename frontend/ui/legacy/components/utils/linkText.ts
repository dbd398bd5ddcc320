import '#core/dom_extension/dom_extension.ts';

const HASH = /[0-9a-f]{20,}/g;
const VISIBLE_HASH_LENGTH = 7;

const hiddenTexts = new WeakMap<Node, string>();

/** Shows "…" in the text's place; `untruncatedNodeText` still knows it. */
export function appendHiddenText(element: Element, text: string): void {
  const ellipsis = element.createChild('span', 'rorezuvu-link-ellipsis');
  ellipsis.textContent = '…';
  hiddenTexts.set(ellipsis.firstChild!, text);
}

/** Adds the text with its long hashes cut down to what tells them apart. */
export function appendTextWithoutHashes(element: Element, text: string): void {
  let end = 0;
  for (const {0: hash, index} of text.matchAll(HASH)) {
    const hiddenStart = index + VISIBLE_HASH_LENGTH;
    element.append(text.slice(end, hiddenStart));
    end = index + hash.length;
    appendHiddenText(element, text.slice(hiddenStart, end));
  }
  element.append(text.slice(end));
}

/** Fills the link with the text; of a longer one the beginning and the end show, no character cut in half. */
export function setTrimmedText(link: Element, text: string, maxLength?: number): void {
  link.replaceChildren();
  if (!maxLength || text.length <= maxLength) {
    appendTextWithoutHashes(link, text);
    return;
  }
  const isWholePairAt = (index: number) => (text.codePointAt(index) ?? 0) > 0xffff;
  let headEnd = Math.floor(maxLength / 2);
  let tailStart = text.length - Math.ceil(maxLength / 2) + 1;
  if (isWholePairAt(tailStart - 1)) {
    tailStart++;
    headEnd++;
  }
  if (headEnd > 0 && isWholePairAt(headEnd - 1)) {
    headEnd--;
  }
  appendTextWithoutHashes(link, text.slice(0, headEnd));
  appendHiddenText(link, text.slice(headEnd, tailStart));
  appendTextWithoutHashes(link, text.slice(tailStart));
}

/** What a link that was filled with `setTrimmedText` shows. */
export function trimmedText(text: string, maxLength: number): string {
  if (text.length <= maxLength && text.search(HASH) === -1) {
    return text;
  }
  const link = document.createElement('span');
  setTrimmedText(link, text, maxLength);
  return link.textContent;
}

/** The text of a text node, with what an ellipsis stands for; for copying. */
export function untruncatedNodeText(node: Node): string {
  return hiddenTexts.get(node) ?? node.textContent ?? '';
}

/** All that the element says when nothing in it is hidden. */
export function untruncatedText(element: Element): string {
  return element.childTextNodes().map(untruncatedNodeText).join('');
}
