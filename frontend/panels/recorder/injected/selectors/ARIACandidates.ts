/** What a browser calls an element's purpose, and its name for people who can't see it. */
export interface AccessibleTraits {
  name: string;
  role: string;
}

/** The elements that have a role without saying so. Any other role is looked for everywhere. */
const elementsByRole: Partial<Record<string, string>> = {
  article: 'article',
  button: 'button, input, summary',
  cell: 'td',
  checkbox: 'input',
  columnheader: 'th',
  combobox: 'select, input',
  complementary: 'aside',
  form: 'form',
  gridcell: 'td',
  heading: 'h1, h2, h3, h4, h5, h6',
  image: 'img, svg',
  img: 'img, svg',
  link: 'a, area',
  list: 'ul, ol, menu',
  listitem: 'li',
  main: 'main',
  navigation: 'nav',
  option: 'option',
  paragraph: 'p',
  radio: 'input',
  region: 'section',
  row: 'tr',
  searchbox: 'input',
  slider: 'input',
  table: 'table',
  textbox: 'input, textarea, [contenteditable]',
};

const NAMED_BY_CONTENT = `a, abbr, button, caption, dd, dt, figcaption, h1, h2, h3, h4, h5, h6, legend, li, option,
  output, summary, td, th, tr, [contenteditable], [role], [tabindex]`;
/** The browser names them if the page doesn't. */
const NAMED_BY_BROWSER = 'input:is([type=submit], [type=reset], [type=file], [type=image])';
const NAMING_ATTRIBUTES = ['aria-label', 'title', 'alt', 'placeholder', 'value', 'label'];
const NAMED = NAMING_ATTRIBUTES.map(name => `[${name}]`).join();

/** Without blanks, capitals and the private characters of icon fonts, which style sheets add to a text. */
const squash = (text: string) => text.replace(/[\s\p{Co}]+/gu, '').toLowerCase();
const contentOf = (element: Element) => squash(element.textContent);
const attributesOf = (element: Element) =>
  NAMING_ATTRIBUTES.map(name => squash(element.getAttribute(name) ?? '')).filter(Boolean);

/** Its labels, and what else the page names it by. */
function namersOf(element: Element): Element[] {
  const labels = 'labels' in element ? [...((element.labels as NodeListOf<Element> | null) ?? [])] : [];
  const ids = element.getAttribute('aria-labelledby')?.split(/\s+/) ?? [];
  const root = element.getRootNode() as Document | ShadowRoot;
  return [...labels, ...ids.map(id => root.getElementById(id)).filter(other => other !== null)];
}

/** What elements with the same name have in common: their content, or that of the labels. Undefined if there is neither. */
function commonText(element: Element): string | undefined {
  if (!element.matches('input, select, textarea')) {
    return contentOf(element);
  }
  const namers = namersOf(element);
  return namers.length ? namers.map(contentOf).join('') : undefined;
}

/** Texts that the element's name may come from. The name may leave out parts of those at the end. */
function* sourcesOf(element: Element): Generator<{text: string; isWhole: boolean}> {
  for (const text of attributesOf(element)) {
    yield {text, isWhole: true};
  }
  const others = namersOf(element);
  const caption = element.matches('fieldset, figure, svg, table')
    ? element.querySelector('legend, figcaption, title, caption')
    : null;
  if (others.length || caption) {
    yield {text: [...others, ...(caption ? [caption] : [])].map(withAttributes).join(''), isWhole: false};
  }
  if (element.matches(NAMED_BY_CONTENT)) {
    yield element.childElementCount
      ? {text: withAttributes(element), isWhole: false}
      : {text: contentOf(element), isWhole: true};
  } else if (element === document.documentElement) {
    yield {text: squash(document.title), isWhole: true};
  }
}

/** A name is never that much shorter than the text that it comes from. */
const MAX_HIDDEN_TEXT = 1000;

/** The text with the names of pictures and the like in it, in the order of the page. */
function withAttributes(element: Element): string {
  const parts = element.childElementCount && element.querySelector(NAMED) ? [...element.childNodes] : [];
  return parts.length
    ? parts
        .map(part =>
          part instanceof Element ? attributesOf(part)[0] || withAttributes(part) : squash(part.textContent ?? ''),
        )
        .join('')
    : contentOf(element) || attributesOf(element)[0] || '';
}

const hasGeneratedText = (element: Element) =>
  ['::before', '::after'].some(part => /^["']/.test(getComputedStyle(element, part).content));

/**
 * A quick test that is false for nearly all elements which the browser would not give this name and role, and true for
 * those that it would. An element like the given one always passes.
 */
export function traitsTest({name, role}: Partial<AccessibleTraits>, like?: Element): (element: Element) => boolean {
  const tags = role && elementsByRole[role];
  const wanted = squash(name ?? '');
  const mayGive = ({text, isWhole}: {text: string; isWhole: boolean}) =>
    isWhole || !wanted ? text === wanted : text.length < wanted.length + MAX_HIDDEN_TEXT && text.includes(wanted);
  const isDecorated = (element: Element) => {
    const text = contentOf(element);
    return text !== '' && wanted.includes(text) && [element, ...element.querySelectorAll('*')].some(hasGeneratedText);
  };
  const likeText = like && commonText(like);
  return element =>
    element === like ||
    ((!tags || element.matches(`${tags}, [role]`)) &&
      (!name ||
        [...sourcesOf(element)].some(mayGive) ||
        element.matches(NAMED_BY_BROWSER) ||
        (!element.childElementCount && element.matches(NAMED_BY_CONTENT) && isDecorated(element)) ||
        namersOf(element).some(isDecorated) ||
        (likeText !== undefined && like?.localName === element.localName && commonText(element) === likeText)) &&
      // The browser names nothing in closed lists and calendars, which hold many texts.
      element.checkVisibility());
}
