import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {ResourceTreeModel} from '#core/sdk/ids.ts';
import type {ResourceTreeFrame} from '#core/sdk/page/ResourceTreeFrame.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import type {Project} from '#models/workspace/Project.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import type {ProjectType, WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {ContentProviderBasedProject} from './ContentProviderBasedProject.ts';

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  FrameAttributionAdded: 'FrameAttributionAdded',
  FrameAttributionRemoved: 'FrameAttributionRemoved',
});

export interface FrameAttributionEvent {
  uiSourceCode: UISourceCode;
  frame: ResourceTreeFrame;
}

export interface EventTypes {
  FrameAttributionAdded: FrameAttributionEvent;
  FrameAttributionRemoved: FrameAttributionEvent;
}

type FrameId = string | null | undefined;

const attributions = new WeakMap<UISourceCode, Map<string, {frame: ResourceTreeFrame; count: number}>>();
const targets = new WeakMap<Project, Target>();
let manager: NetworkProjectManager | undefined;

/** Dispatches an event when a frame starts or stops using a file that is already in the workspace. */
export class NetworkProjectManager extends ObjectWrapper<EventTypes> {
  static instance({forceNew = false} = {}): NetworkProjectManager {
    if (!manager || forceNew) {
      manager = new NetworkProjectManager();
    }
    return manager;
  }
}

/** Finds the target of a project, and the frames that use a file. */
export class NetworkProject {
  /** Creates a project for files that the target has loaded. */
  static create(workspace: WorkspaceImpl, id: string, type: ProjectType, target: Target): ContentProviderBasedProject {
    const project = new ContentProviderBasedProject(workspace, id, type, '', false);
    targets.set(project, target);
    return project;
  }

  static setTargetForProject(project: Project, target: Target): void {
    targets.set(project, target);
  }

  static getTargetForProject(project: Project): Target | null {
    return targets.get(project) ?? null;
  }

  static targetForUISourceCode(uiSourceCode: UISourceCode): Target | null {
    return NetworkProject.getTargetForProject(uiSourceCode.project());
  }

  static resolveFrame(uiSourceCode: UISourceCode, frameId: FrameId): ResourceTreeFrame | null {
    const model = frameId ? NetworkProject.targetForUISourceCode(uiSourceCode)?.model(ResourceTreeModel) : null;
    return (frameId && model?.frameForId(frameId)) || null;
  }

  /** Dispatches no event, so call it before the file is added to its project. */
  static setInitialFrameAttribution(uiSourceCode: UISourceCode, frameId: FrameId): void {
    const frame = NetworkProject.resolveFrame(uiSourceCode, frameId);
    if (frame) {
      attributions.set(uiSourceCode, new Map([[frame.id, {frame, count: 1}]]));
    }
  }

  static cloneInitialFrameAttribution(from: UISourceCode, to: UISourceCode): void {
    const frames = attributions.get(from);
    if (frames) {
      attributions.set(to, new Map(Array.from(frames, ([frameId, entry]) => [frameId, {...entry}])));
    }
  }

  /** Counts how often a frame uses the file. Only its first use is announced. */
  static addFrameAttribution(uiSourceCode: UISourceCode, frameId: FrameId): void {
    const frame = NetworkProject.resolveFrame(uiSourceCode, frameId);
    const frames = attributions.get(uiSourceCode);
    if (!frame || !frames) {
      return;
    }
    const entry = frames.get(frame.id) ?? {frame, count: 0};
    frames.set(frame.id, entry);
    if (++entry.count === 1) {
      NetworkProjectManager.instance().dispatchEventToListeners('FrameAttributionAdded', {uiSourceCode, frame});
    }
  }

  static removeFrameAttribution(uiSourceCode: UISourceCode, frameId: FrameId): void {
    const frames = attributions.get(uiSourceCode);
    if (!frames || !frameId) {
      return;
    }
    const entry = frames.get(frameId);
    console.assert(Boolean(entry), `Failed to remove frame attribution for url: ${uiSourceCode.url()}`);
    if (entry && --entry.count === 0) {
      frames.delete(frameId);
      const {frame} = entry;
      NetworkProjectManager.instance().dispatchEventToListeners('FrameAttributionRemoved', {uiSourceCode, frame});
    }
  }

  /** In the order of first use. Removed frames are left out. */
  static framesForUISourceCode(uiSourceCode: UISourceCode): ResourceTreeFrame[] {
    return [...(attributions.get(uiSourceCode)?.keys() ?? [])].flatMap(
      frameId => NetworkProject.resolveFrame(uiSourceCode, frameId) ?? [],
    );
  }
}
