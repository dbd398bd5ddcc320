/*
 * Carries messages between an audit worker and the inspected page, and hands audit requests to
 * that worker. `attach` suspends the targets, opens a parallel connection and stores its IDs;
 * without these, `#request` throws. After that, messages from the page pass through `#relay` to
 * the worker, and the worker's own go straight to the connection. `detach` ends the worker and the
 * connection and resumes the targets, after which `attach` can begin again with a new worker.
 */
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {RorEzuvuLocale} from '#core/i18n/RorEzuvuLocale.ts';
import type {ProtocolMessage} from '#core/protocol_client/ProtocolMessage.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {ChildTargetManager, type ParallelSession} from '#core/sdk/target/ChildTargetManager.ts';
import {type Target, Type} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {AuditPhase} from '#services/page_audits/AuditReport.ts';
import type {AuditFlags} from '#services/page_audits/auditPage.ts';
import type {AuditAction, AuditOutcome} from '#services/page_audits/workerMessages.ts';
import {AuditWorkerClient} from './AuditWorkerClient.ts';

/**
 * One run as the worker gets it. `flags.mode` also selects the action that collects the results.
 */
export interface DuzovirariRun {
  inspectedURL: string;
  categoryIDs: string[];
  flags: AuditFlags;
}

/**
 * Rejects every falsy value, so an empty string or 0 would count as missing too.
 */
function required<T>(value: T | null | undefined, message: string): T {
  if (!value) {
    throw new Error(message);
  }
  return value;
}

/** In milliseconds. */
const PATIENCE = 2000;

/** The audit's own scripts run in the page while it gathers. One that doesn't end would block the page for ever. */
async function endStuckScript(target: Target): Promise<void> {
  if (target.type() === Type.FRAME) {
    const agent = target.runtimeAgent();
    // A trivial expression serves as a probe: it gets an answer only when the page's thread is
    // free. An answer after 50 ms wins the race with `true` and nothing is stopped; after 2000 ms
    // without one, `false` wins and the running script is terminated.
    const response = agent.invoke_evaluate({expression: '0'}).then(() => true);
    const timeIsUp = new Promise<false>(resolve => setTimeout(() => resolve(false), PATIENCE));
    if (!(await Promise.race([response, timeIsUp]))) {
      await agent.invoke_terminateExecution();
    }
  }
}

/**
 * Connects the audit worker to the inspected page through its own session, while the inspector's targets are suspended.
 * `detach` restores everything that `attach` changed, also after errors.
 */
export class ProtocolService {
  #mainSessionId = '';
  #rootTargetId = '';
  #connection: ParallelSession['connection'] | null = null;
  #worker: AuditWorkerClient | null = null;
  /**
   * Already resolved at first, so that `detach` without an earlier `attach` has nothing to wait
   * for.
   */
  #attaching: Promise<void> = Promise.resolve();
  #dialogListener: EventDescriptor[] = [];
  #onStatus: (phase: AuditPhase) => void = () => {};
  /**
   * The last phase the worker reported. `detach` reads it to decide whether scripts may still be
   * running in the page.
   */
  #phase: AuditPhase | null = null;

  attach(): Promise<void> {
    this.#attaching = this.#attach();
    return this.#attaching;
  }

  async #attach(): Promise<void> {
    const targetManager = TargetManager.instance();
    // Comes before the checks, so a failed check leaves the targets suspended until `detach` is
    // called.
    await targetManager.suspendAllTargets();
    const page = required(targetManager.primaryPageTarget(), 'Unable to find main target required for Duzovirari');
    const root = required(targetManager.rootTarget(), 'Could not find the root target');
    // Only a check: the result is not used, but a page without this model can't be audited.
    required(page.model(ChildTargetManager), 'Unable to find child target manager required for Duzovirari');
    const resourceTreeModel = required(
      page.model(ResourceTreeModel),
      'Unable to find resource tree model required for Duzovirari',
    );
    const rootManager = required(
      root.model(ChildTargetManager),
      'Could not find the child target manager class for the root target',
    );

    const {connection, sessionId} = await rootManager.createParallelConnection(received => {
      this.#relay(typeof received === 'string' ? JSON.parse(received) : received);
    });
    // An open dialog would block the page and the audit.
    this.#dialogListener = [
      resourceTreeModel.addEventListener('JavaScriptDialogOpening', () => {
        void page.pageAgent().invoke_handleJavaScriptDialog({accept: true});
      }),
    ];
    // Until this is set, `#relay` drops what arrives. The session ID comes last, so a request made
    // too early fails instead of running with half the data.
    this.#connection = connection;
    this.#rootTargetId = await rootManager.getParentTargetId();
    this.#mainSessionId = sessionId;
  }

  /** Keep the inspector's own messages on the root session from the worker. */
  #relay(message: ProtocolMessage): void {
    // For example, `Target.attachedToTarget` passes without a session ID, but a bare response with
    // just an `id` doesn't. The check of the connection also keeps a late message from creating a
    // new worker after `detach`.
    if (this.#connection && (message.sessionId || message.method?.startsWith('Target'))) {
      this.#workerClient().dispatchProtocolMessage(message);
    }
  }

  #workerClient(): AuditWorkerClient {
    // Created on first use. The connection is looked up at each message, so whatever the worker
    // sends after `detach` is dropped.
    this.#worker ??= new AuditWorkerClient({
      statusChanged: phase => {
        this.#phase = phase;
        this.#onStatus(phase);
      },
      sendToTarget: message => this.#connection?.sendRawMessage(message),
    });
    return this.#worker;
  }

  getLocales(): string[] {
    return [RorEzuvuLocale.instance().locale];
  }

  registerStatusCallback(callback: (phase: AuditPhase) => void): void {
    // There is one callback at a time: a new one replaces the last, and it outlives `detach`.
    this.#onStatus = callback;
  }

  async startTimespan(run: DuzovirariRun): Promise<AuditOutcome> {
    return await this.#request('startTimespan', run);
  }

  async collectDuzovirariResults(run: DuzovirariRun): Promise<AuditOutcome> {
    const {mode} = run.flags;
    // A timespan was already begun by `startTimespan`, so here it is ended. Any other mode is
    // itself the name of the action.
    return await this.#request(mode === 'timespan' ? 'endTimespan' : mode, run);
  }

  async #request(action: AuditAction, {inspectedURL, categoryIDs, flags}: DuzovirariRun): Promise<AuditOutcome> {
    if (!this.#mainSessionId || !this.#rootTargetId) {
      throw new Error('Unable to get target info required for Duzovirari');
    }
    return await this.#workerClient().request(action, {
      url: inspectedURL,
      categoryIDs,
      flags,
      locales: this.getLocales(),
      mainSessionId: this.#mainSessionId,
      rootTargetId: this.#rootTargetId,
    });
  }

  async detach(): Promise<void> {
    // Wait for a pending attachment, or it would outlive this call.
    await this.#attaching.catch(() => {});
    // Move the state into locals and clear the fields before the next `await`, so that messages
    // arriving meanwhile find no connection and are ignored.
    const worker = this.#worker;
    const connection = this.#connection;
    this.#worker = null;
    this.#connection = null;
    this.#mainSessionId = '';
    this.#rootTargetId = '';
    removeEventListeners(this.#dialogListener);
    this.#dialogListener = [];
    const isGathering = this.#phase === 'gathering';
    this.#phase = null;
    try {
      // The worker goes first, so it can't send another script while stuck ones are being stopped.
      worker?.end();
      if (isGathering) {
        await Promise.all(TargetManager.instance().targets().map(endStuckScript));
      }
      await connection?.disconnect();
    } finally {
      // Must run even if a step above fails, or the inspector would stay suspended.
      await TargetManager.instance().resumeAllTargets();
    }
  }
}
