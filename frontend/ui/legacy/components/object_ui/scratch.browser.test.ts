/*
 * Lays out many kinds of values, an open tree and three popovers on one page and takes a picture
 * of it in the light and the dark theme. The result is for the eye: nothing is compared, and the
 * test fails only if a step throws or takes too long. Sections are added one after another, and
 * the engine has to settle after each expansion because rows are loaded asynchronously.
 */
import {it, vi} from 'vitest';
import {cdp, page} from 'vitest/browser';
import {AnchorBox} from '#core/dom_extension/AnchorBox.ts';
import {experiments} from '#core/root/Runtime.ts';
import {RemoteObject} from '#core/sdk/RemoteObject.ts';
import {createEngine} from '#testing/engine.ts';
import {setDarkTheme, setUpPage} from '#testing/page.ts';
import {PopoverHelper} from '#ui/legacy/PopoverHelper.ts';
import {ObjectPopoverHelper} from './ObjectPopoverHelper.ts';
import {ObjectPropertiesSection} from './ObjectPropertiesSection.ts';

experiments.register('react-native-specific-ui', '');
it('looks', async () => {
  setUpPage();
  const engine = createEngine();
  const box = document.createElement('div');
  box.style.cssText =
    'position:absolute;inset:0;overflow:auto;padding:8px;columns:2;background:var(--sys-color-surface)';
  document.body.append(box);
  // These are evaluated by the engine as source text. The doubled backslash in `'a"b\\nc'` is one
  // for this file's template literal, so the engine reads a line break.
  const expressions = [
    `{items: 3, total: 268.5, currency: 'CNY', coupon: null, lines: [{id: 1}, {id: 2}], at: new Date(0), none: undefined, ok: true, big: 12n, s: Symbol('x'), r: /a+/g, f(a, b) {}, arrow: (x) => x * 2, get lazy() { return {deep: 1} }, set lazy(v) {}, ' odd': 1, 'two words': 'a"b\\nc', _hidden: 1}`,
    `[1, , 3, 'four', {five: 5}]`,
    `new Map([['a', 1], [{k: 1}, [1, 2]]])`,
    `new Set([1, 'b'])`,
    `Array.from({length: 250}, (_, i) => ({i, square: i * i}))`,
    `new TypeError('Cannot read price')`,
    `new Uint8Array([1, 2, 3])`,
    `Promise.resolve(42)`,
    `class Cart { #secret = 1; total = 3; static x = 1; add(item) { return [1].map(x => x) } }`,
    `new (class Cart { #secret = 1; total = 3; get sum() { throw new Error('no sum') } })`,
    `{text: 'long '.repeat(5000), html: 'x'.repeat(20000)}`,
    `document.body`,
  ];
  for (const expression of expressions) {
    const value = await engine.value(expression);
    const section = ObjectPropertiesSection.defaultObjectPropertiesSection(value);
    // The page has two columns, and a section shouldn't be split between them.
    section.element.style.cssText =
      'break-inside: avoid; display: block; border-bottom: 1px solid var(--sys-color-divider)';
    box.append(section.element);
    // The node stays closed, so the picture has its one-line form.
    if (!expression.startsWith('document')) section.expand();
    await engine.peer.settled();
  }
  // A local object has its data here instead of in the engine. Its list of 300 numbers shows how
  // long lists look for such values.
  const local = ObjectPropertiesSection.defaultObjectPropertiesSection(
    RemoteObject.fromLocalObject({a: [1, {b: 'c'}], long: Array.from({length: 300}, (_, i) => i)}),
  );
  local.element.style.display = 'block';
  box.append(local.element);
  local.expand();
  await engine.peer.settled();
  {
    const value = await engine.value(
      `{list: Array.from({length: 250}, (_, i) => ({i})), text: 'a"b', o: {p: {q: 1}}, m: Object.fromEntries(Array.from({length: 210}, (_, i) => ['k' + i, i]))}`,
    );
    const section = new ObjectPropertiesSection(value, 'plain');
    section.element.style.display = 'block';
    box.append(section.element);
    section.expand();
    await engine.peer.settled();
    // The names follow the sorted order of the rows, not the order in the expression: `list`, `m`,
    // `o`, `text`. Another property in the object would have to be added here at its sorted place.
    const [list, m, o, text] = section.objectTreeElement().children();
    list.expand();
    o.expand();
    m.expand();
    await engine.peer.settled();
    // The rows of a level exist only once the level above has been opened and loaded, hence the
    // wait before each further step down.
    list.firstChild()!.nextSibling!.nextSibling!.expand();
    await engine.peer.settled();
    list.firstChild()!.nextSibling!.nextSibling!.firstChild()!.expand();
    await engine.peer.settled();
    // Hides the rows from index 3 to 194, so that the beginning and the end of the long list fit
    // into the picture together.
    m.children()
      .slice(3, 195)
      .forEach(c => (c.hidden = true));
    list
      .firstChild()!
      .nextSibling!.nextSibling!.children()
      .slice(3)
      .forEach(c => (c.hidden = true));
    text.select();
    // Puts the row into its editing state for the picture. The cast is needed because the type of
    // the rows doesn't declare this method.
    (text as any).startEditing();
    const glass = PopoverHelper.createPopover();
    await ObjectPopoverHelper.buildObjectPopover(
      await engine.value('{a: 1, b: {c: 2}, c: [1,2,3], d: "x".repeat(60)}'),
      glass,
    );
    // The popovers are anchored to fixed points near the bottom of the page, within the height of
    // 1450 set below, instead of to an element.
    glass.setContentAnchorBox(new AnchorBox(200, 1100, 10, 10));
    glass.show(document);
    const glass2 = PopoverHelper.createPopover();
    ObjectPopoverHelper.buildDescriptionPopover(
      'A description of something that is not a value of the app at all, but needs a few words.',
      'https://a.example/doc',
      glass2,
    );
    glass2.setContentAnchorBox(new AnchorBox(1000, 1200, 10, 10));
    glass2.show(document);
    const glass3 = PopoverHelper.createPopover();
    await ObjectPopoverHelper.buildObjectPopover(await engine.value('"  a text "'), glass3);
    glass3.setContentAnchorBox(new AnchorBox(700, 1250, 10, 10));
    glass3.show(document);
  }
  await new Promise(r => setTimeout(r, 200));
  // The window is made a little taller than the viewport, 1500 against 1450, so that the viewport
  // fits into it.
  await cdp().send('Emulation.setDeviceMetricsOverride', {
    width: 1280,
    height: 1500,
    deviceScaleFactor: 1,
    mobile: false,
  });
  await page.viewport(1280, 1450);
  // Both pictures are taken of the same elements, so open rows, the editor and the popovers are
  // the same in each and only the colors differ.
  for (const dark of [false, true]) {
    setDarkTheme(dark);
    await page.screenshot({path: `../../../../../node_modules/.cache/objects/objects-${dark ? 'dark' : 'light'}.png`});
  }
}, 60000);
