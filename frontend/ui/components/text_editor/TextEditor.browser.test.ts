/*
 * Drives the editor in a real browser, since focus, scrolling, the clipboard and layout take part
 * in what is checked. Editors are opened on the page, changed by keys, events, settings or code,
 * and then read through their state and their shadow root. Several tests take an editor off the
 * page and put it back, because its view is destroyed and made again on the way.
 */
import {redo, undo} from '@codemirror/commands';
import {javascript} from '@codemirror/lang-javascript';
import {foldCode, forceParsing, indentUnit} from '@codemirror/language';
import {EditorSelection, EditorState} from '@codemirror/state';
import {EditorView} from '@codemirror/view';
import {afterEach, beforeEach, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {openEditor} from '#testing/editors.ts';
import {setUpPage} from '#testing/page.ts';
import {ThemeChangeEvent, ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';
import * as Config from './config.ts';
import {TextEditor} from './TextEditor.ts';

const nextFrame = () => new Promise(requestAnimationFrame);
const find = (editor: TextEditor, selector: string) => editor.shadowRoot!.querySelector<HTMLElement>(selector);
/**
 * Joins the lines with the line break of the state, so "\r\n" shows up here.
 */
const textOf = ({state}: TextEditor) => state.sliceDoc();
/**
 * The number in a line is also its `lineNumber`, counted from zero.
 */
const lines = (count: number) => Array.from({length: count}, (_, index) => `line ${index}`).join('\n');

beforeEach(() => setUpPage());

// Removal destroys the view and ends its listeners to settings and theme, which would otherwise
// react in the next test.
afterEach(() => {
  for (const editor of document.querySelectorAll('rorezuvu-text-editor')) {
    editor.remove();
  }
});

// Reading the state twice must give the same object, although no view holds it yet.
it('is empty until it is given a state', () => {
  const editor = new TextEditor();
  const {state} = editor;
  expect([textOf(editor), editor.state === state]).toEqual(['', true]);
  editor.state = EditorState.create({doc: 'later'});
  document.body.append(editor);
  expect(find(editor, '.cm-content')!.textContent).toBe('later');
});

it('keeps text, selection, history and place while it is off the page, but no mark', async () => {
  const editor = openEditor(lines(500));
  editor.style.height = '200px';
  editor.editor.dom.style.height = '200px';
  editor.dispatch({changes: {from: 0, insert: 'new '}});
  editor.revealPosition(editor.createSelection({lineNumber: 300, columnNumber: 2}));
  expect(find(editor, '.cm-highlightedLine')!.textContent).toBe('line 300');
  await vi.waitFor(() => expect(editor.editor.scrollDOM.scrollTop).toBeGreaterThan(3000));
  // The scroll event that saves the place comes with a frame, so the test lets one pass before it
  // removes the editor.
  await nextFrame();
  const {scrollTop} = editor.editor.scrollDOM;
  const {head} = editor.state.selection.main;

  editor.remove();
  // Changed while no view listens; the next view has to catch up.
  moduleSetting('text-editor-indent').set('\t');
  document.body.append(editor);
  // The view is a new one, with new DOM that lacks the height set above.
  editor.editor.dom.style.height = '200px';
  // With -1 digits the places may differ by less than 5 pixels.
  await vi.waitFor(() => expect(editor.editor.scrollDOM.scrollTop).toBeCloseTo(scrollTop, -1));
  expect([editor.state.selection.main.head, find(editor, '.cm-highlightedLine')]).toEqual([head, null]);
  expect(editor.state.facet(indentUnit)).toBe('\t');
  undo(editor.editor);
  expect(textOf(editor)).toBe(lines(500));
});

// Typing, deleting, pasting, undo and redo each count once. The insertion by code, the reveal and
// the arrow key at the end must add nothing to the list.
it('tells of each edit of the user once, and of nothing else', async () => {
  const editor = openEditor('a');
  const told: string[] = [];
  editor.addEventListener('input', event => told.push((event as InputEvent).inputType));
  await userEvent.keyboard('b{Backspace}');
  await vi.waitFor(() => expect(textOf(editor)).toBe('a'));
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', 'pasted');
  // A made-up event is enough, as the editor reads the pasted text from `clipboardData` and
  // inserts it itself.
  editor.editor.contentDOM.dispatchEvent(new ClipboardEvent('paste', {clipboardData, bubbles: true, cancelable: true}));
  undo(editor.editor);
  redo(editor.editor);
  editor.dispatch({changes: {from: 0, insert: 'by code'}});
  editor.revealPosition(EditorSelection.single(1));
  await userEvent.keyboard('{ArrowLeft}');
  expect(told).toEqual(['insertText', 'deleteContentBackward', 'insertFromPaste', 'historyUndo', 'historyRedo']);
});

it('counts lines and columns from zero, and knows no place outside of the text', () => {
  const editor = openEditor('ab\ncdef');
  expect([-1, 0, 4, 99].map(offset => Object.values(editor.toLineColumn(offset)))).toEqual([
    [0, 0],
    [0, 0],
    [1, 1],
    [1, 4],
  ]);
  const offsets = [
    [0, 1],
    [0, 99],
    [1, 2],
    [7, 0],
    [-1, 5],
  ].map(([lineNumber, columnNumber]) => editor.toOffset({lineNumber, columnNumber}));
  expect(offsets).toEqual([1, 2, 5, 7, 0]);
});

it('scrolls only to what is not in view', async () => {
  const editor = openEditor(lines(500));
  editor.editor.dom.style.height = '200px';
  await nextFrame();
  const {scrollDOM} = editor.editor;
  const reveal = async (lineNumber: number) => {
    editor.revealPosition(editor.createSelection({lineNumber, columnNumber: 0}));
    await nextFrame();
    await nextFrame();
    return scrollDOM.scrollTop;
  };
  expect(await reveal(3)).toBe(0);
  const far = await reveal(250);
  expect(far).toBeGreaterThan(3000);
  expect(await reveal(251)).toBe(far);
  expect(editor.shadowRoot!.querySelectorAll('.cm-highlightedLine')).toHaveLength(1);
});

it('follows its settings in every open editor, and only those that it includes', () => {
  const code = 'if (a) {\n  b();\n}\n';
  const withFolding = [javascript(), Config.codeFolding.instance(), Config.showWhitespace.instance()];
  const [first, second] = [openEditor(code, withFolding), openEditor(code, withFolding)];
  // Has a trailing space but includes neither setting, so a mark in it would show that a setting
  // reached the wrong editor.
  const plain = openEditor(`${code} `, javascript());
  // One number for each editor, in the order first, second, plain.
  const count = (selector: string) =>
    [first, second, plain].map(editor => editor.shadowRoot!.querySelectorAll(selector).length);
  expect(count('.cm-foldGutter')).toEqual([1, 1, 0]);
  moduleSetting('text-editor-code-folding').set(false);
  expect(count('.cm-foldGutter')).toEqual([0, 0, 0]);
  moduleSetting('text-editor-code-folding').set(true);
  expect(count('.cm-foldGutter')).toEqual([1, 1, 0]);
  expect(count('.cm-highlightSpace')).toEqual([0, 0, 0]);
  moduleSetting('show-whitespaces-in-editor').set('all');
  expect(count('.cm-highlightSpace')[0]).toBeGreaterThan(2);

  // Each dispatch of the editor goes through `update` of its view, so the spy notices even one
  // without visible effect.
  const dispatch = vi.spyOn(first.editor, 'update');
  moduleSetting('show-whitespaces-in-editor').set('all');
  expect(dispatch).not.toHaveBeenCalled();
  moduleSetting('show-whitespaces-in-editor').set('trailing');
  // Zero for the first two because their code has no trailing space, and for the third because it
  // doesn't follow the setting.
  expect(count('.cm-trailingSpace')).toEqual([0, 0, 0]);
});

it('folds at its markers', () => {
  const editor = openEditor('if (a) {\n  b();\n}\n', [javascript(), Config.codeFolding.instance()]);
  editor.dispatch({selection: {anchor: 0}});
  // Folding needs the syntax tree, which may not be ready yet.
  forceParsing(editor.editor, undefined, 10_000);
  foldCode(editor.editor);
  const marker = find(editor, '.cm-foldGutterElement-folded')!;
  expect([marker.getAttribute('name'), marker.getAttribute('jslog')]).toEqual([
    'triangle-right',
    'Expand; track: click',
  ]);
  expect(find(editor, '.cm-content')!.textContent).not.toContain('b()');
});

// Two spaces are inserted because the text is indented by two. With the setting on, Tab leaves the
// editor, and the "d" doesn't arrive. An empty editor lets Tab go even with the setting off.
it('indents with Tab as the text does, or leaves Tab to the page', async () => {
  const editor = openEditor('if (a) {\n  b();\n}\n', Config.autoDetectIndent.instance());
  await userEvent.keyboard('{Tab}c');
  expect(textOf(editor)).toBe('if (a) {\n  b();\n}\n  c');
  moduleSetting('text-editor-tab-moves-focus').set(true);
  await userEvent.keyboard('{Tab}d');
  expect(textOf(editor)).toBe('if (a) {\n  b();\n}\n  c');
  const empty = openEditor('');
  moduleSetting('text-editor-tab-moves-focus').set(false);
  await userEvent.keyboard('{Tab}');
  expect([textOf(empty), empty.editor.hasFocus]).toEqual(['', false]);
});

it('keeps the line ends of Windows', () => {
  const editor = openEditor('a\r\nb\r\n');
  const clipboardData = new DataTransfer();
  clipboardData.setData('text/plain', 'c\nd\n');
  editor.editor.contentDOM.dispatchEvent(new ClipboardEvent('paste', {clipboardData, bubbles: true, cancelable: true}));
  expect([textOf(editor), editor.state.doc.lines]).toEqual(['a\r\nb\r\nc\r\nd\r\n', 5]);
  // With mixed line ends the text falls back to "\n".
  expect(textOf(openEditor('a\r\nb\nc'))).toBe('a\nb\nc');
});

// Off the page the editor misses the second change and stays dark; it takes over the theme of the
// page when it is put back.
it('is dark on a dark page, also when it came back to it', () => {
  const editor = openEditor('a');
  const theme = vi.spyOn(ThemeSupport.instance(), 'themeName');
  const change = (name: string) => {
    theme.mockReturnValue(name);
    ThemeSupport.instance().dispatchEvent(new ThemeChangeEvent());
  };
  const isDark = () => editor.state.facet(EditorView.darkTheme);
  change('dark');
  expect(isDark()).toBe(true);
  editor.remove();
  change('default');
  expect(isDark()).toBe(true);
  document.body.append(editor);
  expect(isDark()).toBe(false);
});
