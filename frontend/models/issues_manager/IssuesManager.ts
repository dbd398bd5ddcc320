/*
 * Collects the issues that the backend reports for each target and decides which of them are
 * shown. A report passes through the handler for its code, is stored by its key and, if it's in
 * scope and passes the third-party setting, enters the lists and counts of shown issues. When the
 * scope or a setting changes, these are rebuilt from the stored issues; when the primary page
 * changes, the stored issues are filtered first. While the handlers are loading, reports and page
 * changes wait in one queue, so that they take effect in the order of their arrival.
 */
import {type EventDescriptor, type EventTargetEvent, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {hostConfig} from '#core/root/Runtime.ts';
import {ConsoleModel, NetworkManager, ResourceTreeModel} from '#core/sdk/ids.ts';
import {FrameManager} from '#core/sdk/page/FrameManager.ts';
import {IssuesModel, type IssueAddedEvent as ModelIssueAddedEvent} from '#core/sdk/page/IssuesModel.ts';
import type {ResourceTreeFrame} from '#core/sdk/page/ResourceTreeFrame.ts';
import type {EventTypes as ResourceTreeEvents} from '#core/sdk/page/ResourceTreeModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {type SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';
import {getSubCategory} from './CookieIssueSubCategory.ts';
import type {Issue, IssueKind} from './Issue.ts';
import {issueHandlers} from './issueHandlers.ts';
import {SourceFrameIssuesManager} from './SourceFrameIssuesManager.ts';

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  ISSUES_COUNT_UPDATED: 'IssuesCountUpdated',
  ISSUE_ADDED: 'IssueAdded',
  FULL_UPDATE_REQUIRED: 'FullUpdateRequired',
});

export interface IssueAddedEvent {
  issuesModel: IssuesModel;
  issue: Issue;
}

export interface EventTypes {
  /** Dispatched after each of the other two events. */
  IssuesCountUpdated: undefined;
  IssueAdded: IssueAddedEvent;
  /** Listeners must read `issues()` again. */
  FullUpdateRequired: undefined;
}

export const IssueStatus = Object.freeze({HIDDEN: 'Hidden', UNHIDDEN: 'Unhidden'});
export type IssueStatus = (typeof IssueStatus)[keyof typeof IssueStatus];
/** The user's choice for each issue code. */
export type HideIssueMenuSetting = Record<string, IssueStatus>;

export function defaultHideIssueByCodeSetting(): HideIssueMenuSetting {
  return {};
}

export function getHideIssueByCodeSetting(): Setting<HideIssueMenuSetting> {
  return Settings.instance().createSetting(
    'hide-issue-by-code-setting-experiment-2021',
    defaultHideIssueByCodeSetting(),
  );
}

/** A single report can result in several issues, or in none. */
export function createIssuesFromProtocolIssue(
  issuesModel: IssuesModel | null,
  inspectorIssue: Protocol.Audits.InspectorIssue,
): Issue[] {
  const handler = issueHandlers.get(inspectorIssue.code);
  if (!handler) {
    console.warn(`No handler registered for issue code ${inspectorIssue.code}`);
    return [];
  }
  return handler(issuesModel, inspectorIssue);
}

interface InstanceOptions {
  forceNew?: boolean;
  /** Throws if there is an instance already. */
  ensureFirst?: boolean;
  showThirdPartyIssuesSetting?: Setting<boolean>;
  hideIssueSetting?: Setting<HideIssueMenuSetting>;
}

let instance: IssuesManager | null = null;

/** The issues of the primary page. Keeps those of all targets, but shows only those of targets in scope. */
export class IssuesManager extends ObjectWrapper<EventTypes> implements SDKModelObserver<IssuesModel> {
  readonly showThirdPartyIssuesSetting?: Setting<boolean>;
  readonly hideIssueSetting?: Setting<HideIssueMenuSetting>;
  readonly #subscriptions = new WeakMap<IssuesModel, EventDescriptor[]>();
  /** By their primary keys. */
  #allIssues = new Map<string, Issue>();
  /**
   * This set and the next three maps are derived from `#allIssues`: `#show` fills them and
   * `#updateFilteredIssues` clears them all together. A change to just one of them would make the
   * counts disagree.
   */
  readonly #filteredIssues = new Set<Issue>();
  readonly #issueCounts = new Map<IssueKind, number>();
  readonly #hiddenIssueCounts = new Map<IssueKind, number>();
  readonly #issuesById = new Map<string, Issue>();
  /**
   * Which scope an issue belongs to is recorded when it's added. The references are weak, so
   * issues that a page change drops can be freed.
   */
  readonly #issuesByScope = new WeakMap<Target, WeakSet<Issue>>();
  /** A single message in the Console covers all cookies that are affected by the phase-out. */
  #hasPhaseoutMessage = false;
  /** Events that have arrived while the code for the kinds of issues is loading. */
  #backlog: Array<() => void> | null = null;

  constructor(showThirdPartyIssuesSetting?: Setting<boolean>, hideIssueSetting?: Setting<HideIssueMenuSetting>) {
    super();
    this.showThirdPartyIssuesSetting = showThirdPartyIssuesSetting;
    this.hideIssueSetting = hideIssueSetting;
    new SourceFrameIssuesManager(this);
    const targetManager = TargetManager.instance();
    targetManager.observeModels(IssuesModel, this);
    // When the page has changed, its frame already has the new URL, so the old one is noted before
    // the navigation.
    let previousURL = '';
    targetManager.addModelListener(ResourceTreeModel, 'FrameWillNavigate', ({data: frame}) => {
      if (frame.isPrimaryFrame()) {
        previousURL = frame.url;
      }
    });
    targetManager.addModelListener(ResourceTreeModel, 'PrimaryPageChanged', ({data}) => {
      // Compared now and not in the queued step, because another navigation could overwrite
      // `previousURL` while the queue waits.
      const isReload = data.frame.url === previousURL;
      this.#inOrder(() => this.#onPrimaryPageChanged(data, isReload));
    });
    FrameManager.instance().addEventListener('FrameAddedToTarget', this.#onFrameAddedToTarget, this);
    showThirdPartyIssuesSetting?.addChangeListener(this.#updateFilteredIssues, this);
    hideIssueSetting?.addChangeListener(this.#updateFilteredIssues, this);
    targetManager.observeTargets(
      {
        targetAdded: target => {
          if (target.outermostTarget() === target) {
            this.#updateFilteredIssues();
          }
        },
        targetRemoved: () => {},
      },
      {scoped: true},
    );
    Object.assign(globalThis, {addIssueForTest});
  }

  static instance(options: InstanceOptions = {}): IssuesManager {
    const {forceNew, ensureFirst, showThirdPartyIssuesSetting, hideIssueSetting} = options;
    if (instance && ensureFirst) {
      throw new Error(
        'IssuesManager was already created. Either set "ensureFirst" to false or make sure that this invocation is really the first one.',
      );
    }
    // The settings are used only for a new instance; an existing one keeps its own.
    if (!instance || forceNew) {
      instance = new IssuesManager(showThirdPartyIssuesSetting, hideIssueSetting);
    }
    return instance;
  }

  static removeInstance(): void {
    instance = null;
  }

  modelAdded(issuesModel: IssuesModel): void {
    this.#subscriptions.set(issuesModel, [issuesModel.addEventListener('IssueAdded', this.#onIssueReported, this)]);
  }

  modelRemoved(issuesModel: IssuesModel): void {
    removeEventListeners(this.#subscriptions.get(issuesModel) ?? []);
  }

  // ---- The issues in scope

  /** Includes hidden issues. */
  issues(): Iterable<Issue> {
    return this.#filteredIssues;
  }

  /** Doesn't count hidden issues. */
  numberOfIssues(kind?: IssueKind): number {
    // `#issueCounts` includes hidden issues: with 3 of a kind, 1 of them hidden, the result is 3 -
    // 1 = 2.
    const all = kind ? (this.#issueCounts.get(kind) ?? 0) : this.#filteredIssues.size;
    return all - this.numberOfHiddenIssues(kind);
  }

  numberOfHiddenIssues(kind?: IssueKind): number {
    return kind
      ? (this.#hiddenIssueCounts.get(kind) ?? 0)
      : [...this.#hiddenIssueCounts.values()].reduce((sum, count) => sum + count, 0);
  }

  /** Includes issues that are out of scope. */
  numberOfAllStoredIssues(): number {
    return this.#allIssues.size;
  }

  getIssueById(id: string): Issue | undefined {
    return this.#issuesById.get(id);
  }

  unhideAllIssues(): void {
    // The flags have to be reset first and one by one. An empty setting doesn't touch them, as
    // `#show` changes only issues whose code has a status, and setting it triggers the recount
    // from these flags.
    for (const issue of this.#allIssues.values()) {
      issue.setHidden(false);
    }
    this.hideIssueSetting?.set(defaultHideIssueByCodeSetting());
  }

  // ---- Adding and removing issues

  #onIssueReported({data}: EventTargetEvent<ModelIssueAddedEvent>): void {
    // `#loadKinds` creates the backlog before it first waits, so this report is already queued
    // below, and later ones don't start a second load.
    if (!issueHandlers.size && !this.#backlog) {
      void this.#loadKinds();
    }
    this.#inOrder(() => this.#addReportedIssue(data));
  }

  /** Loaded with the first issue, because most apps never report one. */
  async #loadKinds(): Promise<void> {
    const backlog: Array<() => void> = [];
    this.#backlog = backlog;
    // If loading fails, the queue still runs: its reports then end in a warning, as there's no
    // handler for them, and the next report tries to load again.
    try {
      (await import('./kinds/registerIssueKinds.ts')).registerIssueKinds();
    } finally {
      // Taken away before the steps run. They run without a pause, so no new event can get between
      // them.
      this.#backlog = null;
      for (const step of backlog) {
        // A failing step mustn't keep the later ones from running.
        try {
          step();
        } catch (error) {
          console.error(error);
        }
      }
    }
  }

  #inOrder(step: () => void): void {
    if (this.#backlog) {
      this.#backlog.push(step);
    } else {
      step();
    }
  }

  #addReportedIssue({issuesModel, inspectorIssue}: ModelIssueAddedEvent): void {
    for (const issue of createIssuesFromProtocolIssue(issuesModel, inspectorIssue)) {
      this.addIssue(issuesModel, issue);
      const message = issue.maybeCreateConsoleMessage();
      // With the feature enabled, the first phase-out issue sets the flag, and messages for
      // further ones are left out until the lists are rebuilt.
      const isOncePerPage =
        Boolean(hostConfig.rorEzuvuPrivacyUI?.enabled) && getSubCategory(issue.code()) === 'ThirdPartyPhaseoutCookie';
      if (message && !(isOncePerPage && this.#hasPhaseoutMessage)) {
        issuesModel.target().model(ConsoleModel)?.addMessage(message);
      }
      this.#hasPhaseoutMessage ||= isOncePerPage;
    }
  }

  addIssue(issuesModel: IssuesModel, issue: Issue): void {
    // The first issue with a key wins; later ones are dropped without an event, as are issues
    // without a description.
    const key = issue.getDescription() ? issue.primaryKey() : null;
    if (key === null || this.#allIssues.has(key)) {
      return;
    }
    this.#allIssues.set(key, issue);
    const scope = TargetManager.instance().scopeOf(issuesModel.target());
    // Recorded even if the issue isn't shown now, as a rebuild relies on it. Without an entry, the
    // issue could never be shown.
    if (scope) {
      getWithDefault(this.#issuesByScope, scope, () => new WeakSet()).add(issue);
    }
    if (this.#isShown(issue)) {
      this.#show(issue, this.hideIssueSetting?.get());
      this.dispatchEventToListeners('IssueAdded', {issuesModel, issue});
    }
    // Also sent for an issue that isn't shown, since the number of stored issues has grown.
    this.dispatchEventToListeners('IssuesCountUpdated');
  }

  #isShown(issue: Issue): boolean {
    // Without a scope target, nothing is shown. Without the third-party setting, issues caused by
    // third parties aren't shown either, just as if it were off.
    const scopeTarget = TargetManager.instance().scopeTarget();
    return (
      scopeTarget !== null &&
      Boolean(this.#issuesByScope.get(scopeTarget)?.has(issue)) &&
      (Boolean(this.showThirdPartyIssuesSetting?.get()) || !issue.isCausedByThirdParty())
    );
  }

  #show(issue: Issue, statuses: HideIssueMenuSetting = {}): void {
    const status = statuses[issue.code()];
    // A code without a status leaves the flag as it is, so an issue that was already hidden stays
    // hidden.
    if (status) {
      issue.setHidden(status === 'Hidden');
    }
    const kind = issue.getKind();
    const increase = (counts: Map<IssueKind, number>) => counts.set(kind, (counts.get(kind) ?? 0) + 1);
    this.#filteredIssues.add(issue);
    increase(this.#issueCounts);
    if (issue.isHidden()) {
      increase(this.#hiddenIssueCounts);
    }
    const id = issue.getIssueId();
    if (id) {
      this.#issuesById.set(id, issue);
    }
  }

  /**
   * Rebuilds everything that's derived, in the order in which the issues were stored. The issue
   * objects are reused, so a hidden flag survives.
   */
  #updateFilteredIssues(): void {
    for (const derived of [this.#filteredIssues, this.#issueCounts, this.#hiddenIssueCounts, this.#issuesById]) {
      derived.clear();
    }
    this.#hasPhaseoutMessage = false;
    const statuses = this.hideIssueSetting?.get();
    for (const issue of this.#allIssues.values()) {
      if (this.#isShown(issue)) {
        this.#show(issue, statuses);
      }
    }
    this.dispatchEventToListeners('FullUpdateRequired');
    this.dispatchEventToListeners('IssuesCountUpdated');
  }

  #onFrameAddedToTarget({data: {frame}}: EventTargetEvent<{frame: ResourceTreeFrame}>): void {
    if (frame.isOutermostFrame() && TargetManager.instance().isInScope(frame.resourceTreeModel())) {
      this.#updateFilteredIssues();
    }
  }

  #onPrimaryPageChanged({frame, type}: ResourceTreeEvents['PrimaryPageChanged'], isReload: boolean): void {
    const target = frame.resourceTreeModel().target();
    const request = target.model(NetworkManager)?.requestForLoaderId(frame.loaderId);
    // When the page itself goes elsewhere, its issues still concern the user. A reloaded page reports them again.
    const isRedirect = !isReload && request?.hasUserGesture() === false;
    // Issues of the new page's own document stay, as they can be reported before this event. After
    // an activation, so do those from the same target. An unknown gesture doesn't make a redirect:
    // without a request, the comparison above is with undefined, not false.
    this.#allIssues = new Map(
      [...this.#allIssues].filter(
        ([, issue]) =>
          issue.isAssociatedWithRequestId(frame.loaderId) ||
          (type === 'Activation' && issue.model()?.target() === target) ||
          (isRedirect && (issue.code() === 'BounceTrackingIssue' || issue.getCategory() === 'Cookie')),
      ),
    );
    this.#updateFilteredIssues();
  }
}

/** For test harnesses: simulates an issue that the backend reports. */
function addIssueForTest(issue: Protocol.Audits.InspectorIssue): void {
  // Takes the same path as a real report, through the model. Without a primary page target,
  // nothing happens.
  TargetManager.instance().primaryPageTarget()?.model(IssuesModel)?.issueAdded({issue});
}
