/*
 * The tests drive an inspector app in a browser and check, from within the inspected page, that
 * what is emulated there really reaches it: screens, devices, places, sensors, media features and
 * network limits. One workbench is created up front; a test opens a site and an inspector on it,
 * acts through the inspector's own controls, and reads the outcome by evaluating expressions in
 * the site. Because a setting takes effect some time after the click, such readings are mostly
 * polled until they match. The values a page had before emulation are taken first wherever a test
 * later has to prove that an override is gone. Most tests end by expecting the list of problems to
 * be empty.
 */
import {readFile} from 'node:fs/promises';
import type {Page} from 'playwright';
import {expect, test} from 'vitest';
import {started} from './helpers/workbench.mjs';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

/**
 * Awaited at the top level, so the workbench exists before the tests below are registered, and
 * they share this one instance.
 */
const workbench = await workbenchForTests();

/**
 * The numbers here return in the expectations. The 2000 pixels of #tall become the height of a
 * full-height screenshot, and the three media queries become the bars for up to 300, 340 to 500,
 * and from 600 pixels. The frame posts its time zone to its parent, which lets a test look into a
 * frame of another origin.
 */
const SITE = {
  'index.html': `<!doctype html><meta name="viewport" content="width=device-width">
    <style>body { margin: 0 } #tall { height: 2000px }
      @media (max-width: 300px) { p { color: red } }
      @media (min-width: 340px) and (max-width: 500px) { p { color: blue } }
      @media (min-width: 600px) { p { color: green } }</style><div id="tall"></div>`,
  'data.json': '{}',
  'frame.html': '<script>parent.postMessage(Intl.DateTimeFormat().resolvedOptions().timeZone, "*")</script>',
};

/**
 * Besides what the workbench returns, callers get the site and a polling reader. What reported
 * gives back is an expect.poll assertion: it needs a matcher and an await, and it evaluates the
 * expression again until the matcher holds or time runs out.
 */
async function open(settings: Record<string, unknown> = {}, query: Record<string, string> = {}) {
  const site = await workbench.openSite(SITE);
  const opened = await workbench.open('rorezuvu_app', site, {
    panel: 'console',
    settings,
    query,
    context: {viewport: {width: 1400, height: 900}},
  });
  return {...opened, site, reported: (expression: string) => expect.poll(() => site.evaluate(expression))};
}

/**
 * The caller's settings are spread last and so win over the one given here. The can_dock query is
 * what the other device mode tests pass too when they open the inspector themselves.
 */
const openDeviceMode = (settings = {}) => open({'emulation.show-device-mode': true, ...settings}, {can_dock: 'true'});

/**
 * Picks an entry of a toolbar menu by its exact text. On the way it checks that the menu opened at
 * its button, with left edges less than 50 pixels apart, so a misplaced menu fails any test that
 * uses this helper. The first match is taken, as a pattern may fit several buttons.
 */
async function choose(page: Page, button: string | RegExp, item: string): Promise<void> {
  const opener = page.locator('.device-mode-toolbar').getByRole('button', {name: button}).first();
  await opener.click();
  const menu = page.locator('.soft-context-menu');
  const [from, to] = await Promise.all([opener.boundingBox(), menu.boundingBox()]);
  expect(Math.abs(to!.x - from!.x)).toBeLessThan(50);
  await menu.getByText(item, {exact: true}).click();
}

/**
 * Runs an action that ends in a download and reports the picture's file name and size in real
 * pixels. The wait for the download is set up before the action starts, or a quick download could
 * be missed.
 */
async function screenshot(page: Page, start: () => Promise<unknown>) {
  const [download] = await Promise.all([page.waitForEvent('download'), start()]);
  const png = await readFile(await download.path());
  // A PNG begins with an 8-byte signature, then the length and type of its header chunk at 4 bytes
  // each. Width and height therefore sit at offsets 16 and 20, as big-endian 32-bit numbers.
  return {name: download.suggestedFilename(), size: [png.readUInt32BE(16), png.readUInt32BE(20)]};
}

/**
 * Source text to be evaluated in the inspected page, not here. The order matters for the
 * expectations: [360, 780, 3, 1] is width, height, pixel ratio and touch points.
 */
const SCREEN = '[innerWidth, innerHeight, devicePixelRatio, navigator.maxTouchPoints]';
const MODEL = 'navigator.userAgentData.getHighEntropyValues(["model"]).then(hints => hints.model)';

test('a page believes in the chosen device, also beside an emulated location, until device mode is off', async () => {
  const {page, site, problems, reported, runAction, showView} = await open({}, {can_dock: 'true'});
  // Taken before device mode is switched on, as the comparison near the end needs it. The result
  // is nested: the four screen values come first as an array of their own, the user agent last.
  const own = await site.evaluate(`[${SCREEN}, navigator.userAgent]`);
  await page.keyboard.press('Control+Shift+M');
  await choose(page, /Dimensions/, 'Galaxy S24');
  await reported(SCREEN).toEqual([360, 780, 3, 1]);
  // The browser's product name is read from its own user agent, with a Headless prefix dropped, so
  // that the expectation below holds for headed and headless runs alike.
  const [, name] = /Gecko\) (?:Headless)?(\w+)/.exec(String(own.at(-1)))!;
  await reported('navigator.userAgent').toMatch(new RegExp(`SM-S921B.* ${name}/[\\d.]+ Mobile`));
  await reported(MODEL).toBe('SM-S921B');
  const formFactors = 'navigator.userAgentData.getHighEntropyValues(["formFactors"]).then(hints => hints.formFactors)';
  await reported(formFactors).toEqual(['Mobile']);
  // The capture is in device pixels: 360 × 3 = 1080 wide and 780 × 3 = 2340 high.
  expect(await screenshot(page, () => choose(page, 'More options', 'Capture screenshot'))).toEqual({
    name: expect.stringMatching(/\(Galaxy S24\)\.png$/),
    size: [1080, 2340],
  });
  // Here the whole document counts and not the visible part: 2000 × 3 = 6000 pixels high, at the
  // same width.
  expect((await screenshot(page, () => runAction('emulation.capture-full-height-screenshot'))).size).toEqual([
    1080, 6000,
  ]);
  // Capturing the full height must leave the emulated screen as it was, so the size is read once
  // more.
  await reported(SCREEN).toEqual([360, 780, 3, 1]);

  await showView('sensors');
  await page.getByLabel('Location', {exact: true}).selectOption({label: 'Tokyo'});
  await reported('navigator.language').toBe('ja-JP');
  // Rotating changes the device's screen while a location is emulated. Width and height swap, and
  // the language that came with Tokyo has to survive, as does the device's model, which is checked
  // next.
  await page.getByRole('button', {name: 'Rotate'}).click();
  await reported('[innerWidth, innerHeight, screen.orientation.type, navigator.language]').toEqual([
    780,
    360,
    'landscape-primary',
    'ja-JP',
  ]);
  await reported(MODEL).toBe('SM-S921B');

  await runAction('emulation.toggle-device-mode');
  // With device mode off, size, pixel ratio, touch and user agent must equal the first reading
  // although the location is still set. Switching it on again brings back the same device, still
  // rotated.
  await reported(`[${SCREEN}, navigator.userAgent]`).toEqual(own);
  await runAction('emulation.toggle-device-mode');
  await reported(SCREEN).toEqual([780, 360, 3, 1]);
  expect(problems).toEqual([]);
});

test('fields, handles, rulers, presets and media bars size the responsive screen', async () => {
  const {page, problems, reported} = await openDeviceMode({
    'emulation.show-rulers': true,
    'show-media-query-inspector': true,
  });
  await reported('innerWidth').toBe(400);
  const width = page.getByTitle('Width', {exact: true});
  // An empty width is no size: Enter must put the 400 in use back into the field.
  await width.fill('');
  await width.press('Enter');
  await expect.poll(() => width.inputValue()).toBe('400');
  // Shift steps by 10, Alt and a plain arrow by 1. So 400 goes to 410, two Alt steps up give 412,
  // and one Alt step and one plain step down give 410 again.
  await width.press('Shift+ArrowUp');
  await reported('innerWidth').toBe(410);
  await width.press('Alt+ArrowUp');
  await width.press('Alt+ArrowUp');
  await reported('innerWidth').toBe(412);
  await width.press('Alt+ArrowDown');
  await width.press('ArrowDown');
  await reported('innerWidth').toBe(410);

  const handle = (await page.locator('.device-mode-right-resizer').boundingBox())!;
  await page.mouse.move(handle.x + 10, handle.y + 50);
  await page.mouse.down();
  // The pointer travels 30 pixels, from 10 to 40 within the handle's coordinates, but the screen
  // gains 60 and goes from 410 to 470: a pixel of travel counts twice. The width is read before
  // the button is released, so it has to follow during the drag.
  await page.mouse.move(handle.x + 40, handle.y + 50);
  await reported('innerWidth').toBe(470);
  await page.mouse.up();

  await page.locator('.device-mode-ruler-left').getByText('300', {exact: true}).click();
  await reported('innerHeight').toBe(300);
  // A double click on the handle undoes the height of 300 chosen on the ruler. How high the screen
  // then gets depends on the room there is, hence a lower bound instead of a number.
  await page.locator('.device-mode-bottom-resizer').dblclick();
  await reported('innerHeight').toBeGreaterThan(600);
  const range = page.locator('.media-inspector-marker-min-max-width').first();
  // Clicking the same bar twice goes through the ends of its range, first the minimum of 340, then
  // the maximum of 500.
  for (const bound of [340, 500]) {
    await range.click();
    await reported('innerWidth').toBe(bound);
  }
  // At half the zoom, the bar for up to 300 pixels must be drawn 150 pixels wide, so that the bars
  // keep to the scale of the screen below them.
  await choose(page, /Zoom|100%/, '50%');
  await expect
    .poll(async () => (await page.locator('.media-inspector-marker-max-width').boundingBox())?.width)
    .toBe(150);
  await page.locator('.device-mode-preset-bar', {hasText: 'Mobile S'}).click();
  await reported('innerWidth').toBe(320);
  expect(problems).toEqual([]);
});

test('closing the window of device mode ends it, and its next use opens another one', async () => {
  const {page, problems, reported, runAction} = await openDeviceMode({'last-dock-state': 'undocked'});
  const isOn = () => page.getByRole('button', {name: 'Toggle device toolbar'}).getAttribute('aria-pressed');
  // Resolves to the window that the action opens. The popup event is awaited from before the
  // action, since it may fire while the action is still running.
  const opensWindow = async (start: () => Promise<unknown>) =>
    (await Promise.all([page.waitForEvent('popup'), start()]))[0];
  await reported(SCREEN).toEqual([400, expect.any(Number), 2, 1]);
  // The last dock state was set to undocked, so this toggle undocks the inspector, and device mode
  // moves into a window of its own.
  const window = await opensWindow(() => runAction('main.toggle-dock'));
  await window.getByTitle('Width', {exact: true}).fill('500');
  await window.keyboard.press('Enter');
  await reported('innerWidth').toBe(500);
  // First the device window is reloaded and then the inspector. In both cases the width of 500 has
  // to stay, and the two must find each other again.
  await window.reload();
  await window.getByTitle('Width', {exact: true}).waitFor();
  await reported('innerWidth').toBe(500);

  await page.reload();
  await started(page);
  await window.getByTitle('Width', {exact: true}).waitFor();
  await reported('innerWidth').toBe(500);
  // An inspector that lost track of its device window would open a second one, which would show up
  // as a third page here.
  expect(page.context().pages()).toEqual([page, window]);

  await window.close();
  // Closing the window counts as switching device mode off: the page is back at its own width of
  // 1000 with pixel ratio 1 and no touch. The 500 is kept all the same, as the next window shows.
  await reported(SCREEN).toEqual([1000, expect.any(Number), 1, 0]);
  expect(await isOn()).toBe('false');
  const next = await opensWindow(() => page.keyboard.press('Control+Shift+M'));
  await reported('innerWidth').toBe(500);
  await next.close();
  await reported('innerWidth').toBe(1000);
  // A window.open that returns null is what a page sees when the browser refuses a popup. Device
  // mode must then say so in the console and stay off, not claim to be on without a window.
  await page.evaluate('window.open = () => null');
  await page.keyboard.press('Control+Shift+M');
  await page.locator('.console-message-text', {hasText: 'could not be opened'}).waitFor();
  expect(await isOn()).toBe('false');

  // Docked again, device mode needs no window, so it works although window.open is still replaced.
  await runAction('main.toggle-dock');
  await page.keyboard.press('Control+Shift+M');
  await page.getByTitle('Width', {exact: true}).waitFor();
  await reported('innerWidth').toBe(500);
  expect(problems).toEqual([]);
});

test('a screenshot that is too tall says that it was cut', async () => {
  const {page, site, runAction} = await openDeviceMode({
    'emulation.device-width': 100,
    'emulation.device-scale-factor': 1,
  });
  // At a scale factor of 1 the page is 100 by 17000 pixels. The picture ends at 16384, and the
  // console has to mention the cut, as the file alone would not show it.
  await site.evaluate('tall.style.height = "17000px"');
  expect((await screenshot(page, () => runAction('emulation.capture-full-height-screenshot'))).size).toEqual([
    100, 16384,
  ]);
  await page.locator('.console-message-text', {hasText: 'holds only the first'}).waitFor();
});

test('a screenshot of a node shows that node, also in frames, or says that there is nothing to show', async () => {
  // Margin and padding move the frame's content away from the frame's corner. A capture that left
  // them out of its sums would hit other pixels than the block's.
  const frame = (address: string) => `<iframe src="${address}/frame.html" style="margin: 30px; padding: 9px"></iframe>`;
  // An empty address loads the frame from the page's own origin, the second one from another
  // origin. The block in it is 40 by 20 pixels, which makes 800 pixels of one colour, and the
  // hidden paragraph has no box at all.
  const site = await workbench.openSite({
    'index.html': `<!doctype html><p hidden>none</p>${frame('')}${frame('{{otherOrigin}}')}`,
    'frame.html': '<body><b style="display: block; width: 40px; height: 20px; background: rgb(1, 2, 3)"></b>',
  });
  const {page, problems, runAction} = await workbench.open('rorezuvu_app', site, {
    panel: 'elements',
    query: {can_dock: 'true'},
  });
  // Decodes a PNG with the browser's canvas and returns the number of pixels and the distinct
  // colours among them. A capture that is off by a pixel would bring in a second colour.
  const colorsOf = (base64: string) =>
    page.evaluate(async data => {
      const image = await createImageBitmap(await (await fetch(`data:image/png;base64,${data}`)).blob());
      const context = new OffscreenCanvas(image.width, image.height).getContext('2d')!;
      context.drawImage(image, 0, 0);
      // Reading four bytes as one number turns their order around on a little-endian machine: red
      // 1, green 2, blue 3 and alpha 255 become ff030201.
      const pixels = new Uint32Array(context.getImageData(0, 0, image.width, image.height).data.buffer);
      return {count: pixels.length, colors: [...new Set(pixels)].map(pixel => pixel.toString(16))};
    }, base64);
  await page.locator('#elements-content li.selected').click();
  for (const match of [0, 1]) {
    await page.keyboard.press('Control+f');
    await page.getByPlaceholder('Find by string').fill('b[style]');
    // The search finds one block per frame. Enter is pressed once for the second match, and the
    // counter text is awaited so that the capture does not start with the wrong node selected.
    for (let i = 0; i < match; i++) {
      await page.keyboard.press('Enter');
    }
    await page.getByText(`${match + 1} of 2`).waitFor();
    // The browser may not have drawn a frame of another process yet.
    await expect
      .poll(async () => {
        // Every attempt waits for a download of its own, set up before the action, and so judges a
        // fresh picture.
        const download = page.waitForEvent('download');
        await runAction('emulation.capture-node-screenshot');
        return colorsOf(await readFile(await (await download).path(), 'base64'));
      })
      .toEqual({count: 800, colors: ['ff030201']});
  }
  await page.keyboard.press('Escape');
  await page.locator('#elements-content li', {hasText: 'none'}).last().click();
  // A node without a box must lead to a message, not to an empty picture or an error.
  await runAction('emulation.capture-node-screenshot');
  await page.getByText('The page shows nothing of this node').waitFor();
  expect(problems).toEqual([]);
});

test('a custom device takes no hints from the one edited before', async () => {
  const {page, problems, reported} = await openDeviceMode();
  await choose(page, /Dimensions/, 'Edit…');
  const model = page.getByPlaceholder('Device model');
  await page.getByRole('button', {name: 'Add custom device'}).click();
  await page.getByPlaceholder('Device Name').fill('Kiosk');
  await page.getByPlaceholder('User agent string').fill('Kiosk/1');
  await page.getByRole('button', {name: 'User agent client hints'}).press('Enter');
  // The refused value comes first, so that the message is seen, and K1 then replaces it before the
  // device is saved.
  await model.fill('é');
  await page.getByText('Not representable').waitFor();
  await model.fill('K1');
  await model.press('Enter');
  await page.getByRole('button', {name: 'Add custom device'}).click();
  // K1 belongs to the device just saved. An editor that kept it would pass it on to the next
  // custom device.
  expect(await model.inputValue()).toBe('');
  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');
  await choose(page, /Dimensions/, 'Kiosk');
  // No size was typed for the device, so 400 by 700 is what the editor offered for a new one.
  await reported('[innerWidth, innerHeight, navigator.userAgent]').toEqual([400, 700, 'Kiosk/1']);
  await reported(MODEL).toBe('K1');
  expect(problems).toEqual([]);
});

test('the sensors reach the page and frames that come later, and go away again', async () => {
  // Neither stored value can be parsed. The inspector has to start anyway and show a latitude of
  // 0.
  const {page, site, problems, reported, showView} = await open({
    'emulation.location-override': 'junk',
    'emulation.device-orientation-override': '{',
  });
  const place =
    '[Intl.DateTimeFormat().resolvedOptions().timeZone, Intl.NumberFormat().resolvedOptions().locale, navigator.languages]';
  const own = await site.evaluate(place);
  // Permissions are granted per browser context, so its id is asked for first. Without them,
  // geolocation and the idle detector would give the page errors in place of emulated values.
  const {targetInfo} = (await site.send('Target.getTargetInfo')) as {targetInfo: {browserContextId: string}};
  await site.send('Browser.grantPermissions', {
    browserContextId: targetInfo.browserContextId,
    permissions: ['geolocation', 'idleDetection', 'sensors'],
  });
  await showView('sensors');
  expect(await page.getByLabel('Latitude').inputValue()).toBe('0');

  await page.getByRole('button', {name: 'Manage'}).click();
  await page.getByRole('button', {name: 'Add location'}).click();
  // The keys are the placeholders by which the fields are found. The location's longitude is left
  // untouched.
  for (const [field, text] of Object.entries({
    'Location name': 'Oslo',
    Latitude: '59.9',
    'Timezone ID': 'Europe/Oslo',
    Locale: 'de-DE',
  })) {
    await page.getByPlaceholder(field).fill(text);
  }
  await page.keyboard.press('Enter');
  await page.keyboard.press('Escape');
  const location = page.getByLabel('Location', {exact: true});
  await location.selectOption({label: 'Oslo'});
  await reported(place).toEqual(['Europe/Oslo', 'de-DE', ['de-DE']]);
  // The same resolve serves as error callback, so a failure ends the promise with a value that
  // does not match, and the poll tries again instead of hanging.
  await reported(
    'new Promise(resolve => navigator.geolocation.getCurrentPosition(({coords}) => resolve(coords.latitude), resolve))',
  ).toBe(59.9);
  // Each poll adds a new frame from the other origin, created after the location was chosen. The
  // handler is in place before the frame loads, so its message cannot be missed.
  await reported(`new Promise(resolve => {
    onmessage = ({data}) => resolve(data);
    document.body.appendChild(document.createElement('iframe')).src = '${site.otherOrigin}/frame.html';
  })`).toBe('Europe/Oslo');
  // An unknown time zone has to be reported beside the field, and choosing no override must still
  // restore the page's own values afterwards.
  await page.getByLabel('Timezone ID').fill('Nowhere');
  await page.keyboard.press('Enter');
  await page.locator('.sensors-error', {hasText: /timezone/i}).waitFor();
  await location.selectOption({label: 'No override'});
  await reported(place).toEqual(own);

  await page.getByLabel('Orientation', {exact: true}).selectOption({label: 'Landscape left'});
  // The event handler leaves the rounded angles in a global, because a poll can read a value but
  // not wait for an event.
  await site.evaluate(
    'ondeviceorientation = ({alpha, beta, gamma}) => globalThis.angles = [alpha, beta, gamma].map(Math.round)',
  );
  await reported('globalThis.angles').toEqual([90, 0, -90]);
  await page.getByRole('button', {name: 'Reset device orientation'}).click();
  await page.locator('.orientation-stage').hover({position: {x: 40, y: 75}});
  await page.keyboard.down('Shift');
  await page.mouse.down();
  await page.locator('.orientation-stage').hover({position: {x: 120, y: 75}});
  await page.mouse.up();
  await page.keyboard.up('Shift');
  // Dragging 80 pixels sideways with Shift held must tilt beta by 16 degrees from 90. Both 74 and
  // 106 are accepted, so the direction of the turn is left open.
  await reported('globalThis.angles').toEqual(expect.toSatisfy(([, beta]) => beta === 74 || beta === 106));
  expect(await page.getByLabel('Orientation', {exact: true}).inputValue()).toBe('custom');

  await page.getByLabel('Emulate Idle Detector state').selectOption({label: 'User idle, screen locked'});
  await site.evaluate('(globalThis.idle = new IdleDetector()).start()');
  await reported('[idle.userState, idle.screenState]').toEqual(['idle', 'locked']);
  // The wrong time zone above was entered on purpose and may leave its trace; anything else counts
  // as a failure.
  expect(problems.filter(problem => !/timezone/i.test(problem))).toEqual([]);
});

test('an emulated location stays while frames and workers come and go, ends completely, and is of one window only', async () => {
  // One self-contained expression is pasted into the page, the frames and the workers, so the
  // three answers can be compared as plain strings.
  const facts = `(() => [
    Intl.DateTimeFormat().resolvedOptions().timeZone, Intl.NumberFormat().resolvedOptions().locale, navigator.languages.join(),
  ].join(' '))()`;
  const frame = '<iframe src="{{otherOrigin}}/frame.html" allow="geolocation"></iframe>';
  const site = await workbench.openSite({
    // Both frames share a process.
    'index.html': `${frame}${frame}<script>
      const answerOf = sender => new Promise(resolve => {
        (sender instanceof Worker ? sender : window).onmessage = ({data}) => resolve(data);
        sender.postMessage('', ...(sender instanceof Worker ? [] : ['*']));
      });
      const worker = new Worker('worker.js'), other = new Worker('worker.js');
    </script>`,
    'frame.html': `<script>onmessage = () => parent.postMessage(${facts}, '*')</script>`,
    'worker.js': `onmessage = () => postMessage(${facts})`,
  });
  const {targetInfo} = (await site.send('Target.getTargetInfo')) as {targetInfo: {browserContextId: string}};
  const {browserContextId} = targetInfo;
  await site.send('Browser.grantPermissions', {browserContextId, permissions: ['geolocation']});
  const {page, problems, showView} = await workbench.open('rorezuvu_app', site);
  await showView('sensors');
  const location = page.getByLabel('Location', {exact: true});
  // Asks the page, the last frame and the second worker, which are the ones left after the removal
  // further down.
  const all = () => site.evaluate(`Promise.all([${facts}, answerOf(frames[frames.length - 1]), answerOf(other)])`);
  const latitude =
    'new Promise(resolve => navigator.geolocation.getCurrentPosition(({coords}) => resolve(coords.latitude), resolve))';
  const own = await all();

  await location.selectOption({label: 'Berlin'});
  // Chosen right after Berlin without waiting, so the two changes may overlap. The later one has
  // to win in the page, the frame and the worker.
  await location.selectOption({label: 'Tokyo'});
  const tokyo = Array(3).fill('Asia/Tokyo ja-JP ja-JP');
  await expect.poll(all).toEqual(tokyo);
  expect(await page.locator('.sensors-error').allTextContents()).toEqual(['', '']);
  await site.evaluate('worker.terminate(); document.querySelector("iframe").remove()');
  // A poll would pass at once here, before a lost override could show. The pause gives the removal
  // time to have its effect.
  await new Promise(resolve => setTimeout(resolve, 500));
  expect(await all()).toEqual(tokyo);
  expect(await site.evaluate(latitude)).toBe(35.689487);

  const later = await workbench.openSite(SITE);
  // The second inspector starts with the stored settings of the first, but looks at another page.
  // Tokyo must not carry over to it, neither in its view nor in its page.
  const window = await workbench.open('rorezuvu_app', later, {
    context: {storageState: await page.context().storageState()},
  });
  await window.showView('sensors');
  const choice = window.page.getByLabel('Location', {exact: true}).locator('option:checked');
  expect(await choice.textContent()).toBe('No override');
  expect(await later.evaluate(facts)).toBe(own[0]);

  await location.selectOption({label: 'No override'});
  // Only now the page asks for its languages again.
  await new Promise(resolve => setTimeout(resolve, 500));
  expect(await all()).toEqual(own);
  expect([...problems, ...window.problems]).toEqual([]);
});

test('what the sensors are set to outlives a reload of the page and of the inspector', async () => {
  const {page, site, problems, reported, showView} = await open();
  const {targetInfo} = (await site.send('Target.getTargetInfo')) as {targetInfo: {browserContextId: string}};
  await site.send('Browser.grantPermissions', {
    browserContextId: targetInfo.browserContextId,
    permissions: ['idleDetection'],
  });
  // The detector has no states until it has started, so it is started first. Each evaluation makes
  // a new one, and the expression therefore also works in the document that follows a reload.
  const facts = `(async idle => {
    await idle.start();
    return [navigator.maxTouchPoints, idle.userState, idle.screenState, Intl.DateTimeFormat().resolvedOptions().timeZone];
  })(new IdleDetector())`;
  await showView('sensors');
  await page.getByLabel('Location', {exact: true}).selectOption({label: 'Tokyo'});
  await page.getByLabel('Emulate Idle Detector state').selectOption({label: 'User idle, screen locked'});
  await page.getByLabel(/^Touch/).selectOption({label: 'Force enabled'});
  await reported(facts).toEqual([1, 'idle', 'locked', 'Asia/Tokyo']);
  await site.send('Page.reload');
  // Without this check the next poll could be answered by the old document, and the test would
  // prove nothing about the reload.
  await reported('performance.getEntriesByType("navigation")[0].type').toBe('reload');
  await reported(facts).toEqual([1, 'idle', 'locked', 'Asia/Tokyo']);

  await page.getByRole('button', {name: 'Reload RorEzuvu'}).first().click();
  // The button has to vanish before the start is awaited. Otherwise the inspector from before the
  // reload might still be there and pass for the new one.
  await page.getByRole('button', {name: 'Reload RorEzuvu'}).waitFor({state: 'detached'});
  await started(page);
  // Checked before the sensors view is opened again: the overrides must return with the inspector,
  // not with the view.
  await reported(facts).toEqual([1, 'idle', 'locked', 'Asia/Tokyo']);
  await showView('sensors');
  expect(await page.getByLabel('Location', {exact: true}).locator('option:checked').textContent()).toBe('Tokyo');
  expect(problems).toEqual([]);
});

test('all windows that inspect a page emulate the same and show it, also after one of them was closed', async () => {
  const {page, site, problems, reported, showView} = await open({}, {can_dock: 'true'});
  const {targetInfo} = (await site.send('Target.getTargetInfo')) as {targetInfo: {browserContextId: string}};
  const {browserContextId} = targetInfo;
  await site.send('Browser.grantPermissions', {browserContextId, permissions: ['geolocation']});
  // The seven values each belong to a different override. The short timeout bounds the wait where
  // no position is to be had; the error has no coords, so the first value is then empty. The first
  // 21 characters of the user agent reach just past the name of the platform.
  const facts = `new Promise(resolve =>
    navigator.geolocation.getCurrentPosition(resolve, resolve, {timeout: 300}),
  ).then(({coords}) => [
    coords && Math.round(coords.latitude), Intl.DateTimeFormat().resolvedOptions().timeZone, navigator.languages.join(),
    navigator.userAgent.slice(0, 21), innerWidth, navigator.maxTouchPoints, matchMedia('print').matches,
  ])`;
  const own = await site.evaluate(facts);
  const choice = (window: Page, label: string) => window.getByLabel(label).first().locator('option:checked');
  // Opens a further inspector on the same page, in the same browser context and so with the same
  // storage. Its views are opened by a call inside that window, since showView belongs to the
  // first one.
  const later = async () => {
    const other = await page.context().newPage();
    await other.goto(page.url());
    await started(other);
    const showsView = (id: string) =>
      other.evaluate(`Main.Main.registriesForTest().views.showView(${JSON.stringify(id)}, true)`);
    return {other, showsView};
  };

  await showView('sensors');
  await page.getByLabel('Location', {exact: true}).selectOption({label: 'Berlin'});
  await page.keyboard.press('Control+Shift+M');
  const {other, showsView} = await later();
  await showsView('sensors');
  await expect.poll(() => choice(other, 'Location').textContent()).toBe('Berlin');
  await other.getByLabel('Location', {exact: true}).selectOption({label: 'Tokyo'});
  await reported('Intl.DateTimeFormat().resolvedOptions().timeZone').toBe('Asia/Tokyo');
  expect(await other.locator('.sensors-error').allTextContents()).toEqual(['', '']);
  await choose(other, /Dimensions/, 'Galaxy S24');
  await showsView('rendering');
  await other.getByLabel('Forces media type').selectOption('print');
  await showsView('network.config');
  await other.getByText('Use browser default').first().click();
  // The user agent chosen here must win over the device's, while width 360 and touch still come
  // from the device. The latitude of 36 is Tokyo's 35.689487 rounded.
  await other.getByLabel('User agent', {exact: true}).selectOption({label: 'Safari — iPhone'});
  const chosen = [36, 'Asia/Tokyo', 'ja-JP', 'Mozilla/5.0 (iPhone; ', 360, 1, true];
  await reported(facts).toEqual(chosen);
  await expect.poll(() => choice(page, 'Location').textContent()).toBe('Tokyo');
  await page.locator('.device-mode-toolbar', {hasText: 'Galaxy S24'}).waitFor();
  expect(await page.locator('.sensors-error').allTextContents()).toEqual(['', '']);

  await other.close();
  // The browser has dropped what that window had set.
  await new Promise(resolve => setTimeout(resolve, 500));
  // The window that made these choices is gone, so the remaining one has to keep them in force.
  // The pause before this makes sure that a loss would have happened by now.
  expect(await site.evaluate(facts)).toEqual(chosen);

  await showView('rendering');
  await page.getByLabel('Forces media type').selectOption({index: 0});
  await showView('network.config');
  await page.getByText('Use browser default').first().click();
  await page.keyboard.press('Control+Shift+M');
  await showView('sensors');
  // A time zone typed by hand fits no entry in the list, so a window opened afterwards has to show
  // it as Other… and still be able to end it.
  await page.getByLabel('Timezone ID').fill('Asia/Seoul');
  await page.keyboard.press('Enter');
  const last = await later();
  await last.showsView('sensors');
  await expect.poll(() => choice(last.other, 'Location').textContent()).toBe('Other…');
  await last.other.getByLabel('Location', {exact: true}).selectOption({label: 'No override'});
  // Only now the page asks for its languages again.
  await new Promise(resolve => setTimeout(resolve, 500));
  // The overrides were set and ended in several windows, yet all seven values have to be those
  // from before.
  expect(await site.evaluate(facts)).toEqual(own);
  expect(problems).toEqual([]);
});

test('a half-typed width stays when the screen is measured again, and gives way to the real one if it is left', async () => {
  const {page, site, problems, reported} = await openDeviceMode();
  const width = page.locator('.device-mode-toolbar').getByTitle('Width', {exact: true});
  await width.click();
  await page.keyboard.press('Control+A');
  await page.keyboard.type('5');
  // Resizing the window makes the inspector measure again while only a 5 stands in the field. If
  // that rewrote the field, the 20 typed next would join some other number and the width would not
  // become 520.
  await page.setViewportSize({width: 1400, height: 800});
  await reported('innerHeight').toBeLessThan(800);
  await page.keyboard.type('20\n');
  await reported('innerWidth').toBe(520);
  // Typing and deleting a character leaves the field touched but with no new width confirmed.
  // After the window shrinks, leaving the field must show the real width instead of the stale
  // text.
  await page.keyboard.type('1');
  await page.keyboard.press('Backspace');
  await page.setViewportSize({width: 800, height: 800});
  await reported('innerWidth').toBeLessThan(520);
  await page.keyboard.press('Tab');
  await expect.poll(() => width.inputValue()).toBe(String(await site.evaluate('innerWidth')));
  expect(problems).toEqual([]);
});

test('a slowdown measured for this machine also counts in a window that was open before', async () => {
  const {page, problems} = await open();
  const other = await page.context().newPage();
  await other.goto(page.url());
  await started(other);
  // Stands in for a finished calibration. The first window reads it on its reload, while the other
  // is not reloaded and has to learn of the 6.3 by itself, or its label could not match.
  await page.evaluate(() => localStorage.setItem('calibrated-cpu-throttling', '{"low":6.3,"mid":2.9}'));
  await page.reload();
  await started(page);
  for (const window of [page, other]) {
    await window.evaluate("Main.Main.registriesForTest().views.showView('timeline', true)");
  }
  await page.bringToFront();
  await page.getByText(/^CPU: /).click();
  await page.getByText('Low-tier mobile – 6.3×').locator('visible=true').last().click();
  await expect.poll(() => other.getByText(/^CPU: /).textContent()).toContain('Low-tier mobile – 6.3×');
  expect(problems).toEqual([]);
});

test('the Rendering view forces media features', async () => {
  const {page, problems, reported, showView, runAction} = await open();
  await showView('rendering');
  await page.getByLabel('Forces CSS prefers-reduced-motion').selectOption('reduce');
  await reported('matchMedia("(prefers-reduced-motion)").matches').toBe(true);
  // Each toggle turns around the scheme forced before it, so the page goes light, dark, light.
  // With automatic dark mode on, the next toggle must still start from light and arrive at dark.
  for (const isDark of [false, true, false]) {
    await runAction('rendering.toggle-prefers-color-scheme');
    await reported('matchMedia("(prefers-color-scheme: dark)").matches').toBe(isDark);
  }
  await page.getByText('Enable automatic dark mode').click();
  await runAction('rendering.toggle-prefers-color-scheme');
  expect(await page.getByLabel('Forces CSS prefers-color-scheme').inputValue()).toBe('dark');
  expect(problems).toEqual([]);
});

test('a profile in use that another window has edited stays in use when this one adds another', async () => {
  // The latency is the mark by which the tests follow this profile: 500 ms at first, 700 ms once
  // the other window has edited it.
  const far = {title: 'Far', download: -1, upload: -1, latency: 500};
  const {page} = await open({'custom-network-conditions': [far]});
  const other = await page.context().newPage();
  await other.goto(page.url());
  await started(other);
  const throttling = (window: Page) => window.getByLabel('Network throttling', {exact: true});
  for (const window of [other, page]) {
    await window.evaluate("Main.Main.registriesForTest().views.showView('network.config', true)");
  }
  await throttling(page).selectOption('Far');
  await expect.poll(() => throttling(other).locator('option:checked').textContent()).toBe('Far');

  await other.bringToFront();
  // The last entry of the selection is no profile but opens the list where profiles are edited.
  await throttling(other).selectOption('Add…');
  await other.getByRole('cell', {name: '500 ms'}).hover();
  await other.getByRole('button', {name: 'Edit'}).click();
  await other.getByRole('textbox', {name: 'Latency'}).fill('700');
  await other.keyboard.press('Enter');

  await page.bringToFront();
  await throttling(page).selectOption('Add…');
  // The first window must have taken over the edit before it adds a profile. Otherwise saving its
  // list could bring back the 500, or lose track of the profile in use.
  await page.getByRole('cell', {name: '700 ms'}).waitFor();
  await page.getByRole('button', {name: 'Add profile'}).click();
  await page.keyboard.type('Near');
  await page.keyboard.press('Enter');
  await page.getByRole('cell', {name: 'Near'}).waitFor();
  expect(await throttling(page).locator('option:checked').textContent()).toBe('Far');
});

test('a pattern blocks requests, and a profile slows them until it is removed', async () => {
  const {page, site, problems, reported, showView} = await open();
  // Both outcomes become words, so the expression never rejects and can be polled. The cache is
  // bypassed, because a cached answer would be neither blocked nor slowed.
  const request = 'fetch("data.json", {cache: "no-store"}).then(() => "loaded", () => "failed")';
  const duration = `(async start => (await ${request}, Date.now() - start))(Date.now())`;
  await showView('network.blocked-urls');
  await page.getByText('Add pattern', {exact: true}).click();
  await page.keyboard.type('d*.json\n');
  await reported(request).toBe('failed');
  // The row already counts a blocked request. Clicking it ends the blocking, so the same request
  // must load again.
  await page.locator('.blocked-url', {hasText: '1 blocked'}).click();
  await reported(request).toBe('loaded');

  const other = await page.context().newPage();
  await other.goto(page.url());
  await started(other);
  for (const window of [other, page]) {
    await window.evaluate("Main.Main.registriesForTest().views.showView('network.config', true)");
  }
  await page.bringToFront();
  const throttling = page.getByLabel('Network throttling', {exact: true});
  await throttling.selectOption('Add…');
  await page.getByRole('button', {name: 'Add profile'}).click();
  await page.getByLabel('Profile Name').fill('Far');
  // The field accepts exponent notation: 1e3 is 1000 kbit/s, listed as 1.0 Mbit/s.
  await page.getByLabel('Download').fill('1e3');
  await page.getByLabel('Latency').fill('700');
  await page.keyboard.press('Enter');
  await page.getByRole('cell', {name: '1.0 Mbit/s'}).waitFor();
  await page.keyboard.press('Escape');
  await throttling.selectOption('Far');
  // The limit lies 50 ms under the latency of 700, which leaves room for imprecise timing, and far
  // above what an unslowed local request should take.
  await reported(duration).toBeGreaterThan(650);
  const inOther = other.getByLabel('Network throttling', {exact: true}).locator('option:checked');
  await expect.poll(() => inOther.textContent()).toBe('Far');

  await throttling.selectOption('Add…');
  await page.getByRole('cell', {name: '1.0 Mbit/s'}).hover();
  await page.getByRole('button', {name: 'Remove'}).click();
  await page.keyboard.press('Escape');
  // Removing the profile in use has to lift the slowdown too. The request must also still load, so
  // that removal does not leave the page offline.
  await reported(duration).toBeLessThan(650);
  await reported(request).toBe('loaded');

  const own = await site.evaluate('navigator.userAgent');
  const useDefault = page.locator('.network-config-ua').getByText('Use browser default');
  await useDefault.click();
  await page.getByLabel('User agent', {exact: true}).selectOption({index: 1});
  // The chosen user agent brings its client hints along: the model changes with it, and the page's
  // own user agent returns once the default is ticked again.
  await reported(MODEL).toBe('Pixel 8');
  await useDefault.click();
  await reported('navigator.userAgent').toBe(own);
  expect(problems).toEqual([]);
});

test('a calibration stores a result and brings the page back', async () => {
  const {page, site, reported, showView} = await open();
  // Remembered because the calibration leaves the page's address, and the last check asks for
  // exactly this one again.
  const address = await site.evaluate('location.href');
  await showView('throttling-conditions');
  await page.getByRole('button', {name: 'Calibrate'}).click();
  await page.getByRole('button', {name: 'Continue'}).click();
  await page.getByRole('button', {name: 'Recalibrate'}).waitFor();
  // The outcome depends on the machine running the test: either a slowdown or the statement that
  // it is not powerful enough counts as a result.
  expect(await page.locator('.cpu-preset-result').first().textContent()).toMatch(/slowdown|not powerful/);
  await reported('location.href').toBe(address);
});
