import {accessSync, constants} from 'node:fs';
import {delimiter, join} from 'node:path';

const NAMES = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'microsoft-edge',
  'brave-browser',
];

/** @param {string} file */
function runs(file) {
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/**
 * Where a program with one of the names may lie.
 * @param {string[]} names
 */
const inPath = names =>
  (process.env.PATH ?? '')
    .split(delimiter)
    .filter(Boolean)
    .flatMap(folder => names.map(name => join(folder, name)));

/**
 * The browser in which tests show our own pages: Chromium's build without windows, which opens a page four times as
 * fast, or the users' browser where that build is not installed.
 * @returns {string | null}
 */
export function findWindowlessBrowser() {
  return (!process.env.WORKBENCH_BROWSER && inPath(['chromium-headless-shell']).find(runs)) || findBrowser();
}

/**
 * The Chromium-family browser to use: the one named by WORKBENCH_BROWSER, else the first installed one, else null.
 * @returns {string | null}
 */
export function findBrowser() {
  const {env, platform} = process;
  if (env.WORKBENCH_BROWSER) {
    return runs(env.WORKBENCH_BROWSER) ? env.WORKBENCH_BROWSER : null;
  }
  const candidates = [];
  if (platform === 'win32') {
    for (const root of [env.ProgramFiles, env['ProgramFiles(x86)'], env.LOCALAPPDATA]) {
      if (root) {
        candidates.push(
          join(root, 'Google/Chrome/Application/chrome.exe'),
          join(root, 'Microsoft/Edge/Application/msedge.exe'),
          join(root, 'Chromium/Application/chrome.exe'),
        );
      }
    }
  } else if (platform === 'darwin') {
    for (const name of ['Google Chrome', 'Chromium', 'Microsoft Edge', 'Brave Browser']) {
      candidates.push(`/Applications/${name}.app/Contents/MacOS/${name}`);
    }
  }
  candidates.push(...inPath(NAMES));
  return candidates.find(runs) ?? null;
}
