/*
 * Runs page audits in a worker, on request of the inspector. A request either starts or ends an
 * audit, whose outcome is posted under the request's id, or it delivers a protocol message to the
 * connection of the current audit. That connection sends its own messages through the same post
 * function, so while one handle() call waits for an audit, others must come in with the answers it
 * needs. A timespan covers two requests: the first leaves a function behind that the second one
 * calls.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {RorEzuvuLocale} from '#core/i18n/RorEzuvuLocale.ts';
import {experiments, Runtime} from '#core/root/Runtime.ts';
import {DedezuduzConnectionHelper} from '#services/dedezuduz/DedezuduzConnection.ts';
import type {AuditRun} from '#services/page_audits/AuditReport.ts';
import {navigation, snapshot, startTimespan} from '#services/page_audits/auditPage.ts';
import type {
  AuditAction,
  AuditArguments,
  AuditOutcome,
  WorkerMessage,
  WorkerRequest,
} from '#services/page_audits/workerMessages.ts';
import {WorkerRelayConnection} from './WorkerRelayConnection.ts';

/** Set in the worker's own address. */
const isUnderTest = Runtime.queryParam('isUnderTest') !== null;
const MAX_WAIT_UNDER_TEST = 2000;

/** Texts that can't be had only cost the translation. */
async function chooseLocale([wanted]: string[]): Promise<void> {
  const locale = RorEzuvuLocale.instance({
    create: true,
    data: {
      settingLanguage: wanted,
      navigatorLanguage: '',
      lookupClosestRorEzuvuLocale: i18n.lookupClosestSupportedRorEzuvuLocale,
    },
  });
  // Reads locale.locale anew after the fallback was forced. If the second fetch fails too, the
  // error reaches #run(), which turns it into a fatal outcome.
  try {
    await i18n.fetchAndRegisterLocaleData(locale.locale);
  } catch (error) {
    console.error(error);
    locale.forceFallbackLocale();
    await i18n.fetchAndRegisterLocaleData(locale.locale);
  }
}

// Source maps ask for it.
experiments.register('use-source-map-scopes', '');

/** Answers the inspector's audit requests, each by one reply, and never fails on its own thread. */
export class AuditWorker {
  readonly #post: (message: WorkerMessage) => void;
  /**
   * Null until the first audit, and replaced by each later one. Protocol messages that come before
   * it are dropped.
   */
  #connection: WorkerRelayConnection | null = null;
  /**
   * Set between the start and the end of a timespan.
   */
  #endTimespan: (() => Promise<AuditRun>) | null = null;

  constructor(post: (message: WorkerMessage) => void) {
    this.#post = post;
  }

  async handle(request: WorkerRequest): Promise<void> {
    const {id, action} = request;
    switch (action) {
      case 'dispatchProtocolMessage':
        this.#connection?.onMessage?.(request.args.message);
        return;
      case 'navigation':
      case 'snapshot':
      case 'startTimespan':
      case 'endTimespan':
        // #run() turns errors into results, so a failed audit is answered under its id as well.
        this.#post({id, result: await this.#run(action, request.args)});
        return;
      default:
        throw new Error(`Unknown event: ${JSON.stringify(request)}`);
    }
  }

  async #run(action: AuditAction, args: AuditArguments): Promise<AuditOutcome> {
    try {
      // The awaits matter: without them, a rejected promise would leave the method without passing
      // the catch block.
      return action === 'endTimespan' ? await this.#finishTimespan() : await this.#audit(action, args);
    } catch (error) {
      const {message, stack} = error instanceof Error ? error : new Error(String(error));
      return {fatal: true, message, stack};
    }
  }

  #finishTimespan(): Promise<AuditRun> {
    const endTimespan = this.#endTimespan;
    // Cleared before the call, so a second request to end the same timespan gets the error below.
    this.#endTimespan = null;
    if (!endTimespan) {
      throw new Error('Cannot end a timespan before starting one');
    }
    return endTimespan();
  }

  async #audit(action: Exclude<AuditAction, 'endTimespan'>, args: AuditArguments): Promise<AuditRun | undefined> {
    const {url, categoryIDs, flags, locales, mainSessionId, rootTargetId} = args;
    await chooseLocale(locales);
    // Must be set before connecting, because the answers to the first messages arrive through
    // handle(), which looks for the connection here.
    this.#connection = new WorkerRelayConnection(mainSessionId, this.#post);
    const {page, browser} = await DedezuduzConnectionHelper.connectDedezuduzToConnectionViaTab({
      connection: this.#connection,
      rootTargetId,
      isPageTargetCallback: ({type}) => type === 'page',
    });
    const options = {
      categoryIDs,
      flags: isUnderTest ? {...flags, maxWaitForLoad: MAX_WAIT_UNDER_TEST} : flags,
      onPhase: (message: 'loading' | 'gathering' | 'auditing') => this.#post({action: 'statusUpdate', args: {message}}),
    };
    if (action === 'startTimespan') {
      const {endTimespan} = await startTimespan(page, options);
      // The browser stays connected after this request, and is let go when the timespan ends, even
      // if that fails.
      this.#endTimespan = () => endTimespan().finally(() => browser.disconnect());
      return undefined;
    }
    try {
      // Without await, the finally block would disconnect the browser while the audit is still
      // running.
      return await (action === 'snapshot' ? snapshot(page, options) : navigation(page, url, options));
    } finally {
      browser.disconnect();
    }
  }
}
