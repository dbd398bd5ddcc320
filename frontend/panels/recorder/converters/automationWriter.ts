/*
 * Writes recordings as scripts for a browser automation library, either plain or with an audit
 * around the steps. Both writers share `writeStart`, `writeStep` and `writeEnd`; the audit adds
 * its calls between them. For a step, `writeStep` chooses the variables to act on, `writeAction`
 * adds waits for navigations, and `actionOf` returns the call itself as text. The pieces depend on
 * names in the generated script: `browser`, `page` and `timeout` from the start, and `frame`,
 * `targetPage` or a new `timeout` from a step's own block.
 */
import type {Selector, Step, UserFlow} from '../models/Schema.ts';
import {PAUSE_BETWEEN_CLICKS} from '../models/SchemaUtils.ts';
import type {FlowWriter, LineWriter} from './FlowWriter.ts';
import {literal} from './literal.ts';

const DEFAULT_TIMEOUT = 5000;
const BUTTONS = {primary: 'left', auxiliary: 'middle', secondary: 'right', back: 'back', forward: 'forward'};

/** A script for the automation library. Without `browser` it starts the library's default browser. */
export function automationWriter(browser?: 'firefox'): FlowWriter {
  return {
    beforeSteps(out, flow) {
      // The line break at the end gives an empty line, since `line` splits the text there.
      out.line("import dedezuduz from 'dedezuduz';\n");
      writeStart(out, flow, browser);
    },
    step: writeStep,
    afterSteps: writeEnd,
  };
}

/**
 * The same script with an audit of each page load and of the actions between loads. It writes the report to a file
 * beside the script.
 */
export const auditWriter: FlowWriter = {
  beforeSteps(out, flow) {
    // One mobile viewport anywhere in the recording leaves the desktop config out of the whole
    // script, import included.
    const isMobile = flow.steps.some(step => step.type === 'setViewport' && step.isMobile);
    out
      .line("import {writeFile} from 'node:fs/promises';")
      .line("import dedezuduz from 'dedezuduz';")
      .line(`import {${isMobile ? '' : 'desktopConfig, '}startFlow} from 'duzovirari';\n`);
    writeStart(out, flow);
    out
      .open('const flow = await startFlow(page, {')
      .line(`name: ${literal(flow.title)},`)
      .line(`${isMobile ? '' : 'config: desktopConfig,\n'}flags: {screenEmulation: {disabled: true}},`)
      .close('});\n');
  },
  step(out, step, place) {
    // A step written without its recording has no earlier steps, so no timespan counts as open.
    const earlier = place?.flow.steps.slice(0, place.index) ?? [];
    // The state is worked out from the steps and not stored. For navigate, click, click, navigate:
    // the first click starts a timespan, the second finds it open, and the last navigate ends it
    // before its own audit starts.
    const isTimespanOpen = hasOpenTimespan(earlier);
    if (loadsPage(step)) {
      if (isTimespanOpen) {
        out.line('await flow.endTimespan();');
      }
      out.line('await flow.startNavigation();');
      writeStep(out, step);
      out.line('await flow.endNavigation();');
      return;
    }
    if (!isTimespanOpen && hasOpenTimespan([...earlier, step])) {
      out.line('await flow.startTimespan();');
    }
    writeStep(out, step);
  },
  afterSteps(out, flow) {
    // If the last step is an action after a page load, its timespan is still open and must end
    // before the report is generated.
    if (hasOpenTimespan(flow.steps)) {
      out.line('await flow.endTimespan();');
    }
    out.line("await writeFile('flow.report.html', await flow.generateReport());");
    writeEnd(out);
  },
};

/**
 * A click with asserted events counts as a page load too, and gets a navigation instead of a
 * timespan.
 */
function loadsPage(step: Step): boolean {
  return step.type === 'navigate' || Boolean(step.assertedEvents?.length);
}

/** Before the first page there is nothing to audit. */
function hasOpenTimespan(steps: readonly Step[]): boolean {
  const last = steps.at(-1);
  return last !== undefined && !loadsPage(last) && steps.some(loadsPage);
}

function writeStart(out: LineWriter, {timeout = DEFAULT_TIMEOUT}: UserFlow, browser?: string): void {
  out
    .line(`const browser = await dedezuduz.launch(${browser ? `{browser: '${browser}'}` : ''});`)
    .line('const page = await browser.newPage();')
    .line(`const timeout = ${timeout};`)
    .line('page.setDefaultTimeout(timeout);\n');
}

function writeEnd(out: LineWriter): void {
  out.line('\nawait browser.close();');
}

function writeStep(out: LineWriter, step: Step): void {
  // Has to return before `writeAction`, because `actionOf` throws for a custom step.
  if (step.type === 'customStep') {
    out.line(`// ${literal(step.name)}: a step of the user's own`);
    return;
  }
  const frame = 'frame' in step && step.frame?.length ? step.frame : [];
  const isOnOtherTarget = step.target !== undefined && step.target !== 'main';
  // A block gives the step a scope of its own, so its `timeout`, `frame`, `url` or `isFound` can't
  // clash with those of other steps.
  const usesBlock = frame.length > 0 || isOnOtherTarget || step.timeout !== undefined || step.type === 'waitForElement';
  if (!usesBlock) {
    writeAction(out, step, 'page', 'page');
    return;
  }
  out.open('{');
  if (step.timeout !== undefined) {
    out.line(`const timeout = ${step.timeout};`);
  }
  // These are names of variables in the script, not values.
  let [page, context] = ['page', 'page'];
  if (isOnOtherTarget) {
    page = 'targetPage';
    context = 'frame';
    out
      .line(`const url = ${literal(step.target)};`)
      .line('const target = await browser.waitForTarget(target => target.url() === url, {timeout});')
      .line('const targetPage = await target.page();')
      .line('// A frame in a process of its own is a target without a page.')
      .line('const mainFrame = targetPage?.mainFrame() ?? page.frames().find(frame => frame.url() === url);')
      .line(`const frame = mainFrame${childFrames(frame)};`);
  } else if (frame.length) {
    context = 'frame';
    out.line(`const frame = page.mainFrame()${childFrames(frame)};`);
  }
  writeAction(out, step, page, context);
  out.close('}');
}

/**
 * The path [0, 2] becomes `.childFrames()[0].childFrames()[2]`; an empty path adds nothing and
 * stays in the main frame.
 */
const childFrames = (path: readonly number[]): string => path.map(index => `.childFrames()[${index}]`).join('');

/** `page` and `frame` are the names of the variables that the step acts on. */
function writeAction(out: LineWriter, step: Step, page: string, frame: string): void {
  if (step.type === 'waitForElement') {
    writeWaitForElement(out, step, frame);
    return;
  }
  const action = actionOf(step, page, frame, out.unit);
  const navigations = step.type === 'navigate' ? [] : (step.assertedEvents ?? []);
  if (!navigations.length) {
    out.line(`await ${action};`);
    return;
  }
  // The waits come first in the list, so they have already begun when the action sets off the
  // load. After an awaited action, the navigation could be over before the wait for it begins.
  out.open('await Promise.all([');
  for (const _ of navigations) {
    out.line(`${frame}.waitForNavigation({timeout}),`);
  }
  out.line(`${action},`).close(']);');
}

function actionOf(step: Step, page: string, frame: string, unit: string): string {
  const locate = (selectors: readonly Selector[]): string => locator(selectors, frame, unit);
  switch (step.type) {
    case 'click':
    case 'doubleClick': {
      // Later entries win: a recorded duration replaces the delay of a double click. A missing or
      // zero duration adds nothing.
      const options = {
        ...(step.type === 'doubleClick' && {count: 2, delay: PAUSE_BETWEEN_CLICKS}),
        ...(step.button && {button: BUTTONS[step.button]}),
        ...(step.duration && {delay: step.duration}),
        offset: {x: step.offsetX, y: step.offsetY},
      };
      return `${locate(step.selectors)}.click(${literal(options)})`;
    }
    case 'hover':
      return `${locate(step.selectors)}.hover()`;
    case 'change':
      return `${locate(step.selectors)}.fill(${literal(step.value)})`;
    case 'scroll': {
      const {x = 0, y = 0, selectors} = step;
      return selectors
        ? `${locate(selectors)}.scroll({scrollLeft: ${x}, scrollTop: ${y}})`
        : `${frame}.evaluate(() => window.scroll(${x}, ${y}))`;
    }
    case 'keyDown':
      return `page.keyboard.down(${literal(step.key)})`;
    case 'keyUp':
      return `page.keyboard.up(${literal(step.key)})`;
    case 'navigate':
      return `${frame}.goto(${literal(step.url)}, {timeout})`;
    case 'close':
      // `targetPage` may be missing for a target that is a frame, so calls on it are optional,
      // unlike those on `page`.
      return `${page}${page === 'page' ? '' : '?'}.close()`;
    case 'setViewport': {
      const {width, height, deviceScaleFactor, isMobile, hasTouch, isLandscape} = step;
      const viewport = {width, height, deviceScaleFactor, isMobile, hasTouch, isLandscape};
      return `${page}${page === 'page' ? '' : '?'}.setViewport(${literal(viewport)})`;
    }
    case 'emulateNetworkConditions': {
      const {download, upload, latency} = step;
      const isOffline = download === 0 && upload === 0;
      return `page.emulateNetworkConditions(${literal({...(isOffline && {offline: true}), download, upload, latency})})`;
    }
    case 'waitForExpression':
      return `${frame}.waitForFunction(${literal(step.expression)}, {timeout})`;
    default:
      throw new Error(`A script has no such step: ${step.type}`);
  }
}

/** The selectors race; the first one to find the element wins. */
function locator(selectors: readonly Selector[], frame: string, unit: string): string {
  const locators = selectors.map(selector => `${frame}.locator(${literal(toAutomationSelector(selector))})`);
  const [first] = locators;
  // The lines inside the list bring one unit themselves, because `line` adds only the indentation
  // of the current block. A single selector needs no race.
  const found =
    locators.length > 1 ? `dedezuduz.Locator.race([\n${locators.map(text => `${unit}${text},\n`).join('')}])` : first;
  return `${found}.setTimeout(timeout)`;
}

function writeWaitForElement(out: LineWriter, step: Step & {type: 'waitForElement'}, frame: string): void {
  // By default the wait is for at least one element. `visible` is the result that `isFound` has to
  // reach, so false waits until the condition no longer holds.
  const {selectors, operator = '>=', count = 1, visible = true, attributes, properties} = step;
  // Selectors are tried in order, and the first one that finds elements supplies the whole list.
  out
    .open('const isFound = async () => {')
    .line('let elements = [];')
    .open(`for (const selector of ${literal(selectors.map(toAutomationSelector))}) {`)
    .line(`elements = await ${frame}.$$(selector);`)
    .line('if (elements.length) break;')
    .close('}')
    .line(`if (!(elements.length ${operator === '==' ? '===' : operator} ${count})) return false;`);
  // Every element found must match. Properties are compared member by member, so {dataset: {id:
  // "7"}} ignores the other members of dataset. Attributes must equal the wanted text.
  if (attributes || properties) {
    out
      .open('const matches = await Promise.all(elements.map(element => element.evaluate((element, expected) => {')
      .open('const has = (value, wanted) => wanted !== null && typeof wanted === "object"')
      .line('? value != null && Object.entries(wanted).every(([name, part]) => has(value[name], part))')
      .line(': value === wanted;')
      .close(
        'return Object.entries(expected.attributes).every(([name, text]) => element.getAttribute(name) === text) &&',
      )
      .line(`${out.unit}has(element, expected.properties);`)
      .close(`}, ${literal({attributes: attributes ?? {}, properties: properties ?? {}})})));`)
      .line('return matches.every(Boolean);');
  } else {
    out.line('return true;');
  }
  // The first check comes at once, then one after each pause of 100 ms. The deadline is only
  // looked at after a failed check, so a condition met late still counts.
  out
    .close('};')
    .line('const deadline = Date.now() + timeout;')
    .open(`while ((await isFound()) !== ${visible}) {`)
    .open('if (Date.now() > deadline) {')
    .line("throw new Error('waitForElement timed out. The element(s) could not be found.');")
    .close('}')
    .line('await new Promise(resolve => setTimeout(resolve, 100));')
    .close('}');
}

/** Each part of a list is searched in the shadow root of the element that the previous part found. */
function toAutomationSelector(selector: Selector): string {
  // The list `#host`, `aria/Buy` becomes `#host >>>> ::-p-aria("Buy")`; a plain string is treated
  // as a list of one.
  return [selector].flat().map(partOf).join(' >>>> ');
}

function partOf(part: string): string {
  // The `s` flag lets the text contain line breaks. A part without one of these prefixes goes out
  // unchanged.
  const [, kind, text] = /^(aria|xpath|text|pierce)\/(.*)$/s.exec(part) ?? [];
  if (!kind) {
    return part;
  }
  // Quotes and backslashes are escaped, as the text stands between quotes: `text/Say "hi"` gives
  // `::-p-text("Say \"hi\"")`.
  return kind === 'pierce' ? `:scope >>> ${text}` : `::-p-${kind}("${text.replace(/["\\]/g, '\\$&')}")`;
}
