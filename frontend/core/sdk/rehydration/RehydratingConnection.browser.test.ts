/*
 * Checks in a browser which window messages can start the loading of a trace, and that a large
 * file is read in pieces and then shown.
 */
import {expect, onTestFinished, test, vi} from 'vitest';
import {registerRevealer} from '#core/common/registration/Revealer.ts';
import {TraceObject} from '../profiling/TraceObject.ts';
import {RehydratingConnection} from './RehydratingConnection.ts';

test('takes a trace only from its opener, and only of its own origin', () => {
  const opener = document.body.appendChild(document.createElement('iframe')).contentWindow;
  window.opener = opener;
  onTestFinished(() => void (window.opener = null));
  // Without a message handler, the connection would refuse the trace before reading it, and the
  // last count would stay 0 too.
  new RehydratingConnection(() => {}).setOnMessage(() => {});
  // The message that is accepted must come last, because the connection stops listening after it.
  const reads = [
    [window, location.origin],
    [opener, 'https://other.test'],
    [opener, location.origin],
  ].map(([source, origin]) => {
    const stream = vi.fn(() => new ReadableStream({type: 'bytes'}));
    window.dispatchEvent(
      new MessageEvent('message', {
        source,
        origin,
        data: {type: 'REHYDRATING_TRACE_FILE', traceFile: {type: '', size: 1, stream}},
      } as MessageEventInit),
    );
    return stream;
  });
  // The file is read asynchronously, so the counts are polled until the accepted one reaches 1.
  return expect.poll(() => reads.map(stream => stream.mock.calls.length)).toEqual([0, 0, 1]);
});

test('shows a trace that is longer than any text can be', async () => {
  let shown: TraceObject | undefined;
  const reveal = async (trace: TraceObject) => void (shown = trace);
  // The connection shows the trace through the registered revealer for its class, so this one
  // receives it.
  registerRevealer({contextTypes: () => [TraceObject], loadRevealer: async () => ({reveal})});
  const connection = new RehydratingConnection(() => {});
  connection.setOnMessage(() => {});
  // Each event takes 41 bytes with its comma, about 4.1 million in all, which is more than four
  // pieces of the size that the connection reads.
  const events = Array.from({length: 100_000}, () => ({name: 'an event', args: {data: 'ü'}}));
  // Browsers give an empty text for such a file.
  const file = Object.assign(new Blob([JSON.stringify({traceEvents: events})]), {text: async () => ''});
  expect(await connection.startHydration(file)).toBe(true);
  expect(shown?.traceEvents).toEqual(events);
});
