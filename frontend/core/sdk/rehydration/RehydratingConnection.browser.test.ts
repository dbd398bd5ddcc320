import {expect, onTestFinished, test, vi} from 'vitest';
import {RehydratingConnection} from './RehydratingConnection.ts';

test('takes a trace only from its opener, and only of its own origin', () => {
  const opener = document.body.appendChild(document.createElement('iframe')).contentWindow;
  window.opener = opener;
  onTestFinished(() => void (window.opener = null));
  new RehydratingConnection(() => {});
  const reads = [
    [window, location.origin],
    [opener, 'https://other.test'],
    [opener, location.origin],
  ].map(([source, origin]) => {
    const text = vi.fn(() => new Promise(() => {}));
    window.dispatchEvent(
      new MessageEvent('message', {
        source,
        origin,
        data: {type: 'REHYDRATING_TRACE_FILE', traceFile: {text}},
      } as MessageEventInit),
    );
    return text;
  });
  return expect.poll(() => reads.map(text => text.mock.calls.length)).toEqual([0, 0, 1]);
});
