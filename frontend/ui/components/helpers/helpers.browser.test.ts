/*
 * Tests the helpers of this folder in a browser: render scheduling, root lookup, the element
 * callback and style sheets per document, together with lit templates that hold localised text.
 * What a case appends to the body and the mocks it installs are undone after it, so the cases do
 * not depend on each other.
 */
import {afterEach, describe, expect, it, vi} from 'vitest';
import * as i18n from '#core/i18n/i18n.ts';
import {html, i18nTemplate, render} from '#ui/lit/lit.ts';
import * as RenderCoordinator from '../render_coordinator/render_coordinator.ts';
import {adoptStyles} from './adoptStyles.ts';
import {nodeRenderedCallback} from './Directives.ts';
import {getRootNode} from './GetRootNode.ts';
import {isScheduledRender, scheduleRender} from './ScheduledRender.ts';

afterEach(() => {
  vi.restoreAllMocks();
  document.body.replaceChildren();
});

describe('scheduleRender', () => {
  it('renders once a frame, and once more for changes during the render', async () => {
    const element = document.createElement('div');
    const again = vi.fn();
    const callback = vi.fn(function (this: HTMLElement) {
      expect(this).toBe(element);
      expect(isScheduledRender(element)).toBe(true);
      // Replaced by the request on the next line: only the last callback asked for during a render
      // is kept, so this one must not run.
      void scheduleRender(element, () => expect.unreachable());
      void scheduleRender(element, again);
    });
    // Ten requests before the frame comes: the first is taken, and the other nine return early
    // because the element is already waiting.
    for (let request = 0; request < 10; request++) {
      void scheduleRender(element, callback);
    }
    // A request only queues the write; the flag goes up when the render itself starts.
    expect(isScheduledRender(element)).toBe(false);
    // This wait has to cover the follow-up render too, which is requested only after the first one
    // has finished.
    await RenderCoordinator.done();
    expect(callback).toHaveBeenCalledOnce();
    expect(again).toHaveBeenCalledOnce();
    expect(isScheduledRender(element)).toBe(false);
  });

  it('reports a failing render and renders again', async () => {
    const element = document.createElement('b');
    const failure = new Error('no');
    const error = vi.spyOn(console, 'error').mockImplementation(() => {});
    // The promise rejects with the very same error object, since the render logs it and then
    // throws it on.
    await expect(scheduleRender(element, () => Promise.reject(failure))).rejects.toBe(failure);
    expect(error.mock.calls).toEqual([['ScheduledRender: rendering b:'], [failure]]);
    // Uses the failed element again on purpose. If the failure had left it marked as rendering,
    // this request would only be stored and the callback would not run.
    const callback = vi.fn();
    await scheduleRender(element, callback);
    expect(callback).toHaveBeenCalledOnce();
  });
});

it('finds the root of a node in a document or shadow tree only', () => {
  const host = document.createElement('div');
  const inside = host.attachShadow({mode: 'open'}).appendChild(document.createElement('i'));
  expect(getRootNode(inside)).toBe(host.shadowRoot);
  expect(getRootNode(document.body)).toBe(document);
  // The host was never appended anywhere, so its root node is the host itself, which is neither a
  // document nor a shadow root.
  expect(() => getRootNode(host)).toThrow('Expected root of widget to be a document or shadowRoot, but was "DIV"');
});

it('hands over a rendered element after each render, from an attribute only', () => {
  const callback = vi.fn();
  const template = () => html`<i on-render=${nodeRenderedCallback(callback)}></i>`;
  render(template(), document.body);
  render(template(), document.body);
  // The same element twice: the second render reuses the DOM of the first and still calls back.
  expect(callback.mock.calls).toEqual([[document.querySelector('i')], [document.querySelector('i')]]);
  expect(() => render(html`<p>${nodeRenderedCallback(callback)}</p>`, document.createElement('div'))).toThrow(
    'Node rendered callback directive must be used as an attribute.',
  );
});

it('keeps adopted styles of an element that moves to another window', async () => {
  const frame = document.createElement('iframe');
  document.body.append(frame);
  const host = document.createElement('div');
  const root = host.attachShadow({mode: 'open'});
  adoptStyles(root, ':host { opacity: 0.5 }', {cssText: ':host { color: red }'});
  document.body.append(host);
  expect(getComputedStyle(host).opacity).toBe('0.5');
  frame.contentDocument!.body.append(host);
  // The shadow root now belongs to the frame's document, so this call makes a separate sheet with
  // the frame's own CSSStyleSheet class.
  adoptStyles(root, ':host { opacity: 0.5 }');
  expect(frame.contentWindow!.getComputedStyle(host).opacity).toBe('0.5');
});

it.each([
  [{type: html`<b>colour</b>`}, 'Expected <b>colour</b>, not {x}'],
  [{type: ''}, 'Expected , not {x}'],
])('a localised template puts %o in the place of its name', (placeholders, markup) => {
  // Apostrophes quote literal text in the message format, so {x} comes out as written and only
  // {type} is a placeholder.
  const UIStrings = {expected: "Expected {type}, not '{x}'"} as const;
  const strings = i18n.registerUIStrings('ui/components/helpers/test', UIStrings);
  const container = document.createElement('p');
  render(i18nTemplate(strings, UIStrings.expected, placeholders), container);
  // Lit leaves comment nodes as markers in the DOM, so they are stripped before the comparison.
  expect(container.innerHTML.replace(/<!--.*?-->/g, '')).toBe(markup);
  expect(() => i18nTemplate(strings, 'other', {})).toThrow("Unable to locate 'other' in UIStrings object");
});
