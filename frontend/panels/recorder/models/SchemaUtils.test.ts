/*
 * Runs the checks of recordings on one valid flow with every kind of surplus or ignored field,
 * then on two tables of faulty input, and finally compares the selectors of steps. Each table row
 * pairs an input with the complete message expected for it. Some rows have two faults at once, so
 * the tables fix the order of the checks as well as the wording.
 */
import assert from 'node:assert/strict';
import {test} from 'vitest';
import {areSelectorsEqual, parse, parseStep} from './SchemaUtils.ts';

const selectors = ['#a'];
/**
 * The smallest valid click. Table rows spread it and spoil one field, so the expected message can
 * only come from that field.
 */
const click = {type: 'click', selectors, offsetX: 1, offsetY: 2};

test('a recording keeps its own fields in their order and loses all others', () => {
  const steps = [
    {
      extra: 1,
      button: 'primary',
      deviceType: '',
      offsetY: 2,
      offsetX: 1,
      selectors: ['#a', ['#b']],
      target: 'main',
      type: 'click',
    },
    {type: 'keyDown', key: 'a', frame: [0], timeout: '5'},
    {type: 'scroll', selectors, x: 0, target: null},
    {type: 'waitForElement', selectors: [[]], properties: {a: {b: 1}}, attributes: {c: 'd'}, count: 0, visible: false},
    {type: 'navigate', url: 'a:b', frame: [1], assertedEvents: [{type: 'navigation', title: '', more: 1}]},
    {type: 'customStep', name: 'x', parameters: {__proto__: null, deep: [1]}},
  ];
  // The wrong types here are dropped rather than reported: the `selectorAttribute` 5, the step
  // timeout '5', the target null and the empty `deviceType`. The values 0, false and '' of other
  // fields must survive.
  const flow = parse({steps, selectorAttribute: 5, timeout: 1, title: 't', more: true});
  // Comparing the JSON text also checks the order of the fields, which `deepEqual` would ignore.
  assert.equal(
    JSON.stringify(flow),
    JSON.stringify({
      title: 't',
      timeout: 1,
      steps: [
        {type: 'click', target: 'main', selectors: ['#a', ['#b']], offsetX: 1, offsetY: 2, button: 'primary'},
        {type: 'keyDown', key: 'a'},
        {type: 'scroll', x: 0, selectors},
        {
          type: 'waitForElement',
          selectors: [[]],
          count: 0,
          visible: false,
          attributes: {c: 'd'},
          properties: {a: {b: 1}},
        },
        {type: 'navigate', assertedEvents: [{type: 'navigation', title: ''}], url: 'a:b'},
        {type: 'customStep', name: 'x', parameters: {deep: [1]}},
      ],
    }),
  );
  // Parsing is idempotent: a recording that has been through it once comes out the same.
  assert.deepEqual(parse(flow), flow);
});

/**
 * With a timeout of 0 and no steps, the missing steps are named. Once steps are present, even as
 * the number 1, the timeout's range comes first.
 */
const BAD_RECORDINGS: Array<[unknown, string]> = [
  [null, 'Recording is not an object'],
  [{steps: []}, 'Recording is missing `title`'],
  [{title: 1}, 'Recording `title` is not a string'],
  [{title: '', timeout: '1'}, 'Recording `timeout` is not a number'],
  [{title: '', timeout: 0}, 'Recording is missing `steps`'],
  [{title: '', timeout: 30001, steps: 1}, 'Timeout is not between 1 and 30000 milliseconds'],
  [{title: '', steps: {}}, 'Recording `steps` is not an array'],
  [{title: '', steps: [1]}, 'Step 0 is not an object'],
  [{title: '', steps: [click, {}]}, 'Step 1 does not have a type'],
];

/**
 * `toString` exists on every ordinary object, so that row shows that inherited names don't pass as
 * step types.
 */
const BAD_STEPS: Array<[unknown, string]> = [
  [1, 'Step is not an object'],
  [{type: 1}, 'Type of the step is not a string'],
  [{type: 'toString'}, 'Step type toString is not supported'],
  [{...click, timeout: 0}, 'Timeout is not between 1 and 30000 milliseconds'],
  [{...click, frame: [0.5]}, 'Step `frame` is not an integer array'],
  [{...click, selectors: []}, 'Step does not have required selectors'],
  [{...click, selectors: 'a'}, 'Step selectors are not an array'],
  [{...click, selectors: [1]}, 'Selector is not an array or string'],
  [{...click, selectors: [[1]]}, 'Selector element is not a string'],
  [{...click, offsetY: null}, 'Step.offsetY is not a number'],
  [{...click, deviceType: 'nose'}, "'deviceType' for click steps must be one of the following: mouse, pen, touch"],
  [{...click, assertedEvents: [{type: 'load'}]}, 'Unknown assertedEvent type'],
  [{...click, assertedEvents: [{type: 'navigation', url: 1}]}, 'Step.url is not a string'],
  [{type: 'customStep', timeout: 0}, 'customStep is missing name'],
  [{type: 'waitForElement', operator: '>', timeout: 0}, "WaitForElement step's operator is not one of '>=','==','<='"],
  [
    {type: 'waitForElement', selectors, attributes: {a: 1}},
    "WaitForElement step's attribute is not a dictionary of strings",
  ],
  [{type: 'waitForExpression', expression: 1, timeout: 0}, 'Timeout is not between 1 and 30000 milliseconds'],
];

test('the first fault is named', () => {
  // `assert.throws` compares the whole message with the string, not just a part of it.
  for (const [data, message] of BAD_RECORDINGS) assert.throws(() => parse(data), {message});
  for (const [data, message] of BAD_STEPS) assert.throws(() => parseStep(data), {message});
});

test('selectors are equal when both steps have the same or neither has any', () => {
  // `b` holds the same selector as `a`, but wrapped in a list, which counts as different.
  const [a, b, key] = [click, {...click, selectors: [['#a']]}, {type: 'keyDown', key: 'a'}].map(parseStep);
  assert(areSelectorsEqual(a, {...a}));
  assert(areSelectorsEqual(key, key));
  assert(!areSelectorsEqual(a, b));
  assert(!areSelectorsEqual(a, key));
});
