import {join} from 'node:path';
import type {Plugin} from 'vite';

const frontend = join(import.meta.dirname, '../frontend');
const RUNNER = 'legacy_test_runner/test_runner/test_runner';

/**
 * The page of the web-test harness. When built, the module that scenarios import passes on what the page has loaded: a
 * chunk of its own would split the code of all other pages.
 */
export function harnessPage(): Plugin {
  return {
    name: 'harness-page',
    config: () => ({build: {rollupOptions: {input: [join(frontend, 'integration_test_runner.html')]}}}),
    generateBundle() {
      const source = 'export const {TestRunner, _TestObserver, _executeTestScript} = globalThis.testRunnerModule;\n';
      this.emitFile({type: 'asset', fileName: `${RUNNER}.js`, source});
    },
    transformIndexHtml: (html, {server}) => (server ? html.replace(`${RUNNER}.js`, `${RUNNER}.ts`) : html),
  };
}
