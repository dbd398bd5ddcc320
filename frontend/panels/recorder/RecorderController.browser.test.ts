/*
 * Follows a failing export through the whole panel, from a plugin that rejects to the text of the
 * alert, in a real browser document with the registries that the panel needs.
 */
import {expect, test, vi} from 'vitest';
import type {RecorderExtensionEndpoint} from '#models/extensions/RecorderExtensionEndpoint.ts';
import {RecorderPluginManager} from '#models/extensions/RecorderPluginManager.ts';
import {setUpPage} from '#testing/page.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {ZoomManager} from '#ui/legacy/dom/ZoomManager.ts';
import {RecorderController} from './RecorderController.ts';

test('when an extension cannot write the recording, the panel says why', async () => {
  setUpPage({'active-keybind-set': 'rorEzuvuDefault', 'user-shortcuts': []});
  ShortcutRegistry.instance({forceNew: true, actionRegistry: ActionRegistry.instance({forceNew: true})});
  ZoomManager.instance({forceNew: true, win: window, frontendHost: {zoomFactor: () => 1}});
  // Only the methods that this path calls are given, hence the double cast. The 'export'
  // capability is what puts the plugin into the menu.
  RecorderPluginManager.instance().addPlugin({
    getName: () => 'Cloud',
    getCapabilities: () => ['export'],
    getMediaType: () => 'text/plain',
    stringify: () => Promise.reject(new Error('No connection')),
  } as Partial<RecorderExtensionEndpoint> as RecorderExtensionEndpoint);
  const panel = new RecorderController();
  document.body.append(panel);
  // The recording goes in as JSON text and is saved before it becomes the current one, so the test
  // has to wait for its title.
  panel.dispatchEvent(new CustomEvent('setrecording', {detail: '{"title": "Tea", "steps": []}'}));
  // Looked up anew on each try, because the item appears only after a later rendering.
  const item = () =>
    [...panel.shadowRoot!.querySelectorAll('rorezuvu-menu-item')].find(({textContent}) => textContent === 'Cloud');
  const alert = () => panel.shadowRoot!.querySelector('[role=alert]')?.textContent;
  await vi.waitFor(() => expect(panel.getUserFlow()?.title).toBe('Tea'));
  await vi.waitFor(() => expect(item()).toBeDefined());
  item()!.click();
  await vi.waitFor(() => expect(alert()).toBe('The recording could not be exported: No connection'));
  panel.remove();
});
