/**
 * Batches the DOM work of elements and panels into animation frames: all reads of a frame run before its writes, so
 * the page lays out at most once per frame. Named tasks coalesce, the last callback wins.
 */

export class RenderCoordinatorNewFrameEvent extends Event {
  static readonly eventName = 'newframe';
  constructor() {
    super(RenderCoordinatorNewFrameEvent.eventName);
  }
}

export class RenderCoordinatorQueueEmptyEvent extends Event {
  static readonly eventName = 'renderqueueempty';
  constructor() {
    super(RenderCoordinatorQueueEmptyEvent.eventName);
  }
}

export interface LoggingRecord {
  time: number;
  value: string;
}

export interface LoggingOptions {
  /** Leaves out tasks that were queued without a label. */
  onlyNamed?: boolean;
  storageLimit?: number;
}

type Callback<T> = () => T | PromiseLike<T>;
type Phase = 'Read' | 'Write';

const PHASE_TIMEOUT = 1500;
const DEFAULT_STORAGE_LIMIT = 100;
const UNNAMED = {read: 'Unnamed read', write: 'Unnamed write', scroll: 'Unnamed scroll'} as const;
const UNNAMED_LABELS: ReadonlySet<string> = new Set(Object.values(UNNAMED));

class Task {
  readonly label: string;
  /** Read when the task runs: a later request of the same label replaces it. */
  handler: Callback<unknown>;
  readonly promise: Promise<unknown>;
  readonly trigger: () => void;
  readonly cancel: (error: Error) => void;

  constructor(label: string, handler: Callback<unknown>) {
    this.label = label;
    this.handler = handler;
    const started = Promise.withResolvers<void>();
    this.trigger = started.resolve;
    this.cancel = started.reject;
    this.promise = started.promise.then(() => this.handler());
  }
}

const queues: Record<Phase, Task[]> = {Read: [], Write: []};
let frameRequested = false;
let logging: LoggingOptions | null = null;
let records: LoggingRecord[] = [];

export function read<T>(callback: Callback<T>): Promise<T>;
export function read<T>(label: string, callback: Callback<T>): Promise<T>;
export function read<T>(labelOrCallback: string | Callback<T>, callback?: Callback<T>): Promise<T> {
  return request('read', 'Read', labelOrCallback, callback);
}

export function write<T>(callback: Callback<T>): Promise<T>;
export function write<T>(label: string, callback: Callback<T>): Promise<T>;
export function write<T>(labelOrCallback: string | Callback<T>, callback?: Callback<T>): Promise<T> {
  return request('write', 'Write', labelOrCallback, callback);
}

/** Scrolling forces layout, so it runs in the read phase. */
export function scroll<T>(callback: Callback<T>): Promise<T>;
export function scroll<T>(label: string, callback: Callback<T>): Promise<T>;
export function scroll<T>(labelOrCallback: string | Callback<T>, callback?: Callback<T>): Promise<T> {
  return request('scroll', 'Read', labelOrCallback, callback);
}

async function request<T>(
  kind: keyof typeof UNNAMED,
  phase: Phase,
  labelOrCallback: string | Callback<T>,
  callback?: Callback<T>,
): Promise<T> {
  if (typeof labelOrCallback !== 'string') {
    return enqueue(phase, UNNAMED[kind], labelOrCallback) as Promise<T>;
  }
  if (!callback) {
    throw new Error(`${kind[0].toUpperCase()}${kind.slice(1)} called with label but no callback`);
  }
  return enqueue(phase, labelOrCallback, callback) as Promise<T>;
}

function enqueue(phase: Phase, name: string, handler: Callback<unknown>): Promise<unknown> {
  const label = `[${phase}]: ${name}`;
  let task = UNNAMED_LABELS.has(name) ? undefined : queues[phase].find(waiting => waiting.label === label);
  if (task) {
    task.handler = handler;
  } else {
    task = new Task(label, handler);
    queues[phase].push(task);
  }
  requestFrame();
  return task.promise;
}

export function hasPendingWork(): boolean {
  return queues.Read.length > 0 || queues.Write.length > 0;
}

/** Resolves when all queued work has run; with `waitForWork`, not before some work has been queued and run. */
export async function done(options?: {waitForWork: boolean}): Promise<void> {
  if (!hasPendingWork() && !options?.waitForWork) {
    log('[Queue empty]');
    return;
  }
  await new Promise(resolve =>
    window.addEventListener(RenderCoordinatorQueueEmptyEvent.eventName, resolve, {once: true}),
  );
}

/** Rejects the promises of all waiting tasks; their callbacks never run. */
export function cancelPending(): void {
  const error = new Error();
  for (const task of [...queues.Read, ...queues.Write]) {
    task.cancel(error);
  }
}

function requestFrame(): void {
  if (!frameRequested) {
    frameRequested = true;
    requestAnimationFrame(runFrame);
  }
}

async function runFrame(): Promise<void> {
  if (!hasPendingWork()) {
    // Marked first, so that work queued by a listener gets a frame of its own.
    frameRequested = false;
    window.dispatchEvent(new RenderCoordinatorQueueEmptyEvent());
    log('[Queue empty]');
    return;
  }
  window.dispatchEvent(new RenderCoordinatorNewFrameEvent());
  log('[New frame]');

  const readers = queues.Read;
  const writers = queues.Write;
  queues.Read = [];
  queues.Write = [];
  await runPhase(readers, 'Readers');
  await runPhase(writers, 'Writers');

  frameRequested = false;
  requestFrame();
}

/** A slow task delays its phase only up to a limit. Its caller still gets the result or error. */
async function runPhase(tasks: Task[], name: string): Promise<void> {
  if (!tasks.length) {
    return;
  }
  for (const task of tasks) {
    log(task.label);
    task.trigger();
  }
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeout = new Promise<void>(resolve => {
    timer = setTimeout(() => {
      console.error(`${name} took over ${PHASE_TIMEOUT}ms. Possible deadlock?`);
      resolve();
    }, PHASE_TIMEOUT);
  });
  try {
    await Promise.race([Promise.all(tasks.map(task => task.promise)), timeout]);
  } catch {
    // Delivered to the task's caller.
  }
  clearTimeout(timer);
}

export function setLoggingEnabled(enabled: boolean, options: LoggingOptions = {}): void {
  logging = enabled ? options : null;
  if (!enabled) {
    records = [];
  }
}

/** The records collected so far, oldest first; the next call starts anew. */
export function takeLoggingRecords(): LoggingRecord[] {
  const taken = records;
  records = [];
  return taken;
}

function log(value: string): void {
  if (!logging || (logging.onlyNamed && UNNAMED_LABELS.has(value.replace(/^\[\w+\]: /, '')))) {
    return;
  }
  records.push({time: performance.now(), value});
  while (records.length > (logging.storageLimit ?? DEFAULT_STORAGE_LIMIT)) {
    records.shift();
  }
}

// Automation waits on this for rendering to settle.
Object.assign(globalThis, {__getRenderCoordinatorPendingFrames: () => (hasPendingWork() ? 1 : 0)});
