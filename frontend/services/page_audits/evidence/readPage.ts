import type {NodeFinding} from './describeElement.ts';

export interface ImageRecord {
  node: NodeFinding;
  url: string;
  hasAlternative: boolean;
  /** Its place is known before it has loaded. */
  hasSize: boolean;
  natural: {width: number; height: number};
  /** In CSS pixels. */
  shown: {width: number; height: number};
  /** Kept by `object-fit`, so that a place of other proportions distorts nothing. */
  keepsProportions: boolean;
  isVector: boolean;
}

export interface LinkRecord {
  node: NodeFinding;
  /** As written. */
  href: string | null;
  text: string;
  /** Leads into the page itself. */
  isLocal: boolean;
  hasListenerAttribute: boolean;
  rel: string;
}

export interface PageRecord {
  url: string;
  userAgent: string;
  devicePixelRatio: number;
  hasDoctype: boolean;
  isQuirky: boolean;
  title: string;
  /** The contents of each kind, by its lower-case name. */
  metas: Record<string, string[]>;
  hasCharsetMeta: boolean;
  canonicals: string[];
  alternates: Array<{node: NodeFinding; href: string; language: string}>;
  links: LinkRecord[];
  images: ImageRecord[];
  structuredData: Array<{node: NodeFinding; text: string}>;
  text: {length: number; smallLength: number; smallest: Array<{node: NodeFinding; size: number}>};
  elements: {
    count: number;
    depth: number;
    deepest: NodeFinding | null;
    mostChildren: number;
    widest: NodeFinding | null;
  };
}

/** Runs inside the page, so it knows nothing of this module but `describeElement`, which it is given. */
export function readPage(describe: (element: Element) => NodeFinding): PageRecord {
  const SMALL_TEXT = 12;
  const MAX_ROWS = 50;

  const all = (selector: string) => [...document.querySelectorAll(selector)];

  const metas: Record<string, string[]> = {};
  for (const meta of all('meta[name]')) {
    const name = meta.getAttribute('name')!.toLowerCase();
    (Object.hasOwn(metas, name) ? metas[name] : (metas[name] = [])).push(meta.getAttribute('content') ?? '');
  }

  let depth = 0;
  let deepest: Element | null = null;
  let mostChildren = 0;
  let widest: Element | null = null;
  let count = 0;
  const visit = (element: Element, level: number): void => {
    count++;
    if (level > depth) {
      depth = level;
      deepest = element;
    }
    if (element.childElementCount > mostChildren) {
      mostChildren = element.childElementCount;
      widest = element;
    }
    for (const child of [...element.children, ...(element.shadowRoot?.children ?? [])]) {
      visit(child, level + 1);
    }
  };
  visit(document.documentElement, 1);

  const text = {length: 0, smallLength: 0};
  const small = new Map<Element, number>();
  const walker = document.createTreeWalker(document.body ?? document, NodeFilter.SHOW_TEXT);
  while (walker.nextNode()) {
    const {parentElement, nodeValue} = walker.currentNode;
    const length = nodeValue?.trim().length ?? 0;
    if (!length || !parentElement?.checkVisibility() || parentElement.closest('script, style, noscript')) {
      continue;
    }
    text.length += length;
    const size = Number.parseFloat(getComputedStyle(parentElement).fontSize);
    if (size < SMALL_TEXT) {
      text.smallLength += length;
      small.set(parentElement, size);
    }
  }

  return {
    url: location.href,
    userAgent: navigator.userAgent,
    devicePixelRatio,
    hasDoctype: document.doctype?.name === 'html',
    isQuirky: document.compatMode === 'BackCompat',
    title: document.title,
    metas,
    hasCharsetMeta: all('meta[charset], meta[http-equiv="content-type" i][content*="charset=" i]').length > 0,
    canonicals: all('link[rel~="canonical" i]').map(link => link.getAttribute('href') ?? ''),
    alternates: all('link[rel~="alternate" i][hreflang]').map(link => ({
      node: describe(link),
      href: link.getAttribute('href') ?? '',
      language: link.getAttribute('hreflang') ?? '',
    })),
    links: (all('a') as HTMLAnchorElement[]).slice(0, 5000).map(link => {
      const picture = link.querySelector('img[alt], [aria-label]');
      const own = link.getAttribute('aria-label') || link.textContent?.trim();
      return {
        node: describe(link),
        href: link.getAttribute('href'),
        text: own || picture?.getAttribute('alt') || picture?.getAttribute('aria-label') || '',
        isLocal: !link.href || (link.hash !== '' && link.href.split('#')[0] === location.href.split('#')[0]),
        hasListenerAttribute: link.hasAttribute('onclick'),
        rel: link.rel,
      };
    }),
    images: (all('img') as HTMLImageElement[]).slice(0, 1000).map(image => {
      const style = getComputedStyle(image);
      const {width, height} = image.getBoundingClientRect();
      const isSet = (name: string) => {
        const attribute = image.getAttribute(name);
        return attribute !== null && /^\d/.test(attribute.trim());
      };
      // A computed size says nothing about where it came from. An inline style or a ratio does.
      const hasStyledSize = Boolean(image.style.width && image.style.height) || !/^auto/.test(style.aspectRatio);
      return {
        node: describe(image),
        url: image.currentSrc,
        hasAlternative: image.hasAttribute('alt') || image.hasAttribute('aria-label') || image.role === 'presentation',
        hasSize: (isSet('width') && isSet('height')) || hasStyledSize || /^(absolute|fixed)$/.test(style.position),
        natural: {width: image.naturalWidth, height: image.naturalHeight},
        shown: {width, height},
        keepsProportions: style.objectFit !== 'fill',
        isVector: /\.svg(?:[?#]|$)|^data:image\/svg/i.test(image.currentSrc),
      };
    }),
    structuredData: all('script[type="application/ld+json" i]').map(script => ({
      node: describe(script),
      text: script.textContent ?? '',
    })),
    text: {
      ...text,
      smallest: [...small]
        .sort((a, b) => a[1] - b[1])
        .slice(0, MAX_ROWS)
        .map(([element, size]) => ({node: describe(element), size})),
    },
    elements: {
      count,
      depth,
      deepest: deepest && describe(deepest),
      mostChildren,
      widest: widest && describe(widest),
    },
  };
}
