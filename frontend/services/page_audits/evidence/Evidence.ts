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

/** What was gathered of a page, for the checks to judge. */
export interface Evidence {
  mode: AuditMode;
  formFactor: 'mobile' | 'desktop';
  page: PageRecord;
  /** The last that the main frame's document came with; null when it was not recorded. */
  document: RequestRecord | null;
  requests: RequestRecord[];
  /** Errors in the page's log. */
  errors: Finding[];
  issues: Protocol.Audits.InspectorIssue[];
  unloadListeners: number;
  /** Null when the site has none. */
  robotsTxt: string | null;
  trace: TraceFacts | null;
  accessibility: AccessibilityRule[];
}
