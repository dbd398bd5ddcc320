/*
 * Gives each listed model a small key that stands in for its class, so that code can ask a target
 * for a model without loading that model's file. All imports here are type-only and vanish when
 * the code is compiled, so at run time this module depends on nothing and can't be part of an
 * import circle. Each entry pairs a type with a constant of the same name: annotations pick up the
 * type, and calls such as `target.model(DOMModel)` pick up the constant. The imports are renamed
 * because the plain names are declared again below.
 */
import type {AccessibilityModel as AccessibilityModelClass} from '#core/sdk/accessibility/AccessibilityModel.ts';
import type {AnimationModel as AnimationModelClass} from '#core/sdk/animation/AnimationModel.ts';
import type {CSSModel as CSSModelClass} from '#core/sdk/css/CSSModel.ts';
import type {DebuggerModel as DebuggerModelClass} from '#core/sdk/debugger/DebuggerModel.ts';
import type {DOMModel as DOMModelClass} from '#core/sdk/dom/DOMModel.ts';
import type {DOMDebuggerModel as DOMDebuggerModelClass} from '#core/sdk/dom_debugger/DOMDebuggerModel.ts';
import type {EventBreakpointsModel as EventBreakpointsModelClass} from '#core/sdk/dom_debugger/EventBreakpointsModel.ts';
import type {EmulationModel as EmulationModelClass} from '#core/sdk/emulation/EmulationModel.ts';
import type {CookieModel as CookieModelClass} from '#core/sdk/network/CookieModel.ts';
import type {NetworkManager as NetworkManagerClass} from '#core/sdk/network/NetworkManager.ts';
import type {OverlayModel as OverlayModelClass} from '#core/sdk/overlay/OverlayModel.ts';
import type {IOModel as IOModelClass} from '#core/sdk/page/IOModel.ts';
import type {IssuesModel as IssuesModelClass} from '#core/sdk/page/IssuesModel.ts';
import type {ResourceTreeModel as ResourceTreeModelClass} from '#core/sdk/page/ResourceTreeModel.ts';
import type {ScreenCaptureModel as ScreenCaptureModelClass} from '#core/sdk/page/ScreenCaptureModel.ts';
import type {CPUProfilerModel as CPUProfilerModelClass} from '#core/sdk/profiling/CPUProfilerModel.ts';
import type {HeapProfilerModel as HeapProfilerModelClass} from '#core/sdk/profiling/HeapProfilerModel.ts';
import type {ConsoleModel as ConsoleModelClass} from '#core/sdk/runtime/ConsoleModel.ts';
import type {LogModel as LogModelClass} from '#core/sdk/runtime/LogModel.ts';
import type {ReactNativeApplicationModel as ReactNativeApplicationModelClass} from '#core/sdk/runtime/ReactNativeApplicationModel.ts';
import type {RuntimeModel as RuntimeModelClass} from '#core/sdk/runtime/RuntimeModel.ts';
import type {SecurityOriginManager as SecurityOriginManagerClass} from '#core/sdk/storage/SecurityOriginManager.ts';
import type {StorageBucketsModel as StorageBucketsModelClass} from '#core/sdk/storage/StorageBucketsModel.ts';
import type {StorageKeyManager as StorageKeyManagerClass} from '#core/sdk/storage/StorageKeyManager.ts';
import type {ChildTargetManager as ChildTargetManagerClass} from '#core/sdk/target/ChildTargetManager.ts';
import type {ModelKey} from './SDKModel.ts';

// Models refer to each other in circles. So each model has a light id and its type under one name here:
// `target.model(DebuggerModel)` looks the same with the id and with the class, and no model has to import another one's
// file.

function modelId<T>(modelName: string): ModelKey<T> {
  // The null is there for the type checker only: a class has a `prototype` of its instance type,
  // so a key whose `prototype` is typed as T carries T in the same place. At run time nothing may
  // read through it. What identifies the model is `modelName`, which has to equal the static
  // `modelName` of the class, like the one in PaintProfilerModel, for id and class to mean the
  // same model.
  return {modelName, prototype: null as T};
}

export type AccessibilityModel = AccessibilityModelClass;
/**
 * The type argument can't be inferred from the string; without it T would be `unknown`. Nor are
 * the two compared: `modelId<CSSModelClass>('DOMModel')` would compile and give one model's type
 * to another one's name. So change both together.
 */
export const AccessibilityModel = modelId<AccessibilityModelClass>('AccessibilityModel');

export type AnimationModel = AnimationModelClass;
export const AnimationModel = modelId<AnimationModelClass>('AnimationModel');

export type ChildTargetManager = ChildTargetManagerClass;
/**
 * An id is a plain object and not a class: `new` and `instanceof` fail with it, and it has no
 * static members of the model. Code that needs those has to import the class from its own file.
 */
export const ChildTargetManager = modelId<ChildTargetManagerClass>('ChildTargetManager');

export type ConsoleModel = ConsoleModelClass;
export const ConsoleModel = modelId<ConsoleModelClass>('ConsoleModel');

export type CookieModel = CookieModelClass;
export const CookieModel = modelId<CookieModelClass>('CookieModel');

export type CPUProfilerModel = CPUProfilerModelClass;
export const CPUProfilerModel = modelId<CPUProfilerModelClass>('CPUProfilerModel');

export type CSSModel = CSSModelClass;
export const CSSModel = modelId<CSSModelClass>('CSSModel');

export type DebuggerModel = DebuggerModelClass;
export const DebuggerModel = modelId<DebuggerModelClass>('DebuggerModel');

export type DOMDebuggerModel = DOMDebuggerModelClass;
export const DOMDebuggerModel = modelId<DOMDebuggerModelClass>('DOMDebuggerModel');

export type DOMModel = DOMModelClass;
/**
 * LayerTreeBase passes this id to `target.model` and calls `pushNodesByBackendIdsToFrontend` on
 * the result with full type checking, without importing the DOM model's file.
 */
export const DOMModel = modelId<DOMModelClass>('DOMModel');

export type EmulationModel = EmulationModelClass;
export const EmulationModel = modelId<EmulationModelClass>('EmulationModel');

export type EventBreakpointsModel = EventBreakpointsModelClass;
export const EventBreakpointsModel = modelId<EventBreakpointsModelClass>('EventBreakpointsModel');

export type HeapProfilerModel = HeapProfilerModelClass;
export const HeapProfilerModel = modelId<HeapProfilerModelClass>('HeapProfilerModel');

export type IOModel = IOModelClass;
export const IOModel = modelId<IOModelClass>('IOModel');

/** @public */
export type IssuesModel = IssuesModelClass;
export const IssuesModel = modelId<IssuesModelClass>('IssuesModel');

export type LogModel = LogModelClass;
export const LogModel = modelId<LogModelClass>('LogModel');

export type NetworkManager = NetworkManagerClass;
export const NetworkManager = modelId<NetworkManagerClass>('NetworkManager');

export type OverlayModel = OverlayModelClass;
export const OverlayModel = modelId<OverlayModelClass>('OverlayModel');

export type ReactNativeApplicationModel = ReactNativeApplicationModelClass;
export const ReactNativeApplicationModel = modelId<ReactNativeApplicationModelClass>('ReactNativeApplicationModel');

export type ResourceTreeModel = ResourceTreeModelClass;
/**
 * emulateLanguages reaches the main frame's id through this key. It needs a plain `import` for
 * that, since `import type` would leave no value to pass to `target.model`.
 */
export const ResourceTreeModel = modelId<ResourceTreeModelClass>('ResourceTreeModel');

export type RuntimeModel = RuntimeModelClass;
export const RuntimeModel = modelId<RuntimeModelClass>('RuntimeModel');

export type ScreenCaptureModel = ScreenCaptureModelClass;
export const ScreenCaptureModel = modelId<ScreenCaptureModelClass>('ScreenCaptureModel');

export type SecurityOriginManager = SecurityOriginManagerClass;
export const SecurityOriginManager = modelId<SecurityOriginManagerClass>('SecurityOriginManager');

export type StorageBucketsModel = StorageBucketsModelClass;
export const StorageBucketsModel = modelId<StorageBucketsModelClass>('StorageBucketsModel');

export type StorageKeyManager = StorageKeyManagerClass;
export const StorageKeyManager = modelId<StorageKeyManagerClass>('StorageKeyManager');
