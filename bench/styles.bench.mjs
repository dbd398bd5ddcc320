/*
 * Measures how soon the styles pane is drawn once the inspected page has answered, and whether
 * cascades keep arriving after a quick run of selections. The Node side builds a page of buttons
 * under Bootstrap and a long list of custom properties, and opens it in a browser. selectButtons
 * then runs in a page of its own, connects to the inspected one by its address and drives a real
 * pane there. What it returns, a list of delays and a count of late answers, becomes the two
 * ratios of the result.
 */
import {readFileSync} from 'node:fs';
import {loadavg} from 'node:os';
import {openSite, startBrowser} from '../frontend/testing/real/launch.mjs';
import {runInPage} from './page.mjs';

const VARIABLES = 2000;
const BUTTONS = 60;
const BUDGET_MS = 150;

function site() {
  // Every fourth token refers to the next one, which is a plain colour: 4 refers to 5, and 5 % 4
  // is 1. So a chain has one link, and none points past the list, because the last index, 1999,
  // isn't a multiple of four.
  const variables = Array.from({length: VARIABLES}, (_, i) =>
    i % 4 ? `--token-${i}: hsl(${i % 360} 50% 50%);` : `--token-${i}: var(--token-${i + 1}, var(--bs-primary));`,
  );
  const buttons = Array.from({length: BUTTONS}, (_, i) => `<button id="b${i}" class="btn btn-primary">${i}</button>`);
  return {
    'framework.css': readFileSync(new URL(import.meta.resolve('bootstrap/dist/css/bootstrap.css')), 'utf8').replace(
      /\/\*# sourceMappingURL.*/,
      '',
    ),
    'tokens.css': `:root {\n${variables.join('\n')}\n}`,
    'index.html': `<!doctype html><link rel="stylesheet" href="framework.css"><link rel="stylesheet" href="tokens.css">
      <body class="container">${buttons.join('')}</body>`,
  };
}

/**
 * Selects the buttons of the inspected page in turn: first one by one, then as fast as a held key repeats.
 * @param {{root: string, address: string}} options
 */
async function selectButtons({root, address}) {
  const load = (/** @type {string} */ path) => import(`${root}${path}.ts`);
  const pause = (/** @type {number} */ ms) => new Promise(resolve => setTimeout(resolve, ms));
  await load('core/dom_extension/dom_extension');
  const settings = {'text-editor-indent': '  ', 'active-keybind-set': 'rorEzuvuDefault', 'user-shortcuts': []};
  (await load('testing/page')).setUpPage(settings);
  (await load('core/sdk/registerModels')).registerModels();
  const targetManager = (await load('core/sdk/target/TargetManager')).TargetManager.instance();
  const workspace = (await load('models/workspace/WorkspaceImpl')).WorkspaceImpl.instance();
  const resourceMapping = new (await load('models/bindings/ResourceMapping')).ResourceMapping(targetManager, workspace);
  (await load('models/bindings/CSSWorkspaceBinding')).CSSWorkspaceBinding.instance({
    forceNew: true,
    resourceMapping,
    targetManager,
  });
  const connection = new (await load('core/sdk/target/Connections')).WebSocketConnection(address, null);
  (await load('core/protocol_client/Connection')).Connection.setFactory(() => connection);
  const target = targetManager.createTarget('main', 'Main', (await load('core/sdk/target/Target')).Type.FRAME, null);
  const domModel = target.model((await load('core/sdk/dom/DOMModel')).DOMModel);
  const ids = await domModel.querySelectorAll((await domModel.requestDocument()).id, 'button');

  const model = new (await load('panels/elements/ComputedStyleModel')).ComputedStyleModel();
  const pane = new (await load('panels/elements/styles/StylesSidebarPane')).StylesSidebarPane(model);
  document.body.replaceChildren();
  pane.markAsRoot();
  pane.element.style.cssText = 'width: 400px; height: 100vh; overflow: auto';
  pane.show(document.body);

  /** @type {number[]} */
  const answers = [];
  const agent = target.cssAgent();
  const ask = agent.invoke_getMatchedStylesForNode.bind(agent);
  // Notes when each answer arrives, even a failed one, and passes the result on unchanged. The
  // original is bound above because it is called here without its agent.
  agent.invoke_getMatchedStylesForNode = (/** @type {object} */ request) =>
    ask(request).finally(() => answers.push(performance.now()));
  const {Context} = await load('ui/legacy/actions/Context');
  const {DOMNode} = await load('core/sdk/dom/DOMNode');
  const select = (/** @type {number} */ id) => Context.instance().setFlavor(DOMNode, domModel.nodeForId(id));
  // Starts to listen when it is called, so nothing may be awaited between a selection and this
  // call. Updates without matched styles are skipped. The timeout set inside the animation frame
  // runs after that frame's callbacks, so the time includes the pane's rendering.
  const drawn = async () => {
    while (!(await pane.once('StylesUpdateCompleted')).hasMatchedStyles) {}
    await new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)));
    return performance.now();
  };

  const delays = [];
  // Takes the first 16 ids out of the list, which leaves 44 of the 60 buttons for the fast run
  // below.
  for (const id of ids.splice(0, 16)) {
    select(id);
    // The latest answer is looked up only after the drawing is done, so the delay leaves out the
    // time that the inspected page took to answer.
    delays.push((await drawn()) - (answers.at(-1) ?? 0));
    await pause(400);
  }
  // Nothing waits for the pane here, so a selection can come before the previous one has been
  // answered.
  for (const id of ids) {
    await pause(30);
    select(id);
  }
  // Taken right after the last selection, so the answer for that last node counts as late, too.
  // The pause of a second below gives stragglers time to arrive before they are counted.
  const released = performance.now();
  await drawn();
  await pause(1000);
  // The first round loads modules.
  return {delays: delays.slice(1), late: answers.filter(time => time > released).length};
}

/** @type {import('./run.mjs').Measurement} */
export default async function measure() {
  const browser = await startBrowser({allowedOrigin: '*'});
  try {
    const inspected = await openSite(browser, site());
    const {delays, late} = await runInPage(selectButtons, {address: inspected.address}).finally(() => inspected.stop());
    // With the first of 16 delays gone, 15 remain, and index 7 is their middle.
    const median = delays.sort((a, b) => a - b)[delays.length >> 1];
    return [
      {
        name: `first screen of rules after the page's answer, to ${BUDGET_MS} ms`,
        ratio: median / BUDGET_MS,
        atMost: 1,
        detail: `${median.toFixed(0)} ms with ${VARIABLES} custom properties, at a load of ${loadavg()[0].toFixed(1)}`,
      },
      // When the key is released, one answer may be pending, and one more follows for the last node.
      {name: 'cascades that arrive after a held arrow key is released', ratio: late, atMost: 2},
    ];
  } finally {
    await browser.stop();
  }
}
