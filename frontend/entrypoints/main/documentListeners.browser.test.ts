/*
 * Checks that a click inside a Linkifier's shadow root reaches the host through the listener on
 * the window.
 */
import {expect, test, vi} from 'vitest';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {setUpPage} from '#testing/page.ts';
import {Linkifier} from '#ui/components/linkifier/Linkifier.ts';
import {addDocumentListeners} from './documentListeners.ts';

test('a link that a custom element draws opens its address', async () => {
  setUpPage();
  addDocumentListeners(document);
  const openInNewTab = vi.spyOn(InspectorFrontendHostInstance, 'openInNewTab').mockImplementation(() => {});
  const link = new Linkifier();
  link.data = {url: 'https://a.test/app.js', lineNumber: 3};
  document.body.append(link);
  // The anchor may not be drawn yet when the element is attached, so the click has to wait for it.
  await vi.waitFor(() => expect(link.shadowRoot?.querySelector('a')).toBeTruthy());
  link.shadowRoot?.querySelector('a')?.click();
  expect(openInNewTab.mock.calls).toEqual([['https://a.test/app.js']]);
});
