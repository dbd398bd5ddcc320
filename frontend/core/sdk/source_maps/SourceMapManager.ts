/*
 * Resolves, downloads and builds source maps for attached clients, and finds the map of a client
 * or the client of a map. Attaching first announces the client to listeners, who may cancel, then
 * loads in the background; the outcome arrives through events and the client's promise. A stored
 * entry lasts until the client is detached, and a load that finishes after its entry was removed
 * or replaced registers nothing.
 */
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {EmptyUrlString, type UrlString} from '#core/platform/RorEzuvuPath.ts';
import {PageResourceLoader, type PageResourceLoadInitiator} from '#core/sdk/page/PageResourceLoader.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import type {SourceMap} from './SourceMap.ts';
import {parseSourceMap, type SourceMapPayload} from './SourceMapPayload.ts';

export const Events = Object.freeze({
  SourceMapWillAttach: 'SourceMapWillAttach',
  SourceMapFailedToAttach: 'SourceMapFailedToAttach',
  SourceMapAttached: 'SourceMapAttached',
  SourceMapDetached: 'SourceMapDetached',
});

export interface EventTypes<T> {
  /** Attaching can be cancelled while this event is dispatched. */
  SourceMapWillAttach: {client: T};
  /**
   * Also dispatched when a listener cancels or a client without a loaded map is detached, so one
   * client can get it twice: after a failed load and again on detaching.
   */
  SourceMapFailedToAttach: {client: T};
  SourceMapAttached: {client: T; sourceMap: SourceMap};
  SourceMapDetached: {client: T; sourceMap: SourceMap};
}

/** Anything that can have a source map. */
export interface SourceMapClient {
  createPageResourceLoadInitiator(): PageResourceLoadInitiator;
}

/**
 * The object's identity stands for one attachment: `#load` compares it with the current entry to
 * notice a detached or re-attached client.
 */
interface ClientData {
  /**
   * Kept unresolved, so re-attaching resolves it against the page address of that moment.
   */
  relativeSourceURL: string;
  relativeSourceMapURL: string;
  sourceMap?: SourceMap;
  sourceMapPromise: Promise<SourceMap | undefined>;
}

/** Loads the source maps of one target's scripts, or of its style sheets. */
export class SourceMapManager<T extends SourceMapClient> extends ObjectWrapper<EventTypes<T>> {
  readonly #target: Target;
  #enabled = true;
  readonly #clientData = new Map<T, ClientData>();
  readonly #clientsBySourceMap = new Map<SourceMap, T>();
  /**
   * Set for the `SourceMapWillAttach` dispatch; finding it changed afterwards means the attaching
   * was cancelled.
   */
  #attachingClient: T | null = null;

  constructor(target: Target) {
    super();
    this.#target = target;
  }

  /** While disabled, source maps are only remembered, to be attached later. */
  setEnabled(enabled: boolean): void {
    if (enabled === this.#enabled) {
      return;
    }
    // Detaching deletes the entries whose URLs the second loop needs, so they are copied first.
    const clients = [...this.#clientData];
    for (const [client] of clients) {
      this.detachSourceMap(client);
    }
    // The switch comes between the loops: disabling detaches with events and then stores silently,
    // while enabling detaches silently and then loads.
    this.#enabled = enabled;
    for (const [client, {relativeSourceURL, relativeSourceMapURL}] of clients) {
      this.attachSourceMap(client, relativeSourceURL, relativeSourceMapURL);
    }
  }

  /** The address of the page that the target belongs to. */
  static getBaseUrl(target: Target | null): UrlString {
    // Targets that aren't frames, such as workers, take the address of their nearest frame
    // ancestor.
    while (target && target.type() !== Type.FRAME) {
      target = target.parentTarget();
    }
    return (target?.inspectedURL() as UrlString | undefined) ?? EmptyUrlString;
  }

  static resolveRelativeSourceURL(target: Target | null, url: string): UrlString {
    return ParsedURL.completeURL(SourceMapManager.getBaseUrl(target), url) ?? (url as UrlString);
  }

  sourceMapForClient(client: T): SourceMap | undefined {
    return this.#clientData.get(client)?.sourceMap;
  }

  /** Waits if the map is still loading. Resolves to undefined if there is none. */
  sourceMapForClientPromise(client: T): Promise<SourceMap | undefined> {
    return this.#clientData.get(client)?.sourceMapPromise ?? Promise.resolve(undefined);
  }

  clientForSourceMap(sourceMap: SourceMap): T | undefined {
    return this.#clientsBySourceMap.get(sourceMap);
  }

  /** A client can have only one map at a time. Detach it before attaching another. */
  attachSourceMap(client: T, relativeSourceURL: string, relativeSourceMapURL: string | null | undefined): void {
    if (this.#clientData.has(client)) {
      throw new Error('SourceMap is already attached or being attached to client');
    }
    if (!relativeSourceMapURL) {
      return;
    }
    const data: ClientData = {relativeSourceURL, relativeSourceMapURL, sourceMapPromise: Promise.resolve(undefined)};
    if (!this.#enabled) {
      this.#clientData.set(client, data);
      return;
    }
    const sourceURL = SourceMapManager.resolveRelativeSourceURL(this.#target, relativeSourceURL);
    // The base is the script's address, not the page's: 'app.js.map' for '/js/app.js' becomes
    // '/js/app.js.map'.
    const sourceMapURL = ParsedURL.completeURL(sourceURL, relativeSourceMapURL);
    // The client has no entry during the announcement, so a listener can't stop it by detaching. A
    // cancelled client isn't stored and can be attached again at once.
    if (sourceMapURL && !this.#announce(client)) {
      this.dispatchEventToListeners('SourceMapFailedToAttach', {client});
      return;
    }
    if (sourceMapURL) {
      data.sourceMapPromise = this.#load(client, data, sourceURL, sourceMapURL);
    }
    // Stored in the same synchronous run, before a download can finish; otherwise `#load` would
    // find no matching entry and not register the map.
    this.#clientData.set(client, data);
  }

  /** Returns whether no listener has cancelled the attaching. */
  #announce(client: T): boolean {
    // A listener that attaches client B while A is announced overwrites A here; B's call resets
    // the field to null, so A then counts as cancelled.
    if (this.#attachingClient) {
      console.error('Attaching source map may cancel previously attaching source map');
    }
    this.#attachingClient = client;
    this.dispatchEventToListeners('SourceMapWillAttach', {client});
    if (this.#attachingClient === client) {
      this.#attachingClient = null;
      return true;
    }
    if (this.#attachingClient) {
      console.error('Cancelling source map attach because another source map is attaching');
    }
    return false;
  }

  async #load(client: T, data: ClientData, sourceURL: string, sourceMapURL: string): Promise<SourceMap | undefined> {
    let sourceMap: SourceMap;
    try {
      // Most targets have no source map, so the code is loaded together with the first map.
      const [payload, {SourceMap}] = await Promise.all([
        loadSourceMap(sourceMapURL, client.createPageResourceLoadInitiator()),
        import('./SourceMap.ts'),
      ]);
      sourceMap = new SourceMap(sourceURL, sourceMapURL, payload);
    } catch {
      // If the client was detached meanwhile, `detachSourceMap` has already reported the failure.
      if (this.#clientData.get(client) === data) {
        this.dispatchEventToListeners('SourceMapFailedToAttach', {client});
      }
      return undefined;
    }
    if (this.#clientData.get(client) === data) {
      // Both lookups are filled before the event, so listeners can use them.
      data.sourceMap = sourceMap;
      this.#clientsBySourceMap.set(sourceMap, client);
      this.dispatchEventToListeners('SourceMapAttached', {client, sourceMap});
    }
    return sourceMap;
  }

  /** Works only while `SourceMapWillAttach` is dispatched for this client. */
  cancelAttachSourceMap(client: T): void {
    if (client === this.#attachingClient) {
      this.#attachingClient = null;
    } else if (this.#attachingClient) {
      console.error('cancel attach source map requested but a different source map was being attached');
    } else {
      console.error('cancel attach source map requested but no source map was being attached');
    }
  }

  detachSourceMap(client: T): void {
    const data = this.#clientData.get(client);
    if (!data) {
      return;
    }
    // Removed before any event, so a listener may attach the client again, and a pending load
    // finds its entry gone.
    this.#clientData.delete(client);
    if (!this.#enabled) {
      return;
    }
    const {sourceMap} = data;
    if (sourceMap) {
      this.#clientsBySourceMap.delete(sourceMap);
      this.dispatchEventToListeners('SourceMapDetached', {client, sourceMap});
    } else {
      this.dispatchEventToListeners('SourceMapFailedToAttach', {client});
    }
  }
}

/** Rejects if there is no source map at the URL. */
export async function loadSourceMap(url: string, initiator: PageResourceLoadInitiator): Promise<SourceMapPayload> {
  const {content} = await PageResourceLoader.instance().loadResource(url, initiator);
  const payload = parseSourceMap(content);
  if (!payload) {
    throw new Error(`There is no source map at ${url}`);
  }
  return payload;
}

/** Null if there is no source map at the URL. */
export async function tryLoadSourceMap(
  url: string,
  initiator: PageResourceLoadInitiator,
): Promise<SourceMapPayload | null> {
  try {
    // Without `await` here, a rejection would bypass the `catch` and reach the caller.
    return await loadSourceMap(url, initiator);
  } catch {
    return null;
  }
}
