/*
 * Attaches to a page with six stylesheets and checks how style changes get into its files and out
 * again. Some tests go through the agent, with replies queued in the order in which the requests
 * will come; others write through the project directly to reach its limits. Settings and models
 * are set up before each test, ahead of openPage, which creates the workspace and attaches the
 * page.
 */
import {afterEach, beforeEach, expect, test, vi} from 'vitest';
import {VureClient} from '#core/host/VureClient.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {AgentProject} from '#models/ai_assistance/AgentProject.ts';
import {AiService} from '#testing/aiService.ts';
import {createBindings} from '#testing/bindings.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {PatchAgent} from './PatchAgent.ts';

let service: AiService;
beforeEach(() => {
  createSettings();
  registerModels();
  service = new AiService();
});
afterEach(() => service.stop());

/**
 * Six files are one more than a patch may change, which the test of the limits relies on.
 */
const sheets = ['a', 'b', 'c', 'd', 'e', 'f'];

/**
 * A sheet without a text of its own gets one red rule. The workspace learns of the files some time
 * after the page has loaded, so this waits until it has all six.
 */
async function openPage(texts: Record<string, string> = {}) {
  const {workspace} = createBindings();
  const {page} = await attachToPage({
    'index.html': sheets.map(name => `<link rel="stylesheet" href="${name}.css">`).join(''),
    ...Object.fromEntries(sheets.map(name => [`${name}.css`, texts[name] ?? `.${name} { color: red }\n`])),
  });
  const fileOf = (name: string) => workspace.uiSourceCodeForURL(`${page.origin}/${name}.css` as never);
  await vi.waitUntil(() => sheets.every(fileOf));
  return {fileOf: (name: string) => fileOf(name)!};
}

const call = (name: string, args = {}) => ({functionCall: {name, args}});

test('a style change gets into the file that the service finds, and can be taken out again', async () => {
  const {fileOf} = await openPage();
  // The queue serves two kinds of requests. The fourth and fifth replies are the new texts of
  // /b.css and /c.css, asked for while updateFiles runs; the others go to the main conversation.
  service.reply(
    call('listFiles'),
    call('searchInFiles', {query: '.B', caseSensitive: false}),
    call('updateFiles', {files: ['/b.css', '/c.css']}),
    {code: '.b { color: green }\n'},
    '```css\n.c { color: green }\n```',
    call('updateFiles', {files: ['/x.css']}),
    'Done.',
  );
  const agent = new PatchAgent({vureClient: new VureClient()});
  const {responses, processedFiles} = await agent.applyChanges('.b {\n  color: green;\n}');
  expect(responses.at(-1)).toMatchObject({type: 'answer', text: 'Done.'});
  expect(processedFiles).toEqual(['/b.css', '/c.css']);
  // Questions and rewrite requests have no functionResponse in their first part, so they map to an
  // empty list and drop out. Four outcomes remain.
  const outcomes = service.requests.flatMap(({current_message: {parts}}) =>
    'functionResponse' in parts[0] ? parts[0].functionResponse.response : [],
  );
  expect(outcomes).toMatchObject([
    {result: {files: expect.arrayContaining(['/', '/a.css', '/b.css'])}},
    {result: {matches: [{filepath: '/b.css', lineNumber: 0, columnNumber: 0, matchLength: 2}]}},
    {result: {success: true}},
    {success: false, error: 'Updating file /x.css failed. File does not exist. Only update existing files.'},
  ]);
  // The file was never opened, yet the service gets its text.
  expect(Object.values(service.requests[3].current_message.parts[0])[0]).toMatch(/\n===\n\.b \{ color: red \}\n\n$/);

  const file = fileOf('b');
  expect([file.workingCopy(), file.containsAiChanges()]).toEqual(['.b { color: green }\n', true]);
  // This reply came in a markdown fence. The fence is gone, and the text still ends with a
  // newline.
  expect(fileOf('c').workingCopy()).toBe('.c { color: green }\n');
  agent.project.revert();
  expect([file.workingCopy(), file.isDirty()]).toEqual(['.b { color: red }\n', false]);
});

test('a search that would take forever ends, and the page stays usable meanwhile', async () => {
  // The 48 dashes have no x after them, so (-+)+x tries a number of ways to split them that grows
  // exponentially.
  await openPage({a: `/* ${'-'.repeat(48)} */\n.a { color: red }\n`});
  const project = new AgentProject();
  // The line number counts from 0, and ^ matches at the start of a line, not just of the file. The
  // four characters are '.a {'.
  expect(await project.searchFiles(String.raw`^\.[A] \{`, false, true)).toEqual([
    {filepath: '/a.css', lineNumber: 1, columnNumber: 0, matchLength: 4},
  ]);

  let longestPause = 0;
  let last = performance.now();
  // A blocked page delays the next tick, so the longest gap between two ticks shows how long it
  // was stuck.
  const timer = setInterval(() => {
    longestPause = Math.max(longestPause, performance.now() - last);
    last = performance.now();
  }, 10);
  service.reply(call('searchInFiles', {query: '(-+)+x', caseSensitive: true, isRegex: true}), 'Done.');
  await new PatchAgent({vureClient: new VureClient()}).applyChanges('.a {}');
  clearInterval(timer);
  expect(service.requests[1].current_message.parts[0]).toMatchObject({
    functionResponse: {response: {error: expect.stringContaining('took longer than 5000 ms')}},
  });
  // This is well below the search's limit of 5000 ms, so a search that blocked the page until then
  // would fail here.
  expect(longestPause).toBeLessThan(2000);
});

test('a patch changes only so many files and lines', async () => {
  await openPage({f: ''});
  const files = new AgentProject();
  for (const name of sheets.slice(0, 5)) {
    await files.writeFile(`/${name}.css`, 'i {}');
  }
  await expect(files.writeFile('/f.css', 'i {}')).rejects.toThrow('Too many files changed');
  // Writing a file again doesn't count as another file, so this passes although five are already
  // changed.
  await files.writeFile('/a.css', 'b {}');
  expect(files.getWrittenFiles()).toHaveLength(5);
  // Takes the five files back, so that the next project starts from the original texts.
  files.revert();

  const lines = new AgentProject();
  // The limit lies between 199 and 200 newlines. It is shared by the files of a patch: after 199
  // in /f.css, one line in /a.css is too much.
  await expect(lines.writeFile('/f.css', '\n'.repeat(200))).rejects.toThrow('Too many lines changed');
  await lines.writeFile('/f.css', '\n'.repeat(199));
  await expect(lines.writeFile('/a.css', 'i {}')).rejects.toThrow('Too many lines changed');
});

test('what the user has edited stays when a patch is taken back', async () => {
  const {fileOf} = await openPage();
  const [before, after] = [fileOf('a'), fileOf('b')];
  await before.requestContentData();
  // One edit is made before the patch and one after it. Reverting has to bring back the first, not
  // the file's saved text, and must leave the second alone.
  before.setWorkingCopy('mine before');
  const project = new AgentProject();
  for (const path of ['/a.css', '/b.css']) {
    await project.writeFile(path, 'patched');
  }
  after.setWorkingCopy('mine after');
  project.revert();
  expect([before, after].map(file => file.workingCopy())).toEqual(['mine before', 'mine after']);
});
