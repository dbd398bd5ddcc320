/*
 * Checks targets attached to a real page and a real Node process: one follows a reload, the other
 * a debugger step.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {DebuggerModel} from '#core/sdk/debugger/DebuggerModel.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {attachToNode, attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {registerModels} from './registerModels.ts';

beforeEach(() => {
  createSettings();
  registerModels();
});

test('the frames of a real page follow its reload', async () => {
  const {target, page} = await attachToPage({'index.html': '<title>First</title>', 'inner.html': 'inner'});
  const model = target.model(ResourceTreeModel)!;
  // The file changes only after attaching, so the new title and the inner frame can come from
  // nothing but the reload.
  await page.setFile('index.html', '<title>Second</title><iframe src="inner.html"></iframe>');
  model.reloadPage();
  await vi.waitFor(() => expect(model.frames().map(({url}) => url)).toEqual([page.url, `${page.origin}/inner.html`]));
  expect(await page.evaluate('document.title')).toBe('Second');
});

test('a real Node process waits at its first statement and steps from there', async () => {
  const {target, node} = await attachToNode('globalThis.step = 1;\nstep = 2;\nstep = 3;');
  const model = target.model(DebuggerModel)!;
  model.stepOver();
  await model.once('DebuggerPaused');
  expect(model.callFrames?.[0].location().lineNumber).toBe(1);
  expect(await node.evaluate('step')).toBe(1);
});
