import {type EventDescriptor, type EventTargetEvent, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {newestThatFit, removeElement} from '#core/platform/ArrayUtilities.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {ConsoleModel, ResourceTreeModel, RuntimeModel} from '#core/sdk/ids.ts';
import {
  type MessageGeneratedEvent,
  NetworkManager,
  type RequestStartedEvent,
  type ResponseReceivedEvent,
} from '#core/sdk/network/NetworkManager.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import type {EventTypes as ResourceTreeEvents} from '#core/sdk/page/ResourceTreeModel.ts';
import {ConsoleMessage} from '#core/sdk/runtime/ConsoleMessage.ts';
import {rememberCleared} from '#core/sdk/target/preservedLogs.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {type SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';
import {KeptBodies, MAX_BODY_SIZE, MAX_TOTAL_SIZE} from './KeptBodies.ts';
import {PageLoad} from './PageLoad.ts';

const UIStrings = {anonymous: '<anonymous>'} as const;
const str_ = i18n.registerUIStrings('models/logs/NetworkLog', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  Reset: 'Reset',
  RequestAdded: 'RequestAdded',
  RequestUpdated: 'RequestUpdated',
  RequestRemoved: 'RequestRemoved',
});

export interface ResetEvent {
  /** Whether views should also remove requests that "Preserve log" would keep. */
  clearIfPreserved: boolean;
}

export interface RequestAddedEvent {
  request: NetworkRequest;
  /** Whether the request belongs to an earlier page and was kept by "Preserve log". */
  preserveLog?: boolean;
}

export interface EventTypes {
  /** Requests that are kept are added again immediately afterwards. */
  Reset: ResetEvent;
  RequestAdded: RequestAddedEvent;
  RequestUpdated: {request: NetworkRequest};
  RequestRemoved: {request: NetworkRequest};
}

export const InitiatorType = Object.freeze({
  OTHER: 'other',
  PARSER: 'parser',
  REDIRECT: 'redirect',
  SCRIPT: 'script',
  PRELOAD: 'preload',
  SIGNED_EXCHANGE: 'signedExchange',
  PREFLIGHT: 'preflight',
});
export type InitiatorType = (typeof InitiatorType)[keyof typeof InitiatorType];

/** The origin of a request. */
export interface InitiatorInfo {
  type: InitiatorType;
  /** Empty when unknown. */
  url: string;
  lineNumber?: number;
  columnNumber?: number;
  scriptId: Protocol.Runtime.ScriptId | null;
  stack: Protocol.Runtime.StackTrace | null;
  initiatorRequest: NetworkRequest | null;
}

export interface InitiatorGraph {
  /** The request itself, followed by the requests that led to it, starting with the nearest. */
  initiators: Set<NetworkRequest>;
  /** The requests that were caused by this one, each with its direct initiator. */
  initiated: Map<NetworkRequest, NetworkRequest>;
}

/** The known facts about a request's initiator. */
export interface InitiatorData {
  info: InitiatorInfo | null;
  chain: Set<NetworkRequest> | null;
  request?: NetworkRequest | null;
}

/** In bytes. What is kept of the frames and workers of a page until it leaves. */
const MAX_SIZE_OF_PAGE = 20_000_000;
/** In bytes. See `KeptBodies.areAllNeeded`. */
const LONG_BODY = 15_000_000;

let instance: NetworkLog | undefined;
const requestsOfMessages = new WeakMap<ConsoleMessage, NetworkRequest>();

/** The requests of all targets in the order of creation. Decides which requests are kept when the page changes. */
export class NetworkLog extends ObjectWrapper<EventTypes> implements SDKModelObserver<NetworkManager> {
  #requests: NetworkRequest[] = [];
  #requestsSet = new Set<NetworkRequest>();
  readonly #requestsById = new Map<string, NetworkRequest[]>();
  /** By manager and URL. Null if it has to be computed again. */
  #requestsByURL: Map<NetworkManager | null, Map<string, NetworkRequest[]>> | null = null;
  /** The first request for each URL. */
  readonly #sentRequests = new Map<string, Protocol.Network.Request>();
  readonly #receivedResponses = new Map<string, Protocol.Network.Response>();
  readonly #pageLoads = new Map<NetworkManager, PageLoad>();
  /** Requests from files have no other clock than the time of day, so those that follow use it, too. */
  #countsFromEpoch = false;
  /** A reload that hasn't been completed yet. */
  #reload: 'asked' | 'begun' | null = null;
  #isRecording = true;
  readonly #listeners = new Map<NetworkManager, EventDescriptor[]>();
  readonly #initiatorData = new WeakMap<NetworkRequest, InitiatorData>();
  /** Preflight requests whose actual request hasn't arrived yet, by the id of the latter. */
  readonly #unresolvedPreflights = new Map<string, NetworkRequest>();
  /** Requests that ran when the user cleared the log. */
  #clearedWhileRunning = new WeakSet<NetworkRequest>();
  readonly #keptBodies = new KeptBodies();

  constructor() {
    super();
    TargetManager.instance().observeModels(NetworkManager, this);
    moduleSetting<boolean>('network-log.record-log').addChangeListener(({data: isRecording}) => {
      if (isRecording && !isPreserving()) {
        this.clearForUser();
      }
      this.setIsRecording(isRecording);
    });
    moduleSetting<boolean>('network-log.preserve-log').addChangeListener(() => {
      for (const manager of TargetManager.instance().models(NetworkManager)) {
        setBodiesOutlivePages(manager, isPreserving());
      }
      this.#keepFinishedBodies(MAX_TOTAL_SIZE);
    });
  }

  static instance(): NetworkLog {
    instance ??= new NetworkLog();
    return instance;
  }

  static removeInstance(): void {
    instance = undefined;
  }

  // ---- Events of the managers

  modelAdded(manager: NetworkManager): void {
    if (isPreserving()) {
      setBodiesOutlivePages(manager, true);
    }
    const listeners = [
      manager.addEventListener('RequestStarted', this.#onRequestStarted, this),
      ...this.#followRequests(manager),
      manager.addEventListener('RequestRedirected', ({data: request}) => this.#initiatorData.delete(request)),
      manager.addEventListener('ResponseReceived', this.#onResponseReceived, this),
      manager.addEventListener('LoadingFinished', this.#onLoadingFinished, this),
      manager.addEventListener('MessageGenerated', event => this.#onMessageGenerated(manager, event)),
    ];
    const resourceTreeModel = manager.target().model(ResourceTreeModel);
    if (resourceTreeModel) {
      listeners.push(
        resourceTreeModel.addEventListener('PageReloadRequested', () => {
          this.#reload = 'asked';
        }),
        resourceTreeModel.addEventListener('WillReloadPage', this.#onWillReloadPage, this),
        resourceTreeModel.addEventListener('PrimaryPageChanged', this.#onPrimaryPageChanged, this),
        resourceTreeModel.addEventListener('DOMContentLoaded', ({data: time}) =>
          this.#setPageTime(manager, 'contentLoadTime', time),
        ),
        resourceTreeModel.addEventListener('Load', ({data}) => this.#setPageTime(manager, 'loadTime', data.loadTime)),
      );
    }
    this.#listeners.set(manager, listeners);
  }

  modelRemoved(manager: NetworkManager): void {
    removeEventListeners(this.#listeners.get(manager) ?? []);
    this.#listeners.delete(manager);
    if (manager.target().isDisposed()) {
      this.#followRequests(manager); // Those that still run are about to end.
    }
  }

  /** While false, nothing that pages do belongs to the requests in the log. */
  isRecording(): boolean {
    return this.#isRecording;
  }

  setIsRecording(isRecording: boolean): void {
    if (this.#isRecording === isRecording) {
      return;
    }
    this.#isRecording = isRecording;
    const targetManager = TargetManager.instance();
    const managers = [...this.#listeners.keys()];
    for (const manager of managers) {
      this.modelRemoved(manager);
    }
    if (isRecording) {
      targetManager.observeModels(NetworkManager, this);
    } else {
      targetManager.unobserveModels(NetworkManager, this);
      // Requests in the log may still be running.
      for (const manager of managers) {
        this.#listeners.set(manager, this.#followRequests(manager));
      }
    }
  }

  #followRequests(manager: NetworkManager): EventDescriptor[] {
    return [
      manager.addEventListener('RequestUpdated', this.#onRequestUpdated, this),
      manager.addEventListener('RequestFinished', this.#onRequestUpdated, this),
    ];
  }

  #onRequestStarted({data: {request, originalRequest}}: EventTargetEvent<RequestStartedEvent>): void {
    if (originalRequest) {
      getWithDefault(this.#sentRequests, originalRequest.url, () => originalRequest);
    }
    if (this.#reload && request.resourceType().isDocument()) {
      this.#reload = 'begun';
    }
    this.#pageLoads.get(request.networkManager as NetworkManager)?.bindRequest(request);
    this.#addRequest(request);
  }

  #onRequestUpdated({data: request}: EventTargetEvent<NetworkRequest>): void {
    if (!this.#requestsSet.has(request)) {
      if (this.#isRecording && !request.senderHasGone && this.#clearedWhileRunning.delete(request)) {
        this.#addRequest(request);
      }
      return;
    }
    this.#requestsByURL = null;
    if (request.isPreflightRequest() && request.corsErrorStatus()?.corsError === 'UnexpectedPrivateNetworkAccess') {
      // The browser requested it on its own, and not because of the page.
      this.#removeRequest(request);
    } else {
      this.dispatchEventToListeners('RequestUpdated', {request});
    }
  }

  #onResponseReceived({data: {response}}: EventTargetEvent<ResponseReceivedEvent>): void {
    getWithDefault(this.#receivedResponses, response.url, () => response);
  }

  #onLoadingFinished({data: request}: EventTargetEvent<NetworkRequest>): void {
    if (request.resourceSize > LONG_BODY && !this.#keptBodies.areAllNeeded) {
      this.#keptBodies.areAllNeeded = true;
      // Reading more of them at once would make the page stutter.
      this.#keepFinishedBodies(MAX_SIZE_OF_PAGE);
    } else {
      this.#keepBody(request);
    }
  }

  #keepFinishedBodies(room: number): void {
    const requests = this.#requests.filter(({finished, resourceSize}) => finished && resourceSize <= MAX_BODY_SIZE);
    for (const request of newestThatFit(requests, room, ({resourceSize}) => resourceSize)) {
      this.#keepBody(request);
    }
  }

  /** Frames and workers may go before their page does. An app's server has the bodies itself. */
  #keepBody(request: NetworkRequest): void {
    const target = request.networkManager?.target();
    const areAllNeeded = isPreserving() || this.#keptBodies.areAllNeeded;
    if (target && target !== target.outermostTarget()) {
      this.#keptBodies.keep(request, areAllNeeded ? MAX_TOTAL_SIZE : MAX_SIZE_OF_PAGE);
    } else if (areAllNeeded && target?.model(ResourceTreeModel)?.mainFrame) {
      this.#keptBodies.keep(request, MAX_TOTAL_SIZE);
    }
  }

  #onMessageGenerated(manager: NetworkManager, {data}: EventTargetEvent<MessageGeneratedEvent>): void {
    const target = manager.target();
    const level = data.warning ? 'warning' : 'info';
    const message = new ConsoleMessage(target.model(RuntimeModel), 'network', level, data.message);
    this.associateConsoleMessageWithRequest(message, data.requestId);
    target.model(ConsoleModel)?.addMessage(message);
  }

  // ---- Page changes

  #setPageTime(manager: NetworkManager, event: 'contentLoadTime' | 'loadTime', time: number): void {
    const pageLoad = this.#pageLoads.get(manager);
    if (pageLoad) {
      pageLoad[event] = pageLoad.mainRequest.fromBackend(time);
    }
  }

  /** The load of the page that the target shows; null if it began before the log did. */
  pageLoadOf(target: Target): PageLoad | null {
    const manager = target.model(NetworkManager);
    return (manager && this.#pageLoads.get(manager)) ?? null;
  }

  /** Converts a time that a page has reported to the clock of its requests in the log. */
  timeOfPage(target: Target, time: number): number {
    return this.pageLoadOf(target)?.mainRequest.fromBackend(time) ?? time;
  }

  /**
   * The request for the new document may arrive before the answer to the reload. In that case the log is cleared by the
   * navigation, which keeps this request.
   */
  #onWillReloadPage(): void {
    if (!isPreserving() && this.#reload !== 'begun') {
      this.#clearedWhileRunning = new WeakSet();
      this.reset(true);
    }
    this.#reload = null;
  }

  #onPrimaryPageChanged({data: {frame, type}}: EventTargetEvent<ResourceTreeEvents['PrimaryPageChanged']>): void {
    const target = frame.resourceTreeModel().target();
    const manager = target.model(NetworkManager);
    if (!manager || target.parentTarget()?.type() === Type.FRAME) {
      return;
    }
    if (frame.url !== frame.unreachableUrl() && ParsedURL.schemeIs(frame.url, 'vavezo-error:')) {
      return;
    }
    const preserveLog = isPreserving();
    const oldRequests = this.#requestsSet;
    if (!preserveLog) {
      this.#clearedWhileRunning = new WeakSet();
      this.#keptBodies.clear();
    }
    const countsFromEpoch = preserveLog && this.#countsFromEpoch;
    this.#clear();
    this.#countsFromEpoch = countsFromEpoch;
    this.dispatchEventToListeners('Reset', {clearIfPreserved: !preserveLog});

    const belongsToPage = (request: NetworkRequest): boolean =>
      request.networkManager === manager && (type === 'Activation' || request.loaderId === frame.loaderId);
    const kept = new Set<NetworkRequest>();
    let pageLoad: PageLoad | undefined;
    for (const request of oldRequests) {
      if (belongsToPage(request)) {
        if (!pageLoad) {
          request.countFromEpoch(countsFromEpoch);
          pageLoad = new PageLoad(request);
          for (let source = request.redirectSource(); source; source = source.redirectSource()) {
            kept.add(source);
          }
        }
        kept.add(request);
      }
    }
    for (const request of requestsPassedOn(oldRequests, kept)) {
      kept.add(request);
    }
    for (const request of kept) {
      pageLoad?.bindRequest(request);
      oldRequests.delete(request);
      this.#addRequest(request);
    }
    if (preserveLog) {
      for (const request of oldRequests) {
        this.#addRequest(request, true);
        request.preserved = true;
      }
    }
    if (pageLoad) {
      this.#pageLoads.set(manager, pageLoad);
    }
  }

  // ---- The list

  requests(): NetworkRequest[] {
    return this.#requests;
  }

  reset(clearIfPreserved: boolean): void {
    this.#clear();
    this.#keptBodies.clear();
    const managers = new Set(TargetManager.instance().models(NetworkManager));
    for (const manager of this.#pageLoads.keys()) {
      if (!managers.has(manager)) {
        this.#pageLoads.delete(manager);
      }
    }
    this.dispatchEventToListeners('Reset', {clearIfPreserved});
  }

  /** Empties the log. Open connections and other requests that still run return with whatever happens to them next. */
  clearForUser(): void {
    rememberCleared('Network');
    for (const request of this.#requests) {
      if (!request.finished) {
        this.#clearedWhileRunning.add(request);
      }
    }
    this.reset(true);
    for (const manager of TargetManager.instance().models(NetworkManager)) {
      if (manager.target().type() === Type.NODE) {
        manager.clearRequests(); // Those of a page go when it changes. These hold their bodies.
      }
    }
  }

  /** Replaces all requests with these. */
  importRequests(requests: readonly NetworkRequest[]): void {
    this.#clearedWhileRunning = new WeakSet();
    this.reset(true);
    this.#clear();
    this.#countsFromEpoch = true;
    for (const request of requests) {
      this.#addRequest(request);
    }
  }

  #clear(): void {
    this.#countsFromEpoch = false;
    this.#requests = [];
    this.#requestsSet = new Set();
    this.#requestsById.clear();
    this.#requestsByURL = null;
    this.#sentRequests.clear();
    this.#receivedResponses.clear();
    this.#unresolvedPreflights.clear();
  }

  #addRequest(request: NetworkRequest, preserveLog?: boolean): void {
    // Each process of Node has its own clock, which starts with it.
    const isOfNode = request.networkManager?.target().type() === Type.NODE;
    request.countFromEpoch(this.#countsFromEpoch || isOfNode);
    this.#requests.push(request);
    this.#requestsSet.add(request);
    const withSameId = this.#requestsById.get(request.requestId());
    if (withSameId) {
      withSameId.push(request);
    } else {
      this.#requestsById.set(request.requestId(), [request]);
    }
    this.#requestsByURL = null;
    this.#tryResolvePreflights(request);
    this.dispatchEventToListeners('RequestAdded', {request, preserveLog});
  }

  #removeRequest(request: NetworkRequest): void {
    removeElement(this.#requests, request, true);
    this.#requestsSet.delete(request);
    removeElement(this.requestsForId(request.requestId()), request, true);
    this.dispatchEventToListeners('RequestRemoved', {request});
  }

  #tryResolvePreflights(request: NetworkRequest): void {
    const initiatorId = request.isPreflightRequest() ? request.initiator()?.requestId : undefined;
    if (initiatorId) {
      const [initiator] = this.requestsForId(initiatorId);
      if (initiator) {
        request.setPreflightInitiatorRequest(initiator);
        initiator.setPreflightRequest(request);
      } else {
        this.#unresolvedPreflights.set(initiatorId, request);
      }
      return;
    }
    const preflight = this.#unresolvedPreflights.get(request.requestId());
    if (preflight) {
      this.#unresolvedPreflights.delete(request.requestId());
      request.setPreflightRequest(preflight);
      preflight.setPreflightInitiatorRequest(request);
      this.#dataOf(preflight).info = null;
      this.dispatchEventToListeners('RequestUpdated', {request: preflight});
    }
  }

  // ---- Look-ups

  requestForURL(url: string): NetworkRequest | null {
    return this.#requests.find(request => request.url() === url) ?? null;
  }

  /** The first request to that URL as the backend reported it. */
  originalRequestForURL(url: string): Protocol.Network.Request | null {
    return this.#sentRequests.get(url) ?? null;
  }

  originalResponseForURL(url: string): Protocol.Network.Response | null {
    return this.#receivedResponses.get(url) ?? null;
  }

  requestByManagerAndId(manager: NetworkManager, requestId: string): NetworkRequest | null {
    const isIt = (request: NetworkRequest) => request.requestId() === requestId && request.networkManager === manager;
    // Requests that were redirected have a different id from when they were added.
    return this.requestsForId(requestId).findLast(isIt) ?? this.#requests.findLast(isIt) ?? null;
  }

  #requestsWithURL(manager: NetworkManager, url: string): readonly NetworkRequest[] {
    if (!this.#requestsByURL) {
      this.#requestsByURL = new Map();
      for (const request of this.#requests) {
        const requests = getWithDefault(this.#requestsByURL, request.networkManager, () => new Map());
        getWithDefault(requests, request.url(), () => []).push(request);
      }
    }
    return this.#requestsByURL.get(manager)?.get(url) ?? [];
  }

  requestsForId(requestId: string): NetworkRequest[] {
    return this.#requestsById.get(requestId) ?? [];
  }

  // ---- Initiators

  initiatorInfoForRequest(request: NetworkRequest): InitiatorInfo {
    const data = this.#dataOf(request);
    return data.info ?? NetworkLog.initiatorInfoForRequest(request, data);
  }

  /** Works for requests outside a log, such as those in a trace. If there is a record, stores the answer there. */
  static initiatorInfoForRequest(request: NetworkRequest, data?: InitiatorData): InitiatorInfo {
    const info: InitiatorInfo = {
      type: 'other',
      url: '',
      scriptId: null,
      stack: null,
      initiatorRequest: null,
      ...describeInitiator(request),
    };
    if (data) {
      data.info = info;
    }
    return info;
  }

  initiatorGraphForRequest(request: NetworkRequest): InitiatorGraph {
    const initiated = new Map<NetworkRequest, NetworkRequest>();
    for (const other of this.#requests) {
      const initiator = this.initiatorRequest(other);
      if (initiator && this.initiatorChain(other).has(request)) {
        initiated.set(other, initiator);
      }
    }
    return {initiators: this.initiatorChain(request), initiated};
  }

  /** The request itself, its initiator, the initiator's initiator, and so on. */
  initiatorChain(request: NetworkRequest): Set<NetworkRequest> {
    const data = this.#dataOf(request);
    if (!data.chain) {
      const chain = new Set<NetworkRequest>();
      let current: NetworkRequest | null = request;
      while (current && !chain.has(current)) {
        const known: Set<NetworkRequest> | null = this.#dataOf(current).chain;
        if (known) {
          for (const initiator of known) {
            chain.add(initiator);
          }
          break;
        }
        chain.add(current);
        current = this.initiatorRequest(current);
      }
      data.chain = chain;
    }
    return data.chain;
  }

  initiatorRequest(request: NetworkRequest): NetworkRequest | null {
    const data = this.#dataOf(request);
    if (data.request === undefined) {
      const {url} = this.initiatorInfoForRequest(request);
      const manager = request.initiatorManager();
      const candidates = url && manager ? this.#requestsWithURL(manager, url) : [];
      // Other loads of the page may have the same URLs: later ones come first in a preserved log, and a script that has
      // reloaded its page is loaded again by that. A socket has no time at first.
      const time = request.issueTime() === -1 ? Infinity : request.issueTime();
      data.request = candidates.find(each => each.issueTime() <= time) ?? null;
    }
    return data.request;
  }

  #dataOf(request: NetworkRequest): InitiatorData {
    let data = this.#initiatorData.get(request);
    if (!data) {
      data = {info: null, chain: null};
      this.#initiatorData.set(request, data);
    }
    return data;
  }

  // ---- Console messages about requests

  /** Makes the message link to the initiator of the request. */
  associateConsoleMessageWithRequest(message: ConsoleMessage, requestId: string): void {
    const manager = message.target()?.model(NetworkManager);
    const request = manager ? this.requestByManagerAndId(manager, requestId) : null;
    if (!request) {
      return;
    }
    requestsOfMessages.set(message, request);
    const initiator = request.initiator();
    if (initiator) {
      message.stackTrace = initiator.stack;
      if (initiator.url) {
        message.url = initiator.url;
        message.line = initiator.lineNumber || 0;
      }
    }
  }

  static requestForConsoleMessage(message: ConsoleMessage): NetworkRequest | null {
    return requestsOfMessages.get(message) ?? null;
  }
}

function isPreserving(): boolean {
  return moduleSetting<boolean>('network-log.preserve-log').get();
}

/**
 * A page, frame or worker may leave as soon as it has a response, before anybody could ask for the body. Only for "Preserve
 * log", since the browser then no longer tells how a response began that is opened while it arrives.
 */
function setBodiesOutlivePages(manager: NetworkManager, outlive: boolean): void {
  const target = manager.target();
  if (target.type() !== Type.NODE) {
    void target.networkAgent().invoke_configureDurableMessages(outlive ? {maxTotalBufferSize: MAX_TOTAL_SIZE} : {});
  }
}

/** The requests that a service worker made in order to answer requests of the page. */
function requestsPassedOn(requests: Iterable<NetworkRequest>, ofPage: Iterable<NetworkRequest>): NetworkRequest[] {
  const issueTimes = new Map<string, number>();
  for (const request of ofPage) {
    const url = request.url();
    issueTimes.set(url, Math.min(request.issueTime(), issueTimes.get(url) ?? Infinity));
  }
  return [...requests].filter(
    request => request.initiatedByServiceWorker() && (issueTimes.get(request.url()) ?? Infinity) <= request.issueTime(),
  );
}

function describeInitiator(request: NetworkRequest): Partial<InitiatorInfo> {
  const redirectSource = request.redirectSource();
  if (redirectSource) {
    return {type: 'redirect', url: redirectSource.url()};
  }
  const initiator = request.initiator();
  switch (initiator?.type) {
    case 'parser':
      return {
        type: 'parser',
        url: initiator.url ?? '',
        lineNumber: initiator.lineNumber,
        columnNumber: initiator.columnNumber,
      };
    case 'script':
      return describeScript(initiator);
    case 'preload':
      return {type: 'preload'};
    case 'preflight':
      return {type: 'preflight', initiatorRequest: request.preflightInitiatorRequest()};
    case 'SignedExchange':
      return {type: 'signedExchange', url: initiator.url ?? ''};
    default:
      return {};
  }
}

function describeScript({stack, url, lineNumber}: Protocol.Network.Initiator): Partial<InitiatorInfo> {
  if (!stack) {
    return url ? {type: 'script', url, lineNumber} : {};
  }
  for (let part: Protocol.Runtime.StackTrace | undefined = stack; part; part = part.parent) {
    const [frame] = part.callFrames;
    if (frame) {
      return {
        type: 'script',
        url: frame.url || i18nString(UIStrings.anonymous),
        lineNumber: frame.lineNumber,
        columnNumber: frame.columnNumber,
        scriptId: frame.scriptId,
        stack: part === stack ? stack : null,
      };
    }
  }
  return {};
}
