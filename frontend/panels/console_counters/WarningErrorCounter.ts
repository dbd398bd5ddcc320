/*
 * Shows how many console errors, warnings and issues there are, in one toolbar item that is hidden
 * while there are none. Events of the console models and the issues manager lead to a throttled
 * update. It reads the totals afresh instead of counting events, and touches the buttons only if
 * the totals differ from those shown last. A click on one of the two buttons opens the console or
 * the issues view.
 */
import {Throttler} from '#core/common/async/Throttler.ts';
import {Console} from '#core/common/events/Console.ts';
import {userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {ConsoleModel} from '#core/sdk/runtime/ConsoleModel.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {IssuesManager} from '#models/issues_manager/IssuesManager.ts';
import {IconButton} from '#ui/components/icon_button/IconButton.ts';
import {getIssueCountsEnumeration, IssueCounter} from '#ui/components/issue_counter/IssueCounter.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import type {ToolbarItemProvider} from '#ui/legacy/toolbar/Toolbar.ts';
import {ToolbarItemWithCompactLayout} from '#ui/legacy/toolbar/ToolbarItem.ts';
import {InspectorView} from '#ui/legacy/views/InspectorView.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './errorWarningCounter.css?inline';

const UIStrings = {
  sErrors: '{n, plural, =1 {# error} other {# errors}}',
  sWarnings: '{n, plural, =1 {# warning} other {# warnings}}',
  /** @example {2 errors, 1 warning} PH1 */
  openConsoleToViewS: 'Open Console to view {PH1}',
  openIssuesToView: '{n, plural, =1 {Open Issues to view # issue:} other {Open Issues to view # issues:}}',
} as const;
const str_ = i18n.registerUIStrings('panels/console_counters/WarningErrorCounter', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Reported as the place from which the issues were opened. */
const OPENED_FROM_COUNTER = 2;

let instance: WarningErrorCounter | undefined;

/** The toolbar item with the numbers of errors, warnings and issues of all apps. */
export class WarningErrorCounter implements ToolbarItemProvider {
  readonly toolbarItem: ToolbarItemWithCompactLayout;
  readonly consoleCounter = new IconButton();
  readonly issueCounter = new IssueCounter();
  readonly throttler = new Throttler(100);
  /** All numbers that are shown, as text. */
  #shownCounts = '';

  constructor() {
    const element = document.createElement('div');
    element.className = 'status-buttons';
    this.toolbarItem = new ToolbarItemWithCompactLayout(element);
    this.toolbarItem.setVisible(false);
    this.toolbarItem.addEventListener('CompactLayoutUpdated', ({data}) => this.setCompactLayout(data));

    this.consoleCounter.setAttribute('jslog', `${VisualLogging.counter('console').track({click: true})}`);
    // Later changes spread this object into a new one, so the click handler has to be set just
    // once.
    this.consoleCounter.data = {groups: [], clickHandler: () => Console.instance().show()};
    this.issueCounter.setAttribute('jslog', `${VisualLogging.counter('issue').track({click: true})}`);
    this.issueCounter.classList.add('main-toolbar');
    this.issueCounter.data = {
      issuesManager: IssuesManager.instance(),
      displayMode: 'OnlyMostImportant',
      clickHandler: () => {
        userMetrics.issuesPanelOpenedFrom(OPENED_FROM_COUNTER);
        void ViewManager.instance().showView('issues-pane');
      },
    };
    createShadowRootWithCoreStyles(element, {cssFile: styles}).append(this.consoleCounter, this.issueCounter);
    // The element's size changes when a number gets longer or a button is hidden, and the
    // inspector view is told so each time.
    new ResizeObserver(() => InspectorView.instance().toolbarItemResized()).observe(element);

    const targetManager = TargetManager.instance();
    targetManager.addModelListener(ConsoleModel, 'ConsoleCleared', this.update, this);
    targetManager.addModelListener(ConsoleModel, 'MessageAdded', this.update, this);
    targetManager.addModelListener(ConsoleModel, 'MessageUpdated', this.update, this);
    IssuesManager.instance().addEventListener('IssuesCountUpdated', this.update, this);
    // Messages and issues may have arrived before the listeners were added, so the first numbers
    // don't wait for an event.
    this.update();
  }

  static instance({forceNew = false} = {}): WarningErrorCounter {
    // Later calls return the same counter. With forceNew a new one takes its place and adds
    // listeners of its own.
    if (!instance || forceNew) {
      instance = new WarningErrorCounter();
    }
    return instance;
  }

  item(): ToolbarItemWithCompactLayout {
    return this.toolbarItem;
  }

  setCompactLayout(compact: boolean): void {
    // The other fields are carried over, so the numbers and click handlers survive a change of
    // layout.
    this.consoleCounter.data = {...this.consoleCounter.data, compact};
    this.issueCounter.data = {...this.issueCounter.data, compact};
  }

  update(): void {
    // Throttled, because thousands of messages may arrive at once.
    if (!this.throttler.process) {
      // No numbers are passed along. They are read when the callback runs, so messages that arrive
      // during the wait are included.
      void this.throttler.schedule(() => this.updateThrottled());
    }
  }

  updateThrottled(): void {
    const errors = ConsoleModel.allErrors();
    const warnings = ConsoleModel.allWarnings();
    const issues = IssuesManager.instance().numberOfIssues();
    const enumeration = getIssueCountsEnumeration(IssuesManager.instance());
    // With 2 errors and 1 warning the text begins with '2,1,' and ends with the enumeration of
    // issues. A change in any of the three parts leads to a redraw.
    const counts = [errors, warnings, enumeration].join();
    // Most messages change no number.
    if (counts === this.#shownCounts) {
      return;
    }
    this.#shownCounts = counts;
    this.#updateConsoleCounter(errors, warnings);
    this.#updateIssueCounter(issues, enumeration);
    // The item stays as long as one of the three numbers is above zero, even if one of its buttons
    // is hidden.
    this.toolbarItem.setVisible(errors + warnings + issues > 0);
  }

  #updateConsoleCounter(errors: number, warnings: number): void {
    const look = {iconWidth: '14px', iconHeight: '14px'};
    // A number of zero leaves a 0 in this list, which the filter below drops. So 2 errors and no
    // warnings read '2 errors', without a comma.
    const summary = [
      errors && i18nString(UIStrings.sErrors, {n: errors}),
      warnings && i18nString(UIStrings.sWarnings, {n: warnings}),
    ];
    const accessibleName = i18nString(UIStrings.openConsoleToViewS, {PH1: summary.filter(Boolean).join(', ')});
    this.consoleCounter.data = {
      ...this.consoleCounter.data,
      groups: [
        {...look, iconName: 'cross-circle-filled', iconColor: 'var(--icon-error)', text: countText(errors)},
        {...look, iconName: 'warning-filled', iconColor: 'var(--icon-warning)', text: countText(warnings)},
      ],
      accessibleName,
    };
    Tooltip.install(this.consoleCounter, accessibleName);
    // With issues but no errors or warnings, only this button disappears and the one for issues
    // remains.
    this.consoleCounter.classList.toggle('hidden', !(errors || warnings));
  }

  #updateIssueCounter(issues: number, enumeration: string): void {
    // The total chooses between singular and plural and fills in the number. The enumeration
    // follows after the colon.
    const accessibleName = `${i18nString(UIStrings.openIssuesToView, {n: issues})} ${enumeration}`;
    this.issueCounter.data = {...this.issueCounter.data, accessibleName};
    Tooltip.install(this.issueCounter, accessibleName);
    this.issueCounter.classList.toggle('hidden', !issues);
  }
}

function countText(count: number): string | undefined {
  // A group without text is not shown, so one error and no warnings appear as a single '1' and not
  // as '1' and '0'.
  return count ? String(count) : undefined;
}
