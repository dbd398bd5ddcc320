/*
 * Opens each page with a suitable target, shows its registered views one after the other and
 * gathers errors, empty views and accessibility barriers into one list, which must be empty. A
 * second check reads the source files that a page can reach, collects the settings and actions
 * they name and asks the running page whether these are registered. Both rely on the registries
 * that the page exposes through `Main`, and on functions that are sent to the page and run there.
 */
import {existsSync, readFileSync} from 'node:fs';
import {dirname, join} from 'node:path';
import type Axe from 'axe-core';
import {expect, test} from 'vitest';
import type {MainImpl} from '#entrypoints/main/MainImpl.ts';
import {PAGES} from '../scripts/entryPages.ts';
import {connectApp} from './helpers/peers.ts';
import type {PageOptions} from './helpers/workbench.mjs';
import {workbenchForTests} from './helpers/workbenchForTests.ts';

/** Globals of the page, for the functions that run there. */
declare const Main: {Main: typeof MainImpl};
/**
 * Declarations only, with no value in the test process. Functions that use them are passed to the
 * page as source text, so they can't refer to variables of this module.
 */
declare const axe: typeof Axe;

const workbench = await workbenchForTests();

const startNode = () => workbench.startNode('setInterval(() => {}, 1000);', {waits: false});

/**
 * Functions rather than values, so that a target is started only by the case that needs it. Each
 * resolves to what `workbench.open` accepts as its target, with null for none.
 */
const TARGETS = {
  'a page': () => workbench.openSite('basic'),
  'a Node process': startNode,
  'a browser': async () => (await workbench.openSite('basic')).browserAddress,
  'a service worker': async () => {
    const site = await workbench.openSite('basic');
    await site.evaluate("navigator.serviceWorker.register('serviceWorker.js')");
    return site.addressOf('service_worker');
  },
  'an app': async () => {
    const app = await connectApp(workbench.program);
    // A log entry and a request that has started but not ended give the views something to show.
    app.log('started');
    app.report('http.request.started', {requestId: 'r1', url: 'https://a.test/', method: 'GET'});
    return `/cdp/${app.runtimeId}`;
  },
  nothing: async () => null,
};

const CASES: Array<[page: string, target: keyof typeof TARGETS]> = [
  ['rorezuvu_app', 'a page'],
  ['inspector', 'a page'],
  ['js_app', 'a Node process'],
  ['node_app', 'a browser'],
  ['worker_app', 'a service worker'],
  ['rehydrated_rorezuvu_app', 'nothing'],
  ['node_debugger_app', 'nothing'],
  ['rn_keldra', 'a Node process'],
  ['rn_keldra', 'an app'],
  ['rorezuvu_app', 'an app'],
];

/**
 * Stored lists whose entries have the wrong types: null, a number, an empty object and a nested
 * array. A view that reads an entry without checking it would raise an error.
 */
const DAMAGED_LISTS = Object.fromEntries(
  `adorner-settings ai-assistance-history-entries breakpoint-condition-history breakpoints collapsed-files console-history
  console-pins custom-emulated-device-list custom-network-conditions dom-breakpoints emulation.locations
  network-blocked-patterns persistent-highlight-setting previously-viewed-files recorder-recordings-ng
  resources-last-selected-element-path script-snippets skip-stack-frames-pattern standard-emulated-device-list
  user-shortcuts watch-expressions webauthn-authenticators xhr-breakpoints`
    .split(/\s+/)
    .map(name => [name, [null, 5, {}, [null]]]),
);

/** Pages that have no views of their own. */
const WITHOUT_VIEWS = ['device_mode_emulation_frame'];

/** Runs in the page: whether the view is on screen with a text, a control or a picture in it. */
function showsSomething(id: string): boolean {
  // Text counts only if something is left after trimming, so whitespace between elements isn't
  // content.
  const isContent = (element: Element) =>
    element.matches('input, select, textarea, button, canvas, img, svg, [contenteditable]') ||
    [...element.childNodes].some(node => node instanceof Text && node.data.trim());
  // Descends into children and shadow roots alike. Visibility is asked of each element that has
  // content, not of its ancestors, and one hit is enough.
  const hasContent = (element: Element): boolean =>
    (element.checkVisibility() && isContent(element)) ||
    [...element.children, ...(element.shadowRoot?.children ?? [])].some(hasContent);
  const {views} = Main.Main.registriesForTest();
  // There is one Console and one editor: while their panel is in front, their place in the drawer stays empty.
  const panels: Record<string, string> = {'console-view': 'console', 'sources.quick': 'sources'};
  // Accepts content in the view or in the panel that has taken its widget. A view without a widget
  // yet gives false, and `waitForFunction` asks again.
  return [id, panels[id] ?? id].some(viewId => {
    const widget = views.materializedWidget(viewId);
    return widget !== null && hasContent(widget.element);
  });
}

const ACCESSIBILITY_ENGINE = readFileSync('node_modules/axe-core/axe.min.js', 'utf8');
const ACCESSIBILITY_RULES = `aria-command-name aria-dialog-name aria-input-field-name aria-meter-name
  aria-progressbar-name aria-toggle-field-name aria-tooltip-name aria-treeitem-name aria-valid-attr-value button-name
  color-contrast input-button-name label link-name select-name`.split(/\s+/);

/** Runs in the page: dialogs and controls without a name, references to nothing and text that is hard to read. */
async function findBarriers(rules: string[]): Promise<string[]> {
  const {violations} = await axe.run(document, {runOnly: rules, resultTypes: ['violations']});
  return violations.flatMap(({id, nodes}) => nodes.map(({html}) => `${id}: ${html}`));
}

test('every page is among the cases', () => {
  // Compared as sets, since `rn_keldra` and `rorezuvu_app` occur in several cases. A page added to
  // `PAGES` fails here until it is given a case or listed as having no views.
  expect(new Set([...CASES.map(([page]) => page), ...WITHOUT_VIEWS])).toEqual(new Set(Object.keys(PAGES)));
});

type Case = [...(typeof CASES)[number], condition: string, options: PageOptions];

test.each<Case>([
  ...CASES.map(([page, target]): Case => [page, target, '', {}]),
  ['rorezuvu_app', 'a page', ' with damaged settings', {settings: DAMAGED_LISTS}],
  ['rorezuvu_app', 'a page', ' with the interface of the app page', {experiments: ['react-native-specific-ui']}],
  ['js_app', 'a Node process', ' with the interface of the app page', {experiments: ['react-native-specific-ui']}],
])(
  '%s on %s%s shows each of its views, without an error, to everybody',
  async (name, target, _condition, options) => {
    const {page, problems, showView} = await workbench.open(name, await TARGETS[target](), options);
    // `splice(0)` takes the problems out of the array that the workbench keeps filling. Emptying
    // that same array, instead of replacing it, lets each later problem be assigned to the view
    // during which it arose.
    const faults = problems.splice(0).map(problem => `at the start: ${problem}`);
    const ids = await page.evaluate(() => Main.Main.registriesForTest().viewIds);
    expect(ids).toContain('console');
    // Defines the global `axe`, which `findBarriers` needs, and so has to precede the loop.
    await page.evaluate(ACCESSIBILITY_ENGINE);
    // The list of threads has a place only where there are several.
    for (const id of ids.filter(id => id !== 'sources.threads' || target === 'a page')) {
      // A failure is noted instead of thrown, so the remaining views are still examined and one
      // run reports them all.
      await showView(id)
        .then(() => page.waitForFunction(showsSomething, id))
        .catch(error => problems.push(error.name === 'TimeoutError' ? 'it stays empty' : error.message));
      problems.push(...(await page.evaluate(findBarriers, ACCESSIBILITY_RULES)));
      faults.push(...problems.splice(0).map(problem => `${id}: ${problem}`));
    }
    expect(faults).toEqual([]);
  },
  240_000,
);

/** The files that a page loads, at once or later, with their text; but none of a panel that the page doesn't carry. */
function reachableSources(entry: string): Map<string, string> {
  const reached = new Map<string, string>();
  const follow = (path: string): void => {
    // For `frontend/panels/coverage/CoverageView.ts` this is `coverage`. The file is skipped if
    // that panel has a meta file which the lists of the page don't import; a panel without a meta
    // file counts as shared code.
    const panel = /^frontend\/panels\/(\w+)\//.exec(path)?.[1];
    const meta = `frontend/panels/${panel}/${panel}-meta.ts`;
    const isOfAnotherPage = !path.endsWith('-meta.ts') && existsSync(meta) && !lists.includes(`/${panel}-meta.ts`);
    if (reached.has(path) || isOfAnotherPage || !existsSync(path)) {
      return;
    }
    const text = readFileSync(path, 'utf8');
    // Recorded before its imports are followed, which ends the recursion where files import each
    // other.
    reached.set(path, text);
    // Matches static imports, the last line of those that span several lines, and dynamic ones; a
    // single line that begins with `import type` loads nothing and is left out.
    for (const [, specifier] of text.matchAll(
      /(?:^import|^} from|^import (?!type).* from|import\()\s*'([^']+\.ts)'/gm,
    )) {
      // `#ui/a.ts` becomes `frontend/ui/a.ts`; other specifiers are relative to the importing
      // file.
      follow(specifier.startsWith('#') ? `frontend/${specifier.slice(1)}` : join(dirname(path), specifier));
    }
  };
  // `follow` reads this variable, so it must be assigned before the first call below.
  const lists = [join(dirname(entry), 'registrations.ts'), 'frontend/entrypoints/shell/shell.ts']
    .map(path => readFileSync(path, 'utf8'))
    .join('');
  follow(entry);
  return reached;
}

/** Registered only with an experiment, or where the host or the page has what they need; those who name them ask first. */
const CONDITIONAL =
  /^main\.zoom-|^vavezo-theme-colors$|^explain\.|^sources\.add-folder-to-workspace$|live-heap-profile|^emulation\.(toggle-device-mode|show-device-outline)$/;

test.each(['rn_keldra', 'rorezuvu_app'])('every setting and action that %s names is registered', async name => {
  const reached = reachableSources(`frontend/entrypoints/${name}/${name}.ts`);
  // Guards against a search that finds next to nothing, with which the test would pass without
  // checking anything.
  expect(reached.size).toBeGreaterThan(100);
  if (name === 'rn_keldra') {
    // The page withdraws this view, and its actions go with it.
    reached.delete('frontend/panels/coverage/CoverageView.ts');
  }
  // Keeps the path with each name, so a failure tells where the name is used. Names that the same
  // file checks with `hasAction` may be missing.
  const named = (pattern: RegExp) =>
    [...reached].flatMap(([path, text]) =>
      [...text.matchAll(pattern)]
        .map(([, id]) => ({path, id}))
        .filter(({id}) => !CONDITIONAL.test(id) && !text.includes(`hasAction('${id}')`)),
    );
  const names = {
    settings: named(/\bmoduleSetting(?:<[^(]*>)?\(\s*'([^']+)'/g),
    actions: named(/\b(?:getAction|createActionButton|createLongPressActionButton|appendAction)\(\s*'([^']+)'/g),
  };
  const {page} = await workbench.open(name, null, {experiments: ['live-heap-profile']});
  const missing = await page.evaluate(names => {
    const {settings, actions} = Main.Main.registriesForTest();
    return [
      ...names.settings.filter(({id}) => !settings.moduleSettings.has(id)),
      ...names.actions.filter(({id}) => !actions.hasAction(id)),
    ];
  }, names);
  expect(missing).toEqual([]);
});
