/*
 * Collects what the browser reports about speculation rules, prefetches and prerenders, and
 * answers queries about the current and the previous page. Reports are stored per document, under
 * its loader id, and ModelUpdated then tells listeners to query again. The list of loader ids
 * decides which stored document is current and which is previous, and it moves on when the primary
 * page changes. A prerendered page has its own target and model, so on activation that model takes
 * over the data of the page it replaces.
 */
import type {EventTargetEvent} from '#core/common/events/EventTarget.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {ResourceTreeModel} from '#core/sdk/ids.ts';
import type {ResourceTreeFrame} from '#core/sdk/page/ResourceTreeFrame.ts';
import type {PrimaryPageChangeType} from '#core/sdk/page/ResourceTreeModel.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {DocumentPreloadingData} from './DocumentPreloadingData.ts';
import type {
  PreloadingAction,
  PreloadingAttempt,
  PreloadingStatus,
  ReportedAttempt,
  WithId,
} from './PreloadingAttempt.ts';
import {PreloadPipeline} from './PreloadPipeline.ts';

export interface EventTypes {
  ModelUpdated: undefined;
  WarningsUpdated: Protocol.Preload.PreloadEnabledStateUpdatedEvent;
}

/**
 * The speculation rules of a page with the prefetches and prerenders that they cause. The previous page is kept, too,
 * because its attempts show whether the current page was preloaded. Queries return nothing until the first rule set is
 * reported.
 */
export class PreloadingModel extends SDKModel<EventTypes> {
  static readonly modelName = 'PreloadingModel';

  /** At most two. The last one belongs to the current document. */
  #loaderIds: string[] = [];
  /**
   * Turned off by the first reported rule set and never on again. Until then #current is
   * undefined, even if sources or statuses have been stored.
   */
  #targetJustAttached = true;
  /** Set while the target is a prerendered page that has not been activated. */
  #lastPrimaryPageModel: PreloadingModel | null = null;
  /**
   * Keyed by loader id. A report can create an entry for a document that is not in #loaderIds; the
   * next page change that this model handles drops it, unless the document becomes the current
   * one.
   */
  readonly #documents = new Map<string, DocumentPreloadingData>();
  /** The latest report on why preloading is off, for views that are created later. */
  warnings: Protocol.Preload.PreloadEnabledStateUpdatedEvent | null = null;

  constructor(target: Target) {
    super(target);
    // The dispatcher is registered before the domain is enabled, so that reports sent in response
    // are not lost.
    target.registerPreloadDispatcher({
      ruleSetUpdated: event => this.onRuleSetUpdated(event),
      ruleSetRemoved: event => this.onRuleSetRemoved(event),
      preloadingAttemptSourcesUpdated: event => this.onPreloadingAttemptSourcesUpdated(event),
      prefetchStatusUpdated: event => this.onPrefetchStatusUpdated(event),
      prerenderStatusUpdated: event => this.onPrerenderStatusUpdated(event),
      preloadEnabledStateUpdated: event => this.onPreloadEnabledStateUpdated(event),
    });
    void target.preloadAgent().invoke_enable();
    const manager = target.targetManager();
    const primary = manager.primaryPageTarget();
    // Remembers the page that is shown while this one is prerendered. It has to be looked up now,
    // because the activation changes which target is primary.
    if (target.targetInfo()?.subtype === 'prerender' && primary !== target) {
      this.#lastPrimaryPageModel = primary?.model(PreloadingModel) ?? null;
    }
    // The manager passes on this event from other targets, too, so the handler has to sort out
    // which ones concern this model.
    manager.addModelListener(ResourceTreeModel, 'PrimaryPageChanged', this.#onPrimaryPageChanged, this);
  }

  override dispose(): void {
    this.target()
      .targetManager()
      .removeModelListener(ResourceTreeModel, 'PrimaryPageChanged', this.#onPrimaryPageChanged, this);
    void this.target().preloadAgent().invoke_disable();
  }

  /**
   * Existing data is never replaced, so reports and page changes for one loader id may come in
   * either order.
   */
  ensureDocumentPreloadingData(loaderId: string): DocumentPreloadingData {
    const data = this.#documents.get(loaderId) ?? new DocumentPreloadingData();
    this.#documents.set(loaderId, data);
    return data;
  }

  get #current(): DocumentPreloadingData | undefined {
    return this.#targetJustAttached ? undefined : this.#documents.get(this.#loaderIds.at(-1) ?? '');
  }

  getRuleSetById(id: string): Protocol.Preload.RuleSet | null {
    return this.#current?.ruleSets.getById(id) ?? null;
  }

  getAllRuleSets(): Array<WithId<Protocol.Preload.RuleSet>> {
    return this.#current?.ruleSets.getAll() ?? [];
  }

  /** The counts under `null` cover all attempts. */
  getPreloadCountsByRuleSetId(): Map<string | null, Map<PreloadingStatus, number>> {
    const result = new Map<string | null, Map<PreloadingStatus, number>>();
    for (const {value} of this.getRepresentativePreloadingAttempts(null)) {
      // A failed attempt with the rule sets R1 and R2 adds 1 under null, R1 and R2. The counts of
      // the rule sets can therefore add up to more than the count under null. A rule set without
      // attempts has no entry.
      for (const id of [null, ...value.ruleSetIds]) {
        const counts = result.get(id) ?? new Map<PreloadingStatus, number>();
        result.set(id, counts.set(value.status, (counts.get(value.status) ?? 0) + 1));
      }
    }
    return result;
  }

  getPreloadingAttemptById(id: string): PreloadingAttempt | null {
    return this.#current?.preloadingAttempts.getById(id, this.#current.sources) ?? null;
  }

  /**
   * With null, the attempts are not limited to one rule set. A prefetch and a prerender in the
   * same pipeline yield one entry, the prerender.
   */
  getRepresentativePreloadingAttempts(ruleSetId: string | null): Array<WithId<PreloadingAttempt>> {
    return this.#current?.preloadingAttempts.getAllRepresentative(ruleSetId, this.#current.sources) ?? [];
  }

  getRepresentativePreloadingAttemptsOfPreviousPage(): Array<WithId<PreloadingAttempt>> {
    // With a single loader id, the first entry is the current document and there is no previous
    // page. The lookup does not go through #current, so it does not depend on a reported rule set.
    const previous = this.#loaderIds.length > 1 ? this.#documents.get(this.#loaderIds[0]) : undefined;
    return previous?.preloadingAttempts.getAllRepresentative(null, previous.sources) ?? [];
  }

  /**
   * The attempt itself. If it is a failed prerender, also the prefetch that the previous page caused and that was used
   * instead.
   */
  getUsedAttemptsOfPreviousPage(attempt: PreloadingAttempt): PreloadingAttempt[] {
    const previous = this.#documents.get(this.#loaderIds[0]);
    const prefetch = previous?.preloadingAttempts
      .getPipeline(attempt.pipelineId ?? '', previous.sources)
      ?.get('Prefetch');
    // A prefetch that is merely 'Ready' is left out. It must have reached 'Success' to be listed
    // with the failed attempt.
    return attempt.status === 'Failure' && prefetch?.status === 'Success' ? [attempt, prefetch] : [attempt];
  }

  getPipelineById(pipelineId: string): Map<PreloadingAction, PreloadingAttempt> | null {
    return this.#current?.preloadingAttempts.getPipeline(pipelineId, this.#current.sources) ?? null;
  }

  getPipeline(attempt: PreloadingAttempt): PreloadPipeline {
    // An attempt without a pipeline id, or with one that the current document does not know, gets
    // a pipeline that holds just itself.
    const attempts = attempt.pipelineId === null ? null : this.getPipelineById(attempt.pipelineId);
    return new PreloadPipeline(attempts ?? new Map([[attempt.action, attempt]]));
  }

  onRuleSetUpdated({ruleSet}: Protocol.Preload.RuleSetUpdatedEvent): void {
    if (this.#targetJustAttached) {
      this.#targetJustAttached = false;
      // After a prerender is activated, this document and the previous one are already known.
      if (this.#loaderIds.at(-1) !== ruleSet.loaderId) {
        // The first rule set settles which document is current, for example [] becomes ['first'].
        // From then on rule sets leave the list alone, and only page changes move it.
        this.#loaderIds = [ruleSet.loaderId];
      }
    }
    this.ensureDocumentPreloadingData(ruleSet.loaderId).ruleSets.upsert(ruleSet);
    this.dispatchEventToListeners('ModelUpdated');
  }

  /**
   * The event does not name a document, so the id is deleted from each stored one.
   */
  onRuleSetRemoved({id}: Protocol.Preload.RuleSetRemovedEvent): void {
    for (const {ruleSets} of this.#documents.values()) {
      ruleSets.delete(id);
    }
    this.dispatchEventToListeners('ModelUpdated');
  }

  onPreloadingAttemptSourcesUpdated(event: Protocol.Preload.PreloadingAttemptSourcesUpdatedEvent): void {
    const {sources, preloadingAttempts} = this.ensureDocumentPreloadingData(event.loaderId);
    // The sources are updated first because both following steps work from them: one adds attempts
    // for sources that have none yet, the other drops attempts whose source is gone.
    sources.update(event.preloadingAttemptSources);
    preloadingAttempts.maybeRegisterNotTriggered(sources);
    preloadingAttempts.cleanUpRemovedAttempts(sources);
    this.dispatchEventToListeners('ModelUpdated');
  }

  onPrefetchStatusUpdated({
    key,
    pipelineId,
    status,
    prefetchStatus,
    requestId,
  }: Protocol.Preload.PrefetchStatusUpdatedEvent): void {
    // This status follows the removal of the attempt's source. Storing it would bring the attempt back.
    if (prefetchStatus !== 'PrefetchEvictedAfterCandidateRemoved') {
      this.#upsert({
        action: 'Prefetch',
        key,
        pipelineId: pipelineId ?? null,
        status,
        prefetchStatus: prefetchStatus ?? null,
        requestId,
      });
    }
  }

  onPrerenderStatusUpdated(event: Protocol.Preload.PrerenderStatusUpdatedEvent): void {
    this.#upsert({
      action: 'Prerender',
      key: event.key,
      pipelineId: event.pipelineId ?? null,
      status: event.status,
      prerenderStatus: event.prerenderStatus ?? null,
      disallowedMojoInterface: event.disallowedMojoInterface ?? null,
      mismatchedHeaders: event.mismatchedHeaders ?? null,
    });
  }

  onPreloadEnabledStateUpdated(event: Protocol.Preload.PreloadEnabledStateUpdatedEvent): void {
    // Stored before the dispatch, so that a listener that reads the field sees the new report.
    this.warnings = event;
    this.dispatchEventToListeners('WarningsUpdated', event);
  }

  #upsert(attempt: ReportedAttempt): void {
    this.ensureDocumentPreloadingData(attempt.key.loaderId).preloadingAttempts.upsert(attempt);
    this.dispatchEventToListeners('ModelUpdated');
  }

  #onPrimaryPageChanged({
    data: {frame, type},
  }: EventTargetEvent<{frame: ResourceTreeFrame; type: PrimaryPageChangeType}>): void {
    const previous = this.#lastPrimaryPageModel;
    // An activation concerns just a model that waits for one, and a navigation just a model that
    // does not. The model of a prerendered page thus ignores navigations of the shown page, and
    // the model of the shown page ignores the activation of another target.
    if ((type === 'Activation') !== (previous !== null)) {
      return;
    }
    if (previous) {
      // The array is shared only until a new one is built below, so the list of the other model
      // stays as it was.
      this.#loaderIds = previous.#loaderIds;
      for (const [loaderId, data] of previous.#documents) {
        // Merged rather than assigned, because this model may have stored data of its own under
        // the same loader id.
        this.ensureDocumentPreloadingData(loaderId).mergePrevious(data);
      }
    }
    // From here on the model handles navigations like that of any shown page.
    this.#lastPrimaryPageModel = null;
    // Keeps the last two: ['first', 'second'] followed by 'third' gives ['second', 'third'], and
    // the loop below then deletes the data of 'first'.
    this.#loaderIds = [...this.#loaderIds, frame.loaderId].slice(-2);
    this.ensureDocumentPreloadingData(frame.loaderId);
    for (const loaderId of this.#documents.keys()) {
      if (!this.#loaderIds.includes(loaderId)) {
        this.#documents.delete(loaderId);
      }
    }
    this.dispatchEventToListeners('ModelUpdated');
  }
}
