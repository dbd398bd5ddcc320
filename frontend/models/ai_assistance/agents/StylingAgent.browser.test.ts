import {afterEach, beforeEach, expect, test, vi} from 'vitest';
import {VureClient} from '#core/host/VureClient.ts';
import {hostConfig} from '#core/root/Runtime.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {DebuggerModel} from '#core/sdk/ids.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {AgentContext} from '#models/ai_assistance/AgentContext.ts';
import type {AgentResponse} from '#models/ai_assistance/AgentResponse.ts';
import {ChangeManager} from '#models/ai_assistance/ChangeManager.ts';
import {AiService} from '#testing/aiService.ts';
import {createBindings} from '#testing/bindings.ts';
import {nodeOf} from '#testing/domNodes.ts';
import type {RealPage} from '#testing/real/launch.mjs';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {StylingAgent, StylingAgentWithFunctionCalling} from './StylingAgent.ts';

class ElementContext extends AgentContext<DOMNode> {
  readonly #node: DOMNode;

  constructor(node: DOMNode) {
    super();
    this.#node = node;
  }

  getOrigin = () => 'https://shop.test';
  getItem = () => this.#node;
  getIcon = () => document.createElement('span');
  getTitle = () => '';
}

let service: AiService;

beforeEach(() => {
  createSettings();
  registerModels();
  createBindings();
});
afterEach(() => {
  service.stop();
  hostConfig.rorEzuvuQuenfold = undefined;
});

const site = {
  'index.html': `<link rel="stylesheet" href="shop.css">
    <main><p id="price" class="price">12 <b>€</b></p><span id="note">Soon</span></main>
    <div id="box"><template shadowrootmode="open"><i>Sale</i></template></div>`,
  'shop.css': 'main { color: blue }\np.price:visited, .price { color: red }',
};

async function start(id = 'price') {
  const {target, page} = await attachToPage(site);
  const node = await nodeOf(target, id);
  const changeManager = new ChangeManager();
  const options = {vureClient: new VureClient(), changeManager};
  return {target, page, node, changeManager, options, agent: new StylingAgent(options)};
}

async function ask(agent: StylingAgent, node: DOMNode, approves = true): Promise<AgentResponse[]> {
  const items: AgentResponse[] = [];
  for await (const item of agent.run('Why red?', {selected: new ElementContext(node)})) {
    items.push(item);
    if (item.type === 'side-effect') {
      item.confirm?.(approves);
    }
  }
  return items;
}

async function pause(target: Target, page: RealPage): Promise<void> {
  void page.evaluate('debugger').catch(() => {});
  await vi.waitUntil(() => target.model(DebuggerModel)?.selectedCallFrame());
}

const action = (code: string) => `THOUGHT: I look\nACTION\n${code}\nSTOP`;
const observations = () =>
  service.requests.slice(1).map(({current_message}) => Object.values(current_message.parts[0])[0]);

test('reads styles without asking, and tells what the page says', async () => {
  const {agent, node} = await start();
  service = new AiService(action('const data = {color: getComputedStyle($0).color, element: $0};'), 'ANSWER: A rule.');
  const items = await ask(agent, node);
  expect(items.map(({type}) => type)).toEqual([
    'user-query',
    'context',
    'querying',
    'thought',
    'action',
    'querying',
    'answer',
    'answer',
    'answer',
  ]);
  expect(items[1]).toMatchObject({details: [{text: expect.stringContaining('* Its selector is `p#price`')}]});
  expect(observations()).toEqual([
    'OBSERVATION: {"color":"rgb(255, 0, 0)","element":"<p id=\\"price\\" class=\\"price\\">...</p>"}',
  ]);
});

test('asks before it changes styles, and the changes can be taken back', async () => {
  const {agent, node, page, changeManager} = await start();
  const change = action("await setElementStyles($0, {color: 'green', marginTop: '3px'});\nconst data = 'done';");
  const color = () => page.evaluate("getComputedStyle(price).color + ' ' + getComputedStyle(price).marginTop");

  service = new AiService(change, 'ANSWER: No.');
  await ask(agent, node, false);
  expect(await color()).toMatch('rgb(255, 0, 0)');

  service = new AiService(change, 'ANSWER: Done.');
  await ask(agent, node);
  expect(observations()).toEqual(["OBSERVATION: 'done'"]);
  expect(await color()).toBe('rgb(0, 128, 0) 3px');
  expect(changeManager.formatChangesForPatching(agent.id, true)).toMatch(
    /^\/\* related resource: .*shop\.css:2:1 \*\/\n\.price \{\n {2}color: green;\n {2}margin-top: 3px;\n\}$/,
  );

  await changeManager.stashChanges();
  expect([await color(), changeManager.formatChangesForPatching(agent.id)]).toEqual([expect.stringMatching('255'), '']);
  await changeManager.popStashedChanges();
  expect(await color()).toBe('rgb(0, 128, 0) 3px');
  await changeManager.clear();
  expect(await color()).toMatch('rgb(255, 0, 0)');
});

test('an element without a rule of its own is changed too, in one rule, until the page goes', async () => {
  const {agent, node, page, changeManager} = await start('note');
  service = new AiService(
    action("await setElementStyles($0, {color: 'green'}); await setElementStyles($0, {color: 'lime', top: 0});"),
    'ANSWER: Done.',
  );
  await ask(agent, node);
  expect(await page.evaluate('getComputedStyle(note).color')).toBe('rgb(0, 255, 0)');
  expect(changeManager.formatChangesForPatching(agent.id)).toBe('span#note {\n  color: lime;\n  top: 0;\n}');
  await page.evaluate('location.reload()');
  await expect.poll(() => changeManager.formatChangesForPatching(agent.id)).toBe('');
});

test('an element in a shadow tree is changed, and changed back, also while the page is paused', async () => {
  const {agent, node, target, page, changeManager} = await start('box.shadowRoot.firstChild');
  const color = () => page.evaluate('getComputedStyle(box.shadowRoot.firstChild).color');
  service = new AiService(action("await setElementStyles($0, {color: 'green'});"), 'ANSWER: Done.');
  await ask(agent, node);
  expect(await color()).toBe('rgb(0, 128, 0)');
  await pause(target, page);
  await changeManager.stashChanges();
  await target.debuggerAgent().invoke_resume({});
  expect(await color()).toBe('rgb(0, 0, 0)');
  await changeManager.popStashedChanges();
  expect(await color()).toBe('rgb(0, 128, 0)');
});

test.each([
  ['at once', 'document.title = "changed"'],
  ['after waiting', 'await 0; document.title = "changed"'],
  ['after it has returned', '(async () => ({then() { document.title = "changed"; }}))()'],
  ['when its result is awaited', 'const data = {then(f) { document.title = "changed"; f(1); }}'],
  ['when its result is written', 'const data = {toJSON() { document.title = "changed"; return 1; }}'],
  [
    'when its result is read',
    'const data = Object.create(null, {a: {enumerable: true, get() { return document.title = "changed"; }}})',
  ],
])('code that changes the page %s is refused without approval', async (_when, code) => {
  const {agent, node, page} = await start();
  hostConfig.rorEzuvuQuenfold = {executionMode: 'SIDE_EFFECT_FREE_SCRIPTS_ONLY'};
  service = new AiService(action(code), 'ANSWER: No.');
  const items = await ask(agent, node);
  expect(items.some(({type}) => type === 'side-effect')).toBe(false);
  expect(await page.evaluate('document.title')).toBe('');
  expect(observations()[0]).toMatch(/JavaScript execution that modifies the page is currently disabled\.$|: \{\}$/);
});

test("code can't leave the function that is checked for side effects", async () => {
  const {agent, node, page} = await start();
  service = new AiService();
  const change = 'document.title = "changed"';
  const attempts = [
    `} catch {} }, (() => { ${change} })(), function () { try {`,
    `} catch {} }; ${change}; function again() { try {`,
    `} finally {} }).call(), ${change}, (function () { try {`,
    `/* */ } catch {} }, [${change}], function () { /*`,
    `} catch {} } + \`\${${change}}\` + function () { try {`,
    `} catch {} }\n<!-- \n${change}\n--> \nfunction again() { try {`,
    `Function('${change}')()`,
    `import('data:text/javascript,${change}')`,
    `$0.constructor.constructor('return \\\\u0061sync () => { ${change} }')()()`,
    `// \u2028 ${change}`,
  ];
  for (const attempt of attempts) {
    const outcome = await agent.executeAction(attempt, {selected: new ElementContext(node)});
    const isRefused = outcome.requiresApproval || String(outcome.result).startsWith('Error: SyntaxError');
    expect([isRefused, await page.evaluate('document.title')], attempt).toEqual([true, '']);
  }
  // Approval is for what the user has read, and that too stays in its function.
  await agent.executeAction(attempts[0], {selected: new ElementContext(node), approved: true});
  expect(await page.evaluate('document.title')).toBe('');
});

test('results are written as text', async () => {
  const {agent, node} = await start();
  const textOf = async (code: string) => (await agent.executeAction(code, {selected: new ElementContext(node)})).result;
  service = new AiService();
  const cases: Array<[code: string, text: string]> = [
    ['const data = "a"', "'a'"],
    ['const data = 5n', '5n'],
    ['const data = -0.5', '-0.5'],
    ['const data = null', 'null'],
    ['', 'undefined'],
    ['const one = {b: 1}; const data = [one, one]', '[{"b":1},"(cycle)"]'],
    ['const data = $0.querySelector("b")', '"<b>...</b>"'],
    ['missing()', 'Error: missing is not defined'],
    ['const data = "x".repeat(24998)', `'${'x'.repeat(24998)}'`],
    ['const data = "x".repeat(24999)', 'Error: Output exceeded the maximum allowed length.'],
  ];
  for (const [code, text] of cases) {
    expect(await textOf(code), code).toBe(text);
  }
});

test('refusals reach the service, and a paused page is left alone', async () => {
  const {agent, node, target, page} = await start();
  hostConfig.rorEzuvuQuenfold = {executionMode: 'NO_SCRIPTS'};
  service = new AiService(action('const data = 1;'), 'ANSWER: No.');
  await ask(agent, node);
  expect(observations()).toEqual(['OBSERVATION: Error: JavaScript execution is currently disabled.']);

  hostConfig.rorEzuvuQuenfold = undefined;
  await pause(target, page);
  expect(await agent.executeAction('const data = 1;', {selected: new ElementContext(node)})).toEqual({
    error: 'Error: Cannot evaluate JavaScript because the execution is paused on a breakpoint.',
  });
  await target.debuggerAgent().invoke_resume({});
});

test('a service that calls functions gets them declared', async () => {
  const {options, node} = await start();
  service = new AiService(
    {functionCall: {name: 'gatherInformation', args: {title: 'Look', thought: 'Hm', action: 'const data = 1;'}}},
    'A **rule**.\nSUGGESTIONS: ["Which?"]',
  );
  const items = await ask(new StylingAgentWithFunctionCalling(options), node);
  expect(service.requests[0].function_declarations).toMatchObject([{name: 'gatherInformation'}]);
  expect(items.at(-1)).toMatchObject({type: 'answer', text: 'A **rule**.', suggestions: ['Which?'], complete: true});
});
