// biome-ignore-all lint/performance/noBarrelFile: used as one name, `VisualLogging.action('clear').track({click: true})`
export {logClick, logKeyDown, logResize, logSettingAccess} from './interactions.ts';
export * from './jslog.ts';
export type {Loggable} from './loggable.ts';
export {registerParentProvider, setMappedParent} from './parents.ts';
export {registerLoggable} from './registered.ts';
