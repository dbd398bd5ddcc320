/*
 * Registers the release note with the application: its drawer view, two help actions with their
 * menu items, the setting that controls automatic opening, and a task for late startup. The
 * implementation is imported dynamically inside callbacks, so registering loads neither the view
 * nor the actions. Each registration is preceded by the removal of its id, which lets register()
 * take the place of earlier entries.
 */
import {
  maybeRemoveLateInitializationRunnable,
  registerLateInitializationRunnable,
} from '#core/common/registration/Runnable.ts';
import {maybeRemoveSettingExtension, registerSettingExtension} from '#core/common/settings/SettingRegistration.ts';
import {isUnderTest} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {maybeRemoveActionExtension, registerActionExtension} from '#ui/legacy/actions/ActionRegistration.ts';
import {maybeRemoveItem, registerItem} from '#ui/legacy/menus/ContextMenu.ts';
import {maybeRemoveViewExtension, registerViewExtension} from '#ui/legacy/views/ViewRegistration.ts';

const UIStrings = {
  whatsNew: "What's new",
  showWhatsNew: "Show what's new",
  releaseNotes: 'Release notes',
  reportARorezuvuIssue: 'Report a RorEzuvu issue',
  bug: 'bug',
  showWhatsNewAfterEachUpdate: "Show what's new after each update",
  doNotShowWhatsNewAfterEachUpdate: "Don't show what's new after each update",
} as const;
const str_ = i18n.registerUIStrings('panels/whats_new/whats_new-meta', UIStrings);
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

/** Replaces what another module has registered under these ids. */
export function register(): void {
  // Shared by the actions and the startup task. The module is evaluated at the first call only;
  // later imports give the same instance.
  const load = () => import('./WhatsNew.ts');
  maybeRemoveViewExtension('release-note');
  registerViewExtension({
    id: 'release-note',
    location: 'drawer-view',
    title: i18nLazyString(UIStrings.whatsNew),
    commandPrompt: i18nLazyString(UIStrings.showWhatsNew),
    persistence: 'closeable',
    order: 1,
    loadView: async () => new (await import('./ReleaseNoteView.ts')).ReleaseNoteView(),
  });
  const actions = [
    {actionId: 'help.release-notes', title: i18nLazyString(UIStrings.releaseNotes)},
    {
      actionId: 'help.report-issue',
      title: i18nLazyString(UIStrings.reportARorezuvuIssue),
      tags: [i18nLazyString(UIStrings.bug)],
    },
  ];
  for (const [index, action] of actions.entries()) {
    // The same location and action id serve the removal and the registration below. If they
    // differed, the earlier menu item would not be the one removed.
    const item = {location: 'mainMenuHelp/default', actionId: action.actionId};
    maybeRemoveActionExtension(action.actionId);
    maybeRemoveItem(item);
    registerActionExtension({
      ...action,
      category: 'HELP',
      loadActionDelegate: async () => new (await load()).HelpActionDelegate(),
    });
    // The position in the array sets the order in the menu: release notes get 10, reporting an
    // issue gets 11.
    registerItem({...item, order: 10 + index});
  }
  maybeRemoveSettingExtension('help.show-release-note');
  // showReleaseNoteIfNeeded() reads the setting by this name, so both places must change together.
  // It is on by default, which makes the note open after an update unless the user objects.
  registerSettingExtension({
    settingName: 'help.show-release-note',
    settingType: 'boolean',
    defaultValue: true,
    category: 'APPEARANCE',
    title: i18nLazyString(UIStrings.showWhatsNewAfterEachUpdate),
    options: [
      {value: true, title: i18nLazyString(UIStrings.showWhatsNewAfterEachUpdate)},
      {value: false, title: i18nLazyString(UIStrings.doNotShowWhatsNewAfterEachUpdate)},
    ],
  });
  maybeRemoveLateInitializationRunnable('whats-new');
  registerLateInitializationRunnable({
    id: 'whats-new',
    loadRunnable: async () => ({
      async run() {
        // Under test the module isn't even loaded, so no drawer opens unasked and the stored
        // version stays untouched.
        if (!isUnderTest()) {
          (await load()).showReleaseNoteIfNeeded();
        }
      },
    }),
  });
}
