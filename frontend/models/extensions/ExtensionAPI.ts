import apiSource from 'virtual:extension-api';
import type {ExtensionDescription} from './protocol.ts';

type TestHook = (...args: never[]) => void;

/** The script that a host runs in each page of an extension, with an id of that page. */
export function buildExtensionAPIInjectedScript(
  description: ExtensionDescription,
  tabId: string | null,
  themeName: string,
  keysToForward: number[],
  testHook: TestHook = () => {},
): string {
  const values = [description, tabId, themeName, keysToForward].map(value => JSON.stringify(value ?? null)).join(',');
  return `(function(injectedScriptId){ (${apiSource})(${values},${testHook}, injectedScriptId);})`;
}
