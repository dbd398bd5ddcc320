/*
 * Writes a request recorded in a trace as a Markdown section, either as a short summary or, if
 * verbose, with its phases, redirects, priorities and response headers. Trace times are in
 * microseconds: they are made relative to one base, converted to milliseconds and rounded by the
 * two small functions. Headers go through NetworkRequestFormatter, so the same values are redacted
 * as for requests of the network log.
 */
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {isSyntheticNetworkRequestEventRenderBlocking} from '#models/trace/helpers/Network.ts';
import {microToMilli} from '#models/trace/helpers/Timing.ts';
import {endOf, getNavigationForTraceEvent} from '#models/trace/helpers/Trace.ts';
import type {SyntheticNetworkRequest} from '#models/trace/types/Events.ts';
import type {Micro, Milli} from '#models/trace/types/Timing.ts';
import {NetworkRequestFormatter} from './NetworkRequestFormatter.ts';

export function formatMilli(time: Milli): string {
  // Number drops the zeros that toFixed leaves at the end: 12.00 becomes 12 ms, and 1.50 becomes
  // 1.5 ms.
  return `${Number(time.toFixed(2))} ms`;
}

export function formatMicro(time: Micro): string {
  return formatMilli(microToMilli(time));
}

const yesOrNo = (value: boolean) => (value ? 'Yes' : 'No');

export interface TraceRequestOptions {
  verbose?: boolean;
  customTitle?: string;
}

/** Describes requests of a trace to the AI service. Times are relative to the request's navigation. */
export class TraceRequestFormatter {
  static networkRequest(
    request: SyntheticNetworkRequest,
    parsedTrace: ParsedTrace,
    {verbose = false, customTitle = 'Network request'}: TraceRequestOptions = {},
  ): string {
    const {data} = request.args;
    const {Meta, NetworkRequests} = parsedTrace;
    // If no navigation is found for the request's frame, times count from the start of the trace.
    // With a base of 1,000,000, a request at 1,250,000 has the start time 250 ms.
    const base = getNavigationForTraceEvent(request, data.frame, Meta.navigationsByFrameId)?.ts ?? Meta.traceBounds.min;
    const sinceBase = (time: Micro) => formatMicro(time - base);
    const heading = `## ${customTitle}: ${data.url}`;
    const isBlocking = isSyntheticNetworkRequestEventRenderBlocking(request);
    if (!verbose) {
      return [
        heading,
        `- Start time: ${sinceBase(request.ts)}`,
        `- Duration: ${formatMicro(request.dur)}`,
        `- MIME type: ${data.mimeType}`,
        ...(isBlocking ? ['- This request was render blocking'] : []),
      ].join('\n');
    }

    // The request's ts lies before its redirects, so it is queued redirectionDuration later. What
    // remains between finishTime and the end of the event is reported as main thread processing.
    const {redirectionDuration, sendStartTime, finishTime} = data.syntheticData;
    const initiator = NetworkRequests.eventToInitiator.get(request);
    const redirects = data.redirects.map(({url, ts, dur}, index) =>
      [`#### Redirect ${index + 1}: ${url}`, `- Start time: ${sinceBase(ts)}`, `- Duration: ${formatMicro(dur)}`].join(
        '\n',
      ),
    );
    // A priority that is the same at the start and the end takes one line instead of two.
    const priorities =
      data.initialPriority === data.priority
        ? [`Priority: ${data.priority}`]
        : [`Initial priority: ${data.initialPriority}`, `Final priority: ${data.priority}`];
    return [
      heading,
      'Timings:',
      `- Start time: ${sinceBase(request.ts)}`,
      `- Queued at: ${sinceBase(request.ts + redirectionDuration)}`,
      `- Request sent at: ${sinceBase(sendStartTime)}`,
      `- Download complete at: ${sinceBase(finishTime)}`,
      `- Completed at: ${sinceBase(endOf(request))}`,
      'Durations:',
      `- Main thread processing duration: ${formatMicro(endOf(request) - finishTime)}`,
      `- Total duration: ${formatMicro(request.dur)}`,
      ...(initiator ? [`Initiator: ${initiator.args.data.url}`] : []),
      redirects.length ? `Redirects:\n${redirects.join('\n')}` : 'Redirects: no redirects',
      `Status code: ${data.statusCode}`,
      `MIME Type: ${data.mimeType}`,
      ...priorities,
      `Render blocking: ${yesOrNo(isBlocking)}`,
      `From a service worker: ${yesOrNo(data.fromServiceWorker)}`,
      NetworkRequestFormatter.formatHeaders('Response headers', data.responseHeaders ?? [], true),
    ].join('\n');
  }
}
