/*
 * Registers the model classes with SDKModel, each with the capabilities it asks of a target and
 * whether it starts along with it. The function has to run before a target is created, as the
 * tests beside it do. Models that register themselves, such as PerformanceMetricsModel with its
 * ensureRegistered, are not in this list.
 */
import {AccessibilityModel} from '#core/sdk/accessibility/AccessibilityModel.ts';
import {CSSModel} from '#core/sdk/css/CSSModel.ts';
import {DebuggerModel} from '#core/sdk/debugger/DebuggerModel.ts';
import {DOMModel} from '#core/sdk/dom/DOMModel.ts';
import {DOMDebuggerModel} from '#core/sdk/dom_debugger/DOMDebuggerModel.ts';
import {EventBreakpointsModel} from '#core/sdk/dom_debugger/EventBreakpointsModel.ts';
import {EmulationModel} from '#core/sdk/emulation/EmulationModel.ts';
import {CookieModel} from '#core/sdk/network/CookieModel.ts';
import {NetworkManager} from '#core/sdk/network/NetworkManager.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import {IOModel} from '#core/sdk/page/IOModel.ts';
import {IssuesModel} from '#core/sdk/page/IssuesModel.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {ScreenCaptureModel} from '#core/sdk/page/ScreenCaptureModel.ts';
import {CPUProfilerModel} from '#core/sdk/profiling/CPUProfilerModel.ts';
import {HeapProfilerModel} from '#core/sdk/profiling/HeapProfilerModel.ts';
import {ConsoleModel} from '#core/sdk/runtime/ConsoleModel.ts';
import {LogModel} from '#core/sdk/runtime/LogModel.ts';
import {RuntimeModel} from '#core/sdk/runtime/RuntimeModel.ts';
import {ServiceWorkerManager} from '#core/sdk/service_worker/ServiceWorkerManager.ts';
import {SecurityOriginManager} from '#core/sdk/storage/SecurityOriginManager.ts';
import {StorageKeyManager} from '#core/sdk/storage/StorageKeyManager.ts';
import {Capability} from '#core/sdk/target/Target.ts';
import {SDKModel} from './SDKModel.ts';

/**
 * The models that a target can have. Their order matters, because a new target sends its first commands in this order.
 * Backends send an app's earlier messages right after their reply to `Runtime.enable`, but the Console listens only
 * after the resource tree has been received. So the resource tree must be requested first.
 */
export function registerModels(): void {
  // The one entry marked as early. If the resource tree were requested after `Runtime.enable`, the
  // replayed messages could arrive before the Console listens and be lost.
  SDKModel.register(ResourceTreeModel, {capabilities: Capability.DOM, autostart: true, early: true});
  // The models that ask only for JS also suit targets without a page of their own: workers have a
  // console model, and a Node process has a debugger model.
  SDKModel.register(ConsoleModel, {capabilities: Capability.JS, autostart: true});
  SDKModel.register(RuntimeModel, {capabilities: Capability.JS, autostart: true});
  SDKModel.register(DebuggerModel, {capabilities: Capability.JS, autostart: true});
  SDKModel.register(CPUProfilerModel, {capabilities: Capability.JS, autostart: true});
  // Unlike the CPU profiler, this one does not start with the target.
  SDKModel.register(HeapProfilerModel, {capabilities: Capability.JS, autostart: false});
  // The test of this function expects `Network.enable` ahead of `Page.getResourceTree`, although
  // this line comes after that of the resource tree. Run it after moving any line.
  SDKModel.register(NetworkManager, {capabilities: Capability.NETWORK, autostart: true});
  SDKModel.register(LogModel, {capabilities: Capability.LOG, autostart: true});
  SDKModel.register(DOMModel, {capabilities: Capability.DOM, autostart: true});
  SDKModel.register(CSSModel, {capabilities: Capability.DOM, autostart: true});
  SDKModel.register(OverlayModel, {capabilities: Capability.DOM, autostart: true});
  SDKModel.register(ServiceWorkerManager, {capabilities: Capability.SERVICE_WORKER, autostart: true});
  // These two ask for different capabilities, so a target may have one without the other.
  SDKModel.register(DOMDebuggerModel, {capabilities: Capability.DOM, autostart: false});
  SDKModel.register(EventBreakpointsModel, {capabilities: Capability.EVENT_BREAKPOINTS, autostart: false});
  SDKModel.register(AccessibilityModel, {capabilities: Capability.DOM, autostart: false});
  SDKModel.register(ScreenCaptureModel, {capabilities: Capability.SCREEN_CAPTURE, autostart: false});
  // Asks for the same capability as NetworkManager, but does not start with the target.
  SDKModel.register(CookieModel, {capabilities: Capability.NETWORK, autostart: false});
  SDKModel.register(IssuesModel, {capabilities: Capability.AUDITS, autostart: false});
  // Starts with the target, unlike the entries around it.
  SDKModel.register(EmulationModel, {capabilities: Capability.EMULATION, autostart: true});
  SDKModel.register(IOModel, {capabilities: Capability.IO, autostart: false});
  // The last two name no capability, so they are not tied to one kind of target.
  SDKModel.register(SecurityOriginManager, {capabilities: 0, autostart: false});
  SDKModel.register(StorageKeyManager, {capabilities: 0, autostart: false});
}
