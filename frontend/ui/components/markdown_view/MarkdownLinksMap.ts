/** The addresses of links in texts by the keys that stand for them. Views may add their own. */
export const markdownLinks = new Map<string, string>();

/** Sites whose pages texts may link to directly. */
const DOCUMENTATION_SITES = [
  'https://developer.mozilla.org/',
  'https://www.w3.org/',
  'https://html.spec.whatwg.org/',
  'https://datatracker.ietf.org/',
];
const DEBUGGING_ARTICLE = 'https://nodejs.org/en/learn/getting-started/debugging';

export function getMarkdownLink(key: string): string {
  if (key === DEBUGGING_ARTICLE || DOCUMENTATION_SITES.some(site => key.startsWith(site))) {
    return key;
  }
  const link = markdownLinks.get(key);
  if (!link) {
    throw new Error(`Markdown link with key '${key}' is not available, please check MarkdownLinksMap`);
  }
  return link;
}
