/*
 * Checks in a browser what the response and preview views show for a request: the kind of viewer,
 * the texts of empty states, and what is kept, run or copied. A simulated backend sends the
 * network events and answers Network.getResponseBody; answered() wraps this up for a finished
 * request. show() then puts a view into the page, and doShowPreview() is awaited for its content.
 * Each test gets a new target from beforeEach, which afterEach takes down.
 */
import {afterEach, beforeEach, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {deepElements} from '#testing/appearance.ts';
import {finishRequest, receiveResponse, startRequest} from '#testing/network.ts';
import {createLoggedTarget} from '#testing/networkLog.ts';
import {ImageView} from '#ui/legacy/components/source_frame/ImageView.ts';
import {SearchableContainer} from '#ui/legacy/components/source_frame/ResourceSourceFrame.ts';
import {SearchableView} from '#ui/legacy/views/SearchableView.ts';
import {BinaryResourceView} from './BinaryResourceView.ts';
import {RequestHTMLView} from './RequestHTMLView.ts';
import {RequestPreviewView} from './RequestPreviewView.ts';
import {RequestResponseView} from './RequestResponseView.ts';

let shown: Awaited<ReturnType<typeof createLoggedTarget>>;

beforeEach(async () => {
  shown = await createLoggedTarget({'auto-pretty-print-minified': true});
  // Streaming fails here, so the bodies have to come from Network.getResponseBody, which the tests
  // answer.
  shown.peer.on('Network.streamResourceContent', () => {
    throw new Error('Method not found');
  });
  // Keeps errors logged during the tests out of the output; restoreAllMocks() brings the real
  // function back.
  vi.spyOn(console, 'error').mockReturnValue();
});
afterEach(() => {
  vi.restoreAllMocks();
  shown.root.detach();
});

/**
 * Counts on through all tests and is never set back, so answered() uses no id twice: r1, r2 and so
 * on.
 */
let lastId = 0;

/**
 * A missing body differs from an empty one: the first makes Network.getResponseBody fail, the
 * second is delivered as a body without content.
 */
interface Answer {
  mimeType?: string;
  status?: number;
  body?: string;
  isBase64?: boolean;
}

/** A finished request. Without `body` the backend no longer has its body. */
function answered({body, isBase64 = false, ...response}: Answer): NetworkRequest {
  const id = `r${++lastId}`;
  // Installed before the request starts, so an answer is ready whenever a view asks. It doesn't
  // look at which request is meant.
  shown.peer.on('Network.getResponseBody', () => {
    if (body === undefined) {
      throw new Error('No data found');
    }
    return {body, base64Encoded: isBase64};
  });
  startRequest(shown.peer, id);
  receiveResponse(shown.peer, id, response);
  finishRequest(shown.peer, id, 1);
  return shown.log.requestsForId(id)[0];
}

function show<View extends RequestResponseView>(view: View): View {
  // Takes the earlier view out first, so that the page holds one view at a time.
  shown.root.detachChildWidgets();
  view.show(shown.root.element);
  return view;
}

/** The text of an empty state. */
const textOf = (view: RequestResponseView) =>
  [...view.element.querySelectorAll('.empty-state > div')].map(({textContent}) => textContent);

// Each row gives the answer, then the class expected from the response view and from the preview.
// The long page has 3 + 2 ** 20 = 1048579 characters, and its preview is expected to be source
// text, like its response.
it.each<[string, Answer, unknown, unknown]>([
  ['a list in plain text', {mimeType: 'text/plain', body: '[1, {"a": 2}]'}, SearchableContainer, SearchableView],
  ['any kind of JSON', {mimeType: 'application/vnd.api+json', body: '{"a": 2}'}, SearchableContainer, SearchableView],
  ['a page', {mimeType: 'text/html; charset=utf-8', body: '<p>Hi'}, SearchableContainer, RequestHTMLView],
  [
    'a page too long to draw',
    {mimeType: 'text/html', body: `<p>${'x'.repeat(2 ** 20)}`},
    SearchableContainer,
    SearchableContainer,
  ],
  ['a script', {mimeType: 'text/javascript', body: 'run()'}, SearchableContainer, SearchableContainer],
  ['an image', {mimeType: 'image/png', body: 'iVBORw==', isBase64: true}, BinaryResourceView, ImageView],
])('shows %s as it came and as what it is', async (_name, answer, responseClass, previewClass) => {
  const request = answered(answer);
  expect(await show(new RequestResponseView(request)).doShowPreview()).toBeInstanceOf(responseClass);
  const preview = show(new RequestPreviewView(request));
  expect(await preview.doShowPreview()).toBeInstanceOf(previewClass);
  // Of these cases, just the image is expected to have a toolbar in its preview.
  expect(Boolean(preview.element.querySelector('.network-item-preview-toolbar'))).toBe(previewClass === ImageView);
});

// The two lists are the heading and the detail expected from the response view and from the
// preview. An empty list means no empty state: the archive still shows its bytes as a response but
// has no preview.
it.each<[string, Answer, string[], string[]]>([
  [
    'the body is lost',
    {},
    ['Failed to load response data', 'No data found'],
    ['Failed to load response data', 'No data found'],
  ],
  [
    'there can be no body',
    {status: 204, mimeType: '', body: ''},
    ['Nothing to preview', 'This request has no response data available'],
    ['Nothing to preview', ''],
  ],
  [
    'the body is empty',
    {mimeType: 'application/json', body: ''},
    ['Nothing to preview', 'This request has no response data available'],
    ['Nothing to preview', ''],
  ],
  [
    'nobody can draw it',
    {mimeType: 'application/zip', body: 'UEs=', isBase64: true},
    [],
    ['Preview not available', ''],
  ],
])('says when %s', async (_name, answer, response, preview) => {
  const request = answered(answer);
  const responseView = show(new RequestResponseView(request));
  await responseView.doShowPreview();
  expect(textOf(responseView)).toEqual(response);
  const previewView = show(new RequestPreviewView(request));
  await previewView.doShowPreview();
  expect(textOf(previewView)).toEqual(preview);
});

it('waits for a body that is under way, and keeps its view for the next time', async () => {
  startRequest(shown.peer, 'slow');
  const [request] = shown.log.requestsForId('slow');
  shown.peer.on('Network.getResponseBody', {body: 'at last', base64Encoded: false});
  const first = show(new RequestResponseView(request));
  // No response has been sent yet. The text is polled, because show() doesn't wait for the view to
  // fill.
  await vi.waitFor(() => expect(textOf(first)).toEqual(['Waiting for the response', '']));
  receiveResponse(shown.peer, 'slow', {mimeType: 'text/plain'});
  finishRequest(shown.peer, 'slow');
  const content = await first.doShowPreview();
  expect(textOf(first)).toEqual([]);
  const second = show(new RequestResponseView(request));
  // toBe() compares identity: the second view has to take over the very viewer that the first one
  // showed, and the next line checks that its element has moved.
  expect(await second.doShowPreview()).toBe(content);
  expect(content.element.parentElement).toBe(second.element);

  // A view that has the body saves the others from loading it.
  const held = await request.requestContentData();
  // Counted beforehand, so the check holds however many loads the earlier steps caused.
  const loads = shown.peer.sent('Network.getResponseBody').length;
  await show(new RequestPreviewView(request)).doShowPreview();
  expect(shown.peer.sent('Network.getResponseBody')).toHaveLength(loads);
  expect(await request.requestContentData()).toBe(held);
});

it('runs nothing of a page and loads nothing for it', async () => {
  // The page tries two things: to message its parent from a script, and to fetch an image from
  // another host.
  const body = '<script>parent.postMessage("ran", "*")</script><img src="https://a.test/x.png">';
  const ran = vi.fn();
  window.addEventListener('message', ran);
  const view = show(new RequestPreviewView(answered({mimeType: 'text/html', body})));
  await view.doShowPreview();
  const frame = [...deepElements(view.element)].find(element => element instanceof HTMLIFrameElement)!;
  // A script in the page would have run by the load event; checking `ran` earlier would prove
  // little.
  await new Promise(resolve => frame.addEventListener('load', resolve));
  // The policy admits images from data: addresses alone, which rules out the one in the body.
  expect([frame.getAttribute('sandbox'), frame.getAttribute('csp')]).toEqual([
    '',
    "default-src 'none';img-src data:;style-src 'unsafe-inline'",
  ]);
  expect(ran).not.toHaveBeenCalled();
  view.detach();
  // Detaching has to remove the frame, not just hide it.
  expect([...deepElements(view.element)]).not.toContain(frame);
});

it('shows bytes in the form chosen last, for any of them, and copies them', async () => {
  // Stands in for the clipboard and records what would be copied.
  const copied = vi.spyOn(InspectorFrontendHostInstance, 'copyText').mockResolvedValue();
  const request = answered({mimeType: 'application/zip', body: 'AP9B', isBase64: true});
  const view = (await show(new RequestResponseView(request)).doShowPreview()) as BinaryResourceView;
  // Searches anew on each call, so it finds the elements as they are at that moment.
  const part = (selector: string) =>
    [...deepElements(view.element)].find(element => element.matches(selector)) as HTMLElement;
  await userEvent.click(part('.binary-view-toolbar rorezuvu-button'));
  // The click before this copies the initial hexadecimal form, the click after it Base64. "AP9B"
  // holds the three bytes 00, ff and 41.
  await userEvent.selectOptions(part('.binary-view-toolbar select'), 'base64');
  await userEvent.click(part('.binary-view-toolbar rorezuvu-button'));
  expect(copied.mock.calls).toEqual([['00ff41'], ['AP9B']]);
  expect(part('.binary-view-copied-text').textContent).toBe('Copied as Base64');

  // A different request of a different type, whose own view was never switched: it is expected to
  // open with the choice made above.
  const other = await show(
    new RequestResponseView(answered({mimeType: 'a/b', body: 'QQ==', isBase64: true})),
  ).doShowPreview();
  expect((other as BinaryResourceView).getCurrentViewObject()?.label).toBe('Base64');
});
