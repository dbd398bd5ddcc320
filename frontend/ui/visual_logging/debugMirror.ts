/*
 * Keeps a second record of what goes to the host, in the form the current debug mode asks for;
 * without a mode the mirror functions keep nothing. Impressions and interactions come in
 * separately and end in one of three module-wide logs, of which the intuitive one is also printed.
 * Impressions leave a path or an entry behind under their veid, and later children and
 * interactions look it up there, so an element's impression has to be mirrored before its
 * interactions. In the mode "Test" each addition also checks the waiting expectation, which uses
 * up the log from its front.
 */
import {debugMode} from './debugMode.ts';
import {describe} from './LoggingConfig.ts';
import type {LoggingState} from './LoggingState.ts';
import {timeInSession} from './session.ts';
import {visualElementName} from './visualElements.ts';

type Fields = Record<string, unknown>;

/** What the mode "AdHocAnalysis" keeps of a visual element. */
export interface AnalysisEntry {
  ve: string;
  veid: number;
  width: number;
  height: number;
  context?: string;
  parent: AnalysisEntry | null;
  interactions: AnalysisInteraction[];
  time: number;
}

export interface AnalysisInteraction extends Fields {
  time: number;
  type: string;
}

/** What the mode "Test" keeps: visual elements by their path, "Panel: console > Toolbar > Action: clear". */
export type TestEntry = {interaction: string} | {impressions: string[]};

interface IntuitiveImpression extends Fields {
  veid?: number;
  children?: IntuitiveImpression[];
}

const EXPECTATION_TIMEOUT = 5000;

const intuitiveLog: Fields[] = [];
const testLog: TestEntry[] = [];
const paths = new Map<number, string>();
/**
 * The array inside the newest impressions entry of testLog, shared by reference; null makes the
 * next impression start a new entry.
 */
let openGroup: string[] | null = null;
const analysisLog: AnalysisEntry[] = [];
const analysisEntries = new Map<number, AnalysisEntry>();
let expectation: {missing: TestEntry[]; met: () => void} | null = null;

export function mirrorSessionStart(): void {
  if (debugMode() === 'Intuitive') {
    keepIntuitive({event: 'SessionStart'});
  }
}

export function mirrorImpressions(states: readonly LoggingState[]): void {
  switch (debugMode()) {
    case 'Intuitive':
      keepIntuitive({...nestImpressions(states), time: timeInSession()});
      break;
    case 'Test':
      for (const state of states) {
        // The parent must come earlier in the list or in an earlier call, otherwise the path
        // starts with <UNKNOWN>. With "Panel: console" kept for the parent, a child described as
        // "Toolbar" gets "Panel: console > Toolbar".
        const parentPath = state.parent ? `${paths.get(state.parent.veid) ?? '<UNKNOWN>'} > ` : '';
        const path = parentPath + describe(state.config);
        paths.set(state.veid, path);
        if (!openGroup) {
          openGroup = [];
          testLog.push({impressions: openGroup});
        }
        openGroup.push(path);
      }
      checkExpectation();
      break;
    case 'AdHocAnalysis':
      for (const state of states) {
        const entry = analysisEntry(state);
        analysisEntries.set(state.veid, entry);
        analysisLog.push(entry);
      }
      break;
  }
}

export function mirrorInteraction(event: string, state: LoggingState | null, fields: Fields = {}): void {
  switch (debugMode()) {
    case 'Intuitive':
      // The given fields come last and win: the context of a key press replaces that of the
      // element.
      keepIntuitive({event, ...(state && identify(state)), time: timeInSession(), ...fields});
      break;
    case 'Test':
      testLog.push({interaction: `${event}: ${state ? (paths.get(state.veid) ?? '<UNKNOWN>') : ''}`});
      // Reading a setting does not split a group, so impressions before and after it share one
      // entry.
      if (event !== 'SettingAccess') {
        openGroup = null;
      }
      checkExpectation();
      break;
    case 'AdHocAnalysis':
      if (state) {
        analysisEntries.get(state.veid)?.interactions.push({time: timeInSession(), type: event, ...fields});
      }
      break;
  }
}

function identify({config, veid}: LoggingState): Fields {
  return {ve: visualElementName(config.ve), veid, ...(config.context && {context: config.context})};
}

/** This mode is for reading along. */
function keepIntuitive(entry: Fields): void {
  intuitiveLog.push(entry);
  console.info('VE', entry);
}

/**
 * Fills the map completely before linking, so a child may precede its parent in the list. An entry
 * whose parent is not in this batch goes to the top and keeps the parent's veid. A single top
 * entry is returned as it is, several are wrapped in a nameless impression.
 */
function nestImpressions(states: readonly LoggingState[]): IntuitiveImpression {
  const entries = new Map<number, IntuitiveImpression>();
  for (const state of states) {
    const {width, height} = state.size;
    entries.set(state.veid, {event: 'Impression', ...identify(state), width, height});
  }
  const top: IntuitiveImpression[] = [];
  for (const {veid, parent} of states) {
    const entry = entries.get(veid)!;
    const parentEntry = parent && entries.get(parent.veid);
    if (parentEntry) {
      parentEntry.children ??= [];
      parentEntry.children.push(entry);
    } else {
      if (parent) {
        entry.parent = parent.veid;
      }
      top.push(entry);
    }
  }
  return top.length === 1 ? top[0] : {event: 'Impression', children: top};
}

/**
 * Copies the chain of parents by recursion up to a state without one. These copies are new
 * objects, so interactions added later to a parent's own entry do not show in them.
 */
function analysisEntry({config, veid, size, parent}: LoggingState): AnalysisEntry {
  return {
    ve: visualElementName(config.ve) ?? '',
    veid,
    width: size.width,
    height: size.height,
    context: config.context,
    parent: parent && analysisEntry(parent),
    interactions: [],
    time: timeInSession(),
  };
}

export function getAnalysisLog(): readonly AnalysisEntry[] {
  return analysisLog;
}

/**
 * Resolves when the expected entries have been logged, in their order; of a group of impressions, those named must be
 * there. Each entry of the log serves one expectation.
 */
export async function expectVeEvents(expected: TestEntry[]): Promise<void> {
  if (expectation) {
    throw new Error('VE events expectation already set. Cannot set another one until the previous is resolved');
  }
  const {promise, resolve, reject} = Promise.withResolvers<void>();
  // A copy, because checkExpectation shifts entries off it and the caller's array must stay whole.
  const current = {missing: [...expected], met: resolve};
  expectation = current;
  const timer = setTimeout(() => {
    const missing = current.missing.map(entry =>
      'interaction' in entry ? entry.interaction : `[${entry.impressions.join(', ')}]`,
    );
    reject(new Error(`Missing VE Events: ${missing.join('\n')}`));
  }, EXPECTATION_TIMEOUT);
  // The entries may have been logged before the call, in which case the promise resolves here.
  checkExpectation();
  try {
    await promise;
  } finally {
    clearTimeout(timer);
    expectation = null;
  }
}

/**
 * Takes expectations from the front for as long as the log fulfils them; log entries before a
 * match are dropped with it. With the log [A, B], "Click: A" and the expectations [A], "Click: A",
 * the first leaves [B] in the group, and the second then empties the log.
 */
function checkExpectation(): void {
  while (expectation?.missing.length) {
    const [next] = expectation.missing;
    const index = testLog.findIndex(entry => fulfils(entry, next));
    if (index < 0) {
      return;
    }
    expectation.missing.shift();
    // Impressions may still join the group, and serve a later expectation.
    testLog.splice(0, 'impressions' in next ? index : index + 1);
    if ('impressions' in next) {
      const group = testLog[0] as {impressions: string[]};
      const rest = group.impressions.filter(path => !next.impressions.includes(path));
      // Changed in place, since openGroup may hold this same array and further impressions are
      // pushed to it.
      group.impressions.splice(0, Infinity, ...rest);
    }
  }
  expectation?.met();
}

function fulfils(entry: TestEntry, expected: TestEntry): boolean {
  if ('interaction' in expected) {
    return 'interaction' in entry && entry.interaction === expected.interaction;
  }
  // Further impressions in the group do no harm, but the named paths must match as whole strings.
  return 'impressions' in entry && expected.impressions.every(path => entry.impressions.includes(path));
}
