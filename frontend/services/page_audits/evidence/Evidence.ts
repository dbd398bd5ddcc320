import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {AuditMode, Finding} from '#services/page_audits/AuditReport.ts';
import type {AccessibilityRule} from './checkAccessibility.ts';
import type {PageRecord} from './readPage.ts';
import type {TraceFacts} from './TraceFacts.ts';

export interface RequestRecord {
  url: string;
  type: string;
  /** 0 until there is a response. */
  status: number;
  /** By lower-case names. */
  headers: Record<string, string>;
}

/** The data that was gathered about a page, for the checks. */
export interface Evidence {
  mode: AuditMode;
  formFactor: 'mobile' | 'desktop';
  page: PageRecord;
  /** The last response of the main frame's document. Null if it wasn't recorded. */
  document: RequestRecord | null;
  requests: RequestRecord[];
  /** Errors in the page's log. */
  errors: Finding[];
  issues: Array<Protocol.Audits.InspectorIssue & {titles: string[]}>;
  unloadListeners: number;
  /** Null when the site has none. */
  robotsTxt: string | null;
  trace: TraceFacts | null;
  accessibility: AccessibilityRule[];
}
