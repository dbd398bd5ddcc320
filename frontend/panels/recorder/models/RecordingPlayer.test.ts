/*
 * Replays short recordings with `RecordingPlayer` in a real page and checks the order of its
 * events as well as what has happened in the page. Buttons and fields of the site write to the
 * page's list `done`, which shows that an action has really arrived. `play` starts the replay and
 * returns while it runs, so a test can halt, abort or change the page meanwhile, and awaits
 * `ended` before it judges the outcome. Settings and models are set up before the page is
 * attached, anew for each test.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import type {RealPage} from '#testing/real/launch.mjs';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {type EventTypes, RecordingPlayer, type RecordingPlayerOptions} from './RecordingPlayer.ts';
import type {ClickStep, Step} from './Schema.ts';

/**
 * `note` looks up `done.push` on each call, so a test can replace it to react to a click. The
 * `state` of `open-panel` is a property of the element and not an attribute.
 */
const site = {
  'index.html': `<title>List</title>
    <script>
      const done = [];
      const note = text => done.push(text);
      class OpenPanel extends HTMLElement { state = {open: true}; }
      customElements.define('open-panel', OpenPanel);
    </script>
    <button onclick="note('one')">One</button> <button onclick="note('two')">Two</button>
    <button onclick="note('three')">Three</button> <button disabled>Never</button>
    <input type="date" onchange="note(value)"> <input name="text" value="old" onchange="note(value)">
    <input type="range" min="0" max="9" onchange="note(value)">
    <div contenteditable onblur="note(textContent)">Old</div>
    <select onchange="note(value)"><option>a</option></select>
    <div id="scroller" style="height: 20px; overflow: auto"><p style="height: 500px"></p></div>
    <open-panel class="item"></open-panel><p class="item" title="Tea">Tea</p>
    <a href="next.html">Next</a> <a href="#part">Part</a>`,
  'next.html': '<title>Next</title>',
};

let page: RealPage;

beforeEach(async () => {
  createSettings();
  registerModels();
  // Keeps the output quiet and lets a test check that nothing was reported.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  ({page} = await attachToPage(site));
}, 30_000);

const click = (...selectors: string[]): ClickStep => ({type: 'click', selectors, offsetX: 3, offsetY: 3});
const clicks = [click('text/One'), click('text/Two'), click('text/Three')];
/**
 * A function, because `page` is another one in each test.
 */
const done = () => page.evaluate('done');

/**
 * The recording allows 3000 ms per step unless a step has its own `timeout`. Options passed in can
 * replace the normal speed.
 */
function play(steps: Step[], options: Partial<RecordingPlayerOptions> = {}) {
  const player = new RecordingPlayer({title: 'List', timeout: 3000, steps}, {speed: 'normal', ...options});
  const events: string[] = [];
  for (const name of ['Step', 'Stop', 'Continue', 'Error', 'Done', 'Abort'] satisfies Array<keyof EventTypes>) {
    player.addEventListener(name, ({data}) => {
      events.push(data instanceof Error ? `${name}: ${data.message}` : name);
      // Some events carry a callback that the receiver has to call. Answering at once keeps the
      // replay from waiting for a user interface.
      if (data && 'resolve' in data) {
        data.resolve();
      }
    });
  }
  // The replay starts here, after all listeners have been added, so that not even the first event
  // is missed.
  return {player, events, ended: player.play()};
}

test('halts at a breakpoint, steps over one step, and goes on', async () => {
  const {player, events, ended} = play(clicks, {breakpointIndexes: new Set([1])});
  await vi.waitUntil(() => events.at(-1) === 'Stop');
  expect(await done()).toEqual(['one']);
  player.stepOver();
  // Counts the stops, since the last event may still be the first `Stop` just after `stepOver`.
  await vi.waitUntil(() => events.filter(event => event === 'Stop').length === 2);
  expect(await done()).toEqual(['one', 'two']);
  player.continue();
  await ended;
  // The breakpoint has index 1, so the second step is announced and then held back: two `Step`,
  // one `Stop`, and just `one` in the page. Stepping over runs `two` and halts before `three`.
  expect(events).toEqual(['Step', 'Step', 'Stop', 'Continue', 'Step', 'Stop', 'Continue', 'Done']);
  expect(await done()).toEqual(['one', 'two', 'three']);
});

// The last column has the events up to the moment of the abort. Its length tells when to abort,
// and its content is checked afterwards.
test.each<[string, Step[], Partial<RecordingPlayerOptions>, string[]]>([
  ['halted', clicks, {breakpointIndexes: new Set([1])}, ['Step', 'Step', 'Stop']],
  ['pausing before a step', clicks.slice(1), {speed: 'extremely_slow'}, ['Step']],
  ['waiting for an element', [clicks[0], click('#missing')], {}, ['Step', 'Step']],
])('nothing more runs when it is aborted while %s', async (_, steps, options, before) => {
  const {player, events, ended} = play(steps, options);
  await vi.waitUntil(() => events.length === before.length);
  const start = performance.now();
  player.abort();
  await ended;
  // Less than the 3000 ms that a step may take, so an abort that merely sat out the wait for
  // `#missing` would fail.
  expect(performance.now() - start).toBeLessThan(1900);
  // A halted replay reports `Continue` before `Abort`; the others were not halted.
  expect(events).toEqual([...before, ...(before.includes('Stop') ? ['Continue'] : []), 'Abort']);
  // A second `Step` means that the first click is done. The pausing replay is aborted before its
  // first click, so the list stays empty.
  expect(await done()).toEqual(before.length > 1 ? ['one'] : []);
});

test('viewport and network are emulated, until the replay has ended', async () => {
  const before = await page.evaluate('innerWidth');
  const screen = {deviceScaleFactor: 2, isMobile: false, hasTouch: true, isLandscape: false};
  // The steps check the emulation themselves: fetching has to fail with a throughput of 0 and to
  // work again with -1. The last step cuts the network off once more, so that the fetch after the
  // replay shows whether its end restores it.
  const {events, ended} = play([
    {type: 'setViewport', width: 432, height: 600, ...screen},
    {type: 'waitForExpression', expression: 'innerWidth === 432 && devicePixelRatio === 2'},
    {type: 'emulateNetworkConditions', download: 0, upload: 0, latency: 0},
    {type: 'waitForExpression', expression: "fetch('next.html').then(() => false, () => true)"},
    {type: 'emulateNetworkConditions', download: -1, upload: -1, latency: 0},
    {type: 'waitForExpression', expression: "fetch('next.html').then(() => true, () => false)"},
    {type: 'emulateNetworkConditions', download: 0, upload: 0, latency: 0},
  ]);
  await ended;
  expect(events.at(-1)).toBe('Done');
  // Polls, as the old width may return slightly after the replay has ended.
  await vi.waitUntil(async () => (await page.evaluate('innerWidth')) === before);
  expect(await page.evaluate("fetch('next.html').then(({status}) => status)")).toBe(200);
});

test('steps fill fields of all kinds, scroll, and wait for what the page has', async () => {
  const change = (selector: string, value: string): Step => ({type: 'change', selectors: [selector], value});
  // The text of the editable `div` is noted on blur, when the replay moves on to the list; that
  // makes five entries. The expression with `tries` throws twice, as `notYetThere` doesn't exist,
  // and is true the third time, when 3 > 2. In the last step, `#missing` finds nothing and `[`
  // isn't valid CSS, so the XPath has to serve. Its link leads to `#part` in the same document,
  // which counts as a navigation, too.
  const {events, ended} = play([
    change('[type=date]', '2024-02-29'),
    change('[name=text]', '你好'),
    change('[type=range]', '7'),
    change('[contenteditable]', 'New'),
    change('select', 'late'),
    {type: 'scroll', selectors: ['#scroller'], y: 120},
    {type: 'waitForExpression', expression: 'done.length === 5'},
    // Fails at first.
    {type: 'waitForExpression', expression: '(window.tries = (window.tries ?? 0) + 1) > 2 || notYetThere'},
    {type: 'waitForElement', selectors: ['.item'], operator: '==', count: 2},
    {type: 'waitForElement', selectors: ['open-panel'], properties: {state: {open: true}}},
    {type: 'waitForElement', selectors: ['#missing'], visible: false},
    {...click('#missing', '[', 'xpath//html/body/a[2]'), assertedEvents: [{type: 'navigation'}]},
  ]);
  // Appears while the replay waits for it.
  await page.evaluate("void setTimeout(() => document.querySelector('select').add(new Option('late')), 100)");
  await ended;
  expect(events.at(-1)).toBe('Done');
  expect(await done()).toEqual(['2024-02-29', '你好', '7', 'New', 'late']);
  expect(await page.evaluate('[scroller.scrollTop, location.hash]')).toEqual([120, '#part']);
});

test('an editor that handles the input itself gets each line as a paragraph, without the Enter key that sends it', async () => {
  // Stands for editors that cancel the browser's own input and change their content themselves.
  // Text replaces what was selected, or fills the last paragraph if there is one. Enter removes
  // the editor, as a chat would send the message.
  await page.evaluate(`const editor = document.querySelector('[contenteditable]');
    let selected = '';
    document.onselectionchange = () => { selected = String(getSelection()); };
    editor.onkeydown = ({key}) => { if (key === 'Enter') editor.remove(); };
    editor.onbeforeinput = event => {
      event.preventDefault();
      if (event.inputType === 'insertParagraph') {
        editor.append(document.createElement('p'));
      } else if (editor.lastElementChild) {
        editor.lastElementChild.textContent = event.data;
      } else {
        editor.textContent = editor.textContent.replace(selected, event.data);
      }
      getSelection().selectAllChildren(editor);
      getSelection().collapseToEnd();
    }`);
  const {events, ended} = play([{type: 'change', selectors: ['[contenteditable]'], value: 'green\n\ntea'}]);
  await ended;
  expect(events.at(-1)).toBe('Done');
  // `green` replaces the selected `Old`, each of the two line breaks adds a paragraph, and `tea`
  // fills the second one. The editor is still connected, so no Enter key was pressed.
  expect(await page.evaluate('[editor.isConnected, editor.innerHTML]')).toEqual([true, 'green<p></p><p>tea</p>']);
});

/**
 * The caret can't enter this part, so it's kept or replaced as a whole.
 */
const MENTION = '<span contenteditable="false">@Ada</span>';

// The two faces share the first half of their surrogate pairs, and the accented letters share
// their `e`, so a comparison by code units would cut through a character. The other rows have a
// mention replaced, removed or left alone, a change within bold text, and a whole block that
// disappears while the headings around it stay headings.
test.each([
  ['<p>Mood 😀 good</p>', 'Mood 😢 bad', '<p>Mood 😢 bad</p>'],
  ['<p>e\u0301te\u0301</p>', 'e\u0301te\u0300', '<p>e\u0301te\u0300</p>'],
  [`<p>Hello ${MENTION} and all</p>`, 'Hello Bob and all', '<p>Hello Bob and all</p>'],
  [`<p>Hello ${MENTION}</p>`, 'Hello ', '<p>Hello </p>'],
  [`<p>Hello ${MENTION}, <b>tea</b>?</p>`, 'Hello @Ada, coffee?', `<p>Hello ${MENTION}, <b>coffee</b>?</p>`],
  ['<h2>Green</h2><p>Sencha</p><h2>Black</h2>', 'Green\nBlack', '<h2>Green</h2><h2>Black</h2>'],
])('what a step changes in a rich text leaves the rest as it is: %s', async (html, value, expected) => {
  await page.evaluate(`document.querySelector('[contenteditable]').innerHTML = ${JSON.stringify(html)}`);
  const {events, ended} = play([{type: 'change', selectors: ['[contenteditable]'], value}]);
  await ended;
  expect(events.at(-1)).toBe('Done');
  const result = String(await page.evaluate("document.querySelector('[contenteditable]').innerHTML"));
  // Browsers may write a space at the edge of an edit as a non-breaking one, which makes no
  // difference here.
  expect(result.replaceAll('&nbsp;', ' ')).toBe(expected);
});

test('a page that the last step closes leaves nothing to complain about', async () => {
  const {events, ended} = play([clicks[0], {type: 'close'}]);
  await ended;
  // The connection goes away with the page, and still the step counts as done.
  expect(events).toEqual(['Step', 'Step', 'Done']);
  expect(console.error).not.toHaveBeenCalled();
});

test('a dialog of the page fails the step, but not the end of the replay, and keeps the next one from starting', async () => {
  const reason = 'The page shows a dialog, which has to be closed first: Sure?';
  // `void` keeps the assigned function from being the result.
  await page.evaluate("void (document.querySelector('a').onclick = () => alert('Sure?'))");
  const {events, ended} = play([{...click('text/Next'), timeout: 2500}]);
  await ended;
  expect(events).toEqual(['Step', `Error: ${reason}`]);
  const next = play(clicks);
  // The dialog is still open. The second replay rejects before it has announced any step, whereas
  // the first one reported its failure as an event.
  await expect(next.ended).rejects.toThrow(reason);
  expect(next.events).toEqual([]);
});

test.each([
  ['before the first step', 'setTimeout(compute)'],
  ['after a click', 'done.push = () => setTimeout(compute)'],
])('a replay can be cancelled while the page is busy %s', async (_, begin) => {
  // The loop blocks the page's thread for six seconds. It starts from a timeout, so that this
  // call, or the click that triggers it through `done.push`, can return first.
  await page.evaluate(`compute = () => { for (const end = Date.now() + 6000; Date.now() < end; ); }; void (${begin})`);
  const {player, events, ended} = play(clicks);
  await new Promise(resolve => setTimeout(resolve, 1000));
  const start = performance.now();
  player.abort();
  await ended;
  // The loop has about five seconds left at the abort, so the replay must end without an answer
  // from the page.
  expect(performance.now() - start).toBeLessThan(3000);
  expect(events.at(-1)).toBe('Abort');
});

// Covers elements, options, frames, targets and navigations that don't turn up. The button `Never`
// exists but is disabled, and is reported like a missing one.
test.each<[Step, RegExp]>([
  [click('#missing', 'aria/Gone'), /^Could not find element within 2500 ms: #missing, aria\/Gone$/],
  [click('text/Never'), /^Could not find element within 2500 ms: text\/Never$/],
  [{type: 'change', selectors: ['select'], value: 'z'}, /Could not find option "z"/],
  [{...click('body'), frame: [4]}, /^Could not find frame 4$/],
  [{...click('body'), target: 'http://gone/'}, /^Target is not found for step: \{"type":"click"/],
  [{...click('body'), assertedEvents: [{type: 'navigation'}]}, /^The page did not navigate within 2500 ms$/],
  [{type: 'navigate', url: 'vavezo://settings/'}, /^Not allowed to replay on vavezo:\/\/ URLs$/],
  [{type: 'navigate', url: 'http://127.0.0.1:1/'}, /^Could not navigate to http:\/\/127.0.0.1:1\/: net::ERR/],
  [
    {type: 'waitForElement', selectors: ['#missing']},
    /^waitForElement timed out. The element\(s\) could not be found.$/,
  ],
])('a step that fails says why: %j', async (step, message) => {
  // The 2500 ms in the messages show that the timeout of a step overrides the 3000 of the
  // recording. The click after it must not run, hence the single `Step`.
  const {events, ended} = play([{...step, timeout: 2500}, clicks[0]]);
  await ended;
  expect(events).toEqual(['Step', expect.stringMatching(/^Error: /)]);
  // Cuts off the prefix so that patterns beginning with `^` match the message itself.
  expect(events[1].slice('Error: '.length)).toMatch(message);
  expect(await page.evaluate('document.title')).toMatch(/List|127.0.0.1/);
});
