import type {TextEdit} from './TextEdit.ts';

/** Undefined for equal texts. Only other ones load the code that compares them, so most pages never do. */
export async function editBetween(before: string, after: string): Promise<TextEdit | undefined> {
  if (before === after) {
    return undefined;
  }
  const {TextEdit, toText} = await import('./TextEdit.ts');
  return TextEdit.between(toText(before), toText(after));
}
