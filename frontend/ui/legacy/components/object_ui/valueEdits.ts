import type {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import type {ObjectPropertyTreeElement} from './ObjectPropertyTreeElement.ts';

interface ValueEdit extends PromiseWithResolvers<void> {
  /** Ends the typing as the Enter key does. */
  commit(): void;
}

/** The rows whose value is being typed or assigned. */
const edits = new Map<ObjectPropertyTreeElement, ValueEdit>();

export function valueEditStarted(row: ObjectPropertyTreeElement, commit: () => void): void {
  edits.set(row, {...Promise.withResolvers<void>(), commit});
}

/** The value is assigned, or stays as it was. */
export function valueEditEnded(row: ObjectPropertyTreeElement): void {
  edits.get(row)?.resolve();
  edits.delete(row);
}

/**
 * Completes once no value in the row, or below it, is being edited. To be awaited before rows are replaced for another
 * reason than the user's: their removal would assign a value that is half typed, and the next keys would go elsewhere.
 * Tells whether there was an edit, so that what has been read before is out of date.
 */
export async function valueEditsIn(parent: TreeElement): Promise<boolean> {
  let hasWaited = false;
  const isWithin = ([row]: [TreeElement, unknown]) => row.hasAncestorOrSelf(parent) && row.listItemElement.isConnected;
  for (let edit = [...edits].find(isWithin); edit; edit = [...edits].find(isWithin)) {
    await edit[1].promise;
    hasWaited = true;
  }
  return hasWaited;
}

/** Assigns the values that are being typed in the row or below it. Null if none is being edited there, as usual. */
export function finishValueEditsIn(parent: TreeElement): Promise<unknown> | null {
  const pending = [...edits].flatMap(([row, edit]) => (row.hasAncestorOrSelf(parent) ? [[row, edit] as const] : []));
  for (const [row, edit] of pending) {
    if (row.prompt) {
      edit.commit();
    }
  }
  return pending.length ? Promise.all(pending.map(([, {promise}]) => promise)) : null;
}

/** Leaves the values as they are that are still being typed in the row or below it. */
export function cancelValueEditsIn(parent: TreeElement): void {
  for (const row of [...edits.keys()]) {
    if (row.prompt && row.hasAncestorOrSelf(parent)) {
      row.editingCancelled();
    }
  }
}
