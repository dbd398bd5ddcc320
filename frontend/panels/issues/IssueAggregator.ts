/*
 * Keeps the issues of a manager merged by code, with visible and hidden ones in separate maps. A
 * new issue is folded in as it arrives, while a full update rebuilds both maps before it is
 * announced. Aggregates from before a full update are stale, so a listener should look them up
 * again by key.
 */
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type {Issue, IssueCategory, IssueKind} from '#models/issues_manager/Issue.ts';
import type {IssuesManager} from '#models/issues_manager/IssuesManager.ts';
import {AggregatedIssue} from './AggregatedIssue.ts';

export interface EventTypes {
  AggregatedIssueUpdated: AggregatedIssue;
  /** All aggregated issues have been replaced by new objects. */
  FullUpdateRequired: undefined;
}

/** Warnings about cookies that still work. Only the cookie report shows them. */
const NOT_SHOWN = /WarnThirdPartyCookieHeuristic|WarnDeprecationTrialMetadata/;

/** Folds the manager's issues by their code. */
export class IssueAggregator extends ObjectWrapper<EventTypes> {
  readonly issuesManager: IssuesManager;
  readonly #visible = new Map<string, AggregatedIssue>();
  readonly #hidden = new Map<string, AggregatedIssue>();

  constructor(issuesManager: IssuesManager) {
    super();
    this.issuesManager = issuesManager;
    issuesManager.addEventListener('IssueAdded', ({data}) => this.#aggregate(data.issue));
    issuesManager.addEventListener('FullUpdateRequired', () => {
      this.#aggregateAll();
      this.dispatchEventToListeners('FullUpdateRequired');
    });
    // Folds the issues that the manager already has. Nobody can listen to this object yet, so the
    // events of this pass go unheard.
    this.#aggregateAll();
  }

  /**
   * An aggregate cannot give up an instance, so issues that are gone, or that changed between
   * hidden and visible, are only sorted out by starting over.
   */
  #aggregateAll(): void {
    this.#visible.clear();
    this.#hidden.clear();
    for (const issue of this.issuesManager.issues()) {
      this.#aggregate(issue);
    }
  }

  #aggregate(issue: Issue): void {
    // The pattern is not anchored and matches anywhere in the code.
    if (!NOT_SHOWN.test(issue.code())) {
      const key = this.keyForIssue(issue);
      const aggregated = getWithDefault(
        issue.isHidden() ? this.#hidden : this.#visible,
        key,
        () => new AggregatedIssue(issue.code(), key),
      );
      aggregated.addInstance(issue);
      this.dispatchEventToListeners('AggregatedIssueUpdated', aggregated);
    }
  }

  keyForIssue(issue: Issue): string {
    return issue.code();
  }

  issueForKey(key: string): AggregatedIssue | undefined {
    // A code can be in both maps at once. The visible aggregate then wins.
    return this.#visible.get(key) ?? this.#hidden.get(key);
  }

  /** Visible issues come first. */
  aggregatedIssues(): AggregatedIssue[] {
    return [...this.#visible.values(), ...this.#hidden.values()];
  }

  hiddenAggregatedIssues(): AggregatedIssue[] {
    return [...this.#hidden.values()];
  }

  aggregatedIssueCodes(): Set<string> {
    return new Set([...this.#visible.keys(), ...this.#hidden.keys()]);
  }

  /** Covers visible issues only. */
  aggregatedIssueCategories(): Set<IssueCategory> {
    return new Set(Array.from(this.#visible.values(), issue => issue.getCategory()));
  }

  /** Covers visible issues only. */
  aggregatedIssueKinds(): Set<IssueKind> {
    return new Set(Array.from(this.#visible.values(), issue => issue.getKind()));
  }

  /**
   * Counts codes, not issues: five issues of one code make 1.
   */
  numberOfAggregatedIssues(): number {
    return this.#visible.size;
  }

  numberOfHiddenAggregatedIssues(): number {
    return this.#hidden.size;
  }
}
