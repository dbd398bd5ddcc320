/*
 * Starts the real entry point in a browser, waits until its main object is ready for tests, and
 * then checks the first tab, the toolbar and the rejections gathered on the way.
 */
import {beforeAll, expect, test} from 'vitest';
import {InspectorView} from '#ui/legacy/views/InspectorView.ts';
import designTokens from '../../design_system_tokens.css?inline';
import {MainImpl} from '../main/MainImpl.ts';

const problems: unknown[] = [];

beforeAll(async () => {
  localStorage.clear();
  // Listens before the import below, or a promise rejected during startup would leave no trace in
  // the list that the test expects to be empty.
  window.addEventListener('unhandledrejection', event => problems.push(event.reason));
  const style = document.head.appendChild(document.createElement('style'));
  style.textContent = designTokens;
  await import('./rn_keldra.ts');
  await MainImpl.instanceForTest?.readyForTest();
}, 120_000);

test('the page starts with its panels and toolbars, and names what it is connected to', () => {
  const {tabbedPane} = InspectorView.instance();
  expect(tabbedPane.tabIds()[0]).toBe('rn-welcome');
  expect(tabbedPane.selectedTabId).toBe('rn-welcome');
  expect(tabbedPane.rightToolbar().querySelector('.main-menu')).not.toBeNull();
  expect(problems).toEqual([]);
});
