/*
 * Compares costs of source maps inside a page. One figure sets the time per script of 10,000
 * scripts against that of 1,000, so work that grows faster than the number of scripts shows as a
 * ratio above 1. The others set the first look-up in a large map against the same look-up in
 * trace-mapping. `measure` prepares the map and the library as text in Node, and the functions
 * given to `runInPage` get all they need through their options and load modules by addresses that
 * begin with `root`.
 */
import {fileURLToPath} from 'node:url';
import {decode, encode} from '@jridgewell/sourcemap-codec';
import {build} from 'vite';
import {runInPage} from './page.mjs';

const ROUNDS = 5;
const MAP_SIZE = 20_000_000;

/** An installed package as one minified module with its source map. @param {string} name */
async function bundlePackage(name) {
  const input = fileURLToPath(import.meta.resolve(name));
  // The project's own Vite configuration is left out and nothing is written to disk. Strict entry
  // signatures keep the package's exports, without which `lookUp` could not take the library's
  // functions from the bundle by name.
  const result = await build({
    configFile: false,
    logLevel: 'error',
    build: {write: false, sourcemap: true, rolldownOptions: {input, preserveEntrySignatures: 'strict'}},
  });
  return /** @type {any} */ (result).output[0];
}

/** The map of real code, the editor's package, repeated until it is large. */
async function largeSourceMap() {
  const {map} = await bundlePackage('@codemirror/view');
  const lines = decode(map.mappings);
  // Rounded up, so the copies reach at least about `MAP_SIZE`: a map of 1.5 million characters
  // gives 13.3, hence 14 copies.
  const copies = Array.from({length: Math.ceil(MAP_SIZE / JSON.stringify(map).length)}, (_, copy) => copy);
  // Field 1 of a segment is its source index, the only one that differs between copies. With 40
  // sources, source 3 of copy 2 becomes 3 + 2 * 40 = 83. Name indexes stay, as all copies share
  // one list of names, and segments without a source have no field 1 to shift.
  const shifted = copies.flatMap(copy =>
    lines.map(line =>
      line.map(segment => segment.map((value, i) => (i === 1 ? value + copy * map.sources.length : value))),
    ),
  );
  // The sources must be listed copy by copy, in the order that the shifted indexes assume: with 40
  // sources, index 83 is `2/3.ts`. The copy's number in the path keeps the addresses distinct,
  // which the reverse look-up relies on.
  return JSON.stringify({
    version: 3,
    names: map.names,
    sources: copies.flatMap(copy =>
      map.sources.map((/** @type {string} */ _, /** @type {number} */ i) => `${copy}/${i}.ts`),
    ),
    sourcesContent: copies.flatMap(() => map.sourcesContent),
    mappings: encode(/** @type {any} */ (shifted)),
  });
}

/**
 * The best times from a parsed map to its first answer in each direction, ours and the library's in turns.
 * @param {{root: string, text: string, library: string, rounds: number}} options
 */
async function lookUp({root, text, library, rounds}) {
  const {SourceMap} = await import(`${root}core/sdk/source_maps/SourceMap.ts`);
  const {TraceMap, originalPositionFor, generatedPositionFor} = await import(
    URL.createObjectURL(new Blob([library], {type: 'text/javascript'}))
  );
  (await import(`${root}testing/settings.ts`)).createSettings();
  const url = 'https://a.test/app.js';
  // This extra map supplies the question and the expected answers. Only entries with a source can
  // be asked in both directions, and the middle one is taken: of 7 entries, the one at index 3.
  const probe = new SourceMap(url, url, JSON.parse(text));
  const entries = probe.mappings().filter((/** @type {any} */ entry) => entry.sourceURL);
  const {lineNumber, columnNumber, sourceURL, sourceLineNumber, sourceColumnNumber} = entries[entries.length >> 1];
  entries.length = 0;
  /** @type {Record<string, [(json: object) => number, number]>} */
  const ways = {
    forward: [
      json => new SourceMap(url, url, json).findEntry(lineNumber, columnNumber).sourceLineNumber,
      sourceLineNumber,
    ],
    forwardLibrary: [
      json => originalPositionFor(new TraceMap(json, url), {line: lineNumber + 1, column: columnNumber}).line - 1,
      sourceLineNumber,
    ],
    reverse: [
      json =>
        new SourceMap(url, url, json).sourceLineMapping(sourceURL, sourceLineNumber, sourceColumnNumber).lineNumber,
      lineNumber,
    ],
    reverseLibrary: [
      json =>
        generatedPositionFor(new TraceMap(json, url), {
          source: sourceURL,
          line: sourceLineNumber + 1,
          column: sourceColumnNumber,
        }).line - 1,
      lineNumber,
    ],
  };
  /** @type {Record<string, number>} */
  const best = {};
  for (let round = 0; round < rounds; round++) {
    // All ways run once in each round, so a slow spell of the machine doesn't fall on one of them
    // alone. The library counts lines from one and our map from zero, hence the added and
    // subtracted 1 in its calls.
    for (const [name, [ask, expected]] of Object.entries(ways)) {
      // Each way gets a freshly parsed object, so none gains from what an earlier one did to it.
      // Parsing stays outside the measured time.
      const json = JSON.parse(text);
      const start = performance.now();
      const answer = ask(json);
      best[name] = Math.min(best[name] ?? Number.POSITIVE_INFINITY, performance.now() - start);
      // A fast but wrong answer must not count. If the library finds nothing, its line is null,
      // which becomes -1 here and fails too.
      if (answer !== expected) {
        throw new Error(`${name} gave line ${answer} instead of ${expected}.`);
      }
    }
  }
  return best;
}

/**
 * The best time for each count of scripts to become files, get their source maps, and go with their page.
 * @param {{root: string, counts: number[], rounds: number}} options
 */
async function announceScripts({root, counts, rounds}) {
  /** @type {Record<string, any>} */
  const m = {};
  for (const path of [
    'testing/ProtocolPeer.ts',
    'testing/settings.ts',
    'core/protocol_client/Connection.ts',
    'core/sdk/ids.ts',
    'core/sdk/registerModels.ts',
    'core/sdk/target/TargetManager.ts',
    'models/bindings/DebuggerWorkspaceBinding.ts',
    'models/bindings/IgnoreListManager.ts',
    'models/bindings/PresentationConsoleMessageHelper.ts',
    'models/bindings/ResourceMapping.ts',
    'models/breakpoints/BreakpointManager.ts',
    'models/persistence/PersistenceImpl.ts',
    'models/workspace/WorkspaceImpl.ts',
  ]) {
    // The exports of all modules are merged into one object, so `m` can be asked for a class
    // without knowing its module.
    Object.assign(m, await import(`${root}${path}`));
  }
  m['registerModels']();
  const best = counts.map(() => Number.POSITIVE_INFINITY);
  for (let round = 0; round < rounds; round++) {
    for (const [index, count] of counts.entries()) {
      m['createSettings']();
      const peer = new m['ProtocolPeer']();
      // The factory is replaced in every run, so that connections made from here on use this run's
      // peer.
      m['Connection'].setFactory(() => peer);
      /** @type {Record<string, any>} */
      const parts = {forceNew: true};
      // `parts` is both the options and the collection of results: each instance is made with
      // those before it. The order therefore matters; the resource mapping, for one, needs the
      // target manager and the workspace.
      parts['targetManager'] = m['TargetManager'].instance(parts);
      parts['workspace'] = m['WorkspaceImpl'].instance(parts);
      parts['resourceMapping'] = new m['ResourceMapping'](parts['targetManager'], parts['workspace']);
      new m['PresentationConsoleMessageManager']();
      parts['debuggerWorkspaceBinding'] = m['DebuggerWorkspaceBinding'].instance(parts);
      parts['breakpointManager'] = m['BreakpointManager'].instance(parts);
      m['PersistenceImpl'].instance(parts);
      m['IgnoreListManager'].instance(parts);
      const target = parts['targetManager'].createTarget('main', '', 'frame', null);
      const model = target.model(m['DebuggerModel']);
      // Messages caused by creating the target are dealt with before the clock starts.
      await peer.settled();

      const start = performance.now();
      for (let i = 0; i < count; i++) {
        const map = {version: 3, sources: [`${i}.ts`], sourcesContent: ['let a;'], mappings: 'AAAA'};
        peer.emit('Debugger.scriptParsed', {
          ...{scriptId: `${i}`, url: `https://a.test/src/${i}.js`, hash: `${i}`, executionContextId: 1},
          ...{startLine: 0, startColumn: 0, endLine: 1, endColumn: 0},
          sourceMapURL: `data:application/json;base64,${btoa(JSON.stringify(map))}`,
        });
      }
      await Promise.all(
        model
          .scripts()
          .map((/** @type {object} */ script) => model.sourceMapManager().sourceMapForClientPromise(script)),
      );
      // Counted before the page's scripts are cleared, while their files are still there. The
      // clearing itself belongs to the measured time.
      const files = parts['workspace'].uiSourceCodes().length;
      model.globalObjectCleared();
      best[index] = Math.min(best[index], performance.now() - start);
      // Each script must have led to three files, so 1,000 scripts to 3,000. Otherwise the time
      // would be that of unfinished work.
      if (files !== 3 * count) {
        throw new Error(`${count} scripts made ${files} files.`);
      }
      target.dispose('');
    }
  }
  return best;
}

/** @type {import('./run.mjs').Measurement} */
export default async function measure() {
  const counts = [1000, 10_000];
  const [few, many] = await runInPage(announceScripts, {counts, rounds: ROUNDS});
  const text = await largeSourceMap();
  const {code: library} = await bundlePackage('@jridgewell/trace-mapping');
  const times = await runInPage(lookUp, {text, library, rounds: ROUNDS});
  const against = (/** @type {number} */ a, /** @type {number} */ b) => `${a.toFixed(0)} ms against ${b.toFixed(0)} ms`;
  // The first ratio compares times per script: 100 ms for 1,000 and 1,200 ms for 10,000 give 0.12
  // / 0.1 = 1.2, which is within 1.5.
  return [
    {
      name: 'a script among 10,000 to one among 1,000, each with a source map',
      ratio: many / counts[1] / (few / counts[0]),
      atMost: 1.5,
      detail: against(many, few),
    },
    ...['forward', 'reverse'].map(way => ({
      name: `first ${way} look-up in a source map of ${(text.length / 1e6).toFixed(0)} MB to trace-mapping's`,
      ratio: times[way] / times[`${way}Library`],
      atMost: 1.5,
      detail: against(times[way], times[`${way}Library`]),
    })),
  ];
}
