import {CompositeProgress, type Progress} from '#core/common/async/Progress.ts';
import type {OutputStream} from '#core/common/collections/StringOutputStream.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {toBase64} from '#core/platform/StringUtilities.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import type {BuildOptions, Content} from './Entry.ts';
import {Log} from './Log.ts';

const UIStrings = {
  collectingContent: 'Collecting content…',
  writingFile: 'Writing file…',
  onlyPartReported: 'Only a part of the content was reported',
} as const;
const str_ = i18n.registerUIStrings('models/har/Writer', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export const jsonIndent = 2;
/** In characters. The text is written in chunks to show the progress and to allow cancelling. */
export const chunkSize = 100_000;

/** Unpaired surrogates and invalid code points, which some JSON parsers refuse or replace. */
const UNSAFE_CHARACTERS = /[\uD800-\uDFFF\uFDD0-\uFDEF\uFFFE\uFFFF]/;

/** Writes requests to a HAR 1.2 file, including their bodies. */
export class Writer {
  /** Writes nothing if the operation is cancelled while the bodies are loading. Sorts the requests by time. */
  static async write(
    stream: Pick<OutputStream, 'write'>,
    requests: NetworkRequest[],
    options: BuildOptions,
    progress: Progress,
  ): Promise<void> {
    const compositeProgress = new CompositeProgress(progress);
    // The progress ends when all its parts have ended. This part keeps it open until the second one starts.
    const whole = compositeProgress.createSubProgress(0);
    try {
      const text = await Writer.harStringForRequests(requests, options, compositeProgress);
      if (text && !progress.isCanceled()) {
        await Writer.writeToStream(stream, compositeProgress, text);
      }
    } finally {
      whole.done();
    }
  }

  static async harStringForRequests(
    requests: NetworkRequest[],
    options: BuildOptions,
    compositeProgress: CompositeProgress,
  ): Promise<string> {
    const progress = compositeProgress.createSubProgress();
    progress.setTitle(i18nString(UIStrings.collectingContent));
    progress.setTotalWork(requests.length);
    requests.sort((a, b) => a.issueTime() - b.issueTime());
    const sorted = [...requests];
    const log = await Log.build(sorted, options);
    await Promise.all(
      sorted.map(async (request, index) => {
        await fillContent(log.entries[index].response, request);
        progress.incrementWorked();
      }),
    );
    progress.done();
    return progress.isCanceled() ? '' : JSON.stringify({log}, null, jsonIndent);
  }

  static async writeToStream(
    stream: Pick<OutputStream, 'write'>,
    compositeProgress: CompositeProgress,
    text: string,
  ): Promise<void> {
    const progress = compositeProgress.createSubProgress();
    progress.setTitle(i18nString(UIStrings.writingFile));
    progress.setTotalWork(text.length);
    for (let start = 0; start < text.length && !progress.isCanceled(); ) {
      let end = start + chunkSize;
      if (isHighSurrogate(text.charCodeAt(end - 1))) {
        end++; // Each chunk is encoded by itself, and half a character can't be.
      }
      const chunk = text.slice(start, end);
      await stream.write(chunk);
      progress.incrementWorked(chunk.length);
      start = end;
    }
    progress.done();
  }
}

function isHighSurrogate(code: number): boolean {
  return code >= 0xd800 && code <= 0xdbff;
}

async function fillContent(
  response: {content: Content; _transferSize?: number},
  request: NetworkRequest,
): Promise<void> {
  if (request.isRunning) {
    return; // Its body may never end.
  }
  const {content} = response;
  const {content: text, isEncoded} = ContentData.asDeferredContent(await request.requestContentData());
  if (request.isSizeKnown) {
    // For Node, only the body has told it.
    content.size = request.resourceSize;
    response._transferSize = request.transferSize;
  }
  if (request.isContentCut) {
    content._isCut = true;
    content.comment = i18nString(UIStrings.onlyPartReported);
  }
  if (!text) {
    return;
  }
  const isUnsafe = !isEncoded && UNSAFE_CHARACTERS.test(text);
  content.text = isUnsafe ? toBase64(text) : text;
  if (isEncoded || isUnsafe) {
    content.encoding = 'base64';
  }
  if (isUnsafe) {
    content._isText = true;
  }
}
