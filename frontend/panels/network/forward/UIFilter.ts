/** The keys of the Network panel's text filter. */
export const FilterType = Object.freeze({
  Domain: 'domain',
  HasResponseHeader: 'has-response-header',
  HasOverrides: 'has-overrides',
  ResponseHeaderValueSetCookie: 'response-header-set-cookie',
  Is: 'is',
  LargerThan: 'larger-than',
  Method: 'method',
  MimeType: 'mime-type',
  MixedContent: 'mixed-content',
  Priority: 'priority',
  Scheme: 'scheme',
  SetCookieDomain: 'set-cookie-domain',
  SetCookieName: 'set-cookie-name',
  SetCookieValue: 'set-cookie-value',
  ResourceType: 'resource-type',
  CookieDomain: 'cookie-domain',
  CookieName: 'cookie-name',
  CookiePath: 'cookie-path',
  CookieValue: 'cookie-value',
  StatusCode: 'status-code',
  Url: 'url',
});
export type FilterType = (typeof FilterType)[keyof typeof FilterType];

export interface Filter {
  /** Null searches the whole URL for the value. */
  filterType: FilterType | null;
  filterValue?: string;
}

/** Revealing it opens the Network panel with only these filters. */
export class UIRequestFilter {
  readonly filters: Filter[];

  constructor(filters: Filter[]) {
    this.filters = filters;
  }

  static filters(filters: Filter[]): UIRequestFilter {
    return new UIRequestFilter(filters);
  }
}

/** The same with one filter text, as extensions provide it. */
export class RevealableNetworkRequestFilter {
  readonly filter: string;

  constructor(filter: string) {
    this.filter = filter;
  }
}
