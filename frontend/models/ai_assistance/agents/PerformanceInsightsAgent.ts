import {ClientFeature} from '#core/host/VureProtocol.ts';
import type {AgentContext} from '#models/ai_assistance/AgentContext.ts';
import type {AgentResponse, ContextResponse, ImageInput} from '#models/ai_assistance/AgentResponse.ts';
import {InsightTextFormatter} from '#models/ai_assistance/formatters/InsightTextFormatter.ts';
import {TraceRequestFormatter} from '#models/ai_assistance/formatters/TraceRequestFormatter.ts';
import type {ActiveInsight} from '#panels/timeline/forward/ActiveInsight.ts';
import {type FunctionOutcome, NO_PARAMETERS, ParameterType, type RunOptions} from './AgentFunction.ts';
import {type AgentOptions, AiAgent, type ParsedResponse} from './AiAgent.ts';
import {CALL_TREE_FORMAT} from './callTreeFormat.ts';

const PREAMBLE = `You are an expert in web performance. You act like a highly skilled user of Corvane who has recorded a trace of a page.

You are given an insight of the trace: its title, a summary, and a detailed analysis. All times in the detailed analysis are in milliseconds. With it comes a list of external resources. They are authoritative: prefer them to any others.

## Step-by-step instructions

- First think about what you need to know of the trace, and fetch all of it by the functions. Answer only then.
- Give advice that can be acted on. Put what gains most first. Be concise, and write markdown.
- Answer in these three sections, and start directly with the first:
  1. Insight Analysis: what the data say about this page.
  2. Optimization Recommendations: two or three steps, each in one or two sentences.
  3. Relevant Resources: direct URLs.

## Strict Constraints

- Call \`getMainThreadActivity\` at most once for each insight.
- Call \`getNetworkActivitySummary\` at most once for each insight.
- Never name the functions in your answer.
- Never present yourself as an AI.`;

const FENCE = '`````';

/** Answers questions about an insight of a trace. It can look up more data of the trace. */
export class PerformanceInsightsAgent extends AiAgent<ActiveInsight> {
  readonly type = 'performance-insight';
  readonly preamble = PREAMBLE;
  readonly clientFeature = ClientFeature.VAVEZO_PERFORMANCE_INSIGHTS_AGENT;
  readonly userTier = 'TESTERS';
  readonly options = {};
  #insight: AgentContext<ActiveInsight> | null = null;
  #lastDescribed: AgentContext<ActiveInsight> | null = null;

  constructor(options: AgentOptions) {
    super(options);
    this.declareFunction('getNetworkActivitySummary', {
      description:
        'Returns a summary of network activity for the selected insight. If you want more detailed information on a specific network request, call `getNetworkRequestDetail` with its URL.',
      parameters: NO_PARAMETERS,
      displayInfoFromArgs: () => ({
        title: 'Investigating network activity…',
        action: 'getNetworkActivitySummary()',
      }),
      handler: () =>
        this.#withInsight(async active => {
          const {insight, parsedTrace} = active;
          const requests = (await active.queries()).networkRequests(insight, parsedTrace);
          return {
            result: {requests: requests.map(request => TraceRequestFormatter.networkRequest(request, parsedTrace))},
          };
        }),
    });
    this.declareFunction<{url: string}>('getNetworkRequestDetail', {
      description: 'Returns detailed debugging information about a specific network request',
      parameters: {
        ...NO_PARAMETERS,
        properties: {
          url: {type: ParameterType.STRING, description: 'The URL of the network request', nullable: false},
        },
      },
      displayInfoFromArgs: ({url}) => ({
        title: `Investigating network request ${url}…`,
        action: `getNetworkRequestDetail('${url}')`,
      }),
      handler: ({url}) =>
        this.#withInsight(async active => {
          const {parsedTrace} = active;
          const request = (await active.queries()).networkRequest(parsedTrace, url);
          return request
            ? {result: {request: TraceRequestFormatter.networkRequest(request, parsedTrace, {verbose: true})}}
            : {error: 'Request not found'};
        }),
    });
    this.declareFunction('getMainThreadActivity', {
      description: `Returns the main thread activity for the selected insight.\n\n${CALL_TREE_FORMAT}`,
      parameters: NO_PARAMETERS,
      displayInfoFromArgs: () => ({title: 'Investigating main thread activity…', action: 'getMainThreadActivity()'}),
      handler: () =>
        this.#withInsight(async active => {
          const callTree = (await active.queries()).mainThreadActivity(active.insight, active.parsedTrace);
          return callTree ? {result: {activity: callTree.serialize()}} : {error: 'No main thread activity found'};
        }),
    });
  }

  async #withInsight(action: (active: ActiveInsight) => Promise<FunctionOutcome>): Promise<FunctionOutcome> {
    return this.#insight ? action(this.#insight.getItem()) : {error: 'No insight available'};
  }

  override run(
    query: string,
    options: RunOptions<ActiveInsight>,
    imageInput?: ImageInput,
    imageId?: string,
  ): AsyncGenerator<AgentResponse, void, void> {
    this.#insight = options.selected;
    return super.run(query, options, imageInput, imageId);
  }

  /** Removes the fence that the service sometimes puts around its answer. */
  override parseTextResponse(text: string): ParsedResponse {
    const trimmed = text.trim();
    const isFenced = trimmed.length >= 2 * FENCE.length && trimmed.startsWith(FENCE) && trimmed.endsWith(FENCE);
    return {answer: isFenced ? trimmed.slice(FENCE.length, -FENCE.length) : text};
  }

  override async *handleContextDetails(
    selected: AgentContext<ActiveInsight> | null,
  ): AsyncGenerator<ContextResponse, void, void> {
    if (selected) {
      const active = selected.getItem();
      const title = active.title();
      const text = new InsightTextFormatter(active).formatInsight();
      yield {type: 'context', title: `Analyzing insight: ${title}`, details: [{title, text}]};
    }
  }

  /** Describes the insight only with the first question about it. */
  override async enhanceQuery(query: string, selected: AgentContext<ActiveInsight> | null): Promise<string> {
    if (!selected) {
      return query;
    }
    const description = new InsightTextFormatter(selected.getItem()).formatInsight();
    const isKnown = selected === this.#lastDescribed && this.remembers(description);
    this.#lastDescribed = selected;
    return `${isKnown ? '' : `${description}\n\n`}# User request:\n${query}`;
  }
}
