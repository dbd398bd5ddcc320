// biome-ignore-all lint/performance/noBarrelFile: used as one name, `VisualLogging.action('clear').track({click: true})`
export {setVeDebugLoggingEnabled} from './debugMode.ts';
export {isUnderInspection, setVeDebuggingEnabled} from './inspectionOverlay.ts';
export {logClick, logKeyDown, logResize, logSettingAccess} from './interactions.ts';
export * from './jslog.ts';
/** @public */
export type {Loggable} from './LoggingState.ts';
export {registerParentProvider, setMappedParent} from './parents.ts';
export {registerLoggable, replaceLoggable, startLogging} from './passes.ts';
