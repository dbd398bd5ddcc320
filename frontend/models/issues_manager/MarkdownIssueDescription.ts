import type {Token} from 'marked';

export interface MarkdownIssueDescription {
  /** Of the folder `descriptions`, with its ending. */
  file: string;
  /** Values for the file's placeholders, by their names. */
  substitutions?: ReadonlyMap<string, string>;
  links: Array<{link: string; linkTitle: string}>;
}

/** For tables that are made before the language is known. */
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

const files = import.meta.glob<string>('./descriptions/*.md', {query: '?raw', import: 'default'});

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
  const {file, substitutions, links} = description;
  const load = files[`./descriptions/${file}`];
  if (!load) {
    throw new Error(`There is no issue description ${file}`);
  }
  const {lexer} = await import('marked');
  const [heading, ...markdown] = lexer(substitutePlaceholders(await load(), substitutions));
  if (heading?.type !== 'heading' || heading.depth !== 1) {
    throw new Error(`The issue description ${file} has no title`);
  }
  return {title: heading.text, markdown, links};
}

/** Null for a description that can't be read. */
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

/** Fills each "{PLACEHOLDER_name}". A missing value is an error, and so is one that the text has no place for. */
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
