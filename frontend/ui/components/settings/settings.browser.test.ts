/*
 * Checks the check box together with real settings, experiments and the deprecation warning nested
 * in it. Before each test the registries are emptied and filled with three settings that all
 * default to true: a plain one with documentation, one that is disabled for two reasons, and a
 * deprecated one that names an experiment. The elements draw synchronously when they get their
 * data, so the tests read the shadow roots without waiting.
 */
import {beforeEach, describe, expect, it, vi} from 'vitest';
import {registerRevealer} from '#core/common/registration/Revealer.ts';
import {registerSettingExtension, resetSettingExtensionsForTest} from '#core/common/settings/SettingRegistration.ts';
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import {SettingsStorage} from '#core/common/settings/SettingsStorage.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {Experiment} from '#core/root/ExperimentsSupport.ts';
import {experiments} from '#core/root/Runtime.ts';
import {SettingCheckbox} from './SettingCheckbox.ts';

let settings: Settings;

beforeEach(() => {
  document.body.replaceChildren();
  // Registrations are shared by all tests of the module, so they are cleared before the same names
  // are registered again.
  resetSettingExtensionsForTest();
  experiments.clearForTest();
  experiments.register('old-way', 'Old way');
  experiments.enableExperimentsByDefault(['old-way']);
  const common = {settingType: 'boolean', defaultValue: true, storageType: 'Session'} as const;
  registerSettingExtension({
    ...common,
    settingName: 'show-rulers',
    title: () => 'Show rulers',
    learnMore: {url: 'https://docs.test/rulers', tooltip: () => 'About rulers'},
  });
  registerSettingExtension({
    ...common,
    settingName: 'forbidden',
    title: () => 'Forbidden',
    disabledCondition: () => ({disabled: true, reasons: ['too young', 'too late']}),
  });
  registerSettingExtension({
    ...common,
    settingName: 'leaving',
    title: () => 'Leaving',
    learnMore: {url: 'https://docs.test/leaving'},
    deprecationNotice: {disabled: true, warning: () => 'It goes', experiment: 'old-way'},
  });
  // One test leaves "show-rulers" at false while a later one expects true, so each test gets its
  // own instance with empty storages.
  settings = Settings.instance({
    forceNew: true,
    syncedStorage: new SettingsStorage({}),
    globalStorage: new SettingsStorage({}),
    localStorage: new SettingsStorage({}),
  });
});

/**
 * Passing an element from an earlier call gives it a second setting; appending it again merely
 * moves it.
 */
function show(name: string, element = new SettingCheckbox()): {element: SettingCheckbox; setting: Setting<boolean>} {
  const setting = settings.moduleSetting<boolean>(name);
  element.data = {setting};
  document.body.append(element);
  return {element, setting};
}

const boxOf = ({shadowRoot}: SettingCheckbox): HTMLInputElement => shadowRoot!.querySelector('input')!;

describe('a setting check box', () => {
  it('follows its setting, and its setting follows it', () => {
    const {element, setting} = show('show-rulers');
    const changed = vi.fn();
    element.addEventListener('change', changed);
    expect(boxOf(element).checked).toBe(true);
    boxOf(element).click();
    expect([setting.get(), changed.mock.calls.length]).toEqual([false, 1]);
    // A change from code updates the box but sends no "change" event, so the count stays at 1.
    setting.set(true);
    expect([boxOf(element).checked, changed.mock.calls.length]).toEqual([true, 1]);
  });

  it('listens to the last setting it was given only', () => {
    const {element, setting} = show('show-rulers');
    show('forbidden', element);
    setting.set(false);
    expect(boxOf(element).getAttribute('aria-label')).toBe('Forbidden');
    // This is what shows that the listener is gone, for a drawing uses the title of the current
    // setting whoever caused it.
    expect(setting.eventSupport.hasEventListeners('show-rulers')).toBe(false);
  });

  it('says why it can not be checked', () => {
    const {element} = show('forbidden');
    // The setting's value is true, but the reasons make the box appear unchecked.
    expect([boxOf(element).checked, boxOf(element).disabled]).toEqual([false, true]);
    expect(element.shadowRoot!.querySelector<HTMLElement>('.disabled-reason')!.title).toBe('too young\ntoo late');
  });

  it('opens its documentation and does not toggle by that', () => {
    // Replaced so that the test opens no tab.
    const open = vi.spyOn(InspectorFrontendHostInstance, 'openInNewTab').mockImplementation(() => {});
    const {element, setting} = show('show-rulers');
    element.shadowRoot!.querySelector<HTMLElement>('.learn-more')!.click();
    expect(open).toHaveBeenCalledExactlyOnceWith('https://docs.test/rulers');
    // The click on the help button must leave the setting at its default.
    expect(setting.get()).toBe(true);
  });

  it('warns of its end instead of explaining it, and leads to the experiment that helps', async () => {
    const revealed = vi.fn(async () => {});
    // Registered for the type of the object the warning reveals, so that the click ends in this
    // mock.
    registerRevealer({contextTypes: () => [Experiment], loadRevealer: async () => ({reveal: revealed})});
    const {element} = show('leaving');
    // This setting has a documentation URL as well, but the deprecation takes its place.
    expect(element.shadowRoot!.querySelector('.learn-more')).toBeNull();
    const warning = element.shadowRoot!.querySelector('rorezuvu-setting-deprecation-warning')!;
    const icon = warning.shadowRoot!.querySelector('rorezuvu-icon')!;
    expect(icon.title).toBe('It goes');
    icon.click();
    // The revealer is loaded asynchronously, and the icon's click handler does not wait for it.
    await vi.waitFor(() => expect(revealed).toHaveBeenCalledOnce());
    // The warning passes the experiment alone; the second argument is added on the way to the
    // revealer.
    expect(revealed.mock.calls[0]).toMatchObject([{name: 'old-way'}, false]);
  });
});
