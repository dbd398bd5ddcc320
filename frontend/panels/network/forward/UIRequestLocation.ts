/*
 * Describes a place within a network request, so that other code can point to a header, a match in
 * the body or URL, or a tab. Each static method of UIRequestLocation fills in only its own part of
 * a Place, and the private constructor gives the remaining fields their defaults. The result is
 * plain data and opens nothing by itself.
 */
import type {NameValue, NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import type {SearchMatch} from '#models/text_utils/ContentProvider.ts';

/** The sections of a request's Headers tab. */
export const UIHeaderSection = Object.freeze({
  GENERAL: 'General',
  REQUEST: 'Request',
  RESPONSE: 'Response',
  EARLY_HINTS: 'EarlyHints',
});
/**
 * The union of the object's values, so a new entry above extends the type without further changes.
 * Plain literals such as 'Request' fit it as well.
 */
export type UIHeaderSection = (typeof UIHeaderSection)[keyof typeof UIHeaderSection];

/** The tabs of a request's details. */
export const UIRequestTabs = Object.freeze({
  HEADERS_COMPONENT: 'headers-component',
  PAYLOAD: 'payload',
  PREVIEW: 'preview',
  RESPONSE: 'response',
  INITIATOR: 'initiator',
  TIMING: 'timing',
  COOKIES: 'cookies',
  WS_FRAMES: 'web-socket-frames',
  EVENT_SOURCE: 'eventSource',
  TRUST_TOKENS: 'trust-tokens',
});
export type UIRequestTabs = (typeof UIRequestTabs)[keyof typeof UIRequestTabs];

/**
 * Passed on only by the tab method; the other kinds of location have no say about the filter.
 */
export interface FilterOptions {
  clearFilter: boolean;
}

/**
 * All parts are optional, because each static method knows only one kind of place.
 */
interface Place {
  header?: {section: UIHeaderSection; header: NameValue};
  searchMatch?: SearchMatch;
  isUrlMatch?: boolean;
  tab?: UIRequestTabs;
  filterOptions?: FilterOptions;
}

/** A location within a request. Revealing it opens the Network panel there. */
export class UIRequestLocation {
  readonly request: NetworkRequest;
  /**
   * Set by requestHeaderMatch, responseHeaderMatch and header; null for the other kinds.
   */
  readonly header: {section: UIHeaderSection; header: NameValue} | null;
  readonly searchMatch: SearchMatch | null;
  readonly isUrlMatch: boolean;
  readonly tab?: UIRequestTabs;
  readonly filterOptions?: FilterOptions;

  /**
   * Private, so that locations come only from the methods below and mixtures such as a header
   * together with a tab don't arise.
   */
  private constructor(request: NetworkRequest, {header, searchMatch, isUrlMatch, tab, filterOptions}: Place) {
    this.request = request;
    // Missing parts become null or false, but tab and filterOptions stay undefined, so a strict
    // comparison with null would not work for those two.
    this.header = header ?? null;
    this.searchMatch = searchMatch ?? null;
    this.isUrlMatch = isUrlMatch ?? false;
    this.tab = tab;
    this.filterOptions = filterOptions;
  }

  static requestHeaderMatch(request: NetworkRequest, header: NameValue): UIRequestLocation {
    return new UIRequestLocation(request, {header: {section: 'Request', header}});
  }

  static responseHeaderMatch(request: NetworkRequest, header: NameValue): UIRequestLocation {
    return new UIRequestLocation(request, {header: {section: 'Response', header}});
  }

  static bodyMatch(request: NetworkRequest, searchMatch: SearchMatch): UIRequestLocation {
    return new UIRequestLocation(request, {searchMatch});
  }

  static urlMatch(request: NetworkRequest): UIRequestLocation {
    return new UIRequestLocation(request, {isUrlMatch: true});
  }

  /**
   * Unlike the two methods for header matches, this takes any section, EarlyHints included, and
   * needs only the header's name.
   */
  static header(request: NetworkRequest, section: UIHeaderSection, name: string): UIRequestLocation {
    return new UIRequestLocation(request, {header: {section, header: {name, value: ''}}});
  }

  /** Without options, the panel decides whether its filter stays. */
  static tab(request: NetworkRequest, tab: UIRequestTabs, filterOptions?: FilterOptions): UIRequestLocation {
    return new UIRequestLocation(request, {tab, filterOptions});
  }
}
