/*
 * Takes, saves, loads and deletes heap profiles in the Memory panel and compares what it shows
 * with what the target really sent or allocated. Most of the successful cases run a small Node
 * program whose functions allocate on demand; the refusals come from a target of the program
 * itself, at /cdp/welcome. A test usually waits for a row or an event before it allocates or
 * saves, since a recording must have begun, or a snapshot be complete, for the numbers to hold.
 */
import {readFile} from 'node:fs/promises';
import type {Locator, Page} from 'playwright';
import {expect, test, vi} from 'vitest';
import {snapshotText} from '#testing/heapSnapshots.ts';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

const workbench = await workbenchForTests();

const LEAKING_PROGRAM = `
class LeakedSession {
  a = 0; b = 0; c = 0; d = 0; e = 0; f = 0; g = 0; h = 0;
}
class SessionRegistry {
  sessions = [];
}
globalThis.registry = new SessionRegistry();
globalThis.leakSessions = function leakSessions(count) {
  for (let i = 0; i < count; i++) registry.sessions.push(new LeakedSession());
};
const kept = [];
function recurse(depth) {
  kept.push(new Array(50000).fill(depth));
  if (depth) recurse(depth - 1);
}
globalThis.allocateDeeply = function allocateDeeply() {
  for (let i = 0; i < 5; i++) recurse(5);
};
setInterval(() => {}, 1000);`;

const ROW = 'tr.data-grid-data-grid-node';
const panel = {panel: 'heap-profiler'};

/** The rows of the grid that has such a column. */
const rowsOf = (page: Page, column: string) => page.locator(`.data-grid:has(th.${column}-column) ${ROW}`);
const classRows = (page: Page) => page.locator(`[jslog*="constructors-view"] ${ROW}`);
const retainerRows = (page: Page) => page.locator(`.retaining-paths-view ${ROW}`);
const textsOf = async (rows: Locator) => (await rows.allInnerTexts()).map(text => text.replace(/\s+/g, ' ').trim());
const button = (page: Page, name: string) => page.getByRole('button', {name, exact: true}).last();
const profileRow = (page: Page, name: string | RegExp) => page.getByRole('treeitem', {name});
const choose = (page: Page, name: string, label: string) => page.getByRole('combobox', {name}).selectOption({label});

/**
 * The options come after the default panel, so a test can open another one.
 */
async function openOnNode(options: Parameters<typeof workbench.open>[2] = {}) {
  const node = await workbench.startNode(LEAKING_PROGRAM, {waits: false});
  return {node, ...(await workbench.open('js_app', node, {...panel, ...options}))};
}

/** Hears an event of the target as the page does. The page is loaded again for that. */
async function listen(page: Page, event: string, listener: (params: Record<string, unknown>) => void): Promise<void> {
  // The handler is told only of sockets opened from now on, hence the reload afterwards. Answers
  // to commands have no `method` and drop out in the comparison.
  page.on('websocket', socket =>
    socket.on('framereceived', ({payload}) => {
      const {method, params} = JSON.parse(String(payload));
      if (method === event) {
        listener(params);
      }
    }),
  );
  await page.reload();
}

/**
 * Goes back to the start page first, because after an earlier recording its result may be shown in
 * place of the choice of types.
 */
async function start(page: Page, type: string, buttonName = 'Start'): Promise<void> {
  await profileRow(page, 'Profiles').first().click();
  await page.getByRole('radio', {name: type}).check();
  await button(page, buttonName).click();
}

async function save(page: Page, trigger: () => Promise<void>): Promise<{name: string; buffer: Buffer}> {
  // The wait for the download begins before the trigger runs; the other way round, a quick
  // download could be missed.
  const [download] = await Promise.all([page.waitForEvent('download'), trigger()]);
  return {name: download.suggestedFilename(), buffer: await readFile(await download.path())};
}

/**
 * Fills the panel's file input directly, so no file dialog opens.
 */
async function load(page: Page, name: string, content: string | Buffer): Promise<void> {
  await page
    .locator('.profiles > input[type=file]')
    .setInputFiles({name, mimeType: 'text/plain', buffer: Buffer.from(content)});
}

test('the comparison of two snapshots finds a leak and its path, and a snapshot is saved as it came', async () => {
  const {node, page, problems} = await openOnNode();
  // Chunks are added to the last entry, and a new empty entry is pushed between two snapshots.
  // That must wait until the first one is shown, or its last chunks would land in the second.
  const snapshots = [''];
  await listen(page, 'HeapProfiler.addHeapSnapshotChunk', ({chunk}) => {
    snapshots[snapshots.length - 1] += chunk;
  });

  await button(page, 'Take snapshot').click();
  await classRows(page).first().waitFor();
  snapshots.push('');
  await node.evaluate('leakSessions(5000)');
  await page.keyboard.press('Control+e');
  await profileRow(page, /Snapshot 2, .*MB/).waitFor();
  await choose(page, 'Perspective', 'Comparison');
  const diffRows = rowsOf(page, 'addedCount');
  await diffRows.first().click();
  // The columns are added, removed and the difference: 5,000 new sessions, none gone, so +5,000.
  expect((await textsOf(diffRows))[0]).toMatch(/^LeakedSession 5,000 0 \+5,000 /);
  // Opens the class. Its objects, which have an @ in their text, arrive later, so the step down to
  // the first of them waits for one.
  await page.keyboard.press('ArrowRight');
  await diffRows.filter({hasText: '@'}).first().waitFor();
  await page.keyboard.press('ArrowDown');
  // The path from the object outwards: a place in the array, the registry's field, then the global
  // variable.
  await expect
    .poll(async () => (await textsOf(retainerRows(page))).slice(0, 3))
    .toEqual(
      [/^\[\d+\] in Array /, /^sessions in SessionRegistry .*main.js:5/, /^registry in global/].map(text =>
        expect.stringMatching(text),
      ),
    );

  await retainerRows(page).nth(1).locator('.value').hover();
  await page.getByText('sessions: (5000)').or(page.getByText('sessions: Array(5000)')).waitFor();

  // The menu of the first snapshot's row, while the second is shown.
  await profileRow(page, 'Snapshot 1').click({button: 'right'});
  const file = await save(page, () => page.getByRole('menuitem', {name: 'Save profile'}).click());
  expect(file.name).toMatch(/^Heap-\d{8}T\d{6}\.heapsnapshot$/);
  expect(file.buffer.length).toBeGreaterThan(1_000_000);
  // Compares the bytes with the chunks heard on the socket, so a snapshot that was parsed and
  // written anew would fail.
  expect(file.buffer.equals(Buffer.from(snapshots[0]))).toBe(true);

  // `nodes` is one flat list in which each node takes as many numbers as there are field names, so
  // the index modulo that length tells the field. The sum of the sizes appears in millions with
  // one decimal: 4,260,000 bytes would be "4.3".
  const {snapshot, nodes} = JSON.parse(snapshots[1]);
  const fields: string[] = snapshot.meta.node_fields;
  const total = (nodes as number[]).filter((_, i) => fields[i % fields.length] === 'self_size').reduce((a, b) => a + b);
  await load(page, 'again.heapsnapshot', snapshots[1]);
  await profileRow(page, `again, ${(total / 1e6).toFixed(1)}`).waitFor();
  await classRows(page).filter({hasText: 'LeakedSession×5000'}).waitFor();
  expect(problems).toEqual([]);
});

test('a snapshot that is deleted while it is taken leaves nothing of itself in the next one', async () => {
  const {node, page, problems, runAction} = await openOnNode();
  // The actions below are run directly and not by a click, which would wait for the button by
  // itself.
  await button(page, 'Take snapshot').and(page.locator(':enabled')).waitFor();
  await node.evaluate('leakSessions(30000)');
  // Starts a snapshot, deletes it and starts another, with no wait for the first to finish. The
  // 30,000 objects make it large enough to be still under way.
  for (const action of ['heap-toggle-recording', 'clear-all', 'heap-toggle-recording']) {
    await runAction(`profiler.${action}`);
  }
  await classRows(page).filter({hasText: 'LeakedSession×30000'}).waitFor();
  const file = await save(page, () => page.keyboard.press('Control+s'));
  // Parts of the deleted snapshot mixed into this one would already make the parsing fail.
  expect(JSON.parse(String(file.buffer)).snapshot.node_count).toBeGreaterThan(30_000);
  expect(problems).toEqual([]);
});

test("what a page's script holds is found by way of its window, and apart from the engine's own objects", async () => {
  const site = await workbench.openSite({'index.html': '<script>class Leak {} var leak = new Leak()</script>'});
  const {page, problems} = await workbench.open('rorezuvu_app', site, panel);
  await button(page, 'Take snapshot').click();
  await classRows(page).filter({hasText: '(system)×'}).waitFor();
  // The filter ignores case: "leak" finds the class Leak.
  await page.getByRole('textbox', {name: 'Filter by class'}).fill('leak');
  await expect.poll(() => textsOf(classRows(page))).toEqual([expect.stringMatching(/^Leak 2 /)]);
  await classRows(page).click();
  await page.keyboard.press('ArrowRight');
  await classRows(page).filter({hasText: '@'}).click();
  await expect.poll(async () => (await textsOf(retainerRows(page)))[0]).toMatch(/^leak in Window .* 1 /);
  expect(problems).toEqual([]);
});

test('a timeline names the allocating function, live and from its file', async () => {
  const {node, page, problems} = await openOnNode({settings: {'record-allocation-stacks': true}});
  // Only the number of calls matters. The first event shows that the recording runs, so the
  // sessions allocated afterwards fall within it.
  const intervalClosed = vi.fn();
  await listen(page, 'HeapProfiler.lastSeenObjectId', intervalClosed);
  await start(page, 'Allocations on timeline');
  await page.locator('.heap-tracking-overview').waitFor();
  await vi.waitUntil(() => intervalClosed.mock.calls.length);
  await node.evaluate('leakSessions(10000)');
  await page.keyboard.press('Control+e');
  await classRows(page).filter({hasText: 'LeakedSession×10000'}).waitFor();
  const file = await save(page, () => page.keyboard.press('Control+s'));
  await load(page, file.name, file.buffer);
  await profileRow(page, /Heap-.*MB/).waitFor();

  // The same steps on both rows: "Heap-" is the file just loaded, "Snapshot 1" the recording it
  // was saved from. Allocation stacks must therefore survive saving and loading.
  for (const title of ['Heap-', 'Snapshot 1']) {
    await profileRow(page, title).click();
    await choose(page, 'Perspective', 'Allocation');
    await rowsOf(page, 'liveCount').filter({hasText: 'leakSessions'}).first().locator('.size-column').click();
    await classRows(page).filter({hasText: 'LeakedSession'}).click();
    await page.keyboard.press('ArrowRight');
    await classRows(page).filter({hasText: '@'}).first().locator('.distance-column').click();
    await page.getByRole('tab', {name: 'Allocation stack'}).click();
    await expect
      .poll(() => textsOf(page.locator('.stack-frame').first()))
      .toEqual([expect.stringMatching(/^leakSessions .*main.js:9$/)]);
  }
  expect(problems).toEqual([]);
});

test('a sampling profile names the allocating function and counts its recursion once', async () => {
  const {node, page, problems} = await openOnNode();
  await start(page, 'Allocation sampling');
  // Fails until the process samples.
  await vi.waitFor(() => node.send('HeapProfiler.getSamplingProfile'));
  await node.evaluate('allocateDeeply()');
  await button(page, 'Stop').click();
  const first = rowsOf(page, 'self').first();
  await first.waitFor();
  const file = await save(page, () => page.keyboard.press('Control+s'));

  type ProfileNode = {callFrame: {functionName: string}; selfSize: number; children: ProfileNode[]};
  // Adds up the sizes of `recurse` and of all that it calls, each node once. If an outer call has
  // 100 bytes of its own and the inner one 50, the sum is 150; adding the totals of both calls
  // would give 150 + 50 = 200.
  const sum = (node: ProfileNode, inside = false): number => {
    const counts = inside || node.callFrame.functionName === 'recurse';
    return node.children.reduce((total, child) => total + sum(child, counts), counts ? node.selfSize : 0);
  };
  const bytes = sum(JSON.parse(String(file.buffer)).head);
  expect(await first.locator('.function-column').innerText()).toMatch(/^recurse/);
  // Accepts the number with or without separators for the thousands.
  expect(await first.locator('.total-column').getAttribute('aria-label')).toMatch(
    new RegExp(`^${bytes.toLocaleString('en-US')} bytes|^${bytes} bytes`),
  );

  // The view mode is chosen before the file is loaded, and the loaded profile is then expected to
  // open as a chart.
  await choose(page, 'Profile view mode', 'Chart');
  await load(page, file.name, file.buffer);
  await profileRow(page, /Heap-.*Loaded/).waitFor();
  await page.locator('#cpu-flame-chart').waitFor();
  await page.keyboard.press('Control+f');
  await page.keyboard.type('recurse');
  // One match for each depth from 5 down to 0.
  await page.getByText('1 of 6').waitFor();
  expect(problems).toEqual([]);
});

test('what the target refuses is a failure in its row, and can be tried again', async () => {
  const {page, problems} = await workbench.open('rn_keldra', '/cdp/welcome', panel);
  const failures = profileRow(page, 'Failed');
  // Runs on over all types, so each attempt must add a row while the earlier failures stay: the
  // sixth attempt waits for the row with index 5.
  let count = 0;
  for (const type of ['Heap snapshot', 'Allocations on timeline', 'Allocation sampling']) {
    for (let attempt = 0; attempt < 2; attempt++) {
      await start(page, type, type === 'Heap snapshot' ? 'Take snapshot' : 'Start');
      await failures.nth(count++).waitFor();
    }
  }
  // The last attempt was a sampling, so its message is on view; the first row belongs to a heap
  // snapshot and has to be selected for its own.
  await page.getByText('The target did not start sampling.').waitFor();
  await failures.first().click();
  await page.getByText('The target did not deliver a heap snapshot.').waitFor();
  expect(problems).toEqual([]);
});

test('a refused list of detached elements is a failure, not an empty list', async () => {
  const {page, problems} = await workbench.open('rorezuvu_app', '/cdp/welcome', panel);
  await start(page, 'Detached elements', 'Take snapshot');
  await profileRow(page, 'Failed').waitFor();
  await page.getByText('The target did not list its detached elements.').waitFor();
  expect(problems).toEqual([]);
});

test('a damaged file gives the failure dialog, ends its workers and blocks no later load', async () => {
  const {page, problems} = await workbench.open('rn_keldra', '/cdp/welcome', panel);
  // A small valid snapshot. Without its last five characters it serves as the cut file, and whole
  // as the proof at the end that loading still works.
  const whole = snapshotText({root: {edges: ['Thing']}, Thing: {size: 8}});
  const damaged = [
    ['cut.heapsnapshot', whole.slice(0, -5), 'Incomplete JSON'],
    ['other.heaptimeline', '{"a": 1}', 'Snapshot token not found'],
    ['other.heapprofile', '{"head": {}}', 'The file holds no sampling heap profile.'],
    ['empty.heapprofile', '', 'JSON'],
  ];
  await button(page, 'Load profile').waitFor();
  for (const [name, content, reason] of damaged) {
    await load(page, name, content);
    await page.getByText(new RegExp(`^Reason: .*${reason}`)).waitFor();
    await page.keyboard.press('Escape');
    // The failed load must leave no worker running, and the next line checks that it leaves no row
    // either.
    await expect.poll(() => page.workers().length).toBe(0);
    expect(await profileRow(page, name.split('.')[0]).count()).toBe(0);
  }
  await load(page, 'whole.heapsnapshot', whole);
  await classRows(page).filter({hasText: 'Thing'}).waitFor();
  // A snapshot that is loaded keeps its worker until it is deleted, so this is the other way for
  // the count to return to zero.
  await profileRow(page, 'whole').press('Delete');
  await button(page, 'Load profile').waitFor();
  await expect.poll(() => page.workers().length).toBe(0);
  expect(problems).toEqual([]);
});

test('the live heap profile lists the script that holds memory', async () => {
  const {node, page, problems, runAction} = await openOnNode({panel: 'console', experiments: ['live-heap-profile']});
  await runAction('live-heap-profile.toggle-recording');
  // Each attempt allocates again, because a sampling profile may miss a single burst, and objects
  // made before the recording began would not be in it.
  await expect
    .poll(
      async () => {
        await node.evaluate('leakSessions(2000)');
        return (await textsOf(rowsOf(page, 'isolates')))[0] ?? '';
      },
      {interval: 500},
    )
    .toMatch(/^[\d,]+kB 1 .*main\.js$/);
  // A double click on the row leads to the script's source.
  await rowsOf(page, 'isolates').first().dblclick();
  await page.locator('.cm-content', {hasText: 'leakSessions'}).waitFor();
  expect(problems).toEqual([]);
});
