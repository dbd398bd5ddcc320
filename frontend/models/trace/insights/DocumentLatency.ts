/*
 * Checks the request for the page's document for redirects, a slow server and missing compression,
 * and estimates how much sooner the first paints could come. generateInsight finds the request
 * through the set's navigation, derives times and bytes from it, and turns them into a checklist
 * of three results. One failed check fails the insight. The time savings go directly to FCP and
 * LCP without a simulation, and the compressible bytes are reported separately from them.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {microToMilli} from '#models/trace/helpers/Timing.ts';
import type {SyntheticNetworkRequest} from '#models/trace/types/Events.ts';
import type {Milli} from '#models/trace/types/Timing.ts';
import {documentRequestOf, insightFinisher, isRequestCompressed} from './Common.ts';
import type {InsightSetContext} from './InsightSets.ts';
import {type Checklist, InsightCategory, type InsightModel, InsightWarning} from './Types.ts';

export const UIStrings = {
  title: 'Document request latency',
  description:
    'Your first network request is the most important.  Reduce its latency by avoiding redirects, ensuring a fast server response, and enabling text compression.',
  passingRedirects: 'Avoids redirects',
  failedRedirects: 'Had redirects',
  passingServerResponseTime: 'Server responds quickly',
  failedServerResponseTime: 'Server responded slowly',
  passingTextCompression: 'Applies text compression',
  failedTextCompression: 'No compression applied',
  redirectsLabel: 'Redirects',
  serverResponseTimeLabel: 'Server response time',
  uncompressedDownload: 'Uncompressed download',
} as const;
const str_ = i18n.registerUIStrings('models/trace/insights/DocumentLatency', UIStrings);
export const i18nString = i18n.getLocalizedString.bind(undefined, str_);

interface Own {
  /**
   * Absent when the set has no document request, so readers must check for it even after
   * isDocumentLatency.
   */
  data?: {
    serverResponseTime: Milli;
    redirectDuration: Milli;
    /** What compression would save. */
    uncompressedResponseBytes: number;
    documentRequest: SyntheticNetworkRequest;
    checklist: Checklist<'noRedirects' | 'serverResponseIsFast' | 'usesCompression'>;
  };
}

/**
 * The limit for passing differs from the goal for savings: a response over 600 ms is measured
 * against 100 ms.
 */
const SLOW_RESPONSE: Milli = 600;
const TARGET_RESPONSE: Milli = 100;
/** Less than a packet gains nothing. */
const MIN_SAVED_BYTES = 1400;

/** The share of its size that compression takes off each type. */
const COMPRESSION_GAIN = new Map<string, number>([
  ['text/css', 0.8],
  ['text/html', 0.67],
  ['text/javascript', 0.67],
  ...Object.entries({
    text: 'plain xml x-component',
    application:
      'javascript json manifest+json vnd.api+json xml xhtml+xml rss+xml atom+xml vnd.ms-fontobject x-font-ttf x-font-opentype x-font-truetype',
    image: 'svg+xml x-icon vnd.microsoft.icon',
    font: 'ttf eot otf opentype',
  }).flatMap(([type, subtypes]) => subtypes.split(' ').map(subtype => [`${type}/${subtype}`, 0.5] as const)),
]);

const finish = insightFinisher<Own>('DocumentLatency', InsightCategory.ALL, UIStrings, i18nString);

export function isDocumentLatency(model: InsightModel): model is InsightModel & Own {
  // Narrows a general model so that its data can be read. The key must stay the same as the one
  // given to insightFinisher above.
  return model.insightKey === 'DocumentLatency';
}

export function generateInsight(parsedTrace: ParsedTrace, context: InsightSetContext): InsightModel & Own {
  const documentRequest = documentRequestOf(parsedTrace, context);
  if (!documentRequest) {
    // A set without a navigation has no document to judge and simply passes. With a navigation the
    // missing request is worth a warning, though the state is still a pass.
    return finish('pass', context.navigation ? {warnings: [InsightWarning.NO_DOCUMENT_REQUEST]} : {});
  }
  const {timing, syntheticData, decodedBodyLength, mimeType} = documentRequest.args.data;
  // Throwing keeps a request without timing from coming out as a pass.
  if (!timing) {
    throw new Error('missing document request timing');
  }
  // Rounded before the comparison, so 600.4 ms still counts as fast.
  const serverResponseTime = Math.round(microToMilli(syntheticData.waiting));
  const redirectDuration = Math.round(microToMilli(syntheticData.redirectionDuration));
  // An uncompressed HTML document of 10,000 bytes could save 6700. Types not in the table save 0,
  // and so does a response that is already compressed.
  const gain = isRequestCompressed(documentRequest)
    ? 0
    : Math.round(decodedBodyLength * (COMPRESSION_GAIN.get(mimeType) ?? 0));
  // HTML of 2000 bytes would save 1340, which is below the minimum, so its compression check
  // passes.
  const uncompressedResponseBytes = gain < MIN_SAVED_BYTES ? 0 : gain;
  const isFast = serverResponseTime <= SLOW_RESPONSE;
  // Redirects of 120 ms and a response of 800 ms give 120 + 700 = 820. At 600 ms the response adds
  // nothing, but at 601 ms it adds 501.
  const saving = redirectDuration + (isFast ? 0 : serverResponseTime - TARGET_RESPONSE);
  // The value is true for a passed check, and the label follows from it.
  const check = (value: boolean, passed: string, failed: string) => ({
    label: i18nString(value ? passed : failed),
    value,
  });
  const checklist = {
    noRedirects: check(!redirectDuration, UIStrings.passingRedirects, UIStrings.failedRedirects),
    serverResponseIsFast: check(isFast, UIStrings.passingServerResponseTime, UIStrings.failedServerResponseTime),
    usesCompression: check(
      !uncompressedResponseBytes,
      UIStrings.passingTextCompression,
      UIStrings.failedTextCompression,
    ),
  };
  return finish(Object.values(checklist).every(({value}) => value) ? 'pass' : 'fail', {
    data: {serverResponseTime, redirectDuration, uncompressedResponseBytes, documentRequest, checklist},
    relatedEvents: [documentRequest],
    metricSavings: {FCP: saving, LCP: saving},
  });
}
