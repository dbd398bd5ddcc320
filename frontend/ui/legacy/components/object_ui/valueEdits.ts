import type {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import type {ObjectPropertyTreeElement} from './ObjectPropertyTreeElement.ts';

/** The rows whose value is being typed or assigned. */
const edits = new Map<ObjectPropertyTreeElement, PromiseWithResolvers<void>>();

export function valueEditStarted(row: ObjectPropertyTreeElement): void {
  edits.set(row, Promise.withResolvers());
}

/** The value is assigned, or stays as it was. */
export function valueEditEnded(row: ObjectPropertyTreeElement): void {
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

/** Leaves the values as they are that are still being typed in the row or below it. */
export function cancelValueEditsIn(parent: TreeElement): void {
  for (const row of [...edits.keys()]) {
    if (row.prompt && row.hasAncestorOrSelf(parent)) {
      row.editingCancelled();
    }
  }
}
