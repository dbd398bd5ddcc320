/*
 * Makes a performance insight usable as a chat context, with the origin worked out from its trace.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {AgentContext} from '#models/ai_assistance/AgentContext.ts';
import type {ActiveInsight} from '#panels/timeline/forward/ActiveInsight.ts';
import {createPerformanceIcon} from './createPerformanceIcon.ts';

export class InsightContext extends AgentContext<ActiveInsight> {
  readonly #insight: ActiveInsight;

  constructor(insight: ActiveInsight) {
    super();
    this.#insight = insight;
  }

  /** The origin of the page in the insight's navigation. */
  getOrigin(): string {
    const {insight, parsedTrace} = this.#insight;
    const {Meta} = parsedTrace;
    // An insight without a navigation id, or with an id the map lacks, falls back to the main
    // frame's URL below.
    const navigation = insight.navigationId ? Meta.navigationsByNavigationId.get(insight.navigationId) : undefined;
    const url = navigation?.args.data?.documentLoaderURL || Meta.mainFrameURL;
    // Without a usable origin the start of the trace identifies it: a minimum of 500 gives
    // trace-500.
    return ParsedURL.extractOrigin(url) || `trace-${Meta.traceBounds.min}`;
  }

  getItem(): ActiveInsight {
    return this.#insight;
  }

  getIcon(): HTMLElement {
    return createPerformanceIcon();
  }

  getTitle(): string {
    return this.#insight.title();
  }
}
