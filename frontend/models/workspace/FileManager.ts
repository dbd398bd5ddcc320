import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';

export interface SaveResult {
  /** The path of the file, if the host reports it. */
  fileSystemPath?: string;
}

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({AppendedToURL: 'AppendedToURL'});

export interface EventTypes {
  AppendedToURL: string;
}

let instance: FileManager | undefined;

/** Saves files for the user through the host. All exports use this class. */
export class FileManager extends ObjectWrapper<EventTypes> {
  readonly #waitingSaves = new Map<string, (result: SaveResult | null) => void>();

  constructor() {
    super();
    const {events} = InspectorFrontendHostInstance;
    events.addEventListener('savedURL', ({data: {url, fileSystemPath}}) => this.#settle(url, {fileSystemPath}));
    events.addEventListener('canceledSaveURL', ({data: url}) => this.#settle(url, null));
    events.addEventListener('appendedToURL', ({data: url}) => this.dispatchEventToListeners('AppendedToURL', url));
  }

  static instance({forceNew = false} = {}): FileManager {
    if (!instance || forceNew) {
      instance = new FileManager();
    }
    return instance;
  }

  /** Null if the user cancelled, or if the same file is saved again before the host has answered. */
  save(url: string, content: string, forceSaveAs: boolean, isBase64: boolean): Promise<SaveResult | null> {
    this.#settle(url, null);
    return new Promise(resolve => {
      // The host may answer before the call returns.
      this.#waitingSaves.set(url, resolve);
      InspectorFrontendHostInstance.save(url, content, forceSaveAs, isBase64);
    });
  }

  /** The event "AppendedToURL" confirms that the host has received the text. */
  append(url: string, content: string): void {
    InspectorFrontendHostInstance.append(url, content);
  }

  /** The host may write the file only after this. */
  close(url: string): void {
    InspectorFrontendHostInstance.close(url);
  }

  #settle(url: string, result: SaveResult | null): void {
    const resolve = this.#waitingSaves.get(url);
    this.#waitingSaves.delete(url);
    resolve?.(result);
  }
}
