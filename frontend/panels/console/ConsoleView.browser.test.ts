/*
 * Opens a real Console view in a browser and checks what the user would see: the order and folding
 * of rows, groups, clearing, scrolling, searching, menus, saving and pasting. A test gets its
 * view, models and target from showConsole, feeds messages in through log, report or the models,
 * and waits with settled or expectRows, because rows can be drawn some time after a message
 * arrives. Where rows or counts are read without polling, the result has to be there as soon as
 * the call before it returns. Scroll position, focus and selection are live browser state, so
 * tests that depend on them let the list settle first and act afterwards.
 */
import {afterEach, describe, expect, it, vi} from 'vitest';
import {cdp, page, userEvent} from 'vitest/browser';
import {Console} from '#core/common/events/Console.ts';
import {moduleSetting, Settings} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {Runtime} from '#core/root/Runtime.ts';
import {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {ConsoleMessage, type ConsoleMessageDetails, type MessageLevel} from '#core/sdk/runtime/ConsoleMessage.ts';
import {ConsoleModel} from '#core/sdk/runtime/ConsoleModel.ts';
import {RuntimeModel} from '#core/sdk/runtime/RuntimeModel.ts';
import {showConsole} from '#testing/consoleView.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {registerRenderer} from '#ui/legacy/tree/Renderer.ts';
import {SearchConfig} from '#ui/legacy/views/SearchableView.ts';
import {ConsoleView} from './ConsoleView.ts';
import type {ConsoleGroupViewMessage} from './rows/ConsoleGroupViewMessage.ts';

/**
 * Derived from showConsole, so the helpers below keep in step with whatever it returns.
 */
type Shown = Awaited<ReturnType<typeof showConsole>>;

// Spies here sit on shared objects such as ContextMenu.prototype, performance and the host
// instance; left in place, they would change the tests that follow.
afterEach(() => void vi.restoreAllMocks());

/** Waits until this many rows are drawn. */
const settled = ({view}: Shown, count: number) => expect.poll(() => view.viewport.itemCount).toBe(count);
/**
 * requestAnimationFrame serves directly as the promise's executor: resolve becomes its callback,
 * and the reject passed as second argument is ignored. The promise resolves in the callback phase
 * of the next frame.
 */
const frame = () => new Promise(requestAnimationFrame);

/** The texts of the visible rows with their repeat counts, as "hello ×2". */
const texts = ({view}: Shown): string[] =>
  Array.from({length: view.itemCount()}, (_, index) => {
    // The index stays below itemCount(), which is why the row is taken as present.
    const row = view.itemElement(index)!;
    // A single row stays bare, so three folded messages read "x ×3" while one reads "x".
    return row.repeatCount() > 1 ? `${row.toMessageTextString()} ×${row.repeatCount()}` : row.toMessageTextString();
  });

/**
 * Gives back an unfinished polling assertion: nothing is checked until the caller adds a matcher
 * and awaits it. The texts are read anew at each try.
 */
const expectRows = (shown: Shown) => expect.poll(() => texts(shown));

/** Adds a message that is no console call. */
function report(
  {model, target}: Shown,
  text: string,
  {level = 'info', ...details}: ConsoleMessageDetails & {level?: MessageLevel} = {},
): ConsoleMessage {
  // The level is split off and defaults to 'info'; the remaining details go through unchanged.
  // Without a timestamp among them the message is created with none, which the tests on clocks
  // make use of.
  const message = new ConsoleMessage(target.model(RuntimeModel), 'network', level, text, details);
  model.addMessage(message);
  return message;
}

const isAtEnd = ({view}: Shown): boolean => {
  // scrollTop can be fractional while the two heights are rounded, so up to 2 pixels of distance
  // still count as the end. With heights 5000 and 400 and a scrollTop of 4599.5, the distance is
  // 0.5 and the list is at its end.
  const {scrollTop, clientHeight, scrollHeight} = view.viewport.element;
  return scrollHeight - clientHeight - scrollTop <= 2;
};

describe('rows', () => {
  // Arrival is b(20), c(30), a(10), b2(20). Sorting by time gives 10, 20, 20, 30, and the tie at
  // 20 has to keep b before b2.
  it('stand in the order of their times, equal ones in the order in which they came', async () => {
    const shown = await showConsole();
    report(shown, 'b', {timestamp: 20});
    report(shown, 'c', {timestamp: 30});
    report(shown, 'a', {timestamp: 10});
    report(shown, 'b2', {timestamp: 20});
    await expectRows(shown).toEqual(['a', 'b', 'b2', 'c']);
  });

  it.each([
    ['are folded when they say the same', {}, ['x ×3', 'y']],
    ['stay apart when each has its time', {'console-timestamps-enabled': true}, ['x', 'x', 'x', 'y']],
    ['stay apart when similar ones are not grouped', {'console-group-similar': false}, ['x', 'x', 'x', 'y']],
  ])('%s', async (_name, settings, expected) => {
    const shown = await showConsole(settings);
    shown.log('x');
    // This message is filtered out by its level, yet it arrives between two equal ones. The
    // expected "x ×3" shows that a hidden message does not interrupt the folding.
    shown.log('hidden', {type: 'debug'});
    shown.log('x');
    shown.log('x');
    shown.log('y');
    await expectRows(shown).toEqual(expected);
    // Rows added one at a time and rows from a full update have to agree, so the same expectation
    // is checked a second time, now without waiting.
    shown.view.updateMessageList();
    expect(texts(shown)).toEqual(expected);
  });

  it('of commands and results stay together at the end, whatever the clocks say', async () => {
    const shown = await showConsole();
    const model = shown.target.model(RuntimeModel)!;
    // 1e9 milliseconds is more than eleven days ahead, so sorting by time alone would put this row
    // after the command and its result.
    shown.log('from the future', {timestamp: Date.now() + 1e9});
    const command = new ConsoleMessage(model, 'javascript', null, '1 + 1', {type: 'command'});
    shown.model.addMessage(command);
    // An undefined result must add no row: the list below has three entries, not four.
    shown.view.printResult(undefined, command);
    shown.view.printResult(model.createRemoteObject({type: 'number', value: 2, description: '2'}), command);
    await expectRows(shown).toEqual(['from the future', '1 + 1', '2']);
    // Index 2 is the result row. Its class marks it as standing directly below its command, which
    // holds only if no other row has come between them.
    const result = shown.view.itemElement(2)!.element();
    expect(result.classList).toContain('console-adjacent-user-command-result');
  });

  it('of the workbench move no entry of an app with a slow clock', async () => {
    const shown = await showConsole();
    // The app's clock runs one hour behind. Compared by raw time, the two messages without a
    // timestamp of their own would land after 'second' instead of between the app's entries.
    const time = Date.now() - 3_600_000;
    shown.log('first', {timestamp: time});
    Console.instance().log('note');
    report(shown, 'request blocked');
    shown.log('second', {timestamp: time + 10});
    // Ten milliseconds before 'first', so this one does move up: a given time still counts among
    // entries of the same slow clock.
    report(shown, 'late', {timestamp: time - 10});
    await expectRows(shown).toEqual(['late', 'first', 'note', 'request blocked', 'second']);
  });

  it('of an app stay in order when its clock is set back', async () => {
    const shown = await showConsole();
    const now = Date.now();
    // The keys are kept in insertion order, so this object is both the order of arrival and the
    // expected order of rows. Sorted by raw time it would read 'corrected by a second', 'last',
    // 'third', 'first', 'second', 'wrong clock'.
    const times = {
      first: now,
      'wrong clock': now + 1e9,
      second: now + 100,
      third: now - 60_000,
      'corrected by a second': now - 61_000,
      last: now - 60_500,
    };
    for (const [text, timestamp] of Object.entries(times)) {
      shown.log(text, {timestamp});
    }
    await expectRows(shown).toEqual(Object.keys(times));
  });

  it('of a page stay in order when the clock is set back, also its errors and those of the browser', async () => {
    const shown = await showConsole();
    const runtime = shown.target.model(RuntimeModel)!;
    // Takes the route of an uncaught exception through the runtime model instead of log, so that
    // errors are checked against the same clock change.
    const throwError = (text: string, timestamp: number) =>
      runtime.exceptionThrown(timestamp, {exceptionId: 1, text, lineNumber: 0, columnNumber: 0});
    const now = Date.now();
    shown.log('before', {timestamp: now});
    // From here on the times lie about a minute before the first entry but rise among themselves:
    // -60,000, -59,900, -59,800. The three kinds of message must share one idea of the changed
    // clock, or they would be torn apart.
    throwError('error', now - 60_000);
    report(shown, 'failed to load', {timestamp: now - 59_900});
    shown.log('after', {timestamp: now - 59_800});
    await expectRows(shown).toEqual(['before', 'error', 'failed to load', 'after']);
    // After clearing, the order has to work from an empty list again. Just the two new rows are
    // expected, so the four earlier ones are gone as well.
    ConsoleModel.requestClearMessages();
    shown.log('first', {timestamp: now - 59_000});
    throwError('second', now - 58_000);
    await expectRows(shown).toEqual(['first', 'second']);
  });

  it('of the workbench stand where they came, also if the Console is opened later', async () => {
    const shown = await showConsole();
    shown.log('before', {timestamp: Date.now() - 1000});
    Console.instance().log('note');
    shown.log('after', {timestamp: Date.now() + 1000});
    // The second view is created after all three messages have come, so it cannot rely on having
    // seen them arrive; the place of 'note' has to follow from what the model holds.
    shown.view.detach();
    const view = new ConsoleView();
    view.show(shown.root.element);
    // Spreading shown and then naming view replaces the old view, so texts reads the new one.
    // There is no poll: the rows must be complete once show returns.
    expect(texts({...shown, view})).toEqual(['before', 'note', 'after']);
  });

  it('of cross-origin errors are left out on demand, and not counted as hidden', async () => {
    const shown = await showConsole();
    // Timestamp 1 puts this row before 'x', which makes the expected order certain.
    report(shown, 'blocked', {category: 'cors', timestamp: 1});
    shown.log('x');
    shown.log('hidden by its level', {type: 'debug'});
    await expectRows(shown).toEqual(['blocked', 'x']);
    moduleSetting('console-shows-cors-errors').set(false);
    await expectRows(shown).toEqual(['x']);
    // Two messages are now missing from the list, but the count stays at 1: just the one hidden by
    // its level is included.
    expect(shown.view.contentElement.deepTextContent()).toContain('1 hidden');
  });
});

describe('groups', () => {
  it('hide their rows while they are collapsed, and end where they were ended', async () => {
    const shown = await showConsole();
    shown.log('outer', {type: 'startGroup'});
    shown.log('in outer');
    shown.log('inner', {type: 'startGroupCollapsed'});
    shown.log('in inner');
    shown.log('', {type: 'endGroup'});
    shown.log('in outer again');
    shown.log('', {type: 'endGroup'});
    // One endGroup more than there are open groups. It must have no effect, and 'outside' stays at
    // the top level.
    shown.log('', {type: 'endGroup'});
    shown.log('outside');
    await expectRows(shown).toEqual(['outer', 'in outer', 'inner', 'in outer again', 'outside']);
    // Row 2 is 'inner', which began collapsed; opening it inserts 'in inner' right below it. The
    // rows are read at once, so the change has to be synchronous.
    (shown.view.itemElement(2) as ConsoleGroupViewMessage).setCollapsed(false);
    expect(texts(shown)).toEqual(['outer', 'in outer', 'inner', 'in inner', 'in outer again', 'outside']);
    // Collapsing the outer group also hides the inner one, although that is still open: six rows
    // become two.
    (shown.view.itemElement(0) as ConsoleGroupViewMessage).setCollapsed(true);
    expect(texts(shown)).toEqual(['outer', 'outside']);
  });

  it('take in a late row by its time', async () => {
    const shown = await showConsole();
    shown.log('group', {type: 'startGroupCollapsed', timestamp: 10});
    shown.log('', {type: 'endGroup', timestamp: 20});
    shown.log('after', {timestamp: 20});
    // Time 15 lies between the group's start at 10 and its end at 20, so the row belongs to the
    // collapsed group and is not shown, even though it came after the group had ended. 'after'
    // shares time 20 with the end and stays outside.
    report(shown, 'late', {timestamp: 15});
    await expectRows(shown).toEqual(['group', 'after']);
  });

  it('of similar messages are made by the fifth, where the first stands', async () => {
    const shown = await showConsole();
    const reportRequest = (index: number) =>
      report(shown, `Fetch finished loading: GET "https://a.test/${index}".`, {timestamp: 10 * index});
    for (let index = 1; index <= 4; index++) {
      reportRequest(index);
    }
    // Time 25 falls between the second request (20) and the third (30). Four requests do not make
    // a group yet, so five single rows are expected.
    shown.log('between', {timestamp: 25});
    await expectRows(shown).toHaveLength(5);
    reportRequest(5);
    // The group takes the place of its first member at time 10, ahead of 'between' at 25, and the
    // four rows already drawn disappear into it. The URLs that differ are replaced by a
    // placeholder in its title.
    await expectRows(shown).toEqual([expect.stringMatching(/<URL>.* ×5$/), 'between']);
    (shown.view.itemElement(0) as ConsoleGroupViewMessage).setCollapsed(false);
    reportRequest(6);
    // Group title, six requests and 'between' make eight rows: a sixth message joins the existing
    // open group instead of starting a new one.
    await expectRows(shown).toHaveLength(8);
    expect(texts(shown).at(-1)).toBe('between');
  });
});

describe('clearing', () => {
  it('by the app leaves its note alone, unless the log is preserved', async () => {
    const shown = await showConsole();
    shown.log('x');
    shown.log('', {type: 'clear'});
    await expectRows(shown).toEqual(['Console was cleared']);
    // With the log preserved, the second clear must keep all earlier rows, including the note of
    // the first clear, and adds a different note of its own.
    moduleSetting('preserve-console-log').set(true);
    shown.log('y');
    shown.log('', {type: 'clear'});
    await expectRows(shown).toEqual([
      'Console was cleared',
      'y',
      "console.clear() was prevented due to 'Preserve log'",
    ]);
  });

  it('moves the focus from a row to the prompt', async () => {
    const shown = await showConsole();
    shown.log('x');
    await settled(shown, 1);
    // The focus has to be inside the list before the clearing; otherwise there would be nothing to
    // hand over to the prompt.
    shown.view.viewport.contentElement().focus();
    shown.model.clear();
    // Clearing the model empties the view at once, without waiting for a frame.
    expect(shown.view.itemCount()).toBe(0);
    expect((await shown.view.prompt.load()).hasFocus()).toBe(true);
  });
});

describe('the list', () => {
  // Entries get 0 to 3 extra lines in turn, so entry 6 has two. Rows of different heights keep the
  // scrolling tests from passing on the assumption that all rows are equally high.
  const fill = (shown: Shown, count = 300) => {
    for (let index = 0; index < count; index++) {
      shown.log(`entry ${index}\n${'line\n'.repeat(index % 4)}`);
    }
  };
  // Yields undefined for a row that has no element at the moment, so a comparison with a number
  // fails instead of passing by accident.
  const topOf = (shown: Shown, index: number): number | undefined =>
    shown.view.viewport.renderedElementAt(index)?.getBoundingClientRect().top;

  it('stays at its end while entries come and rows grow', async () => {
    const shown = await showConsole();
    fill(shown);
    await settled(shown, 300);
    expect(isAtEnd(shown)).toBe(true);
    // The last row grows without a new message, so the list has to notice the change of size
    // itself to stay at its end.
    shown.view.viewport.renderedItems.at(-1)!.element().append(document.createElement('br'), 'more');
    await frame();
    expect(isAtEnd(shown)).toBe(true);
    // 300 entries are in the list, but fewer than half of them may have elements: rows far from
    // the view are not kept in the page.
    expect(shown.view.viewport.renderedItems.length).toBeLessThan(150);
  });

  it('is filled while rows rush by, and has two screens of them after that', async () => {
    const shown = await showConsole();
    // Twenty rows of twenty lines each come first. What the list learns from such tall rows would
    // be far too few for the one-line rows that follow in a single burst.
    for (let i = 0; i < 20; i++) {
      shown.log(`${i}\n`.repeat(20));
    }
    await settled(shown, 20);
    const {viewport} = shown.view;
    for (let i = 0; i < 200; i++) {
      shown.log(`low ${i}`);
    }
    await settled(shown, 220);
    // Checked right after the burst: the drawn rows must at least cover the visible area, leaving
    // no blank gap.
    expect(viewport.contentElement().offsetHeight).toBeGreaterThanOrEqual(viewport.visibleHeight());
    // The number of lowest rows that fill two visible heights. At a height of 400 and a minimum
    // row height of 20 that is 40 rows.
    const twoScreens = Math.ceil((viewport.visibleHeight() * 2) / shown.view.minimumRowHeight());
    await expect.poll(() => viewport.renderedItems.length).toBe(twoScreens);
  });

  it('is not refreshed for each repetition of a message', async () => {
    const shown = await showConsole();
    shown.log('x');
    shown.log('x');
    await settled(shown, 1);
    // The spy is set after the first two messages have folded into one row, so the drawing of that
    // row is not counted.
    const refresh = vi.spyOn(shown.view.viewport, 'refresh');
    for (let count = 3; count <= 12; count++) {
      shown.log('x');
      await Promise.resolve(); // As if each came in a task of its own.
    }
    // Ten more repetitions came, from 3 to 12, without a refresh, yet the bubble shows 12: the
    // count is updated in the existing row.
    expect(refresh).not.toHaveBeenCalled();
    expect(shown.view.itemElement(0)!.element().querySelector('dt-small-bubble')!.textContent).toBe('12');
  });

  it('moves no row in view once the user has scrolled, whatever comes above or below', async () => {
    const shown = await showConsole();
    fill(shown);
    await settled(shown, 300);
    const {viewport} = shown.view;
    // A synthetic wheel event scrolls nothing by itself. It tells the list that the user is
    // acting, and the line below does the actual scrolling.
    viewport.element.dispatchEvent(new WheelEvent('wheel', {deltaY: -500, bubbles: true}));
    viewport.element.scrollTop -= 500;
    await new Promise(resolve => setTimeout(resolve, 250));
    // The first visible row may be partly cut off above, so the one after it is taken as the mark
    // to watch.
    const index = viewport.firstVisibleIndex() + 1;
    const top = topOf(shown, index);
    expect(top).toBeGreaterThan(0);

    fill(shown, 50);
    await settled(shown, 350);
    expect(topOf(shown, index)).toBeCloseTo(top!, 0);
    // These times lie before those of the filled entries, so twenty rows are inserted above the
    // view. The watched row goes from index to index + 20, for example from 200 to 220, but must
    // stay at the same height on the screen.
    for (let late = 0; late < 20; late++) {
      report(shown, `late ${late}`, {timestamp: 1_600_000_000_000 + late});
    }
    await settled(shown, 370);
    expect(topOf(shown, index + 20)).toBeCloseTo(top!, 0);
    expect(isAtEnd(shown)).toBe(false);

    // Scrolling up by 40 pixels has to move the row down by 40: the list holds its rows in place
    // without blocking the user's own scrolling.
    viewport.element.scrollTop -= 40;
    await frame();
    expect(topOf(shown, index + 20)).toBeCloseTo(top! + 40, 0);

    // After a command the list scrolls to the end, where the result appears.
    shown.model.addMessage(new ConsoleMessage(null, 'javascript', null, 'cart', {type: 'command'}));
    await expect.poll(() => isAtEnd(shown)).toBe(true);
  });

  it('stays at its end when the prompt below it grows', async () => {
    const shown = await showConsole();
    fill(shown);
    await settled(shown, 300);
    // Later refreshes would also lead to the end.
    await new Promise(resolve => setTimeout(resolve, 700));
    // The extra padding takes 50 pixels from the list. Reading the position straight away forces a
    // layout before the list can react, so it is briefly off its end; the poll then waits for it
    // to return.
    shown.view.prompt.element.style.paddingBottom = '50px';
    expect(isAtEnd(shown)).toBe(false);
    await expect.poll(() => isAtEnd(shown), {timeout: 3000}).toBe(true);
  });

  it('stays at its end when something above it takes a part of its height', async () => {
    const shown = await showConsole();
    fill(shown);
    await settled(shown, 300);
    const {element} = shown.view.viewport;
    const above = document.createElement('div');
    // 'flex: none' keeps the full 100 pixels, so they have to come out of the height of the list.
    above.style.cssText = 'flex: none; height: 100px';
    element.before(above);
    await expect.poll(() => isAtEnd(shown)).toBe(true);
    // Proves that the inserted element really pushed the list down; without it the test could pass
    // with nothing changed.
    expect(element.getBoundingClientRect().top).toBeGreaterThan(100);
  });

  it('shows large text of a page as high as it is', async () => {
    const shown = await showConsole();
    const {page: inspected} = await attachToPage({'index.html': ''});
    await inspected.evaluate("console.log('%cBig', 'font-size: 60px')");
    // Queried afresh at each try, since the row appears later. Until it exists, offsetHeight is
    // undefined and the poll goes on.
    const big = () => shown.view.viewport.element.querySelector<HTMLElement>('[style*="font-size: 60px"]');
    await expect.poll(() => big()?.offsetHeight).toBeGreaterThanOrEqual(60);
  });

  it('follows to the result of a command that is entered right after a click', async () => {
    const shown = await showConsole();
    fill(shown);
    await settled(shown, 300);
    const {element} = shown.view.viewport;
    // Together with the mouseup below this is a complete click in the list. It must not leave the
    // list in the state of a user who is reading further up, or the result would arrive out of
    // view.
    element.dispatchEvent(new MouseEvent('mousedown', {bubbles: true}));
    document.dispatchEvent(new MouseEvent('mouseup'));
    shown.model.addMessage(new ConsoleMessage(null, 'javascript', null, 'cart', {type: 'command'}));
    shown.view.prompt.element.style.paddingBottom = '50px';
    await new Promise(resolve => setTimeout(resolve, 400));
    shown.log('result');
    // 300 entries, the command and the result.
    await settled(shown, 302);
    await expect.poll(() => isAtEnd(shown)).toBe(true);
  });

  it('draws nothing while it is hidden, and has all when it is back', async () => {
    const shown = await showConsole();
    shown.log('a');
    await settled(shown, 1);
    shown.view.detach();
    // Spied on after detaching, and checked after two frames, so that an update scheduled for the
    // next frame would also be caught.
    const invalidate = vi.spyOn(shown.view.viewport, 'invalidate');
    shown.log('b');
    report(shown, 'earlier', {timestamp: 1});
    await frame();
    await frame();
    expect(invalidate).not.toHaveBeenCalled();
    shown.view.show(shown.root.element);
    // Both messages that came while the view was hidden are there as soon as show returns, and
    // 'earlier' with time 1 is sorted to the front.
    expect(texts(shown)).toEqual(['earlier', 'a', 'b']);
    expect(shown.view.viewport.renderedItems.length).toBe(3);
  });

  it('copies a selection as text, also of rows that have left the page', async () => {
    const shown = await showConsole();
    for (let index = 0; index < 300; index++) {
      shown.log(`entry ${index}`);
    }
    await settled(shown, 300);
    const {viewport} = shown.view;
    viewport.forceScrollItemToBeFirst(10);
    // The first text node of a row's message. The row has to be drawn at that moment, which is why
    // the test scrolls before each use.
    const textIn = (index: number): Node =>
      viewport.renderedElementAt(index)!.querySelector('.console-message-text')!.childTextNodes()[0];
    const selection = viewport.element.getComponentSelection()!;
    // Offset 3 in 'entry 10' leaves 'ry 10' as the first line to be copied.
    selection.setBaseAndExtent(textIn(10), 3, textIn(11), 2);
    viewport.forceScrollItemToBeLast(299);
    await frame();
    // Makes sure that the start of the selection has left the page; from here on its text cannot
    // come from the DOM alone.
    expect(viewport.renderedElementAt(10)).toBeNull();
    // Rows 10 to 299 make 290 lines, and offset 5 cuts the last one to 'entry'.
    selection.extend(textIn(299), 5);
    const lines = viewport.selectedText()!.split('\n');
    expect([lines.length, lines[0], lines[1], lines.at(-1)]).toEqual([290, 'ry 10', 'entry 11', 'entry']);

    // Focus in a row sends the shortcut to the list, which then selects all 300 rows, not just
    // those drawn.
    viewport.renderedElementAt(299)!.focus();
    await userEvent.keyboard('{Control>}a{/Control}');
    expect(viewport.selectedText()!.split('\n')).toHaveLength(300);
  });

  /** Scrolls step by step, so that each row comes into view. */
  const scrollThrough = async ({view: {viewport}}: Shown, end: 'top' | 'bottom') => {
    // Otherwise the list could pull itself back to its end between the steps.
    viewport.setStickToBottom(false);
    // The browser clamps scrollTop at both ends, so a step that changes nothing means the end is
    // reached. Starting at -1, which scrollTop is not, guarantees a first step.
    for (let top = -1; top !== viewport.element.scrollTop; ) {
      top = viewport.element.scrollTop;
      viewport.element.scrollTop += (end === 'top' ? -1 : 1) * viewport.visibleHeight();
      await frame();
    }
  };

  it('has elements for few of the rows that it has shown', async () => {
    const shown = await showConsole();
    const count = async () => {
      // Detached nodes count until they are collected, so garbage has to go first for the two
      // counts to be comparable.
      await cdp().send('HeapProfiler.collectGarbage');
      return (await cdp().send('Memory.getDOMCounters')).nodes;
    };
    const before = await count();
    fill(shown, 3000);
    await settled(shown, 3000);
    await scrollThrough(shown, 'top');
    // All 3000 rows have been in view, but the page may have gained less than one node per row.
    expect(await count()).toBeLessThan(before + 3000);
  });

  it('shows rows as the user left them when they come back, also after their page has gone', async () => {
    // The log must be preserved, as the reload further down would otherwise take the rows along
    // with the page.
    const shown = await showConsole({'preserve-console-log': true});
    const {page: inspected, target} = await attachToPage({'index.html': ''});
    // The id changes when the page is reloaded, and is undefined while there is no execution
    // context.
    const contextId = () => target.model(RuntimeModel)!.executionContexts()[0]?.uniqueId;
    const firstContextId = contextId();
    await inspected.evaluate(`
      console.log({open: {deep: 1}});
      console.log(new Error('outer', {cause: new Error('inner')}));
      console.log(function add(a, b) {}.bind(null));
    `);
    await settled(shown, 3);
    // The row objects are kept, not their elements, because elements may be dropped and made again
    // while the rows live on.
    const [opened, ...others] = shown.view.viewport.renderedItems;
    const contents = () => [opened, ...others].map(row => row.element().deepTextContent());
    // Opening the object is the one change made by the user here. The expected 'deep: 1' appears
    // only after its properties have been loaded.
    opened.element().querySelector<HTMLElement>('.console-object')!.click();
    await expect
      .poll(contents)
      .toEqual([
        expect.stringContaining('deep: 1'),
        expect.stringContaining('Caused by: Error: inner'),
        expect.stringContaining('add(a, b)'),
      ]);
    const [openedElement, ...otherElements] = [opened, ...others].map(row => row.element());
    const before = contents();

    fill(shown); // These entries are older, so they come first.
    await settled(shown, 303);
    await scrollThrough(shown, 'top');
    await inspected.send('Page.reload');
    await expect.poll(contextId).not.toBe(firstContextId);
    await scrollThrough(shown, 'bottom');
    // The rows were out of view while the page was replaced, so their text can no longer be
    // fetched from it and has to match what was shown before.
    await expect.poll(contents).toEqual(before);
    // The opened row keeps its very element, and with it the state the user gave it. The untouched
    // rows lose theirs and show the same text in new ones.
    expect(opened.element()).toBe(openedElement);
    expect(otherElements.filter(element => element.isConnected)).toEqual([]);
  });

  it('leaves a text that is being edited in a row as it is, wherever the list goes', async () => {
    const shown = await showConsole();
    fill(shown, 100);
    await settled(shown, 100);
    const {viewport} = shown.view;
    // The second row from the end, so that it is drawn now but far from view once more entries
    // have come.
    const field = viewport.renderedItems.at(-2)!.element().appendChild(document.createElement('input'));
    field.focus();
    await userEvent.keyboard('half');
    fill(shown, 200);
    await settled(shown, 300);
    // New entries would normally keep the list at its end; a field being edited holds it back.
    expect(isAtEnd(shown)).toBe(false);
    await scrollThrough(shown, 'bottom');
    await scrollThrough(shown, 'top');
    // Comparing with the lower edge is enough, since the list stands at its top when this is first
    // used and the field lies below.
    const isInView = () => field.getBoundingClientRect().top < viewport.element.getBoundingClientRect().bottom;
    expect(isInView()).toBe(false);
    await userEvent.keyboard(' typed');
    // The second half reaches the same field, so it has kept its element and the focus while out
    // of view.
    expect(field.value).toBe('half typed');
    // Typing leads back to the field.
    await expect.poll(isInView).toBe(true);
    // Without the focus the row is an ordinary one again, and its element goes when the list moves
    // on.
    field.blur();
    await scrollThrough(shown, 'bottom');
    expect(field.isConnected).toBe(false);
  });

  it('is walked by keys', async () => {
    const shown = await showConsole();
    fill(shown, 40);
    await settled(shown, 40);
    const {viewport} = shown.view;
    // An index among the drawn rows, equal to the index in the list as long as row 0 is drawn, as
    // it is after Home. Without a selected row it is -1.
    const selected = () => viewport.renderedItems.findIndex(row => row.element().matches('.console-selected'));
    viewport.contentElement().focus();
    await userEvent.keyboard('{Home}');
    expect([selected(), viewport.stickToBottom()]).toEqual([0, false]);
    // From row 0 the keys lead to 1, 2 and back to 1.
    await userEvent.keyboard('{ArrowDown}{ArrowDown}{ArrowUp}');
    expect(selected()).toBe(1);
  });
});

describe('a search', () => {
  // The two flags of the configuration turn off case sensitivity and regular expressions, so
  // 'cart' also finds 'Cart'. Of the last two arguments, true asks for a jump to a match.
  const search = ({view}: Shown, query: string, backwards = false): void => {
    view.searchableView().showSearchField();
    view.search.performSearch(new SearchConfig(query, false, false), true, backwards);
  };
  // Lists each drawn row with a current match, so a result of length one also shows that no second
  // row is marked.
  const current = ({view}: Shown): string[] =>
    view.viewport.renderedItems
      .filter(row => row.element().querySelector('.current-search-result'))
      .map(row => row.element().deepTextContent());
  const count = ({view}: Shown) => view.search.currentSearchMatches;

  it('finds each match, goes round, and follows the list', async () => {
    const shown = await showConsole();
    shown.log('one cart, two carts, cart');
    shown.log('other');
    shown.log('last Cart');
    await settled(shown, 3);
    search(shown, 'cart');
    // Three matches in the first row, where 'carts' counts too, and one in the last make four.
    expect([count(shown), current(shown)]).toEqual([4, ['one cart, two carts, cart']]);
    // Going back from the first match leads round to the last, and the next step forward leads
    // round to the first again.
    shown.view.search.jumpToPreviousSearchResult();
    expect(current(shown)).toEqual(['last Cart']);
    shown.view.search.jumpToNextSearchResult();
    expect(current(shown)).toEqual(['one cart, two carts, cart']);
    const showIndex = vi.spyOn(shown.view.searchableView(), 'updateCurrentMatchIndex');
    shown.log('a cart more');
    await expect.poll(() => count(shown)).toBe(5);
    // The total rises to 5, but the current match is still the first, index 0. The indicator has
    // to be told so again, along with the new total.
    expect(showIndex, 'the place among them is still told').toHaveBeenLastCalledWith(0);
    // A full update searches the rows again and must not add their matches to the old total.
    shown.view.updateMessageList();
    expect(count(shown)).toBe(5);
    shown.view.search.onSearchCanceled();
    expect(shown.view.element.shadowRoot!.querySelector('.highlighted-search-result')).toBeNull();
  });

  it('finds what is in an element of the page that has never been in view, and so does the filter', async () => {
    // The node's text comes from an asynchronous renderer, so a search cannot find 'apples' until
    // that has finished. The title is put into the text to give the search something to match.
    registerRenderer({
      contextTypes: () => [DOMNode],
      loadRenderer: async () => ({
        render: async node => ({
          node: document.createTextNode(`<p title="${(node as DOMNode).getAttribute('title')}">`),
          tree: null,
        }),
      }),
    });
    const shown = await showConsole();
    const {page: inspected} = await attachToPage({'index.html': '<p title="fresh apples">'});
    for (let index = 0; index < 300; index++) {
      shown.log(`entry ${index}`);
    }
    await settled(shown, 300);
    shown.view.viewport.setStickToBottom(false);
    // At the top of the list, row 300 is out of view when it arrives and has not been drawn.
    shown.view.viewport.element.scrollTop = 0;
    await inspected.evaluate("console.log(document.querySelector('p'))");
    await settled(shown, 301);
    search(shown, 'apples');
    await expect.poll(() => count(shown)).toBe(1);
    search(shown, 'fresh');
    // No poll this time: the first search has already loaded the text, so the second finds it at
    // once.
    expect(count(shown)).toBe(1);
    shown.view.search.onSearchCanceled();
    expect(shown.view.itemElement(300)!.matchesFilterText('fresh apples')).toBe(true);
  });

  it('begins with the third typed character, or with Enter', async () => {
    const shown = await showConsole();
    shown.log('one cart');
    await settled(shown, 1);
    shown.view.searchableView().showSearchField();
    await userEvent.keyboard('ca');
    // That nothing happens cannot be polled for, so a fixed time has to pass before the check.
    await new Promise(resolve => setTimeout(resolve, 300));
    expect(current(shown)).toEqual([]);
    await userEvent.keyboard('{Enter}');
    await expect.poll(() => current(shown)).toEqual(['one cart']);
  });

  it('is overtaken by the next one, and leaves no highlights behind in a long list', async () => {
    const shown = await showConsole();
    for (let index = 0; index < 10_000; index++) {
      shown.log(`cart ${index}`);
    }
    await settled(shown, 10_000);
    // Asks all 10,000 rows and not just the drawn ones, because a match count left behind in a row
    // out of view would show up when it is drawn later.
    const highlighted = () =>
      Array.from({length: 10_000}, (_, index) => shown.view.itemElement(index)!).filter(row => row.searchCount())
        .length;
    search(shown, 'cart');
    await expect.poll(() => count(shown)).toBe(10_000);
    search(shown, 'cart 999');
    // 'cart 999' is found in entry 999 and in 9990 to 9999, which makes 11. Equal numbers show
    // that no row kept its matches from the search before.
    await expect.poll(() => [count(shown), highlighted()]).toEqual([11, 11]);
    search(shown, 'cart');
    await expect.poll(() => count(shown)).toBe(10_000);
    shown.view.search.onSearchCanceled();
    // Highlights on the screen go at once, while the many rows out of view may be cleaned up a
    // little later.
    expect(shown.view.element.shadowRoot!.querySelector('.highlighted-search-result')).toBeNull();
    await expect.poll(highlighted).toBe(0);
  });

  it('has one current match, also after rows before it were hidden', async () => {
    const shown = await showConsole();
    for (const text of ['cart alpha', 'cart beta', 'cart gamma', 'cart delta']) {
      shown.log(text);
    }
    await settled(shown, 4);
    search(shown, 'cart');
    shown.view.search.jumpToNextSearchResult();
    expect(current(shown)).toEqual(['cart beta']);
    // Hides the row before the current match. Place 1 among beta, gamma and delta is now gamma, so
    // one step further is delta.
    shown.view.filter.textFilterUI.setValue('-alpha', true);
    await settled(shown, 3);
    shown.view.search.jumpToNextSearchResult();
    expect(current(shown)).toEqual(['cart delta']);
  });

  it('that found nothing jumps to nothing later', async () => {
    const shown = await showConsole();
    shown.log('x');
    await settled(shown, 1);
    search(shown, 'cart');
    shown.log('a cart');
    await expect.poll(() => count(shown)).toBe(1);
    shown.view.updateMessageList();
    // The new match is counted, but it must not become the current one or move the list away from
    // its end.
    expect([current(shown), shown.view.viewport.stickToBottom()]).toEqual([[], true]);
  });

  it('that is stopped keeps what it found, and still follows the list', async () => {
    const shown = await showConsole();
    for (let index = 0; index < 1000; index++) {
      shown.log(`cart ${index}`);
    }
    await settled(shown, 1000);
    let time = 0;
    // Each reading of the clock is 60 milliseconds later than the last, so the search soon appears
    // to have used up its time and pauses with rows left. The real clock is restored right after,
    // before anything else depends on it.
    const clock = vi.spyOn(performance, 'now').mockImplementation(() => (time += 60));
    search(shown, 'cart');
    clock.mockRestore();
    const found = count(shown);
    expect(found).toBeLessThan(1000);
    const indicator = shown.view.contentElement.querySelector('.progress-indicator')!;
    indicator.shadowRoot!.querySelector('button')!.click();
    await expect.poll(() => indicator.isConnected).toBe(false);
    shown.log('one more cart');
    // The rows skipped by stopping stay unsearched, while a row that comes later is still
    // searched: the count grows by exactly one.
    await expect.poll(() => count(shown)).toBe(found! + 1);
  });

  it('for an expression that also matches nothing finds all that it matches', async () => {
    const shown = await showConsole();
    shown.log('a 12 b 345');
    await settled(shown, 1);
    // '\d*' also matches the empty text between other characters. Such matches must neither be
    // counted nor stop the search from moving on, which leaves '12' and '345'.
    shown.view.search.performSearch(new SearchConfig('\\d*', false, true), false);
    expect(count(shown)).toBe(2);
  });
});

describe('the menu', () => {
  /** Opens the context menu of the element and returns its items by label. */
  const openOn = (element: Element): Map<string, () => void> => {
    // The menu is built but not displayed. The mock records the menu as the 'this' of the call,
    // and the first record is used, which fits one opened menu per test.
    const show = vi.spyOn(ContextMenu.prototype, 'show').mockResolvedValue();
    element.dispatchEvent(new MouseEvent('contextmenu', {bubbles: true, composed: true, cancelable: true}));
    const menu = show.mock.contexts[0] as ContextMenu;
    // Entries without a label, such as separators, would otherwise all share one key in the map.
    const items = menu.buildMenuDescriptors().filter(({label}) => label);
    return new Map(items.map(({label, id}) => [label!, () => menu.invokeHandler(id!)]));
  };

  it('of a message leads to its source, which can be hidden', async () => {
    const shown = await showConsole();
    // Timestamp 1 makes this row the first, so index 0 below is certain to be the message with a
    // source.
    report(shown, 'from a script', {url: 'https://a.test/scripts/shop.js', timestamp: 1});
    shown.log('x');
    await settled(shown, 2);
    const items = openOn(shown.view.itemElement(0)!.element().firstElementChild!);
    expect([...items.keys()]).toEqual([
      'Hide messages from shop.js',
      'Clear console',
      'Clear console history',
      'Copy console',
      'Save as...',
    ]);
    items.get('Hide messages from shop.js')!();
    await expectRows(shown).toEqual(['x']);
    // Hiding works through the text filter, as a negated URL, so the user can see and undo it
    // there.
    expect(shown.view.filter.textFilterSetting.get()).toBe('-url:https://a.test/scripts/shop.js');
  });

  it('of a text value has the items for the value, too', async () => {
    const shown = await showConsole();
    shown.log('', {args: [{type: 'undefined'}, {type: 'string', value: 'tea'}]});
    await settled(shown, 1);
    const append = vi.spyOn(ContextMenu.prototype, 'appendApplicableItems');
    const items = openOn(shown.view.itemElement(0)!.element().querySelector('.object-value-string')!);
    // The spy lets the real method run. The value handed over is the string that was clicked, not
    // the undefined argument before it.
    expect(append.mock.lastCall).toMatchObject([{type: 'string', value: 'tea'}]);
    expect([...items.keys()]).toContain('Copy console');
  });

  it('copies what is selected as it looks', async () => {
    const shown = await showConsole();
    shown.log('first row');
    shown.log('second row');
    await settled(shown, 2);
    const {viewport} = shown.view;
    const texts = [0, 1].map(index => viewport.renderedElementAt(index)!.querySelector('.console-message-text')!);
    const selection = viewport.element.getComponentSelection()!;
    // Offset 6 begins at 'row' in the first text and ends after 'second' in the other.
    selection.setBaseAndExtent(texts[0].childTextNodes()[0], 6, texts[1].childTextNodes()[0], 6);
    // The listener has to be in place before the menu item is clicked. The event must not be
    // cancelled, as the browser's own copying is what carries the styles.
    const copied = new Promise(resolve =>
      document.addEventListener('copy', event => resolve([selection.toString(), event.defaultPrevented]), {once: true}),
    );
    await userEvent.click(texts[0], {button: 'right', position: {x: 40, y: 6}});
    await page.getByText('Copy visible styled selection').click();
    expect(await copied).toEqual(['row\nsecond', false]);
  });

  it('of the prompt has nothing of the Console', async () => {
    const shown = await showConsole();
    const prompt = await shown.view.prompt.load();
    expect([...openOn(prompt.element).keys()]).toEqual([]);
  });
});

it('the log is saved and copied as it is shown', async () => {
  const shown = await showConsole();
  // The mocks answer with the events that the host would send, so a save that waits for them can
  // go on.
  const save = vi.spyOn(InspectorFrontendHostInstance, 'save').mockImplementation(url => {
    InspectorFrontendHostInstance.events.dispatchEventToListeners('savedURL', {url, fileSystemPath: ''});
  });
  const written: string[] = [];
  vi.spyOn(InspectorFrontendHostInstance, 'append').mockImplementation((url, text) => {
    written.push(text);
    InspectorFrontendHostInstance.events.dispatchEventToListeners('appendedToURL', url);
  });
  const copy = vi.spyOn(InspectorFrontendHostInstance, 'copyText').mockImplementation(() => {});
  for (let index = 0; index < 351; index++) {
    shown.log(`entry ${index}`);
  }
  shown.log('hidden', {type: 'debug'});
  await shown.view.saveConsole();
  expect(save.mock.calls[0][0]).toMatch(/^console-\d+\.log$/);
  // Counts line breaks per piece: 351 entries are written as one piece of 350 lines and one of a
  // single line.
  expect(written.map(text => text.split('\n').length - 1)).toEqual([350, 1]);
  expect(written.join('')).toMatch(/^entry 0\nentry 1\n(entry \d+\n)+entry 350\n$/);
  await shown.view.copyConsole();
  // Copying gives the same text as saving, less the line break at its end.
  expect(copy.mock.calls[0][0]).toBe(written.join('').trimEnd());
});

it('pasted code is held back until the developer has typed commands enough, but not in automated runs', async () => {
  const shown = await showConsole();
  const prompt = await shown.view.prompt.load();
  const warn = vi.spyOn(prompt, 'showSelfXssWarning').mockImplementation(() => {});
  // Tells whether the paste was held back: a cancelled event inserts nothing.
  const paste = () => {
    const event = new ClipboardEvent('paste', {bubbles: true, cancelable: true, composed: true});
    prompt.element.dispatchEvent(event);
    return event.defaultPrevented;
  };
  const queryParam = vi.spyOn(Runtime, 'queryParam');
  // Imitates an automated run by answering for this one parameter; other names get null.
  queryParam.mockImplementation(name => (name === 'disableSelfXssWarnings' ? '' : null));
  expect(paste()).toBe(false);
  queryParam.mockRestore();
  expect(paste()).toBe(true);
  await expect.poll(() => warn).toHaveBeenCalledOnce();
  // The repeated '2' takes up one place in the history, so five commands leave a length of 4, one
  // short of what lifts the block.
  for (const command of ['1', '2', '2', '3', '4']) {
    shown.model.addMessage(new ConsoleMessage(null, 'javascript', null, command, {type: 'command'}));
  }
  const setting = Settings.instance().createSetting('disable-self-xss-warning', false);
  await expect.poll(() => prompt.history().length()).toBe(4);
  expect(setting.get()).toBe(false);
  // The fifth entry in the history switches the setting on.
  shown.model.addMessage(new ConsoleMessage(null, 'javascript', null, '5', {type: 'command'}));
  await expect.poll(() => setting.get()).toBe(true);
  // The number of warnings stays at one: after enough commands a paste brings no further warning.
  paste();
  expect(warn).toHaveBeenCalledOnce();
});
