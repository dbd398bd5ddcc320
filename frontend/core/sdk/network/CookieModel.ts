import {Throttler} from '#core/common/async/Throttler.ts';
import type {EventTargetEvent} from '#core/common/events/EventTarget.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {Multimap} from '#core/platform/MapUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {experiments} from '#core/root/Runtime.ts';
import {NetworkManager, ResourceTreeModel} from '#core/sdk/ids.ts';
import type {ResourceTreeFrame} from '#core/sdk/page/ResourceTreeFrame.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {type Attribute, Cookie} from './Cookie.ts';

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({COOKIE_LIST_UPDATED: 'CookieListUpdated'});

export interface EventTypes {
  CookieListUpdated: undefined;
}

export interface BlockedReason {
  /** The attribute that caused it, if there is just one. */
  attribute: Attribute | null;
  uiString: string;
}

/** The cookies of the sites that a page uses, and the cookies that the browser refused. */
export class CookieModel extends SDKModel<EventTypes> {
  static readonly modelName = 'CookieModel';

  readonly #blockedCookies = new Map<string, Cookie>();
  readonly #cookieToBlockedReasons = new Map<Cookie, BlockedReason[]>();
  /** The documents whose requests brought the blocked cookies. */
  readonly #loaderIds = new WeakMap<Cookie, string>();
  readonly #refreshThrottler = new Throttler(300);
  #cookies = new Map<string, Cookie[]>();

  constructor(target: Target) {
    super(target);
    target.model(ResourceTreeModel)?.addEventListener('PrimaryPageChanged', this.#onPrimaryPageChanged, this);
    const networkManager = target.model(NetworkManager);
    networkManager?.addEventListener('ResponseReceived', this.#onNetworkActivity, this);
    networkManager?.addEventListener('LoadingFinished', this.#onNetworkActivity, this);
  }

  /**
   * Replaces an earlier one with the same key. It is kept until the page shows a document other than the one of the
   * given loader.
   */
  addBlockedCookie(cookie: Cookie, blockedReasons: BlockedReason[] | null, loaderId = ''): void {
    const key = cookie.key();
    this.#loaderIds.set(cookie, loaderId);
    const earlier = this.#blockedCookies.get(key);
    this.#blockedCookies.set(key, cookie);
    if (earlier) {
      this.#cookieToBlockedReasons.delete(earlier);
    }
    if (blockedReasons) {
      this.#cookieToBlockedReasons.set(cookie, blockedReasons);
    } else {
      this.#cookieToBlockedReasons.delete(cookie);
    }
  }

  removeBlockedCookie(cookie: Cookie): void {
    this.#blockedCookies.delete(cookie.key());
  }

  getCookieToBlockedReasonsMap(): ReadonlyMap<Cookie, BlockedReason[]> {
    return this.#cookieToBlockedReasons;
  }

  /**
   * The cookies of an origin, followed by all blocked ones. They are requested first if nobody listens to the model.
   */
  async getCookiesForDomain(origin: string, forceUpdate = false): Promise<Cookie[]> {
    if (!this.#isObserved() || forceUpdate) {
      await this.#refreshThrottled();
    }
    return [...(this.#cookies.get(origin) ?? []), ...this.#blockedCookies.values()];
  }

  /** Also those that the page doesn't use. Null after a failure. */
  async getAllCookies(): Promise<Cookie[] | null> {
    return (await this.target().networkAgent().invoke_getAllCookies()).cookies?.map(Cookie.fromProtocolCookie) ?? null;
  }

  /** Returns whether the browser accepted the cookie. The cookie must have a domain. */
  async saveCookie(cookie: Cookie): Promise<boolean> {
    const domain = cookie.domain() ?? '';
    const withSource = experiments.isEnabled('experimental-cookie-features');
    const sourceScheme = cookie.sourceScheme();
    const response = await this.target()
      .networkAgent()
      .invoke_setCookie({
        name: cookie.name(),
        value: cookie.value(),
        url: cookie.url() ?? undefined,
        // A cookie without a domain attribute is identified by its URL.
        domain: domain.startsWith('.') ? domain : '',
        path: cookie.path(),
        secure: cookie.secure(),
        httpOnly: cookie.httpOnly(),
        sameSite: cookie.sameSite(),
        expires: expiryOf(cookie),
        priority: cookie.priority(),
        partitionKey: partitionKeyOf(cookie),
        sourceScheme: withSource || sourceScheme === 'Unset' ? sourceScheme : undefined,
        sourcePort: withSource ? cookie.sourcePort() : undefined,
      });
    if (response.getError() || !response.success) {
      return false;
    }
    await this.#refreshThrottled();
    return true;
  }

  async deleteCookie(cookie: Cookie): Promise<void> {
    await this.deleteCookies([cookie]);
  }

  async deleteCookies(cookies: readonly Cookie[]): Promise<void> {
    const agent = this.target().networkAgent();
    // A blocked cookie is only forgotten, because the browser may store an older one with the same key.
    const blocked = new Set(cookies.filter(cookie => this.#blockedCookies.get(cookie.key()) === cookie));
    const stored = cookies.filter(cookie => !blocked.has(cookie));
    this.#forgetBlockedCookies(cookie => blocked.has(cookie));
    await Promise.all(
      stored.map(cookie =>
        agent.invoke_deleteCookies({
          name: cookie.name(),
          domain: cookie.domain(),
          path: cookie.path(),
          partitionKey: partitionKeyOf(cookie),
        }),
      ),
    );
    await this.#refreshThrottled();
  }

  /**
   * Deletes the cookies of an origin or all cookies, and the blocked ones. With a security origin, deletes only those
   * that match it.
   */
  async clear(origin?: string, securityOrigin?: string): Promise<void> {
    // Needed even while the model is observed, because cookies that scripts have set since the last refresh aren't
    // announced.
    await this.#refreshThrottled();
    const cookies = origin ? (this.#cookies.get(origin) ?? []) : [...this.#cookies.values()].flat();
    const all = [...cookies, ...this.#blockedCookies.values()];
    await this.deleteCookies(securityOrigin ? all.filter(cookie => cookie.matchesSecurityOrigin(securityOrigin)) : all);
    this.#forgetBlockedCookies(() => true);
  }

  #isObserved(): boolean {
    return Boolean(this.listeners?.size);
  }

  #forgetBlockedCookies(isForgotten: (cookie: Cookie) => boolean): void {
    for (const [key, cookie] of this.#blockedCookies) {
      if (isForgotten(cookie)) {
        this.#blockedCookies.delete(key);
        this.#cookieToBlockedReasons.delete(cookie);
      }
    }
  }

  #onPrimaryPageChanged({data: {frame}}: EventTargetEvent<{frame: ResourceTreeFrame}>): void {
    this.#forgetBlockedCookies(cookie => this.#loaderIds.get(cookie) !== frame.loaderId);
    this.#refresh().catch(error => console.error(error));
  }

  #onNetworkActivity(): void {
    if (this.#isObserved()) {
      void this.#refreshThrottled();
    }
  }

  #refreshThrottled(): Promise<void> {
    return this.#refreshThrottler.schedule(() => this.#refresh());
  }

  async #refresh(): Promise<void> {
    const agent = this.target().networkAgent();
    const urlsByOrigin = this.#resourceURLs();
    const cookies = new Map(
      await Promise.all(
        urlsByOrigin.keysArray().map(async (origin): Promise<[string, Cookie[]]> => {
          const response = await agent.invoke_getCookies({urls: [...urlsByOrigin.get(origin)]});
          if (!response.cookies) {
            throw new Error(`The cookies of ${origin} are not available: ${response.getError()}`);
          }
          return [origin, response.cookies.map(Cookie.fromProtocolCookie)];
        }),
      ),
    );
    const isChanged = !haveSameCookies(this.#cookies, cookies);
    this.#cookies = cookies;
    if (isChanged) {
      this.dispatchEventToListeners('CookieListUpdated');
    }
  }

  /** The URLs of the page's resources, by the origins of the documents that requested them. */
  #resourceURLs(): Multimap<string, string> {
    const urls = new Multimap<string, string>();
    const add = (documentURL: string, url: string) => {
      const document = ParsedURL.fromString(documentURL);
      if (document) {
        urls.set(document.securityOrigin(), url);
      }
    };
    const resourceTreeModel = this.target().model(ResourceTreeModel);
    const {mainFrame} = resourceTreeModel ?? {};
    const url = mainFrame?.unreachableUrl() || mainFrame?.url;
    if (url) {
      // Right after a navigation, the document is no resource yet.
      add(url, url);
    }
    resourceTreeModel?.forAllResources(resource => {
      add(resource.documentURL, resource.url);
      return false;
    });
    return urls;
  }
}

function haveSameCookies(before: ReadonlyMap<string, Cookie[]>, after: ReadonlyMap<string, Cookie[]>): boolean {
  const text = (cookie: Cookie) => `${cookie.key()} ${cookie.value()}`;
  return (
    before.size === after.size &&
    [...after].every(([origin, cookies]) => {
      const earlier = before.get(origin);
      const known = new Set(earlier?.map(text));
      return earlier?.length === cookies.length && cookies.every(cookie => known.has(text(cookie)));
    })
  );
}

/** In seconds since the epoch; undefined for a session cookie. */
function expiryOf(cookie: Cookie): number | undefined {
  const expires = cookie.expires();
  const milliseconds = typeof expires === 'number' ? expires : Date.parse(expires ?? '');
  return milliseconds > 0 ? Math.floor(milliseconds / 1000) : undefined;
}

function partitionKeyOf(cookie: Cookie): Protocol.Network.CookiePartitionKey | undefined {
  return cookie.partitionKeyOpaque() ? undefined : (cookie.partitionKey() ?? undefined);
}
