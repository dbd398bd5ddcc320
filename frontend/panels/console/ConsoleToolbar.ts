/*
 * Builds the bar above the Console's messages from items that the caller supplies and others made
 * here, split into a main toolbar and one on the right. A stored setting links the gear button to
 * the settings pane: the button toggles the setting, and a listener shows or hides the pane. After
 * construction the owner passes in changes through the methods for the hidden count, the progress
 * and the issues. The class doesn't place its root element in the page; that is left to the owner.
 */
import {moduleSetting, Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {IssuesManager} from '#models/issues_manager/IssuesManager.ts';
import {getIssueCountsEnumeration, IssueCounter} from '#ui/components/issue_counter/IssueCounter.ts';
import type {ProgressIndicator} from '#ui/legacy/controls/ProgressIndicator.ts';
import {createSettingCheckbox} from '#ui/legacy/controls/SettingsUI.ts';
import {setTitle} from '#ui/legacy/controls/UIUtils.ts';
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {ToolbarItem, ToolbarText} from '#ui/legacy/toolbar/ToolbarItem.ts';
import {ToolbarSettingToggle} from '#ui/legacy/toolbar/ToolbarToggle.ts';
import {getRegisteredViewExtensions} from '#ui/legacy/views/ViewRegistration.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';

const UIStrings = {
  createLiveExpression: 'Create live expression',
  consoleSettings: 'Console settings',
  sHidden: '{n, plural, =1 {# hidden} other {# hidden}}',
  hideNetwork: 'Hide network',
  preserveLog: 'Preserve log',
  doNotClearLogOnPageReload: 'Do not clear log on page reload / navigation',
  selectedContextOnly: 'Selected context only',
  onlyShowMessagesFromTheCurrentContext:
    'Only show messages from the current context (`top`, `iframe`, `worker`, extension)',
  groupSimilarMessagesInConsole: 'Group similar messages in console',
  showCorsErrorsInConsole: 'Show `CORS` errors in console',
  logXMLHttpRequests: 'Log XMLHttpRequests',
  autocompleteFromHistory: 'Autocomplete from history',
  treatEvaluationAsUserActivation: 'Treat evaluation as user activation',
  issuesWithColon: '{n, plural, =0 {No Issues} =1 {# Issue:} other {# Issues:}}',
  issueToolbarTooltipGeneral: 'Some problems no longer generate console messages, but are surfaced in the issues tab.',
  issueToolbarClickToView: 'Click to view {issueEnumeration}',
  issueToolbarClickToGoToTheIssuesTab: 'Click to go to the issues tab',
} as const;
/**
 * The settings table below holds plain strings from this list, which are translated only when the
 * pane is built.
 */
const str_ = i18n.registerUIStrings('panels/console/ConsoleToolbar', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The items of the settings pane, in order. */
const SETTINGS: ReadonlyArray<{settingName: string; label: string; tooltip?: string}> = [
  {settingName: 'hide-network-messages', label: UIStrings.hideNetwork},
  {
    settingName: 'preserve-console-log',
    label: UIStrings.preserveLog,
    tooltip: UIStrings.doNotClearLogOnPageReload,
  },
  {
    settingName: 'selected-context-filter-enabled',
    label: UIStrings.selectedContextOnly,
    tooltip: UIStrings.onlyShowMessagesFromTheCurrentContext,
  },
  {settingName: 'console-group-similar', label: UIStrings.groupSimilarMessagesInConsole},
  {settingName: 'console-shows-cors-errors', label: UIStrings.showCorsErrorsInConsole},
  {settingName: 'monitoring-xhr-enabled', label: UIStrings.logXMLHttpRequests},
  {settingName: 'console-history-autocomplete', label: UIStrings.autocompleteFromHistory},
  {settingName: 'console-user-activation-eval', label: UIStrings.treatEvaluationAsUserActivation},
];

/** The toolbar above the messages, with the settings pane that it opens. */
export class ConsoleToolbar {
  /**
   * The root of both toolbars and the settings pane, filled in the constructor.
   */
  readonly element = document.createElement('div');
  /**
   * Readable from outside because no click handler is attached here; the owner has to do that.
   */
  readonly liveExpressionButton = new ToolbarButton(
    i18nString(UIStrings.createLiveExpression),
    'eye',
    undefined,
    'console.create-pin',
  );
  /**
   * Shows how many messages are hidden; `setHiddenCount` controls both its text and its
   * visibility.
   */
  readonly #filterStatus = new ToolbarText();
  /**
   * An empty holder that keeps a place in the main toolbar for an indicator that comes later.
   */
  readonly #progressItem = new ToolbarItem(document.createElement('div'));
  /**
   * Created even where no issues view exists. It then stays out of the toolbar, and the code that
   * sets its data needs no check for it.
   */
  readonly #issueCounter = new IssueCounter();

  /**
   * The four items are only placed, not configured, so their behavior stays with the caller.
   * `showIssues` runs when the issue counter is clicked.
   */
  constructor(
    sidebarButton: ToolbarItem,
    contextSelector: ToolbarItem,
    filterBox: ToolbarItem,
    levelMenu: ToolbarItem,
    showIssues: () => void,
  ) {
    this.element.className = 'console-toolbar-container';
    this.element.setAttribute('jslog', `${VisualLogging.toolbar()}`);
    // False by default, so the pane is closed until the user opens it. The toggle and the pane
    // both depend on this one setting, so they can't disagree.
    const showSettings = Settings.instance().createSetting('console-show-settings-toolbar', false);
    const main = new Toolbar();
    main.className = 'console-main-toolbar';
    main.appendToolbarItem(sidebarButton);
    main.appendToolbarItem(Toolbar.createActionButton('console.clear'));
    main.appendSeparator();
    main.appendToolbarItem(contextSelector);
    main.appendSeparator();
    main.appendToolbarItem(this.liveExpressionButton);
    main.appendSeparator();
    main.appendToolbarItem(filterBox);
    main.appendToolbarItem(levelMenu);
    main.appendToolbarItem(this.#progressItem);
    const right = new Toolbar();
    right.appendSeparator();
    // Some pages have no issues view that a click could open.
    if (getRegisteredViewExtensions().some(view => view.viewId() === 'issues-pane')) {
      // The separator is added along with the counter, so that leaving the counter out doesn't
      // result in two separators in a row.
      right.appendToolbarItem(new ToolbarItem(this.#issueCounter));
      right.appendSeparator();
    }
    right.appendToolbarItem(this.#filterStatus);
    right.appendToolbarItem(
      new ToolbarSettingToggle(
        showSettings,
        'gear',
        i18nString(UIStrings.consoleSettings),
        'gear-filled',
        'console-settings',
      ),
    );
    this.element.append(main, right);
    const settingsPane = createSettingsPane();
    // Reads the setting itself and takes no argument, so it serves both for the first state and
    // for later changes.
    const updatePane = (): void => {
      settingsPane.hidden = !showSettings.get();
    };
    showSettings.addChangeListener(updatePane);
    // The listener reacts only to changes, so the stored state has to be applied once here;
    // otherwise the pane would be visible even when the setting is false.
    updatePane();
    this.element.append(settingsPane);

    // Sets the parts of the data that stay the same. `updateIssues` later adds the texts to them.
    this.#issueCounter.data = {issuesManager: IssuesManager.instance(), clickHandler: showIssues};
    // Puts the status into its empty state, hidden, until the owner reports a count.
    this.setHiddenCount(0);
  }

  /**
   * A count of 3 shows "3 hidden". With 0 the text is set too, but the item is hidden, so "0
   * hidden" isn't seen.
   */
  setHiddenCount(count: number): void {
    this.#filterStatus.setText(i18nString(UIStrings.sHidden, {n: count}));
    this.#filterStatus.setVisible(count > 0);
  }

  /**
   * The indicator is put into the placeholder, so the order of the other items doesn't change.
   */
  showProgress(indicator: ProgressIndicator): void {
    indicator.show(this.#progressItem.element);
  }

  /**
   * Nothing in this class calls it, so the owner has to do so when the issues change. No issues
   * give the text "No Issues", one gives "1 Issue:" and three give "3 Issues:".
   */
  updateIssues(): void {
    const issuesManager = IssuesManager.instance();
    const count = issuesManager.numberOfIssues();
    // Without issues there is nothing to enumerate, so the hint then only mentions going to the
    // tab.
    const action = count
      ? i18nString(UIStrings.issueToolbarClickToView, {issueEnumeration: getIssueCountsEnumeration(issuesManager)})
      : i18nString(UIStrings.issueToolbarClickToGoToTheIssuesTab);
    // One text serves as both tooltip and accessible name, so both say the same.
    const accessibleName = `${i18nString(UIStrings.issueToolbarTooltipGeneral)} ${action}`;
    setTitle(this.#issueCounter, accessibleName);
    // The spread keeps the issues manager and the click handler from the constructor; without it
    // the new object would hold only the two texts, and the counter would lose its click action.
    this.#issueCounter.data = {
      ...this.#issueCounter.data,
      leadingText: i18nString(UIStrings.issuesWithColon, {n: count}),
      accessibleName,
    };
  }
}

/**
 * Makes one checkbox for each entry of `SETTINGS`, in that order, so a new setting needs only a
 * new entry there. Each is tied to the setting of that name, not to a state kept here.
 */
function createSettingsPane(): HTMLElement {
  const pane = document.createElement('div');
  pane.className = 'console-settings-pane';
  pane.setAttribute('jslog', `${VisualLogging.pane('console-settings')}`);
  for (const {settingName, label, tooltip} of SETTINGS) {
    // An entry without a tooltip passes undefined on, so the translation isn't called without a
    // string.
    pane.append(
      createSettingCheckbox(i18nString(label), moduleSetting<boolean>(settingName), tooltip && i18nString(tooltip)),
    );
  }
  return pane;
}
