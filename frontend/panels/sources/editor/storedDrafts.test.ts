/*
 * Stores three drafts of growing length and reads them back with the same saved text, then with a
 * changed one.
 */
import {expect, test} from 'vitest';
import {Settings} from '#core/common/settings/Settings.ts';
import {createSettings} from '#testing/settings.ts';
import {type StoredDraft, storeDrafts, storedDraftShape, wholeDraft} from './storedDrafts.ts';

test('drafts of texts that are too long for the storage come back in these texts, and cost no others', () => {
  createSettings();
  const stored = Settings.instance().createListSetting<StoredDraft>('drafts', storedDraftShape);
  // An entry that fits neither shape must not get in the way of the others.
  stored.set([{id: 'damaged'} as StoredDraft]);
  const draft = (id: string, saved: string, text: string) => ({id, saved, text, isOutdated: false});
  const script = (name: string, lines: number) =>
    Array.from({length: lines}, (_, line) => `${name}(${line}); // 🍵\n`).join('');
  const drafts = ['small', 'large', 'huge'].map((name, index) => {
    // For `large`, both texts together have about 1.6 million characters and stay whole below the
    // limit of 2 million. The saved text of `huge` alone has almost 3.9 million, so its draft is
    // shortened.
    const saved = script(name, [10, 40_000, 200_000][index]);
    return draft(name, saved, `first();\n${saved.replace(/\w+\((5|7|\d*9{4})\);/g, '🍰')}last();`);
  });
  storeDrafts(stored, drafts);
  // Storing the same draft again must not add a second entry.
  storeDrafts(stored, [drafts[2]]);
  const comeBack = (suffix = '') =>
    drafts.map(({id, saved}) => {
      const found = stored.reread().filter(draft => draft.id === id);
      return found.map(draft => wholeDraft(draft, saved + suffix));
    });
  expect(comeBack()).toEqual(drafts.map(draft => [draft]));
  // A new version of the script may only get what is known of the old one.
  expect(comeBack('\n')).toEqual([[drafts[0]], [drafts[1]], [null]]);
});
