import type {Token} from 'marked';
import type {VureMetadata} from '#core/host/VureProtocol.ts';
import type {Source} from '../PromptBuilder.ts';

/** An answer, or the part of it that has arrived. */
export interface Insight {
  type: 'insight';
  /** Empty when the answer is no valid markdown. */
  tokens: Token[];
  validMarkdown: boolean;
  /** As the service wrote it. */
  explanation: string;
  sources: Source[];
  isPageReloadRecommended: boolean;
  metadata: VureMetadata;
  completed: boolean;
  timedOut?: boolean;
  /** The URLs that the answer cites, in the order of their numbers. */
  directCitationUrls: string[];
}

export type ConsoleInsightState =
  | {type: 'loading'; consentOnboardingCompleted: boolean}
  | Insight
  | {type: 'error' | 'consent-reminder' | 'setting-is-not-true' | 'not-logged-in' | 'sync-is-paused' | 'offline'};
