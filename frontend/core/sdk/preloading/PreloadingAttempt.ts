import type * as Protocol from '#core/protocol_client/protocol.ts';

/** "NotTriggered" means that the page has a candidate but the browser hasn't reported anything about it yet. */
export type PreloadingStatus = 'NotTriggered' | Protocol.Preload.PreloadingStatus;

/** All kinds of prerendering count as "Prerender". The key of an attempt has the exact kind. */
export type PreloadingAction = 'Prefetch' | 'Prerender';

interface AttemptBase {
  key: Protocol.Preload.PreloadingAttemptKey;
  pipelineId: string | null;
  status: PreloadingStatus;
}

interface ReportedPrefetch extends AttemptBase {
  action: 'Prefetch';
  prefetchStatus: Protocol.Preload.PrefetchStatus | null;
  requestId: string;
}

interface ReportedPrerender extends AttemptBase {
  action: 'Prerender';
  prerenderStatus: Protocol.Preload.PrerenderFinalStatus | null;
  disallowedMojoInterface: string | null;
  mismatchedHeaders: Protocol.Preload.PrerenderMismatchedHeaders[] | null;
}

type Causes = Pick<Protocol.Preload.PreloadingAttemptSource, 'ruleSetIds' | 'nodeIds'>;

export type ReportedAttempt = ReportedPrefetch | ReportedPrerender;
export type PrefetchAttempt = ReportedPrefetch & Causes;
export type PrerenderAttempt = ReportedPrerender & Causes;
/** An attempt with the rule sets and links that caused it. */
export type PreloadingAttempt = PrefetchAttempt | PrerenderAttempt;

export interface WithId<T> {
  id: string;
  value: T;
}

export function attemptId({
  loaderId,
  action,
  url,
  targetHint,
  formSubmission,
}: Protocol.Preload.PreloadingAttemptKey): string {
  return JSON.stringify([loaderId, action, url, targetHint, Boolean(formSubmission)]);
}
