/*
 * Connects one target to the requests that it reports. The constructor registers two dispatchers
 * with the target, sends it the stored cache, service worker and cookie settings, and tells it to
 * start reporting. Reports about requests go to the NetworkDispatcher, which also answers the
 * lookups by id, URL or loader. Paused requests go to the FetchDispatcher, which joins them with
 * the request known under the same network id and passes them to the MultitargetNetworkManager.
 * Later changes of the settings are sent on by listeners, which last until the manager is
 * disposed.
 */
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {moduleSetting, type Setting, Settings} from '#core/common/settings/Settings.ts';
import type {
  FetchApi,
  NetworkApi,
  FetchDispatcher as ProtocolFetchDispatcher,
} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {hostConfig} from '#core/root/Runtime.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {MultitargetNetworkManager} from './MultitargetNetworkManager.ts';
import {connectionType} from './NetworkConditions.ts';
import {NetworkDispatcher} from './NetworkDispatcher.ts';
import type {NetworkRequest} from './NetworkRequest.ts';
import {prepareNodeProcess} from './prepareNodeProcess.ts';
import {InterceptedRequest} from './RequestInterception.ts';
import * as Backend from './requestBackend.ts';

/**
 * Each name here is also a key of EventTypes below, which gives the payload. A new event has to be
 * added to both.
 */
export const Events = Object.freeze({
  RequestStarted: 'RequestStarted',
  RequestUpdated: 'RequestUpdated',
  RequestFinished: 'RequestFinished',
  RequestUpdateDropped: 'RequestUpdateDropped',
  ResponseReceived: 'ResponseReceived',
  MessageGenerated: 'MessageGenerated',
  RequestRedirected: 'RequestRedirected',
  LoadingFinished: 'LoadingFinished',
  ReportingApiReportAdded: 'ReportingApiReportAdded',
  ReportingApiReportUpdated: 'ReportingApiReportUpdated',
  ReportingApiEndpointsChangedForOrigin: 'ReportingApiEndpointsChangedForOrigin',
});

export interface RequestStartedEvent {
  request: NetworkRequest;
  /** Null for sockets and similar connections. */
  originalRequest: Protocol.Network.Request | null;
}

export interface ResponseReceivedEvent {
  request: NetworkRequest;
  response: Protocol.Network.Response;
}

/**
 * Raised, for example, by a NetworkRequest whose Set-Cookie line was refused for its size.
 */
export interface MessageGeneratedEvent {
  message: string;
  requestId: string;
  warning: boolean;
}

/** A response to a request that the manager doesn't know. */
export interface RequestUpdateDroppedEventData {
  url: string;
  frameId: Protocol.Page.FrameId | null;
  loaderId: Protocol.Network.LoaderId;
  resourceType: Protocol.Network.ResourceType;
  mimeType: string;
  lastModified: Date | null;
}

export interface EventTypes {
  RequestStarted: RequestStartedEvent;
  RequestUpdated: NetworkRequest;
  RequestFinished: NetworkRequest;
  RequestUpdateDropped: RequestUpdateDroppedEventData;
  ResponseReceived: ResponseReceivedEvent;
  MessageGenerated: MessageGeneratedEvent;
  /** The new request of the chain. Its `RequestStarted` follows. */
  RequestRedirected: NetworkRequest;
  /** Follows `RequestFinished` once all data has arrived. */
  LoadingFinished: NetworkRequest;
  ReportingApiReportAdded: Protocol.Network.ReportingApiReport;
  ReportingApiReportUpdated: Protocol.Network.ReportingApiReport;
  ReportingApiEndpointsChangedForOrigin: Protocol.Network.ReportingApiEndpointsChangedForOriginEvent;
}

/** How many bytes of post data are sent along with a request. Longer data is requested when it is needed. */
const MAX_POST_DATA_SIZE = 65536;

/** The requests of one target. */
export class NetworkManager extends SDKModel<EventTypes> {
  static readonly modelName = 'NetworkManager';

  readonly dispatcher: NetworkDispatcher;
  readonly fetchDispatcher: FetchDispatcher;
  /** Completes when the target reports its requests. */
  readonly enabled: Promise<unknown>;
  readonly #networkAgent: NetworkApi;
  readonly #bypassServiceWorkerSetting: Setting<boolean>;
  /**
   * The order matters: cookieControlFlagsSettingChanged takes the three settings apart by
   * position.
   */
  readonly #cookieControlSettings: Array<Setting<boolean | undefined>>;
  readonly #settingListeners: EventDescriptor[];

  constructor(target: Target) {
    super(target);
    // Both dispatchers are registered before the enable command goes out, so that the first
    // reports already find their receiver.
    this.dispatcher = new NetworkDispatcher(this);
    this.fetchDispatcher = new FetchDispatcher(target.fetchAgent(), this);
    this.#networkAgent = target.networkAgent();
    target.registerNetworkDispatcher(this.dispatcher);
    target.registerFetchDispatcher(this.fetchDispatcher);

    const settings = Settings.instance();
    const cacheDisabled = moduleSetting<boolean>('cache-disabled');
    if (cacheDisabled.get()) {
      void this.#networkAgent.invoke_setCacheDisabled({cacheDisabled: true});
    }
    this.#cookieControlSettings = [
      'cookie-control-override-enabled',
      'grace-period-mitigation-disabled',
      'heuristic-mitigation-disabled',
    ].map(name => settings.createSetting<boolean | undefined>(name, undefined));
    // At the start, flags are sent only if the privacy UI is on, no policy manages third-party
    // cookies and at least one of the settings is true. Otherwise no command is sent here. The
    // listeners below are added in either case.
    if (
      hostConfig.rorEzuvuPrivacyUI?.enabled &&
      hostConfig.thirdPartyCookieControls?.managedBlockThirdPartyCookies !== true &&
      this.#cookieControlSettings.some(setting => setting.get())
    ) {
      this.cookieControlFlagsSettingChanged();
    }
    // The constructor doesn't wait for this promise. For a Node target, the enable command goes
    // out only after prepareNodeProcess has completed; if that rejects, the command isn't sent and
    // `enabled` rejects too.
    this.enabled = target.type() === 'node' ? prepareNodeProcess(target).then(() => this.#enable()) : this.#enable();

    this.#bypassServiceWorkerSetting = settings.createSetting('bypass-service-worker', false);
    if (this.#bypassServiceWorkerSetting.get()) {
      this.bypassServiceWorkerChanged();
    }
    this.#settingListeners = [
      this.#bypassServiceWorkerSetting.addChangeListener(this.bypassServiceWorkerChanged, this),
      cacheDisabled.addChangeListener(this.cacheDisabledSettingChanged, this),
      ...this.#cookieControlSettings.map(setting =>
        setting.addChangeListener(this.cookieControlFlagsSettingChanged, this),
      ),
    ];
  }

  #enable(): Promise<unknown> {
    // Both commands are sent one after the other without waiting in between. Only the answer to
    // the first is returned, so `enabled` doesn't depend on whether the target accepts the second.
    const answer = this.#networkAgent.invoke_enable({
      maxPostDataSize: MAX_POST_DATA_SIZE,
      maxResourceBufferSize: Backend.MAX_BODY,
    });
    void this.#networkAgent.invoke_setAttachDebugStack({enabled: true});
    return answer;
  }

  // ---- Operations on one request

  /** The request's manager; null if the request wasn't reported by a backend. */
  static readonly forRequest = Backend.forRequest;
  /**
   * These fields copy the functions while the class is being defined, so requestBackend.ts must
   * have been evaluated by then. Keep this in mind when adding imports that could form a cycle.
   */
  static readonly canReplayRequest = Backend.canReplayRequest;
  static readonly replayRequest = Backend.replayRequest;
  static readonly searchInRequest = Backend.searchInRequest;
  static readonly requestContentData = Backend.requestContentData;
  static readonly streamResponseBody = Backend.streamResponseBody;
  static readonly requestPostData = Backend.requestPostData;
  static readonly connectionType = connectionType;

  /** If names differ only in case, the last one is kept. */
  static lowercaseHeaders(headers: Protocol.Network.Headers): Protocol.Network.Headers {
    // With {A: '1', a: '2'} both names become "a", and Object.fromEntries keeps the later value,
    // which gives {a: '2'}.
    return Object.fromEntries(Object.entries(headers).map(([name, value]) => [name.toLowerCase(), value]));
  }

  /**
   * The manager keeps no list of its own. This lookup and the two below ask the dispatcher, and
   * null means that it has no such request.
   */
  requestForId(requestId: string): NetworkRequest | null {
    return this.dispatcher.requestForId(requestId);
  }

  requestForURL(url: string): NetworkRequest | null {
    return this.dispatcher.requestForURL(url);
  }

  requestForLoaderId(loaderId: string): NetworkRequest | null {
    return this.dispatcher.requestForLoaderId(loaderId);
  }

  /** Forgets requests that have ended. The network log keeps those that it shows. */
  clearRequests(): void {
    this.dispatcher.clearRequests();
  }

  async getSecurityIsolationStatus(frameId: string | null): Promise<Protocol.Network.SecurityIsolationStatus | null> {
    // A null frame id becomes undefined, which leaves the optional parameter out of the command.
    // An error is turned into null here, whereas loadNetworkResource throws.
    const response = await this.#networkAgent.invoke_getSecurityIsolationStatus({frameId: frameId ?? undefined});
    return response.getError() ? null : response.status;
  }

  async enableReportingApi(enable = true): Promise<Protocol.Network.EnableReportingApiResponse> {
    // The response is handed on as it came, without a check for an error.
    return await this.#networkAgent.invoke_enableReportingApi({enable});
  }

  /** Loads a resource as the page would. Rejects if the target can't do this. */
  async loadNetworkResource(
    frameId: string | null,
    url: string,
    options: Protocol.Network.LoadNetworkResourceOptions,
  ): Promise<Protocol.Network.LoadNetworkResourcePageResult> {
    const response = await this.#networkAgent.invoke_loadNetworkResource({frameId: frameId ?? undefined, url, options});
    const error = response.getError();
    if (error) {
      throw new Error(error);
    }
    return response.resource;
  }

  // ---- Settings

  cacheDisabledSettingChanged({data: cacheDisabled}: {data: boolean}): void {
    void this.#networkAgent.invoke_setCacheDisabled({cacheDisabled});
  }

  /**
   * Reads the setting rather than an event, so the constructor can call it directly for the stored
   * value.
   */
  bypassServiceWorkerChanged(): void {
    void this.#networkAgent.invoke_setBypassServiceWorker({bypass: this.#bypassServiceWorkerSetting.get()});
  }

  cookieControlFlagsSettingChanged(): void {
    // An unset setting is undefined and counts as false. The last two flags need the first one:
    // with the override off and grace on, all three are sent as false; with both on and heuristics
    // unset, the result is true, true, false.
    const [override, grace, heuristics] = this.#cookieControlSettings.map(setting => Boolean(setting.get()));
    void this.#networkAgent.invoke_setCookieControls({
      enableThirdPartyCookieRestriction: override,
      disableThirdPartyCookieMetadata: override && grace,
      disableThirdPartyCookieHeuristics: override && heuristics,
    });
  }

  /**
   * Settings outlive the target. Without removing the listeners, they would keep this manager in
   * memory and go on sending commands to a target that has gone.
   */
  override dispose(): void {
    this.dispatcher.targetHasGone();
    removeEventListeners(this.#settingListeners);
  }
}

/** Passes paused requests to the interception handlers. */
export class FetchDispatcher implements ProtocolFetchDispatcher {
  readonly #fetchAgent: FetchApi;
  readonly #manager: NetworkManager;

  constructor(fetchAgent: FetchApi, manager: NetworkManager) {
    this.#fetchAgent = fetchAgent;
    this.#manager = manager;
  }

  /**
   * Runs for each pause of a request, which may be before it is sent or once its response headers
   * are there. In the first case the event has no response headers, and nothing is stored.
   */
  requestPaused(event: Protocol.Fetch.RequestPausedEvent): void {
    const {requestId, request, resourceType, responseStatusCode, responseHeaders, networkId} = event;
    // Null if the event names no network id or the dispatcher doesn't know it. The request is
    // still passed on, as the handlers have to decide about it in any case.
    const networkRequest = networkId ? this.#manager.requestForId(networkId) : null;
    // If the request was paused before, the headers from that time are kept.
    if (networkRequest?.originalResponseHeaders.length === 0 && responseHeaders) {
      networkRequest.originalResponseHeaders = responseHeaders;
    }
    // The headers are stored before this call, so they are kept as they came in, before a handler
    // can answer with others. The result isn't awaited.
    void MultitargetNetworkManager.instance().requestIntercepted(
      new InterceptedRequest(
        this.#fetchAgent,
        request,
        resourceType,
        requestId,
        networkRequest,
        responseStatusCode,
        responseHeaders,
      ),
    );
  }
}
