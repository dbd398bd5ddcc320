/*
 * Feeds the parser a small hand-made trace and checks the contexts, scripts, joined sources and
 * embedded source maps that it returns.
 */
import {expect, test} from 'vitest';
import {EnhancedTracesParser} from './EnhancedTracesParser.ts';

/**
 * The given data comes last, so it can replace the defaults. The first event does so with the text
 * '7' for the number 7, and both must lead to the same script.
 */
const event = (category: string, data: object) => ({
  cat: `disabled-by-default-rorezuvu.${category}`,
  args: {data: {isolate: 7, scriptId: 1, ...data}},
});

test('a script gets its source from its parts, and its map from the metadata whatever characters that holds', () => {
  const sourceMap = {version: 3, sources: ['购物车.ts']};
  const url = 'https://a.test/js/app.js';
  const parser = new EnhancedTracesParser({
    metadata: {sourceMaps: [{sourceMapUrl: `${url}.map`, sourceMap}]},
    traceEvents: [
      event('target-rundown', {isolate: '7', frame: 'F', frameType: 'page', url: 'https://a.test/', v8context: 'c'}),
      event('v8-source-rundown', {executionContextId: 4, url, sourceMapUrl: 'app.js.map'}),
      event('v8-source-rundown', {scriptId: 2, executionContextId: 4, url, sourceMapUrl: 'unsaved.map'}),
      event('v8-source-rundown', {scriptId: 3, executionContextId: 5}),
      event('v8-source-rundown-sources', {splitIndex: 2, splitCount: 3, sourceText: 'c'}),
      event('v8-source-rundown-sources', {splitIndex: 0, splitCount: 3, sourceText: 'a'}),
    ],
  });
  const [[contexts, scripts]] = parser.data().values();
  // Script 3 refers to context 5, which no target event names, and the trace lists no frames at
  // its start, so neither the context nor the script appears.
  expect(contexts).toMatchObject([{id: 4}]);
  // Part 1 of 3 never came, so 'a', a hole and 'c' are joined to 'ac'.
  expect(scripts).toMatchObject([
    {scriptId: '1', sourceText: 'ac', length: 2},
    {scriptId: '2', sourceMapURL: undefined},
  ]);
  expect(JSON.parse(Buffer.from(scripts[0].sourceMapURL!.split(',')[1], 'base64').toString())).toEqual(sourceMap);
});
