/*
 * Drives the shortcuts tab in a real browser and compares three things: what the page shows, what
 * ShortcutRegistry answers and what the 'user-shortcuts' setting stores. Four actions in two
 * categories are registered before each test, and the registry and the tab are then built on top
 * of them. Edits go through the buttons and the keyboard, and reach the registry only when they
 * are confirmed.
 */
import {afterEach, beforeEach, expect, it, vi} from 'vitest';
import {page, userEvent} from 'vitest/browser';
import {registerSettingExtension} from '#core/common/settings/SettingRegistration.ts';
import {moduleSetting, type Setting, Settings} from '#core/common/settings/Settings.ts';
import {setUpPage} from '#testing/page.ts';
import {type KeyBinding, registerActionExtension, reset} from '#ui/legacy/actions/ActionRegistration.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {isEditing} from '#ui/legacy/dom/ElementHelpers.ts';
import {KeyboardShortcut} from '#ui/legacy/dom/KeyboardShortcut.ts';
import {KeybindsSettingsTab} from './KeybindsSettingsTab.ts';

let tab: KeybindsSettingsTab;

const register = (actionId: string, category: 'CONSOLE' | 'NETWORK', title: string, bindings: KeyBinding[] = []) =>
  registerActionExtension({actionId, category, title: () => title, bindings});

beforeEach(() => {
  setUpPage({'user-shortcuts': []});
  registerSettingExtension({
    settingName: 'active-keybind-set',
    settingType: 'enum',
    storageType: 'Session',
    defaultValue: 'rorEzuvuDefault',
    options: ['rorEzuvuDefault', 'vsCode'].map(value => ({value, title: () => value, text: value})),
  });
  // The setting for the keybind set has to be registered before this instance is made, or
  // moduleSetting would not find it.
  const {syncedStorage, globalStorage, localStorage} = Settings.instance();
  Settings.instance({forceNew: true, syncedStorage, globalStorage, localStorage});
  reset();
  // Ctrl+L is given to two actions of different categories on purpose; later tests rely on this
  // clash between defaults.
  register('network.clear', 'NETWORK', 'Clear log', [{shortcut: 'Ctrl+L'}]);
  register('network.record', 'NETWORK', 'Record', [{shortcut: 'Ctrl+K Ctrl+R', keybindSets: ['vsCode']}]);
  register('console.clear', 'CONSOLE', 'Clear console', [{shortcut: 'Ctrl+L'}]);
  register('console.toggle', 'CONSOLE', 'Toggle console');
  // The tab reads its rows from this registry, so the order is actions, registry, tab.
  ShortcutRegistry.instance({forceNew: true, actionRegistry: ActionRegistry.instance({forceNew: true})});
  tab = new KeybindsSettingsTab();
  // The tab is shown in the body without a parent widget, which is allowed only for a root.
  tab.markAsRoot();
  tab.element.style.height = '100%';
  tab.show(document.body);
});
afterEach(() => {
  tab.detach();
  reset();
  // Needed when a test fails while its timers are still faked.
  vi.useRealTimers();
});

/**
 * Category headings are list items too, so they count as rows.
 */
const rows = () =>
  page
    .getByRole('listitem')
    .elements()
    .map(row => row.textContent?.replaceAll('\u200A', ''));
const keysOf = (actionId: string) =>
  ShortcutRegistry.instance()
    .shortcutsForAction(actionId)
    .map(shortcut => shortcut.title().replaceAll('\u200A', ''));
const stored = () => (moduleSetting('user-shortcuts') as Setting<{action: string; type: string}[]>).get();
const button = (name: string) => page.getByRole('button', {name, exact: true});
const shownKeys = () =>
  page
    .getByRole('textbox')
    .elements()
    .map(input => (input as HTMLInputElement).value.replaceAll('\u200A', ''));

async function edit(title: string): Promise<void> {
  const row = page.getByRole('listitem').filter({hasText: title});
  await row.hover();
  await row.getByRole('button', {name: 'Edit shortcut'}).click();
}

it('lists the actions by category with the keys of the chosen set', async () => {
  // Record shows no keys, as its only binding belongs to the vsCode set.
  expect(rows()).toEqual(['Console', 'Clear consoleCtrlL', 'Toggle console', 'Network', 'Clear logCtrlL', 'Record']);
  await page.getByRole('combobox').selectOptions('vsCode');
  expect(rows().at(-1)).toBe('RecordCtrlKCtrlR');
});

it('takes a combination, or a chord whose second key follows soon; refuses what is taken', async () => {
  await edit('Toggle console');
  expect(isEditing()).toBe(true);
  await button('Add a shortcut').click();
  // Time stands still from here, so the second key of a chord comes soon enough however slow the
  // browser is.
  vi.useFakeTimers({toFake: ['setTimeout', 'clearTimeout']});
  await userEvent.keyboard('{Control>}k');
  expect(shownKeys()).toEqual(['Ctrl+K']);
  await userEvent.keyboard('s{/Control}');
  expect(shownKeys()).toEqual(['Ctrl+K Ctrl+S']);

  // The chord already has two keys, so the next press starts a new shortcut instead of adding a
  // third.
  await userEvent.keyboard('{Control>}');
  expect(shownKeys()).toEqual(['Ctrl+']);
  await expect.element(page.getByText('Shortcuts cannot contain only modifier keys.')).toBeVisible();
  await userEvent.keyboard('l{/Control}');
  await expect.element(page.getByText('This shortcut is in use by Network: Clear log.')).toBeVisible();
  await expect.element(button('Confirm changes')).toBeDisabled();

  // Lets the time for a second key run out. Otherwise F2 would join Ctrl+L to make a chord.
  vi.advanceTimersByTime(1000);
  await userEvent.keyboard('{F2}');
  expect(shownKeys()).toEqual(['F2']);
  vi.useRealTimers();
  await button('Confirm changes').click();
  // Confirming stores F2 alone and ends the editing state that edit had switched on.
  expect([keysOf('console.toggle'), isEditing()]).toEqual([['F2'], false]);
  expect(rows()[2]).toBe('Toggle consoleF2');
});

it('refuses keys that another window has just taken', async () => {
  const taken = new KeyboardShortcut(
    [KeyboardShortcut.makeDescriptorFromBindingShortcut('F4')],
    'network.record',
    'UserShortcut',
  );
  const {storage, name} = moduleSetting('user-shortcuts');
  // Written to the storage and not through the setting, as another window would do it. The tab
  // finds the clash only if it reads the storage again.
  storage.set(name, JSON.stringify([taken]));
  await edit('Toggle console');
  await button('Add a shortcut').click();
  await userEvent.keyboard('{F4}');
  await expect.element(page.getByText('This shortcut is in use by Network: Record.')).toBeVisible();
});

it('a default that was removed can come back, though another panel uses its key too', async () => {
  await edit('Clear console');
  await button('Remove shortcut').click();
  // Until the change is confirmed, the registry still has the old keys.
  expect(keysOf('console.clear')).toEqual(['Ctrl+L']);
  await button('Confirm changes').click();
  // A removed default isn't simply absent: a DisabledDefault entry is stored to hold it back.
  expect([keysOf('console.clear'), stored().map(({type}) => type)]).toEqual([[], ['DisabledDefault']]);

  // Brought back and removed again before anything was confirmed.
  await edit('Clear console');
  await button('Reset shortcuts for action').click();
  await button('Remove shortcut').click();
  await button('Confirm changes').click();
  expect(keysOf('console.clear')).toEqual([]);

  await edit('Clear console');
  await button('Add a shortcut').click();
  await button('Reset shortcuts for action').click();
  await button('Reset shortcuts for action').click();
  // A single text box shows that the second reset didn't add Ctrl+L twice, and that the empty
  // field added before is gone.
  expect(shownKeys()).toEqual(['Ctrl+L']);
  await button('Confirm changes').click();
  // The DisabledDefault entry is removed again, so an action at its defaults leaves nothing in the
  // setting.
  expect([keysOf('console.clear'), stored()]).toEqual([['Ctrl+L'], []]);
});

it('restoring all defaults drops what was changed and what is being changed', async () => {
  moduleSetting('active-keybind-set').set('vsCode');
  await edit('Clear log');
  // No field is added first: the key replaces Ctrl+L in the field that is already there.
  await userEvent.keyboard('{F4}');
  await button('Confirm changes').click();
  // Left open on purpose, so that restoring meets a stored change and an unfinished one.
  await edit('Toggle console');
  await button('Restore default shortcuts').click();
  expect([keysOf('network.clear'), stored(), isEditing()]).toEqual([['Ctrl+L'], [], false]);
  expect(moduleSetting('active-keybind-set').get()).toBe('rorEzuvuDefault');
});
