import type {EntryShape} from '#core/common/settings/EntryShape.ts';
import type {Setting} from '#core/common/settings/Settings.ts';
import {newestThatFit} from '#core/platform/ArrayUtilities.ts';
import {hashCode} from '#core/platform/StringUtilities.ts';
import {sharedEnds} from '#models/text_utils/sharedEnds.ts';

/** What was typed into a file of the page, and into which text. */
export interface Draft {
  /** The canonical id of the file. */
  id: string;
  saved: string;
  text: string;
  /** The script has come with another text. Nobody expects what was typed before to come back by itself. */
  isOutdated: boolean;
}

/** Takes the place of a draft that is too long to be stored. It only helps while the file still has the saved text. */
interface ShortDraft extends Pick<Draft, 'id' | 'isOutdated'> {
  hashOfSaved: number;
  /** How many characters of the saved text stay (positive) or go (negative), and what comes between them. */
  edit: Array<number | string>;
}

export type StoredDraft = Draft | ShortDraft;

export const storedDraftShape: EntryShape = [
  {id: 'string', saved: 'string', text: 'string'},
  {id: 'string', hashOfSaved: 'number', edit: 'array'},
];

/** In characters. The rest of the storage is for the other settings. */
const MAX_SIZE_OF_DRAFTS = 2_000_000;

const sizeOf = (draft: StoredDraft): number =>
  'edit' in draft ? JSON.stringify(draft.edit).length : draft.saved.length + draft.text.length;

/** One by one, so that a large text for which the storage has no room doesn't cost the others. */
export function storeDrafts(stored: Setting<StoredDraft[]>, drafts: readonly Draft[]): void {
  for (const draft of drafts.toSorted((a, b) => sizeOf(a) - sizeOf(b))) {
    // A window that the browser has brought back as it was leaves the same draft again.
    const isSame = (other: StoredDraft) => other.id === draft.id && wholeDraft(other, draft.saved)?.text === draft.text;
    const others = stored.reread().filter(other => !isSame(other));
    stored.set(newestThatFit([...others, draft], MAX_SIZE_OF_DRAFTS, sizeOf, shortened));
  }
}

function shortened(draft: StoredDraft): StoredDraft {
  if ('edit' in draft) {
    return draft;
  }
  const {id, isOutdated, saved, text} = draft;
  return {id, isOutdated, hashOfSaved: hashCode(saved), edit: keptAndChanged(saved, text)};
}

/**
 * Not the shortest edit, but one that is found fast even if changes are scattered over a very long text. A browser soon
 * closes a window that is still busy.
 */
function keptAndChanged(before: string, after: string): ShortDraft['edit'] {
  const [start, end] = sharedEnds(before, after);
  const change = changed(before.slice(start, before.length - end), after.slice(start, after.length - end));
  return [start, ...change, end].filter(part => part);
}

/** Splits a long change where a few characters from within it are found again near the same place. */
function changed(before: string, after: string): ShortDraft['edit'] {
  const earliest = Math.min(0, before.length - after.length) - 10_000;
  for (const part of after.length > 1000 ? [0.5, 0.31, 0.73, 0.12, 0.91] : []) {
    const offset = Math.floor(after.length * part);
    const found = before.indexOf(after.slice(offset, offset + 100), offset + earliest);
    if (found >= 0) {
      return [
        ...keptAndChanged(before.slice(0, found), after.slice(0, offset)),
        ...keptAndChanged(before.slice(found), after.slice(offset)),
      ];
    }
  }
  return [-before.length, after];
}

/** Null if the content isn't the text that a short draft was made for. */
export function wholeDraft(draft: StoredDraft, content: string): Draft | null {
  if (!('edit' in draft)) {
    return draft;
  }
  const {id, isOutdated, hashOfSaved, edit} = draft;
  if (hashCode(content) !== hashOfSaved) {
    return null;
  }
  let text = '';
  let offset = 0;
  for (const part of edit) {
    if (typeof part === 'string') {
      text += part;
    } else {
      text += part > 0 ? content.slice(offset, offset + part) : '';
      offset += Math.abs(part);
    }
  }
  return {id, isOutdated, saved: content, text};
}
