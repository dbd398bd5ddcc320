/*
 * Drives a workbench in a browser against small sites that the tests serve, and checks what its
 * media, audio and picture views show and pass on. Control takes two ways: `site.evaluate` runs
 * code in the inspected page, while `page` operates the workbench's own interface. What happens on
 * one side reaches the other with a delay, so many expectations poll or wait for a text before the
 * next step relies on it. Each test receives `problems` when it opens the workbench and expects
 * the list to be empty after its last step.
 */
import {readFile} from 'node:fs/promises';
import {expect, test} from 'vitest';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

/**
 * One workbench serves all the tests here, and each test opens its own site in it.
 */
const workbench = await workbenchForTests();

/** Three seconds of a tone, as a file that the page makes itself. */
const SOUND_PAGE = `<title>Concert</title><audio id="audio"></audio><iframe src="frame.html"></iframe><script>
  const rate = 8000;
  const samples = Int16Array.from({length: 3 * rate}, (_value, i) => 8000 * Math.sin(i / 3));
  const header = new DataView(new ArrayBuffer(44));
  const put = (offset, text) => [...text].forEach((c, i) => header.setUint8(offset + i, c.charCodeAt(0)));
  put(0, 'RIFF'), put(8, 'WAVEfmt '), put(36, 'data');
  for (const [offset, value] of [[4, 36 + samples.byteLength], [16, 16], [24, rate], [28, 2 * rate], [40, samples.byteLength]])
    header.setUint32(offset, value, true);
  for (const [offset, value] of [[20, 1], [22, 1], [32, 2], [34, 16]]) header.setUint16(offset, value, true);
  sound = URL.createObjectURL(new Blob([header, samples], {type: 'audio/wav'}));
</script>`;
/**
 * The frame is a document of its own on the same site, so a script of the page can reload it
 * without reloading the page.
 */
const SOUND_SITE = {'index.html': SOUND_PAGE, 'frame.html': 'A frame'};

test('the Media panel shows what a playing sound reports, also what came while the panel was hidden', async () => {
  const site = await workbench.openSite(SOUND_SITE);
  const {page, problems, showView} = await workbench.open('rorezuvu_app', site);
  await showView('medias');
  await page.getByText('No media player').waitFor();
  // Another view is in front when the sound starts, so the player's first events come while the
  // media view is hidden and must be there on return.
  await showView('console');
  await site.evaluate('audio.src = sound, audio.play()');
  await showView('medias');
  await page.getByText('Concert').click();
  // `innerText` needs exactly one match, so `:visible` leaves out rows that are not on show.
  const row = (title: string) => page.locator('.media-property-renderer:visible', {hasText: title}).innerText();
  await expect.poll(() => row('Duration')).toMatch(/00:00:03/);
  // The 24,000 samples of two bytes make 48,000 bytes and the header adds 44, so 48,044 bytes are
  // shown as 48.04 kB.
  expect(await row('File size')).toMatch(/48\.04 kB/);
  await page.getByRole('tab', {name: 'Track #1'}).click();
  expect(await row('samples per second')).toMatch(/8000/);

  await site.evaluate('audio.pause()');
  await page.getByRole('tab', {name: 'Events', exact: true}).click();
  const names = page.locator('.media td.event-column:not(:empty)');
  // The pause has to arrive before the times are read below, or the list could still be growing.
  await expect.poll(async () => (await names.allInnerTexts()).at(-1)).toBe('kPause');
  const times = (await page.locator('.media td.display-timestamp-column:not(:empty)').allInnerTexts()).map(Number);
  // `toSorted` returns a copy, so the shown order is compared with the ascending one; equal times
  // may follow each other.
  expect(times).toEqual(times.toSorted((a, b) => a - b));

  // The wait starts before the clicks, because a download that began earlier would be missed.
  const download = page.waitForEvent('download');
  await page.getByText('Concert').click({button: 'right'});
  await page.getByText('Save player info').click();
  const {properties, events} = JSON.parse(await readFile(await (await download).path(), 'utf8'));
  expect([properties.kMaxDuration, events.at(-1).event, events[0].displayTimestamp]).toEqual([
    '3.0',
    'kPause',
    '0.000',
  ]);
  await page.getByText('Concert').click({button: 'right'});
  await page.getByText('Hide player').click();
  await page.getByText('No media player').waitFor();

  // This element is never added to the document, yet its player must be listed under the page's
  // title.
  await site.evaluate('new Audio(sound).play()');
  await page.getByText('Concert').waitFor();
  await site.evaluate('location.reload()');
  await page.getByText('No media player').waitFor();
  expect(problems).toEqual([]);
});

test('an audio context is shown with its state, and outlives the navigation of another frame', async () => {
  const site = await workbench.openSite(SOUND_SITE);
  const {page, problems, showView} = await workbench.open('rorezuvu_app', site);
  await showView('web-audio');
  await page.getByText('No Web Audio API usage detected').waitFor();
  // The trailing 0 becomes the value of the expression, which would otherwise be the audio node
  // that `connect` returns.
  await site.evaluate('context = new AudioContext(), context.createOscillator().connect(context.destination), 0');
  const details = page.locator('.context-detail-container');
  await expect.poll(() => details.innerText()).toMatch(/running\s+Sample Rate/);
  await page.getByText(/Current Time: \d+\.\d{3} s/).waitFor();
  await site.evaluate("document.querySelector('iframe').contentWindow.location.reload()");
  // The state changes after the frame's reload, so the entry must not only remain but still follow
  // its context.
  await site.evaluate('context.suspend()');
  await expect.poll(() => details.innerText()).toMatch(/suspended/);
  await site.evaluate('location.reload()');
  await page.getByText('No Web Audio API usage detected').waitFor();
  expect(problems).toEqual([]);
});

test('the page is operated through its picture', async () => {
  const site = await workbench.openSite({
    'index.html': `<title>First</title><body style="margin: 0"><h1 id="head" class="big">Title</h1>
      <input id="field" style="position: absolute; left: 100px; top: 200px; width: 200px; height: 40px">
      <script>held = []; addEventListener('mousemove', ({buttons}) => held.push(buttons))</script>`,
    'second.html': '<title>Second</title>',
  });
  const {page, problems, runAction} = await workbench.open('inspector', site);
  const canvas = page.locator('.screencast canvas');
  /** The picture moves and changes its size while the page is still being laid out. */
  const at = async (left: number, top: number) => {
    await canvas.waitFor();
    const {x, y, width} = (await canvas.boundingBox())!;
    // Points are given in CSS pixels of the page, and one factor scales both axes. With a canvas
    // 400 wide and a page 800 wide the zoom is 0.5, so (110, 230) lies 55 to the right of the
    // canvas's corner and 115 below it.
    const zoom = width / Number(await site.evaluate('innerWidth'));
    return [x + left * zoom, y + top * zoom] as const;
  };

  // The pointer moves with no button held before the first click, so the first entry of `held` has
  // to be 0.
  await page.mouse.move(...(await at(110, 230)));
  await expect
    .poll(async () => {
      // The point is worked out anew in each round, since one taken before the picture moved could
      // miss the field.
      await page.mouse.click(...(await at(120, 220)));
      return site.evaluate('document.activeElement.id');
    })
    .toBe('field');
  await page.keyboard.type('Hi there');
  await page.keyboard.press('Backspace');
  await expect.poll(() => site.evaluate('field.value')).toBe('Hi ther');
  expect(await site.evaluate('held[0]')).toBe(0);
  // As an input method does it: the text changes until it is accepted, or is given up.
  await site.evaluate("composed = [], field.addEventListener('compositionupdate', ({data}) => composed.push(data)), 0");
  // The session belongs to the workbench's page, so the composition is made there and has to be
  // passed on to the site's field.
  const method = await page.context().newCDPSession(page);
  // The empty text gives the composition up, which must leave the field as it was before 'n'.
  for (const text of ['n', 'ni', '']) {
    await method.send('Input.imeSetComposition', {text, selectionStart: text.length, selectionEnd: text.length});
  }
  await expect.poll(() => site.evaluate('field.value')).toBe('Hi ther');
  await method.send('Input.imeSetComposition', {text: 'hao', selectionStart: 3, selectionEnd: 3});
  await method.send('Input.insertText', {text: '好'});
  // This character comes without a composition before it and takes two UTF-16 units, which must
  // arrive together.
  await method.send('Input.insertText', {text: '😀'});
  await expect.poll(() => site.evaluate('field.value')).toBe('Hi ther好😀');
  expect(await site.evaluate('composed.join()')).toMatch(/^n,ni,.*hao/);

  await runAction('elements.toggle-element-search');
  const title = page.locator('.screencast-element-title');
  await expect
    .poll(async () => {
      // Two different points make the pointer really move in each round, even when the last round
      // ended on the second one.
      await page.mouse.move(...(await at(30, 18)));
      await page.mouse.move(...(await at(30, 20)));
      return title.textContent();
    })
    .toMatch(/^h1#head\.big /);
  await page.mouse.click(...(await at(30, 20)));
  await page.locator('.selected', {hasText: 'Title'}).waitFor();

  await page.getByLabel('Screencast view of debug target').press('Control+l');
  // The address is typed without its scheme, so the page opens only if one is added.
  await page.keyboard.type(`${site.origin.replace('http://', '')}/second.html`);
  await page.keyboard.press('Enter');
  // Evaluating can fail while one document replaces another; the empty title then lets the poll go
  // on.
  await expect.poll(() => site.evaluate('document.title').catch(() => '')).toBe('Second');
  await page.getByRole('button', {name: 'back', exact: true}).click();
  await expect.poll(() => site.evaluate('document.title').catch(() => '')).toBe('First');

  await page.getByRole('button', {name: 'Toggle screencast'}).click();
  await canvas.waitFor({state: 'hidden'});
  expect(problems).toEqual([]);
});
