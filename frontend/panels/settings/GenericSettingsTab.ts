/*
 * Builds the preference cards once, in the constructor, and offers a button that restores the
 * defaults. The registered settings are filtered by visibility, sorted and then split by category,
 * and a category without rows gets no card. The sync section is made up front and placed like any
 * other row, but its data arrives through a callback each time the tab is shown. Restoring asks
 * for confirmation if there are snippets or recordings to lose, then clears the settings and
 * reloads.
 */
import {
  getLocalizedSettingsCategory,
  getRegisteredSettings,
  type SettingCategory,
  type SettingRegistration,
} from '#core/common/settings/SettingRegistration.ts';
import {moduleSetting, type Setting, Settings} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {LinkHandlerSettingUI} from '#ui/legacy/components/utils/LinkHandlerSettingUI.ts';
import {reload} from '#ui/legacy/components/utils/Reload.ts';
import {createControlForSetting} from '#ui/legacy/controls/createControlForSetting.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import {ConfirmDialog} from '#ui/legacy/overlays/ConfirmDialog.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {SyncSection} from './components/SyncSection.ts';
import {SettingsCardTab} from './SettingsCardTab.ts';

const UIStrings = {
  restoreDefaultsAndReload: 'Restore defaults and reload',
  /** @example {greet, Login} names */
  deletesYourWork: 'This also deletes your snippets and recordings: {names}',
} as const;
const str_ = i18n.registerUIStrings('panels/settings/GenericSettingsTab', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The categories that have a card, in its order. What belongs to others is set elsewhere. */
const CATEGORIES: readonly SettingCategory[] = [
  'APPEARANCE',
  'SOURCES',
  'ELEMENTS',
  'NETWORK',
  'PERFORMANCE',
  'MEMORY',
  'CONSOLE',
  'EXTENSIONS',
  'PERSISTENCE',
  'DEBUGGER',
  'GLOBAL',
  'SYNC',
];

/** The preferences: a control for every registered setting that has a title and one of the categories. */
export class GenericSettingsTab extends SettingsCardTab<Setting<unknown>> {
  readonly #syncSection = new SyncSection();

  constructor() {
    super('preferences-tab-content');
    this.element.setAttribute('jslog', `${VisualLogging.pane('preferences')}`);
    this.containerElement.classList.add('settings-multicolumn-card-container');

    // Sorted once for all categories: the filter in the loop keeps the order, so the rows within
    // each card are sorted too.
    const registrations = sortedByOrder(getRegisteredSettings().filter(GenericSettingsTab.isSettingVisible));
    for (const category of CATEGORIES) {
      const rows = this.#createRows(
        category,
        registrations.filter(registration => registration.category === category),
      );
      if (rows.length) {
        this.addCard(getLocalizedSettingsCategory(category), rows);
      }
    }
    this.containerElement.append(
      createTextButton(i18nString(UIStrings.restoreDefaultsAndReload), () => void restoreDefaults(), {
        jslogContext: 'settings.restore-defaults-and-reload',
      }),
    );
  }

  /**
   * The title is a function; a setting without one, or whose title comes out empty, is hidden.
   * CATEGORIES isn't consulted here, so a setting can count as visible and still get no row.
   */
  static isSettingVisible({title, category}: SettingRegistration): boolean {
    return Boolean(title?.() && category);
  }

  override wasShown(): void {
    Context.instance().setFlavor(GenericSettingsTab, this);
    InspectorFrontendHostInstance.getSyncInformation(syncInfo => {
      this.#syncSection.data = {syncInfo, syncSetting: moduleSetting('sync-preferences')};
    });
  }

  override willHide(): void {
    Context.instance().setFlavor(GenericSettingsTab, null);
  }

  #createRows(category: SettingCategory, registrations: readonly SettingRegistration[]): HTMLElement[] {
    if (category === 'SYNC') {
      // The settings of this category only decide whether the section appears. They get no
      // controls of their own and no entry in `controls`.
      return registrations.length ? [this.#syncSection] : [];
    }
    const rows = registrations.flatMap(({settingName}) => {
      const setting = moduleSetting(settingName);
      const control = createControlForSetting(setting);
      // A setting for which no control can be made is left out of both the card and `controls`.
      if (!control) {
        return [];
      }
      this.controls.set(setting, control);
      return [control];
    });
    // The link handler's element is added whatever the registrations are, so the EXTENSIONS card
    // appears even without any visible setting.
    return category === 'EXTENSIONS' ? [...rows, LinkHandlerSettingUI.instance().settingElement()] : rows;
  }
}

/** Settings with an order come first; 0 counts as none. */
function sortedByOrder(registrations: SettingRegistration[]): SettingRegistration[] {
  const rank = ({order}: SettingRegistration): number => order || Number.POSITIVE_INFINITY;
  // Two settings without an order both rank as infinity, and infinity minus infinity is NaN, hence
  // the test for equality first. Orders 2, none, 1, 0 come out as 1, 2, none, 0: the last two are
  // equal and keep their places, as the sort is stable.
  return registrations.toSorted((a, b) => (rank(a) === rank(b) ? 0 : rank(a) - rank(b)));
}

async function restoreDefaults(): Promise<void> {
  const names = namesOfUsersWork();
  if (names.length) {
    // Each name gets a bulleted line of its own below the sentence.
    const message = i18nString(UIStrings.deletesYourWork, {names: names.map(name => `\n• ${name}`).join('')});
    const isConfirmed = await ConfirmDialog.show(message, undefined, undefined, {
      okButtonLabel: i18nString(UIStrings.restoreDefaultsAndReload),
      jslogContext: 'restore-defaults-confirmation',
    });
    if (!isConfirmed) {
      // The question has taken the place of the settings.
      await ViewManager.instance().showView('preferences');
      return;
    }
  }
  // Reached when there are no snippets or recordings, or once the user has agreed to lose them.
  Settings.instance().clearAll();
  reload();
}

/** The snippets and recordings, which are stored like settings. */
function namesOfUsersWork(): string[] {
  const settings = Settings.instance();
  const snippets = settings.createListSetting<{name: string}>('script-snippets', {name: 'string', content: 'string'});
  const recordings = settings.createListSetting<{flow: {title: string}}>('recorder-recordings-ng', {
    storageName: 'string',
    flow: 'object',
  });
  // A snippet has its name at the top level, while a recording keeps its title inside the flow.
  return [...snippets.reread().map(({name}) => name), ...recordings.reread().map(({flow}) => flow.title)];
}
