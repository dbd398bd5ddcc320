/*
 * Drives the selector the way the browser and the user would, by announcing, destroying and
 * choosing contexts, and reads the result from its events and its toolbar button. A last test
 * checks the figures in the one-line summary.
 */
import {expect, test, vi} from 'vitest';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {setUpPage} from '#testing/page.ts';
import {AudioContextSelector} from './AudioContextSelector.ts';
import {ContextSummaryBuilder} from './ContextDetailBuilder.ts';

/**
 * Only the id and the state vary between cases; the other properties are just there to complete
 * the type.
 */
const context = (
  contextId: string,
  contextState: Protocol.WebAudio.ContextState = 'running',
): Protocol.WebAudio.BaseAudioContext => ({
  contextId,
  contextState,
  contextType: 'realtime',
  sampleRate: 48_000,
  callbackBufferSize: 441,
  maxOutputChannelCount: 2,
});

test('the first context is selected, and a context that is announced again is not listed twice', () => {
  setUpPage();
  const selector = new AudioContextSelector();
  const selected = vi.fn();
  selector.addEventListener('ContextSelected', ({data}) => selected(data.contextId, data.contextState));
  const button = selector.toolbarItem().element as HTMLButtonElement;
  // Whether the button is disabled, and the title it shows.
  const look = () => [button.disabled, button.querySelector('.title')?.textContent];
  expect(look()).toEqual([true, '(no recordings)']);
  // As after a suspension, when the browser announces everything anew.
  for (const state of ['suspended', 'running'] as const) {
    // The first round adds both contexts. The second finds them listed and only updates them, so
    // just the selected one is reported again.
    selector.contextCreated(context('abcdefgh', state));
    selector.contextCreated(context('other', state));
  }
  // The title ends with the last six characters of the id.
  expect(look()).toEqual([false, 'realtime (cdefgh)']);
  expect(selected.mock.calls).toEqual([
    ['abcdefgh', 'suspended'],
    ['abcdefgh', 'running'],
  ]);
  selector.contextDestroyed('abcdefgh');
  // One context is still listed, so the button must stay usable.
  expect(look()[0]).toBe(false);
  selector.contextDestroyed('other');
  expect(look()).toEqual([true, '(no recordings)']);
});

test("the user's choice outlives a reset, after which the browser announces all contexts anew", () => {
  setUpPage();
  const selector = new AudioContextSelector();
  const announce = () => {
    for (const id of ['first', 'second', 'third']) {
      selector.contextCreated(context(id));
    }
  };
  announce();
  // Called directly, in place of a click in the drop-down.
  selector.itemSelected(context('second'));
  selector.reset();
  announce();
  // `first` is selected for a moment, being first in the emptied list, until `second` arrives and
  // is recognized.
  expect(selector.selectedContext()?.contextId).toBe('second');
  expect(selector.toolbarItem().element.querySelector('.title')?.textContent).toBe('realtime (second)');
});

test('the summary tells how a context renders', () => {
  // The variance is in square seconds: the root of 1e-6 is 0.001 s, shown as 1.000 ms.
  const data = {currentTime: 12.5, renderCapacity: 0.25, callbackIntervalMean: 0.01, callbackIntervalVariance: 1e-6};
  expect(new ContextSummaryBuilder(data).getFragment().textContent).toBe(
    'Current Time: 12.500 s❘Callback Interval: μ = 10.000 ms, σ = 1.000 ms❘Render Capacity: 25.000 %',
  );
});
