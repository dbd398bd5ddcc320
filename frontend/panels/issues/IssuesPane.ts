/*
 * Builds the issues panel: a tree with a row for each issue code, grouped by kind or category if
 * so set, and a message in its place while there is nothing to list. Changes arrive from the
 * aggregator as keys, which are queued and worked off one by one in a promise chain. A full update
 * first drops the rows that no longer apply and then queues every code that is left. Counts are
 * refreshed apart from the queue, straight from the manager.
 */
import '#ui/legacy/toolbar/Toolbar.ts';
import type {Revealer} from '#core/common/registration/Revealer.ts';
import {documentationAddress} from '#core/common/resources/website.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {RorEzuvuLocale} from '#core/i18n/RorEzuvuLocale.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {CheckFormsIssuesTrigger} from '#models/issues_manager/CheckFormsIssuesTrigger.ts';
import {
  getShowThirdPartyIssuesSetting,
  type Issue,
  type IssueCategory,
  IssueKind,
} from '#models/issues_manager/Issue.ts';
import {IssuesManager} from '#models/issues_manager/IssuesManager.ts';
import {createIssueDescriptionFromMarkdown} from '#models/issues_manager/MarkdownIssueDescription.ts';
import {getIssueCountsEnumeration, IssueCounter} from '#ui/components/issue_counter/IssueCounter.ts';
import {ToolbarSettingCheckbox} from '#ui/legacy/toolbar/ToolbarCheckbox.ts';
import {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import type {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import {TreeOutlineInShadow} from '#ui/legacy/tree/TreeOutline.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {AggregatedIssue} from './AggregatedIssue.ts';
import {HiddenIssuesRow, IssueCategoryView, IssueKindView} from './groupRows.ts';
import {IssueAggregator} from './IssueAggregator.ts';
import {IssueView} from './IssueView.ts';
import paneStyles from './issuesPane.css?inline';
import treeStyles from './issuesTree.css?inline';
import {numberItems} from './RowHeader.ts';

const UIStrings = {
  groupDisplayedIssuesUnder: 'Group the issues under their categories',
  groupByCategory: 'Group by category',
  groupDisplayedIssuesUnderKind: 'Group the issues as page errors, breaking changes and improvements',
  groupByKind: 'Group by kind',
  includeCookieIssuesCausedBy: 'Also show issues with the cookies of other sites',
  includeThirdpartyCookieIssues: 'Include third-party cookie issues',
  onlyThirdpartyCookieIssues: 'Only third-party cookie issues so far',
  noIssues: 'No issues so far',
  issuesPanelDescription: 'Problems that the browser finds in the page are explained here.',
} as const;
const str_ = i18n.registerUIStrings('panels/issues/IssuesPane', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Rows of one parent have the same class, except for the row of the hidden issues, which comes last. */
function compareRows(a: TreeElement, b: TreeElement): number {
  // Titles are sorted by the rules of the interface language, as that is how the user reads them.
  if (a instanceof IssueView && b instanceof IssueView) {
    return a.getIssueTitle().localeCompare(b.getIssueTitle(), RorEzuvuLocale.instance().locale);
  }
  if (a instanceof IssueKindView && b instanceof IssueKindView) {
    // Rows follow the order in which IssueKind lists its values.
    const kinds = Object.values(IssueKind);
    return kinds.indexOf(a.getKind()) - kinds.indexOf(b.getKind());
  }
  if (a instanceof IssueCategoryView && b instanceof IssueCategoryView) {
    return a.getCategoryName().localeCompare(b.getCategoryName(), RorEzuvuLocale.instance().locale);
  }
  // A boolean becomes 0 or 1. An ordinary row against the hidden row gives 0 - 1 = -1 and goes
  // first, and the reverse gives 1.
  return Number(a instanceof HiddenIssuesRow) - Number(b instanceof HiddenIssuesRow);
}

/** The issues of the page, a row for each code. */
export class IssuesPane extends VBox {
  readonly #manager = IssuesManager.instance();
  /**
   * Initializers run from top to bottom, so #manager has to stay above this field.
   */
  readonly #aggregator = new IssueAggregator(this.#manager);
  readonly #groupByKind = Settings.instance().createSetting('group-issues-by-kind', false);
  readonly #groupByCategory = Settings.instance().createSetting('group-issues-by-category', false);
  readonly #tree = new TreeOutlineInShadow();
  readonly #hiddenRow = new HiddenIssuesRow();
  readonly #categoryRows = new Map<IssueCategory, IssueCategoryView>();
  /**
   * An entry must leave this map together with its row in the tree, or issues would be put under a
   * row that nobody sees.
   */
  readonly #kindRows = new Map<IssueKind, IssueKindView>();
  /**
   * Keyed by aggregation key, for visible and hidden issues alike.
   */
  readonly #issueRows = new Map<string, IssueView>();
  readonly #empty = new EmptyWidget('', i18nString(UIStrings.issuesPanelDescription));
  readonly #thirdPartyCheckbox = new ToolbarSettingCheckbox(
    getShowThirdPartyIssuesSetting(),
    i18nString(UIStrings.includeCookieIssuesCausedBy),
    i18nString(UIStrings.includeThirdpartyCookieIssues),
  );
  /** Rows are updated one after another, since a new one waits for its description. Never fails. */
  #updates = Promise.resolve();
  /**
   * Keys that wait in #updates. One that waits already need not be queued again, since its update
   * reads the latest state when its turn comes.
   */
  readonly #queuedKeys = new Set<string>();

  constructor() {
    super(true);
    this.registerRequiredCSS(paneStyles);
    this.element.setAttribute('jslog', `${VisualLogging.panel('issues').track({resize: true})}`);
    this.contentElement.classList.add('issues-pane');
    this.#createToolbar();

    this.#tree.registerRequiredCSS(treeStyles);
    this.#tree.setShowSelectionOnKeyboardFocus(true);
    this.#tree.contentElement.classList.add('issues');
    this.#tree.element.classList.add('issues-tree');
    // Stays in the tree for good and is only hidden while it has nothing to count. Rows that come
    // later are sorted in before it.
    this.#tree.appendChild(this.#hiddenRow);
    this.contentElement.append(this.#tree.element);
    this.#empty.appendLink(documentationAddress('issues'));
    this.#empty.show(this.contentElement);

    this.#aggregator.addEventListener('AggregatedIssueUpdated', ({data}) => this.#queueUpdate(data.aggregationKey()));
    this.#aggregator.addEventListener('FullUpdateRequired', () => this.#fullUpdate(false));
    this.#manager.addEventListener('IssuesCountUpdated', () => this.#updateCounts());
    // The aggregator folded the existing issues in its constructor, before anyone listened, so
    // their rows have to be queued here.
    this.#fullUpdate(false);
    CheckFormsIssuesTrigger.instance();
  }

  override elementsToRestoreScrollPositionsFor(): Element[] {
    return [this.#tree.element];
  }

  #createToolbar(): void {
    const container = this.contentElement.createChild('div', 'issues-toolbar-container');
    container.role = 'toolbar';
    container.setAttribute('jslog', `${VisualLogging.toolbar()}`);
    const left = container.createChild('rorezuvu-toolbar', 'issues-toolbar-left');
    const toolbar = container.createChild('rorezuvu-toolbar', 'issues-toolbar-right');
    left.role = toolbar.role = 'presentation';

    const byCategory = new ToolbarSettingCheckbox(
      this.#groupByCategory,
      i18nString(UIStrings.groupDisplayedIssuesUnder),
      i18nString(UIStrings.groupByCategory),
    );
    // The checkbox is not shown, but the setting still counts: #parentFor() groups by category if
    // it is on.
    byCategory.setVisible(false);
    toolbar.appendToolbarItem(byCategory);
    toolbar.appendToolbarItem(
      new ToolbarSettingCheckbox(
        this.#groupByKind,
        i18nString(UIStrings.groupDisplayedIssuesUnderKind),
        i18nString(UIStrings.groupByKind),
      ),
    );
    for (const setting of [this.#groupByCategory, this.#groupByKind]) {
      // Either setting changes which parents exist, so all rows are dropped and made anew.
      setting.addChangeListener(() => this.#fullUpdate(true));
    }
    toolbar.appendToolbarItem(this.#thirdPartyCheckbox);
    toolbar.appendSeparator();

    const counter = new IssueCounter();
    counter.id = 'console-issues-counter';
    counter.setAttribute('jslog', `${VisualLogging.counter('issues')}`);
    counter.data = {
      issuesManager: this.#manager,
      displayMode: 'ShowAlways',
      tooltipCallback: () => {
        counter.title = getIssueCountsEnumeration(this.#manager, false);
      },
    };
    toolbar.appendToolbarItem(new ToolbarItem(counter));
  }

  #queueUpdate(key: string): void {
    if (!this.#queuedKeys.has(key)) {
      this.#queuedKeys.add(key);
      // The catch keeps the chain going. Without it, one failed row would stop every later update
      // and make reveal() fail as well.
      this.#updates = this.#updates.then(() => this.#updateRow(key)).catch(error => console.error(error));
    }
  }

  async #updateRow(key: string): Promise<void> {
    // Must happen before the first await. A change that arrives while the description loads can
    // then queue the key again instead of being lost.
    this.#queuedKeys.delete(key);
    let issue = this.#aggregator.issueForKey(key);
    let row = this.#issueRows.get(key);
    if (issue && !row) {
      const description = issue.getDescription();
      // No row is made without a description. The next update of this key tries again.
      if (!description) {
        console.warn('Could not find description for issue code:', issue.code());
        return;
      }
      const text = await createIssueDescriptionFromMarkdown(description);
      // The page may have been left meanwhile.
      issue = this.#aggregator.issueForKey(key);
      // Uses the aggregate as it is after the wait, because a full update may have put a new
      // object in its place. If the code is gone, row stays undefined and nothing is added.
      row = issue && new IssueView(issue, text);
    }
    if (!issue || !row) {
      return;
    }
    this.#issueRows.set(key, row);
    row.setIssue(issue);
    // Asked at every update, since a more severe instance or a change of the hidden state can call
    // for another parent than the present one.
    const parent = this.#parentFor(issue);
    // A row that is in the right place is left there, as moving it would detach it and attach it
    // again.
    if (row.parent !== parent) {
      const previous = row.parent;
      previous?.removeChild(row);
      this.appendIssueViewToParent(row, parent);
      // An issue that has grown more severe may have been the last of its kind.
      if (previous instanceof IssueKindView && !previous.childCount()) {
        // Map and tree both have to let go of the row. The next issue of this kind then gets a new
        // one.
        this.#kindRows.delete(previous.getKind());
        this.#tree.removeChild(previous);
      }
    }
    // A row that did not move is not attached again, so its refresh has to be requested here.
    row.update();
    // A group row may have just been created and does not have its count yet.
    this.#updateCounts();
  }

  appendIssueViewToParent(row: IssueView, parent: TreeElement): void {
    parent.appendChild(row, compareRows);
    if (parent !== this.#tree.rootElement()) {
      // All children are numbered again, because the new row may have been sorted in between
      // others.
      numberItems(parent.children());
    }
  }

  #parentFor(issue: AggregatedIssue): TreeElement {
    // Called only when a group has no row yet, so each group enters the tree once, at its sorted
    // place.
    const added = <T extends TreeElement>(row: T) => {
      this.#tree.appendChild(row, compareRows);
      return row;
    };
    // Being hidden comes before both settings, and grouping by kind comes before grouping by
    // category if both are on.
    if (issue.isHidden()) {
      return this.#hiddenRow;
    }
    if (this.#groupByKind.get()) {
      return getWithDefault(this.#kindRows, issue.getKind(), () => added(new IssueKindView(issue.getKind())));
    }
    if (this.#groupByCategory.get()) {
      const category = issue.getCategory();
      return getWithDefault(this.#categoryRows, category, () => added(new IssueCategoryView(category)));
    }
    return this.#tree.rootElement();
  }

  #fullUpdate(regroup: boolean): void {
    const keepOnly = <Key>(rows: Map<Key, TreeElement>, keys: Set<Key>) => {
      for (const [key, row] of rows) {
        // When regrouping, every row goes. Otherwise, if rows for codes A and B exist and only B
        // is still reported, the row of A is removed and that of B is used again.
        if (regroup || !keys.has(key)) {
          rows.delete(key);
          row.parent?.removeChild(row);
          // Group rows have no sections to clear.
          if (row instanceof IssueView) {
            row.clear();
          }
        }
      }
    };
    keepOnly(this.#categoryRows, this.#aggregator.aggregatedIssueCategories());
    keepOnly(this.#kindRows, this.#aggregator.aggregatedIssueKinds());
    keepOnly(this.#issueRows, this.#aggregator.aggregatedIssueCodes());
    // Rows that were kept need an update as well, since they still hold the aggregate from before.
    for (const key of this.#aggregator.aggregatedIssueCodes()) {
      this.#queueUpdate(key);
    }
    this.#updateCounts();
  }

  #updateCounts(): void {
    const hidden = this.#manager.numberOfHiddenIssues();
    // Hidden issues count too. If there are no others, the tree is still shown, as the hidden ones
    // are reached through it.
    const hasIssues = hidden + this.#manager.numberOfIssues() > 0;
    this.#hiddenRow.hidden = !hidden;
    this.#hiddenRow.update(hidden);
    this.#tree.element.hidden = !hasIssues;
    this.#empty.element.classList.toggle('hidden', hasIssues);
    // Seen only while nothing is listed. A stored issue that neither of the two counts includes
    // leads to the first text, otherwise the second is used.
    this.#empty.header = i18nString(
      this.#manager.numberOfAllStoredIssues() ? UIStrings.onlyThirdpartyCookieIssues : UIStrings.noIssues,
    );
    // An issue that arrives must not take the selection from whoever is reading another.
    if (hasIssues && (!this.#tree.selectedTreeElement || this.#tree.selectedTreeElement.isHidden())) {
      this.#tree.firstChild()?.select(true);
    }
    for (const [kind, row] of this.#kindRows) {
      // Counts the issues and not the rows below, as one row can stand for several issues.
      row.update(this.#manager.numberOfIssues(kind));
    }
  }

  override focus(): void {
    // A hidden tree cannot take the focus, so the checkbox that can bring in more issues gets it.
    if (this.#tree.element.hidden) {
      this.#thirdPartyCheckbox.inputElement.focus();
    } else {
      this.#tree.focus();
    }
  }

  async reveal(issue: Issue): Promise<void> {
    // Waits for the updates queued so far, as the row of a new issue may still be on its way.
    // Updates queued during the wait are not waited for.
    await this.#updates;
    const row = this.#issueRows.get(this.#aggregator.keyForIssue(issue));
    // There is no row if the aggregator leaves out the code or the issue has no description.
    // Nothing happens then.
    row?.expand();
    row?.reveal();
    row?.select(false, true);
  }
}

/**
 * Brings up the panel first and then hands the issue to the pane. The cast relies on the view
 * "issues-pane" having an IssuesPane as its widget.
 */
export class IssueRevealer implements Revealer<Issue> {
  async reveal(issue: Issue): Promise<void> {
    await ViewManager.instance().showView('issues-pane');
    const pane = await ViewManager.instance().view('issues-pane').widget();
    await (pane as IssuesPane).reveal(issue);
  }
}
