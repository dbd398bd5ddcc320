import type {Token, Tokens} from 'marked';

export interface MarkdownIssueDescription {
  /** The name of a file in the folder `descriptions`. */
  file: string;
  /** Values for the file's placeholders, by their names. */
  substitutions?: ReadonlyMap<string, string>;
  links: Array<{link: string; linkTitle: string}>;
}

/** For tables that are created before the language is known. */
export interface LazyMarkdownIssueDescription {
  file: string;
  substitutions?: ReadonlyMap<string, () => string>;
  links: Array<{link: string; linkTitle: () => string}>;
}

export interface IssueDescription {
  title: string;
  /** The text below the title. */
  markdown: Token[];
  links: MarkdownIssueDescription['links'];
}

/**
 * The only placeholder whose value is our own markdown. The others may contain text from the page, which must not be
 * interpreted.
 */
const MARKDOWN_PLACEHOLDER = 'PLACEHOLDER_topleveloptout';

export function resolveLazyDescription(description: LazyMarkdownIssueDescription): MarkdownIssueDescription {
  const {file, substitutions, links} = description;
  return {
    file,
    substitutions: substitutions && new Map([...substitutions].map(([name, value]) => [name, value()])),
    links: links.map(({link, linkTitle}) => ({link, linkTitle: linkTitle()})),
  };
}

export async function createIssueDescriptionFromMarkdown(
  description: MarkdownIssueDescription,
): Promise<IssueDescription> {
  const {file, substitutions = new Map<string, string>(), links} = description;
  const [{readDescription}, {lexer, walkTokens}] = await Promise.all([
    import('./descriptionFiles.ts'),
    import('marked'),
  ]);
  // The parser sees numbered substitutes instead of the values, so that it can't interpret anything in them.
  const values = [...substitutions.values()];
  const standIns = new Map(
    [...substitutions].map(([name, value], index) => [
      name,
      name === MARKDOWN_PLACEHOLDER ? value : `\uE000${index}\uE000`,
    ]),
  );
  const fill = (text: string, encode = (value: string) => value) =>
    text.replace(/\uE000(\d+)\uE000/g, (_, index) => encode(values[index]));

  const [heading, ...body] = lexer(substitutePlaceholders(await readDescription(file), standIns));
  if (heading?.type !== 'heading' || heading.depth !== 1) {
    throw new Error(`The issue description ${file} has no title`);
  }
  walkTokens(body, token => {
    if (token.type === 'text') {
      token.text = fill(token.text, escapeReferences);
    } else if (token.type === 'code' || token.type === 'html') {
      token.text = fill(token.text);
    }
  });
  const markdown = body.map(token => (token.type === 'html' ? listFromHTML(token.text) : token));
  return {title: fill(heading.text), markdown, links};
}

/** The renderer resolves character references in text, so these have to be escaped. */
function escapeReferences(text: string): string {
  return text.replaceAll('&', '&amp;');
}

/** The only HTML in descriptions is a `ul` with one `li` per line. */
function listFromHTML(html: string): Tokens.List {
  const items = html
    .replace(/\s*<\/ul>\s*$/, '')
    .split('\n<li>')
    .slice(1)
    .map((text): Tokens.ListItem => {
      const tokens: Token[] = [{type: 'text', raw: text, text: escapeReferences(text)}];
      return {type: 'list_item', raw: text, text, task: false, loose: false, tokens};
    });
  return {type: 'list', raw: html, ordered: false, start: '', loose: false, items};
}

/** Null if the description can't be read. */
export async function getIssueTitleFromMarkdownDescription(
  description: MarkdownIssueDescription,
): Promise<string | null> {
  try {
    return (await createIssueDescriptionFromMarkdown(description)).title;
  } catch (error) {
    console.error(error);
    return null;
  }
}

/** Replaces each "{PLACEHOLDER_name}". Throws if a value is missing or isn't used. */
export function substitutePlaceholders(
  markdown: string,
  substitutions: ReadonlyMap<string, string> = new Map(),
): string {
  const unused = new Set(substitutions.keys());
  const invalid = [...unused].filter(name => !/^PLACEHOLDER_[a-zA-Z]+$/.test(name));
  if (invalid.length) {
    throw new Error(`Invalid placeholders provided in the substitutions map: ${invalid}`);
  }
  const text = markdown.replace(/\{(PLACEHOLDER_[a-zA-Z]+)\}/g, (_, name: string) => {
    const value = substitutions.get(name);
    if (value === undefined) {
      throw new Error(`No replacement provided for placeholder '${name}'.`);
    }
    unused.delete(name);
    return value;
  });
  if (unused.size) {
    throw new Error(`Unused replacements provided: ${[...unused]}`);
  }
  return text;
}
