/*
 * Moves network requests between the log and HAR text in both directions. An export collects the
 * requests that the log view has a node for, has the writer turn them into text in memory, and
 * only then asks for a file; callers with their own selection can get the same format as a string.
 * An import reads a file, checks its outline, converts it and hands the result to the shared
 * network log. The HAR modules are loaded on demand, and a failed file export or import ends in a
 * message dialog instead of a rejected promise.
 */
import {CompositeProgress, ProgressProxy} from '#core/common/async/Progress.ts';
import {StringOutputStream} from '#core/common/collections/StringOutputStream.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {FileOutputStream} from '#models/bindings/FileUtils.ts';
import {readTextFile} from '#models/bindings/readTextFile.ts';
import {NetworkLog} from '#models/logs/NetworkLog.ts';
import {keepWelcomePage} from '#panels/rn_welcome/forward/keepWelcomePage.ts';
import {ProgressIndicator} from '#ui/legacy/controls/ProgressIndicator.ts';
import {MessageDialog} from '#ui/legacy/overlays/MessageDialog.ts';
import type {NetworkLogView} from '../log/NetworkLogView.ts';

const UIStrings = {
  failedToLoad: 'Failed to load the HAR file',
  failedToSave: 'Failed to save the HAR file',
  /** @example {notes.txt} PH1 */
  noHar: '“{PH1}” is no HAR file. Choose one that was exported from a list of requests.',
  /** @example {Invalid date format} PH1 */
  damaged: 'A part of the file can’t be read: {PH1}',
} as const;
const str_ = i18n.registerUIStrings('panels/network/harFiles', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Compared with the request's scheme as it stands, without a colon. Requests for `data:` or
 * `blob:` URLs are therefore left out of the exported file.
 */
const SCHEMES: ReadonlySet<string> = new Set(['http', 'https', 'ws', 'wss']);

export interface HarExportOptions {
  /** Omits authorisation and cookies. */
  sanitize: boolean;
}

/** Exports the log to a file that the user chooses. The progress is shown in the log view. */
export async function exportAll(logView: NetworkLogView, options: HarExportOptions): Promise<void> {
  const progress = new ProgressIndicator();
  progress.show(logView.progressBarContainer);
  try {
    const {Writer} = await import('#models/har/Writer.ts');
    const text = new StringOutputStream();
    await Writer.write(text, harRequests(logView), options, progress);
    // The file is created only now, so that a cancelled export leaves none.
    const file = new FileOutputStream();
    // A false result of `open` ends the export silently, with nothing written.
    if (!progress.isCanceled() && (await file.open(fileName()))) {
      await file.write(text.data());
      await file.close();
    }
  } catch (error) {
    await reportFailure(UIStrings.failedToSave, error);
  } finally {
    progress.done();
  }
}

/** Includes filtered requests. */
function harRequests(logView: NetworkLogView): NetworkRequest[] {
  return NetworkLog.instance()
    .requests()
    .filter(request => logView.nodeForRequest(request) && SCHEMES.has(request.scheme));
}

function fileName(): string {
  const host = URL.parse(TargetManager.instance().scopeTarget()?.inspectedURL() ?? '')?.host;
  return `${host || 'network-log'}.har`;
}

/**
 * Applies no scheme filter and catches nothing, unlike the file export: the caller picks the
 * requests and deals with a rejection.
 */
export async function harTextOf(requests: readonly NetworkRequest[], options: HarExportOptions): Promise<string> {
  const {Writer} = await import('#models/har/Writer.ts');
  return Writer.harStringForRequests([...requests], options, new CompositeProgress(new ProgressProxy()));
}

/** Replaces the log by the requests of the file. An unreadable file is reported and changes nothing. */
export async function loadFromFile(file: File): Promise<void> {
  let requests: NetworkRequest[];
  try {
    const [{HARRoot}, {Importer}] = await Promise.all([
      import('#models/har/HARFormat.ts'),
      import('#models/har/Importer.ts'),
    ]);
    const data = parseHAR(await readTextFile(file));
    if (!data) {
      await reportFailure(UIStrings.failedToLoad, i18nString(UIStrings.noHar, {PH1: file.name}));
      return;
    }
    // JSON of the right outline can still fail in its details. Such an error is wrapped in a
    // readable message here and shown by the outer `catch`.
    try {
      requests = Importer.requestsFromHARLog(new HARRoot(data).log);
    } catch (error) {
      throw new Error(i18nString(UIStrings.damaged, {PH1: (error as Error).message}));
    }
  } catch (error) {
    await reportFailure(UIStrings.failedToLoad, error);
    return;
  }
  const log = NetworkLog.instance();
  log.importRequests(requests);
  const keepPage = () => keepWelcomePage('requests', log.requests().length > 0);
  keepPage();
  // The check is repeated at the next `Reset`, with the number of requests read afresh by then.
  void log.once('Reset').then(keepPage);
}

/** Null if the text is something else than a HAR file. */
function parseHAR(text: string): unknown {
  try {
    const data = JSON.parse(text);
    // The optional chaining also covers valid JSON such as `null` or `{"log": {}}`, which ends as
    // null here rather than as an exception.
    return Array.isArray(data?.log?.entries) ? data : null;
  } catch {
    return null;
  }
}

function reportFailure(header: string, error: unknown): Promise<void> {
  return MessageDialog.show(i18nString(header), error instanceof Error ? error.message : String(error));
}
