/*
 * Builds a row of two toolbars from views and an action that the caller hands in. Some items run
 * an action or call the log view on a click, some are bound to a stored setting, and the search
 * toggle and the export items follow another object through a listener. Those listeners are added
 * while the row is built, to the split widget and to a setting that outlive a single call, so a
 * second call to createToolbars adds a second set. The throttling choices arrive later than the
 * rest, because their module is loaded on demand.
 */
import {moduleSetting, Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {experiments} from '#core/root/Runtime.ts';
import type {Action} from '#ui/legacy/actions/ActionRegistration.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {createFileSelectorElement} from '#ui/legacy/controls/UIUtils.ts';
import type {SplitWidget} from '#ui/legacy/layout/SplitWidget.ts';
import type {FilterBar} from '#ui/legacy/toolbar/FilterBar.ts';
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {ToolbarSettingCheckbox} from '#ui/legacy/toolbar/ToolbarCheckbox.ts';
import {ToolbarComboBox} from '#ui/legacy/toolbar/ToolbarComboBox.ts';
import {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import {ToolbarMenuButton} from '#ui/legacy/toolbar/ToolbarMenuButton.ts';
import {ToolbarSettingToggle, ToolbarToggle} from '#ui/legacy/toolbar/ToolbarToggle.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {NetworkLogView} from './log/NetworkLogView.ts';

const UIStrings = {
  search: 'Search',
  preserveLog: 'Preserve log',
  doNotClearLogOnPageReload: 'Do not clear log on page reload / navigation',
  disableCache: 'Disable cache',
  disableCacheWhileRorEzuvuIsOpen: 'Disable cache while RorEzuvu is open',
  throttling: 'Throttling',
  importHarFile: 'Import `HAR` file...',
  exportHarSanitized: 'Export `HAR` (sanitized)...',
  exportHarWithSensitiveData: 'Export `HAR` (with sensitive data)...',
  exportHar: 'Export `HAR` (either sanitized or with sensitive data)',
  networkSettings: 'Network settings',
  moreNetworkConditions: 'More network conditions…',
} as const;
const str_ = i18n.registerUIStrings('panels/network/NetworkPanelToolbars', UIStrings);
/**
 * Binds the registered strings, so that calls pass just an entry of UIStrings.
 */
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

interface Parts {
  logView: NetworkLogView;
  filterBar: FilterBar;
  /** Shows how far an export is. */
  progressContainer: HTMLElement;
  /**
   * Handed in as an object, whereas the clear button is made from the id 'network.clear'.
   */
  toggleRecordAction: Action;
  sidebarSplit: SplitWidget;
}

/** The toolbar above the filters: commands for the log on the left, settings of the panel on the right. */
export function createToolbars(parts: Parts): HTMLElement {
  const row = document.createElement('div');
  row.className = 'network-toolbar-container';
  // The row carries the toolbar role and both toolbars inside are set to 'presentation', so that
  // assistive technology meets one toolbar and not several nested ones.
  row.role = 'toolbar';
  row.setAttribute('jslog', `${VisualLogging.toolbar('network-main')}`);
  row.append(createMainToolbar(parts), createRightToolbar(parts.progressContainer));
  return row;
}

/**
 * The order of the append calls groups the items: record and clear, filter and search, log
 * keeping, cache and throttling, then HAR.
 */
function createMainToolbar({logView, filterBar, toggleRecordAction, sidebarSplit}: Parts): Toolbar {
  const toolbar = new Toolbar();
  toolbar.wrappable = true;
  toolbar.role = 'presentation';
  toolbar.appendToolbarItem(Toolbar.createActionButton(toggleRecordAction));
  toolbar.appendToolbarItem(Toolbar.createActionButton('network.clear'));
  toolbar.appendSeparator();
  toolbar.appendToolbarItem(filterBar.filterButton());
  toolbar.appendToolbarItem(createSearchToggle(sidebarSplit));
  toolbar.appendSeparator();
  toolbar.appendToolbarItem(
    new ToolbarSettingCheckbox(
      moduleSetting<boolean>('network-log.preserve-log'),
      i18nString(UIStrings.doNotClearLogOnPageReload),
      i18nString(UIStrings.preserveLog),
    ),
  );
  // Read once, while the toolbar is built. The separator is inside the block with its three items,
  // so leaving the group out does not put two separators side by side.
  if (!experiments.isEnabled('react-native-specific-ui')) {
    toolbar.appendSeparator();
    toolbar.appendToolbarItem(
      new ToolbarSettingCheckbox(
        moduleSetting<boolean>('cache-disabled'),
        i18nString(UIStrings.disableCacheWhileRorEzuvuIsOpen),
        i18nString(UIStrings.disableCache),
      ),
    );
    toolbar.appendToolbarItem(createThrottlingSelect());
    const more = new ToolbarButton(
      i18nString(UIStrings.moreNetworkConditions),
      'network-settings',
      undefined,
      'network-conditions',
    );
    more.addEventListener('Click', () => void ViewManager.instance().showView('network.config'));
    toolbar.appendToolbarItem(more);
  }
  toolbar.appendSeparator();
  // The toolbar is passed along because createHarItems adds a file input to it, which is not a
  // toolbar item; the items it returns are appended here.
  for (const item of createHarItems(logView, toolbar)) {
    toolbar.appendToolbarItem(item);
  }
  return toolbar;
}

/** A toggle that follows the search sidebar. */
function createSearchToggle(sidebarSplit: SplitWidget): ToolbarToggle {
  const toggle = new ToolbarToggle(i18nString(UIStrings.search), 'search', undefined, 'search', false);
  // This handler just starts the action. The pressed state is set by the listener below, so it
  // also stays right when the sidebar is opened or closed in another way.
  toggle.addEventListener('Click', () => void ActionRegistry.instance().getAction('network.search').execute());
  // The state before the next event. The listener compares it with the new one to recognise the
  // moment of closing.
  let wasShowing = sidebarSplit.sidebarIsShowing();
  toggle.setToggled(wasShowing);
  sidebarSplit.addEventListener('ShowModeChanged', () => {
    const isShowing = sidebarSplit.sidebarIsShowing();
    toggle.setToggled(isShowing);
    // Closing the sidebar moves the focus to the toggle, so that it is not lost with the hidden
    // content. A change from true to false does this; false to false does not, so an event without
    // a real closing takes no focus from elsewhere.
    if (wasShowing && !isShowing) {
      toggle.focus();
    }
    wasShowing = isShowing;
  });
  return toggle;
}

/**
 * Returns the select before the throttling manager is loaded. The manager fills this same element
 * afterwards, so the caller can place it in the toolbar right away.
 */
function createThrottlingSelect(): ToolbarComboBox {
  const select = new ToolbarComboBox(null, i18nString(UIStrings.throttling));
  select.setMaxWidth(160);
  void import('#panels/mobile_throttling/ThrottlingManager.ts').then(({throttlingManager}) =>
    throttlingManager().createNetworkThrottlingSelector(select.element),
  );
  return select;
}

/**
 * Returns both export items, although one of them is hidden at a time, so that a change of the
 * setting needs no rebuilding.
 */
function createHarItems(logView: NetworkLogView, toolbar: Toolbar): ToolbarItem[] {
  const fileSelector = createFileSelectorElement(file => void logView.onLoadFromFile(file));
  toolbar.append(fileSelector);
  const importButton = new ToolbarButton(i18nString(UIStrings.importHarFile), 'import', undefined, 'import-har');
  // A file chooser opens through a file input, so the button passes its click on to that input.
  // The chosen file then goes to the log view.
  importButton.addEventListener('Click', () => fileSelector.click());

  // Shared by the plain button and the first menu entry, so both export in the same way.
  const exportSanitized = () => void logView.exportAll({sanitize: true});
  const exportButton = new ToolbarButton(i18nString(UIStrings.exportHarSanitized), 'download', undefined, 'export-har');
  exportButton.addEventListener('Click', exportSanitized);
  const exportMenuButton = new ToolbarMenuButton(
    menu => {
      menu
        .defaultSection()
        .appendItem(i18nString(UIStrings.exportHarSanitized), exportSanitized, {jslogContext: 'export-har'});
      menu
        .defaultSection()
        .appendItem(i18nString(UIStrings.exportHarWithSensitiveData), () => void logView.exportAll({sanitize: false}), {
          jslogContext: 'export-har-with-sensitive-data',
        });
    },
    false,
    false,
    'export-har-menu',
    'download',
  );
  exportMenuButton.setTitle(i18nString(UIStrings.exportHar));

  const offersSensitiveData = moduleSetting<boolean>('network.show-options-to-generate-har-with-sensitive-data');
  // Shows exactly one of the two export items. With the setting at false, the plain button exports
  // sanitized data at once; at true, the menu takes its place and offers both kinds.
  const update = () => {
    exportButton.setVisible(!offersSensitiveData.get());
    exportMenuButton.setVisible(offersSensitiveData.get());
  };
  offersSensitiveData.addChangeListener(update);
  // The listener runs on changes, so the stored value has to be applied once by hand; otherwise it
  // would have no effect until the next change.
  update();
  return [importButton, exportButton, exportMenuButton];
}

function createRightToolbar(progressContainer: HTMLElement): Toolbar {
  const toolbar = new Toolbar();
  toolbar.role = 'presentation';
  toolbar.appendToolbarItem(new ToolbarItem(progressContainer));
  toolbar.appendSeparator();
  // The toggle is tied to the setting, which starts at false. Nothing here opens the settings
  // themselves; that is left to whoever reads this setting.
  toolbar.appendToolbarItem(
    new ToolbarSettingToggle(
      Settings.instance().createSetting('network-show-settings-toolbar', false),
      'gear',
      i18nString(UIStrings.networkSettings),
      'gear-filled',
      'network-settings',
    ),
  );
  return toolbar;
}
