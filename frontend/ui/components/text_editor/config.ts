import {
  acceptCompletion,
  closeBrackets as bracketClosing,
  closeBracketsKeymap,
  closeCompletion,
  autocompletion as completionList,
  completionStatus,
  moveCompletionSelection,
  startCompletion,
} from '@codemirror/autocomplete';
import {defaultKeymap, history, historyKeymap, indentLess, indentMore} from '@codemirror/commands';
import {
  bidiIsolates,
  bracketMatching,
  foldGutter,
  foldKeymap,
  indentOnInput,
  indentUnit,
  syntaxHighlighting,
} from '@codemirror/language';
import {highlightSelectionMatches} from '@codemirror/search';
import {
  Compartment,
  EditorState,
  type Extension,
  Facet,
  Prec,
  type StateCommand,
  type StateEffect,
  type Text,
} from '@codemirror/state';
import {
  drawSelection,
  EditorView,
  highlightSpecialChars,
  highlightTrailingWhitespace,
  highlightWhitespace,
  type KeyBinding,
  keymap,
  scrollPastEnd,
} from '@codemirror/view';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {detectIndentation} from '#models/text_utils/TextUtils.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {highlightStyle} from '../code_highlighter/CodeHighlighter.ts';
import {Icon} from '../icon_button/Icon.ts';
import {completionHint, textIncludingHint} from './completionHint.ts';
import {editorTheme} from './theme.ts';
import {tooltipsInHost} from './tooltipHost.ts';

const UIStrings = {
  codeEditor: 'Code editor',
} as const;
const str_ = i18n.registerUIStrings('ui/components/text_editor/config', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A dynamic setting, whatever its values are. */
export interface AnyDynamicSetting {
  readonly settingName: string;
  settingValue(): unknown;
  sync(state: EditorState, value: unknown): StateEffect<unknown> | null;
}

/** The settings that an editor follows. */
export const dynamicSettings = Facet.define<AnyDynamicSetting>();

const nothing: Extension = [];

/** A feature that follows a setting in every open editor that includes its `instance()`. */
export class DynamicSetting<T> {
  static readonly none: readonly AnyDynamicSetting[] = [];

  readonly settingName: string;
  /** Should give the same extension for the same value, or editors are reconfigured for nothing. */
  readonly getExtension: (value: T) => Extension;
  readonly compartment = new Compartment();

  constructor(settingName: string, getExtension: (value: T) => Extension) {
    this.settingName = settingName;
    this.getExtension = getExtension;
  }

  static bool(settingName: string, enabled: Extension, disabled: Extension = nothing): DynamicSetting<boolean> {
    return new DynamicSetting(settingName, value => (value ? enabled : disabled));
  }

  settingValue(): T {
    return moduleSetting<T>(this.settingName).get();
  }

  instance(): Extension {
    return [this.compartment.of(this.getExtension(this.settingValue())), dynamicSettings.of(this)];
  }

  /** The effect that applies the value to an editor. Null when it is applied already. */
  sync(state: EditorState, value: T): StateEffect<unknown> | null {
    const extension = this.getExtension(value);
    return this.compartment.get(state) === extension ? null : this.compartment.reconfigure(extension);
  }
}

/** An empty editor leaves Tab to the page, so that a prompt doesn't hold the focus. */
const indentAtCursor: StateCommand = target => {
  const {state, dispatch} = target;
  if (state.readOnly || !state.doc.length) {
    return false;
  }
  if (state.selection.ranges.some(range => !range.empty)) {
    return indentMore(target);
  }
  dispatch(state.update(state.replaceSelection(state.facet(indentUnit)), {scrollIntoView: true, userEvent: 'input'}));
  return true;
};

const dedentLines: StateCommand = target => target.state.doc.length > 0 && indentLess(target);

const tabMovesFocus = DynamicSetting.bool(
  'text-editor-tab-moves-focus',
  [],
  keymap.of([{key: 'Tab', run: indentAtCursor, shift: dedentLines}]),
);

const bracketHighlighting = DynamicSetting.bool('text-editor-bracket-matching', bracketMatching());

const indentUnits = new Map<string, Extension>();

const indentation = new DynamicSetting<string>('text-editor-indent', unit => {
  let extension = indentUnits.get(unit);
  if (!extension) {
    extension = indentUnit.of(unit);
    indentUnits.set(unit, extension);
  }
  return extension;
});

const onWindowsLines = [
  EditorState.lineSeparator.of('\r\n'),
  EditorView.clipboardInputFilter.of(text => text.replace(/\r\n?|\n/g, '\r\n')),
];

/** Edits use Windows line ends if all lines of the text do. */
function lineEndsOf(text: string): Extension {
  return text.includes('\r\n') && !/\r(?!\n)|(?<!\r)\n/.test(text) ? onWindowsLines : [];
}

/** Mod-Enter is left to whoever holds the editor: it runs a snippet, for one. */
const editingKeymap = defaultKeymap.filter(({key}) => key !== 'Mod-Enter');

const LONG_TEXT = 1_000_000;

/** What every editor has in common. */
export function baseConfiguration(text: string | Text): Extension {
  const theme = editorTheme();
  const highlighting = syntaxHighlighting(highlightStyle);
  return [
    theme,
    highlightSpecialChars(),
    highlightSelectionMatches(),
    history(),
    drawSelection(),
    EditorState.allowMultipleSelections.of(true),
    indentOnInput(),
    highlighting,
    keymap.of([...editingKeymap, ...historyKeymap]),
    EditorView.clickAddsSelectionRange.of(event => event.altKey || event.ctrlKey),
    tabMovesFocus.instance(),
    bracketHighlighting.instance(),
    indentation.instance(),
    Prec.lowest(EditorView.contentAttributes.of({'aria-label': i18nString(UIStrings.codeEditor)})),
    typeof text === 'string' ? lineEndsOf(text) : [],
    tooltipsInHost([theme, highlighting]),
    // This extension reads the whole text first.
    text.length > LONG_TEXT ? [] : bidiIsolates(),
  ];
}

export const closeBrackets = DynamicSetting.bool('text-editor-bracket-closing', [
  bracketClosing(),
  keymap.of(closeBracketsKeymap),
]);

const isConservative = Facet.define<boolean, boolean>({combine: values => values.includes(true)});

/** With this extension, Enter doesn't accept the selected completion. */
export const conservativeCompletion: Extension = isConservative.of(true);

const completionKeymap: KeyBinding[] = [
  {key: 'Ctrl-Space', run: startCompletion},
  // Systems that switch input methods with Ctrl-Space keep it to themselves.
  {mac: 'Alt-`', run: startCompletion},
  {key: 'Escape', run: closeCompletion},
  {key: 'ArrowDown', run: moveCompletionSelection(true)},
  {key: 'ArrowUp', run: moveCompletionSelection(false)},
  {key: 'PageDown', run: moveCompletionSelection(true, 'page')},
  {key: 'PageUp', run: moveCompletionSelection(false, 'page')},
  {key: 'Enter', run: view => !view.state.facet(isConservative) && acceptCompletion(view)},
  // Tab shouldn't insert blanks either when it is pressed just before the list is ready.
  {key: 'Tab', run: view => acceptCompletion(view) || completionStatus(view.state) !== null},
];

const completionWhileTyping = (activateOnTyping: boolean): Extension => [
  completionList({
    activateOnTyping,
    icons: false,
    defaultKeymap: false,
    optionClass: ({type}) => (type === 'secondary' ? 'cm-secondaryCompletion' : ''),
  }),
  Prec.highest(keymap.of(completionKeymap)),
];

/** When off, the list can still be opened by shortcut. */
export const autocompletion = DynamicSetting.bool(
  'text-editor-autocompletion',
  completionWhileTyping(true),
  completionWhileTyping(false),
);

/** The rest of the selected completion, greyed, after the cursor. */
export const showCompletionHint: Extension = completionHint;

/** The text as it would be with the completion that the hint shows. */
export function contentIncludingHint(view: EditorView): string {
  return textIncludingHint(view);
}

const allWhitespace = highlightWhitespace();
const trailingWhitespace = highlightTrailingWhitespace();

export const showWhitespace = new DynamicSetting<string>('show-whitespaces-in-editor', value => {
  switch (value) {
    case 'all':
      return allWhitespace;
    case 'trailing':
      return trailingWhitespace;
    default:
      return nothing;
  }
});

export const allowScrollPastEof = DynamicSetting.bool('allow-scroll-past-eof', scrollPastEnd());

function createFoldMarker(isOpen: boolean): HTMLElement {
  const icon = new Icon();
  icon.data = {
    iconName: isOpen ? 'triangle-down' : 'triangle-right',
    color: 'var(--icon-fold-marker)',
    width: '14px',
    height: '14px',
  };
  icon.className = isOpen ? 'cm-foldGutterElement' : 'cm-foldGutterElement cm-foldGutterElement-folded';
  icon.setAttribute('jslog', `${VisualLogging.expand().track({click: true})}`);
  return icon;
}

export const codeFolding = DynamicSetting.bool('text-editor-code-folding', [
  foldGutter({markerDOM: createFoldMarker}),
  keymap.of(foldKeymap),
]);

const LINES_TO_JUDGE_BY = 1000;

/** Overrides the indentation setting, unless the text has no indented lines. */
const detectedIndentUnit = Prec.high(
  indentUnit.computeN(['doc'], ({doc}) => {
    const unit = detectIndentation(doc.iterLines(1, Math.min(doc.lines, LINES_TO_JUDGE_BY) + 1));
    return unit ? [unit] : [];
  }),
);

export const autoDetectIndent = DynamicSetting.bool('text-editor-auto-detect-indent', detectedIndentUnit);

export const domWordWrap = DynamicSetting.bool('dom-word-wrap', EditorView.lineWrapping);
