/*
 * Replays recordings against real pages in which pressing Enter submits a form and the document
 * then leaves or closes, sometimes before the key is released. Each test serves small pages,
 * builds steps for them and hands these to `play`, which runs a player and turns its result into a
 * string. A replay that works gives 'done', and a failed one gives the error's message, so a
 * failing comparison shows the cause. The last group checks through `event.ctrlKey` whether a
 * later click still sees Control as held.
 */
import {expect, test, vi} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import {Input} from '#services/dedezuduz/Input.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {RecordingPlayer} from '../models/RecordingPlayer.ts';
import type {Step} from '../models/Schema.ts';

/**
 * The listeners for both outcomes are in place before `player.play()` starts, so an early 'Done'
 * or 'Error' can't be missed. Each 'Step' event is resolved as soon as it arrives.
 */
async function play(steps: Step[]): Promise<string> {
  const player = new RecordingPlayer({title: 'Login', timeout: 10_000, steps}, {speed: 'normal'});
  player.addEventListener('Step', ({data}) => data.resolve());
  const outcome = Promise.race([player.once('Done').then(() => 'done'), player.once('Error').then(e => e.message)]);
  await player.play();
  return outcome;
}

/** After a request of 70 ms, which is shorter than a replayed key is pressed. */
const login = (action: string) => `<title>Login</title>
  <form onsubmit="setTimeout(() => { ${action} }, 70); return false"><input></form>`;

const openPopup: Step = {type: 'click', selectors: ['button'], offsetX: 3, offsetY: 3};
const popup = '<button onclick="window.open(\'login.html\')">Login</button>';

// Recordings name frames of other sites and popups by their address, which has changed when the key is released.
test.each<{place: string; start: string; frame?: number[]; first?: Step; closes?: boolean; leavesAt?: 'keyDown'}>([
  {place: 'the page', start: login("location = 'next.html'")},
  {place: 'a frame', start: '<iframe src="login.html"></iframe>', frame: [0]},
  {place: 'a frame of another site', start: '<iframe src="{{otherOrigin}}/login.html"></iframe>'},
  {
    place: 'a frame that leaves at once',
    start: '<iframe src="{{otherOrigin}}/login.html"></iframe>',
    leavesAt: 'keyDown',
  },
  {place: 'a popup', start: popup, first: openPopup},
  {place: 'a popup that closes', start: popup, first: openPopup, closes: true},
])('a form in $place that is sent with Enter may be gone before the key is released', async options => {
  const {start, frame, first, closes, leavesAt = 'keyUp'} = options;
  // At most one of the two key steps expects the navigation. With the default 'keyUp', keyDown
  // gets undefined and keyUp gets the navigation; a popup that closes expects none on either.
  const eventsOf = (type: string) => (type === leavesAt && !closes ? [{type: 'navigation' as const}] : undefined);
  createSettings();
  registerModels();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const {page} = await attachToPage({
    'index.html': start,
    'login.html': login(closes ? 'close()' : "location = 'next.html'"),
    'next.html': '<title>Next</title>',
  });
  // A form in the page itself or in a frame given by index belongs to the target 'main'. Otherwise
  // the target is the address of login.html: on the other origin for a foreign frame, on the
  // page's own origin for a popup.
  const origin = start.includes('otherOrigin') ? page.otherOrigin : page.origin;
  const place = {target: start.includes('<form') || frame ? 'main' : `${origin}/login.html`, frame};
  const outcome = await play([
    ...(first ? [first] : []),
    {type: 'change', selectors: ['input'], value: 'ada', ...place},
    {type: 'keyDown', key: 'Enter', ...place, assertedEvents: eventsOf('keyDown')},
    {type: 'keyUp', key: 'Enter', ...place, assertedEvents: eventsOf('keyUp')},
  ]);
  expect(outcome).toBe('done');
});

test('the browser may never confirm a key whose document goes at that moment', async () => {
  createSettings();
  registerModels();
  await attachToPage({'index.html': login("location = 'next.html'"), 'next.html': ''});
  // This promise never settles, so the replay ends with 'done' only if the player doesn't insist
  // on the confirmation.
  const release = vi.spyOn(Input.prototype, 'keyUp').mockReturnValue(new Promise(() => {}));
  const outcome = await play([
    {type: 'change', selectors: ['input'], value: 'ada'},
    {type: 'keyDown', key: 'Enter'},
    {type: 'keyUp', key: 'Enter', assertedEvents: [{type: 'navigation'}]},
  ]);
  release.mockRestore();
  expect(outcome).toBe('done');
});

const key = (type: 'keyDown' | 'keyUp', key: string): Step => ({type, key});
const button: Step = {type: 'click', selectors: ['button'], offsetX: 3, offsetY: 3};

// Whether Control counts as held depends on the steps that follow the click. A later keyUp proves
// that it was still down, so the click has `ctrlKey` true. A second keyDown without a keyUp in
// between, or no keyUp at all, means that the release was not recorded, and the click must come
// without it.
test.each<{fate: string; steps: Step[]; isHeld: boolean}>([
  {
    fate: 'released while the next page loads',
    steps: [
      {type: 'click', selectors: ['textarea'], offsetX: 3, offsetY: 3},
      key('keyDown', 'Control'),
      {type: 'keyDown', key: 'Enter', assertedEvents: [{type: 'navigation'}]},
      key('keyUp', 'Enter'),
      button,
    ],
    isHeld: false,
  },
  {
    fate: 'released in another window',
    steps: [key('keyDown', 'Control'), button, key('keyDown', 'Control'), key('keyUp', 'Control')],
    isHeld: false,
  },
  {fate: 'held', steps: [key('keyDown', 'Control'), button, key('keyUp', 'Control')], isHeld: true},
])('a key that was $fate changes a later click: $isHeld', async ({steps, isHeld}) => {
  createSettings();
  registerModels();
  // The title becomes "true" or "false" when the button is clicked. This markup hides the step of
  // the same name, which the table above uses. The textarea leaves the page only while Control is
  // down, so the first case also proves that Control was held until then.
  const button = '<button onclick="document.title = event.ctrlKey">Next</button>';
  const {page} = await attachToPage({
    'index.html': `${button}<textarea onkeydown="if (event.ctrlKey && event.key === 'Enter') location = 'next.html'"></textarea>`,
    'next.html': button,
  });
  expect(await play(steps)).toBe('done');
  expect(await page.evaluate('document.title')).toBe(String(isHeld));
});
