/*
 * Maps the name of a CDP command to a function that builds its reply from the server, the
 * runtime's id and the command's parameters. The entries of the literal have replies of their own:
 * two carry the runtime's id, one passes an object's id on to the translator, and the rest are
 * fixed. The loop at the end then adds the names that get just an empty object. All this happens
 * while the module loads, so importers find the map complete.
 */
import type {Fields} from './json/values.ts';
import type {RorEzuvuServer} from './RorEzuvuServer.ts';

type Method = (server: RorEzuvuServer, runtimeId: string, params: Fields) => object;

/**
 * Shared by all replies without content, so it must never be changed: a field added to it would
 * appear in each of them.
 */
const empty = {};

/**
 * The replies to CDP commands by method. All other methods are unknown, except `Network.getResponseBody` and
 * `Runtime.getProperties`: `CdpClient` handles them, because their answers may be very long.
 */
export const cdpMethods = new Map<unknown, Method>([
  [
    'Page.getResourceTree',
    () => ({
      frameTree: {
        frame: {
          id: 'root',
          loaderId: 'root',
          url: '',
          domainAndRegistry: '',
          securityOrigin: '',
          mimeType: 'text/html',
        },
        childFrames: [],
        resources: [],
      },
    }),
  ],
  ['Runtime.getIsolateId', (_server, runtimeId) => ({id: `nvra-${runtimeId}`})],
  ['Runtime.getHeapUsage', () => ({usedSize: 0, totalSize: 0})],
  [
    'Runtime.releaseObject',
    ({translator}, _runtimeId, {objectId}) => {
      // The only entry that acts on the server; the reply is the same whatever the translator does
      // with the id.
      translator.releaseObject(objectId);
      return empty;
    },
  ],
  ['Debugger.enable', (_server, runtimeId) => ({debuggerId: `nvra-debugger-${runtimeId}`})],
  ['Storage.getStorageKeyForFrame', () => ({storageKey: ''})],
  ['Page.addScriptToEvaluateOnNewDocument', () => ({identifier: 'nvra-bootstrap'})],
  ['Runtime.evaluate', () => ({result: {type: 'undefined'}})],
  [
    'Schema.getDomains',
    () => ({
      domains: [
        {name: 'Runtime', version: '1.3'},
        {name: 'Network', version: '1.3'},
      ],
    }),
  ],
]);

/** Commands that an inspector sends to every target and that need no action here. */
const acknowledged = `
  Animation.enable Audits.enable Autofill.enable Autofill.setAddresses CSS.enable DOM.enable
  DOMDebugger.setBreakOnCSPViolation Debugger.setAsyncCallStackDepth Debugger.setBlackboxPatterns
  Debugger.setPauseOnExceptions Emulation.setEmulatedMedia Emulation.setEmulatedVisionDeficiency
  Emulation.setFocusEmulationEnabled Inspector.enable Log.enable Log.startViolationsReport HeapProfiler.enable
  Network.clearAcceptedEncodingsOverride Network.configureDurableMessages Network.disable Network.enable
  Network.setAttachDebugStack Overlay.enable Overlay.setShowGridOverlays Overlay.setShowFlexOverlays
  Overlay.setShowScrollSnapOverlays Overlay.setShowContainerQueryOverlays Overlay.setShowIsolatedElements
  Overlay.setShowViewportSizeOnResize Overlay.hideHighlight Page.enable Page.setAdBlockingEnabled Profiler.enable
  ReactNativeApplication.enable Runtime.addBinding Runtime.disable Runtime.enable Runtime.runIfWaitingForDebugger
  ServiceWorker.enable Target.setAutoAttach Target.setDiscoverTargets Target.setRemoteLocations`;
// Without `trim`, the line break at the start of the template would make `split` return an empty
// first name, and that would be registered too.
for (const method of acknowledged.trim().split(/\s+/)) {
  // Replaces an entry of the same name, so a command with a reply of its own, such as
  // `Debugger.enable`, must stay out of the list.
  cdpMethods.set(method, () => empty);
}
