/*
 * Holds the network settings that apply to all targets and passes them on as protocol commands. A
 * setter stores its value, sends it to the agents of the known targets and may dispatch an event;
 * a target that comes later gets the stored values in modelAdded. Blocking lives in user settings
 * instead, whose change listeners recompute the URLs, so its setters send nothing themselves.
 * Interception works in two directions: patterns go out in a shared, deferred update, and paused
 * requests come in to be offered to the handlers in turn. One instance is shared and created on
 * first use.
 */
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {moduleSetting, type Setting, Settings} from '#core/common/settings/Settings.ts';
import {type LoadErrorDescription, load} from '#core/host/ResourceLoader.ts';
import {Multimap} from '#core/platform/MapUtilities.ts';
import {sprintf} from '#core/platform/StringUtilities.ts';
import type {FetchApi, NetworkApi} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {browserProduct, getVavezoVersion} from '#core/root/Runtime.ts';
import {NetworkManager} from '#core/sdk/ids.ts';
import type {SDKModelObserver} from '#core/sdk/target/TargetManager.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {connectionType, type NetworkConditions, NoThrottlingConditions} from './NetworkConditions.ts';
import type {NetworkRequest} from './NetworkRequest.ts';
import type {InterceptedRequest} from './RequestInterception.ts';

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  BLOCKED_PATTERNS_CHANGED: 'BlockedPatternsChanged',
  CONDITIONS_CHANGED: 'ConditionsChanged',
  USER_AGENT_CHANGED: 'UserAgentChanged',
  INTERCEPTORS_CHANGED: 'InterceptorsChanged',
  ACCEPTED_ENCODINGS_CHANGED: 'AcceptedEncodingsChanged',
  REQUEST_INTERCEPTED: 'RequestIntercepted',
  REQUEST_FULFILLED: 'RequestFulfilled',
});

export interface EventTypes {
  BlockedPatternsChanged: undefined;
  ConditionsChanged: undefined;
  UserAgentChanged: undefined;
  CustomUserAgentChanged: undefined;
  InterceptorsChanged: undefined;
  AcceptedEncodingsChanged: undefined;
  /** The id of the answered request. */
  RequestIntercepted: string;
  /** The URL of the fulfilled request. */
  RequestFulfilled: string;
}

export interface BlockedPattern {
  url: string;
  enabled: boolean;
}

/** May answer the request. An unanswered request is passed to the next handler. */
export type RequestInterceptor = (request: InterceptedRequest) => Promise<void>;

export interface CustomUserAgent {
  /** Empty without one. */
  userAgent: string;
  metadata: Protocol.Emulation.UserAgentMetadata | null;
}

export interface LoadedResource {
  success: boolean;
  content: string;
  errorDescription: LoadErrorDescription;
}

let instance: MultitargetNetworkManager | undefined;

/** The network settings for all targets, including later ones. */
export class MultitargetNetworkManager extends ObjectWrapper<EventTypes> implements SDKModelObserver<NetworkManager> {
  /** Unfinished main resources by id. A target may continue a request that another one started. */
  readonly inflightMainResourceRequests = new Map<string, NetworkRequest>();
  /**
   * Agents of the targets that exist now. Setters go through these sets, so an agent missing here
   * misses later changes.
   */
  readonly #networkAgents = new Set<NetworkApi>();
  readonly #fetchAgents = new Set<FetchApi>();
  #networkConditions = NoThrottlingConditions;

  #userAgentOverride = '';
  #acceptLanguage = '';
  #customUserAgentMetadata: Protocol.Emulation.UserAgentMetadata | null = null;
  #userAgentMetadata: Protocol.Emulation.UserAgentMetadata | null = null;
  #customUserAgent?: string;
  /**
   * Null means no override; an empty list is an override that accepts nothing but identity.
   */
  #customAcceptedEncodings: Protocol.Network.ContentEncoding[] | null = null;
  #extraHeaders?: Protocol.Network.Headers;

  readonly #blockingEnabledSetting = moduleSetting<boolean>('request-blocking-enabled');
  readonly #blockedPatternsSetting: Setting<BlockedPattern[]>;
  readonly #settingListeners: EventDescriptor[];
  /**
   * What the targets were last told to block: the URLs of enabled patterns, or nothing while
   * blocking is off. isBlocking() and modelAdded go by this list, not by the settings.
   */
  #blockedURLs: string[] = [];

  /**
   * One handler may have several patterns. Targets get only the patterns, so a paused request
   * doesn't tell which handler it is meant for, and the handlers have to be asked in turn.
   */
  readonly #interceptors = new Multimap<RequestInterceptor, Protocol.Fetch.RequestPattern>();
  #pendingInterceptionUpdate: Promise<void> | null = null;

  private constructor() {
    super();
    this.#blockedPatternsSetting = Settings.instance().createListSetting<BlockedPattern>('network-blocked-patterns', {
      url: 'string',
      enabled: 'boolean',
    });
    // The URLs are recomputed before the event, so that listeners already see the new state of
    // isBlocking().
    const onBlockingChanged = () => {
      this.updateBlockedPatterns();
      this.dispatchEventToListeners('BlockedPatternsChanged');
    };
    this.#settingListeners = [
      this.#blockingEnabledSetting.addChangeListener(onBlockingChanged),
      this.#blockedPatternsSetting.addChangeListener(onBlockingChanged),
    ];
    // Fills the URLs before targets are observed, because modelAdded sends them from there.
    this.updateBlockedPatterns();
    TargetManager.instance().observeModels(NetworkManager, this);
  }

  static instance({forceNew = false}: {forceNew?: boolean} = {}): MultitargetNetworkManager {
    if (forceNew) {
      MultitargetNetworkManager.dispose();
    }
    if (!instance) {
      instance = new MultitargetNetworkManager();
    }
    return instance;
  }

  /**
   * Detaches the instance from targets and settings, which would otherwise keep calling it beside
   * its successor. Does nothing without an instance.
   */
  static dispose(): void {
    if (instance) {
      TargetManager.instance().unobserveModels(NetworkManager, instance);
      removeEventListeners(instance.#settingListeners);
      instance = undefined;
    }
  }

  // ---- Targets

  modelAdded(networkManager: NetworkManager): void {
    const networkAgent = networkManager.target().networkAgent();
    const fetchAgent = networkManager.target().fetchAgent();
    // Each command goes out only if something was set, so with default settings a new target
    // receives none of them.
    if (this.#extraHeaders || this.isAcceptedEncodingOverrideSet()) {
      this.#sendExtraHeaders(networkAgent);
    }
    if (this.currentUserAgent() || this.#acceptLanguage) {
      void networkAgent.invoke_setUserAgentOverride(this.userAgentParameters());
    }
    if (this.#blockedURLs.length) {
      void networkAgent.invoke_setBlockedURLs({urls: this.#blockedURLs});
    }
    if (this.isIntercepting()) {
      void fetchAgent.invoke_enable({patterns: this.#interceptors.valuesArray()});
    }
    // A new target has no override that would need clearing, and some browsers don't know the command.
    if (this.isAcceptedEncodingOverrideSet()) {
      this.#sendAcceptedEncodings(networkAgent);
    }
    this.#networkAgents.add(networkAgent);
    this.#fetchAgents.add(fetchAgent);
    if (this.isThrottling()) {
      this.updateNetworkConditions(networkAgent);
    }
  }

  modelRemoved(networkManager: NetworkManager): void {
    for (const [requestId, request] of this.inflightMainResourceRequests) {
      if (request.networkManager === networkManager) {
        this.inflightMainResourceRequests.delete(requestId);
      }
    }
    // Relies on the target returning the same agent objects as in modelAdded, since a Set compares
    // objects by identity.
    this.#networkAgents.delete(networkManager.target().networkAgent());
    this.#fetchAgents.delete(networkManager.target().fetchAgent());
  }

  // ---- Throttling

  isThrottling(): boolean {
    // A negative speed means no limit, while 0 counts as throttling, as the offline conditions
    // need. A latency counts only above 0. So download -1, upload -1 and latency 100 is throttling
    // because of the latency alone.
    const {download, upload, latency} = this.#networkConditions;
    return download >= 0 || upload >= 0 || latency > 0;
  }

  isOffline(): boolean {
    // Both speeds must be 0. As -1 is truthy, unlimited conditions are not offline.
    return !this.#networkConditions.download && !this.#networkConditions.upload;
  }

  /** The object that was last set, not a copy. */
  networkConditions(): NetworkConditions {
    return this.#networkConditions;
  }

  setNetworkConditions(conditions: NetworkConditions): void {
    this.#networkConditions = conditions;
    for (const agent of this.#networkAgents) {
      this.updateNetworkConditions(agent);
    }
    this.dispatchEventToListeners('ConditionsChanged');
  }

  updateNetworkConditions(networkAgent: NetworkApi): void {
    const conditions = this.#networkConditions;
    // Ending the throttling needs a command of its own that resets the limits, or the target would
    // keep the former ones.
    if (!this.isThrottling()) {
      const unlimited = {offline: false, latency: 0, downloadThroughput: 0, uploadThroughput: 0};
      void networkAgent.invoke_emulateNetworkConditions(unlimited);
      return;
    }
    const {packetLoss, packetQueueLength, packetReordering} = conditions;
    // Negative values become 0, as in the command without limits above. An undefined packet loss
    // is passed on as undefined, since Math.max would make it NaN.
    void networkAgent.invoke_emulateNetworkConditions({
      offline: this.isOffline(),
      latency: conditions.latency,
      downloadThroughput: Math.max(0, conditions.download),
      uploadThroughput: Math.max(0, conditions.upload),
      packetLoss: packetLoss === undefined ? undefined : Math.max(0, packetLoss),
      packetQueueLength,
      packetReordering,
      connectionType: connectionType(conditions),
    });
  }

  // ---- Headers, user agent and encodings

  setExtraHTTPHeaders(headers: Protocol.Network.Headers): void {
    this.#extraHeaders = headers;
    for (const agent of this.#networkAgents) {
      this.#sendExtraHeaders(agent);
    }
  }

  /** Newer browsers don't know the command for the accepted encodings, but this header does the same. */
  #sendExtraHeaders(agent: NetworkApi): void {
    const encodings = this.#customAcceptedEncodings;
    // Spread last, this header wins over an extra header of the same spelling. Without an override
    // it is null, and spreading null adds nothing. The list gzip and br gives "gzip, br"; an empty
    // list joins to an empty string and so gives identity.
    const accepted = encodings && {'Accept-Encoding': encodings.join(', ') || 'identity'};
    void agent.invoke_setExtraHTTPHeaders({headers: {...this.#extraHeaders, ...accepted}});
  }

  /** The custom user agent if there is one, otherwise the override. Empty if there is neither. */
  currentUserAgent(): string {
    return this.#customUserAgent || this.#userAgentOverride;
  }

  userAgentOverride(): string {
    return this.#userAgentOverride;
  }

  /** Takes effect only when there is no custom user agent. */
  setUserAgentOverride(userAgent: string, userAgentMetadata: Protocol.Emulation.UserAgentMetadata | null): void {
    // New metadata for the same user agent string is still stored and sent, but dispatches no
    // event.
    const changed = this.#userAgentOverride !== userAgent;
    this.#userAgentOverride = userAgent;
    this.#userAgentMetadata = userAgentMetadata;
    if (!this.#customUserAgent) {
      this.updateUserAgentOverride();
    }
    if (changed) {
      this.dispatchEventToListeners('UserAgentChanged');
    }
  }

  setCustomUserAgentOverride(
    userAgent: string,
    userAgentMetadata: Protocol.Emulation.UserAgentMetadata | null = null,
  ): void {
    // An empty string ends the custom user agent: currentUserAgent() and userAgentParameters()
    // then fall back to the override and its metadata.
    this.#customUserAgent = userAgent;
    this.#customUserAgentMetadata = userAgentMetadata;
    this.updateUserAgentOverride();
    this.dispatchEventToListeners('CustomUserAgentChanged');
  }

  customUserAgent(): CustomUserAgent {
    return {userAgent: this.#customUserAgent ?? '', metadata: this.#customUserAgentMetadata};
  }

  /** Languages that pages report instead of the browser's, parted by commas. Empty if there are none. */
  get acceptLanguage(): string {
    return this.#acceptLanguage;
  }

  setAcceptLanguage(acceptLanguage: string): void {
    this.#acceptLanguage = acceptLanguage;
    this.updateUserAgentOverride();
  }

  updateUserAgentOverride(): void {
    for (const agent of this.#networkAgents) {
      void agent.invoke_setUserAgentOverride(this.userAgentParameters());
    }
  }

  userAgentParameters(): Protocol.Network.SetUserAgentOverrideRequest {
    // Metadata comes from the same source as the user agent string. A custom user agent without
    // metadata gets none, rather than that of the override, which belongs to another string.
    const metadata = this.#customUserAgent ? this.#customUserAgentMetadata : this.#userAgentMetadata;
    // The derived form factor stands before the spread, so form factors that the metadata brings
    // itself win. An empty language becomes undefined and is not sent as an override.
    return {
      userAgent: this.currentUserAgent(),
      userAgentMetadata: metadata ? {formFactors: [formFactorOf(metadata)], ...metadata} : undefined,
      acceptLanguage: this.#acceptLanguage || undefined,
    };
  }

  /** Replaces "Vavezo" before a version with the name of this browser, and "%s" with its version. */
  static patchUserAgentWithVavezoVersion(template: string): string {
    const {name, version} = browserProduct();
    // The name is replaced only where a placeholder or a digit follows the slash. The first %s
    // gets the full version and a second one the major version with a fixed rest: with
    // 120.0.6099.5, X/%s Y/%s becomes X/120.0.6099.5 Y/120.0.100.0. Without a known version the
    // template is returned with its placeholders.
    return version
      ? sprintf(template.replace(/\bVavezo(?=\/[%\d])/g, name), version, `${majorOf(version)}.0.100.0`)
      : template;
  }

  /**
   * Changes the passed object itself: brands get the major version, the full version gets the
   * whole one. Without brands or a known version nothing is changed, not even the full version.
   */
  static patchUserAgentMetadataWithVavezoVersion(metadata: Protocol.Emulation.UserAgentMetadata): void {
    const version = getVavezoVersion();
    if (!metadata.brands || !version) {
      return;
    }
    for (const brand of metadata.brands) {
      brand.version = brand.version.replace('%s', majorOf(version));
    }
    metadata.fullVersion = metadata.fullVersion?.replace('%s', version);
  }

  isAcceptedEncodingOverrideSet(): boolean {
    return this.#customAcceptedEncodings !== null;
  }

  setCustomAcceptedEncodingsOverride(encodings: Protocol.Network.ContentEncoding[]): void {
    this.#customAcceptedEncodings = encodings;
    this.updateAcceptedEncodingsOverride();
    this.dispatchEventToListeners('AcceptedEncodingsChanged');
  }

  clearCustomAcceptedEncodingsOverride(): void {
    this.#customAcceptedEncodings = null;
    this.updateAcceptedEncodingsOverride();
    this.dispatchEventToListeners('AcceptedEncodingsChanged');
  }

  updateAcceptedEncodingsOverride(): void {
    for (const agent of this.#networkAgents) {
      // The command and the header go together, so that clearing the override also sends the
      // headers again without Accept-Encoding.
      this.#sendAcceptedEncodings(agent);
      this.#sendExtraHeaders(agent);
    }
  }

  #sendAcceptedEncodings(agent: NetworkApi): void {
    const encodings = this.#customAcceptedEncodings;
    void (encodings ? agent.invoke_setAcceptedEncodings({encodings}) : agent.invoke_clearAcceptedEncodingsOverride());
  }

  // ---- Blocking

  /** A copy, in the user's order. */
  blockedPatterns(): BlockedPattern[] {
    return [...this.#blockedPatternsSetting.get()];
  }

  setBlockedPatterns(patterns: BlockedPattern[]): void {
    this.#blockedPatternsSetting.set(patterns);
  }

  blockingEnabled(): boolean {
    return this.#blockingEnabledSetting.get();
  }

  setBlockingEnabled(enabled: boolean): void {
    if (this.blockingEnabled() !== enabled) {
      this.#blockingEnabledSetting.set(enabled);
    }
  }

  isBlocking(): boolean {
    return this.#blockedURLs.length > 0;
  }

  updateBlockedPatterns(): void {
    const patterns = this.blockingEnabled() ? this.#blockedPatternsSetting.get() : [];
    const urls = patterns.filter(({enabled}) => enabled).map(({url}) => url);
    // With nothing blocked before or now, there is nothing to tell the targets. When the last URL
    // goes, the empty list must be sent once, or they would go on blocking.
    if (!urls.length && !this.#blockedURLs.length) {
      return;
    }
    this.#blockedURLs = urls;
    for (const agent of this.#networkAgents) {
      void agent.invoke_setBlockedURLs({urls});
    }
  }

  // ---- Interception

  isIntercepting(): boolean {
    return this.#interceptors.size > 0;
  }

  /** Replaces the handler's patterns. An empty list removes the handler. Settles when all targets have been updated. */
  setInterceptionHandlerForPatterns(
    patterns: Protocol.Fetch.RequestPattern[],
    handler: RequestInterceptor,
  ): Promise<void> {
    // The old patterns go first, so that the new list replaces them instead of adding to them. The
    // handlers change at once; only the command to the targets is deferred.
    this.#interceptors.deleteAll(handler);
    for (const pattern of patterns) {
      this.#interceptors.set(handler, pattern);
    }
    return this.updateInterceptionPatternsOnNextTick();
  }

  /** Registrations within one task share an update. */
  updateInterceptionPatternsOnNextTick(): Promise<void> {
    // The first call schedules a microtask, and later calls get the same promise until the update
    // starts and resets the field.
    this.#pendingInterceptionUpdate ??= Promise.resolve().then(() => this.updateInterceptionPatterns());
    return this.#pendingInterceptionUpdate;
  }

  async updateInterceptionPatterns(): Promise<void> {
    // Responses from the cache are never paused.
    const cacheDisabled = moduleSetting<boolean>('cache-disabled');
    if (!cacheDisabled.get()) {
      cacheDisabled.set(true);
    }
    // Reset before the patterns are read and the replies awaited, so that a registration made from
    // now on schedules its own update instead of relying on one that has missed it.
    this.#pendingInterceptionUpdate = null;
    const patterns = this.#interceptors.valuesArray();
    const replies = [...this.#fetchAgents].map(agent => agent.invoke_enable({patterns}));
    this.dispatchEventToListeners('InterceptorsChanged');
    await Promise.all(replies);
  }

  /** Asks the handlers one after another. If none answers, the request continues unchanged. */
  async requestIntercepted(interceptedRequest: InterceptedRequest): Promise<void> {
    for (const handler of this.#interceptors.keysArray()) {
      try {
        await handler(interceptedRequest);
      } catch (error) {
        // A failing handler must not leave the request paused, so its error is only logged.
        // Whether it had answered before it failed is still checked below.
        console.error(error);
      }
      const {networkRequest} = interceptedRequest;
      if (interceptedRequest.hasResponded() && networkRequest) {
        networkRequest.setWasIntercepted(true);
        this.dispatchEventToListeners('RequestIntercepted', networkRequest.requestId());
        return;
      }
    }
    if (!interceptedRequest.hasResponded()) {
      interceptedRequest.continueRequestWithoutChange();
    }
  }

  // ---- The browser

  clearBrowserCache(): void {
    for (const agent of this.#networkAgents) {
      void agent.invoke_clearBrowserCache();
    }
  }

  clearBrowserCookies(): void {
    for (const agent of this.#networkAgents) {
      void agent.invoke_clearBrowserCookies();
    }
  }

  async getCertificate(origin: string): Promise<string[]> {
    const target = TargetManager.instance().primaryPageTarget();
    // Without a primary page target this is undefined, and the result is an empty list.
    const certificate = await target?.networkAgent().invoke_getCertificate({origin});
    return certificate?.tableNames ?? [];
  }

  /** Loads a resource for the workbench in the same way as the inspected page would. */
  loadResource(url: string): Promise<LoadedResource> {
    const headers: Record<string, string> = {};
    const userAgent = this.currentUserAgent();
    if (userAgent) {
      headers['User-Agent'] = userAgent;
    }
    if (moduleSetting<boolean>('cache-disabled').get()) {
      headers['Cache-Control'] = 'no-cache';
    }
    const allowRemoteFilePaths = moduleSetting<boolean>('network.enable-remote-file-loading').get();
    // A failed load doesn't reject: the promise is resolved with success set to false and the
    // error description.
    return new Promise(resolve =>
      load(
        url,
        headers,
        (success, _headers, content, errorDescription) => resolve({success, content, errorDescription}),
        allowRemoteFilePaths,
      ),
    );
  }
}

/** Without one, the browser would report that of the computer on which it runs. */
function formFactorOf({mobile, platform}: Protocol.Emulation.UserAgentMetadata): string {
  // Mobile is tested first, so an Android phone is Mobile, and only an Android device that is not
  // mobile counts as a tablet.
  return mobile ? 'Mobile' : platform === 'Android' ? 'Tablet' : 'Desktop';
}

function majorOf(version: string): string {
  // The limit of 1 keeps just the part before the first dot: 120.0.6099.5 gives 120. Without a dot
  // the whole version is returned.
  return version.split('.', 1)[0];
}
