/*
 * Mirrors the frames, their resources, workers and opened windows as tree elements below a given
 * header. The constructor subscribes to frame and target events, and each handler finds its
 * element through one of two maps, keyed by frame id and by target id. Frames have to be listed
 * before anything that hangs below them, because child frames, workers and windows are dropped
 * when no parent element is found. A full pass over the known frames, windows and workers
 * therefore runs in that order, and repeating it adds only what is absent.
 */
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {FrameManager} from '#core/sdk/page/FrameManager.ts';
import type {Resource} from '#core/sdk/page/Resource.ts';
import type {ResourceTreeFrame} from '#core/sdk/page/ResourceTreeFrame.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {ChildTargetManager} from '#core/sdk/target/ChildTargetManager.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {SidebarHost} from '#panels/application/sidebar/SidebarItemTreeElement.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import type {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import {FrameTreeElement} from './FrameTreeElement.ts';
import type {OpenedWindowTreeElement} from './frameChildElements.ts';

type TargetInfo = Protocol.Target.TargetInfo;

/** Keeps the tree of the frames in scope under the sidebar's "Frames" header. */
export class ResourcesSection {
  readonly #panel: SidebarHost;
  readonly #header: TreeElement;
  /**
   * Keyed by frame id. An entry may outlive its place in the tree, so presence in the map alone
   * does not prove that the frame is shown.
   */
  readonly #frames = new Map<string, FrameTreeElement>();
  /**
   * Keyed by the target id of the window, so that later updates and the closing of a window reach
   * its element without a search through the openers.
   */
  readonly #windows = new Map<string, OpenedWindowTreeElement>();

  constructor(panel: SidebarHost, header: TreeElement) {
    this.#panel = panel;
    this.#header = header;
    ARIAUtils.setLabel(header.listItemElement, 'Resources Section');
    const frames = FrameManager.instance();
    frames.addEventListener('FrameAddedToTarget', ({data}) => this.#frameAdded(data.frame));
    frames.addEventListener('FrameRemoved', ({data}) => this.#frameDetached(data.frameId));
    frames.addEventListener('FrameNavigated', ({data}) => this.#frameNavigated(data.frame));
    frames.addEventListener('ResourceAdded', ({data}) =>
      this.#elementOf(data.resource.frame())?.appendResource(data.resource),
    );
    const manager = TargetManager.instance();
    const scoped = {scoped: true};
    manager.addModelListener(ChildTargetManager, 'TargetCreated', ({data}) => this.#windowOpened(data), this, scoped);
    manager.addModelListener(
      ChildTargetManager,
      'TargetInfoChanged',
      ({data}) => this.#windows.get(data.targetId)?.update(data),
      this,
      scoped,
    );
    manager.addModelListener(
      ChildTargetManager,
      'TargetDestroyed',
      ({data}) => this.#windowDestroyed(data),
      this,
      scoped,
    );
    manager.addModelListener(ResourceTreeModel, 'CachedResourcesLoaded', this.#addAll, this, scoped);
    manager.observeTargets(
      {
        // A target that is its own outermost target triggers the full pass; any other target can
        // only contribute a worker.
        targetAdded: target => (target.outermostTarget() === target ? this.#addAll() : void this.#addWorker(target)),
        targetRemoved: target => {
          // The target does not say which frame lists the worker, so every frame is told and has
          // to match the id itself.
          for (const frame of this.#frames.values()) {
            frame.workerEnded(target.id());
          }
        },
      },
      scoped,
    );
  }

  reset(): void {
    // Deleting the current key while iterating over a `Map` does not make the loop skip the
    // remaining ones.
    for (const frameId of this.#frames.keys()) {
      this.#frameDetached(frameId);
    }
    this.#windows.clear();
  }

  revealAndSelectFrame(frame: ResourceTreeFrame): void {
    this.#elementOf(frame)?.revealAndSelect();
  }

  /**
   * Resolves without doing anything if the frame is out of scope or not listed, or if it has no
   * element for the resource.
   */
  async revealResource(resource: Resource, lineNumber?: number, columnNumber?: number): Promise<void> {
    await this.#elementOf(resource.frame())?.elementForResource(resource)?.revealResource(lineNumber, columnNumber);
  }

  /**
   * The scope is checked on each lookup, so events of a frame outside the scope are ignored even
   * if an element for it is still in the map.
   */
  #elementOf(frame: ResourceTreeFrame | null | undefined): FrameTreeElement | undefined {
    return frame && TargetManager.instance().isInScope(frame.resourceTreeModel())
      ? this.#frames.get(frame.id)
      : undefined;
  }

  /** Adds whatever is not listed yet. */
  #addAll(): void {
    // Climbs to the nearest listed ancestor, then adds downwards. For a chain A > B > C with only
    // A listed, the call for C first calls itself for B, which stops at A; B is added, then C.
    // Testing `treeOutline` instead of the map entry means an element that has left the tree is
    // built anew.
    const addWithParents = (frame: ResourceTreeFrame | null): void => {
      if (frame && !this.#frames.get(frame.id)?.treeOutline) {
        addWithParents(frame.parentFrame());
        this.#frameAdded(frame);
      }
    };
    for (const frame of FrameManager.instance().getAllFrames()) {
      addWithParents(frame);
    }
    const manager = TargetManager.instance();
    for (const info of manager.models(ChildTargetManager, {scoped: true}).flatMap(model => model.targetInfos())) {
      this.#windowOpened(info);
    }
    for (const target of manager.targets()) {
      void this.#addWorker(target);
    }
  }

  #frameAdded(frame: ResourceTreeFrame): void {
    // A frame without a parent goes directly below the header. A child whose parent has no element
    // gives undefined here and is skipped; the full pass avoids that by adding parents first.
    const parent = frame.parentFrame() ? this.#elementOf(frame.parentFrame()) : this.#header;
    if (!parent || !TargetManager.instance().isInScope(frame.resourceTreeModel())) {
      return;
    }
    // A frame that is reported twice replaces its earlier element, so one id never has two
    // elements from this map.
    this.#frameDetached(frame.id);
    const element = new FrameTreeElement(this.#panel, frame);
    this.#frames.set(frame.id, element);
    parent.appendChild(element);
    // Resources loaded before the element existed raised their events too early to be shown, so
    // they are copied over now.
    for (const resource of frame.resources()) {
      element.appendResource(resource);
    }
  }

  #frameDetached(frameId: string): void {
    this.#frames.get(frameId)?.remove();
    this.#frames.delete(frameId);
  }

  #frameNavigated(frame: ResourceTreeFrame): void {
    this.#elementOf(frame)?.frameNavigated();
    if (frame.isOutermostFrame()) {
      // Service workers outlive the document.
      for (const target of TargetManager.instance()
        .targets()
        .filter(target => target.type() === Type.ServiceWorker)) {
        void this.#addWorker(target);
      }
    }
  }

  async #addWorker(target: Target): Promise<void> {
    const parent = target.parentTarget();
    if (
      parent &&
      (target.type() === Type.Worker || target.type() === Type.ServiceWorker) &&
      TargetManager.instance().isInScope(target)
    ) {
      // Asks the parent target for the description, which takes a round trip. The target may go
      // away meanwhile, hence the check for disposal after the wait.
      const {targetInfo} = await parent.targetAgent().invoke_getTargetInfo({targetId: target.id()});
      if (targetInfo && !target.isDisposed()) {
        // A worker is listed below the main frame of its parent target, whichever frame of that
        // target started it.
        this.#elementOf(parent.model(ResourceTreeModel)?.mainFrame)?.workerCreated(targetInfo);
      }
    }
  }

  #windowOpened(info: TargetInfo): void {
    // The opener's id is looked up among the frame ids. Windows without an opener, or with one
    // that is not listed, are left out.
    const opener = info.type === 'page' && info.openerId && this.#frames.get(info.openerId);
    // The full pass reports known windows again, so an id that is already listed must not get a
    // second element.
    if (opener && !this.#windows.has(info.targetId)) {
      this.#windows.set(info.targetId, opener.windowOpened(info));
    }
  }

  #windowDestroyed(targetId: string): void {
    this.#windows.get(targetId)?.windowClosed();
    // Forgetting the id only ends the updates; the element itself is told that its window has
    // closed and is not removed here.
    this.#windows.delete(targetId);
  }
}
