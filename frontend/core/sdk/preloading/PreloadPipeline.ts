import type {PrefetchAttempt, PreloadingAction, PreloadingAttempt, PrerenderAttempt} from './PreloadingAttempt.ts';

/** The prefetch and the prerender of one speculation. At least one of them exists. */
export class PreloadPipeline {
  readonly #attempts: ReadonlyMap<PreloadingAction, PreloadingAttempt>;

  constructor(attempts: ReadonlyMap<PreloadingAction, PreloadingAttempt>) {
    if (!attempts.size) {
      throw new Error('unreachable');
    }
    this.#attempts = attempts;
  }

  static newFromAttemptsForTesting(attempts: PreloadingAttempt[]): PreloadPipeline {
    return new PreloadPipeline(new Map(attempts.map(attempt => [attempt.action, attempt])));
  }

  /** The attempt that the page asked for. Before a prerender, the browser may add a prefetch of its own. */
  getOriginallyTriggered(): PreloadingAttempt {
    return (this.getPrerender() ?? this.getPrefetch()) as PreloadingAttempt;
  }

  getPrefetch(): PrefetchAttempt | null {
    return (this.#attempts.get('Prefetch') as PrefetchAttempt | undefined) ?? null;
  }

  getPrerender(): PrerenderAttempt | null {
    return (this.#attempts.get('Prerender') as PrerenderAttempt | undefined) ?? null;
  }

  getAttempts(): PreloadingAttempt[] {
    return [this.getPrefetch(), this.getPrerender()].filter(attempt => attempt !== null);
  }
}
