/*
 * Gathers the registration functions of the panels for a page in a browser and runs them in one
 * pass. The shared shell goes first, so its features and the SDK models are registered before the
 * panels here. Each imported module exports its function under the same name, register, hence the
 * aliases. The entry point calls the combined function once, before it creates the runtime and the
 * main object.
 */
import {register as registerAccessibility} from '#panels/accessibility/accessibility-meta.ts';
import {register as registerAnimation} from '#panels/animation/animation-meta.ts';
import {register as registerApplication} from '#panels/application/application-meta.ts';
import {register as registerAutofill} from '#panels/autofill/autofill-meta.ts';
import {register as registerBrowserDebugger} from '#panels/browser_debugger/browser_debugger-meta.ts';
import {register as registerCSSOverview} from '#panels/css_overview/css_overview-meta.ts';
import {register as registerDeveloperResources} from '#panels/developer_resources/developer_resources-meta.ts';
import {register as registerDuzovirari} from '#panels/duzovirari/duzovirari-meta.ts';
import {register as registerElements} from '#panels/elements/elements-meta.ts';
import {register as registerEmulation} from '#panels/emulation/emulation-meta.ts';
import {register as registerIssues} from '#panels/issues/issues-meta.ts';
import {register as registerLayerViewer} from '#panels/layer_viewer/layer_viewer-meta.ts';
import {register as registerLayers} from '#panels/layers/layers-meta.ts';
import {register as registerMedia} from '#panels/media/media-meta.ts';
import {register as registerThrottling} from '#panels/mobile_throttling/mobile_throttling-meta.ts';
import {register as registerNetwork} from '#panels/network/network-meta.ts';
import {register as registerPerformanceMonitor} from '#panels/performance_monitor/performance_monitor-meta.ts';
import {register as registerRecorder} from '#panels/recorder/recorder-meta.ts';
import {register as registerSecurity} from '#panels/security/security-meta.ts';
import {register as registerSensors} from '#panels/sensors/sensors-meta.ts';
import {register as registerTimeline} from '#panels/timeline/timeline-meta.ts';
import {register as registerWebAudio} from '#panels/web_audio/web_audio-meta.ts';
import {register as registerWebAuthn} from '#panels/webauthn/webauthn-meta.ts';
import {register as registerWhatsNew} from '#panels/whats_new/whats_new-meta.ts';
import {register as registerInspectorMain} from '../inspector_main/inspector_main-meta.ts';
import {register as registerShell} from '../shell/shell.ts';

/**
 * The array decides the order of registration, while the imports above are merely sorted by path.
 * A new panel needs both an import and an entry here: with the import alone its module is loaded,
 * but its function never runs. The shell has to stay an entry too, since the sources, console and
 * settings panels come in through it.
 */
const MODULES = [
  registerShell,
  registerCSSOverview,
  registerElements,
  registerBrowserDebugger,
  registerNetwork,
  registerSecurity,
  registerEmulation,
  registerSensors,
  registerAccessibility,
  registerAnimation,
  registerDeveloperResources,
  registerAutofill,
  registerInspectorMain,
  registerApplication,
  registerIssues,
  registerLayers,
  registerDuzovirari,
  registerMedia,
  registerThrottling,
  registerPerformanceMonitor,
  registerTimeline,
  registerWebAudio,
  registerWebAuthn,
  registerLayerViewer,
  registerRecorder,
  registerWhatsNew,
];

/** All that there is for a page in a browser. */
export function register(): void {
  // The calls are synchronous and take no arguments. An exception from one ends the loop, so the
  // entries after it stay unregistered and the entry point doesn't get as far as its main object.
  for (const registerModule of MODULES) {
    registerModule();
  }
}
