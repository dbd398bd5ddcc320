/*
 * Replays clicks against a real page whose elements are covered, moving, nested in frames or
 * placed in a popup. The page's handlers add a word to `done` in the top window for what was
 * really hit, and the tests compare that list as well as the outcome of `play`. Thus a click that
 * lands on the wrong element is noticed even when the replay itself ends well. Every test starts
 * with a newly attached page, so the list starts empty.
 */
import {readFileSync} from 'node:fs';
import {beforeEach, expect, test, vi} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import type {RealPage} from '#testing/real/launch.mjs';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {RecordingPlayer} from '../models/RecordingPlayer.ts';
import type {ClickStep, Step} from '../models/Schema.ts';

/**
 * Finds the file through the installed package, so the test needs no network for it.
 */
const libraryFile = (name: string) => readFileSync(new URL(import.meta.resolve(`bootstrap/dist/${name}`)), 'utf8');

/**
 * Saving shows the veil in a later task and hides it after 900 ms, when the form also gets a new
 * input. A step that types too early thus loses its text, which the word pushed by Send reveals.
 * The menu's margin moves for 0.4 s after it opens, so its items are not yet where they will be.
 * The inner frame is on the page's own origin again, but inside a frame of the other one. The
 * source map comments are cut because the site has no such files.
 */
const site = {
  'library.css': libraryFile('css/bootstrap.min.css').replace(/\/\*# sourceMappingURL.*/, ''),
  'library.js': libraryFile('js/bootstrap.bundle.min.js').replace(/\/\/# sourceMappingURL.*/, ''),
  'index.html': `<!doctype html><title>Shop</title>
    <link rel="stylesheet" href="library.css"><script src="library.js"></script>
    <style>
      #veil { position: fixed; inset: 0; background: #fff8; }
      .dropdown-menu { transition: margin .4s; margin-top: -90px !important; }
      .dropdown-menu.show { margin-top: 0 !important; }
    </style>
    <script>
      globalThis.done = [];
      function save() {
        done.push('save');
        setTimeout(() => veil.hidden = false);
        // What was entered meanwhile is lost.
        setTimeout(() => {
          veil.hidden = true;
          form.innerHTML = '<input>';
        }, 900);
      }
    </script>
    <div id="veil" hidden>Saving…</div>
    <form id="form"><input></form>
    <button id="save" onclick="save()">Save</button>
    <button id="send" onclick="done.push('send' + document.forms[0][0].value)">Send</button>
    <button id="help" onclick="window.open('help.html', 'help')">Help</button>
    <div class="dropdown">
      <button class="btn dropdown-toggle" data-bs-toggle="dropdown">Size</button>
      <ul class="dropdown-menu" onclick="done.push(event.target.textContent)">
        <li><a class="dropdown-item">Small</a></li><li><a class="dropdown-item">Medium</a></li>
        <li><a class="dropdown-item">Large</a></li>
      </ul>
    </div>
    <iframe src="{{otherOrigin}}/outer.html" style="height: 200px"></iframe>`,
  'outer.html': '<iframe src="{{origin}}/inner.html"></iframe>',
  'inner.html': `<button onclick="top.done.push('inner')">Inner</button>`,
  'help.html': `<title>Help</title><button onclick="opener.done.push('help')">More</button>
    <a href="#" onclick="opener.done.push('closed'); window.close()">Close</a>`,
};

let page: RealPage;

beforeEach(async () => {
  createSettings();
  registerModels();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  ({page} = await attachToPage(site));
}, 30_000);

/**
 * `more` is spread last, so it can add a target or replace the offsets.
 */
const click = (selector: string, more: Partial<ClickStep> = {}): ClickStep => ({
  type: 'click',
  selectors: [selector],
  offsetX: 8,
  offsetY: 8,
  ...more,
});

/**
 * Tests that expect a failure pass a short timeout, which also appears in the message.
 */
async function play(steps: Step[], timeout = 10_000): Promise<string> {
  const player = new RecordingPlayer({title: 'Shop', timeout, steps}, {speed: 'normal'});
  player.addEventListener('Step', ({data}) => data.resolve());
  const outcome = Promise.race([player.once('Done').then(() => 'done'), player.once('Error').then(e => e.message)]);
  await player.play();
  return outcome;
}

test('a veil, a select that moves, frames nested across sites and a popup that is open already replay', {
  timeout: 120_000,
}, async () => {
  // The first step loads the page anew, which empties `done`. The window named 'help' stays open
  // between runs, so from the second run on the steps meet a popup that already exists.
  for (let run = 1; run <= 3; run++) {
    const outcome = await play([
      {type: 'navigate', url: page.url, assertedEvents: [{type: 'navigation', url: page.url}]},
      click('#save'),
      {type: 'change', selectors: ['input'], value: ' tea'},
      click('#send'),
      click('#save'),
      click('#send'),
      click('.dropdown-toggle'),
      click('text/Large'),
      click('button', {target: `${page.origin}/inner.html`}),
      click('#help'),
      click('button', {target: `${page.origin}/help.html`}),
      {type: 'keyDown', key: 'a'},
      {type: 'keyUp', key: 'a'},
    ]);
    // The first Send finds the typed ' tea', the second only the empty input that the second save
    // left, hence plain 'send'. The run's number is compared too, so that a failure tells in which
    // run it happened.
    expect([run, outcome, await page.evaluate('done')]).toEqual([
      run,
      'done',
      ['save', 'send tea', 'save', 'send', 'Large', 'inner', 'help'],
    ]);
  }
});

test('a click reaches its element or nothing, and the step names what is in the way', async () => {
  const inner = click('button', {target: `${page.origin}/inner.html`});
  await page.evaluate('veil.hidden = false; veil.className = "dark"');
  // The cover is named by tag, id and class, so the class set above turns `div#veil` into
  // `div#veil.dark`.
  const reason = (what: string, selector: string) =>
    `Could not reach the element within 2500 ms, because div#veil.dark covers ${what}: ${selector}`;
  expect(await play([click('#send')], 2500)).toBe(reason('it', '#send'));
  expect(await play([inner], 2500)).toBe(reason('its frame', 'button'));

  // The veil comes with the mouse, so only the click itself can tell.
  await page.evaluate(`veil.hidden = true;
    send.addEventListener('mousemove', () => {
      veil.hidden = false;
      setTimeout(() => veil.hidden = true, 500);
    }, {once: true});
    veil.onclick = () => done.push('veil')`);
  expect(await play([click('#send')])).toBe('done');
  // The button is narrower than it was, and a bar covers the place to which it is scrolled first.
  await page.evaluate(`help.onclick = () => done.push('help');
    document.body.prepend(Object.assign(document.createElement('p'), {style: 'height: 2000px'}));
    document.body.append(Object.assign(document.createElement('p'), {style: 'height: 2000px'}));
    scrollTo(0, help.getBoundingClientRect().top);
    veil.style.cssText = 'inset: 0 0 auto; height: 60px';
    veil.hidden = false`);
  expect(await play([click('#help', {offsetX: 300})])).toBe('done');
  // Neither the two clicks that failed nor the veil, whose handler would add 'veil', left an
  // entry. The click that met the veil was made again without being counted twice.
  expect(await page.evaluate('done')).toEqual(['send', 'help']);
});

test('a click may close the popup that it is made in', async () => {
  const help = {target: `${page.origin}/help.html`};
  // The link reports 'closed' to its opener before it closes its own window. The step in the main
  // page that follows shows that the replay survives the loss of that target.
  expect(await play([click('#help'), click('a', help), click('#send')])).toBe('done');
  expect(await page.evaluate('done')).toEqual(['closed', 'send']);
});

test('the mouse arrives where it already is, beside an open list, on a frame and on the screen of a phone', async () => {
  // The listener on the window adds the id of the clicked element, in addition to what the
  // element's own handler adds.
  await page.evaluate(`document.body.insertAdjacentHTML('afterbegin', '<select id="list"><option>1</option></select>');
    addEventListener('click', event => done.push(event.target.id))`);
  const phone = {width: 400, height: 900, deviceScaleFactor: 2, isMobile: true, hasTouch: true, isLandscape: false};
  const steps: Step[] = [
    click('#list'),
    click('#send'),
    click('#send'),
    click('iframe'),
    {type: 'setViewport', ...phone},
    {type: 'hover', selectors: ['#list']},
    click('#list'),
  ];
  expect(await play(steps, 5000)).toBe('done');
  // Each click on Send adds 'send' twice, once from its own handler and once from the window's
  // listener, so two clicks give four. The click into the frame adds nothing, since events don't
  // bubble out of a frame's document. The filter drops the empty ids of elements that have none.
  expect(await page.evaluate('done.filter(Boolean)')).toEqual(['list', 'send', 'send', 'send', 'send', 'list']);
});
