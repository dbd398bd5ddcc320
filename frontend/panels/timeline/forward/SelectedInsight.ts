import type {InsightModel} from '#models/trace/insights/Types.ts';

export interface ActiveSidebarInsight {
  model: InsightModel;
  insightSetKey: string;
}

/** A flavor of the context while an insight is open. */
export class SelectedInsight {
  readonly insight: ActiveSidebarInsight;

  constructor(insight: ActiveSidebarInsight) {
    this.insight = insight;
  }
}
