import {beforeAll, expect, test} from 'vitest';
import {Settings} from '#core/common/Settings.ts';
import {ActionRegistry} from '#ui/legacy/ActionRegistry.ts';
import {InspectorView} from '#ui/legacy/InspectorView.ts';
import designTokens from '../../design_system_tokens.css?inline';
import {MainImpl} from '../main/MainImpl.ts';

const sources = import.meta.glob<string>(['/frontend/**/*.ts', '!**/*.test.ts', '!/frontend/testing/**'], {
  query: '?raw',
  import: 'default',
});

const ONLY_IN_OTHER_HOSTS = /^main\.zoom-|^explain\./;
const problems: unknown[] = [];

beforeAll(async () => {
  localStorage.clear();
  window.addEventListener('unhandledrejection', event => problems.push(event.reason));
  const style = document.head.appendChild(document.createElement('style'));
  style.textContent = designTokens;
  await import('./rn_keldra.ts');
  await MainImpl.instanceForTest?.readyForTest();
});

test('the page starts with its panels and toolbars, and names what it is connected to', () => {
  const {tabbedPane} = InspectorView.instance();
  expect(tabbedPane.tabIds()[0]).toBe('rn-welcome');
  expect(tabbedPane.selectedTabId).toBe('rn-welcome');
  expect(tabbedPane.rightToolbar().querySelector('.main-menu')).not.toBeNull();
  expect(problems).toEqual([]);
});

/** The files that the page loads, at once or later, with their text. */
async function reachableSources(entry: string): Promise<Map<string, string>> {
  const reached = new Map<string, string>();
  const follow = async (path: string): Promise<void> => {
    if (reached.has(path) || !sources[path]) {
      return;
    }
    reached.set(path, '');
    const text = await sources[path]();
    reached.set(path, text);
    const imports = text.matchAll(/(?:^import|^} from|^import .* from|import\()\s*'([^']+\.ts)'/gm);
    await Promise.all(
      [...imports].map(([, specifier]) => {
        const address = specifier.startsWith('#') ? `/frontend/${specifier.slice(1)}` : specifier;
        return follow(new URL(address, `file://${path}`).pathname);
      }),
    );
  };
  await follow(entry);
  return reached;
}

test('every setting and action that the page names is registered', async () => {
  const reached = await reachableSources('/frontend/entrypoints/rn_keldra/rn_keldra.ts');
  expect(reached.size).toBeGreaterThan(100);
  const missing: string[] = [];
  for (const [path, text] of reached) {
    for (const [, name] of text.matchAll(/\bmoduleSetting(?:<[^(]*>)?\(\s*'([^']+)'/g)) {
      if (!Settings.instance().moduleSettings.has(name)) {
        missing.push(`${path}: setting ${name}`);
      }
    }
    const naming =
      /\b(?:getAction|createActionButton|createLongPressActionButton|appendAction|actionId:)\(?\s*'([^']+)'/g;
    for (const [, id] of text.matchAll(naming)) {
      if (!ActionRegistry.instance().hasAction(id) && !ONLY_IN_OTHER_HOSTS.test(id)) {
        missing.push(`${path}: action ${id}`);
      }
    }
  }
  expect(missing).toEqual([]);
}, 60_000);
