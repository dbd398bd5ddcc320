// biome-ignore-all lint/performance/noBarrelFile: all that the registrations load, as one module
export {CLSRect, Linkifier as CLSLinkifier} from './CLSLinkifier.ts';
export {ActionDelegate, EventRevealer, loadTimelineFromURL, TraceRevealer} from './panelDelegates.ts';
export {TimelinePanel} from './TimelinePanel.ts';
