import type {ChildTargetManager as ChildTargetManagerClass} from './ChildTargetManager.ts';
import type {ConsoleModel as ConsoleModelClass} from './ConsoleModel.ts';
import type {CookieModel as CookieModelClass} from './CookieModel.ts';
import type {CPUProfilerModel as CPUProfilerModelClass} from './CPUProfilerModel.ts';
import type {DebuggerModel as DebuggerModelClass} from './DebuggerModel.ts';
import type {HeapProfilerModel as HeapProfilerModelClass} from './HeapProfilerModel.ts';
import type {IOModel as IOModelClass} from './IOModel.ts';
import type {IssuesModel as IssuesModelClass} from './IssuesModel.ts';
import type {LogModel as LogModelClass} from './LogModel.ts';
import type {NetworkManager as NetworkManagerClass} from './NetworkManager.ts';
import type {ReactNativeApplicationModel as ReactNativeApplicationModelClass} from './ReactNativeApplicationModel.ts';
import type {ResourceTreeModel as ResourceTreeModelClass} from './ResourceTreeModel.ts';
import type {RuntimeModel as RuntimeModelClass} from './RuntimeModel.ts';
import type {ModelKey} from './SDKModel.ts';
import type {SecurityOriginManager as SecurityOriginManagerClass} from './SecurityOriginManager.ts';
import type {StorageKeyManager as StorageKeyManagerClass} from './StorageKeyManager.ts';

// Models need each other in circles. Here each has a light id and its type under one name, so that
// `target.model(DebuggerModel)` reads alike with the id and with the class, and no model's file imports another's.

function modelId<T>(modelName: string): ModelKey<T> {
  return {modelName, prototype: null as T};
}

export type ChildTargetManager = ChildTargetManagerClass;
export const ChildTargetManager = modelId<ChildTargetManagerClass>('ChildTargetManager');

export type ConsoleModel = ConsoleModelClass;
export const ConsoleModel = modelId<ConsoleModelClass>('ConsoleModel');

export type CookieModel = CookieModelClass;
export const CookieModel = modelId<CookieModelClass>('CookieModel');

export type CPUProfilerModel = CPUProfilerModelClass;
export const CPUProfilerModel = modelId<CPUProfilerModelClass>('CPUProfilerModel');

export type DebuggerModel = DebuggerModelClass;
export const DebuggerModel = modelId<DebuggerModelClass>('DebuggerModel');

export type HeapProfilerModel = HeapProfilerModelClass;
export const HeapProfilerModel = modelId<HeapProfilerModelClass>('HeapProfilerModel');

export type IOModel = IOModelClass;
export const IOModel = modelId<IOModelClass>('IOModel');

export type IssuesModel = IssuesModelClass;
export const IssuesModel = modelId<IssuesModelClass>('IssuesModel');

export type LogModel = LogModelClass;
export const LogModel = modelId<LogModelClass>('LogModel');

export type NetworkManager = NetworkManagerClass;
export const NetworkManager = modelId<NetworkManagerClass>('NetworkManager');

export type ReactNativeApplicationModel = ReactNativeApplicationModelClass;
export const ReactNativeApplicationModel = modelId<ReactNativeApplicationModelClass>('ReactNativeApplicationModel');

export type ResourceTreeModel = ResourceTreeModelClass;
export const ResourceTreeModel = modelId<ResourceTreeModelClass>('ResourceTreeModel');

export type RuntimeModel = RuntimeModelClass;
export const RuntimeModel = modelId<RuntimeModelClass>('RuntimeModel');

export type SecurityOriginManager = SecurityOriginManagerClass;
export const SecurityOriginManager = modelId<SecurityOriginManagerClass>('SecurityOriginManager');

export type StorageKeyManager = StorageKeyManagerClass;
export const StorageKeyManager = modelId<StorageKeyManagerClass>('StorageKeyManager');
