import type {TextEdit} from './TextEdit.ts';

/** Undefined for equal texts. Only other ones load the code that compares them, so most pages never do. */
export async function editBetween(before: string, after: string): Promise<TextEdit | undefined> {
  if (before === after) {
    return undefined;
  }
  const {TextEdit, toText} = await import('./TextEdit.ts');
  return TextEdit.between(toText(before), toText(after));
}

/**
 * Whether one text has come from the other by editing. Sources of different programs may have the same URL by chance, and
 * a position in one of them means nothing in the other.
 */
export function areVersions(before: string, after: string): boolean {
  const [old, current] = [before, after].map(text => new Set(text.split(/\s*[\r\n]\s*/).filter(Boolean)));
  const kept = [...old].filter(line => current.has(line));
  return 2 * kept.length >= Math.min(old.size, current.size);
}
