/*
 * Exercises the source frame in a real page, with a live editor, layout, scrolling and events. The
 * helpers show a frame and wait until it has loaded; showText builds a bare frame, while
 * showResource goes through the searchable container, which makes pretty printing available. Small
 * readers then reduce the editor's state or DOM to plain values to compare. Much of the work ends
 * asynchronously, so expectations poll wherever a result comes later, and a direct expectation
 * means that the result has to be there at once. The shown widget is kept in one variable and
 * detached after each test.
 */
import {afterEach, beforeEach, describe, expect, it, vi} from 'vitest';
import {Console} from '#core/common/events/Console.ts';
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {ContentData, type ContentDataOrError} from '#models/text_utils/ContentData.ts';
import type {StreamingContentProvider} from '#models/text_utils/ContentProvider.ts';
import {StaticContentProvider} from '#models/text_utils/StaticContentProvider.ts';
import {StreamingContentData} from '#models/text_utils/StreamingContentData.ts';
import {WasmDisassembly} from '#models/text_utils/WasmDisassembly.ts';
import {setUpPage} from '#testing/page.ts';
import {Infobar} from '#ui/legacy/overlays/Infobar.ts';
import {SearchConfig} from '#ui/legacy/views/SearchableView.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';
import {isBreakableLine} from './breakableLines.ts';
import {addInfobar, removeInfobar} from './infobars.ts';
import {ResourceSourceFrame, type SearchableContainer} from './ResourceSourceFrame.ts';
import {SourceFrameImpl} from './SourceFrame.ts';
import {TypeToAllowDialog} from './TypeToAllowDialog.ts';

let root: Widget | undefined;

// The tests of minified text rely on this setting being on at the start.
beforeEach(() => setUpPage({'auto-pretty-print-minified': true}));
afterEach(() => root?.detach());

function show<T extends Widget>(widget: T): T {
  root = widget;
  // Filling the window gives the editor a limited height, without which nothing could scroll.
  widget.element.style.cssText = 'position: absolute; inset: 0; display: flex; flex-direction: column';
  widget.markAsRoot();
  widget.show(document.body);
  return widget;
}

const text = async (content: string): Promise<ContentDataOrError> => new ContentData(content, false);

async function showText(content: ContentDataOrError | string): Promise<SourceFrameImpl> {
  // The content comes through the load function, as in real use, so the tests pass through the
  // loading state as well.
  const frame = show(new SourceFrameImpl(async () => (typeof content === 'string' ? text(content) : content)));
  await expect.poll(() => frame.loaded).toBe(true);
  return frame;
}

async function showResource(content: string, mimeType = 'application/json'): Promise<SourceFrameImpl> {
  const provider = new StaticContentProvider('https://a.test/', resourceTypes.Fetch, () => text(content));
  // The container, not the frame, is what gets shown, because it decides by MIME type whether the
  // text can be pretty-printed.
  const frame = show(ResourceSourceFrame.createSearchableView(provider, mimeType)).sourceFrame;
  // The first formatter has to start.
  await expect.poll(() => frame.loaded).toBe(true);
  return frame;
}

/** Until then, the editor guesses how high its lines are. */
const laidOut = (frame: SourceFrameImpl) =>
  new Promise<void>(resolve => frame.textEditor.editor.requestMeasure({read: () => resolve()}));

const textOf = (frame: SourceFrameImpl) => frame.textEditor.state.sliceDoc();
/**
 * Anchor and head keep their direction. Tests that care just about the range sort them first.
 */
const selectionOf = (frame: SourceFrameImpl) => {
  const {anchor, head} = frame.textEditor.state.selection.main;
  return [anchor, head];
};
/**
 * Relies on the order of the toolbar: the toggle for pretty printing is first, the position
 * second.
 */
const positionOf = async (frame: SourceFrameImpl) => (await frame.toolbarItems())[1].element.textContent;

/**
 * The editor keeps an invisible element in the gutter to reserve its width; it is no line number
 * and is left out.
 */
const numbersOf = (frame: SourceFrameImpl) =>
  [...frame.textEditor.shadowRoot!.querySelectorAll<HTMLElement>('.cm-lineNumbers .cm-gutterElement')]
    .filter(({style}) => style.visibility !== 'hidden')
    .map(element => element.textContent);

/**
 * A leading > marks the current match, so one list tells both what is highlighted and where the
 * search stands.
 */
const highlightsOf = (frame: SourceFrameImpl) =>
  [...frame.textEditor.shadowRoot!.querySelectorAll('.cm-searchMatch')].map(
    element => (element.matches('.cm-searchMatch-selected') ? '>' : '') + element.textContent,
  );

describe('content', () => {
  it('a load that ends late does not replace a newer one', async () => {
    const frame = await showText('');
    // The older load is held open by hand, so that it is sure to end after the newer one.
    const slow = Promise.withResolvers<ContentDataOrError>();
    const older = frame.setContentDataOrError(slow.promise);
    await frame.setContentDataOrError(text('new'));
    slow.resolve(await text('old'));
    await older;
    expect(textOf(frame)).toBe('new');
  });

  it.each([
    ['an error', {error: 'Gone'}, 'Gone'],
    ['bytes', new ContentData('AAEC', true), 'This content is binary and has no text to show.'],
  ])('says why there is no text: %s; later text takes its place', async (_name, content, message) => {
    const frame = show(new SourceFrameImpl(async () => content));
    await expect.poll(() => textOf(frame)).toBe(message);
    expect(frame.hasLoadError()).toBe(true);
    // The new text equals the message on purpose: just the error flag can tell the two states
    // apart, so it must be reset even though the visible text stays the same.
    await frame.setContentDataOrError(text(message));
    expect([frame.hasLoadError(), textOf(frame)]).toEqual([false, message]);
  });

  it('grows while the resource arrives, and keeps the place', async () => {
    const content = StreamingContentData.create('text/plain');
    // Chunks are passed in Base64, hence btoa.
    content.addChunk(btoa('line\n'.repeat(500)));
    // This one method is enough for the frame to treat the resource as streaming.
    const resource = {requestStreamingContent: async () => content} as Partial<StreamingContentProvider>;
    const frame = show(new ResourceSourceFrame(resource as StreamingContentProvider, 'text/plain'));
    await expect.poll(() => frame.loaded).toBe(true);
    await laidOut(frame);
    const {scrollDOM} = frame.textEditor.editor;
    scrollDOM.scrollTop = 1600;
    // Two chunks follow each other without a pause, so the second arrives before the update for
    // the first is done. Both must end up in the text.
    content.addChunk(btoa('more\n'));
    content.addChunk(btoa('end'));
    await expect.poll(() => textOf(frame)).toMatch(/more\nend$/);
    await expect.poll(() => scrollDOM.scrollTop).toBe(1600);
  });

  it('a selection by mouse goes on while the text grows', async () => {
    const frame = await showText('tea\n'.repeat(5));
    await laidOut(frame);
    const {contentDOM} = frame.textEditor.editor;
    // The event has to be composed to cross the border of the editor's shadow tree, and buttons: 1
    // says that the main button is held during the move.
    const mouse = (type: string, line: number) => {
      const {left, top} = contentDOM.querySelectorAll('.cm-line')[line].getBoundingClientRect();
      const place = {clientX: left + 1, clientY: top + 5, buttons: 1, detail: 1, bubbles: true, composed: true};
      contentDOM.dispatchEvent(new MouseEvent(type, place));
    };
    mouse('mousedown', 0);
    mouse('mousemove', 2);
    // The text is replaced in the middle of the drag, which must not end the selection or move its
    // start.
    await frame.setContent('tea\n'.repeat(6));
    mouse('mousemove', 4);
    mouse('mouseup', 4);
    const {from, to} = frame.textEditor.state.selection.main;
    // The drag ends at the start of the fifth line, and four lines of "tea" with their line breaks
    // make 4 × 4 = 16 characters.
    expect([from, to]).toEqual([0, 16]);
  });

  it('keeps the place while it grows in a window that shows no frames', async () => {
    const lines = 'line\n'.repeat(500);
    const frame = await showText(lines);
    await laidOut(frame);
    const {scrollDOM} = frame.textEditor.editor;
    scrollDOM.scrollTop = 1600;
    // Callbacks are collected instead of run, as in a hidden window. The new length that push
    // returns serves as the handle of the request.
    const held: FrameRequestCallback[] = [];
    const request = vi.spyOn(window, 'requestAnimationFrame').mockImplementation(callback => held.push(callback));
    // Two updates without a frame between them: the second has to start from the place that the
    // first hasn't restored on screen yet.
    await frame.setContent(`${lines}more\n`);
    await frame.setContent(`${lines}more\nend`);
    request.mockRestore();
    // The held callbacks go to the real function now, so the editor can do the measuring it has
    // been waiting for.
    held.forEach(callback => void requestAnimationFrame(callback));
    await laidOut(frame);
    expect(scrollDOM.scrollTop).toBe(1600);
  });

  it('a disassembly is numbered by its offsets, and places are offsets', async () => {
    // Four lines with one offset each, and a single function body that spans the offsets 0x20 to
    // 0x21.
    const disassembly = new WasmDisassembly(
      ['(module', '  nop', '  end', ')'],
      [0, 0x20, 0x21, 0x1a3],
      [{start: 0x20, end: 0x21}],
    );
    const frame = await showText(disassembly);
    await expect.poll(() => numbersOf(frame)).toEqual(['0x0000', '0x0020', '0x0021', '0x01a3']);
    frame.revealPosition({lineNumber: 0, columnNumber: 0x20});
    expect([await positionOf(frame), frame.editorLocationToUILocation(1)]).toEqual([
      'Bytecode position 0x020',
      {lineNumber: 0, columnNumber: 0x20},
    ]);
    const {state} = frame.textEditor;
    // Breakpoints are possible just within the function body, which covers the second and third
    // line.
    expect([1, 2, 3, 4].map(line => isBreakableLine(state, state.doc.line(line)))).toEqual([false, true, true, false]);
  });
});

describe('pretty printing', () => {
  // A single line of 104 characters, which the frame takes for minified and lays out by itself.
  const minified = JSON.stringify({list: [1, 2], name: 'x'.repeat(80)});

  it('lays minified text out, and keeps the selection on the same code both ways', async () => {
    const frame = await showResource(minified);
    await expect.poll(() => textOf(frame)).toMatch(/^\{\n {4}"list": \[\n/);
    const start = textOf(frame).indexOf('"name"');
    // Selects "name" with its quotes, six characters, so both ends of the range have to be mapped
    // to the other layout.
    frame.textEditor.dispatch({selection: {anchor: start, head: start + 6}});

    await frame.setPretty(false);
    const rawStart = minified.indexOf('"name"');
    // The order of anchor and head doesn't matter here, so the ends are sorted before they are
    // compared.
    expect([textOf(frame), selectionOf(frame).sort((a, b) => a - b)]).toEqual([minified, [rawStart, rawStart + 6]]);
    await frame.setPretty(true);
    expect(selectionOf(frame).sort((a, b) => a - b)).toEqual([start, start + 6]);
  });

  it('keeps a selection that the user makes while the text is laid out', async () => {
    const frame = await showResource(minified);
    await expect.poll(() => frame.pretty).toBe(true);
    await frame.setPretty(false);
    // Not awaited yet: the selection below is made in the original text while the formatter is
    // working, and has to be carried over to the result.
    const laidOut = frame.setPretty(true);
    frame.textEditor.dispatch({selection: {anchor: minified.indexOf('"name"')}});
    await laidOut;
    expect(textOf(frame).slice(selectionOf(frame)[0])).toMatch(/^"name"/);
  });

  it('numbers lines by the original ones, in which places are given, too', async () => {
    const frame = await showResource('{"a": 1,\n"b": [2, 3]}');
    await frame.setPretty(true);
    // The number of an original line stands at the first line made from it, and a dash at the
    // others. The first original line gives the brace and "a"; the second begins at "b".
    await expect.poll(() => numbersOf(frame).slice(0, 5)).toEqual(['1', '-', '2', '-', '-']);
    frame.revealPosition({lineNumber: 1, columnNumber: 9});
    expect(textOf(frame).slice(selectionOf(frame)[0])).toMatch(/^3\n/);
    expect(await positionOf(frame)).toBe('Line 2, column 10');
  });

  // Runs in both directions, since either switch could overwrite what was typed while it was under
  // way.
  it.each([true, false])('what is typed while the text is switched stays (to pretty-printed: %s)', async on => {
    const frame = await showResource(minified);
    await expect.poll(() => frame.pretty).toBe(true);
    await frame.setPretty(!on);
    frame.setEditable(true);
    const shown = textOf(frame);
    const switched = frame.setPretty(on);
    // Typed before the switch has ended. The result of the switch no longer fits the text and must
    // be dropped.
    frame.textEditor.dispatch({changes: {from: 0, insert: '[1, '}});
    await switched;
    expect([textOf(frame), frame.pretty]).toEqual([`[1, ${shown}`, false]);
    // The edited text counts as the original from now on and is numbered plainly: one line if it
    // was minified, several if it had been laid out.
    await expect.poll(() => numbersOf(frame).slice(0, 2)).toEqual(on ? ['1'] : ['1', '2']);
  });

  it('an original text that the user prefers stays so when it grows', async () => {
    const frame = await showResource(minified);
    await expect.poll(() => frame.pretty).toBe(true);
    await frame.setPretty(false);
    // The added space leaves the text minified, so without the user's choice it would be laid out
    // again.
    await frame.setContentDataOrError(text(`${minified} `));
    expect(textOf(frame)).toBe(`${minified} `);
  });

  it('follows the setting for minified text, unless the user has chosen otherwise', async () => {
    const setting = moduleSetting('auto-pretty-print-minified');
    const frame = await showResource(minified);
    await expect.poll(() => frame.pretty).toBe(true);
    setting.set(false);
    await expect.poll(() => textOf(frame)).toBe(minified);
    setting.set(true);
    // The setting works in both directions while the user hasn't switched by hand.
    await expect.poll(() => textOf(frame)).not.toBe(minified);
    await frame.setPretty(false);
    // Switching the setting off and on again would lay the text out, had setPretty(false) not
    // taken precedence.
    setting.set(false);
    setting.set(true);
    expect([frame.pretty, textOf(frame)]).toEqual([false, minified]);
  });

  it('follows the indentation of the settings', async () => {
    const frame = await showResource(minified);
    await expect.poll(() => frame.pretty).toBe(true);
    moduleSetting('text-editor-indent').set('\t');
    await expect.poll(() => textOf(frame)).toMatch(/^\{\n\t"list"/);
  });

  it.each([
    ['application/vnd.api+json', true],
    ['image/svg+xml', false],
  ])('is offered for %s: %s', async (mimeType, isOffered) => {
    const frame = await showResource('{}', mimeType);
    // The toggle is present for each type, and its visibility tells whether pretty printing is
    // offered.
    const [toggle] = await frame.toolbarItems();
    expect(toggle.visible()).toBe(isOffered);
  });
});

it('reveals, selects and scrolls once there is something to show', async () => {
  const frame = new SourceFrameImpl(() => text(Array.from({length: 200}, (_, line) => `line ${line}`).join('\n')));
  // Called before the frame is shown and its text loaded, so the position has to be remembered
  // until then.
  frame.revealPosition({lineNumber: 150, columnNumber: 2}, true);
  show(frame);
  await expect.poll(() => positionOf(frame)).toBe('Line 151, column 3');
  const {scrollDOM} = frame.textEditor.editor;
  await expect.poll(() => scrollDOM.scrollTop).toBeGreaterThan(1000);
  expect(frame.textEditor.shadowRoot!.querySelector('.cm-highlightedLine')?.textContent).toBe('line 150');

  frame.revealPosition(10_000);
  expect(await positionOf(frame)).toBe('Line 200, column 1');
  frame.revealPosition({from: {lineNumber: 1, columnNumber: 0}, to: {lineNumber: 2, columnNumber: 4}});
  expect(await positionOf(frame)).toBe('2 lines, 11 characters selected');
  frame.scrollToLine(20);
  // Twenty lines of 16 pixels each lie above the target.
  await expect.poll(() => scrollDOM.scrollTop).toBe(320);
});

describe('search', () => {
  const find = (query: string, isRegex = false) => new SearchConfig(query, false, isRegex);

  it('ends with a notice if an expression would take forever', async () => {
    const frame = await showText(`${'-'.repeat(60)}\n--x`);
    // Nested repetition lets 60 hyphens be split in a vast number of ways, and all are tried
    // because no x follows them on their line.
    frame.performSearch(find('(-+)+x', true), true);
    const notices = () =>
      Console.instance()
        .messages()
        .map(({text}) => text);
    await expect.poll(notices).toEqual([expect.stringContaining('took too long')]);
    // Replacing with the same expression must leave the text alone too: the last search still
    // finds --x. That one has no nested repetition and ends quickly.
    frame.replaceAllWith(find('(-+)+x', true), '');
    frame.performSearch(find('(-)+x', true), true);
    await expect.poll(() => highlightsOf(frame)).toEqual(['>--x']);
  });

  it('waits for the content, goes round, and marks what it found', async () => {
    const {promise, resolve} = Promise.withResolvers<ContentDataOrError>();
    const provider = new StaticContentProvider('https://a.test/', resourceTypes.Fetch, () => promise);
    const container: SearchableContainer = show(ResourceSourceFrame.createSearchableView(provider, 'text/plain'));
    const frame = container.sourceFrame;
    // Starts while the content is still pending, so the search has to wait and run once the text
    // is there.
    frame.performSearch(find('cup'), true);
    resolve(new ContentData('a cup, a Cup\nand cups', false));
    await expect.poll(() => highlightsOf(frame)).toEqual(['>cup', 'Cup', 'cup']);

    // Going back from the first match leads to the last, and going on from the last leads to the
    // first, at 2 to 5.
    frame.jumpToPreviousSearchResult();
    expect(highlightsOf(frame)).toEqual(['cup', 'Cup', '>cup']);
    frame.jumpToNextSearchResult();
    expect(selectionOf(frame)).toEqual([2, 5]);
    // An index of -1 counts from the end: the third match, which starts at 17 in the second line.
    frame.jumpToSearchResult(-1);
    expect(selectionOf(frame)).toEqual([17, 20]);

    frame.performSearch(find('plate'), true);
    expect([highlightsOf(frame), frame.currentSearchMatches]).toEqual([[], 0]);
  });

  it('stays at its match while the query is typed on', async () => {
    const frame = await showText('cats cars cards card');
    // Each longer query starts from the current match. "ca" still fits at 0, "car" first fits at 5
    // in "cars", and "card" at 10 in "cards", with no match skipped.
    const places = ['c', 'ca', 'car', 'card'].map(query => {
      frame.performSearch(find(query), true);
      return selectionOf(frame)[0];
    });
    expect(places).toEqual([0, 0, 5, 10]);
    frame.jumpToNextSearchResult();
    expect(selectionOf(frame)).toEqual([16, 20]);
  });

  it('keeps the current match, and so does the selection, while the text grows', async () => {
    const frame = await showText('a cup, a cup');
    frame.performSearch(find('cup'), true);
    frame.jumpToNextSearchResult();
    // The first addition holds no new match and the second does. In both cases the second match,
    // at 9 to 12, has to stay current.
    await frame.setContentDataOrError(text('a cup, a cup, a'));
    await frame.setContentDataOrError(text('a cup, a cup, a cup'));
    expect([selectionOf(frame), highlightsOf(frame)]).toEqual([
      [9, 12],
      ['cup', '>cup', 'cup'],
    ]);
    // The user now selects something other than the match. Further growth must keep that selection
    // and not jump back to the search result.
    frame.revealPosition({from: {lineNumber: 0, columnNumber: 0}, to: {lineNumber: 0, columnNumber: 5}});
    await frame.setContentDataOrError(text('a cup, a cup, a cup.'));
    expect(selectionOf(frame)).toEqual([0, 5]);
  });

  it('replaces with the groups of a pattern; an empty match is none', async () => {
    const frame = await showText('ab cd ef');
    frame.setEditable(true);
    // The alternative $ matches the empty string at the end of the text, which must be neither
    // counted nor replaced.
    const pattern = find('(\\w)(?<second>\\w)|$', true);
    frame.performSearch(pattern, true);
    // For "ab" the named group gives b, $1 gives a and $$ a single dollar sign, so the result is
    // "ba$".
    frame.replaceSelectionWith(pattern, '$<second>$1$$');
    expect(textOf(frame)).toBe('ba$ cd ef');
    // $& is the whole match. The pattern has no ninth group, so $9 stays as it is written.
    frame.replaceAllWith(pattern, '[$&$9]');
    expect(textOf(frame)).toBe('[ba$9]$ [cd$9] [ef$9]');
    // For a plain query both sides are literal: $9 is searched for as text, and $1 is inserted as
    // text.
    frame.replaceAllWith(find('$9'), '$1');
    expect(textOf(frame)).toBe('[ba$1]$ [cd$1] [ef$1]');
  });
});

it('asks once before code is pasted where it can be edited', async () => {
  // The user declines the first time and agrees the second time.
  const answers = [false, true];
  const dialog = vi.spyOn(TypeToAllowDialog, 'show').mockImplementation(async () => answers.shift()!);
  const frame = await showText('');
  // Tells whether text is there right after the event. The question is answered asynchronously, so
  // a paste that opens the dialog returns false even if the answer will be yes.
  const paste = (): boolean => {
    const event = new ClipboardEvent('paste', {bubbles: true, cancelable: true, clipboardData: new DataTransfer()});
    event.clipboardData!.setData('text/plain', 'x');
    frame.textEditor.editor.contentDOM.dispatchEvent(event);
    return textOf(frame) !== '';
  };
  // A text that can't be edited takes no paste, so there is nothing to ask.
  expect(paste()).toBe(false);
  expect(dialog).not.toHaveBeenCalled();

  frame.setEditable(true);
  for (const count of [1, 2]) {
    expect(paste()).toBe(false);
    await expect.poll(() => dialog).toHaveBeenCalledTimes(count);
  }
  // Repeated until the consent has taken effect. The dialog must not have opened a third time by
  // then.
  await expect.poll(paste).toBe(true);
  expect(dialog).toHaveBeenCalledTimes(2);
});

it('shows infobars above the text', async () => {
  const frame = await showText('text');
  const infobar = new Infobar('info', 'Something to know');
  frame.textEditor.dispatch({effects: addInfobar.of(infobar)});
  const {top} = frame.textEditor.editor.contentDOM.getBoundingClientRect();
  // One pixel of tolerance allows for fractional positions.
  expect(infobar.element.getBoundingClientRect().bottom).toBeLessThanOrEqual(top + 1);
  frame.textEditor.dispatch({effects: removeInfobar.of(infobar)});
  expect(infobar.element.isConnected).toBe(false);
});

it('a line without end is wrapped, since no editor scrolls so far; what is found in it comes into view', async () => {
  // The word to find lies behind 4.4 million characters of a single line, far from what is drawn
  // at first.
  const frame = await showText(`[${'some words '.repeat(400_000)}needle ${'more words '.repeat(100_000)}]`);
  const {editor} = frame.textEditor;
  expect(editor.lineWrapping).toBe(true);
  frame.performSearch(new SearchConfig('needle', false, false), true);
  const isFoundInView = (): boolean => {
    const found = frame.textEditor.shadowRoot!.querySelector('.cm-searchMatch-selected')?.getBoundingClientRect();
    const view = editor.scrollDOM.getBoundingClientRect();
    // The match has to lie fully within the visible part; an element that merely exists isn't
    // enough.
    return Boolean(found && found.top >= view.top && found.bottom <= view.bottom);
  };
  await expect.poll(isFoundInView).toBe(true);

  await frame.setContent('short');
  // Wrapping depends on the current text and must go away when the long line does.
  expect(editor.lineWrapping).toBe(false);
});

it('below a line of thousands of rows, each line has its own number beside it', async () => {
  // Numbers of one to four digits make the rows break unevenly, so the height of the line can't
  // simply be worked out from its length.
  const items = Array.from({length: 80_000}, (_, index) => (index * 7) % 9973);
  const frame = await showText(`var items = [${items}];\nfunction last() {\n}\n`);
  const {editor} = frame.textEditor;
  editor.dispatch({selection: {anchor: editor.state.doc.length}, scrollIntoView: true});
  // Compares the last line with the last number. Waiting for the 4 first makes sure that the end
  // of the text is drawn, as the final line break starts a fourth, empty line.
  const topOf = (selector: string) =>
    Math.round(editor.dom.querySelector(`${selector}:last-child`)?.getBoundingClientRect().top ?? 0);
  await expect.poll(() => numbersOf(frame)).toContain('4');
  await expect.poll(() => topOf('.cm-line') - topOf('.cm-lineNumbers .cm-gutterElement')).toBe(0);
});

it('a line of tens of thousands of rows shows its text wherever the cursor moves', async () => {
  // 32 characters repeated 100,000 times make 3.2 million, so the last position below still lies
  // within the text.
  const frame = await showText('{"name":"Fruit","tags":["red"]},'.repeat(100_000));
  const {editor} = frame.textEditor;
  for (const anchor of [150_000, 300_000, 600_000, 900_000, 1_200_000, 3_000_000]) {
    editor.dispatch({selection: {anchor}, scrollIntoView: true});
    await laidOut(frame);
    // Without coordinates for the position, the defaults make the check fail with its message
    // instead of throwing.
    const {top = -1, bottom = Infinity} = editor.coordsAtPos(anchor) ?? {};
    expect(top > 0 && bottom < window.innerHeight, `at ${anchor}`).toBe(true);
  }
});
