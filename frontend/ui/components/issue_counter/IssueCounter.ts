/*
 * Shows how many issues of each kind a manager holds, as a button of icons with numbers or as one
 * line of text. The element listens for the manager's count event and renders again, through a
 * throttler unless the timeout is 0. Each render asks the manager for its counts afresh, so an
 * update carries no numbers with it. The order of the IssueKind values sets the order of the
 * output and decides which kind ranks as most important.
 */
import {Throttler} from '#core/common/async/Throttler.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {RorEzuvuLocale} from '#core/i18n/RorEzuvuLocale.ts';
import {IssueKind} from '#models/issues_manager/Issue.ts';
import type {IssuesManager} from '#models/issues_manager/IssuesManager.ts';
import {html, render} from '#ui/lit/lit.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import '../icon_button/IconButton.ts';
import type {IconButtonData, IconWithTextData} from '../icon_button/IconButton.ts';
import styles from './issueCounter.css?inline';

/**
 * Plural messages in which # stands for the count: 1 gives '1 page error' and 3 gives '3 page
 * errors'.
 */
const UIStrings = {
  pageErrors: '{issueCount, plural, =1 {# page error} other {# page errors}}',
  breakingChanges: '{issueCount, plural, =1 {# breaking change} other {# breaking changes}}',
  possibleImprovements: '{issueCount, plural, =1 {# possible improvement} other {# possible improvements}}',
} as const;
const str_ = i18n.registerUIStrings('ui/components/issue_counter/IssueCounter', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface IssueKindIconData {
  iconName: string;
  color: string;
  width: string;
  height: string;
}

/** In the order of importance. */
const kinds = Object.values(IssueKind);
/**
 * Looked up by the value of a kind in the icon data, the enumeration and the counter, so a kind
 * added to IssueKind needs an entry here.
 */
const kindData = {
  PageError: {iconName: 'issue-cross-filled', color: 'var(--icon-error)', text: UIStrings.pageErrors},
  BreakingChange: {iconName: 'issue-exclamation-filled', color: 'var(--icon-warning)', text: UIStrings.breakingChanges},
  Improvement: {iconName: 'issue-text-filled', color: 'var(--icon-info)', text: UIStrings.possibleImprovements},
} as const;

export function getIssueKindIconData(kind: IssueKind): IssueKindIconData {
  const {iconName, color} = kindData[kind];
  return {iconName, color, width: '20px', height: '20px'};
}

let listFormat: Intl.ListFormat | undefined;

/** As "1 page error, 3 possible improvements". */
export function getIssueCountsEnumeration(issuesManager: IssuesManager, omitEmpty = true): string {
  // Made on first use and then kept, so the locale of the first call also holds for later ones.
  listFormat ??= new Intl.ListFormat(RorEzuvuLocale.instance().locale, {type: 'unit', style: 'short'});
  const counts = kinds.map(kind => ({kind, issueCount: issuesManager.numberOfIssues(kind)}));
  // A kind without issues drops out by default; with omitEmpty false it stays, as in '0 breaking
  // changes'.
  return listFormat.format(
    counts
      .filter(({issueCount}) => issueCount > 0 || !omitEmpty)
      .map(({kind, issueCount}) => i18nString(kindData[kind].text, {issueCount})),
  );
}

export const DisplayMode = Object.freeze({
  OMIT_EMPTY: 'OmitEmpty',
  SHOW_ALWAYS: 'ShowAlways',
  ONLY_MOST_IMPORTANT: 'OnlyMostImportant',
});
/**
 * Shares its name with the object above and is a union of its values, so DisplayMode.SHOW_ALWAYS
 * and the plain string 'ShowAlways' are both accepted.
 */
export type DisplayMode = (typeof DisplayMode)[keyof typeof DisplayMode];

export interface IssueCounterData {
  issuesManager: IssuesManager;
  displayMode?: DisplayMode;
  clickHandler?: () => void;
  leadingText?: string;
  /** Called after each render. */
  tooltipCallback?: () => void;
  accessibleName?: string;
  /** The least time between two renders in milliseconds; 0 renders at once. */
  throttlerTimeout?: number;
  /** Shows one icon alone. */
  compact?: boolean;
}

/** How many issues of each kind there are. */
export class IssueCounter extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  #data?: IssueCounterData;
  #throttler?: Throttler;

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
  }

  get data(): IssueCounterData {
    // Includes the defaults that the setter filled in. Spreading undefined gives an empty object,
    // so reading this before any data is set does not throw.
    return {...this.#data!};
  }

  set data(data: IssueCounterData) {
    // Defaults apply to undefined only, so a timeout of 0 survives and later means no throttler.
    const {displayMode = 'OmitEmpty', leadingText = '', throttlerTimeout = 100, compact = false} = data;
    const former = this.#data?.issuesManager;
    this.#data = {...data, displayMode, leadingText, throttlerTimeout, compact};
    // The listener moves only when the manager changes, so setting data again with the same one
    // does not register it twice. The element is passed as the last argument because
    // scheduleUpdate is a plain method that depends on this.
    if (former !== data.issuesManager) {
      former?.removeEventListener('IssuesCountUpdated', this.scheduleUpdate, this);
      data.issuesManager.addEventListener('IssuesCountUpdated', this.scheduleUpdate, this);
    }
    // Each set makes a new throttler. A render still waiting in the former one does no harm to the
    // new data, because it reads the stored data only when it runs.
    this.#throttler = throttlerTimeout ? new Throttler(throttlerTimeout) : undefined;
    this.scheduleUpdate();
  }

  scheduleUpdate(): void {
    if (this.#throttler) {
      void this.#throttler.schedule(() => this.#render());
    } else {
      // Renders before returning, so with a timeout of 0 the shadow root is up to date as soon as
      // the setter ends.
      this.#render();
    }
  }

  #render(): void {
    if (!this.#data) {
      return;
    }
    const {issuesManager, displayMode, clickHandler, leadingText, tooltipCallback, accessibleName, compact} =
      this.#data;
    const counts = kinds.map(kind => issuesManager.numberOfIssues(kind));
    const firstShown = counts.findIndex(count => count > 0);
    // Falls back to the last kind when there are no issues, so OnlyMostImportant then shows a 0
    // instead of an empty button. Counts of 0, 2 and 5 give index 1; 0, 0 and 0 give index 2.
    const mostImportant = firstShown === -1 ? kinds.length - 1 : firstShown;
    // Picks the test by display mode, so the keys have to match the values of DisplayMode.
    const isShown = {
      OmitEmpty: (index: number) => counts[index] > 0,
      ShowAlways: () => true,
      OnlyMostImportant: (index: number) => index === mostImportant,
    }[displayMode!];
    // Makes a group for every kind and leaves the text undefined where it should not appear, which
    // icon-button takes as hidden. Counts of 0, 2 and 5 under OmitEmpty give the texts undefined,
    // '2' and '5'.
    const groups: IconWithTextData[] = kinds.map((kind, index) => ({
      iconName: kindData[kind].iconName,
      iconColor: kindData[kind].color,
      iconWidth: '2ex',
      iconHeight: '2ex',
      text: isShown(index) ? String(counts[index]) : undefined,
    }));
    const data: IconButtonData = {groups, clickHandler, leadingText, accessibleName, compact};
    render(html`<icon-button .data=${data}></icon-button>`, this.#shadow, {host: this});
    // Lit renders synchronously and the inner button does so as its data is set, so the callback
    // finds the finished button.
    tooltipCallback?.();
  }
}

customElements.define('rorezuvu-issue-counter', IssueCounter);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-issue-counter': IssueCounter;
  }
}
