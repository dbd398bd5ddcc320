import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {ContrastIssue, UnusedDeclaration} from '#models/css_overview/OverviewData.ts';

/** All entries of a list are of the same kind. */
export type DetailsEntry =
  {nodeId: Protocol.DOM.BackendNodeId} | UnusedDeclaration | ContrastIssue | Protocol.CSS.CSSMedia;

/** The details of an item of the report. */
export interface PopulateNodesPayload {
  type: 'contrast' | 'color' | 'unused-declarations' | 'media-queries' | 'font-info';
  /** Unique in a report. */
  id: string;
  title: string;
  nodes: readonly DetailsEntry[];
}
