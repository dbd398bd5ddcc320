/*
 * Holds what the browser last reported about one version of a service worker, together with the
 * states before it. The constructor and later reports both go through `update`, which overwrites
 * the plain fields and puts a new state at the head of a linked history. The predicates and `mode`
 * keep no data of their own: they read `currentState` through two getters, so they change as soon
 * as `update` has run. Routing rules can arrive in two forms, and both are turned into the same
 * records with JSON strings.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {ServiceWorkerRegistration} from './ServiceWorkerRegistration.ts';

const UIStrings = {
  stopped: 'stopped',
  starting: 'starting',
  running: 'running',
  stopping: 'stopping',
  new: 'new',
  installing: 'installing',
  installed: 'installed',
  activating: 'activating',
  activated: 'activated',
  redundant: 'redundant',
} as const;
const str_ = i18n.registerUIStrings('core/sdk/service_worker/ServiceWorkerVersion', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Coarser than the status: six statuses fold into these four values. `Mode` is derived from them,
 * so the literals that `mode()` returns are checked by the compiler.
 */
export const Modes = Object.freeze({
  INSTALLING: 'installing',
  WAITING: 'waiting',
  ACTIVE: 'active',
  REDUNDANT: 'redundant',
});
export type Mode = (typeof Modes)[keyof typeof Modes];

type Status = Protocol.ServiceWorker.ServiceWorkerVersionStatus;
type RunningStatus = Protocol.ServiceWorker.ServiceWorkerVersionRunningStatus;

/** One observed state. `previousState` links to the state before it, so the whole history is available. */
export interface ServiceWorkerVersionState {
  readonly runningStatus: RunningStatus;
  readonly status: Status;
  readonly previousState: ServiceWorkerVersionState | null;
  /** The time at which the report arrived, in milliseconds since the epoch. */
  readonly lastUpdatedTimestamp: number;
}

/** A static routing rule. Condition and source are in JSON. */
export interface ServiceWorkerRouterRule {
  readonly condition: string;
  readonly source: string;
  readonly id: number;
}

export class ServiceWorkerVersion {
  /**
   * The labels are functions, so a text is looked up when it is needed and not while the class
   * loads. The `Record` type makes a new protocol status a compile error until it has a label.
   */
  static readonly RunningStatus: Record<RunningStatus, () => string> = {
    stopped: () => i18nString(UIStrings.stopped),
    starting: () => i18nString(UIStrings.starting),
    running: () => i18nString(UIStrings.running),
    stopping: () => i18nString(UIStrings.stopping),
  };
  static readonly Status: Record<Status, () => string> = {
    new: () => i18nString(UIStrings.new),
    installing: () => i18nString(UIStrings.installing),
    installed: () => i18nString(UIStrings.installed),
    activating: () => i18nString(UIStrings.activating),
    activated: () => i18nString(UIStrings.activated),
    redundant: () => i18nString(UIStrings.redundant),
  };

  readonly registration: ServiceWorkerRegistration;
  id!: string;
  scriptURL!: string;
  securityOrigin!: string;
  /** Seconds since the epoch, like `scriptResponseTime`. */
  scriptLastModified: number | undefined;
  scriptResponseTime: number | undefined;
  controlledClients: Protocol.Target.TargetID[] = [];
  targetId: string | null = null;
  routerRules: ServiceWorkerRouterRule[] | null = null;
  /**
   * Set by the first `update` in the constructor, so it is undefined only during that call.
   */
  currentState!: ServiceWorkerVersionState;

  constructor(registration: ServiceWorkerRegistration, payload: Protocol.ServiceWorker.ServiceWorkerVersion) {
    this.registration = registration;
    this.update(payload);
  }

  /**
   * Each report replaces the whole picture: an optional field that is absent from the payload is
   * reset, not kept from the previous report.
   */
  update(payload: Protocol.ServiceWorker.ServiceWorkerVersion): void {
    this.id = payload.versionId;
    this.scriptURL = payload.scriptURL;
    this.securityOrigin = new ParsedURL(payload.scriptURL).securityOrigin();
    // The object is built before it is assigned, so `previousState` still sees the old state. On
    // the first call there is none and the chain ends in null. A report with unchanged statuses
    // adds a state too.
    this.currentState = {
      runningStatus: payload.runningStatus,
      status: payload.status,
      previousState: this.currentState ?? null,
      lastUpdatedTimestamp: Date.now(),
    };
    this.scriptLastModified = payload.scriptLastModified;
    this.scriptResponseTime = payload.scriptResponseTime;
    // A copy, so changes to this list don't reach the payload. Without a list in the report, there
    // are no clients.
    this.controlledClients = [...(payload.controlledClients ?? [])];
    // `||` also turns an empty ID into null, so callers have one value to check for.
    this.targetId = payload.targetId || null;
    // Newer browsers send the rules as objects instead of JSON.
    this.routerRules = payload.routerRules
      ? parseRouterRules(payload.routerRules)
      : (payload.typedRouterRules?.map(toRouterRule) ?? null);
  }

  get status(): Status {
    return this.currentState.status;
  }

  get runningStatus(): RunningStatus {
    return this.currentState.runningStatus;
  }

  /**
   * The order of a version's life: 'new' and 'installing' give 'installing', 'installed' gives
   * 'waiting', and both activation statuses give 'active'. What is left is 'redundant'.
   */
  mode(): Mode {
    if (this.isNew() || this.isInstalling()) {
      return 'installing';
    }
    if (this.isInstalled()) {
      return 'waiting';
    }
    return this.isActivating() || this.isActivated() ? 'active' : 'redundant';
  }

  /**
   * The registration is asked at the time of the call, so its deletion counts even if this version
   * gets no further report.
   */
  isStartable(): boolean {
    return !this.registration.isDeleted && this.isActivated() && this.isStopped();
  }

  /**
   * A registration counts as redundant only if this holds for its versions, so one that is still
   * running keeps it alive.
   */
  isStoppedAndRedundant(): boolean {
    return this.isStopped() && this.isRedundant();
  }

  isStopped(): boolean {
    return this.runningStatus === 'stopped';
  }

  isStarting(): boolean {
    return this.runningStatus === 'starting';
  }

  isRunning(): boolean {
    return this.runningStatus === 'running';
  }

  isStopping(): boolean {
    return this.runningStatus === 'stopping';
  }

  isNew(): boolean {
    return this.status === 'new';
  }

  isInstalling(): boolean {
    return this.status === 'installing';
  }

  isInstalled(): boolean {
    return this.status === 'installed';
  }

  isActivating(): boolean {
    return this.status === 'activating';
  }

  isActivated(): boolean {
    return this.status === 'activated';
  }

  isRedundant(): boolean {
    return this.status === 'redundant';
  }
}

/**
 * Strings are encoded too: a source `cache` becomes `"cache"` with the quotes included.
 */
function toRouterRule({
  condition,
  source,
  id,
}: {
  condition: unknown;
  source: unknown;
  id: number;
}): ServiceWorkerRouterRule {
  return {condition: JSON.stringify(condition), source: JSON.stringify(source), id};
}

/**
 * All or nothing: a single bad rule makes the result null, and the reason is logged. An empty
 * array is valid and stays an empty array.
 */
function parseRouterRules(json: string): ServiceWorkerRouterRule[] | null {
  let rules: unknown;
  try {
    rules = JSON.parse(json);
  } catch {
    console.error('Parse error: Invalid `routerRules` in ServiceWorkerVersion');
    return null;
  }
  if (!Array.isArray(rules)) {
    console.error('Parse error: `routerRules` in ServiceWorkerVersion should be an array');
    return null;
  }
  // `?.` lets a null element count as a rule with missing fields instead of throwing. Only
  // undefined is rejected, so a field that is explicitly null passes.
  if (rules.some(rule => [rule?.condition, rule?.source, rule?.id].includes(undefined))) {
    console.error('Parse error: Missing some fields of `routerRules` in ServiceWorkerVersion');
    return null;
  }
  return rules.map(toRouterRule);
}
