import type {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {Events, type EventTypes} from './InspectorFrontendHostAPI.ts';
import {streamWrite} from './Streams.ts';

/** The parameters of the events that have more than one. */
const PARAMETERS: Partial<Record<Events, readonly string[]>> = {
  [Events.DispatchMessageChunk]: ['messageChunk', 'messageSize'],
  [Events.EyeDropperPickedColor]: ['r', 'g', 'b', 'a'],
  [Events.FileSystemAdded]: ['errorMessage', 'fileSystem'],
  [Events.FileSystemFilesChangedAddedRemoved]: ['changed', 'added', 'removed'],
  [Events.IndexingTotalWorkCalculated]: ['requestId', 'fileSystemPath', 'totalWork'],
  [Events.IndexingWorked]: ['requestId', 'fileSystemPath', 'worked'],
  [Events.IndexingDone]: ['requestId', 'fileSystemPath'],
  [Events.KeyEventUnhandled]: ['type', 'key', 'keyCode', 'modifiers'],
  [Events.RevealSourceLine]: ['url', 'lineNumber', 'columnNumber'],
  [Events.SavedURL]: ['url', 'fileSystemPath'],
  [Events.SearchCompleted]: ['requestId', 'fileSystemPath', 'files'],
};

/** A native embedder calls the page through this object. It has a method for each event, with the event's name. */
export class EmbedderEventDispatcher {
  readonly [method: string]: (...args: never[]) => unknown;

  constructor(events: ObjectWrapper<EventTypes>) {
    const methods = Object.values(Events).map(event => [
      event,
      (...args: unknown[]) => {
        const names = PARAMETERS[event];
        const data = names ? Object.fromEntries(names.map((name, index) => [name, args[index]])) : args[0];
        try {
          events.dispatchEventToListeners(event, data as never);
        } catch (error) {
          // The embedder can't do anything about a listener's failure.
          console.error(`${error} ${error instanceof Error ? error.stack : ''}`);
        }
      },
    ]);
    Object.assign(this, Object.fromEntries(methods), {streamWrite});
  }
}
