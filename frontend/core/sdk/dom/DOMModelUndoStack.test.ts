/*
 * Checks that one undo stack keeps edits in two targets, and in a style sheet, in a single order.
 * The first test replays random steps against a plain list of expected states and compares the
 * page with the list after each burst. The second makes a backend refuse an undo. Both start from
 * the same small page and fresh singletons.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {FrameManager} from '#core/sdk/page/FrameManager.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import {nodeOf} from '#testing/domNodes.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {DOMModelUndoStack} from './DOMModelUndoStack.ts';

beforeEach(() => {
  createSettings();
  registerModels();
  FrameManager.instance({forceNew: true});
  DOMModelUndoStack.instance({forceNew: true});
});

/** Two elements "a" and "b", the second in a frame with a target and a history of its own. */
async function openPage() {
  const {target, page} = await attachToPage({
    'index.html': `<style>#a{order:100}</style><p id="a" title="100"></p><i id="i"></i><iframe id="f" src="{{otherOrigin}}/f.html"></iframe>`,
    'f.html': '<p id="b" title="100">',
  });
  const [a, frame] = [await nodeOf(target, 'a'), await nodeOf(target, 'f')];
  const body = await vi.waitUntil(() => frame.contentDocument()?.body);
  const [b] = (await body.getChildNodesPromise())!;
  return {page, a, b, stack: DOMModelUndoStack.instance()};
}

test.each([
  ['one by one', 1],
  ['faster than the page answers', 5],
])('random edits, undos and redos, %s, step through the states as through a list', async (_name, burst) => {
  const {page, a, b, stack} = await openPage();
  const css = a.domModel().cssModel();
  // An empty array is truthy, so the length check is what keeps this waiting until the sheet is
  // known.
  const [{id}] = await vi.waitUntil(() => css.styleSheetHeaders().length && css.styleSheetHeaders());
  const setOrder = (value: number, isMajor: boolean) =>
    css.setStyleText(id, new TextRange(0, 3, 0, 12), `order:${value}`, isMajor);
  // The fixed text ranges stay valid because the replacements keep their lengths: selectors have
  // two characters and orders three digits. The last edit sends two minor changes and a major one,
  // which must count as one state.
  const edits: Array<(value: number) => Promise<unknown>> = [
    value => a.setAttributeValuePromise('title', `${value}`),
    value => b.setAttributeValuePromise('title', `${value}`),
    value => css.setSelectorText(id, new TextRange(0, 0, 0, 2), value % 2 ? '#b' : '.b'),
    value => Promise.all([setOrder(777, false), setOrder(888, false), setOrder(value, true)]),
  ];
  // The script runs in the main frame, so the title of b is read from the mirror instead.
  const inPage = async () =>
    `${await page.evaluate('a.title')} ${b.getAttribute('title')} ${await css.getStyleSheetText(id)}`;

  let seed = 5;
  // The fixed seed makes runs repeatable. The first draw is 84035 % 8 = 3, an undo with nothing to
  // undo.
  const random = (count: number) => (seed = (seed * 16807) % 2147483647) % count;
  const states = [['100', '100', '#a', '100']];
  let index = 0;
  const steps: string[] = [];
  for (let value = 101; value < 230; ) {
    const running: Array<Promise<unknown>> = [];
    for (let i = 0; i < burst; i++) {
      const action = random(8);
      value++;
      steps.push(['redo', 'undo', 'undo', 'undo'][action] ?? `edit ${action - 4}`);
      if (action < 4) {
        // Clamped because undo and redo do nothing at the ends.
        index = Math.min(Math.max(index + (action ? -1 : 1), 0), states.length - 1);
        running.push(action ? stack.undo() : stack.redo());
      } else {
        const kind = action - 4;
        // An edit discards the states that could be redone: at index 1 of four states, two remain
        // and the new one gets index 2.
        states.length = index + 1;
        index = states.push(states[index].with(kind, kind === 2 ? (value % 2 ? '#b' : '.b') : `${value}`)) - 1;
        running.push(edits[kind](value));
      }
    }
    await Promise.all(running);
    const [title, frameTitle, selector, order] = states[index];
    const expected = `${title} ${frameTitle} ${selector}{order:${order}}`;
    await expect.poll(inPage, {message: steps.join(', ')}).toBe(expected);
  }
});

test('after an undo that the page no longer allows, the next one takes back the edit before', async () => {
  const {page, a, b, stack} = await openPage();
  await b.setAttributeValuePromise('title', '1');
  await a.setAttributeValuePromise('title', '2');
  await a.removeNode();
  await page.evaluate('i.remove()');
  // Refused, which drops both entries of a's model and leaves only the edit of b for the next
  // undo.
  await stack.undo();
  await stack.undo();
  await expect.poll(() => b.getAttribute('title')).toBe('100');
});
