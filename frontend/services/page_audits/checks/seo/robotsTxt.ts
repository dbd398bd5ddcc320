/**
 * Splits robots.txt into named lines, on which both exported functions work: one picks the lines
 * that crawlers can't use, the other finds the rule that decides about an address. Names are in
 * lower case, while values keep theirs.
 */
interface Line {
  /** From 1. */
  number: number;
  text: string;
  name: string;
  value: string;
}

const DIRECTIVES = new Set([
  'user-agent',
  'disallow',
  'allow',
  'sitemap',
  'crawl-delay',
  'clean-param',
  'host',
  'request-rate',
  'visit-time',
  'noindex',
]);

function linesOf(file: string): Line[] {
  return file.split(/\r\n|\r|\n/).flatMap((line, index) => {
    const text = line
      .replace(/#.*/, '')
      .replace(/^\uFEFF/, '')
      .trim();
    const colon = text.indexOf(':');
    // Without a colon the index is -1, and the name becomes empty, which is no directive.
    const name = text.slice(0, Math.max(colon, 0)).trim().toLowerCase();
    return text ? {number: index + 1, text, name, value: text.slice(colon + 1).trim()} : [];
  });
}

export function findInvalidLines(file: string): Line[] {
  let hasAgent = false;
  return linesOf(file).filter(({name, value}) => {
    hasAgent ||= name === 'user-agent';
    const isRule = name === 'allow' || name === 'disallow';
    const isMisplaced = isRule && (!hasAgent || (value !== '' && !/^[/*]/.test(value)));
    return !DIRECTIVES.has(name) || isMisplaced || (name === 'sitemap' && !URL.canParse(value));
  });
}

/** "*" matches any text, and a final "$" matches the end of the address. */
function matches(pattern: string, address: string): boolean {
  const isWhole = pattern.endsWith('$');
  const [start, ...parts] = (isWhole ? pattern.slice(0, -1) : pattern).split('*');
  const last = isWhole ? parts.pop() : undefined;
  let position = address.startsWith(start) ? start.length : -1;
  for (const part of parts) {
    const found = position < 0 ? -1 : address.indexOf(part, position);
    position = found < 0 ? -1 : found + part.length;
  }
  if (position < 0 || !isWhole) {
    return position >= 0;
  }
  // Only the rest after the earlier parts may hold the last one, so "/a*a$" doesn't match "/a".
  return last === undefined ? position === address.length : address.slice(position).endsWith(last);
}

/** Returns the rule that blocks all crawlers from the page. The longest matching rule counts; "allow" wins a tie. */
export function findDisallowingRule(file: string, {pathname, search}: URL): string | null {
  const rules: Line[] = [];
  let isForAll = false;
  let inAgents = false;
  for (const line of linesOf(file)) {
    if (line.name === 'user-agent') {
      // Agent lines in a row form one group, and a single "*" among them makes it hold for all.
      // After any other line a new group starts.
      isForAll = (inAgents && isForAll) || line.value === '*';
      inAgents = true;
    } else {
      inAgents = false;
      if (isForAll && line.value && /^(dis)?allow$/.test(line.name) && matches(line.value, pathname + search)) {
        rules.push(line);
      }
    }
  }
  // "allow" sorts before "disallow", which settles a tie.
  const [strongest] = rules.sort((a, b) => b.value.length - a.value.length || a.name.localeCompare(b.name));
  return strongest?.name === 'disallow' ? strongest.text : null;
}
