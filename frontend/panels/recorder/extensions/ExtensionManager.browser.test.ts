/*
 * Checks in a real browser how the registry of plugins, ExtensionManager and the view element work
 * together. The registry and the manager are singletons, so what one test registers is still there
 * in the next.
 */
import {expect, it, vi} from 'vitest';
import {RecorderPluginManager} from '#models/extensions/RecorderPluginManager.ts';
import {setUpPage} from '#testing/page.ts';
import {RecorderExtensionView} from '../components/RecorderExtensionView.ts';
import {ExtensionManager} from './ExtensionManager.ts';

it("tells an extension when its page is loaded and visible, and when it isn't any more", async () => {
  setUpPage();
  const registry = RecorderPluginManager.instance();
  const calls: string[] = [];
  const view = {
    id: 'a',
    title: 'Cloud',
    pagePath: 'data:text/html,Hello',
    onShown: () => calls.push('shown'),
    onHidden: () => calls.push('hidden'),
  };
  registry.registerView(view);
  const element = new RecorderExtensionView();
  element.descriptor = view;
  // The second round shows that a frame which was removed loads its page again and reports it
  // again.
  for (const _ of [1, 2]) {
    // Empties the array in place, because the callbacks of the view hold on to it.
    calls.length = 0;
    document.body.append(element);
    await vi.waitFor(() => expect(calls).toEqual(['shown']));
    element.remove();
    // Without waiting: the extension must hear of the removal before remove() returns.
    expect(calls).toEqual(['shown', 'hidden']);
  }
  expect(() => ExtensionManager.instance().getView('b')).toThrow('View not found');
});

it('announces all plugins whenever one comes or goes', () => {
  const updates: unknown[] = [];
  ExtensionManager.instance().addEventListener('extensionsUpdated', ({data}) => updates.push(data));
  const [a, b] = [{}, {}] as never[];
  const registry = RecorderPluginManager.instance();
  registry.addPlugin(a);
  registry.addPlugin(b);
  registry.removePlugin(a);
  // The events are looked at afterwards, so each needs a list of its own. A shared one would show
  // its last state three times.
  expect(updates).toEqual([[a], [a, b], [b]]);
});
