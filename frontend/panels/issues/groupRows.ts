/*
 * Builds the foldable tree rows that group issues by kind, by category or because they are hidden.
 * A shared base class puts a `RowHeader` into the tree item and passes counts on to it, while the
 * subclasses choose titles and class names. The rows for kinds and for hidden issues also carry a
 * control that hides or unhides issues through the issues manager and its setting. These controls
 * do not change the rows or their counts themselves.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {getIssueKindName, type IssueCategory, type IssueKind} from '#models/issues_manager/Issue.ts';
import {IssuesManager} from '#models/issues_manager/IssuesManager.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import {HideIssuesMenu, keepFromTree} from './components/HideIssuesMenu.ts';
import {RowHeader, setIssueStatus} from './RowHeader.ts';

const UIStrings = {
  hiddenIssues: 'Hidden issues',
  unhideAll: 'Unhide all',
  hideAllCurrentPageErrors: 'Hide all current Page Errors',
  hideAllCurrentBreakingChanges: 'Hide all current Breaking Changes',
  hideAllCurrentImprovements: 'Hide all current Improvements',
  crossOriginEmbedderPolicy: 'Cross-origin embedder policy',
  mixedContent: 'Mixed content',
  samesiteCookie: 'Cookies',
  heavyAds: 'Heavy ads',
  contentSecurityPolicy: 'Content security policy',
  lowTextContrast: 'Low text contrast',
  cors: 'Cross-origin resource sharing',
  attributionReporting: 'Attribution reporting',
  quirksMode: 'Quirks mode',
  generic: 'General',
  other: 'Other',
} as const;
const str_ = i18n.registerUIStrings('panels/issues/groupRows', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

class GroupRow extends TreeElement {
  protected readonly header: RowHeader;

  constructor(title: string, className: string) {
    super(undefined, true);
    this.toggleOnClick = true;
    // For 'issue-kind' the children list gets the class 'issue-kind-body'.
    this.listItemElement.classList.add(className);
    this.childrenListElement.classList.add(`${className}-body`);
    this.header = new RowHeader(title);
    this.listItemElement.append(this.header.element);
  }

  update(count: number): void {
    this.header.setCount(count);
  }
}

export class HiddenIssuesRow extends GroupRow {
  constructor() {
    super(i18nString(UIStrings.hiddenIssues), 'issue-category');
    this.listItemElement.classList.add('hidden-issues');
    this.childrenListElement.classList.add('hidden-issues-body');
    // Shows a 0 from the start, since the header keeps the count hidden until it is first set.
    this.update(0);
    const unhideAll = (event: Event) => {
      // The button sits inside the row, and `toggleOnClick` would fold the row on the same click.
      event.stopPropagation();
      IssuesManager.instance().unhideAllIssues();
    };
    const button = createTextButton(i18nString(UIStrings.unhideAll), unhideAll, {
      className: 'unhide-all-issues-button',
      jslogContext: 'issues.unhide-all-hiddes',
    });
    button.addEventListener('keydown', keepFromTree);
    this.header.element.append(button);
  }
}

/**
 * Holds the source strings of the menu labels; they are translated only when a label is asked for.
 */
const KINDS = {
  PageError: {className: 'page-errors', hideAll: UIStrings.hideAllCurrentPageErrors},
  BreakingChange: {className: 'breaking-changes', hideAll: UIStrings.hideAllCurrentBreakingChanges},
  Improvement: {className: 'improvements', hideAll: UIStrings.hideAllCurrentImprovements},
};

export class IssueKindView extends GroupRow {
  readonly #kind: IssueKind;

  constructor(kind: IssueKind) {
    super(getIssueKindName(kind), 'issue-kind');
    // Has to come before the menu gets its data, because `getHideAllCurrentKindString` reads this
    // field.
    this.#kind = kind;
    this.listItemElement.classList.add(KINDS[kind].className);
    this.header.setKind(kind);
    this.update(0);
    const menu = new HideIssuesMenu();
    menu.classList.add('hide-available-issues');
    menu.data = {
      menuItemLabel: this.getHideAllCurrentKindString(),
      menuItemAction: () => {
        // The issues are collected at the time of the click, so those that arrived after the row
        // was built are included. Several issues with one code end up as a single entry in the
        // setting.
        const issues = [...IssuesManager.instance().issues()].filter(issue => issue.getKind() === kind);
        setIssueStatus(issues, 'Hidden');
      },
    };
    this.header.element.append(menu);
  }

  getKind(): IssueKind {
    return this.#kind;
  }

  getHideAllCurrentKindString(): string {
    return i18nString(KINDS[this.#kind].hideAll);
  }

  /**
   * Unfolds the row whenever it is attached; the other group rows have no such override.
   */
  override onattach(): void {
    this.expand();
  }
}

/**
 * The `Record` type makes compilation fail if a category has no name here.
 */
const CATEGORY_NAMES: Record<IssueCategory, string> = {
  CrossOriginEmbedderPolicy: UIStrings.crossOriginEmbedderPolicy,
  MixedContent: UIStrings.mixedContent,
  Cookie: UIStrings.samesiteCookie,
  HeavyAd: UIStrings.heavyAds,
  ContentSecurityPolicy: UIStrings.contentSecurityPolicy,
  LowTextContrast: UIStrings.lowTextContrast,
  Cors: UIStrings.cors,
  AttributionReporting: UIStrings.attributionReporting,
  QuirksMode: UIStrings.quirksMode,
  Generic: UIStrings.generic,
  Other: UIStrings.other,
};

/**
 * Sets no count of its own, so the header shows none until `update` is called.
 */
export class IssueCategoryView extends GroupRow {
  readonly #category: IssueCategory;

  constructor(category: IssueCategory) {
    super(i18nString(CATEGORY_NAMES[category]), 'issue-category');
    this.#category = category;
  }

  getCategoryName(): string {
    return i18nString(CATEGORY_NAMES[this.#category]);
  }
}
