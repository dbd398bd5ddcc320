/*
 * Records input on real pages and replays it. A typical test opens a small site, starts a session,
 * sends mouse and key events over the protocol in the role of the user, stops the session and
 * hands the last reported flow to a player. The pages write what happens to them into their title,
 * which has to read the same after the recording and after the replay. A flow begins with the
 * viewport and a navigation, so the replay loads the page again and the title starts afresh.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {ResourceTreeModel} from '#core/sdk/ids.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {setUpPage} from '#testing/page.ts';
import type {RealPage} from '#testing/real/launch.mjs';
import {Probe} from '#testing/real/Probe.mjs';
import {attachToPage} from '#testing/realTargets.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {KeyboardShortcut, Modifiers} from '#ui/legacy/dom/KeyboardShortcut.ts';
import {RecordingPlayer, type RecordingPlayerOptions} from './models/RecordingPlayer.ts';
import {RecordingSession} from './models/RecordingSession.ts';
import type {Step, UserFlow} from './models/Schema.ts';

beforeEach(() => {
  setUpPage({'active-keybind-set': 'rorEzuvuDefault', 'user-shortcuts': []});
  registerModels();
  ShortcutRegistry.instance({forceNew: true, actionRegistry: ActionRegistry.instance()});
});

/**
 * What the helpers below need of a page. A Probe that is connected to a popup has it, too, so they
 * work on both.
 */
type Controlled = Pick<RealPage, 'send' | 'evaluate'>;

/** The centre of the element that an expression returns, also in a same-origin frame. */
const placeOf = (page: Controlled, expression: string): Promise<{x: number; y: number}> =>
  page.evaluate(`(() => {
    const element = ${expression};
    const {x, y, width, height} = element.getBoundingClientRect();
    const frame = element.ownerDocument.defaultView.frameElement?.getBoundingClientRect();
    return {x: x + width / 2 + (frame?.x ?? 0), y: y + height / 2 + (frame?.y ?? 0)};
  })()`);

/**
 * The place is looked up right before the click, so the element has to be in its final position by
 * then.
 */
async function click(page: Controlled, expression: string, count = 1): Promise<void> {
  await clickAt(page, await placeOf(page, expression), count);
}

/**
 * Moves the mouse there first, so that the page sees it arrive before the press, as with a real
 * one.
 */
async function clickAt(page: Controlled, {x, y}: {x: number; y: number}, count = 1): Promise<void> {
  const place = {x, y, button: 'left'};
  await page.send('Input.dispatchMouseEvent', {...place, type: 'mouseMoved'});
  // A double click is two full pairs of press and release, the first with clickCount 1 and the
  // second with 2. The browser takes the number from here and fires dblclick for the second pair.
  for (let clickCount = 1; clickCount <= count; clickCount++) {
    await page.send('Input.dispatchMouseEvent', {...place, type: 'mousePressed', clickCount});
    await page.send('Input.dispatchMouseEvent', {...place, type: 'mouseReleased', clickCount});
  }
}

/**
 * Presses and releases one key after the other. The key code is the character code of the capital,
 * so "a" gives KeyA and 65; this holds for letters and digits, but not for punctuation.
 */
async function type(page: Controlled, text: string): Promise<void> {
  for (const key of text) {
    const codes = {key, code: `Key${key.toUpperCase()}`, windowsVirtualKeyCode: key.toUpperCase().charCodeAt(0)};
    await page.send('Input.dispatchKeyEvent', {type: 'keyDown', text: key, ...codes});
    await page.send('Input.dispatchKeyEvent', {type: 'keyUp', ...codes});
  }
}

/**
 * Begins a recording of the page that is attached at the moment. The array keeps filling while the
 * session runs, so callers read its last entry after they have stopped the session.
 */
async function startRecording(): Promise<{session: RecordingSession; flows: UserFlow[]}> {
  const target = TargetManager.instance().primaryPageTarget()!;
  const session = new RecordingSession(target, {
    title: 'Order tea',
    selectorTypesToRecord: ['aria', 'css', 'text', 'xpath', 'pierce'],
  });
  const flows: UserFlow[] = [];
  // Subscribed before the start, so that updates during the start are collected as well.
  session.addEventListener('recordingupdated', ({data}) => void flows.push(data));
  await session.start();
  return {session, flows};
}

/**
 * Waits for the window that this page has opened. The address of a page ends with its target id,
 * which is compared with the opener. The "-" covers targets without an opener: each address would
 * end with an empty string.
 */
function popupOf(page: RealPage, file: string): Promise<Protocol.Target.TargetInfo> {
  return vi.waitUntil(async () => {
    const {targetInfos}: Protocol.Target.GetTargetsResponse = await page.send('Target.getTargets');
    return targetInfos.find(({openerId, url}) => page.address.endsWith(openerId ?? '-') && url.endsWith(file));
  });
}

/**
 * Goes once through the whole order form with many kinds of input: keys, inserted text, a select,
 * a double click, a shadow root, two frames and a popup. Later steps rely on the focus that the
 * clicks before them have set.
 */
async function orderTea(page: RealPage): Promise<void> {
  await click(page, 'document.querySelector("[name=name]")');
  await type(page, 'ada');
  await click(page, 'document.querySelector("textarea")');
  // Arrives as text without key events, as from an input method.
  await page.send('Input.insertText', {text: '请不要加糖'});
  // Focused by script, since a click would open the list of the select. The letter typed next then
  // chooses an option that begins with it.
  await page.evaluate('document.querySelector("select").focus()');
  await type(page, 'g');
  await click(page, 'document.querySelector("[name=gift]").parentElement');
  // An element with an id is a global variable of its page, which is why the bare name works here
  // and for help below.
  await click(page, 'size', 2);
  await click(page, 'document.querySelector("tea-cups").shadowRoot.querySelector("button:last-child")');
  // Works for a frame of the same origin, whose document the page may reach into.
  await click(page, 'frames[0].document.querySelector("input")');
  await type(page, 'x');
  // The button lies in the corner of its frame.
  const {x, y} = await page.evaluate('document.querySelector("iframe:last-of-type").getBoundingClientRect().toJSON()');
  // Counted from the corner of the frame on the outer page, without a look into the document of
  // the frame.
  await clickAt(page, {x: x + 20, y: y + 20});
  // Has to listen before the click that opens the popup, or the event could pass before anyone
  // waits for it.
  const isRecorded = new Promise(resolve => addEventListener('recorderAttachedToTarget', resolve, {once: true}));
  await click(page, 'help');
  const popup = await popupOf(page, 'help.html');
  // The popup has a socket of its own. Its address differs from that of the page in the last part,
  // the target id.
  const help = new Probe(new WebSocket(page.address.replace(/[^/]+$/, popup.targetId)));
  // The document may be loaded already, in which case no load event would come any more.
  await help.evaluate('new Promise(resolve => document.readyState === "complete" ? resolve() : onload = resolve)');
  // Before the recorder is attached to the popup, a click there could go unrecorded.
  await isRecorded;
  await click(help, 'document.querySelector("button")');
  await type(help, 'y');
  help.close();
  await click(page, 'document.querySelector("form > button:last-child")');
}

/** A page in a new profile, without any data of the site. */
async function attachToFreshPage(): Promise<RealPage> {
  // The old root target is disconnected and disposed of first, so that the page attached
  // afterwards takes its place.
  const root = TargetManager.instance().rootTarget();
  await root?.router()?.connection().disconnect();
  root?.dispose('');
  return (await attachToPage({'index.html': '<title>Fresh</title>'})).page;
}

/**
 * A running replay. A failure is a value of ended and not a rejection, so a comparison with the
 * outcome Done prints the message of the error.
 */
interface Replay {
  player: RecordingPlayer;
  steps: Step[];
  ended: Promise<{outcome: 'Done' | 'Abort' | 'Error'; message?: string}>;
}

function play(flow: UserFlow, options: Partial<RecordingPlayerOptions> = {}): Replay {
  const player = new RecordingPlayer(flow, {speed: 'normal', ...options});
  const steps: Step[] = [];
  // Answers each step at once, so that the replay goes on without a stop.
  player.addEventListener('Step', ({data: {step, resolve}}) => {
    steps.push(step);
    resolve();
  });
  const ended = Promise.race([
    player.once('Done').then(() => ({outcome: 'Done' as const})),
    player.once('Abort').then(() => ({outcome: 'Abort' as const})),
    player.once('Error').then(({message}) => ({outcome: 'Error' as const, message})),
  ]);
  // Started after the listeners are in place, so that even an early end is noticed. The promise is
  // not awaited because the outcome comes through the events.
  void player.play();
  return {player, steps, ended};
}

/**
 * Evaluated in the page that the order ends on. The query is decoded so that a difference in the
 * Chinese text is readable.
 */
const state = 'document.title + decodeURIComponent(location.search)';

test('what a user does is recorded, and replayed with the same result, also when the site is slow', {
  timeout: 120_000,
}, async () => {
  const {page} = await attachToPage('order');
  const {session, flows} = await startRecording();
  await orderTea(page);
  // The title of the last page sits deep inside an asserted event, so the whole flow is searched
  // as text. Clicking earlier could hit the page before it.
  await vi.waitUntil(() => JSON.stringify(session.cloneUserFlow()).includes('"Thanks"'));
  await click(page, 'document.querySelector("button")');
  // The count shows that the click just made has arrived in the flow.
  await vi.waitUntil(() => session.cloneUserFlow().steps.length === 19);
  await session.stop();
  const flow = flows.at(-1)!;
  // The last event and a direct question to the session must give the same flow.
  expect(flow).toEqual(session.cloneUserFlow());
  // Read before the first fresh page takes the place of this one.
  const expected = await page.evaluate(state);

  // Each round begins without data of the site, so nothing that the recording or the other round
  // has stored can help. The cookie is set before the replay, so that its requests already carry
  // it.
  for (const slow of [false, true]) {
    const fresh = await attachToFreshPage();
    await fresh.evaluate(`void (document.cookie = '${slow ? 'slow' : 'fast'}=1')`);
    const {ended} = play(flow);
    expect(await ended).toEqual({outcome: 'Done'});
    expect(await fresh.evaluate(state)).toBe(expected);
  }
});

test.each(['click', 'pointerup', 'mouseup'])(
  'a menu that opens as soon as its button is pressed, and takes the item at its %s, is replayed, also below a banner',
  async type => {
    // The veil covers the page while the button is still held, so the mouse is released on the
    // veil and the button gets no click. The item then reacts to just one of the three event
    // types. The banner has no height until there is a cookie.
    const menu = `
    <div id="banner"></div><p>Shop</p><button>Sort</button>
    <script>
      const open = () => {
        const veil = document.body.appendChild(document.createElement('div'));
        veil.style.cssText = 'position: fixed; inset: 0';
        veil.innerHTML = '<ul role="menu" style="margin: 300px"><li role="menuitem">Price</li></ul>';
        veil.querySelector('li').on${type} = () => {
          document.title = 'By price';
          veil.remove();
        };
      };
      document.querySelector('button').onpointerdown = open;
      banner.style.height = document.cookie ? '200px' : '0';
    </script>`;
    const {page} = await attachToPage({'index.html': menu});
    const {session, flows} = await startRecording();
    await click(page, 'document.querySelector("button")');
    await click(page, 'document.querySelector("li")');
    // The viewport, the navigation and one step for each of the two clicks.
    await vi.waitUntil(() => session.cloneUserFlow().steps.length === 4);
    await session.stop();
    // The old title is cleared, and the cookie makes the banner 200 pixels high at the next load,
    // so both places have moved when the replay needs them.
    await page.evaluate('document.title = ""; document.cookie = "banner=1"');
    expect(await play(flows.at(-1)!).ended).toEqual({outcome: 'Done'});
    expect(await page.evaluate('document.title')).toBe('By price');
  },
);

test('a press that the user takes back by leaving the button is not replayed as a click on it', async () => {
  const {page} = await attachToPage({
    'index.html': `<button onclick="document.title += 'deleted'">Delete</button><p style="height: 300px">Files</p>`,
  });
  const {session, flows} = await startRecording();
  const from = await placeOf(page, 'document.querySelector("button")');
  // Left of the viewport, at the height of the button.
  const outsideOfView = {x: -20, y: from.y};
  const mouse = {button: 'left', clickCount: 1};
  // Presses the button twice and releases the mouse elsewhere: first on the text below, then
  // outside of the view.
  for (const to of [await placeOf(page, 'document.querySelector("p")'), outsideOfView]) {
    await page.send('Input.dispatchMouseEvent', {...mouse, ...from, type: 'mousePressed'});
    await page.send('Input.dispatchMouseEvent', {...mouse, ...to, type: 'mouseMoved'});
    await page.send('Input.dispatchMouseEvent', {...mouse, ...to, type: 'mouseReleased'});
  }
  // Besides the viewport and the navigation, the two presses leave one step.
  await vi.waitUntil(() => session.cloneUserFlow().steps.length === 3);
  await session.stop();
  expect(await play(flows.at(-1)!).ended).toEqual({outcome: 'Done'});
  // The title would read "deleted" if any step had clicked the button.
  expect(await page.evaluate('document.title')).toBe('');
});

test('of a double click on a list that a timer draws anew under the mouse, only the click that the page got is replayed', async () => {
  const {page} = await attachToPage({
    'index.html': `
    <button onclick="document.title += 'sorted'">Sort</button><ul></ul>
    <script>
      const draw = () => {
        document.querySelector('ul').innerHTML = '<li onclick="document.title += \\'added\\'">Add tea</li>';
      };
      draw();
    </script>`,
  });
  const {session, flows} = await startRecording();
  await click(page, 'document.querySelector("button")');
  // Looked up once, since the new item appears in exactly the same place as the old one.
  const place = {...(await placeOf(page, 'document.querySelector("li")')), button: 'left'};
  await page.send('Input.dispatchMouseEvent', {...place, type: 'mousePressed', clickCount: 1});
  // The item that was pressed is gone before the release, so the first pair makes no click on an
  // item. The second pair falls on the new item as a whole and adds once.
  await page.evaluate('new Promise(resolve => setTimeout(() => resolve(draw()), 50))');
  await page.send('Input.dispatchMouseEvent', {...place, type: 'mouseReleased', clickCount: 1});
  await page.send('Input.dispatchMouseEvent', {...place, type: 'mousePressed', clickCount: 2});
  await page.send('Input.dispatchMouseEvent', {...place, type: 'mouseReleased', clickCount: 2});
  await session.stop();
  // One "added" for two pairs of press and release is what the page got, and the replay has to
  // give the same rather than two.
  expect(await page.evaluate('document.title')).toBe('sortedadded');
  expect(await play(flows.at(-1)!).ended).toEqual({outcome: 'Done'});
  expect(await page.evaluate('document.title')).toBe('sortedadded');
});

// The second column is code that the page runs after the press, the third its delay in
// milliseconds.
test.each([
  ['closes', 'list.remove()', 30],
  ['is drawn anew with the item selected', 'draw("selected")', 30],
  ['is drawn as it was', 'draw("")', 0],
])(
  'an item that takes effect at the press is replayed, even if its list %s before the release',
  async (_, react, delay) => {
    const {page} = await attachToPage({
      'index.html': `
    <ul id="list"></ul>
    <script>
      const draw = name => {
        list.innerHTML = '<li class="' + name + '"><b>Tea</b></li>';
      };
      draw('');
      list.onmousedown = () => {
        document.title += 'chosen';
        setTimeout(() => ${react}, ${delay});
      };
    </script>`,
    });
    const {session, flows} = await startRecording();
    const place = {...(await placeOf(page, 'document.querySelector("b")')), button: 'left', clickCount: 1};
    await page.send('Input.dispatchMouseEvent', {...place, type: 'mousePressed'});
    // Holds the button for 50 milliseconds, longer than the delays of 30 and 0, so that the list
    // has reacted before the release.
    await page.evaluate('new Promise(resolve => setTimeout(resolve, 50))');
    await page.send('Input.dispatchMouseEvent', {...place, type: 'mouseReleased'});
    await session.stop();
    expect(await play(flows.at(-1)!).ended).toEqual({outcome: 'Done'});
    // The word stands there once, so the replay may neither miss the press nor repeat it.
    expect(await page.evaluate('document.title')).toBe('chosen');
  },
);

test('a number that is typed and taken back, and clicks on the arrows of its field, reach the page as often as the user made them', async () => {
  const {page} = await attachToPage({
    'index.html': `
    <p onclick="document.title += ',clicked'">
      <input type="number" value="2" min="1" style="width: 100px" onchange="document.title += ',' + value"
        onkeydown="if (event.key === 'Escape') value = 2">
    </p>`,
  });
  const {session, flows} = await startRecording();
  // Selects the 2, so that the typed 9 replaces it.
  await page.evaluate('document.querySelector("input").select()');
  await type(page, '9');
  // The page itself puts the 2 back on Escape. The field then holds what it held before, and no
  // change event tells of the 9.
  await page.send('Input.dispatchKeyEvent', {type: 'rawKeyDown', key: 'Escape', windowsVirtualKeyCode: 27});
  await page.send('Input.dispatchKeyEvent', {type: 'keyUp', key: 'Escape', windowsVirtualKeyCode: 27});
  // The arrows lie at the right end of the field, 43 pixels from its centre: the upper one above
  // the middle, the lower one below it.
  const {x, y} = await placeOf(page, 'document.querySelector("input")');
  // The second click of the two changes nothing any more.
  await clickAt(page, {x: x + 43, y: y + 4}, 2);
  await clickAt(page, {x: x + 43, y: y - 4});
  // The lower arrow takes 2 to 1, and its second click stops at the minimum, so it adds "clicked"
  // without a number. The upper arrow leads back to 2.
  expect(await page.evaluate('document.title')).toBe(',1,clicked,clicked,2,clicked');
  const arrow = {x: x + 43, y: y - 4, button: 'left', clickCount: 1};
  await page.send('Input.dispatchMouseEvent', {...arrow, type: 'mousePressed'});
  // An arrow that is held goes on counting, here from 2 to at least 5.
  await vi.waitUntil(() => page.evaluate('document.querySelector("input").value >= 5'));
  await page.send('Input.dispatchMouseEvent', {...arrow, type: 'mouseReleased'});
  await session.stop();
  // How far the number got depends on the time, so the title is read instead of written out.
  const held = await page.evaluate('document.title');
  expect(await play(flows.at(-1)!).ended).toEqual({outcome: 'Done'});
  expect(await page.evaluate('document.title')).toBe(held);
});

test('what the user writes and formats in a rich text is replayed, also where it was saved, and all else keeps its format', async () => {
  const {page} = await attachToPage({
    'index.html': `
    <div id="editor" contenteditable="false">
      <h2>Teas</h2><p><b>Green</b> or <a href="#black">black</a></p><ul><li>one</li><li>two</li></ul><p><i>Last</i></p>
    </div>
    <script>
      editor.innerHTML = localStorage.text ?? editor.innerHTML;
      editor.oninput = () => { localStorage.text = editor.innerHTML; };
      setTimeout(() => { editor.contentEditable = true; }, 1000);
    </script>`,
  });
  // The text can be edited one second after each load. The replay meets the same delay after its
  // navigation and has to wait as well.
  await vi.waitUntil(() => page.evaluate('editor.isContentEditable'));
  const {session, flows} = await startRecording();
  // The centre of the paragraph lies to the right of its short text, so the caret goes to the end
  // and the x follows "Last".
  await click(page, 'document.querySelector("p:last-child")');
  await type(page, 'x');
  await click(page, 'document.querySelector("li")');
  const enter = {key: 'Enter', windowsVirtualKeyCode: 13};
  // Enter at the end of the first item opens a new one, which takes the next word.
  await page.send('Input.dispatchKeyEvent', {type: 'keyDown', text: '\r', ...enter});
  await page.send('Input.dispatchKeyEvent', {type: 'keyUp', ...enter});
  await type(page, 'new');
  // The double click selects the word inside the link, and Control with B makes it bold.
  await click(page, 'document.querySelector("a")', 2);
  const control = {key: 'Control', code: 'ControlLeft', windowsVirtualKeyCode: 17};
  // The modifier 2 is the Control key. It has to be given with each event, since the protocol
  // doesn't derive it from the key that is down.
  await page.send('Input.dispatchKeyEvent', {type: 'rawKeyDown', modifiers: 2, ...control});
  await page.send('Input.dispatchKeyEvent', {type: 'rawKeyDown', modifiers: 2, key: 'b', windowsVirtualKeyCode: 66});
  await page.send('Input.dispatchKeyEvent', {type: 'keyUp', modifiers: 2, key: 'b', windowsVirtualKeyCode: 66});
  await page.send('Input.dispatchKeyEvent', {type: 'keyUp', ...control});
  await click(page, 'document.querySelector("h2")');
  await type(page, 'z');
  await session.stop();
  const text = await page.evaluate('editor.innerHTML.trim()');
  // The bold of "Green", the link and the italics were there before and have to survive the edits
  // around them.
  expect(text).toBe(
    '<h2>Teasz</h2><p><b>Green</b> or <a href="#black"><b>black</b></a></p>' +
      '<ul><li>one</li><li>new</li><li>two</li></ul><p><i>Lastx</i></p>',
  );
  // Otherwise the replay would load the text with the edits already in it.
  await page.evaluate('localStorage.clear()');
  expect(await play(flows.at(-1)!).ended).toEqual({outcome: 'Done'});
  expect(await page.evaluate('editor.innerHTML.trim()')).toBe(text);
  // The format is a switch.
  const {steps, ...rest} = flows.at(-1)!;
  // The first replay has saved the finished text again, and this time it is not cleared. The steps
  // without the keys therefore start from their own result and must leave it as it is, with the
  // bold still on.
  const edits = steps.filter(({type}) => !type.startsWith('key'));
  expect(await play({...rest, steps: edits}).ended).toEqual({outcome: 'Done'});
  expect(await page.evaluate('editor.innerHTML.trim()')).toBe(text);
});

test('a rich text that has changed in many places since the recording gets the recorded text in time', async () => {
  const {page} = await attachToPage({
    'index.html': `
    <p id="editor" contenteditable style="height: 100px; overflow: auto"></p>
    <script>
      const name = localStorage.name ?? 'Sencha';
      localStorage.name = 'Assam';
      editor.textContent = Array.from({length: 800}, (_, i) => 'Number ' + i + ' on the list is ' + name).join(', ');
    </script>`,
  });
  // The first load writes Sencha and each later one Assam, so at the replay all 800 entries differ
  // from the recorded text.
  const {session, flows} = await startRecording();
  await click(page, 'editor');
  await type(page, 'x');
  await session.stop();
  const text = await page.evaluate('editor.textContent');
  expect(await play(flows.at(-1)!).ended).toEqual({outcome: 'Done'});
  // Editing can turn plain spaces into non-breaking ones, which doesn't count as a difference
  // here.
  expect(String(await page.evaluate('editor.textContent')).replaceAll('\u00a0', ' ')).toBe(text);
});

test('a click on what is drawn outside the box of its element is replayed: the line of an icon, a checkbox beside its label', async () => {
  const {page} = await attachToPage({
    'index.html': `
    <style>
      label { position: relative; margin: 40px; }
      label::before { content: ''; position: absolute; left: -20px; width: 16px; height: 16px; background: teal; }
    </style>
    <button onclick="document.title += 'bold'">
      <svg width="24" height="24" fill="none" stroke="black" stroke-width="4"><path d="M6 6h12v12"></path></svg>
    </button>
    <p><label onclick="document.title += 'agreed'">Agree</label></p>`,
  });
  const {session, flows} = await startRecording();
  // A plain object can be sent back from the page, which toJSON makes of the rectangle.
  const icon = await page.evaluate('document.querySelector("svg").getBoundingClientRect().toJSON()');
  // The line is 4 wide around a path from 6,6 over 18,6 to 18,18. At 12,5 the mouse is on the
  // line, but above the path, whose own box begins at 6.
  await clickAt(page, {x: icon.x + 12, y: icon.y + 5});
  // Also on the line near the corner, this time within the box of the path.
  await clickAt(page, {x: icon.x + 17, y: icon.y + 7});
  const label = await page.evaluate('document.querySelector("label").getBoundingClientRect().toJSON()');
  // The drawn checkbox reaches from 20 to 4 pixels left of the label, so 10 to the left hits it
  // and misses the box of the label.
  await clickAt(page, {x: label.x - 10, y: label.y + 8});
  await session.stop();
  expect(await page.evaluate('document.title')).toBe('boldboldagreed');
  expect(await play(flows.at(-1)!).ended).toEqual({outcome: 'Done'});
  expect(await page.evaluate('document.title')).toBe('boldboldagreed');
});

/** Each key goes down before the last one is up, as people type. A line feed is the Enter key. */
async function typeFast(page: Controlled, text: string): Promise<void> {
  let last: object | undefined;
  for (const sign of text) {
    const isEnter = sign === '\n';
    const key = isEnter ? 'Enter' : sign;
    const codes = {key, code: `Key${key}`, windowsVirtualKeyCode: isEnter ? 13 : sign.toUpperCase().charCodeAt(0)};
    await page.send('Input.dispatchKeyEvent', {type: 'keyDown', text: isEnter ? '\r' : sign, ...codes});
    // For "ab" the order is a down, b down, a up, b up. The first sign has no key before it to
    // release.
    await (last && page.send('Input.dispatchKeyEvent', {type: 'keyUp', ...last}));
    last = codes;
  }
  // The loop leaves the last key down.
  await page.send('Input.dispatchKeyEvent', {type: 'keyUp', ...last});
}

/**
 * For the places where there is no event or state to wait for.
 */
const pause = (milliseconds: number) => new Promise(resolve => setTimeout(resolve, milliseconds));
/**
 * Begins each page with the title "-" and gives it a function that appends to it. The title thus
 * lists what has happened since the last load, in order.
 */
const note = '<title>-</title><script>const note = text => { document.title += text; };</script>';
/**
 * An expression for the page, not an element: it is evaluated anew at each use and then finds the
 * first button of the moment.
 */
const button = 'document.querySelector("button")';

// Each case has a site, what the user does there and the title that this leads to. Many sites
// react differently to a step that is replayed too early, too late, twice or on a neighbour, so
// the wrong title shows what went wrong.
test.each<[string, {site: Record<string, string>; act(page: Controlled): Promise<unknown>; result: string}]>([
  [
    'a click in a view that comes late, while the last one has a button in the same place',
    {
      site: {
        'index.html': `${note}<ul><li><button onclick="note('added')">Add</button></ul><a href="#">Next</a>
        <script>document.querySelector('a').onclick = () => setTimeout(() => {
          document.querySelector('ul').innerHTML = '<li><button onclick="note(\\'bought\\')">Buy</button>';
        }, 600)</script>`,
      },
      async act(page) {
        await click(page, 'document.querySelector("a")');
        // The new button takes 600 milliseconds to come, and until then the old one is in its
        // place. A replay that doesn't wait gets "added" instead.
        await vi.waitUntil(() => page.evaluate(`${button}.textContent === "Buy"`));
        await click(page, button);
      },
      result: '-bought',
    },
  ],
  [
    'a click on an item that looks different under the mouse',
    {
      site: {
        'index.html': `${note}<ul><li class="active">Small</li><li>Large</li></ul><p>Large or small?</p>
        <script>for (const item of document.querySelectorAll('li')) {
          item.onclick = () => note(item.textContent);
          item.onmousemove = () => {
            document.querySelector('.active').className = '';
            item.className = 'active';
          };
        }</script>`,
      },
      // The movement before the press already passes the class from "Small" to "Large", so the
      // item looks different by the time it is clicked. The paragraph below contains its word as
      // well.
      act: page => click(page, 'document.querySelector("li:last-child")'),
      result: '-Large',
    },
  ],
  [
    'the text after an Enter key that is still held',
    {
      site: {
        'index.html': `${note}<input><script>document.querySelector('input').onkeydown = ({key, target}) => {
        if (key === 'Enter') {
          note(target.value + '.');
          target.value = '';
        }
      }</script>`,
      },
      async act(page) {
        await click(page, 'document.querySelector("input")');
        // The "e" goes down before Enter comes up. The field was emptied at the press of Enter, so
        // "eggs" must go in after that and not replace "milk" too early.
        await typeFast(page, 'milk\neggs\n');
      },
      result: '-milk.eggs.',
    },
  ],
  [
    'the key that opens the cell of a table, and the text in it',
    {
      site: {
        'index.html': `${note}<div tabindex="0" style="height: 30px"></div><script>
        const cell = document.querySelector('div');
        cell.onkeydown = ({key}) => {
          const field = cell.querySelector('input');
          if (!field) {
            cell.appendChild(document.createElement('input')).focus();
          } else if (key === 'Enter') {
            note(field.value);
          }
        };</script>`,
      },
      async act(page) {
        await click(page, 'document.querySelector("div")');
        // The "t" finds no field. Its press creates and focuses one, and the letter then lands
        // there, so the same key opens the cell and begins the text.
        await typeFast(page, 'tea\n');
      },
      result: '-tea',
    },
  ],
  [
    'clicks on an element that has got other content in between',
    {
      site: {
        'index.html': `${note}<button>Tea</button><button>Milk</button><script>
        const buttons = document.querySelectorAll('button');
        onclick = ({target}) => {
          note(target.textContent);
          [buttons[0].textContent, buttons[1].textContent] = [buttons[1].textContent, buttons[0].textContent];
        };</script>`,
      },
      // The texts change places after each click. Both clicks hit the first button, which reads
      // "Tea" and then "Milk"; following the text would be right for the first click and also has
      // to be for the second.
      async act(page) {
        await click(page, button);
        await click(page, button);
      },
      result: '-TeaMilk',
    },
  ],
  [
    'a text that filters a list when a key is released',
    {
      site: {
        'index.html': `${note}<input><p></p><script>
        const filter = () => {
          const names = ['Tea', 'Milk'].filter(name => name.includes(document.querySelector('input').value));
          document.querySelector('p').innerHTML = names.map(name => '<a onclick="note(\\'' + name + '\\')">Add</a> ').join('');
        };
        filter();
        onkeyup = filter;</script>`,
      },
      async act(page) {
        await click(page, 'document.querySelector("input")');
        // The list is filtered when a key comes up, not when the text changes. If the text were
        // set without a release, the first link would still be the one for "Tea".
        await typeFast(page, 'Mi');
        await click(page, 'document.querySelector("a")');
      },
      result: '-Milk',
    },
  ],
  [
    'a click on the text of a web component',
    {
      site: {
        'index.html': `${note}<my-button onclick="note('next')">Next</my-button><script>
        document.querySelector('my-button').attachShadow({mode: 'open'}).innerHTML = '<button><slot></slot></button>';
        </script>`,
      },
      // The text belongs to the outer element, while the button around it is in the shadow root.
      // The handler sits on the outer one.
      act: page => click(page, 'document.querySelector("my-button")'),
      result: '-next',
    },
  ],
  [
    'a download and a link within the page',
    {
      site: {
        'index.html': `${note}<a href="tea.bin">Download</a><a href="#part" onclick="note('part')">Part</a>`,
        'tea.bin': 'tea',
      },
      // Neither link leaves the page: one downloads a file, the other jumps to a part. A replay
      // must not wait for a new page after them.
      async act(page) {
        await click(page, 'document.querySelector("a")');
        // The browser doesn't say when it has begun the download.
        await pause(300);
        await click(page, 'document.querySelector("a:last-child")');
        await pause(300);
      },
      result: '-part',
    },
  ],
  [
    'a link in a frame that leads the whole page on',
    {
      site: {
        'index.html': `${note}<iframe src="pay.html"></iframe>`,
        'pay.html': '<a target="_top" href="thanks.html">Pay</a>',
        'thanks.html': `${note}<button onclick="note('thanks')">Go on</button>`,
      },
      async act(page) {
        // The link is inside the frame, but its target is the top, so the click replaces the page
        // around it.
        await click(page, 'frames[0].document.querySelector("a")');
        // The first page is complete, too, but has no button, so both conditions together tell
        // that the next one is there.
        await vi.waitUntil(() => page.evaluate(`document.readyState === 'complete' && ${button} !== null`));
        await click(page, button);
      },
      result: '-thanks',
    },
  ],
  [
    'two quick clicks of which each counts, in a page that is busy for a moment after the first',
    {
      site: {
        'index.html': `${note}<button>Next</button><script>
        let isBusy = false;
        document.querySelector('button').onclick = () => {
          if (!isBusy) {
            isBusy = true;
            note('next');
            setTimeout(() => { isBusy = false; }, 100);
          }
        };</script>`,
      },
      async act(page) {
        const place = {...(await placeOf(page, button)), button: 'left'};
        // The second press comes at least 150 milliseconds after the first release, when the 100
        // milliseconds of being busy are over. Replayed as a quick double click, it would be
        // ignored and the title would read "-next".
        for (const clickCount of [1, 2]) {
          await page.send('Input.dispatchMouseEvent', {...place, type: 'mousePressed', clickCount});
          await page.send('Input.dispatchMouseEvent', {...place, type: 'mouseReleased', clickCount});
          await pause(150);
        }
      },
      result: '-nextnext',
    },
  ],
  [
    'a double click on what a timer tells from a single one',
    {
      site: {
        'index.html': `${note}<button>Open</button><script>
        let timer;
        document.querySelector('button').onclick = () => {
          clearTimeout(timer);
          timer = setTimeout(() => note('selected'), 200);
        };
        document.querySelector('button').ondblclick = () => {
          clearTimeout(timer);
          note('opened');
        };</script>`,
      },
      // Each click starts a timer of 200 milliseconds that the double click stops. If the two
      // clicks were replayed too far apart, "selected" would appear as well.
      act: page => click(page, button, 2),
      result: '-opened',
    },
  ],
  [
    // The second list is for screen readers only.
    'clicks on items of a list that has got new ones, also among similar texts',
    {
      site: {
        'index.html': `${note}<h1></h1><ul id="list"></ul><ul style="width: 0; height: 0; overflow: hidden"></ul>
        <input><input><script>
        const isLater = 'visited' in localStorage;
        localStorage.visited = 1;
        const items = isLater ? ['Oat milk', 'Coffee', 'Tea', 'milk'] : ['Tea', 'milk'];
        for (const list of document.querySelectorAll('ul')) {
          list.innerHTML = items.map(item => '<li>' + item + '</li>').join('');
        }
        document.querySelector('h1').textContent = isLater ? 'More than milk' : 'Shop';
        document.querySelector('input').value = isLater ? 'Cup' : 'Coffee';
        onclick = ({target}) => note(target.value || target.textContent);</script>`,
      },
      async act(page) {
        // At the replay two new items stand before "Tea", and the heading contains the word
        // "milk". The item and the field are each clicked twice.
        for (const element of ['li:last-child', 'li:last-child', 'input', 'input']) {
          await click(page, `document.querySelector("${element}")`);
        }
        // The field says "Coffee" at the recording and "Cup" at the replay, where "Coffee" is an
        // item of the list. One result serves both, so the title of the first visit is adapted.
        await page.evaluate('document.title = document.title.replaceAll("Coffee", "Cup")');
      },
      result: '-milkmilkCupCup',
    },
  ],
  [
    // The old name still appears in other texts, and in a closed menu.
    'clicks on the only item of a list that has got more, and on an item with a new name',
    {
      site: {
        'index.html': `${note}<p></p><ul></ul><div><span>Shop</span><span></span><span style="visibility: hidden"></span></div><script>
        const isLater = 'visited' in localStorage;
        localStorage.visited = 1;
        const items = isLater ? ['Tea', 'Milk'] : ['Milk'];
        document.querySelector('ul').innerHTML = items.map(item => '<li>' + item + '</li>').join('');
        document.querySelector('p').textContent = isLater ? 'Home delivery' : 'Free delivery';
        const [, home, hidden] = document.querySelectorAll('span');
        home.textContent = isLater ? 'Start' : 'Home';
        hidden.textContent = isLater ? 'Home' : '';
        onclick = ({target}) => note(target === home ? 'home' : target.textContent);</script>`,
      },
      async act(page) {
        // The only item is the first one now, but the second of two at the replay.
        await click(page, 'document.querySelector("li")');
        // Reads "Home" now and "Start" at the replay. The page notes "home" for this element
        // whatever its text is, so a click on another text with the old name shows in the title.
        await click(page, 'document.querySelectorAll("span")[1]');
      },
      result: '-Milkhome',
    },
  ],
  [
    // One kind of select is a button, the other has an invisible field.
    'clicks on selects while others show the recorded choice, and on an option and a row that have moved',
    {
      site: {
        'index.html': `${note}<script>
        const isLater = 'visited' in localStorage;
        localStorage.visited = 1;
        const choices = isLater
          ? [['From', '9 h', '2 €'], ['To', '10 h', '3 €'], ['Empty', '', '']]
          : [['From', '8 h', '1 €'], ['To', '9 h', '2 €'], ['Empty', '', '3 €']];
        for (const [name, time, item] of choices) {
          document.write('<p data-name="' + name + '"><button role="combobox"><b>' + time + '</b></button>');
          document.write('<span><i class="' + (item ? 'chosen' : 'hint') + '">' + (item || 'Choose') + '</i><i></i>');
          document.write('<input role="combobox" style="opacity: 0"></span></p>');
        }
        const options = (isLater ? ['Can', 'Cup', 'Pot'] : ['Cup', 'Pot']).map(name => '<u role="option" data-name="' + name + '">' + name + '</u>');
        document.write('<div role="listbox" aria-expanded="true">' + options.join('') + '</div>');
        for (const name of isLater ? ['Ann', 'Bob', 'Eve'] : ['Bob', 'Eve']) {
          const emptySelect = '<div><div><div><input role="combobox" style="opacity: 0"></div></div></div>';
          document.write('<li data-name="' + name + '"><s>' + name + '</s>' + emptySelect + '</li>');
        }
        onclick = ({target}) => note(target.closest('[data-name]').dataset.name);</script>`,
      },
      async act(page) {
        // At the replay "9 h" and "2 €" are shown by From instead of To, and Empty has lost its "3
        // €" for a hint. "Cup" has moved behind "Can", and "Bob" behind "Ann". The note takes the
        // name of the row, so it tells which one was hit.
        for (const element of ['[data-name=To] b', '[data-name=To] i', '[data-name=Empty] i', 'u', 's']) {
          await click(page, `document.querySelector("${element}")`);
        }
      },
      result: '-ToToEmptyCupBob',
    },
  ],
  [
    'clicks on selects that a new field has moved down',
    {
      site: {
        'index.html': `${note}<script>
        if ('visited' in localStorage) {
          document.write('<p data-name="Company"><input></p>');
        }
        localStorage.visited = 1;
        for (const [name, choice] of [['Size', 'Medium'], ['City', 'Paris'], ['From', '8 h'], ['To', '9 h']]) {
          document.write('<p data-name="' + name + '"><button role="combobox"><b>' + choice + '</b></button></p>');
        }
        onclick = ({target}) => note(target.closest('[data-name]').dataset.name);</script>`,
      },
      async act(page) {
        // City is the second row now and the third at the replay, after the new field for the
        // company. Size then stands where City was.
        await click(page, 'document.querySelector("[data-name=City] b")');
        await click(page, 'document.querySelector("[data-name=To] b")');
      },
      result: '-CityTo',
    },
  ],
  [
    'several options of one list',
    {
      site: {
        'index.html': `<select multiple><option>Tea<option>Milk<option>Eggs</select><script>
        document.querySelector('select').onchange = ({target}) => {
          document.title = Array.from(target.selectedOptions, ({value}) => value);
        };</script>`,
      },
      async act(page) {
        // A plain click selects this option alone. The one with Control below adds to it, and
        // "Milk" between them stays out.
        await click(page, 'document.querySelector("option")');
        const control = {key: 'Control', code: 'ControlLeft', windowsVirtualKeyCode: 17};
        await page.send('Input.dispatchKeyEvent', {type: 'rawKeyDown', modifiers: 2, ...control});
        // Modifier 2 on the mouse events says that Control is held, as the key event alone doesn't
        // change how the click is taken.
        const place = {
          ...(await placeOf(page, 'document.querySelector("option:last-child")')),
          button: 'left',
          modifiers: 2,
        };
        await page.send('Input.dispatchMouseEvent', {...place, type: 'mousePressed', clickCount: 1});
        await page.send('Input.dispatchMouseEvent', {...place, type: 'mouseReleased', clickCount: 1});
        await page.send('Input.dispatchKeyEvent', {type: 'keyUp', ...control});
      },
      result: 'Tea,Eggs',
    },
  ],
])('a replay does what was recorded: %s', async (_, {site, act, result}) => {
  const {page} = await attachToPage(site);
  const {session, flows} = await startRecording();
  await act(page);
  await session.stop();
  // Shows first that the simulated user got the expected result, so that a failure further down
  // belongs to the replay.
  expect(await page.evaluate('document.title')).toBe(result);
  expect(await play(flows.at(-1)!).ended).toEqual({outcome: 'Done'});
  expect(await page.evaluate('document.title')).toBe(result);
});

test('an input method, addresses typed by the user, forms sent to their own page, and the keys that end a recording', async () => {
  const {page} = await attachToPage({
    'index.html':
      '<title>First</title><ul><li contenteditable></li></ul><a href="next.html" target="_blank">New window</a>',
    'next.html': '<title>Next</title><form method="post"><button>Again</button></form>',
  });
  // Makes Control with E the shortcut of whatever action the recorder asks for.
  vi.spyOn(ShortcutRegistry.instance(), 'shortcutsForAction').mockReturnValue([
    new KeyboardShortcut([{key: KeyboardShortcut.makeKey('e', Modifiers.Ctrl.value), name: ''}], '', 'DefaultShortcut'),
  ]);
  const {session} = await startRecording();
  // Leaves out the viewport and the first navigation.
  const steps = () => session.cloneUserFlow().steps.slice(2);
  await click(page, 'document.querySelector("li")');
  // While an input method handles a key, browsers report it as Process with the key code 229.
  const composing = {key: 'Process', code: 'KeyN', windowsVirtualKeyCode: 229};
  await page.send('Input.dispatchKeyEvent', {type: 'rawKeyDown', ...composing});
  await page.send('Input.imeSetComposition', {text: 'n', selectionStart: 1, selectionEnd: 1});
  // Ends the composition: the final sign takes the place of the "n".
  await page.send('Input.insertText', {text: '你'});
  await page.send('Input.dispatchKeyEvent', {type: 'keyUp', key: 'n', code: 'KeyN', windowsVirtualKeyCode: 78});
  // The click and the changed text. The keys pressed for the input method leave no steps of their
  // own.
  await vi.waitUntil(() => steps().length === 2);
  expect(steps()[1]).toMatchObject({type: 'change', value: '你'});

  // This window has no opener for scripts, but still belongs to the recording.
  await click(page, 'document.querySelector("a")');
  const {targetId} = await popupOf(page, 'next.html');
  // The popup is known to the target manager, with its address, before the first page moves on.
  await vi.waitUntil(() => TargetManager.instance().targetById(targetId)?.inspectedURL());

  // The transition type marks the navigation as one by a typed address, which no step on the page
  // has caused.
  await page.send('Page.navigate', {url: `${page.origin}/next.html`, transitionType: 'typed'});
  await vi.waitUntil(() => steps().at(-1)?.assertedEvents?.[0].title === 'Next');
  expect(steps().slice(2)).toMatchObject([{type: 'click'}, {type: 'navigate', url: `${page.origin}/next.html`}]);
  // The click opened another window, so the later navigation of this one is not put down to it.
  expect(steps()[2]).not.toHaveProperty('assertedEvents');
  // Leads to the same address.
  await click(page, 'document.querySelector("button")');
  const again = {type: 'navigation', url: `${page.origin}/next.html`, title: 'Next'};
  // The navigation before had the same title, so the type is checked, too. The title comes later
  // than the click itself.
  await vi.waitUntil(() => steps().at(-1)?.type === 'click' && steps().at(-1)?.assertedEvents?.[0].title);
  // The form has no action and goes to its own address. Although the address stays the same, the
  // navigation belongs to the click.
  expect(steps().at(-1)).toMatchObject({type: 'click', assertedEvents: [again]});

  // Waits from before the keys, as the recording ends while they are being sent.
  const stopped = session.once('recordingstopped');
  const control = {key: 'Control', code: 'ControlLeft', windowsVirtualKeyCode: 17};
  await page.send('Input.dispatchKeyEvent', {type: 'rawKeyDown', modifiers: 2, ...control});
  await page.send('Input.dispatchKeyEvent', {type: 'rawKeyDown', modifiers: 2, key: 'e', windowsVirtualKeyCode: 69});
  // Neither Control nor E has become a step, so the click on the form is still the last one.
  expect((await stopped).steps.at(-1)?.type).toBe('click');
  // The shortcut has ended the session already; stopping it once more must be possible.
  await session.stop();
  await click(page, 'document.querySelector("button")');
  // The click after the end is not in the flow.
  expect(session.cloneUserFlow()).toEqual(await stopped);
});

test('an action that a busy page has not handled yet when the recording ends is part of it', async () => {
  const {page} = await attachToPage({'index.html': '<button>Buy</button>'});
  const {session, flows} = await startRecording();
  const place = await placeOf(page, 'document.querySelector("button")');
  // The timer lets this call return first. Then the loop keeps the page from handling anything for
  // half a second.
  await page.evaluate('void setTimeout(() => { for (const end = Date.now() + 500; Date.now() < end; ); })');
  // On the same connection, so that the page hears of the click first.
  const input = TargetManager.instance().primaryPageTarget()!.inputAgent();
  for (const type of ['mousePressed', 'mouseReleased'] as const) {
    // Not awaited, because the answer comes when the page has handled the event, and the recording
    // has to be stopped before that.
    void input.invoke_dispatchMouseEvent({...place, type, button: 'left', clickCount: 1});
  }
  // Has to wait for the page, or the click still in its queue would be missing.
  await session.stop();
  expect(flows.at(-1)?.steps.at(-1)?.type).toBe('click');
});

test('an app can neither be recorded nor replay, and the message says so', async () => {
  await attachToPage({'index.html': ''});
  // The same target is used by both attempts below, so one stub is enough.
  const target = TargetManager.instance().primaryPageTarget()!;
  // As an app answers.
  vi.spyOn(target.pageAgent(), 'invoke_getLayoutMetrics').mockResolvedValue({getError: () => 'unknown'} as never);
  const reason = 'Only browser pages can be recorded and replayed';
  await expect(startRecording()).rejects.toThrow(reason);
  // A flow without steps suffices, since the check comes before any step.
  await expect(new RecordingPlayer({title: '', steps: []}, {speed: 'normal'}).play()).rejects.toThrow(reason);
});

test('while the page shows a dialog, a recording ends with the click that led to it, and none can begin', async () => {
  const {page} = await attachToPage({'index.html': `<button onclick="alert('Bought')">Buy</button>`});
  const {session} = await startRecording();
  // Not awaited: the alert holds up the answer to the mouse event until it is closed.
  void click(page, 'document.querySelector("button")');
  const target = TargetManager.instance().primaryPageTarget()!;
  // The tools have to know of the dialog before the session is stopped, as the page can no longer
  // answer.
  await vi.waitUntil(() => target.model(ResourceTreeModel)!.openDialog);
  await session.stop();
  expect(session.cloneUserFlow().steps.at(-1)?.type).toBe('click');
  await expect(startRecording()).rejects.toThrow('The page shows a dialog, which has to be closed first: Bought');
  // Closes the dialog, after which a new recording can begin in the same page.
  await target.pageAgent().invoke_handleJavaScriptDialog({accept: true});
  const next = await startRecording();
  await next.session.stop();
});

test('a chosen file is no step, since a replay could not fill in its name', async () => {
  const {page} = await attachToPage({'index.html': '<input type="file"><input name="text">'});
  const {session} = await startRecording();
  // The document has to be requested first, since node ids are handed out relative to it.
  const {root} = await page.send('DOM.getDocument');
  const {nodeId} = await page.send('DOM.querySelector', {nodeId: root.nodeId, selector: 'input'});
  await page.send('DOM.setFileInputFiles', {nodeId, files: ['/tea.txt']});
  // Browsers show a made-up folder in place of the real path. The file has thus been set, and the
  // page knows of it.
  expect(await page.evaluate('document.querySelector("input").value')).toBe('C:\\fakepath\\tea.txt');
  await click(page, 'document.querySelector("[name=text]")');
  // The click comes after the file. Once it is in the flow, a step for the file would have to be
  // there, too.
  await vi.waitUntil(() => session.cloneUserFlow().steps.at(-1)?.type === 'click');
  expect(session.cloneUserFlow().steps.map(({type}) => type)).toEqual(['setViewport', 'navigate', 'click']);
  await session.stop();
});
