import {Settings} from '#core/common/settings/Settings.ts';

/** The part of a declaration that the functions below use. */
interface Declaration {
  name: string;
  value: string;
  disabled: boolean;
}

export function quoteFamilyName(name: string): string {
  return `'${name.replaceAll("'", "\\'")}'`;
}

/** Replaces CSS escapes by the characters that they stand for. */
export function unescapeCssString(text: string): string {
  return text.replace(/\\(?:([\da-f]{1,6})[\n\t ]?|(.))/gis, (_escape, hex: string | undefined, character: string) => {
    if (!hex) {
      return character;
    }
    const code = Number.parseInt(hex, 16);
    return code === 0 || (code >= 0xd800 && code <= 0xdfff) || code > 0x10ffff ? '\uFFFD' : String.fromCodePoint(code);
  });
}

/** The URL in a form that cannot end the comment it is put into. */
export function escapeUrlAsCssComment(url: string): string {
  return (URL.parse(url)?.href ?? url).replaceAll('*/', '*%2F');
}

const TOKENS = /\\.|\/\*|\*\/|url\((?!\s*["'])|(?<![\w-])if\(|./gis;
const CLOSERS = new Map(
  Object.entries({'(': ')', 'if(': ')', '[': ']', '{': '}', '"': '"', "'": "'", '/*': '*/', 'url(': ')'}),
);

/** What opens the string, comment and brackets that are open at the end of the text, innermost first. */
function openTokens(text: string): string[] {
  const open: string[] = [];
  for (const [match] of text.matchAll(TOKENS)) {
    const token = match.toLowerCase();
    // Within strings, comments and plain URLs, other brackets and quotes mean nothing.
    const isLiteral = /^(?:["']|\/\*|url\()$/.test(open[0]);
    if (open.length && token === CLOSERS.get(open[0])) {
      open.shift();
    } else if (!isLiteral && CLOSERS.has(token)) {
      open.unshift(token);
    }
  }
  return open;
}

/**
 * Whether a semicolon typed after this text ends the value. It does within parentheses, which are then closed, as in
 * "rgb(1, 2;". In anything else that is open it is part of the value, as in "if(" or a data URL.
 */
export function endsAtSemicolon(value: string): boolean {
  return openTokens(value).every(token => token === '(');
}

/**
 * Closes what was left open, and ends the declaration with a semicolon. Non-breaking spaces, as in pasted text, become
 * ordinary ones, except in strings.
 */
export function completeDeclaration(text: string): string {
  const closers = openTokens(text).map(token => CLOSERS.get(token));
  const closed = (text + closers.join(''))
    .replace(/("(?:\\.|[^"\\])*"|'(?:\\.|[^'\\])*')|[\u00A0\t]/gs, (_match, string?: string) => string ?? ' ')
    .trim();
  return !closed || closed.endsWith(';') ? closed : `${closed};`;
}

export function getCssDeclarationAsJavascriptProperty({name, value}: Pick<Declaration, 'name' | 'value'>): string {
  const literal = (text: string): string =>
    `'${text.replace(/['\\]/g, '\\$&').replaceAll('\n', '\\n').replaceAll('\r', '\\r')}'`;
  const key = name.startsWith('--')
    ? literal(name)
    : name.replace(/-([a-z])/gi, (_hyphen, letter: string) => letter.toUpperCase());
  return `${key}: ${literal(value)}`;
}

export function editorIndent(): string {
  return Settings.instance().moduleSetting<string>('text-editor-indent').get();
}

/** A rule and its declarations as they are copied; disabled declarations stand in comments. */
export function formatRule(
  header: string,
  declarations: readonly Declaration[],
): {allDeclarationText: string; ruleText: string} {
  const allDeclarationText = declarations
    .map(({name, value, disabled}) => editorIndent() + (disabled ? `/* ${name}: ${value}; */` : `${name}: ${value};`))
    .join('\n');
  return {allDeclarationText, ruleText: `${header} {\n${allDeclarationText}\n}`};
}

/** Text that takes no room on the screen but is copied with a selection. */
export function clipboardOnly(text: string): HTMLElement {
  const span = document.createElement('span');
  span.className = 'styles-clipboard-only';
  span.textContent = text;
  return span;
}

/** A declaration that is invalid on purpose, because it is meant for another browser. */
export function ignoreErrorsForProperty(property: Pick<Declaration, 'name' | 'value'>): boolean {
  const hasForeignPrefix = (text: string): boolean => !text.startsWith('-webkit-') && /^[-_]\w+-\w/.test(text);
  const name = property.name.toLowerCase();
  const value = property.value.toLowerCase();
  return (
    /^(_|filter$|scrollbar-)/.test(name) || hasForeignPrefix(name) || value.endsWith('\\9') || hasForeignPrefix(value)
  );
}
