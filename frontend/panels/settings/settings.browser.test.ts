/*
 * Runs the settings screen in a real browser, with the registrations of settings-meta.ts and a
 * handful of made-up settings and experiments. Each test starts from registries and singletons
 * that were built anew, opens the screen through an action, a reveal or a view id, and then looks
 * at the page as a user would. The dialog is closed after each test, because it is shared by the
 * whole page.
 */
import {afterEach, beforeEach, expect, it, vi} from 'vitest';
import {page, userEvent} from 'vitest/browser';
import {RevealerRegistry, reveal} from '#core/common/registration/Revealer.ts';
import {
  hideSettingExtensions,
  registerSettingExtension,
  type SettingRegistration,
} from '#core/common/settings/SettingRegistration.ts';
import {moduleSetting, Settings} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {userMetrics} from '#core/host/UserMetrics.ts';
import {experiments} from '#core/root/Runtime.ts';
import {setUpPage} from '#testing/page.ts';
import {getRegisteredActionExtensions, registerActionExtension, reset} from '#ui/legacy/actions/ActionRegistration.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {reloadRequests} from '#ui/legacy/controls/SettingsUI.ts';
import {ZoomManager} from '#ui/legacy/dom/ZoomManager.ts';
import {Dialog} from '#ui/legacy/overlays/Dialog.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {resetViewRegistration} from '#ui/legacy/views/ViewRegistration.ts';
import {SettingsScreen} from './SettingsScreen.ts';
import {register} from './settings-meta.ts';

/**
 * The title is the name itself, so that tests can find a checkbox by the name of its setting.
 */
const setting = (settingName: string, category: SettingRegistration['category'], order?: number) =>
  registerSettingExtension({
    settingName,
    category,
    order,
    title: () => settingName,
    settingType: 'boolean',
    defaultValue: false,
    storageType: 'Session',
  });

// Registered once for all tests, as the list of experiments belongs to the module and isn't
// rebuilt in beforeEach. The third argument puts Thin Ice among the unstable ones.
experiments.register('new-road', 'New Road');
experiments.register('thin-ice', 'Thin Ice', true);

beforeEach(() => {
  setUpPage({'active-keybind-set': 'rorEzuvuDefault', 'user-shortcuts': []});
  // Hides what imported modules have registered, so that the settings below decide what the cards
  // show.
  hideSettingExtensions(() => true);
  setting('last-of-network', 'NETWORK');
  setting('also-last', 'NETWORK', 0);
  setting('first-of-network', 'NETWORK', 2);
  setting('sync-preferences', 'SYNC');
  setting('somewhere-else', 'RENDERING');
  const {syncedStorage, globalStorage, localStorage} = Settings.instance();
  // Built again after the registrations, over the same storages, so that the new instance knows
  // the settings above.
  Settings.instance({forceNew: true, syncedStorage, globalStorage, localStorage});
  // The registries of actions, views and revealers must be emptied before register fills them, or
  // the entries of the previous test would still be there.
  reset();
  resetViewRegistration();
  RevealerRegistry.removeInstance();
  register();
  registerActionExtension({actionId: 'main.test', category: 'GLOBAL', title: () => 'Test'});
  // Comes after the last action is registered, since the shortcuts are built from the actions and
  // their bindings.
  ShortcutRegistry.instance({forceNew: true, actionRegistry: ActionRegistry.instance({forceNew: true})});
  ViewManager.instance({forceNew: true});
  ZoomManager.instance({forceNew: true, win: window, frontendHost: {zoomFactor: () => 1}});
  SettingsScreen.instance({forceNew: true});
});
afterEach(() => {
  Dialog.getInstance()?.hide();
  vi.restoreAllMocks();
});

const run = (actionId: string) =>
  getRegisteredActionExtensions()
    .find(action => action.id() === actionId)!
    .execute();
const selectedTab = () => page.getByRole('tab', {selected: true}).element().textContent;

it('shows each category as a card, what has an order first', async () => {
  await run('settings.show');
  await expect.element(page.getByRole('checkbox', {name: 'sync-preferences'})).toBeVisible();
  const headings = page.getByRole('heading', {level: 2}).elements();
  // RENDERING has no card here, though a setting of that category is registered.
  expect(headings.map(({textContent}) => textContent)).toEqual(['Network', 'Extension', 'Sync']);
  const boxes = page.getByRole('checkbox').elements();
  // Order 2 comes first. Order 0 counts like no order at all, so 'also-last' stays behind
  // 'last-of-network', which was registered before it.
  expect(boxes.map(({ariaLabel}) => ariaLabel)).toEqual([
    'first-of-network',
    'last-of-network',
    'also-last',
    'sync-preferences',
  ]);
});

it('opens at Preferences, closes by Escape alone, and records each tab that was opened', async () => {
  const shown = vi.spyOn(userMetrics, 'settingsPanelShown');
  await run('settings.shortcuts');
  expect(selectedTab()).toBe('Shortcuts');
  await run('settings.shortcuts');
  await run('settings.show');
  expect(selectedTab()).toBe('Preferences');
  const dialog = Dialog.getInstance()!;
  await userEvent.keyboard('{Escape}');
  expect(dialog.isShowing()).toBe(false);
  await run('settings.show');
  // No tab of this name is registered, so the screen stays at Preferences.
  await SettingsScreen.showSettingsScreen({name: 'devices'});
  expect(selectedTab()).toBe('Preferences');
  // Five requests leave three records: asking for the tab that is already open adds none, and
  // neither does the unknown tab. Preferences counts twice because the screen was closed in
  // between.
  expect(shown.mock.calls.flat()).toEqual(['keybinds', 'preferences', 'preferences']);
});

it('names the snippets and recordings before defaults are restored, and keeps them if the user cancels', async () => {
  const snippets = Settings.instance().createSetting('script-snippets', []);
  const text = JSON.stringify([{name: 'greet', content: '1'}]);
  // Goes straight to the storage, past the value that the setting holds, so the dialog has to read
  // the storage to name this snippet.
  snippets.storage.set(snippets.name, text);
  await run('settings.show');
  await page.getByRole('button', {name: 'Restore defaults and reload'}).click();
  await expect.element(page.getByText(/your snippets and recordings:\s+• greet$/)).toBeVisible();
  await page.getByRole('button', {name: 'Cancel'}).click();
  await expect.element(page.getByRole('heading', {name: 'Network'})).toBeVisible();
  // Compares the stored text itself, which shows that cancelling wrote nothing.
  expect(snippets.storage.get(snippets.name)).toBe(text);
});

it('Escape belongs to the shortcut that is being typed', async () => {
  await run('settings.shortcuts');
  const row = page.getByRole('listitem').filter({hasText: 'Test'});
  await row.hover();
  await row.getByRole('button', {name: 'Edit shortcut'}).click();
  await page.getByRole('button', {name: 'Add a shortcut'}).click();
  // The text box for the new shortcut has the focus, so Escape is taken as its key and the dialog
  // stays open.
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByRole('textbox')).toHaveValue('Esc');
  // With the focus on a button, no shortcut is being typed, and the next Escape closes the dialog.
  await page.getByRole('button', {name: 'Add a shortcut'}).element().focus();
  await userEvent.keyboard('{Escape}');
  expect(Dialog.hasInstance()).toBe(false);
});

it('reveals a setting or an experiment, also when its tab is not loaded yet', async () => {
  // A revealed element is highlighted by an animation. The spy's contexts are the elements on
  // which animate was called, in order.
  const animate = vi.spyOn(Element.prototype, 'animate');
  await reveal(moduleSetting('also-last'));
  expect((animate.mock.contexts as Element[]).map(({nodeName}) => nodeName)).toEqual(['SETTING-CHECKBOX']);
  await reveal(experiments.allConfigurableExperiments().find(({name}) => name === 'thin-ice'));
  // The spy still holds the element of the first reveal, hence the look at the last one.
  expect([selectedTab(), (animate.mock.contexts as Element[]).at(-1)?.textContent]).toEqual(['Experiments', '']);
  Dialog.getInstance()?.hide();
  // This setting has no control to reveal, so the reveal must end without opening the screen.
  await reveal(moduleSetting('user-shortcuts'));
  expect(Dialog.hasInstance()).toBe(false);
});

it('experiments are found by their titles, and ask for a reload', async () => {
  const warn = vi.fn();
  reloadRequests.addEventListener('ReloadNeeded', warn);
  await ViewManager.instance().showView('experiments');
  const headings = () =>
    page
      .getByRole('heading', {level: 2})
      .elements()
      .map(({textContent}) => textContent);
  expect(headings()).toEqual(['Experiments', 'Unstable experiments']);
  // Typed without a click first: the search field must have the focus as soon as the tab opens.
  // The capitals show that case doesn't matter.
  await userEvent.keyboard('THIN');
  expect(headings()).toEqual(['Unstable experiments']);
  await page.getByRole('checkbox', {name: 'Thin Ice'}).click();
  // Changing one experiment asks for a reload exactly once.
  expect([experiments.isEnabled('thin-ice'), warn.mock.calls.length]).toEqual([true, 1]);
  // The click on the checkbox took the focus away. Neither title contains 'ner', so nothing
  // matches whether or not the earlier text is still in the field.
  await userEvent.click(page.getByLabelText('Search experiments'));
  await userEvent.keyboard('ner');
  await expect.element(page.getByText('No experiments match the filter').first()).toBeVisible();
  expect(headings()).toEqual(['Experiments']);
});

// Each row gives what the browser reports, the text to expect and whether the checkbox can be
// used. Only the last row, with both kinds of sync on, enables it.
it.each([
  [{isSyncActive: false}, 'you must enable Vavezo sync', false],
  [{isSyncActive: true, arePreferencesSynced: false}, 'you must first enable settings sync', false],
  [{isSyncActive: true, arePreferencesSynced: true, accountEmail: 'li@a.test', accountImage: ''}, 'li@a.test', true],
])('settings sync can be turned on once the browser syncs: %o', async (information, text, enabled) => {
  // Answers at once, in place of the browser, with the information of the row.
  vi.spyOn(InspectorFrontendHostInstance, 'getSyncInformation').mockImplementation(callback => callback(information));
  await run('settings.show');
  await expect.element(page.getByText(text)).toBeVisible();
  expect((page.getByRole('checkbox', {name: 'sync-preferences'}).element() as HTMLInputElement).disabled).toBe(
    !enabled,
  );
});
