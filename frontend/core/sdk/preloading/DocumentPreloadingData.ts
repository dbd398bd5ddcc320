/*
 * Keeps what is known about the preloading of a document: rule sets, the sources of attempts, and
 * the attempts. Sources and attempts are stored apart under the same id from `attemptId` and
 * joined when an attempt is read, which is why the lookups take the sources as an argument.
 * Filling in untriggered attempts and removing old ones also go by the sources, so these must be
 * updated first.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {
  attemptId,
  type PreloadingAction,
  type PreloadingAttempt,
  type ReportedAttempt,
  type WithId,
} from './PreloadingAttempt.ts';

type AttemptSource = Protocol.Preload.PreloadingAttemptSource;

export class RuleSetRegistry {
  readonly #map = new Map<string, Protocol.Preload.RuleSet>();

  getById(id: string): Protocol.Preload.RuleSet | null {
    return this.#map.get(id) ?? null;
  }

  getAll(): Array<WithId<Protocol.Preload.RuleSet>> {
    return [...this.#map].map(([id, value]) => ({id, value}));
  }

  upsert(ruleSet: Protocol.Preload.RuleSet): void {
    this.#map.set(ruleSet.id, ruleSet);
  }

  delete(id: string): void {
    this.#map.delete(id);
  }
}

export class AttemptSourceRegistry {
  #map = new Map<string, AttemptSource>();

  /** Replaces all sources. */
  update(sources: AttemptSource[]): void {
    // If two sources have the same key, the later one wins. `DocumentPreloadingData.mergePrevious`
    // relies on this.
    this.#map = new Map(sources.map(source => [attemptId(source.key), source]));
  }

  getById(id: string): AttemptSource | null {
    return this.#map.get(id) ?? null;
  }

  [Symbol.iterator](): Iterator<[string, AttemptSource]> {
    return this.#map.entries();
  }
}

export class PreloadingAttemptRegistry {
  #map = new Map<string, ReportedAttempt>();
  /**
   * Maps a pipeline to the attempt id for each action. As only ids are stored, a lookup finds the
   * latest report.
   */
  readonly #pipelines = new Map<string, Map<PreloadingAction, string>>();

  getById(id: string, sources: AttemptSourceRegistry): PreloadingAttempt | null {
    const attempt = this.#map.get(id);
    const source = sources.getById(id);
    // An attempt without a source is still returned, with empty lists of causes.
    return attempt ? {...attempt, ruleSetIds: source?.ruleSetIds ?? [], nodeIds: source?.nodeIds ?? []} : null;
  }

  /** A prefetch that only prepares a prerender is represented by that prerender. */
  isAttemptRepresentative({action, pipelineId}: ReportedAttempt): boolean {
    // In a pipeline with both actions, the prefetch gives false and the prerender true. A prefetch
    // alone in its pipeline, or without one, gives true.
    return action === 'Prerender' || pipelineId === null || !this.#pipelines.get(pipelineId)?.has('Prerender');
  }

  /**
   * Without a rule set id, the attempts of all rule sets are returned.
   */
  getAllRepresentative(ruleSetId: string | null, sources: AttemptSourceRegistry): Array<WithId<PreloadingAttempt>> {
    return [...this.#map.keys()]
      .map(id => ({id, value: this.getById(id, sources) as PreloadingAttempt}))
      .filter(({value}) => (!ruleSetId || value.ruleSetIds.includes(ruleSetId)) && this.isAttemptRepresentative(value));
  }

  getPipeline(pipelineId: string, sources: AttemptSourceRegistry): Map<PreloadingAction, PreloadingAttempt> | null {
    const pipeline = this.#pipelines.get(pipelineId);
    // The cast holds because each id in a pipeline is also in `#map`: `upsert` adds to both, and
    // `#replace` rebuilds both.
    return pipeline
      ? new Map([...pipeline].map(([action, id]) => [action, this.getById(id, sources) as PreloadingAttempt]))
      : null;
  }

  upsert(attempt: ReportedAttempt): void {
    const id = attemptId(attempt.key);
    this.#map.set(id, attempt);
    this.#addToPipeline(id, attempt);
  }

  maybeRegisterNotTriggered(sources: AttemptSourceRegistry): void {
    for (const [id, {key}] of sources) {
      // An existing report is never overwritten. The placeholder has no pipeline, so that index
      // needs no update, and a later `upsert` with the same key replaces it.
      if (!this.#map.has(id)) {
        const base = {key, pipelineId: null, status: 'NotTriggered'} as const;
        this.#map.set(
          id,
          key.action === 'Prefetch'
            ? {...base, action: 'Prefetch', prefetchStatus: null, requestId: ''}
            : {
                ...base,
                action: 'Prerender',
                prerenderStatus: null,
                disallowedMojoInterface: null,
                mismatchedHeaders: null,
              },
        );
      }
    }
  }

  cleanUpRemovedAttempts(sources: AttemptSourceRegistry): void {
    // The pipelines are rebuilt as well. Otherwise a removed prerender would go on hiding its
    // prefetch.
    this.#replace([...this.#map].filter(([id]) => sources.getById(id)));
  }

  /** If both registries have a report about an attempt, the one of this registry is kept. */
  mergePrevious(previous: PreloadingAttemptRegistry): void {
    // For equal ids, a `Map` keeps the last value, so this registry's entries must come second.
    this.#replace([...previous.#map, ...this.#map]);
  }

  #replace(attempts: Array<[string, ReportedAttempt]>): void {
    this.#map = new Map(attempts);
    this.#pipelines.clear();
    for (const [id, attempt] of this.#map) {
      this.#addToPipeline(id, attempt);
    }
  }

  #addToPipeline(id: string, {pipelineId, action}: ReportedAttempt): void {
    if (pipelineId !== null) {
      // A pipeline has one attempt for each action; a later one takes the place of the earlier.
      this.#pipelines.set(pipelineId, (this.#pipelines.get(pipelineId) ?? new Map()).set(action, id));
    }
  }
}

/** Everything that a document asked to preload, and the results. */
export class DocumentPreloadingData {
  readonly ruleSets = new RuleSetRegistry();
  readonly preloadingAttempts = new PreloadingAttemptRegistry();
  readonly sources = new AttemptSourceRegistry();

  /** Adds another target's data about the same document. */
  mergePrevious(previous: DocumentPreloadingData): void {
    for (const {id, value} of previous.ruleSets.getAll()) {
      // A rule set that is already here is kept; only those with new ids are taken over.
      this.ruleSets.upsert(this.ruleSets.getById(id) ?? value);
    }
    // Own sources come last, so they win over previous ones with the same key.
    this.sources.update([...previous.sources, ...this.sources].map(([, source]) => source));
    this.preloadingAttempts.mergePrevious(previous.preloadingAttempts);
  }
}
