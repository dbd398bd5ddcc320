/*
 * Ties one protocol session to a router and gives callers typed access to it. Commands go out
 * through agents, which getAgent makes per domain from the prototypes in inspectorBackend and
 * keeps for later calls. Events come in through dispatch, which splits the method name and hands
 * the message to that domain's dispatcher list. The constructor registers the target with its
 * router, and dispose undoes that and drops the router, so a null router is what marks a target as
 * disposed. The long runs of short methods only bind domain names to the generic ones.
 */
import {Connection} from './Connection.ts';
import {type Dispatcher, DomainDispatcherList} from './DomainDispatcherList.ts';
import {inspectorBackend} from './InspectorBackend.ts';
import type {ProtocolMessage} from './ProtocolMessage.ts';
import type {ProtocolApi, ProtocolDispatchers} from './ProtocolProxyApi.ts';
import {reportProtocolError} from './protocolReports.ts';
import {splitQualifiedName} from './qualifiedName.ts';
import {SessionRouter} from './SessionRouter.ts';

/** One end of a protocol session, with an agent for the commands of each domain and dispatchers for its events. */
export class TargetBase {
  /**
   * Stays a string even when the constructor is given null, because it is the key under which the
   * router knows this target, both when registering and in dispose.
   */
  readonly sessionId: string;
  #needsNodeJSPatching: boolean;
  /**
   * Becomes null in dispose and is never set again, so a disposed target cannot be revived.
   */
  #router: SessionRouter | null;
  // Both by domain, made on first use: the logs keep the targets of thousands of workers that have ended.
  readonly #agents = new Map<string, object>();
  readonly #dispatchers = new Map<string, DomainDispatcherList>();

  /**
   * A child with a session id shares its parent's connection. Any other target brings its own or gets one from the
   * connection factory.
   */
  constructor(
    needsNodeJSPatching: boolean,
    parentTarget: TargetBase | null,
    sessionId: string | null,
    connection: Connection | null,
  ) {
    this.#needsNodeJSPatching = needsNodeJSPatching;
    this.sessionId = sessionId ?? '';
    // Throws before any router or connection is made. A parent with neither session nor connection
    // passes this check and gets a connection from the factory, as a root target does.
    if ((!parentTarget && (connection || sessionId)) || (connection && sessionId)) {
      throw new Error('Either connection or sessionId (but not both) must be supplied for a child target');
    }
    // With session 'S' and a live parent this is the parent's own router, so both share one
    // connection. With a connection, or with nothing, a new router is built, and the factory is
    // asked only when no connection was given.
    this.#router = (sessionId && parentTarget?.router()) || new SessionRouter(connection ?? makeConnection());
    // From here on the router can find this target by its session id. It comes last, when the
    // fields are already set.
    this.#router.registerSession(this, this.sessionId);
  }

  /**
   * Gives the domain's dispatcher list, making it on first use. The result is undefined for a
   * domain that has no event entry in inspectorBackend, which is how callers recognise an unknown
   * domain, so the definitions must be registered before events or dispatchers arrive.
   */
  #dispatchersOf(domain: string): DomainDispatcherList | undefined {
    let dispatchers = this.#dispatchers.get(domain);
    const eventParameterNames = inspectorBackend.getEventParameterNames().get(domain);
    if (!dispatchers && eventParameterNames) {
      dispatchers = new DomainDispatcherList(eventParameterNames);
      this.#dispatchers.set(domain, dispatchers);
    }
    return dispatchers;
  }

  /**
   * Entry point for incoming events. An unknown domain is reported on the console and the message
   * is dropped; nothing is thrown, so one odd message does not stop the caller. Unknown events
   * within a known domain are left to the list to judge.
   */
  dispatch(message: ProtocolMessage & {method: string}): void {
    // 'Page.loadEventFired' gives 'Page' and 'loadEventFired': the first picks the list, the
    // second the handler within it.
    const [domain, event] = splitQualifiedName(message.method);
    const dispatchers = this.#dispatchersOf(domain);
    if (dispatchers) {
      dispatchers.dispatch(event, message);
    } else {
      reportProtocolError(
        `Protocol Error: the message ${message.method} is for non-existing domain '${domain}'`,
        message,
      );
    }
  }

  /** Answers every pending call with an error. The connection stays open. */
  dispose(_reason: string): void {
    // Must run before the field is cleared, since the router is what answers the pending calls.
    // The optional call makes a second dispose harmless.
    this.#router?.unregisterSession(this.sessionId);
    this.#router = null;
  }

  isDisposed(): boolean {
    return !this.#router;
  }

  /**
   * Overrides the constructor's choice; there is no way to switch it back.
   */
  markAsNodeJSForTest(): void {
    this.#needsNodeJSPatching = true;
  }

  /** Null once the target is disposed. */
  router(): SessionRouter | null {
    return this.#router;
  }

  getNeedsNodeJSPatching(): boolean {
    return this.#needsNodeJSPatching;
  }

  /**
   * Returns the same agent object for a domain each time. The type parameter links the domain's
   * name to its interface in ProtocolApi, so a misspelt name fails at compile time. It works on a
   * disposed target too: the agent is still handed out, and its commands then answer with an
   * error.
   */
  getAgent<D extends keyof ProtocolApi>(domain: D): ProtocolApi[D] {
    let agent = this.#agents.get(domain);
    if (!agent) {
      // The optional call turns a domain without a prototype into undefined, which the check below
      // makes an exception.
      agent = inspectorBackend.agentPrototypes.get(domain)?.forTarget(this);
      if (!agent) {
        throw new Error('Accessing undefined agent');
      }
      // Stored only after the check, so a failed lookup leaves no entry and a later call tries
      // again.
      this.#agents.set(domain, agent);
    }
    // The map knows its values only as objects; the cast holds because each agent is stored under
    // the domain it was made for.
    return agent as ProtocolApi[D];
  }

  /**
   * Adds the dispatcher to the domain's list, creating the list if needed. For a domain without
   * registered events there is no list, and the dispatcher is ignored without a report.
   */
  registerDispatcher(domain: string, dispatcher: Dispatcher): void {
    this.#dispatchersOf(domain)?.addDomainDispatcher(dispatcher);
  }

  unregisterDispatcher(domain: string, dispatcher: Dispatcher): void {
    // Reads the map directly instead of calling #dispatchersOf, so removing from a domain nobody
    // has used does not create a list.
    this.#dispatchers.get(domain)?.removeDomainDispatcher(dispatcher);
  }

  /**
   * This accessor and those that follow, down to webAuthnAgent, pass a literal domain name, from
   * which TypeScript infers the agent's type. The agent is made on the first call, so unused
   * domains cost nothing. An accessor added or removed here changes the count that the test
   * expects.
   */
  accessibilityAgent() {
    return this.getAgent('Accessibility');
  }

  animationAgent() {
    return this.getAgent('Animation');
  }

  auditsAgent() {
    return this.getAgent('Audits');
  }

  autofillAgent() {
    return this.getAgent('Autofill');
  }

  browserAgent() {
    return this.getAgent('Browser');
  }

  backgroundServiceAgent() {
    return this.getAgent('BackgroundService');
  }

  cacheStorageAgent() {
    return this.getAgent('CacheStorage');
  }

  cssAgent() {
    return this.getAgent('CSS');
  }

  debuggerAgent() {
    return this.getAgent('Debugger');
  }

  deviceOrientationAgent() {
    return this.getAgent('DeviceOrientation');
  }

  domAgent() {
    return this.getAgent('DOM');
  }

  /**
   * The method name is lower case but the string must keep the spelling of the protocol's domain,
   * since it is the lookup key.
   */
  domdebuggerAgent() {
    return this.getAgent('DOMDebugger');
  }

  domsnapshotAgent() {
    return this.getAgent('DOMSnapshot');
  }

  domstorageAgent() {
    return this.getAgent('DOMStorage');
  }

  emulationAgent() {
    return this.getAgent('Emulation');
  }

  eventBreakpointsAgent() {
    return this.getAgent('EventBreakpoints');
  }

  extensionsAgent() {
    return this.getAgent('Extensions');
  }

  fetchAgent() {
    return this.getAgent('Fetch');
  }

  heapProfilerAgent() {
    return this.getAgent('HeapProfiler');
  }

  indexedDBAgent() {
    return this.getAgent('IndexedDB');
  }

  inputAgent() {
    return this.getAgent('Input');
  }

  ioAgent() {
    return this.getAgent('IO');
  }

  inspectorAgent() {
    return this.getAgent('Inspector');
  }

  layerTreeAgent() {
    return this.getAgent('LayerTree');
  }

  logAgent() {
    return this.getAgent('Log');
  }

  mediaAgent() {
    return this.getAgent('Media');
  }

  memoryAgent() {
    return this.getAgent('Memory');
  }

  networkAgent() {
    return this.getAgent('Network');
  }

  overlayAgent() {
    return this.getAgent('Overlay');
  }

  pageAgent() {
    return this.getAgent('Page');
  }

  preloadAgent() {
    return this.getAgent('Preload');
  }

  profilerAgent() {
    return this.getAgent('Profiler');
  }

  performanceAgent() {
    return this.getAgent('Performance');
  }

  reactNativeApplicationAgent() {
    return this.getAgent('ReactNativeApplication');
  }

  runtimeAgent() {
    return this.getAgent('Runtime');
  }

  securityAgent() {
    return this.getAgent('Security');
  }

  serviceWorkerAgent() {
    return this.getAgent('ServiceWorker');
  }

  storageAgent() {
    return this.getAgent('Storage');
  }

  /**
   * The one accessor without the Agent suffix; the test that walks the accessors names it
   * separately for that reason.
   */
  systemInfo() {
    return this.getAgent('SystemInfo');
  }

  targetAgent() {
    return this.getAgent('Target');
  }

  tracingAgent() {
    return this.getAgent('Tracing');
  }

  webAudioAgent() {
    return this.getAgent('WebAudio');
  }

  webAuthnAgent() {
    return this.getAgent('WebAuthn');
  }

  /**
   * This and the register methods below narrow the dispatcher to the events of one domain, a check
   * that registerDispatcher, with its plain string, cannot make. They add no behaviour of their
   * own.
   */
  registerAccessibilityDispatcher(dispatcher: ProtocolDispatchers['Accessibility']): void {
    this.registerDispatcher('Accessibility', dispatcher);
  }

  registerAutofillDispatcher(dispatcher: ProtocolDispatchers['Autofill']): void {
    this.registerDispatcher('Autofill', dispatcher);
  }

  registerAnimationDispatcher(dispatcher: ProtocolDispatchers['Animation']): void {
    this.registerDispatcher('Animation', dispatcher);
  }

  registerAuditsDispatcher(dispatcher: ProtocolDispatchers['Audits']): void {
    this.registerDispatcher('Audits', dispatcher);
  }

  registerCSSDispatcher(dispatcher: ProtocolDispatchers['CSS']): void {
    this.registerDispatcher('CSS', dispatcher);
  }

  registerBackgroundServiceDispatcher(dispatcher: ProtocolDispatchers['BackgroundService']): void {
    this.registerDispatcher('BackgroundService', dispatcher);
  }

  registerDebuggerDispatcher(dispatcher: ProtocolDispatchers['Debugger']): void {
    this.registerDispatcher('Debugger', dispatcher);
  }

  registerDOMDispatcher(dispatcher: ProtocolDispatchers['DOM']): void {
    this.registerDispatcher('DOM', dispatcher);
  }

  registerDOMStorageDispatcher(dispatcher: ProtocolDispatchers['DOMStorage']): void {
    this.registerDispatcher('DOMStorage', dispatcher);
  }

  registerFetchDispatcher(dispatcher: ProtocolDispatchers['Fetch']): void {
    this.registerDispatcher('Fetch', dispatcher);
  }

  registerHeapProfilerDispatcher(dispatcher: ProtocolDispatchers['HeapProfiler']): void {
    this.registerDispatcher('HeapProfiler', dispatcher);
  }

  registerInspectorDispatcher(dispatcher: ProtocolDispatchers['Inspector']): void {
    this.registerDispatcher('Inspector', dispatcher);
  }

  registerLayerTreeDispatcher(dispatcher: ProtocolDispatchers['LayerTree']): void {
    this.registerDispatcher('LayerTree', dispatcher);
  }

  registerLogDispatcher(dispatcher: ProtocolDispatchers['Log']): void {
    this.registerDispatcher('Log', dispatcher);
  }

  registerMediaDispatcher(dispatcher: ProtocolDispatchers['Media']): void {
    this.registerDispatcher('Media', dispatcher);
  }

  registerNetworkDispatcher(dispatcher: ProtocolDispatchers['Network']): void {
    this.registerDispatcher('Network', dispatcher);
  }

  registerOverlayDispatcher(dispatcher: ProtocolDispatchers['Overlay']): void {
    this.registerDispatcher('Overlay', dispatcher);
  }

  registerPageDispatcher(dispatcher: ProtocolDispatchers['Page']): void {
    this.registerDispatcher('Page', dispatcher);
  }

  registerPreloadDispatcher(dispatcher: ProtocolDispatchers['Preload']): void {
    this.registerDispatcher('Preload', dispatcher);
  }

  registerProfilerDispatcher(dispatcher: ProtocolDispatchers['Profiler']): void {
    this.registerDispatcher('Profiler', dispatcher);
  }

  registerReactNativeApplicationDispatcher(dispatcher: ProtocolDispatchers['ReactNativeApplication']): void {
    this.registerDispatcher('ReactNativeApplication', dispatcher);
  }

  registerRuntimeDispatcher(dispatcher: ProtocolDispatchers['Runtime']): void {
    this.registerDispatcher('Runtime', dispatcher);
  }

  registerSecurityDispatcher(dispatcher: ProtocolDispatchers['Security']): void {
    this.registerDispatcher('Security', dispatcher);
  }

  registerServiceWorkerDispatcher(dispatcher: ProtocolDispatchers['ServiceWorker']): void {
    this.registerDispatcher('ServiceWorker', dispatcher);
  }

  registerStorageDispatcher(dispatcher: ProtocolDispatchers['Storage']): void {
    this.registerDispatcher('Storage', dispatcher);
  }

  registerTargetDispatcher(dispatcher: ProtocolDispatchers['Target']): void {
    this.registerDispatcher('Target', dispatcher);
  }

  registerTracingDispatcher(dispatcher: ProtocolDispatchers['Tracing']): void {
    this.registerDispatcher('Tracing', dispatcher);
  }

  registerWebAudioDispatcher(dispatcher: ProtocolDispatchers['WebAudio']): void {
    this.registerDispatcher('WebAudio', dispatcher);
  }

  registerWebAuthnDispatcher(dispatcher: ProtocolDispatchers['WebAuthn']): void {
    this.registerDispatcher('WebAuthn', dispatcher);
  }

  /**
   * The only typed counterpart for removal; for other domains call unregisterDispatcher with the
   * domain's name. Pass the same object that was registered.
   */
  unregisterDebuggerDispatcher(dispatcher: ProtocolDispatchers['Debugger']): void {
    this.unregisterDispatcher('Debugger', dispatcher);
  }
}

/**
 * Asks the factory for a connection for a target that brought none. A factory must have been set
 * through Connection.setFactory before such a target is built, otherwise the constructor throws.
 */
function makeConnection(): Connection {
  const factory = Connection.getFactory();
  if (!factory) {
    throw new Error('No connection factory is set');
  }
  return factory();
}
