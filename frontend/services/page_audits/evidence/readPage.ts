/*
 * Gathers facts about the live document into one plain record. `readPage` first fills local
 * counters, by walking the element tree and then the text nodes, and afterwards builds the record
 * from them and from further queries. Elements appear in the record only as what `describe`
 * returns for them. The lists of links, images and small texts are capped, so their lengths aren't
 * totals.
 */
import type {NodeFinding} from './describeElement.ts';

export interface ImageRecord {
  node: NodeFinding;
  url: string;
  /** Has no text alternative for users who can't see it. */
  lacksAlternative: boolean;
  /** Its size is known before it has loaded. */
  hasSize: boolean;
  /** The size of the file in pixels. */
  natural: {width: number; height: number};
  /** In CSS pixels, without padding and border. */
  shown: {width: number; height: number};
  /** `object-fit` keeps the proportions, so the image is never distorted. */
  keepsProportions: boolean;
  /**
   * Compared without the fragment, so `icons.svg#star` matches a listed `icons.svg`.
   */
  isVector: boolean;
}

export interface LinkRecord {
  node: NodeFinding;
  /** As written. */
  href: string | null;
  /**
   * The ARIA name, else the text content, else the name of the first labelled picture or element
   * inside.
   */
  text: string;
  /** Links to another page. */
  isOutward: boolean;
  /**
   * Covers only an `onclick` attribute. Listeners that scripts have added don't show here.
   */
  hasListenerAttribute: boolean;
  /** The `role` attribute. */
  role: string | null;
  rel: string;
}

export interface PageRecord {
  url: string;
  userAgent: string;
  devicePixelRatio: number;
  hasDoctype: boolean;
  isQuirky: boolean;
  title: string;
  /** The contents by lower-case `name` or `http-equiv`. */
  metas: Record<string, string[]>;
  hasCharsetMeta: boolean;
  /** Complete addresses. */
  canonicals: string[];
  /**
   * Unlike the canonical addresses, `href` is as written here.
   */
  alternates: Array<{node: NodeFinding; href: string; language: string}>;
  links: LinkRecord[];
  images: ImageRecord[];
  structuredData: Array<{node: NodeFinding; text: string}>;
  /**
   * Lengths count characters of visible text, with each text node trimmed. `smallest` is sorted by
   * font size in CSS pixels, the smallest first.
   */
  text: {length: number; smallLength: number; smallest: Array<{node: NodeFinding; size: number}>};
  elements: {
    count: number;
    depth: number;
    deepest: NodeFinding | null;
    mostChildren: number;
    widest: NodeFinding | null;
  };
}

/** Runs inside the page, so it knows nothing of this module. It is given `describeElement` and the vector images. */
export function readPage(describe: (element: Element) => NodeFinding, vectorImages: readonly string[]): PageRecord {
  // In CSS pixels. Text of exactly this size isn't small.
  const SMALL_TEXT = 12;
  const MAX_ROWS = 50;

  const all = (selector: string) => [...document.querySelectorAll(selector)];

  const metas: Record<string, string[]> = {};
  for (const meta of all('meta[name], meta[http-equiv]')) {
    // The selector ensures that one of the two attributes exists. If both do, `name` wins.
    const name = (meta.getAttribute('name') ?? meta.getAttribute('http-equiv')!).toLowerCase();
    // A name such as "constructor" would find an inherited member in a plain lookup, hence the
    // check for an own one. Repeated names add to the same list.
    (Object.hasOwn(metas, name) ? metas[name] : (metas[name] = [])).push(meta.getAttribute('content') ?? '');
  }

  let depth = 0;
  let deepest: Element | null = null;
  let mostChildren = 0;
  let widest: Element | null = null;
  let count = 0;
  // The strict comparisons keep the first element that reaches a maximum. `mostChildren` counts an
  // element's own children, not those in its shadow root.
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
    // Children in an open shadow root are on the same level as the host's own children: for a host
    // on level 3, both are on level 4. A closed root reads as null and is passed over.
    for (const first of [element.firstElementChild, element.shadowRoot?.firstElementChild]) {
      for (let child = first; child; child = child.nextElementSibling) {
        visit(child, level + 1);
      }
    }
  };
  // The root is on level 1, so a page with nothing but `html`, `head` and `body` has a depth of 2
  // and a count of 3.
  visit(document.documentElement, 1);

  const text = {length: 0, smallLength: 0};
  const small = new Map<Element, number>();
  // The walker doesn't enter shadow roots, so their text isn't measured, although their elements
  // are counted above.
  const walker = document.createTreeWalker(document.body ?? document, NodeFilter.SHOW_TEXT);
  while (walker.nextNode()) {
    const {parentElement, nodeValue} = walker.currentNode;
    const length = nodeValue?.trim().length ?? 0;
    // Called without options, `checkVisibility` doesn't look at the `visibility` property, so text
    // hidden by that alone still counts.
    if (!length || !parentElement?.checkVisibility() || parentElement.closest('script, style, noscript')) {
      continue;
    }
    text.length += length;
    const size = Number.parseFloat(getComputedStyle(parentElement).fontSize);
    if (size < SMALL_TEXT) {
      text.smallLength += length;
      // Keyed by element, so a parent with several text nodes is listed once, while `smallLength`
      // grows with each of them.
      small.set(parentElement, size);
    }
  }

  /** With `srcset`, `naturalWidth` is the width of the file divided by this density. */
  const densityOf = (image: HTMLImageElement): number => {
    // In a `picture`, the candidates of its sources are searched before those of the image itself.
    const sources = [...(image.closest('picture')?.querySelectorAll('source') ?? []), image];
    for (const {srcset} of sources) {
      // Splits a list such as `a.png 400w, b.png 800w` into address, number and unit. An address
      // may contain commas but not start or end with one, as a comma there separates candidates.
      for (const [, address, size, unit] of srcset.matchAll(/([^\s,]\S*[^\s,])(?:\s+([\d.]+)([wx]))?\s*(?:,|$)/g)) {
        if (new URL(address, document.baseURI).href === image.currentSrc) {
          // A file marked `800w` with a `naturalWidth` of 400 has density 2, and 400 × 2 gives
          // back its 800 pixels. `2x` is 2 directly, and a candidate without a descriptor is 1. A
          // `naturalWidth` of 0 is replaced by 1 to avoid dividing by zero.
          return unit === 'w' ? Number(size) / (image.naturalWidth || 1) : Number(size ?? 1);
        }
      }
    }
    // No candidate matched, as for an image that has only `src`.
    return 1;
  };

  /** The name that ARIA attributes give. */
  const labelOf = (element: Element): string => {
    // `aria-labelledby` may list several ids. Those that match no element are skipped, and the
    // labels of the others are joined in the order of the ids.
    const ids = element.getAttribute('aria-labelledby')?.match(/\S+/g) ?? [];
    const labels = ids.map(id => document.getElementById(id)).filter(label => label !== null);
    const texts = labels.map(label => label.getAttribute('aria-label') || label.textContent?.trim());
    // An empty result falls through to the element's own `aria-label`.
    return texts.join(' ').trim() || element.getAttribute('aria-label') || '';
  };

  const readImage = (image: HTMLImageElement): ImageRecord => {
    const style = getComputedStyle(image);
    // Values that aren't numbers, such as `auto`, count as 0 instead of turning the sum into NaN.
    const sumOf = (...names: string[]) =>
      names.reduce((sum, name) => sum + (Number.parseFloat(style.getPropertyValue(name)) || 0), 0);
    const isBorderBox = style.boxSizing === 'border-box';
    // With `border-box` the computed width includes padding and border: 200 with a padding of 10
    // and a border of 1 on both sides leaves 178. Otherwise it is the inner width already.
    const innerSize = (name: string, ...edges: string[]) =>
      sumOf(name) - (isBorderBox ? sumOf(...edges.flatMap(edge => [`padding-${edge}`, `border-${edge}-width`])) : 0);
    // `getComputedStyle` would give the laid-out size in pixels here. The style map still says
    // `auto` if no size was set.
    const isGiven = (name: string) => String(image.computedStyleMap().get(name)) !== 'auto';
    // Stricter than the check for text: `visibility: hidden` makes an image invisible too.
    // Invisible images lack nothing in the record and are shown at 0 × 0.
    const isVisible = image.checkVisibility({visibilityProperty: true});
    const density = densityOf(image);
    return {
      node: describe(image),
      url: image.currentSrc,
      lacksAlternative:
        isVisible &&
        !['alt', 'aria-label', 'aria-labelledby', 'title'].some(name => image.hasAttribute(name)) &&
        !/^(none|presentation)$/.test(image.role ?? '') &&
        !image.closest('[aria-hidden="true"]'),
      hasSize:
        !isVisible ||
        (isGiven('width') && isGiven('height')) ||
        style.aspectRatio !== 'auto' ||
        /^(absolute|fixed)$/.test(style.position),
      natural: {width: Math.round(image.naturalWidth * density), height: Math.round(image.naturalHeight * density)},
      shown: isVisible
        ? {width: innerSize('width', 'left', 'right'), height: innerSize('height', 'top', 'bottom')}
        : {width: 0, height: 0},
      keepsProportions: style.objectFit !== 'fill',
      isVector: vectorImages.includes(image.currentSrc.split('#')[0]),
    };
  };

  return {
    url: location.href,
    userAgent: navigator.userAgent,
    devicePixelRatio,
    hasDoctype: document.doctype?.name === 'html',
    isQuirky: document.compatMode === 'BackCompat',
    title: document.title,
    metas,
    hasCharsetMeta: all('meta[charset], meta[http-equiv="content-type" i][content*="charset=" i]').length > 0,
    canonicals: all('link[rel~="canonical" i]').map(link => (link as HTMLLinkElement).href),
    alternates: all('link[rel~="alternate" i][hreflang]').map(link => ({
      node: describe(link),
      href: link.getAttribute('href') ?? '',
      language: link.getAttribute('hreflang') ?? '',
    })),
    // In an SVG, "a" is an element of another class.
    links: (all('a:not(svg a)') as HTMLAnchorElement[]).slice(0, 5000).map(link => {
      const picture = link.querySelector('img[alt], [aria-label]');
      // An empty name or text is falsy, so a link around a lone image gets its text from that
      // image.
      const own = labelOf(link) || link.textContent?.trim();
      return {
        node: describe(link),
        href: link.getAttribute('href'),
        text: own || picture?.getAttribute('alt') || picture?.getAttribute('aria-label') || '',
        isOutward:
          /^https?:$/.test(link.protocol) && (!link.hash || link.href.split('#')[0] !== location.href.split('#')[0]),
        hasListenerAttribute: link.hasAttribute('onclick'),
        role: link.getAttribute('role'),
        rel: link.rel,
      };
    }),
    images: (all('img') as HTMLImageElement[]).slice(0, 1000).map(readImage),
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
