/*
 * Splits the tests into three projects by folder and file name. Their groups run one after
 * another, lowest groupOrder first: program, then browser, then node. A project takes no options
 * from its neighbours, so shared ones, such as the PATIENCE poll timeout and the setup file
 * waitPatiently.ts, are repeated in each and have to be changed in each.
 */
import {playwright} from '@vitest/browser-playwright';
import {defineConfig} from 'vitest/config';
import {PATIENCE} from './frontend/testing/patience.mjs';
import {launcherCommand} from './frontend/testing/real/Launcher.ts';
import packageFile from './package.json' with {type: 'json'};
import {findWindowlessBrowser} from './scripts/browser.mjs';
import {plugins} from './scripts/plugins.ts';

/**
 * A null result becomes undefined, which leaves Playwright to choose its own browser.
 */
const executablePath = findWindowlessBrowser() ?? undefined;
// Named ahead, so that no test page is reloaded when a package is met for the first time.
const browserPackages = Object.keys(packageFile.devDependencies).filter(name =>
  /^(lit|json5|intl-messageformat|marked|acorn|culori|@codemirror\/(?!legacy-modes)|@lezer\/|@replit\/|@sanity\/)/.test(
    name,
  ),
);

export default defineConfig({
  test: {
    // One after another, and fewer at once where each test has browsers of its own: a crowded machine only times out.
    projects: [
      {
        plugins,
        test: {
          name: 'node',
          sequence: {groupOrder: 2},
          expect: {poll: {timeout: PATIENCE}},
          environment: 'node',
          testTimeout: 60_000,
          setupFiles: [
            'frontend/testing/quietPackages.ts',
            'frontend/testing/waitPatiently.ts',
            'frontend/testing/locale.ts',
          ],
          include: ['{app,frontend,scripts}/**/*.test.ts'],
          exclude: ['**/*.browser.test.ts', '**/node_modules/**'],
        },
      },
      {
        plugins,
        optimizeDeps: {
          include: [
            ...browserPackages,
            ...['clike', 'clojure', 'coffeescript', 'css', 'go', 'shell'].map(
              name => `@codemirror/legacy-modes/mode/${name}`,
            ),
            'css-tree/tokenizer',
            'third-party-web/nostats-subset.js',
            'wasmparser/dist/esm/WasmDis.js',
            'wasmparser/dist/esm/WasmParser.js',
            'lit/directive.js',
            'lit/directives/*.js',
            'lit/decorators.js',
            'lit/static-html.js',
          ],
        },
        test: {
          name: 'browser',
          sequence: {groupOrder: 1},
          maxWorkers: '75%',
          testTimeout: 60_000,
          expect: {poll: {timeout: PATIENCE}},
          include: ['frontend/**/*.browser.test.ts'],
          setupFiles: [
            'frontend/testing/quietPackages.ts',
            'frontend/testing/waitPatiently.ts',
            'frontend/testing/locale.ts',
          ],
          browser: {
            enabled: true,
            headless: true,
            connectTimeout: 180_000,
            commands: {launcher: launcherCommand},
            screenshotFailures: false,
            viewport: {width: 1280, height: 800},
            provider: playwright({
              launchOptions: {
                executablePath,
                // Without a language that has them, it writes no Chinese file names. Others choose other fonts.
                env: {...process.env, LC_ALL: 'C.UTF-8'},
                args: ['--disable-background-networking', '--disable-component-update', '--disable-quic'],
              },
            }),
            instances: [{browser: 'chromium'}],
          },
        },
      },
      {
        test: {
          name: 'program',
          sequence: {groupOrder: 0},
          maxWorkers: '75%',
          environment: 'node',
          setupFiles: ['frontend/testing/waitPatiently.ts'],
          include: ['tests/**/*.test.ts'],
          expect: {poll: {timeout: PATIENCE}},
          testTimeout: 120_000,
          hookTimeout: 120_000,
        },
      },
    ],
  },
});
