/*
 * Registers extensions by the origin of their start page and serves their pages over message
 * ports. An extension that can't run yet waits in a queue until the inspected URL changes. Once
 * its page has posted a port, a command on it goes to the handler of its name, and the result goes
 * back if the command has a request id. Access checks lead from the port to its origin and on to
 * the registered extension's policy, and they fail whenever extensions are switched off as a
 * whole. Notifications take the opposite way, mostly by topic through the subscriptions.
 */
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {Events as HostEvents} from '#core/host/InspectorFrontendHostAPI.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {buildExtensionAPIInjectedScript} from '#models/extensions/ExtensionAPI.ts';
import {ExtensionStatus} from '#models/extensions/ExtensionStatus.ts';
import {HostsPolicy} from '#models/extensions/HostsPolicy.ts';
import {
  type CallbackMessage,
  type Command,
  type CommandName,
  type ExtensionDescription,
  REGISTRATION_MESSAGE,
  topics,
} from '#models/extensions/protocol.ts';
import {canInspectURL, RegisteredExtension} from '#models/extensions/RegisteredExtension.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {ThemeChangeEvent, ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';
import type {CommandHandler, Handlers} from './commands/CommandHandler.ts';
import {debuggerCommands} from './commands/debuggerCommands.ts';
import {pageCommands} from './commands/pageCommands.ts';
import {resourceCommands} from './commands/resourceCommands.ts';
import {viewCommands} from './commands/viewCommands.ts';
import type {ViewSignals} from './ExtensionView.ts';
import {type Evaluation, type EvaluationRequest, evaluate} from './evaluate.ts';
import {addressesOf, type PageThing} from './pageThings.ts';
import {notifyPort, Subscriptions} from './Subscriptions.ts';
import {addTopicSources} from './topicSources.ts';

type TestHook = Parameters<typeof buildExtensionAPIInjectedScript>[4];

let instance: ExtensionServer | undefined;

/**
 * Runs the host's extensions: it loads their pages in frames, runs their commands and sends them notifications. An
 * extension can only access pages that its hosts policy allows.
 */
export class ExtensionServer implements ViewSignals {
  /** A host's test may set it before it adds extensions. */
  extensionAPITestHook?: TestHook;
  /** The host's id of the tab that is inspected. */
  inspectedTabId: string | null;
  readonly subscriptions = new Subscriptions();
  readonly #handlers: Handlers<CommandName>;
  /**
   * The origin that the browser reported when the port was registered. Later commands are judged
   * by it and not by what they say about themselves.
   */
  readonly #origins = new WeakMap<MessagePort, string>();
  /** By the windows of the extensions' pages. */
  readonly #ports = new Map<Window, MessagePort>();
  /**
   * By origin. The first registration stays: another description with the same origin only adds a
   * frame and runs under the first one's policy.
   */
  readonly #registeredExtensions = new Map<string, RegisteredExtension>();
  /**
   * By origin, so an extension has at most one port here, the one set last.
   */
  readonly #themeChangeHandlers = new Map<string, MessagePort>();
  #pendingExtensions: ExtensionDescription[] = [];
  /** False while any target is attached that extensions must not access. */
  #extensionsEnabled = TargetManager.instance()
    .targets()
    .every(target => isInspectable(target));
  /** The ids by which extensions refer to requests. */
  readonly #requestIds = new WeakMap<NetworkRequest, number>();
  /**
   * Replaced on navigation, while the ids above stay with their requests.
   */
  #requests = new Map<number, NetworkRequest>();
  #lastRequestId = 0;

  private constructor() {
    // The groups form one table, so a command name that occurred in two of them would go to the
    // later one.
    this.#handlers = {
      ...viewCommands(this),
      ...pageCommands(this),
      ...resourceCommands(this),
      ...debuggerCommands(this),
    };
    addTopicSources(this);
    window.addEventListener('message', this.#onWindowMessage);
    const {RorEzuvuAPI} = globalThis as {RorEzuvuAPI?: {getInspectedTabId?(): string | undefined}};
    this.inspectedTabId = RorEzuvuAPI?.getInspectedTabId?.() ?? null;
    InspectorFrontendHostInstance.events.addEventListener(HostEvents.SetInspectedTabId, this.#setInspectedTabId, this);
    TargetManager.instance().addEventListener('InspectedURLChanged', this.#inspectedURLChanged, this);
    ThemeSupport.instance().addEventListener(ThemeChangeEvent.eventName, this.#onThemeChange);
  }

  static instance({forceNew = false} = {}): ExtensionServer {
    if (!instance || forceNew) {
      // The old server must stop listening first, or both would react to the same registration
      // message.
      instance?.dispose();
      instance = new ExtensionServer();
    }
    return instance;
  }

  /**
   * A listener goes away only if it is named with the same function, and for the host and target
   * events the same this, as in the constructor.
   */
  dispose(): void {
    window.removeEventListener('message', this.#onWindowMessage);
    InspectorFrontendHostInstance.events.removeEventListener(
      HostEvents.SetInspectedTabId,
      this.#setInspectedTabId,
      this,
    );
    TargetManager.instance().removeEventListener('InspectedURLChanged', this.#inspectedURLChanged, this);
    ThemeSupport.instance().removeEventListener(ThemeChangeEvent.eventName, this.#onThemeChange);
  }

  #setInspectedTabId({data}: {data: string}): void {
    this.inspectedTabId = data;
  }

  // ---- Extensions

  /**
   * False if the setup failed. Undefined if the extension was refused or waits for a page that it may access.
   */
  addExtension(description: ExtensionDescription): boolean | undefined {
    const inspectedURL = TargetManager.instance().inspectedURL();
    // One such URL switches off all extensions and not just this one. They stay off until the
    // primary page has a URL that they may access.
    if (inspectedURL && !canInspectURL(inspectedURL)) {
      this.#extensionsEnabled = false;
    }
    if (!inspectedURL || !this.#extensionsEnabled) {
      this.#pendingExtensions.push(description);
      return undefined;
    }
    const hostsPolicy = HostsPolicy.create(description.hostsPolicy);
    // Not queued, unlike the other cases that return undefined, since another page wouldn't change
    // the policy.
    if (!hostsPolicy) {
      return undefined;
    }
    const {startPage, name, allowFileAccess = false} = description;
    try {
      const {origin} = new URL(startPage);
      // URL reports the text "null" for opaque origins, such as that of a data: URL. Such
      // extensions would all share one key, so the error leads to false below.
      if (origin === 'null') {
        throw new Error('Its pages have no origin by which to know them');
      }
      const extension = new RegisteredExtension(name || `Extension ${origin}`, hostsPolicy, allowFileAccess);
      if (!extension.isAllowedOnTarget(inspectedURL)) {
        this.#pendingExtensions.push(description);
        return undefined;
      }
      if (!this.#registeredExtensions.has(origin)) {
        const script = buildExtensionAPIInjectedScript(
          description,
          this.inspectedTabId,
          ThemeSupport.instance().themeName(),
          ShortcutRegistry.instance().globalShortcutKeys(),
          this.extensionAPITestHook,
        );
        // The script and the registration must be in place before the frame is added: the page
        // needs the API when it loads, and a port from an unknown origin is ignored.
        InspectorFrontendHostInstance.setInjectedScriptForOrigin(origin, script);
        this.#registeredExtensions.set(origin, extension);
      }
      addExtensionFrame(startPage);
      return true;
    } catch (error) {
      console.error(`Failed to initialize extension ${startPage}:${error}`);
      return false;
    }
  }

  #inspectedURLChanged({data: target}: {data: Target}): void {
    // This applies to any target, so a single frame can switch extensions off. Only a change of
    // the primary page, further down, switches them on again.
    if (!isInspectable(target)) {
      this.#extensionsEnabled = false;
      return;
    }
    if (target !== TargetManager.instance().primaryPageTarget()) {
      return;
    }
    const url = target.inspectedURL();
    this.#requests = new Map();
    // Must come before the notification, because the check for each port reads this flag.
    this.#extensionsEnabled = true;
    this.subscriptions.notify('inspected-url-changed', [url], port => this.extensionAllowedOnTarget(target, port));
    // Empties the queue before the loop starts. An extension that addExtension puts back then
    // waits for the next URL instead of being tried again in this round.
    for (const description of this.#pendingExtensions.splice(0)) {
      this.addExtension(description);
    }
  }

  // ---- Permissions

  getExtensionOrigin(port: MessagePort): string {
    return this.#origins.get(port)!;
  }

  registeredExtension(port: MessagePort): RegisteredExtension {
    const extension = this.#registeredExtensions.get(this.getExtensionOrigin(port));
    // Within a command, the error ends up as an E_FAILED answer.
    if (!extension) {
      throw new Error('Received a message from an unregistered extension');
    }
    return extension;
  }

  /**
   * Works from an origin, so it also serves evaluate, whose request carries an origin and no port.
   * An unknown origin gives false, where registeredExtension would throw.
   */
  #mayAccess(extensionOrigin: string, thing: PageThing): boolean {
    const extension = this.#registeredExtensions.get(extensionOrigin);
    return this.#extensionsEnabled && Boolean(extension?.isAllowedOnAddresses(addressesOf(thing)));
  }

  /** Whether the extension at the port may access what has this URL. */
  extensionAllowedOnURL(url: string, port: MessagePort): boolean {
    return this.#mayAccess(this.getExtensionOrigin(port), url);
  }

  /** Whether the extension at the port may run against the target. */
  extensionAllowedOnTarget(target: Target, port: MessagePort): boolean {
    return this.#extensionsEnabled && this.registeredExtension(port).isAllowedOnTarget(target.inspectedURL());
  }

  evaluate(request: EvaluationRequest): Promise<Evaluation> {
    return evaluate(request, thing => this.#mayAccess(request.extensionOrigin, thing));
  }

  // ---- The channel

  /** Only a page of a registered extension gets its port served. */
  readonly #onWindowMessage = ({data, origin, source, ports: [port]}: MessageEvent): void => {
    // Any window can post this text, so the origin that the browser reports decides.
    if (data !== REGISTRATION_MESSAGE || !port || !this.#registeredExtensions.has(origin)) {
      return;
    }
    // Must happen before the new port is stored, since that would overwrite the window's old entry
    // and leave the old port open.
    this.#closeOldPorts(source as Window);
    this.#ports.set(source as Window, port);
    this.#origins.set(port, origin);
    port.addEventListener('message', ({data}) => void this.#onCommand(data, port));
    port.addEventListener('close', () => this.subscriptions.forget(port));
    // A port with listeners added this way holds its messages back until it is started, so no
    // command gets lost before this line.
    port.start();
  };

  /** Not every browser reports that a port's page is gone. So check whenever a new page connects. */
  #closeOldPorts(source: Window): void {
    for (const [page, port] of this.#ports) {
      if (page === source || page.closed) {
        this.#ports.delete(page);
        port.close();
        // Closing a port fires the event only at its other end. Dispatching it here runs the
        // listeners that clean up after the page.
        port.dispatchEvent(new Event('close'));
      }
    }
  }

  async #onCommand(command: Command<CommandName>, port: MessagePort): Promise<void> {
    const {requestId} = command;
    try {
      const name = command.command;
      // Looks at own properties only. A name like toString, which every object inherits, would
      // otherwise pass for a handler; this way it gets E_NOTSUPPORTED.
      const handler = Object.hasOwn(this.#handlers, name) ? this.#handlers[name as CommandName] : undefined;
      const extensionOrigin = this.getExtensionOrigin(port);
      const answer = handler
        ? (handler as CommandHandler<CommandName>).handle(command, port, thing =>
            this.#mayAccess(extensionOrigin, thing),
          )
        : ExtensionStatus.E_NOTSUPPORTED(name);
      // Handlers return undefined to send no answer. The test comes before the await, so a promise
      // that resolves to undefined is still answered.
      if (answer !== undefined) {
        this.#answer(requestId, port, await answer);
      }
    } catch (error) {
      this.#answer(requestId, port, ExtensionStatus.E_FAILED(error instanceof Error ? error.message : String(error)));
    }
  }

  #answer(requestId: number | undefined, port: MessagePort, result: unknown): void {
    // Commands without an id get no answer, not even when they fail.
    if (requestId !== undefined) {
      port.postMessage({command: 'callback', requestId, result} satisfies CallbackMessage);
    }
  }

  // ---- Requests

  requestId(request: NetworkRequest): number {
    // A request keeps its number: the first one gets 1, asking again gives 1, and the next request
    // gets 2. The map is written on each call, since navigation empties it but not the ids.
    const id = this.#requestIds.get(request) ?? ++this.#lastRequestId;
    this.#requestIds.set(request, id);
    this.#requests.set(id, request);
    return id;
  }

  /** Undefined for ids from before the last navigation. */
  requestById(id: number): NetworkRequest | undefined {
    return this.#requests.get(id);
  }

  // ---- Notifications

  /** Notifies only extensions that may access the URL. Without a URL, none. */
  notifyAboutURL(topic: string, url: string, args: unknown[]): void {
    this.subscriptions.notify(topic, args, port => Boolean(url) && this.extensionAllowedOnURL(url, port));
  }

  notifyViewShown(id: string, frameIndex?: number): void {
    this.subscriptions.notify(topics.viewShown(id), [frameIndex]);
  }

  notifyViewHidden(id: string): void {
    this.subscriptions.notify(topics.viewHidden(id), []);
  }

  notifyButtonClicked(id: string): void {
    this.subscriptions.notify(topics.buttonClicked(id), []);
  }

  notifySearchAction(id: string, action: string, query?: string): void {
    // Only performSearch comes with a query; for the other actions of a panel it is undefined.
    this.subscriptions.notify(topics.panelSearch(id), [action, query]);
  }

  setThemeChangeHandler(port: MessagePort, isPresent: boolean): void {
    const origin = this.getExtensionOrigin(port);
    if (isPresent) {
      this.#themeChangeHandlers.set(origin, port);
    } else {
      this.#themeChangeHandlers.delete(origin);
    }
  }

  /**
   * An arrow function, so that this is bound and dispose can remove the very same function. It
   * posts to the ports directly, so the inspected page plays no part.
   */
  readonly #onThemeChange = (): void => {
    for (const port of this.#themeChangeHandlers.values()) {
      notifyPort(port, 'theme-changed', [ThemeSupport.instance().themeName()]);
    }
  };
}

/** A target without a URL has loaded nothing yet. */
function isInspectable(target: Target): boolean {
  const url = target.inspectedURL();
  return !url || canInspectURL(url);
}

/** Loads the extension's start page in a hidden frame, which stays as long as the inspector. */
function addExtensionFrame(startPage: string): void {
  // A hidden frame still loads its page and runs its scripts.
  const iframe = document.createElement('iframe');
  iframe.src = startPage;
  iframe.hidden = true;
  document.body.append(iframe);
}
