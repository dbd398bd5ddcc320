import {type EventDescriptor, type EventTargetEvent, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {ConsoleModel, RuntimeModel} from '#core/sdk/ids.ts';
import {ConsoleMessage} from '#core/sdk/runtime/ConsoleMessage.ts';
import {type EntryAddedEvent, LogModel} from '#core/sdk/runtime/LogModel.ts';
import {type SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';
import {NetworkLog} from './NetworkLog.ts';

/** The time in milliseconds that a worker has to start and report for itself. */
const WORKER_DELAY = 1000;

const subscriptions = new WeakMap<LogModel, EventDescriptor[]>();
let instance: LogManager | undefined;

/** Adds the browser's own log entries to the Console. */
export class LogManager implements SDKModelObserver<LogModel> {
  /** The ids of targets that have ended and whose own messages are listed. */
  readonly #reported = new Set<string>();

  constructor() {
    TargetManager.instance().observeModels(LogModel, this);
  }

  static instance({forceNew}: {forceNew?: boolean} = {}): LogManager {
    if (!instance || forceNew) {
      instance = new LogManager();
    }
    return instance;
  }

  modelAdded(logModel: LogModel): void {
    subscriptions.set(logModel, [logModel.addEventListener('EntryAdded', this.logEntryAdded, this)]);
  }

  modelRemoved(logModel: LogModel): void {
    removeEventListeners(subscriptions.get(logModel) ?? []);
    const target = logModel.target();
    if (target.model(ConsoleModel)?.messages().length) {
      this.#reported.add(target.id());
    }
  }

  logEntryAdded({data: {logModel, entry}}: EventTargetEvent<EntryAddedEvent>): void {
    const target = logModel.target();
    const {source, level, text, networkRequestId, workerId = ''} = entry;
    const message = new ConsoleMessage(target.model(RuntimeModel), source, level, text, {
      url: entry.url,
      line: entry.lineNumber,
      parameters: [text, ...(entry.args ?? [])],
      stackTrace: entry.stackTrace,
      timestamp: entry.timestamp,
      workerId: entry.workerId,
      category: entry.category,
      affectedResources: networkRequestId ? {requestId: networkRequestId} : undefined,
    });
    if (networkRequestId) {
      NetworkLog.instance().associateConsoleMessageWithRequest(message, networkRequestId);
    }
    const add = () => target.model(ConsoleModel)?.addMessage(message);
    if (source !== 'worker') {
      add();
      return;
    }
    // A worker with a target of its own reports the same entry itself, unless it ends before it is asked.
    setTimeout(() => {
      if (!this.#reported.has(workerId) && !TargetManager.instance().targetById(workerId)) {
        add();
      }
    }, WORKER_DELAY);
  }
}
