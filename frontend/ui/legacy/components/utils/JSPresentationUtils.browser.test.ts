/*
 * Tests the stack trace preview from its rows to the table on the page: headings between
 * asynchronous parts, the folding of ignore-listed frames and the number of redraws. The tests
 * feed made-up call frames to the builders. Those that need links with real places first install a
 * mapping from script ids to files, and then wait, because the links learn their places only after
 * they are built.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {createBindings} from '#testing/bindings.ts';
import {setUpPage} from '#testing/page.ts';
import {createTarget} from '#testing/targets.ts';
import {MemoryProject} from '#testing/workspace.ts';
import {buildStackTracePreviewContents, buildStackTraceRows} from './JSPresentationUtils.ts';
import {Linkifier} from './Linkifier.ts';

let target: Target;

beforeEach(() => {
  setUpPage();
  registerModels();
  document.body.replaceChildren();
  target = createTarget().target;
});

/**
 * One name serves as function, script id and address, so that a row tells which frame it comes
 * from.
 */
const frames = (...names: string[]) =>
  names.map(name => ({functionName: name, scriptId: name, url: `${name}.js`, lineNumber: 0, columnNumber: 0}));

/** Scripts whose names begin with "lib" are ignored. */
function mapScripts(): void {
  const {debuggerWorkspaceBinding} = createBindings();
  const project = new MemoryProject();
  debuggerWorkspaceBinding.addSourceMapping({
    uiLocationToRawLocations: () => [],
    uiLocationRangeToRawLocationRanges: () => null,
    rawLocationToUILocation: ({scriptId}) => {
      const url = `https://a.test/${scriptId}.js`;
      // A script may be asked for more than once, so an existing file is used again.
      const file = project.uiSourceCodeForURL(url) ?? project.add(url);
      if (scriptId.startsWith('lib')) {
        file.markAsUnconditionallyIgnoreListed();
      }
      return file.uiLocation(1);
    },
  });
}

/** The rows that can be seen, as they read. */
function visibleRows(element: HTMLElement): string[] {
  // Nothing outside the document is visible, so the element has to be attached first.
  const rows = Array.from(element.shadowRoot!.querySelectorAll('tr')).filter(row => row.checkVisibility());
  // The toggles at the foot have no text content; their label is in a data attribute.
  return rows.map(row => row.textContent.trim() || row.querySelector('span')?.dataset['insertedText'] || '');
}

test('asynchronous parts have a heading; a part without frames has none', () => {
  // The part without frames still counts as the one before the last: that heading is a bare
  // "await" and names no function.
  const stackTrace = {
    callFrames: frames('a'),
    parent: {
      description: 'await',
      callFrames: frames('b', ''),
      parent: {callFrames: [], parent: {description: 'await', callFrames: frames('c')}},
    },
  };
  const rows = buildStackTraceRows(stackTrace, null, new Linkifier());
  expect(rows.map(row => ('link' in row ? row.functionName : `-- ${row.asyncDescription}`))).toEqual([
    'a',
    '-- await in a',
    'b',
    '(anonymous)',
    '-- await',
    'c',
  ]);
});

// The number counts the unfolded rows: app, lib1, lib2, the timer's heading and lib3 make 5. In
// the second case each frame is ignore-listed, so nothing is folded and no toggle shows.
test.each([
  [['app', 'lib1', 'lib2'], ['app @ app.js:2', 'Show ignore-listed frames'], 5],
  [['lib1', 'lib2'], ['lib1 @ lib1.js:2', 'lib2 @ lib2.js:2', '-- timer', 'lib3 @ lib3.js:2'], 4],
  [['app'], ['app @ app.js:2', 'Show ignore-listed frames'], 3],
])("of %j, what is the developer's own shows", async (names, shown, all) => {
  mapScripts();
  const linkifier = new Linkifier();
  const {element} = buildStackTracePreviewContents(target, linkifier, {
    stackTrace: {callFrames: frames(...names), parent: {description: '-- timer', callFrames: frames('lib3')}},
  });
  document.body.append(element);
  await vi.waitFor(() => expect(visibleRows(element)).toEqual(shown));
  // A click by code reaches a hidden toggle as well, which the second case relies on.
  const toggle = (row: string) => element.shadowRoot!.querySelector<HTMLElement>(`${row} span`)?.click();
  toggle('.show-all-link');
  const rows = visibleRows(element);
  expect(rows.filter(row => row !== 'Show less')).toHaveLength(all);
  toggle('.show-less-link');
  expect(visibleRows(element)).toEqual(shown);
  linkifier.dispose();
});

test('many links that learn their places cost one redraw', async () => {
  mapScripts();
  const linkifier = new Linkifier();
  const redraw = vi.fn();
  const stackTrace = {callFrames: frames(...Array.from({length: 50}, (_, index) => `f${index}`))};
  const rows = buildStackTraceRows(stackTrace, target, linkifier, false, redraw);
  await vi.waitFor(() => expect(redraw).toHaveBeenCalled());
  // Longer than two redraw intervals of 100 ms, so that a second redraw would have happened by
  // now.
  await new Promise(resolve => setTimeout(resolve, 250));
  expect(redraw.mock.calls).toEqual([[rows]]);
  linkifier.dispose();
});
