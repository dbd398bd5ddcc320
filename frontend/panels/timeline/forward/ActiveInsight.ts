import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import type {InsightModel} from '#models/trace/insights/Types.ts';

/** A flavor of the context: the insight that the user has asked the assistant about. */
export class ActiveInsight {
  readonly insight: InsightModel;
  readonly parsedTrace: ParsedTrace;

  constructor(insight: InsightModel, parsedTrace: ParsedTrace) {
    this.insight = insight;
    this.parsedTrace = parsedTrace;
  }

  title(): string {
    return this.insight.title;
  }

  /** What can be asked about the trace around the insight. */
  async queries(): Promise<typeof import('#panels/timeline/utils/InsightAIContext.ts').AIQueries> {
    return (await import('#panels/timeline/utils/InsightAIContext.ts')).AIQueries;
  }
}
