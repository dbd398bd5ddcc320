/*
 * Checks the origin and title that chat contexts report for elements of a real page and for call
 * trees of a parsed trace.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {experiments} from '#core/root/Runtime.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {AICallTree} from '#panels/timeline/utils/AICallTree.ts';
import {nodeOf} from '#testing/domNodes.ts';
import {setUpPage} from '#testing/page.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {complete, PAGE_URL, pageStart, parseTrace, samples} from '#testing/traces.ts';
import {CallTreeContext} from './CallTreeContext.ts';
import {NodeContext} from './NodeContext.ts';

beforeEach(() => {
  setUpPage();
  registerModels();
  vi.spyOn(experiments, 'isEnabled').mockReturnValue(false);
});

test('an element has the origin of its document, and a label without the marks of agents', async () => {
  const {target, page} = await attachToPage({
    'index.html': '<p id="a" class="big ai-style-change-1"></p><iframe id="f" srcdoc="<b>x</b>"></iframe>',
  });
  const context = new NodeContext(await nodeOf(target, 'a'));
  expect(context.getOrigin()).toBe(page.origin);
  // The class "ai-style-change-1" is on the element, too, but getTitle passes it as hidden, so
  // that the label ends with ".big".
  expect((context.getTitle() as HTMLElement).shadowRoot?.querySelector('button')?.textContent).toBe('p#a.big');
  const inFrame = new NodeContext(await nodeOf(target, 'f.contentDocument.body'));
  // Without an earlier origin the context is allowed, as it is for its own origin; a foreign one
  // is refused.
  expect([undefined, page.origin, 'https://else.where'].map(origin => context.isOriginAllowed(origin))).toEqual([
    true,
    true,
    false,
  ]);
  // The srcdoc frame has an "about:" address, so getOrigin climbs to the page that contains it.
  expect(inFrame.getOrigin()).toBe(page.origin);
});

test('a call has the origin of its script, or one of its own', async () => {
  const trace = await parseTrace([
    pageStart(),
    complete('FunctionCall', 1000, 1000),
    complete('Layout', 3000, 1000),
    complete('Layout', 5000, 1000),
    samples([
      [1100, 'main'],
      [2000, '(idle)'],
    ]),
  ]);
  // Entries without a call tree give an empty array, which flatMap drops.
  const contexts = trace.Renderer.allTraceEntries.flatMap(entry => {
    const callTree = AICallTree.fromEvent(entry, trace);
    return callTree ? new CallTreeContext(callTree) : [];
  });
  // Only the sampled call "main" has a script. The others get an origin ending in their start
  // time, so that the layouts at 3000 and 5000 differ.
  expect(contexts.map(context => `${context.getTitle()} ${context.getOrigin()}`)).toEqual([
    'Function call FunctionCall_10_11_1000',
    `main ${new URL(PAGE_URL).origin}`,
    'Layout Layout_10_11_3000',
    'Layout Layout_10_11_5000',
  ]);
});
