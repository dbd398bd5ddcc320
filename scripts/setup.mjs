// Every npm script enters here. Node alone runs this file: it makes a fresh clone ready, then does what was asked.
import {spawn, spawnSync} from 'node:child_process';
import {createHash} from 'node:crypto';
import {once} from 'node:events';
import {existsSync, mkdirSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync} from 'node:fs';
import {dirname, join} from 'node:path';
import {fileURLToPath} from 'node:url';
import {findBrowser, findWindowlessBrowser} from './browser.mjs';
import {endGroupWithParent, onParentEnd, runGroup} from './processGroup.mjs';
import {requireNode} from './requireNode.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));
const windows = process.platform === 'win32';
const [command, ...args] = process.argv.slice(2);
const paths = args.filter(arg => existsSync(join(root, arg)));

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
  if (!WORKBENCH_BROWSER) {
    installForSystem(['chromium', 'fonts-noto-cjk', ...(forTests ? ['chromium-headless-shell'] : [])]);
  }
  if (!findBrowser()) {
    console.error(
      WORKBENCH_BROWSER
        ? `WORKBENCH_BROWSER names no program: ${WORKBENCH_BROWSER}`
        : 'No Chromium-family browser found. Install Chromium, Google Chrome or Microsoft Edge, or name one in WORKBENCH_BROWSER.',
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

/** What is built, each with a file of its result and what it is made from. */
const BUNDLES = [
  {config: 'vite.config.ts', result: 'app/frontend-dist/rn_keldra.html', sources: ['frontend', 'scripts']},
  {
    config: 'vite.program.config.ts',
    result: 'app/dist/main.js',
    sources: ['app/src', 'scripts/browser.mjs', 'scripts/requireNode.mjs', 'package.json'],
  },
  // After the program, whose build empties their folder.
  {
    config: 'vite.pages.config.ts',
    result: 'app/dist/pages',
    sources: ['app/src', 'frontend/design_system_tokens.css'],
  },
];
/** The page for test scripts, without which the program is complete. It lies in the folder of the inspector's pages. */
const HARNESS = {
  config: 'vite.harness.config.ts',
  result: 'app/frontend-dist/integration_test_runner.html',
  sources: ['frontend', 'scripts'],
};

/**
 * Builds what is missing or older than its sources.
 * @param {{force?: boolean, withHarness?: boolean}} [options] `force` builds all.
 */
function build({force = false, withHarness = false} = {}) {
  for (const {config, result, sources} of withHarness ? [...BUNDLES, HARNESS] : BUNDLES) {
    const stamp = join(root, '.cache/built', config);
    const built = existsSync(join(root, result)) ? (statSync(stamp, {throwIfNoEntry: false})?.mtimeMs ?? 0) : 0;
    if (!force && built > newest([...sources, config, 'package-lock.json'].map(path => join(root, path)))) {
      continue;
    }
    rmSync(stamp, {force: true, recursive: true});
    must(tool('vite'), ['build', '--logLevel', 'warn', '--config', config]);
    mkdirSync(dirname(stamp), {recursive: true});
    writeFileSync(stamp, '');
  }
}

/** Types, linter, texts, and code that nothing uses. */
function check() {
  must(tool('tsc'), []);
  // One wrong import can close dozens of cycles, which would hide the message about the import itself.
  must(tool('biome'), ['check', '--error-on-warnings', '--skip=suspicious/noImportCycles', '.']);
  must(tool('biome'), ['lint', '--error-on-warnings', '--only=suspicious/noImportCycles', '.']);
  must(process.execPath, ['scripts/locales.mjs']);
  must(tool('knip'), []);
}

/** What a real browser records differs from run to run, so a whole run tries a failed test up to twice more. */
async function runTests() {
  const options = ['--reporter=default', '--reporter=./scripts/testSummary.mjs'];
  if (!paths.length && !args.some(arg => arg.startsWith('--retry'))) {
    options.push('--retry=2');
  }
  return (await start(tool('vitest'), ['run', ...options, ...args], 'inherit')).status ?? 1;
}

/** Whether there are tests to run. Arguments that are no paths may still be parts of some. */
async function findsTests() {
  if (!args.length || paths.length) {
    return true;
  }
  const {status, output} = await start(tool('vitest'), ['list', '--filesOnly', ...args]);
  return status !== 0 || output.trim() !== '';
}

async function test() {
  if (!(await findsTests())) {
    console.error(`No test file matches ${args.join(' ')}`);
    return 1;
  }
  provideBrowser(true);
  if (!paths.length) {
    check();
  }
  // The frontend's own tests run on its sources.
  if (!paths.length || paths.some(path => !path.startsWith('frontend'))) {
    provideDisplay();
    build({withHarness: !paths.length || paths.some(path => 'tests/harness.test.ts'.startsWith(path))});
  }
  return paths.length ? testPaths() : runTests();
}

/**
 * Formats the files in question and runs their tests at once. Types and the linter's rules are checked meanwhile.
 */
async function testPaths() {
  run(tool('biome'), ['check', '--write', '--linter-enabled=false', '--log-level=error', ...paths]);
  const checks = [
    start(tool('tsc'), ['--incremental', '--tsBuildInfoFile', '.cache/types.tsbuildinfo']),
    // Import cycles need a look at every file. They are left to the whole check.
    start(tool('biome'), ['lint', '--error-on-warnings', '--skip=suspicious/noImportCycles', ...paths]),
  ];
  let status = await runTests();
  for (const check of checks) {
    const result = await check;
    if (result.status !== 0) {
      console.log(result.output);
      status ||= 1;
    }
  }
  return status;
}

/**
 * Runs a command beside others and gives what it says, unless that is shown at once.
 * @param {string} command
 * @param {string[]} args
 * @param {'pipe' | 'inherit'} [stdio]
 */
async function start(command, args, stdio = 'pipe') {
  const child = spawn(command, args, {cwd: root, shell: windows, stdio});
  let output = '';
  for (const stream of [child.stdout, child.stderr]) {
    stream?.on('data', data => (output += data));
  }
  const [status] = await once(child, 'close');
  return {status, output};
}

/** Signals to npm only end npm, so this process then gets one of its own. */
function endWithNpm() {
  if (process.env.npm_lifecycle_event === command) {
    onParentEnd(() => process.kill(process.pid, 'SIGTERM'));
  }
}

requireNode();
installPackages();
switch (command) {
  case 'start':
    provideBrowser(false);
    build();
    // Runs in this process, so that the program gets its signals.
    endWithNpm();
    await import(new URL('../app/dist/main.js', import.meta.url).href);
    break;
  case 'test':
    endWithNpm();
    // Tests start many programs and browsers. None may go on beside the next run when this one is ended.
    process.exit(await (windows ? test() : runGroup([process.argv[1], 'test-group', ...args])));
    break;
  case 'test-group':
    endGroupWithParent();
    process.exit(await test());
    break;
  case 'check':
    check();
    break;
  case 'build':
    build({force: true, withHarness: true});
    break;
  case 'dev':
    process.exit(run(tool('vite'), args));
    break;
  case 'bench':
    provideBrowser(true);
    build();
    process.exit(run(process.execPath, ['bench/run.mjs', ...args]));
    break;
  default:
    console.error(`Unknown command: ${command}`);
    process.exit(2);
}
