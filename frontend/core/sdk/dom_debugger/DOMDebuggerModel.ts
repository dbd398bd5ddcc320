/*
 * Keeps three records of DOM breakpoints in step: the list in memory, the backend's breakpoints
 * and the saved entries. A change by the user is applied to the backend, saved and then announced
 * with an event. When the document is updated, the list is emptied and rebuilt from the saved
 * entries, without saving. While the model is suspended, removed nodes and document updates are
 * ignored, so that losing the nodes doesn't erase what was saved. Event listeners are fetched on
 * request and not kept.
 */
import {Settings} from '#core/common/settings/Settings.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {DOMModel, RuntimeModel} from '#core/sdk/ids.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {DOMBreakpoint} from './DOMBreakpoint.ts';
import {EventListener} from './EventListener.ts';

type BreakpointType = Protocol.DOMDebugger.DOMBreakpointType;

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  DOMBreakpointAdded: 'DOMBreakpointAdded',
  DOMBreakpointToggled: 'DOMBreakpointToggled',
  DOMBreakpointsRemoved: 'DOMBreakpointsRemoved',
});

export interface EventTypes {
  DOMBreakpointAdded: DOMBreakpoint;
  DOMBreakpointToggled: DOMBreakpoint;
  DOMBreakpointsRemoved: DOMBreakpoint[];
}

export interface DOMBreakpointData {
  type: BreakpointType;
  node: DOMNode;
  /** If a subtree changed: the changed node, and whether a child was added. */
  targetNode: DOMNode | null;
  insertion: boolean;
}

/**
 * The path stands in for the node id, as it can be looked up again in a newly loaded document.
 */
interface SavedBreakpoint {
  url: string;
  path: string;
  type: BreakpointType;
  enabled: boolean;
}

/** The marker on nodes with an enabled breakpoint. */
export const BreakpointMarker = 'breakpoint-marker';

/**
 * The breakpoints on a target's nodes, which are saved by document URL and node path, and the event listeners of its
 * objects.
 */
export class DOMDebuggerModel extends SDKModel<EventTypes> {
  static readonly modelName = 'DOMDebuggerModel';

  /**
   * Field initialisers run after `super(target)`, so `this.target()` is available here.
   */
  readonly agent = this.target().domdebuggerAgent();
  readonly #runtimeModel: RuntimeModel;
  readonly #domModel: DOMModel;
  readonly #saved = Settings.instance().createListSetting<SavedBreakpoint>(
    'dom-breakpoints',
    {url: 'string', path: 'string', type: 'string'},
    'Local',
  );
  #breakpoints: DOMBreakpoint[] = [];
  /**
   * The number of the latest `#restore` run. A run that finds a higher number after waiting has
   * been overtaken.
   */
  #restoreCount = 0;
  suspended = false;

  constructor(target: Target) {
    super(target);
    this.#runtimeModel = target.model(RuntimeModel) as RuntimeModel;
    this.#domModel = target.model(DOMModel) as DOMModel;
    this.#domModel.addEventListener('DocumentUpdated', () => void this.#restore());
    this.#domModel.addEventListener('NodeRemoved', ({data: {node}}) => {
      if (!this.suspended) {
        // Also matches breakpoints on direct children of the removed node. Without the check for
        // suspension, `#remove` would delete the saved entries as well.
        this.#remove(breakpoint => breakpoint.node === node || breakpoint.node.parentNode === node);
      }
    });
    // If there is neither a document nor a breakpoint waiting for one, the document isn't
    // requested.
    if (this.#domModel.existingDocument() || this.#needsDocument()) {
      void this.#restore();
    }
  }

  runtimeModel(): RuntimeModel {
    return this.#runtimeModel;
  }

  override async suspendModel(): Promise<void> {
    this.suspended = true;
  }

  override async resumeModel(): Promise<void> {
    // Must be cleared before `postResumeModel` runs, because `#restore` returns at once while this
    // is set.
    this.suspended = false;
  }

  /** A suspension drops the document and thus the nodes that have breakpoints. */
  override async postResumeModel(): Promise<void> {
    if (this.#needsDocument()) {
      void this.#restore();
    }
  }

  /** Whether breakpoints wait for the document. Maybe nobody else asks for it. */
  #needsDocument(): boolean {
    // Entries for any URL count, since the document's URL may not be known yet. A model with a
    // parent model doesn't request the document because of saved entries.
    const isSaved = this.#saved.get().length > 0 && !this.#domModel.parentModel();
    return isSaved || this.#breakpoints.some(({node}) => !node.isRegistered());
  }

  async eventListeners(object: RemoteObject): Promise<EventListener[]> {
    // A remote object without an id, such as a primitive value, can't be named in the request.
    if (!object.objectId) {
      return [];
    }
    const runtime = this.#runtimeModel;
    // A failed assertion is only logged; the request is still sent.
    console.assert(object.runtimeModel() === runtime, 'The object belongs to another target.');
    const {listeners = []} = await this.agent.invoke_getEventListeners({objectId: object.objectId});
    const remote = (payload?: Protocol.Runtime.RemoteObject) => (payload ? runtime.createRemoteObject(payload) : null);
    return listeners.map(
      ({type, useCapture, passive, once, handler, originalHandler, scriptId, lineNumber, columnNumber}) => {
        const location = runtime.debuggerModel().createRawLocationByScriptId(scriptId, lineNumber, columnNumber);
        return new EventListener(
          this,
          object,
          type,
          useCapture,
          passive,
          once,
          remote(handler),
          remote(originalHandler),
          location,
          null,
        );
      },
    );
  }

  /** Saved breakpoints are restored when the document is loaded, so this requests it. */
  retrieveDOMBreakpoints(): void {
    // Returns before the document has arrived. Listen for `DOMBreakpointAdded` to learn of the
    // restored breakpoints.
    void this.#domModel.requestDocument();
  }

  domBreakpoints(): DOMBreakpoint[] {
    return this.#breakpoints.slice();
  }

  #find(node: DOMNode, type: BreakpointType): DOMBreakpoint | undefined {
    return this.#breakpoints.find(breakpoint => breakpoint.node === node && breakpoint.type === type);
  }

  /** Disabled breakpoints count, too. */
  hasDOMBreakpoint(node: DOMNode, type: BreakpointType): boolean {
    return Boolean(this.#find(node, type));
  }

  /** Enables the breakpoint if it exists. */
  setDOMBreakpoint(node: DOMNode, type: BreakpointType): DOMBreakpoint {
    const existing = this.#find(node, type);
    // There is at most one breakpoint per node and type, so callers get the existing object back,
    // enabled if it wasn't.
    if (existing) {
      this.toggleDOMBreakpoint(existing, true);
      return existing;
    }
    const breakpoint = new DOMBreakpoint(this, node, type, true);
    this.#add(breakpoint);
    this.#save();
    return breakpoint;
  }

  #add(breakpoint: DOMBreakpoint): void {
    // Add to the list before applying: `#apply` derives the marker from the list and would
    // otherwise miss this breakpoint.
    this.#breakpoints.push(breakpoint);
    if (breakpoint.enabled) {
      this.#apply(breakpoint);
    }
    this.dispatchEventToListeners('DOMBreakpointAdded', breakpoint);
  }

  toggleDOMBreakpoint(breakpoint: DOMBreakpoint, enabled: boolean): void {
    if (enabled !== breakpoint.enabled) {
      // `#apply` reads this field to choose between setting and removing, so it has to change
      // first.
      breakpoint.enabled = enabled;
      this.#apply(breakpoint);
      this.#save();
      this.dispatchEventToListeners('DOMBreakpointToggled', breakpoint);
    }
  }

  removeDOMBreakpoint(node: DOMNode, type: BreakpointType): void {
    this.#remove(breakpoint => breakpoint.node === node && breakpoint.type === type);
  }

  removeAllDOMBreakpoints(): void {
    this.#remove(() => true);
  }

  #remove(isRemoved: (breakpoint: DOMBreakpoint) => boolean): void {
    const removed = this.#breakpoints.filter(isRemoved);
    if (!removed.length) {
      return;
    }
    for (const breakpoint of removed.filter(({enabled}) => enabled)) {
      // Disabling first makes `#apply` send the removal and ignore this breakpoint for the marker.
      // If a node has two enabled breakpoints and loses one, its marker stays true.
      breakpoint.enabled = false;
      this.#apply(breakpoint);
    }
    this.#breakpoints = this.#breakpoints.filter(breakpoint => !removed.includes(breakpoint));
    // The list must already be reduced here, or the removed breakpoints would be saved again.
    this.#save();
    this.dispatchEventToListeners('DOMBreakpointsRemoved', removed);
  }

  /** Updates the page and the node's marker to match a breakpoint. */
  #apply({node, type, enabled}: DOMBreakpoint): void {
    const request = {nodeId: node.id, type};
    void (enabled ? this.agent.invoke_setDOMBreakpoint(request) : this.agent.invoke_removeDOMBreakpoint(request));
    // The marker belongs to the node, not to one breakpoint, so all breakpoints on the node are
    // considered. Null stands for no enabled one.
    node.setMarker(BreakpointMarker, this.#breakpoints.some(other => other.node === node && other.enabled) || null);
  }

  #save(): void {
    const url = this.#domModel.existingDocument()?.documentURL ?? '';
    // Replaces the entries for the current URL and keeps those of other documents. Paths are
    // computed anew for all breakpoints, so a save also records nodes that have moved.
    this.#saved.set([
      ...this.#saved.get().filter(entry => entry.url !== url),
      ...this.#breakpoints.map(({node, type, enabled}) => ({url, path: node.path(), type, enabled})),
    ]);
  }

  async #restore(): Promise<void> {
    if (this.suspended) {
      return;
    }
    // Loading the document starts this a second time. Only the latest run continues.
    const run = ++this.#restoreCount;
    // Empties the list and passes the old breakpoints to the listeners. Nothing is saved, so the
    // entries remain for the rest of this method.
    this.dispatchEventToListeners('DOMBreakpointsRemoved', this.#breakpoints.splice(0));
    const url = (await this.#domModel.requestDocument())?.documentURL ?? '';
    // A run that was overtaken while waiting gets no entries and ends without effect.
    const entries = run === this.#restoreCount ? this.#saved.get().filter(entry => entry.url === url) : [];
    await Promise.all(
      entries.map(async ({path, type, enabled}) => {
        const node = this.#domModel.nodeForId(await this.#domModel.pushNodeByPathToFrontend(path));
        // Much can happen during the lookup: the path may lead nowhere, a newer run may have
        // started, or the user may have set the same breakpoint.
        if (node && run === this.#restoreCount && !this.#find(node, type)) {
          // Don't save here. With two of three entries restored, a save would write those two and
          // lose the third.
          this.#add(new DOMBreakpoint(this, node, type, enabled));
        }
      }),
    );
  }

  /** Describes the cause of a pause on a DOM breakpoint. Null if its node is unknown. */
  resolveDOMBreakpointData(auxData: {
    type?: BreakpointType;
    nodeId?: number;
    targetNodeId?: number;
    insertion?: boolean;
  }): DOMBreakpointData | null {
    const {type, nodeId, targetNodeId, insertion = false} = auxData;
    const node = this.#domModel.nodeForId(nodeId);
    if (!type || !node) {
      return null;
    }
    // The target node and the insertion flag are reported for subtree changes only. For other
    // types they are null and false, whatever the data says.
    const isSubtree = type === 'subtree-modified';
    return {
      type,
      node,
      targetNode: isSubtree ? this.#domModel.nodeForId(targetNodeId) : null,
      insertion: isSubtree && insertion,
    };
  }
}
