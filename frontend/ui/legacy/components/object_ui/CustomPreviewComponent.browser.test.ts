/*
 * Tests the view that an app's formatter gives an object, in a real DOM. The object and the
 * function that returns the body live in a test engine, while the header is made up by each test.
 * Covered are the filtering of markup, the loading of the body by a click and the switch to the
 * standard view.
 */
import {beforeEach, expect, it, vi} from 'vitest';
import {Console} from '#core/common/events/Console.ts';
import {createEngine, type Engine} from '#testing/engine.ts';
import {setUpPage} from '#testing/page.ts';
import {CustomPreviewComponent} from './CustomPreviewComponent.ts';
import {standardViews} from './ObjectPropertiesSection.ts';

let engine: Engine;

beforeEach(() => {
  setUpPage();
  engine = createEngine();
});

/** The view of an object as the runtime sends it when the app has a formatter for it. */
async function preview(header: unknown, body?: string): Promise<CustomPreviewComponent> {
  const {objectId} = await engine.value('{a: 1}');
  const bodyGetterId = body && (await engine.value(`() => (${body})`)).objectId;
  // A string goes out as it is, so that a test can also send broken JSON.
  const customPreview = {header: typeof header === 'string' ? header : JSON.stringify(header), bodyGetterId};
  const object = engine.model.createRemoteObject({type: 'object', objectId, description: 'Object', customPreview});
  return new CustomPreviewComponent(object, standardViews);
}

const contentOf = ({element}: CustomPreviewComponent): HTMLElement =>
  element.shadowRoot!.querySelector('.custom-expandable-section') as HTMLElement;

it('renders markup without what could do harm', async () => {
  const errors = vi.spyOn(Console.instance(), 'error').mockImplementation(() => {});
  const header = [
    'div',
    {style: 'color: red', onclick: 'alert(1)'},
    'a',
    ['script', 'alert(1)'],
    ['object', {type: 'object', objectId: '1', description: 'Cart'}],
    ['object', {type: 'number', value: 7, description: '7'}],
    0,
  ];
  const element = contentOf(await preview(header)).firstElementChild as HTMLElement;
  expect([element.style.color, element.getAttributeNames()]).toEqual(['red', ['style']]);
  // "children" skips the text nodes, which leaves three elements. The refused script becomes an
  // empty span.
  const [script, cart, seven] = element.children;
  // The text is only "a0", since both objects have theirs in shadow roots, which textContent
  // doesn't enter.
  expect([script.outerHTML, element.textContent]).toEqual(['<span></span>', 'a0']);
  expect(cart.classList.contains('custom-expandable-section-standard-section')).toBe(true);
  expect(seven.shadowRoot!.querySelector('.value')!.textContent).toBe('7');

  // Valid JSON that isn't an element and invalid JSON both leave the section empty, each with its
  // own message.
  expect(contentOf(await preview('"text"')).childNodes).toHaveLength(0);
  expect(contentOf(await preview('{')).childNodes).toHaveLength(0);
  expect(errors.mock.calls.map(([text]) => text)).toEqual([
    'Broken formatter: element script is not allowed!',
    'Broken formatter: header should be an element node.',
    expect.stringContaining('Broken formatter: header is invalid json SyntaxError'),
  ]);
});

// Only null stands for "no body" and brings up the properties. An undefined body is rendered as
// text.
it.each([
  ['["ol", ["li", "one"], ["li", "two"]]', 'onetwo'],
  ['undefined', 'undefined'],
  ['null', 'a: 1'],
])('a body %s comes with the first click', async (body, text) => {
  const content = contentOf(await preview(['span', 'head'], body));
  document.body.append(content);
  const header = content.firstElementChild as HTMLElement;
  // Both clicks come before the body has arrived, so both request it. The second answer must be
  // dropped: it would add a third node and close the section again.
  header.click();
  header.click();
  await engine.peer.settled();
  const shown = content.lastChild as HTMLElement;
  // The view of the properties has its text in a shadow root, rendered markup has it directly.
  expect((shown.shadowRoot ?? shown).textContent).toContain(text);
  expect([content.childNodes.length, header.classList.contains('expanded')]).toEqual([2, true]);
  header.click();
  expect(header.classList.contains('expanded')).toBe(false);
  content.remove();
});

it('gives way to the standard view', async () => {
  const component = await preview(['span', 'head']);
  component.disassemble();
  expect(contentOf(component)).toBe(null);
  // The standard view is recognised by having a shadow root of its own.
  const standard = [...component.element.shadowRoot!.children].find(({shadowRoot}) => shadowRoot);
  expect(standard?.shadowRoot?.querySelector('.object-properties-section')).not.toBe(null);
});
