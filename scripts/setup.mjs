// Every npm script enters here. Node alone runs this file: it makes a fresh clone ready, then does what was asked.
import {spawnSync} from 'node:child_process';
import {createHash} from 'node:crypto';
import {existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync} from 'node:fs';
import {join} from 'node:path';
import {fileURLToPath} from 'node:url';
import {findBrowser, findWindowlessBrowser} from './browser.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));
const windows = process.platform === 'win32';

/**
 * @param {string} command
 * @param {string[]} args
 * @param {import('node:child_process').SpawnSyncOptions} [options]
 */
function run(command, args, options) {
  const {status, signal, error} = spawnSync(command, args, {cwd: root, stdio: 'inherit', ...options});
  if (error) {
    console.error(`${command}: ${error.message}`);
  }
  return signal ? 1 : (status ?? 1);
}

/**
 * Runs a command and ends here with its status when it fails.
 * @param {string} command
 * @param {string[]} args
 */
function must(command, args) {
  const status = run(command, args);
  if (status !== 0) {
    process.exit(status);
  }
}

/**
 * An installed package's command.
 * @param {string} name
 */
const tool = name => join(root, 'node_modules/.bin', windows ? `${name}.cmd` : name);

function installPackages() {
  const stamp = join(root, 'node_modules/.installed');
  const wanted = createHash('sha256')
    .update(readFileSync(join(root, 'package-lock.json')))
    .digest('hex');
  if (existsSync(stamp) && readFileSync(stamp, 'utf8') === wanted) {
    return;
  }
  console.log('Installing packages …');
  must(windows ? 'npm.cmd' : 'npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error']);
  writeFileSync(stamp, wanted);
}

/**
 * Installs packages of the system where that needs no question: on Debian, as root.
 * @param {string[]} packages
 */
function installForSystem(packages) {
  if (process.platform === 'linux' && process.getuid?.() === 0 && existsSync('/usr/bin/apt-get')) {
    console.log(`Installing ${packages[0]} …`);
    const options = {env: {...process.env, DEBIAN_FRONTEND: 'noninteractive'}};
    run('apt-get', ['update', '-qq'], options);
    run('apt-get', ['install', '-y', '-qq', ...packages], options);
  }
}

/** @param {boolean} forTests Then there must be one, and a second one that is faster. */
function provideBrowser(forTests) {
  const {WORKBENCH_BROWSER} = process.env;
  const browser = findBrowser();
  if (
    forTests
      ? browser && (WORKBENCH_BROWSER || findWindowlessBrowser() !== browser)
      : browser || WORKBENCH_BROWSER === 'none'
  ) {
    return;
  }
  installForSystem(['chromium', 'fonts-noto-cjk', ...(forTests ? ['chromium-headless-shell'] : [])]);
  if (!findBrowser()) {
    console.error(
      'No Chromium-family browser found. Install Chromium, Google Chrome or Microsoft Edge, or name one in WORKBENCH_BROWSER.',
    );
    if (forTests) {
      process.exit(1);
    }
  }
}

/** The tests of the program's windows need a display that nobody looks at; without it they are skipped. */
function provideDisplay() {
  if (!['Xvfb', 'openbox', 'xdotool'].every(name => existsSync(join('/usr/bin', name)))) {
    installForSystem(['xvfb', 'openbox', 'xdotool']);
  }
}

/**
 * The newest change below the given paths, in milliseconds.
 * @param {string[]} paths
 * @returns {number}
 */
function newest(paths) {
  let time = 0;
  for (const path of paths) {
    const stat = statSync(path, {throwIfNoEntry: false});
    if (stat) {
      time = Math.max(
        time,
        stat.mtimeMs,
        stat.isDirectory() ? newest(readdirSync(path).map(name => join(path, name))) : 0,
      );
    }
  }
  return time;
}

/**
 * @param {boolean} force
 * @param {boolean} withHarness Whether also the page for test scripts, without which the program is complete.
 */
function build(force, withHarness) {
  const stamp = join(root, '.cache/built');
  const configs = ['vite.config.ts', 'vite.program.config.ts', 'vite.pages.config.ts'];
  const results = ['app/frontend-dist/rn_keldra.html', 'app/dist/main.js', 'app/dist/pages'];
  if (withHarness) {
    configs.push('vite.harness.config.ts');
    results.push('app/frontend-dist/integration_test_runner.html');
  }
  const sources = ['app/src', 'frontend', 'scripts', 'package-lock.json', ...configs];
  const complete = results.every(path => existsSync(join(root, path)));
  if (
    !force &&
    complete &&
    (statSync(stamp, {throwIfNoEntry: false})?.mtimeMs ?? 0) > newest(sources.map(path => join(root, path)))
  ) {
    return;
  }
  rmSync(stamp, {force: true});
  for (const config of configs) {
    must(tool('vite'), ['build', '--logLevel', 'warn', '--config', config]);
  }
  mkdirSync(join(root, '.cache'), {recursive: true});
  writeFileSync(stamp, '');
}

/** @param {string[]} paths What the linter looks at; everything if there are none, and then nothing may be unused. */
function check(paths) {
  must(tool('tsc'), []);
  must(tool('biome'), ['check', '--error-on-warnings', ...(paths.length ? paths : ['.'])]);
  if (!paths.length) {
    must(tool('knip'), []);
  }
}

/** @param {string[]} args */
function test(args) {
  const report = join(root, '.cache/tests.json');
  rmSync(report, {force: true});
  const status = run(tool('vitest'), [
    'run',
    '--reporter=default',
    '--reporter=json',
    `--outputFile.json=${report}`,
    ...args,
  ]);
  if (existsSync(report)) {
    const {numPassedTests, numFailedTests, numPendingTests} = JSON.parse(readFileSync(report, 'utf8'));
    console.log(
      `${numPassedTests} passed, ${numFailedTests} failed${numPendingTests ? `, ${numPendingTests} skipped` : ''}`,
    );
  }
  process.exit(status);
}

const [command, ...args] = process.argv.slice(2);
const paths = args.filter(arg => existsSync(join(root, arg)));
installPackages();
switch (command) {
  case 'start':
    provideBrowser(false);
    build(false, false);
    // Runs in this process, so that the program gets its signals. Signals to npm only end npm, so watch for that.
    if (process.env.npm_lifecycle_event === 'start') {
      const {ppid} = process;
      setInterval(() => process.ppid === ppid || process.kill(process.pid, 'SIGTERM'), 500).unref();
    }
    await import(new URL('../app/dist/main.js', import.meta.url).href);
    break;
  case 'test':
    provideBrowser(true);
    check(paths);
    // The frontend's own tests run on its sources.
    if (!paths.length || paths.some(path => !path.startsWith('frontend'))) {
      provideDisplay();
      build(false, !paths.length || paths.some(path => 'tests/harness.test.ts'.startsWith(path)));
    }
    test(args);
    break;
  case 'check':
    check(paths);
    break;
  case 'build':
    build(true, true);
    break;
  case 'dev':
    process.exit(run(tool('vite'), args));
    break;
  case 'bench':
    provideBrowser(true);
    build(false, false);
    process.exit(run(process.execPath, ['bench/run.mjs', ...args]));
    break;
  default:
    console.error(`Unknown command: ${command}`);
    process.exit(2);
}
