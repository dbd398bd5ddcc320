/*
 * Checks that calls by event name reach listeners with a single value or named parameters, and
 * that a listener's exception goes to the console instead of the caller.
 */
import {expect, test, vi} from 'vitest';
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {EmbedderEventDispatcher} from './EmbedderEventDispatcher.ts';
import {Events, type EventTypes} from './InspectorFrontendHostAPI.ts';

test('an embedder dispatches events by name and gets no errors from listeners', () => {
  const events = new ObjectWrapper<EventTypes>();
  const dispatcher = new EmbedderEventDispatcher(events) as unknown as Record<string, (...args: unknown[]) => void>;
  const heard: unknown[] = [];
  events.addEventListener(Events.ShowPanel, ({data}) => heard.push(data));
  events.addEventListener(Events.RevealSourceLine, ({data}) => heard.push(data));
  dispatcher.showPanel('network');
  // This event has several parameters, so its arguments arrive as one object, whereas the panel
  // name above is passed on bare.
  dispatcher.revealSourceLine('a.js', 1, 2);
  expect(heard).toEqual(['network', {url: 'a.js', lineNumber: 1, columnNumber: 2}]);

  const error = vi.spyOn(console, 'error').mockImplementation(() => {});
  events.addEventListener(Events.ShowPanel, () => {
    throw new Error('mine');
  });
  // Must not throw, although the listener added last does.
  dispatcher.showPanel('network');
  expect(error).toHaveBeenCalledOnce();
});
