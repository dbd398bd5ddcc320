import type {TreeElement} from '#ui/legacy/tree/TreeElement.ts';

/** The rows whose value is being typed or assigned. */
const edits = new Map<TreeElement, PromiseWithResolvers<void>>();

export function valueEditStarted(row: TreeElement): void {
  edits.set(row, Promise.withResolvers());
}

/** The value is assigned, or stays as it was. */
export function valueEditEnded(row: TreeElement): void {
  edits.get(row)?.resolve();
  edits.delete(row);
}

/**
 * Completes once no value in the row, or below it, is being edited. To be awaited before rows are replaced for another
 * reason than the user's: their removal would assign a value that is half typed, and the next keys would go elsewhere.
 */
export async function valueEditsIn(parent: TreeElement): Promise<void> {
  const isWithin = ([row]: [TreeElement, unknown]) => row.hasAncestorOrSelf(parent) && row.listItemElement.isConnected;
  for (let edit = [...edits].find(isWithin); edit; edit = [...edits].find(isWithin)) {
    await edit[1].promise;
  }
}
