/*
 * Runs one recording full of awkward text through the converters and checks that the results can
 * be read again. Scripts go through a JavaScript parser: the whole text, the lines that the source
 * map gives for each step, and each step written alone. JSON goes back through the recording's own
 * parser. The extension converter gets a fake plugin whose text carries source maps.
 */
import {parse as parseScript} from 'acorn';
import {expect, it} from 'vitest';
import type {UserFlow} from '../models/Schema.ts';
import {parse} from '../models/SchemaUtils.ts';
import {createBuiltInConverters, JSONConverter} from './builtInConverters.ts';
import {ExtensionConverter} from './ExtensionConverter.ts';

/**
 * Holds what could end a comment, a string, a template or a script element too early, besides a
 * placeholder, a backslash, a line feed and characters beyond ASCII. JSON.stringify leaves U+2028
 * as it is, and JavaScript counts it as a line end, so a line comment would stop there.
 */
const nasty = `*/ "'\`\${x}\\ \n\u2028</script> 登录`;
const pointer = {offsetX: 1, offsetY: 2};

const flow: UserFlow = parse({
  title: nasty,
  timeout: 100,
  steps: [
    {
      type: 'setViewport',
      width: 1,
      height: 2,
      deviceScaleFactor: 1,
      isMobile: false,
      hasTouch: false,
      isLandscape: false,
    },
    {type: 'emulateNetworkConditions', download: 0, upload: 0, latency: 0},
    {type: 'navigate', url: nasty, assertedEvents: [{type: 'navigation', url: nasty, title: nasty}]},
    {type: 'click', selectors: [[`aria/${nasty}`, 'b'], `xpath/${nasty}`], ...pointer, button: 'secondary'},
    {
      type: 'doubleClick',
      selectors: [nasty],
      ...pointer,
      target: nasty,
      frame: [0, 1],
      assertedEvents: [{type: 'navigation'}],
    },
    {type: 'change', selectors: [`pierce/${nasty}`], value: nasty, frame: [1], timeout: 7},
    {type: 'hover', selectors: ['text/a']},
    {type: 'scroll', selectors: ['a'], y: 5},
    {type: 'scroll', x: 5},
    {type: 'keyDown', key: nasty},
    {type: 'keyUp', key: nasty},
    {type: 'customStep', name: nasty, parameters: {a: nasty}},
    {
      type: 'waitForElement',
      selectors: [nasty],
      attributes: {[nasty]: nasty},
      properties: {a: {b: nasty}},
      operator: '==',
    },
    {type: 'waitForElement', selectors: ['a'], visible: false},
    {type: 'waitForExpression', expression: nasty},
    {type: 'close', target: nasty},
  ],
});

it('writes valid scripts whatever the recording holds, and knows the lines of each step', async () => {
  // Leaves out the JSON converter, whose text is no script.
  for (const converter of createBuiltInConverters('\t').slice(1)) {
    const [text, [version, ...places]] = (await converter.stringify(flow)) as [string, number[]];
    // Top-level await and import statements are valid in modules only.
    const module = {ecmaVersion: 'latest', sourceType: 'module'} as const;
    expect(() => parseScript(text, module), `${converter.getId()}: ${text}`).not.toThrow();
    // After the version come two numbers for each step: its first line and its count of lines.
    expect([version, places.length]).toEqual([1, 2 * flow.steps.length]);
    for (const [index, step] of flow.steps.entries()) {
      // The pair of step 3, for instance, is at positions 6 and 7. Lines count from 0, so they can
      // be used for slice as they are.
      const [first, count] = places.slice(2 * index);
      expect(() =>
        parseScript(
          text
            .split('\n')
            .slice(first, first + count)
            .join('\n'),
          module,
        ),
      ).not.toThrow();
      const alone = await converter.stringifyStep(step);
      expect(() => parseScript(alone, module), alone).not.toThrow();
    }
  }
});

it('writes JSON that reads back as the same recording, with the steps last', async () => {
  const converter = new JSONConverter('  ');
  expect(parse(JSON.parse((await converter.stringify(flow))[0]))).toEqual(flow);
  const steps = [{type: 'close' as const}, {type: 'keyUp' as const, key: 'a'}];
  // The steps are given first here, but the text must have them last.
  const [text, sourceMap] = await converter.stringify({steps, title: 't', selectorAttribute: ''});
  expect(text).toBe(`{
  "title": "t",
  "selectorAttribute": "",
  "steps": [
    {
      "type": "close"
    },
    {
      "type": "keyUp",
      "key": "a"
    }
  ]
}
`);
  expect(sourceMap).toEqual([1, 4, 3, 7, 4]);
  expect((await converter.stringify({title: 't', steps: []}))[0]).toBe('{\n  "title": "t",\n  "steps": [\n  ]\n}\n');
});

it("reads the source map of an extension's text and takes it out", async () => {
  // In BgChB, B is 1. Next, g is 32, which adds 0 and asks for another group, and C adds 2 * 32,
  // so 64. Last, h is 33, which gives 1 and goes on, and B adds 32, so 33. The indented map before
  // it is removed but not decoded.
  const texts = ['a\n //# recorderSourceMap=A\nb\n//# recorderSourceMap=BgChB\nc', 'plain'];
  // Each call of stringify takes the next text, so the order of the two checks below matters.
  const plugin = {getName: () => 'X', getMediaType: () => 'text/typescript', stringify: async () => texts.shift()};
  const converter = new ExtensionConverter(1, plugin as never);
  expect([converter.getId(), converter.getFilename(flow)]).toEqual(['extension_1', `${nasty}.ts`]);
  expect(await converter.stringify(flow)).toEqual(['a\nb\nc', [1, 64, 33]]);
  expect(await converter.stringify(flow)).toEqual(['plain', undefined]);
});
