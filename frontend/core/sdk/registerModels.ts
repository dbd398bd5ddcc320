import {ConsoleModel} from './ConsoleModel.ts';
import {CookieModel} from './CookieModel.ts';
import {CPUProfilerModel} from './CPUProfilerModel.ts';
import {DebuggerModel} from './DebuggerModel.ts';
import {EmulationModel} from './EmulationModel.ts';
import {HeapProfilerModel} from './HeapProfilerModel.ts';
import {IOModel} from './IOModel.ts';
import {IssuesModel} from './IssuesModel.ts';
import {LogModel} from './LogModel.ts';
import {NetworkManager} from './NetworkManager.ts';
import {ResourceTreeModel} from './ResourceTreeModel.ts';
import {RuntimeModel} from './RuntimeModel.ts';
import {SDKModel} from './SDKModel.ts';
import {SecurityOriginManager} from './SecurityOriginManager.ts';
import {StorageKeyManager} from './StorageKeyManager.ts';
import {Capability} from './Target.ts';

/**
 * The models that a target can have. The order is behaviour: it is the order in which a new target sends its first
 * commands. Backends send what an app has logged right after their reply to `Runtime.enable`; the console listens once
 * the resource tree has answered, which therefore must be asked for before.
 */
export function registerModels(): void {
  SDKModel.register(ResourceTreeModel, {capabilities: Capability.DOM, autostart: true, early: true});
  SDKModel.register(ConsoleModel, {capabilities: Capability.JS, autostart: true});
  SDKModel.register(RuntimeModel, {capabilities: Capability.JS, autostart: true});
  SDKModel.register(DebuggerModel, {capabilities: Capability.JS, autostart: true});
  SDKModel.register(CPUProfilerModel, {capabilities: Capability.JS, autostart: true});
  SDKModel.register(HeapProfilerModel, {capabilities: Capability.JS, autostart: false});
  SDKModel.register(NetworkManager, {capabilities: Capability.NETWORK, autostart: true});
  SDKModel.register(LogModel, {capabilities: Capability.LOG, autostart: true});
  SDKModel.register(CookieModel, {capabilities: Capability.NETWORK, autostart: false});
  SDKModel.register(IssuesModel, {capabilities: Capability.AUDITS, autostart: false});
  SDKModel.register(EmulationModel, {capabilities: Capability.EMULATION, autostart: false});
  SDKModel.register(IOModel, {capabilities: Capability.IO, autostart: false});
  SDKModel.register(SecurityOriginManager, {capabilities: 0, autostart: false});
  SDKModel.register(StorageKeyManager, {capabilities: 0, autostart: false});
}
