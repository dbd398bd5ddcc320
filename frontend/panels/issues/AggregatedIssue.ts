/*
 * Merges issues of the same code into one object that can stand in for a single issue. Data comes
 * in through addInstance(), which counts the issue, raises the kind and files the affected
 * resources in maps whose keys drop duplicates. Category, description and hidden state are taken
 * from the first instance. Details that exist only for one class of issue are reached through the
 * instances themselves, which are kept by class.
 */
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {Issue, type IssueCategory, type IssueKind, unionIssueKind} from '#models/issues_manager/Issue.ts';
import {AttributionReportingIssue} from '#models/issues_manager/kinds/AttributionReportingIssue.ts';
import {ContentSecurityPolicyIssue} from '#models/issues_manager/kinds/ContentSecurityPolicyIssue.ts';
import {CookieDeprecationMetadataIssue} from '#models/issues_manager/kinds/CookieDeprecationMetadataIssue.ts';
import {CorsIssue} from '#models/issues_manager/kinds/CorsIssue.ts';
import {DeprecationIssue} from '#models/issues_manager/kinds/DeprecationIssue.ts';
import {GenericIssue} from '#models/issues_manager/kinds/GenericIssue.ts';
import {HeavyAdIssue} from '#models/issues_manager/kinds/HeavyAdIssue.ts';
import {LowTextContrastIssue} from '#models/issues_manager/kinds/LowTextContrastIssue.ts';
import {MixedContentIssue} from '#models/issues_manager/kinds/MixedContentIssue.ts';
import {PartitioningBlobURLIssue} from '#models/issues_manager/kinds/PartitioningBlobURLIssue.ts';
import {QuirksModeIssue} from '#models/issues_manager/kinds/QuirksModeIssue.ts';
import {SelectElementAccessibilityIssue} from '#models/issues_manager/kinds/SelectElementAccessibilityIssue.ts';
import {SharedArrayBufferIssue} from '#models/issues_manager/kinds/SharedArrayBufferIssue.ts';
import type {MarkdownIssueDescription} from '#models/issues_manager/MarkdownIssueDescription.ts';

/**
 * Given to JSON.stringify as its replacer, which then writes only these properties, at every depth
 * and in this order. Details with equal values thus get equal keys, in whatever order their
 * properties were set. Properties of nested objects must be listed too, or the nested object would
 * be written as {}.
 */
const BLOCKED_RESPONSE_FIELDS = ['parentFrame', 'blockedFrame', 'requestId', 'frameId', 'reason', 'request'];

/** All issues of one code, with each resource that they affect named once. It only grows. */
export class AggregatedIssue extends Issue {
  readonly #key: string;
  #count = 0;
  /**
   * Undefined until the first addInstance(). Later instances do not replace it.
   */
  #representative?: Issue;
  /**
   * The start value for unionIssueKind(), and what an aggregate without instances reports.
   */
  #kind: IssueKind = 'Improvement';
  readonly #cookies = new Map<string, {cookie: Protocol.Audits.AffectedCookie; hasRequest: boolean}>();
  readonly #rawCookieLines = new Map<string, {rawCookieLine: string; hasRequest: boolean}>();
  /** Keyed by request id. A request without an id is its own key. */
  readonly #requests = new Map<unknown, Protocol.Audits.AffectedRequest>();
  readonly #sources = new Map<string, Protocol.Audits.SourceCodeLocation>();
  readonly #trackingSites = new Set<string>();
  readonly #blockedResponses = new Map<string, Protocol.Audits.BlockedByResponseIssueDetails>();
  /**
   * Keyed by constructor, so that a getter can ask with the class itself.
   */
  readonly #instancesByClass = new Map<unknown, Set<Issue>>();

  constructor(code: string, aggregationKey: string) {
    super(code);
    this.#key = aggregationKey;
  }

  addInstance(issue: Issue): void {
    // Every call counts, even if the issue brings no new resource. Three issues about the same
    // cookie give a count of 3 and one cookie.
    this.#count++;
    this.#representative ??= issue;
    this.#kind = unionIssueKind(this.#kind, issue.getKind());
    // Tells whether this issue names a request at all. The requests must be read before the
    // cookies and cookie lines, which store the flag.
    let hasRequest = false;
    for (const request of issue.requests()) {
      hasRequest = true;
      // A Map compares objects by identity, so each new {} is a key of its own and requests
      // without an id are never merged. Of two requests with the same id, the first is kept.
      getWithDefault(this.#requests, request.requestId ?? {}, () => request);
    }
    for (const cookie of issue.cookies()) {
      // Domain, path and name identify a cookie, as in "a.test;/;id". A known entry is left as it
      // is, so the first issue that names the cookie also decides its hasRequest.
      getWithDefault(this.#cookies, `${cookie.domain};${cookie.path};${cookie.name}`, () => ({cookie, hasRequest}));
    }
    for (const rawCookieLine of issue.rawCookieLines()) {
      getWithDefault(this.#rawCookieLines, rawCookieLine, () => ({rawCookieLine, hasRequest}));
    }
    for (const site of issue.trackingSites()) {
      this.#trackingSites.add(site);
    }
    for (const source of issue.sources()) {
      // Two objects may describe the same place, so their text serves as the key. Setting a known
      // key again keeps its position in the map.
      this.#sources.set(JSON.stringify(source), source);
    }
    for (const details of issue.getBlockedByResponseDetails()) {
      this.#blockedResponses.set(JSON.stringify(details, BLOCKED_RESPONSE_FIELDS), details);
    }
    // This is the exact class of the issue. An instance of a subclass would be filed under the
    // subclass and not be found through its parent.
    this.#instancesOf(issue.constructor).add(issue);
  }

  /**
   * Makes the set on first use, so that a getter returns an empty set rather than undefined. The
   * set is live and goes on filling with later instances. The cast holds because addInstance()
   * files an issue under its own constructor only.
   */
  #instancesOf<T extends Issue>(kind: {prototype: T}): Set<T> {
    return getWithDefault(this.#instancesByClass, kind, () => new Set()) as Set<T>;
  }

  aggregationKey(): string {
    return this.#key;
  }

  /**
   * No single key fits several merged issues. An aggregate is identified by aggregationKey().
   */
  primaryKey(): string {
    throw new Error('This should never be called');
  }

  getAggregatedIssuesCount(): number {
    return this.#count;
  }

  /** The most severe of its instances. */
  getKind(): IssueKind {
    return this.#kind;
  }

  getCategory(): IssueCategory {
    return this.#representative?.getCategory() ?? 'Other';
  }

  getDescription(): MarkdownIssueDescription | null {
    return this.#representative?.getDescription() ?? null;
  }

  /**
   * IssueAggregator puts hidden and visible issues into different aggregates, so the first
   * instance speaks for the others as they were when added.
   */
  override isHidden(): boolean {
    return this.#representative?.isHidden() ?? false;
  }

  override setHidden(_isHidden: boolean): void {
    throw new Error('Should not call setHidden on aggregatedIssue');
  }

  override cookies(): Protocol.Audits.AffectedCookie[] {
    return Array.from(this.#cookies.values(), ({cookie}) => cookie);
  }

  cookiesWithRequestIndicator(): Array<{cookie: Protocol.Audits.AffectedCookie; hasRequest: boolean}> {
    return [...this.#cookies.values()];
  }

  getRawCookieLines(): Array<{rawCookieLine: string; hasRequest: boolean}> {
    return [...this.#rawCookieLines.values()];
  }

  override requests(): Protocol.Audits.AffectedRequest[] {
    return [...this.#requests.values()];
  }

  override sources(): Protocol.Audits.SourceCodeLocation[] {
    return [...this.#sources.values()];
  }

  /**
   * Returns the set itself and not a copy, so sites that are added later show up in it.
   */
  getBounceTrackingSites(): Iterable<string> {
    return this.#trackingSites;
  }

  override getBlockedByResponseDetails(): Protocol.Audits.BlockedByResponseIssueDetails[] {
    return [...this.#blockedResponses.values()];
  }

  getCookieDeprecationMetadataIssues(): Set<CookieDeprecationMetadataIssue> {
    return this.#instancesOf(CookieDeprecationMetadataIssue);
  }

  getMixedContentIssues(): Set<MixedContentIssue> {
    return this.#instancesOf(MixedContentIssue);
  }

  getHeavyAdIssues(): Set<HeavyAdIssue> {
    return this.#instancesOf(HeavyAdIssue);
  }

  getCspIssues(): Set<ContentSecurityPolicyIssue> {
    return this.#instancesOf(ContentSecurityPolicyIssue);
  }

  getDeprecationIssues(): Set<DeprecationIssue> {
    return this.#instancesOf(DeprecationIssue);
  }

  getSharedArrayBufferIssues(): Set<SharedArrayBufferIssue> {
    return this.#instancesOf(SharedArrayBufferIssue);
  }

  getLowContrastIssues(): Set<LowTextContrastIssue> {
    return this.#instancesOf(LowTextContrastIssue);
  }

  getCorsIssues(): Set<CorsIssue> {
    return this.#instancesOf(CorsIssue);
  }

  getQuirksModeIssues(): Set<QuirksModeIssue> {
    return this.#instancesOf(QuirksModeIssue);
  }

  getAttributionReportingIssues(): Set<AttributionReportingIssue> {
    return this.#instancesOf(AttributionReportingIssue);
  }

  getGenericIssues(): Set<GenericIssue> {
    return this.#instancesOf(GenericIssue);
  }

  getSelectElementAccessibilityIssues(): Set<SelectElementAccessibilityIssue> {
    return this.#instancesOf(SelectElementAccessibilityIssue);
  }

  getPartitioningBlobURLIssues(): Set<PartitioningBlobURLIssue> {
    return this.#instancesOf(PartitioningBlobURLIssue);
  }
}
