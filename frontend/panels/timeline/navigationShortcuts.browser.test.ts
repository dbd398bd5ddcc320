/*
 * Checks, with real key presses, that creating the shortcuts item leaves the "was shown" flag
 * unset during typing and sets it afterwards.
 */
import {expect, it} from 'vitest';
import {userEvent} from 'vitest/browser';
import {Settings} from '#core/common/settings/Settings.ts';
import {setUpPage} from '#testing/page.ts';
import {guardTyping} from '#ui/legacy/dom/typing.ts';
import {createNavigationShortcutsItem} from './navigationShortcuts.ts';

it('the list of shortcuts opens by itself only when the user is not typing', async () => {
  setUpPage({'flamechart-selected-navigation': 'modern'});
  guardTyping(() => false);
  const wasShown = Settings.instance().createSetting('timeline.user-had-shortcuts-dialog-opened-once', false);
  document.body.createChild('input').focus();
  await userEvent.keyboard('show');
  createNavigationShortcutsItem();
  // The flag stays unset, so a later start can still open the list.
  expect(wasShown.get()).toBe(false);
  // Enter ends the typing, so the second item may set the flag.
  await userEvent.keyboard('{Enter}');
  createNavigationShortcutsItem();
  expect(wasShown.get()).toBe(true);
});
