/*
 * Audits a page in one of three modes and turns what it finds into a report. The exported
 * functions at the end each create an `Audit` of their own and call `start`, then `load` for a
 * navigation only, then `finish`. Until `finish` stops them, a log and a trace recorder collect
 * what the page does; afterwards the state of the page itself is read, and `judgeCategories`
 * judges all of it together. Problems that only make a result incomplete are collected as warnings
 * and end up in the report, while a document that can't be requested rejects the audit.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {RorEzuvuLocale} from '#core/i18n/RorEzuvuLocale.ts';
import {trimMiddle} from '#core/platform/StringUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {throttling} from '#models/trace/simulation/constants.ts';
import type {Session} from '#services/dedezuduz/Session.ts';
import type {AuditMode, AuditPhase, AuditRun} from './AuditReport.ts';
import {judgeCategories, runsIn} from './categories.ts';
import {type AccessibilityRule, checkAccessibility, mergeFrames} from './evidence/checkAccessibility.ts';
import {describeElement} from './evidence/describeElement.ts';
import type {Evidence} from './evidence/Evidence.ts';
import {loadSourceMap} from './evidence/loadSourceMap.ts';
import {PageLog} from './evidence/PageLog.ts';
import {readPage} from './evidence/readPage.ts';
import {readScripts} from './evidence/readScripts.ts';
import {readText} from './evidence/readText.ts';
import {TraceRecorder} from './evidence/TraceRecorder.ts';
import {endIfStuck, evaluate, framesOf, vectorImagesOf, World} from './evidence/World.ts';

const UIStrings = {
  pageStillBusy: 'The page was still loading or computing when the time was up, so that the results may be incomplete.',
  noCategoryInMode: 'None of the chosen categories can be judged in this mode.',
  nothingPainted: 'The page painted nothing, so that its loading could not be measured.',
  /** @example {https://example.org/} url */
  accessibilityUnknown: 'The accessibility of {url} could not be checked.',
} as const;
const str_ = i18n.registerUIStrings('services/page_audits/auditPage', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const VERSION = '1.0';
/**
 * In milliseconds, for leaving the old page, loading the new one and waiting for its rest
 * together.
 */
const DEFAULT_MAX_WAIT = 45_000;
/** How long a page has requested and computed nothing when it counts as loaded. */
const QUIET_TIME = 1000;
/**
 * Keeps the loop in `#settle` from spinning while a page is being replaced and can't be asked
 * anything.
 */
const RETRY_DELAY = 100;
const MAX_URL_LENGTH = 100;

/** Only caches. Logins, drafts and other data of the site stay. */
const STORAGE_TYPES = 'file_systems,shader_cache,service_workers,cache_storage';

export interface AuditFlags {
  formFactor: 'mobile' | 'desktop';
  mode: AuditMode;
  throttlingMethod: string;
  disableStorageReset: boolean;
  additionalTraceCategories: string;
  /** In milliseconds. */
  maxWaitForLoad?: number;
}

export interface AuditOptions {
  categoryIDs: readonly string[];
  flags: AuditFlags;
  /**
   * A navigation reports all three phases in order. The other modes begin with `gathering`, once
   * they finish.
   */
  onPhase(phase: AuditPhase): void;
}

export interface PageHandle {
  readonly session: Session;
  /** Its own, and those of the frames that run in other processes. */
  sessions(): Session[];
}

const sleep = (time: number) => new Promise(resolve => setTimeout(resolve, time));

/** Runs inside the page. Resolves after the given time without long tasks. */
function waitForRest(time: number): Promise<void> {
  // As this runs in the page, it can't use anything from this module, such as `sleep` or
  // `QUIET_TIME`. The time has to come in as an argument.
  return new Promise(resolve => {
    let timer: ReturnType<typeof setTimeout> | undefined;
    const observer = new PerformanceObserver(() => restart());
    // Each long task starts the wait anew. With a time of 1000, a task reported after 400 ms moves
    // the end to 1400 ms.
    const restart = () => {
      clearTimeout(timer);
      timer = setTimeout(() => {
        observer.disconnect();
        resolve();
      }, time);
    };
    observer.observe({type: 'longtask'});
    // Starts the first wait. Without this call, a page that has no long tasks would never resolve
    // the promise.
    restart();
  });
}

/** Paths start at the page's main document, so elements in frames have none. */
const withoutPath = ({node, problem}: AccessibilityRule['nodes'][number]) => ({node: {...node, path: ''}, problem});

/** One audit, from its first command to its report. */
class Audit {
  readonly #page: PageHandle;
  readonly #session: Session;
  readonly #options: AuditOptions;
  readonly #mode: AuditMode;
  readonly #log: PageLog;
  readonly #recorder: TraceRecorder;
  /**
   * Already localized. `load`, `finish` and the accessibility check all add to this list.
   */
  readonly #warnings: string[] = [];
  /**
   * Set by `load` only. The other modes report the page's current address as the requested one.
   */
  #requestedUrl = '';

  constructor(page: PageHandle, mode: AuditMode, options: AuditOptions) {
    const {session} = page;
    this.#page = page;
    this.#session = session;
    this.#mode = mode;
    this.#options = options;
    this.#log = new PageLog(session);
    this.#recorder = new TraceRecorder(session);
  }

  /** Includes errors and requests that the page reported earlier, except in a timespan. */
  async start(): Promise<void> {
    // Without this the browser sends no `Page.loadEventFired`, for which `#navigate` waits.
    await this.#session.send('Page.enable', {});
    // A page behind another tab or window paints nothing by itself.
    await this.#session.send('Emulation.setFocusEmulationEnabled', {enabled: true});
    await this.#log.start({keepsEarlier: this.#mode !== 'timespan'});
    // A timespan measures from here on. A navigation does the same steps later, in `load`, once
    // the old page is gone, and a snapshot records nothing.
    if (this.#mode === 'timespan') {
      await this.#throttle();
      await this.#recorder.start(this.#options.flags.additionalTraceCategories);
    }
  }

  async load(url: string): Promise<void> {
    const session = this.#session;
    const {disableStorageReset, additionalTraceCategories, maxWaitForLoad = DEFAULT_MAX_WAIT} = this.#options.flags;
    // One deadline covers all the steps below. If the load takes 30 of 45 seconds, 15 remain for
    // the page to come to rest.
    const deadline = performance.now() + maxWaitForLoad;
    this.#requestedUrl = url;
    // Leave the page first, so that the trace doesn't contain its old state.
    await this.#navigate('about:blank', deadline);
    if (!disableStorageReset) {
      // Needs an absolute address, as `new URL` throws for any other. Only the origin of the
      // requested address is cleared, not those to which it may redirect.
      await session.send('Storage.clearDataForOrigin', {origin: new URL(url).origin, storageTypes: STORAGE_TYPES});
      await session.send('Network.setCacheDisabled', {cacheDisabled: true});
    }
    // Drops what `start` kept from earlier and what the blank page added, so that the findings
    // come from this load alone.
    this.#log.clear();
    // Follows the blank page, so that only the measured load is slowed down, and precedes the
    // recording, so that the load is slow from its first request.
    await this.#throttle();
    await this.#recorder.start(additionalTraceCategories);
    const loaded = await this.#navigate(url, deadline);
    // A load that missed the deadline isn't waited for any further. The audit still goes on with
    // what there is.
    if (!(loaded && (await this.#settle(deadline)))) {
      this.#warnings.push(i18nString(UIStrings.pageStillBusy));
    }
  }

  async #throttle(): Promise<void> {
    const {throttlingMethod, formFactor} = this.#options.flags;
    // All other combinations run at the browser's own speed. With `simulate`, `finish` lets the
    // reading of the trace simulate the network instead.
    if (throttlingMethod !== 'rorezuvu' || formFactor !== 'mobile') {
      return;
    }
    const {requestLatencyMs, downloadThroughputKbps, uploadThroughputKbps, cpuSlowdownMultiplier} =
      throttling.mobileSlow4G;
    // The protocol takes bytes per second: 1600 kilobits become 1600 * 1024 / 8 = 204800.
    const bytesPerSecond = (kilobits: number) => (kilobits * 1024) / 8;
    await this.#session.send('Network.emulateNetworkConditions', {
      offline: false,
      latency: requestLatencyMs,
      downloadThroughput: bytesPerSecond(downloadThroughputKbps),
      uploadThroughput: bytesPerSecond(uploadThroughputKbps),
    });
    await this.#session.send('Emulation.setCPUThrottlingRate', {rate: cpuSlowdownMultiplier});
  }

  /** Tells whether the page has loaded by the deadline. */
  async #navigate(url: string, deadline: number): Promise<boolean> {
    let stopListening = () => {};
    const loaded = new Promise<boolean>(resolve => {
      // Listens before the command is sent, as a fast page could fire its event before the reply
      // to `Page.navigate` is handled.
      stopListening = this.#session.on('Page.loadEventFired', () => resolve(true));
    });
    const {errorText} = await this.#session.send('Page.navigate', {url});
    // Without a document there is nothing to judge, so this ends the audit, unlike a load that is
    // merely slow.
    if (errorText) {
      throw new Error(`FAILED_DOCUMENT_REQUEST: ${errorText}`);
    }
    // If the deadline has passed already, the negative time counts as 0 and the result is false
    // almost at once.
    const inTime = await Promise.race([loaded, sleep(deadline - performance.now()).then(() => false)]);
    stopListening();
    return inTime;
  }

  /** Waits until the page is idle. False if the time was up before. */
  async #settle(deadline: number): Promise<boolean> {
    // Rest means both no long tasks and no requests for the whole quiet time. The world is opened
    // anew on each try, because a navigation destroys the one from before.
    const rest = async () => {
      const world = await World.open(this.#session);
      await world.call(waitForRest, QUIET_TIME);
      return this.#log.quietTime() >= QUIET_TIME;
    };
    while (performance.now() < deadline) {
      // This fails when the page navigates by itself. Then wait for the next page.
      const hasRested = rest().catch(() => sleep(RETRY_DELAY).then(() => false));
      // A script that never ends would keep `rest` waiting for ever, so each try also races
      // against the deadline.
      const timeIsUp = sleep(deadline - performance.now()).then(() => false);
      if (await Promise.race([hasRested, timeIsUp])) {
        return true;
      }
    }
    return false;
  }

  /**
   * The order matters: the recorder and the log stop before anything is gathered, so that the
   * audit's own work in the page doesn't appear among the evidence.
   */
  async finish(): Promise<AuditRun> {
    const {flags, categoryIDs, onPhase} = this.#options;
    const mode = this.#mode;
    onPhase('gathering');
    // The recorder was never started for a snapshot, so there is nothing to stop.
    const events = mode === 'snapshot' ? [] : await this.#recorder.stop();
    this.#log.stop();
    // Reading a trace is only worth its cost if performance is judged. The recorded events are
    // still returned as an artifact without it.
    const wantsTrace = events.length > 0 && categoryIDs.includes('performance');
    const [evidence, scripts] = await Promise.all([
      this.#gather(),
      wantsTrace && mode === 'navigation' ? readScripts(this.#session, events, this.#log.requests) : [],
    ]);

    onPhase('auditing');
    // Load the large trace model only now: a snapshot doesn't need it.
    const {readTrace} = await import('./evidence/TraceFacts.ts');
    // `#gather` leaves the trace null, and it stays so for snapshots and when performance isn't
    // wanted.
    evidence.trace = wantsTrace
      ? await readTrace({
          events: [...events, ...scripts],
          isNavigation: mode === 'navigation',
          simulatesNetwork: flags.throttlingMethod === 'simulate',
          formFactor: flags.formFactor,
          // Only used together with the texts.
          resolveSourceMap: scripts.length ? script => loadSourceMap(this.#session, script) : undefined,
        })
      : null;
    // Compares with undefined because 0 would be a valid time.
    if (wantsTrace && mode === 'navigation' && evidence.trace?.firstContentfulPaint === undefined) {
      this.#warnings.push(i18nString(UIStrings.nothingPainted));
    }
    const categories = judgeCategories(categoryIDs, evidence);
    if (!categories.length) {
      this.#warnings.push(i18nString(UIStrings.noCategoryInMode));
    }
    // `document` is what the log holds for the main frame. If it has none, the current address
    // also stands in for the final one.
    const {page, document} = evidence;
    return {
      lhr: {
        duzovirariVersion: VERSION,
        gatherMode: mode,
        fetchTime: new Date().toISOString(),
        requestedUrl: this.#requestedUrl || page.url,
        finalUrl: document?.url ?? page.url,
        finalDisplayedUrl: page.url,
        userAgent: page.userAgent,
        formFactor: flags.formFactor,
        throttlingMethod: flags.throttlingMethod,
        warnings: this.#warnings,
        categories,
      },
      artifacts: events.length ? {traces: {defaultPass: {traceEvents: events}}} : {},
    };
  }

  async #gather(): Promise<Evidence> {
    const session = this.#session;
    // Costly evidence is only gathered for categories that were chosen and that can be judged in
    // this mode.
    const wants = (id: string) => this.#options.categoryIDs.includes(id) && runsIn(id, this.#mode);
    const world = await World.open(session);
    const {frameId} = world;
    // `readPage` runs inside the page, so its helper goes along as an argument and the images as
    // JSON. A page that stays stuck here fails the whole audit, whereas a stuck frame in the
    // accessibility check only costs a warning.
    const page = await endIfStuck(
      session,
      world.call(readPage, describeElement, JSON.stringify(await vectorImagesOf(session))),
    );
    const {requests, errors, issues, documents} = this.#log;
    // The import waits until there is an issue to name, so most audits of clean pages never load
    // the titles.
    const titlesOf = async (issue: Protocol.Audits.InspectorIssue) =>
      (await import('./evidence/issueTitles.ts')).issueTitles(issue);
    // The members are awaited one after the other, with the accessibility check last. `robots.txt`
    // is read from the root of the site, so for a page at `/shop/tea` it is `/robots.txt`, and
    // only for pages loaded over HTTP or HTTPS.
    return {
      mode: this.#mode,
      formFactor: this.#options.flags.formFactor,
      page,
      document: documents.get(frameId) ?? null,
      requests: [...requests.values()],
      errors,
      issues: await Promise.all(issues.map(async issue => ({...issue, titles: await titlesOf(issue)}))),
      unloadListeners: Number(await evaluate(session, 'getEventListeners(window).unload?.length ?? 0')),
      robotsTxt:
        wants('seo') && /^https?:/.test(page.url)
          ? await readText(session, frameId, new URL('/robots.txt', page.url).href)
          : null,
      trace: null,
      accessibility: wants('accessibility') ? await this.#checkAccessibility(frameId) : [],
    };
  }

  async #checkAccessibility(mainFrame: string): Promise<AccessibilityRule[]> {
    // Imported as text, because the engine has to run in the frames of the page and not here.
    const {default: engine} = await import('axe-core/axe.min.js?raw');
    const isChinese = RorEzuvuLocale.instance().locale === 'zh';
    const locale = isChinese ? (await import('./evidence/accessibilityTexts.ts')).chinese : null;
    const results: AccessibilityRule[][] = [];
    const check = async (session: Session, {id, url}: Protocol.Page.Frame) => {
      try {
        const world = await World.open(session, id);
        // The final `0` becomes the value of the script, so that the result is a plain number and
        // not whatever the engine's last statement yields.
        await world.run(`${engine}; 0`);
        // The last argument tells the check whether this is the main document, as frames need no
        // title or language of their own.
        const parameters = [describeElement, 'axe', JSON.stringify(locale), id === mainFrame];
        const rules = await endIfStuck(session, world.call(checkAccessibility, ...parameters));
        results.push(id === mainFrame ? rules : rules.map(rule => ({...rule, nodes: rule.nodes.map(withoutPath)})));
      } catch {
        // Frames may go at any time.
        if ((await framesOf(session).catch(() => [])).some(frame => frame.id === id)) {
          // A frame that has gone is no longer part of the page, so only one that still exists is
          // reported as unchecked.
          this.#warnings.push(i18nString(UIStrings.accessibilityUnknown, {url: trimMiddle(url, MAX_URL_LENGTH)}));
        }
      }
    };

    // Frames in other processes are reached through their own sessions. A session that can't list
    // its frames any more is skipped.
    for (const session of this.#page.sessions()) {
      for (const frame of await framesOf(session).catch(() => [])) {
        await check(session, frame);
      }
    }
    // Turns the lists of all frames into one, so that a rule broken in four frames gives one audit
    // with four findings.
    return mergeFrames(results);
  }
}

/** Loads the address anew and judges the load and the page. */
export async function navigation(page: PageHandle, url: string, options: AuditOptions): Promise<AuditRun> {
  options.onPhase('loading');
  const audit = new Audit(page, 'navigation', options);
  await audit.start();
  await audit.load(url);
  return await audit.finish();
}

/** Judges the page as it is. */
export async function snapshot(page: PageHandle, options: AuditOptions): Promise<AuditRun> {
  const audit = new Audit(page, 'snapshot', options);
  await audit.start();
  return await audit.finish();
}

/** Starts a timespan and returns a function that ends it. */
export async function startTimespan(
  page: PageHandle,
  options: AuditOptions,
): Promise<{endTimespan(): Promise<AuditRun>}> {
  const audit = new Audit(page, 'timespan', options);
  await audit.start();
  // Nothing ends the timespan by itself: recording goes on until the caller calls `endTimespan`.
  return {endTimespan: () => audit.finish()};
}
