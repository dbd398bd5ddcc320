/*
 * Tests the property tree of objects in a real browser: the order and text of rows, opening,
 * paging, editing, searching, copying and renewing them. Most tests describe an object by an
 * expression, let the engine evaluate it, and compare the texts of the rows with a list. Rows are
 * filled by asynchronous requests, so the helpers wait for the engine to settle before they read,
 * and tests that go on in steps poll instead. Some tests replace single protocol methods to act as
 * a backend that is slow, limited or has lost the object.
 */
import {afterEach, beforeEach, expect, it, vi} from 'vitest';
import {cdp, userEvent} from 'vitest/browser';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {readNumber} from '#core/platform/ExactNumber.ts';
import {experiments} from '#core/root/Runtime.ts';
import {LocalJSONObject, RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {createEngine, type Engine} from '#testing/engine.ts';
import {ProtocolFailure} from '#testing/ProtocolPeer.ts';
import {setUpPage} from '#testing/page.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import type {ExpandableTextPropertyValue} from './ExpandableTextPropertyValue.ts';
import {ObjectPropertiesSection, ObjectPropertiesSectionsTreeOutline} from './ObjectPropertiesSection.ts';
import {ObjectPropertiesSectionsTreeExpandController} from './ObjectPropertiesSectionsTreeExpandController.ts';
import {ObjectPropertyTreeElement} from './ObjectPropertyTreeElement.ts';
import {Renderer} from './Renderer.ts';
import {RootElement} from './RootElement.ts';
import {renewRows} from './renewRows.ts';

let engine: Engine;

experiments.register('react-native-specific-ui', '');

beforeEach(() => {
  setUpPage();
  engine = createEngine();
});
// show() appends its section to the body, and so do some of the tests.
afterEach(() => document.body.replaceChildren());

const textOf = ({listItemElement}: TreeElement): string => listItemElement.textContent;
/**
 * Hidden rows are left out here but still counted by childCount(), so comparing the two tells
 * whether rows were merely hidden.
 */
const textsBelow = (element: TreeElement): string[] =>
  element
    .children()
    .filter(({hidden}) => !hidden)
    .map(textOf);

/**
 * Looks a row up by the name of its property, not by its text. In spite of the cast the result is
 * undefined when there is no such row, which the test of deleting a property relies on.
 */
function rowOf(parent: TreeElement, name: string): ObjectPropertyTreeElement {
  const rows = parent.children().filter(child => child instanceof ObjectPropertyTreeElement);
  return rows.find(({property}) => property.name === name) as ObjectPropertyTreeElement;
}

/**
 * Opening a row requests its properties, so its texts are read after the answers have arrived.
 */
async function open(element: TreeElement): Promise<string[]> {
  element.expand();
  await engine.peer.settled();
  return textsBelow(element);
}

/** The root row of an object, opened. */
async function show(object: string | RemoteObject): Promise<RootElement> {
  const value = typeof object === 'string' ? await engine.value(object) : object;
  const section = new ObjectPropertiesSection(value, 'title');
  // Keeps the prototype row out of most lists, also below the root, so that the expected texts can
  // be exact. An array that is split into groups still shows it.
  section.skipProto();
  document.body.append(section.element);
  await open(section.objectTreeElement());
  return section.objectTreeElement();
}

// Digits in names are compared as numbers, so item2 comes before item10. After the ordinary names
// come those with an underscore, then symbols, then what isn't enumerable. The accessor x has a
// row to be evaluated and one for each of its functions, while "only", which has no getter, has
// just its setter.
it('lists properties in their order, accessors last', async () => {
  const root = await show(
    `Object.defineProperty({item10: 1, item2: 'a"\\n', _u: null, [Symbol('s')]: true, set only(v) {},
      get x() { return 1 }, set x(v) {}}, 'quiet', {value: 2})`,
  );
  expect(textsBelow(root)).toEqual([
    'item2: "a\\"\\n"',
    'item10: 1',
    'x: (...)',
    '_u: null',
    'Symbol(s): true',
    'quiet: 2',
    'set only: ƒ only(v)',
    'get x: ƒ x()',
    'set x: ƒ x(v)',
  ]);
  expect(textsBelow(await show('{}'))).toEqual(['No properties']);
});

// Both getters belong to the class, not to the object. That "list" gives n: 2 shows that it ran
// with the object itself as "this".
it('runs a getter when asked, also an inherited one, on the object itself', async () => {
  const root = await show(
    'new (class { n = 2; get list() { return {n: this.n} } get broken() { throw new Error("no") } })',
  );
  for (const name of ['list', 'broken']) {
    rowOf(root, name).listItemElement.querySelector<HTMLElement>('.object-value-calculate-value-button')!.click();
  }
  await engine.peer.settled();
  // Looked up only now, so the checks hold whether the click changed the rows or replaced them.
  const [list, broken] = [rowOf(root, 'list'), rowOf(root, 'broken')];
  expect(textOf(list)).toBe('list: Object');
  expect(textOf(broken)).toMatch(/^broken: \[Exception: Error: no/);
  expect([list.isExpandable(), broken.isExpandable()]).toEqual([true, false]);
  expect(await open(list)).toEqual(['n: 2']);
});

it('an open row says what it is, a closed one what is in it', async () => {
  const root = await show('{plain: {n: 2}, list: [1, 2]}');
  const rows = [rowOf(root, 'plain'), rowOf(root, 'list')];
  await Promise.all(rows.map(open));
  // An open plain object has nothing after its name, as its rows tell the rest; an open array
  // still gives its length.
  expect(rows.map(textOf)).toEqual(['plain: ', 'list: Array(2)']);
  for (const row of rows) {
    row.collapse();
  }
  expect(rows.map(textOf)).toEqual(['plain: {n: 2}', 'list: (2)\u00A0[1, 2]']);
});

/**
 * With a count of 250 the names run from k0 to k249, and each value equals the number in its name.
 */
const manyProperties = (count: number) => `Object.fromEntries(Array.from({length: ${count}}, (_, i) => ["k" + i, i]))`;

it('makes no rows beyond 200 properties until they are asked for', async () => {
  const root = await show(`{big: ${manyProperties(250)}}`);
  const big = rowOf(root, 'big');
  await open(big);
  // Covers both an ordinary row and the root of a section.
  for (const element of [big, await show(manyProperties(250))]) {
    const texts = textsBelow(element);
    // These are 200 rows and the button. As childCount() agrees with the visible texts, the other
    // 50 rows don't exist yet, rather than being hidden.
    expect([texts.length, element.childCount(), texts.at(-2), texts.at(-1)]).toEqual([201, 201, 'k199: 199', '(...)']);
    const button = element.lastChild() as TreeElement;
    expect(button.listItemElement.querySelector<HTMLElement>('[title]')!.title).toBe('Show all 250');
    button.select();
    // The button is gone once all rows are there, otherwise the count would be 251.
    await vi.waitFor(() => expect(element.childCount()).toBe(250));
    expect(textsBelow(element).at(-1)).toBe('k249: 249');
  }
});

it('makes all the rows that were asked for, however often the machine holds the page up', async () => {
  const root = await show(manyProperties(250));
  let time = 0;
  // Each look at the clock is 100 ms later than the one before, so work that is split up by time
  // finds its share used up at once. It still has to go on until all rows are made.
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => (time += 100));
  (root.lastChild() as TreeElement).select();
  await expect.poll(() => root.childCount()).toBe(250);
  clock.mockRestore();
});

it('reads only the rows that it shows of a very large object, in the same order as if it read all', async () => {
  // The names are chosen to be difficult: "get k1" reads like the row for the getter of k1, and
  // k1, k9 and k10 replace members of the long list. That leaves 1200 numbered names plus _a, the
  // symbol, "only", "get k1" and "quiet", which make the 1205 on the button.
  const object = `Object.defineProperties(
    {_a: 1, [Symbol('s')]: 2, set only(v) {}, ...${manyProperties(1200)}, k9: {n: 9}, 'get k1': 3},
    {quiet: {value: 4}, k1: {get() { return 5 }, set(v) {}, enumerable: true}, k10: {writable: false}},
  )`;
  const root = await show(object);
  const first = textsBelow(root);
  // "get k1" sorts before k0, so k8 is at index 9 and not at 8.
  expect([first.length, first[9], first.at(-1)]).toEqual([201, 'k8: 8', '(...)']);
  const answers = engine.peer.sent('Runtime.getProperties').length;
  const button = root.lastChild() as TreeElement;
  expect(button.listItemElement.querySelector<HTMLElement>('[title]')!.title).toBe('Show all 1205');
  // One list request was enough for the first 200 rows.
  expect(answers).toBe(1);
  // Selected twice before the rows can arrive. If that made them twice, the comparison at the end
  // would fail.
  button.select();
  button.select();
  await vi.waitFor(() => expect(root.childCount()).toBeGreaterThan(1200));

  // From here on no function can be called in the engine, so the second section has to manage
  // without, by reading the whole object. Its rows serve as the measure for those of the first
  // one.
  engine.peer.on('Runtime.callFunctionOn', () => {
    throw new ProtocolFailure('Method not found', -32601);
  });
  const whole = await show(object);
  expect(textsBelow(whole).slice(0, 200)).toEqual(first.slice(0, 200));
  (whole.lastChild() as TreeElement).select();
  await vi.waitFor(() => expect(whole.childCount()).toBeGreaterThan(1200));
  await vi.waitFor(() => expect(textsBelow(root)).toEqual(textsBelow(whole)));
});

it('an edited row stays in view although its list is made anew', async () => {
  const root = await show(manyProperties(1000));
  (root.lastChild() as TreeElement).select();
  await vi.waitFor(() => expect(root.childCount()).toBe(1000));
  await rowOf(root, 'k700').applyExpression('"new"');
  expect(textOf(rowOf(root, 'k700'))).toBe('k700: "new"');
  // The row k700 is at index 700. The new list reaches 200 rows past that, to 900, and the button
  // is one more.
  expect(root.childCount()).toBe(901);
});

/** Answers as the debug server does: it runs no code, and lists all properties whatever was asked for. */
function actAsDebugServer(): void {
  engine.peer.on('Runtime.callFunctionOn', () => {
    throw new ProtocolFailure('Method not found', -32601);
  });
  engine.peer.on('Runtime.getProperties', ({objectId}: {objectId: string}) =>
    cdp().send('Runtime.getProperties', {objectId, ownProperties: true, generatePreview: true}),
  );
}

it.each(['an engine', 'the debug server'])('groups a long array of %s', async backend => {
  if (backend === 'the debug server') {
    actAsDebugServer();
  }
  // Groups have 100 elements, so 250 of them give two full groups and one of 50.
  const root = await show('Array.from({length: 250}, (_, i) => ({i}))');
  expect(textsBelow(root)).toEqual([
    '[0 … 99]',
    '[100 … 199]',
    '[200 … 249]',
    'length: 250',
    '[[Prototype]]: Array(0)',
  ]);
  const last = root.childAt(2) as TreeElement;
  const elements = await open(last);
  expect([elements.length, elements[0], elements[49]]).toEqual([50, '200: {i: 200}', '249: {i: 249}']);
  const row = last.firstChild() as ObjectPropertyTreeElement;
  expect(await open(row)).toEqual(['i: 200']);
  // The group [200 … 249] is a row of the tree but no step of the path.
  expect(rowOf(row, 'i').path()).toBe('[200].i');
  row.onenter();
  // Enter doesn't start an edit on this row.
  expect(row.prompt).toBeUndefined();
});

it('lists a large object of the debug server, and says so when the server has forgotten it', async () => {
  actAsDebugServer();
  // 150 properties stay below the 200 that are shown at once, so there is no button in the list.
  const large = manyProperties(150);
  const texts = textsBelow(await show(large));
  expect([texts.length, texts[149]]).toEqual([150, 'k149: 149']);
  // A server that has forgotten the object gives the same empty answer as for an object without
  // properties. The rows must still differ: "{}" really is empty, while the other two are known to
  // have had something in them.
  engine.peer.on('Runtime.getProperties', {result: [], internalProperties: []});
  expect(textsBelow(await show(large))).toEqual(['<value unavailable>']);
  expect(textsBelow(await show('new Array(250).fill(1)'))).toEqual(['<value unavailable>']);
  expect(textsBelow(await show('{}'))).toEqual(['No properties']);
});

it.each(['{tea: 1}', 'new Array(250).fill(1)', 'new Map([[1, 2]])'])(
  'says so when %s was released',
  async expression => {
    const value = await engine.value(expression);
    // The handle is released before the section asks for properties, so the request comes too
    // late.
    value.release();
    expect(textsBelow(await show(value))).toEqual(['<value unavailable>']);
    // What was logged before the inspector came has no preview.
    const {objectId, type, subtype, description} = value;
    const early = value.runtimeModel().createRemoteObject({objectId, type, subtype, description} as never);
    expect(textsBelow(await show(early))).toEqual(['<value unavailable>']);
  },
);

// [[Entries]] is no name that an expression could use, so the path below it starts again with the
// index of the entry. The row is open without being asked, which is why its texts can be read
// directly.
it('opens the entries of a collection, and restarts the path there', async () => {
  const root = await show('new Map([["a", {b: 1}]])');
  const entries = rowOf(root, '[[Entries]]');
  expect(textsBelow(entries)).toEqual(['0: {"a" => Object}']);
  await open(rowOf(entries, '0'));
  expect(textsBelow(rowOf(entries, '0'))).toEqual(['key: "a"', 'value: {b: 1}']);
  expect(rowOf(rowOf(entries, '0'), 'value').path()).toBe('[0].value');
});

it('tells the expression that leads to a value', async () => {
  // Names are written with a dot where the syntax permits, as for größe and #count, and in
  // brackets otherwise. "007" keeps its quotes because it isn't the same key as 7.
  const root = await show('{a: {"two words": [{größe: 1}], "007": 0, 7: 0}, o: new (class { #count = 1; })}');
  const a = rowOf(root, 'a');
  await open(a);
  const list = rowOf(a, 'two words');
  await open(list);
  await open(rowOf(list, '0'));
  await open(rowOf(root, 'o'));
  expect([
    rowOf(rowOf(list, '0'), 'größe').path(),
    rowOf(a, '007').path(),
    rowOf(a, '7').path(),
    rowOf(rowOf(root, 'o'), '#count').path(),
  ]).toEqual(['a["two words"][0].größe', 'a["007"]', 'a[7]', 'o.#count']);
});

// In the typed keys a doubled brace stands for a single one. An expression that throws and a
// property that is read-only both leave the old value, and confirming an empty text deletes the
// property, so the expected row is undefined.
it.each([
  ['text', '"it\'s \\"new\\""{Enter}', 'text: "it\'s \\"new\\""'],
  ['text', '{{x: 1}{Enter}', 'text: {x: 1}'],
  ['text', 'missing{Enter}', 'text: "a \\"b\\""'],
  ['text', 'other{Escape}', 'text: "a \\"b\\""'],
  ['text', '{Backspace}{Enter}', undefined],
  ['fixed', '2{Enter}', 'fixed: 1'],
])('a value can be edited in place: %s becomes %s', async (name, keys, result) => {
  const root = await show(`Object.defineProperty({text: 'a "b"'}, 'fixed', {value: 1})`);
  const row = rowOf(root, name);
  // The edit starts with the whole text selected: typing replaces it, and a single Backspace
  // empties it.
  await userEvent.dblClick(row.valueElement);
  if (name === 'text') {
    // As a literal, which gives the same text when it is evaluated.
    expect(row.prompt?.text()).toBe('"a \\"b\\""');
  }
  await userEvent.keyboard(keys);
  await vi.waitFor(() => expect(rowOf(root, name) && textOf(rowOf(root, name))).toBe(result));
  expect(rowOf(root, name)?.prompt).toBeUndefined();
});

it('a value that is typed while another one is still being assigned is assigned as a whole', async () => {
  const root = await show('{a: 1, b: 2}');
  // The first promise tells that the assignment has reached the engine, the second holds its
  // answer back. In between, the test can start the other edit.
  const [asked, allowed] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()];
  engine.peer.on('Runtime.callFunctionOn', async (params: object) => {
    asked.resolve();
    await allowed.promise;
    return cdp().send('Runtime.callFunctionOn', params as never);
  });
  await userEvent.dblClick(rowOf(root, 'a').valueElement);
  await userEvent.keyboard('5{Enter}');
  await asked.promise;
  await userEvent.dblClick(rowOf(root, 'b').valueElement);
  await userEvent.keyboard('12');
  // The answer for "a" arrives while "12" is in the prompt of "b". Were that prompt replaced now,
  // the "34" typed next would be lost or assigned alone.
  allowed.resolve();
  await engine.peer.settled();
  await userEvent.keyboard('34{Enter}');
  await vi.waitFor(() => expect(textsBelow(root)).toEqual(['a: 5', 'b: 1234']));
});

it('nothing is sent for an edit that changes nothing', async () => {
  const root = await show('{text: "a"}');
  // Forgets the requests that showing the object took, so that just those of the edit would be
  // listed.
  engine.peer.requests.length = 0;
  rowOf(root, 'text').select();
  // The first Enter opens the edit, the second confirms the unchanged text.
  await userEvent.keyboard('{Enter}{Enter}');
  expect([textOf(rowOf(root, 'text')), engine.peer.methods()]).toEqual(['text: "a"', []]);
});

it('finds texts in names and plain values', async () => {
  const root = await show('{list: "a list", o: {list: 1}}');
  const [list, o] = [rowOf(root, 'list'), rowOf(root, 'o')];
  // The x* matches an empty text at the very start, which doesn't count as a find. In the row "o"
  // the word occurs only in the preview of an object, which isn't searched.
  expect([list.setSearchRegex(/x*|LIST/i), o.setSearchRegex(/list/)]).toEqual([false, false]);
  expect(list.setSearchRegex(/LIST/i, 'current')).toBe(true);
  const found = () => [...list.listItemElement.querySelectorAll('.highlighted-search-result.current')];
  // One find is in the name and one in the value.
  expect(found().map(({textContent}) => textContent)).toEqual(['list', 'list']);
  list.revertHighlightChanges();
  expect([found().length, textOf(list)]).toEqual([0, 'list: "a list"']);
});

it('a long text is shown in part, and its buttons are no part of the text', async () => {
  // With its quotes the first text has 2 × 5001 + 2 = 10,004 characters and is cut to 50. The
  // second has 10,002 and is shown whole.
  const root = await show('{text: "ab".repeat(5001), fits: "ab".repeat(5000)}');
  const copyText = vi.spyOn(InspectorFrontendHostInstance, 'copyText').mockImplementation(() => {});
  const {valueElement} = rowOf(root, 'text');
  expect([valueElement.textContent.length, rowOf(root, 'fits').valueElement.textContent.length]).toEqual([50, 10_002]);
  const [more, copy] = valueElement.querySelectorAll('button');
  expect([more.dataset['text'], copy.dataset['text']]).toEqual(['Show more (10.0\u00A0kB)', 'Copy']);
  copy.click();
  more.click();
  expect([valueElement.textContent.length, more.isConnected]).toEqual([10_004, false]);
  // The copy button was clicked while the text was still cut, yet the whole of it is copied,
  // quotes included.
  expect(copyText).toHaveBeenCalledWith(JSON.stringify('ab'.repeat(5001)));
});

// Each case gives the source, the name known from elsewhere and the expected text. That name fills
// in where the source has none, as for the class "Late". Two cases guard against reading the
// source too simply: a method with an arrow function in its body, and a name that begins with
// "function".
it.each([
  ['function foo(a, b) { return a }', '', 'ƒ foo(a, b)'],
  ['async function foo() {}', '', 'async ƒ foo()'],
  ['function* foo() {}', '', 'ƒ* foo()'],
  ['class Foo extends Bar {}', '', 'class Foo'],
  ['class extends Bar {}', 'Late', 'class Late'],
  ['get size() { return 1 }', '', 'ƒ size()'],
  ['add(item) { return [item].map(x => x) }', '', 'ƒ add(item)'],
  ['functional(a) { }', '', 'ƒ functional(a)'],
  ['x => x * 2', '', 'x => x * 2'],
  [`x => ${'y'.repeat(60)}`, '', 'x => {…}'],
  [`x => ${'y'.repeat(60)}`, 'x', 'x()'],
  ['function () { [native code] }', 'bound', 'ƒ bound()'],
])('the function %s, known as "%s", reads %s', (description, name, text) => {
  const element = ObjectPropertiesSection.valueElementForFunctionDescription(description, false, name);
  expect(element.textContent).toBe(text);
});

it('a function has the name that the runtime knows', async () => {
  const element = document.createElement('span');
  // The source has no name in it, so "late" can only come from asking the runtime.
  await ObjectPropertiesSection.formatObjectAsFunction(
    await engine.value('Object.defineProperty(function (a) {}, "name", {value: "late"})'),
    element,
    false,
  );
  expect(element.textContent).toBe('ƒ late(a)');
});

it('local data can be copied and opened whole', async () => {
  const copyText = vi.spyOn(InspectorFrontendHostInstance, 'copyText').mockImplementation(() => {});
  // The number is too large for a JavaScript number, which would turn its last digits into zeros.
  // Both the copied text and the row must keep every digit.
  const root = await show(new LocalJSONObject({a: {b: [readNumber('12345678901234567890')]}}));
  const choose = async (row: TreeElement, label: string): Promise<void> => {
    row.listItemElement.dispatchEvent(new MouseEvent('contextmenu', {bubbles: true, cancelable: true}));
    // The menu is looked for in the shadow roots of all elements, and repeatedly, since it needn't
    // be there right after the event.
    const item = await vi.waitFor(() => {
      const items = [...document.body.querySelectorAll('*')].flatMap(({shadowRoot}) => [
        ...(shadowRoot?.querySelectorAll<HTMLElement>('[role^=menuitem]') ?? []),
      ]);
      const found = items.find(({textContent}) => textContent.includes(label));
      expect(found).toBeDefined();
      return found as HTMLElement;
    });
    await userEvent.click(item);
  };
  await choose(rowOf(root, 'a'), 'Copy value');
  expect(copyText).toHaveBeenCalledWith('{\n  "b": [\n    12345678901234567890\n  ]\n}');
  await choose(root, 'Expand recursively');
  await vi.waitFor(() => expect(textsBelow(rowOf(rowOf(root, 'a'), 'b'))).toEqual(['0: 12345678901234567890']));
});

it('an object without a title shows its properties at once, and only remote objects are rendered', async () => {
  const {node, tree} = await Renderer.instance().render(await engine.value('{a: 1}'));
  document.body.append(node);
  await engine.peer.settled();
  expect(textsBelow(tree!.firstChild() as TreeElement)[0]).toBe('a: 1');
  // The textContent of a node leaves out its shadow tree, so an empty text means that there is no
  // title outside the tree.
  expect(node.textContent?.trim()).toBe('');
  await expect(Renderer.instance().render({})).rejects.toThrow("Can't render [object Object]");
  const plain = ObjectPropertiesSection.defaultObjectPresentation(RemoteObject.fromLocalObject('text'));
  expect(plain.shadowRoot?.querySelector('.value')?.textContent).toBe('"text"');
});

it('rows that were open are open again when the object is shown anew', async () => {
  const tree = new ObjectPropertiesSectionsTreeOutline();
  const controller = new ObjectPropertiesSectionsTreeExpandController(tree);
  // Evaluates the expression again and makes a new root, so neither the object nor its rows are
  // the same as before. What was open can be carried over only by the controller, under the id
  // "scope".
  const showScope = async (): Promise<RootElement> => {
    tree.removeChildren();
    const root = new RootElement(await engine.value('{a: {b: {c: 1}}, z: {}}'));
    root.title = 'Local';
    tree.appendChild(root);
    controller.watchSection('scope', root);
    await engine.peer.settled();
    return root;
  };
  const before = await showScope();
  expect(before.expanded).toBe(false);
  await open(before);
  await open(rowOf(before, 'a'));
  await open(rowOf(rowOf(before, 'a'), 'b'));

  const after = await showScope();
  // Reading c needs "a" and "b" to be open again, each after the rows above it have been loaded.
  expect(textOf(rowOf(rowOf(rowOf(after, 'a'), 'b'), 'c'))).toBe('c: 1');
  expect(rowOf(after, 'z').expanded).toBe(false);
  // After this the controller has forgotten the section, and the next root stays closed.
  controller.stopWatchSectionsWithId('scope');
  expect((await showScope()).expanded).toBe(false);
});

it('renewed rows show what has changed, and keep the selection, the focus and what is open', async () => {
  const tree = new ObjectPropertiesSectionsTreeOutline({readOnly: true});
  document.body.append(tree.element);
  const root = tree.rootElement();
  // Fills a detached element with the rows of the new object and then merges them into the root
  // that is on display.
  const renew = async (a: string, rest: string) => {
    const rows = new TreeElement();
    const array = 'Array.from({length: 250}, (_, i) => i)';
    const object = await engine.value(`{a: {b: ${a}}, array: ${array}, many: ${manyProperties(250)}, ${rest}}`);
    await ObjectPropertyTreeElement.populate(rows, object, true, true);
    await renewRows(root, rows);
  };
  await renew('{c: 1}', 'gone: 1, turns: 1, z: 1');
  await open(rowOf(root, 'a'));
  await open(rowOf(rowOf(root, 'a'), 'b'));
  await open(rowOf(root, 'array'));
  await open(rowOf(root, 'array').childAt(1)!);
  await open(rowOf(root, 'many'));
  rowOf(root, 'many').lastChild()!.select();
  // These are the 250 properties and the prototype, which is left out only at the top level here.
  await vi.waitFor(() => expect(rowOf(root, 'many').childCount()).toBe(251));
  // Both are kept from before the renewal, so that toBe can check for the very same row and not
  // just for an equal one.
  const c = rowOf(rowOf(rowOf(root, 'a'), 'b'), 'c');
  const element = rowOf(root, 'array').childAt(1)!.childAt(50);
  c.select();

  // Covers a changed value, an added and a removed property, and one that turns from a number into
  // an object.
  await renew('{c: 2, d: 0}', 'new: 1, turns: {}, z: 1');
  expect(textsBelow(root)).toEqual(['a: ', 'array: Array(250)', 'many: ', 'new: 1', 'turns: {}', 'z: 1']);
  expect(textsBelow(rowOf(rowOf(root, 'a'), 'b'))).toEqual(['c: 2', 'd: 0', '[[Prototype]]: Object']);
  expect(tree.selectedTreeElement).toBe(c);
  expect(c.listItemElement.hasFocus()).toBe(true);
  expect(rowOf(root, 'array').childAt(1)!.childAt(50)).toBe(element);
  expect(rowOf(root, 'many').childCount()).toBe(251);
  // This row is selected while its value is an object and then becomes null. The selection has to
  // end up on the row that shows the new value.
  rowOf(root, 'turns').select();
  await renew('null', 'turns: null, z: 1');
  expect(textOf(tree.selectedTreeElement!)).toBe('turns: null');

  // Only the beginning of a long text is shown at first.
  await renew('null', 'text: "a".repeat(20_000) + "old"');
  // Both texts begin with the same 20,000 characters, so what is visible doesn't differ. The
  // renewal has to notice the change in the hidden rest, or expanding would bring up "old".
  await renew('null', 'text: "a".repeat(20_000) + "new"');
  (rowOf(root, 'text').propertyValue as ExpandableTextPropertyValue).expandText();
  expect(textOf(rowOf(root, 'text'))).toMatch(/new"$/);
});
