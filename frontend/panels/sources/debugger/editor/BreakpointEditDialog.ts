/*
 * Lets the user type a breakpoint's condition or log message into a small code editor, with a
 * selector for the kind above it. The close button, Enter on a complete expression, the choice of
 * a plain breakpoint and Escape all lead to `finishEditing`. That method turns the text and the
 * selected kind into one result and hands it to the callback given to the constructor. The dialog
 * neither detaches itself nor changes a breakpoint, and leaves both to that callback.
 */
import type {CompletionContext} from '@codemirror/autocomplete';
import {insertNewlineAndIndent} from '@codemirror/commands';
import {javascriptLanguage} from '@codemirror/lang-javascript';
import {Compartment, EditorState, type Extension} from '@codemirror/state';
import {EditorView, type KeyBinding, keymap, placeholder} from '@codemirror/view';
import {documentationAddress} from '#core/common/resources/website.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {Button} from '#ui/components/buttons/Button.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {AutocompleteHistory} from '#ui/components/text_editor/AutocompleteHistory.ts';
import {argumentHints} from '#ui/components/text_editor/argumentHints.ts';
import * as Config from '#ui/components/text_editor/config.ts';
import * as JavaScript from '#ui/components/text_editor/javascript.ts';
import {TextEditor} from '#ui/components/text_editor/TextEditor.ts';
import {TextEditorHistory} from '#ui/components/text_editor/TextEditorHistory.ts';
import {XLink} from '#ui/legacy/controls/XLink.ts';
import {continueTyping} from '#ui/legacy/dom/typing.ts';
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import {ToolbarComboBox} from '#ui/legacy/toolbar/ToolbarComboBox.ts';
import {Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {BreakpointEntryKind} from '../breakpoints/BreakpointsSidebarController.ts';
import styles from './breakpointEditDialog.css?inline';

const UIStrings = {
  breakpointType: 'Breakpoint type',
  breakpoint: 'Breakpoint',
  conditionalBreakpoint: 'Conditional breakpoint',
  logpoint: 'Logpoint',
  conditionPlaceholder: 'Expression to check before pausing, e.g. x > 5',
  conditionTooltip: 'Pause only when the condition is true',
  logpointPlaceholder: "Log message, e.g. `'x is', x`",
  logpointTooltip: 'Log a message to Console, do not break',
  closeDialog: 'Close edit dialog and save changes',
  learnMore: 'Learn more: Breakpoint Types',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/debugger/editor/BreakpointEditDialog', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface BreakpointEditResult {
  /**
   * False after Escape or a cancel from outside. The condition is then empty too, so test this
   * before taking an empty condition for a plain breakpoint.
   */
  committed: boolean;
  /** Empty for a plain breakpoint. */
  condition: string;
  /** Never with an empty condition: a logpoint without a message would stop the program. */
  isLogpoint: boolean;
}

/** The editor for a breakpoint's condition or log message, which opens below its line. */
export class BreakpointEditDialog extends Widget {
  /**
   * Runs at most once, which `#isFinished` ensures.
   */
  readonly #onFinish: (result: BreakpointEditResult) => void;
  readonly #kind = new ToolbarComboBox(() => this.#onKindChanged(), i18nString(UIStrings.breakpointType), '', 'type');
  readonly #placeholder = new Compartment();
  /**
   * Conditions and log messages share this one list, which is kept in a setting and so outlives
   * the single dialog.
   */
  readonly #history = new AutocompleteHistory(
    Settings.instance().createListSetting<string>('breakpoint-condition-history', 'string', 'Local'),
  );
  readonly #editor: TextEditor;
  readonly #editorHistory: TextEditorHistory;
  #isFinished = false;

  constructor(
    editorLineNumber: number,
    oldCondition: string,
    isLogpoint: boolean,
    onFinish: (result: BreakpointEditResult) => void,
  ) {
    super(true);
    this.#onFinish = onFinish;
    this.registerRequiredCSS(styles);
    this.element.classList.add('sources-edit-breakpoint-dialog');
    // Lets a click on the dialog's bare area focus it. The focus then stays inside, and the
    // `focusin` listener in `BreakpointDialogs` stops the save that the loss of focus had
    // scheduled.
    this.element.tabIndex = -1;
    this.element.setAttribute('jslog', `${VisualLogging.dialog('edit-breakpoint')}`);
    // The surrounding editor must not handle these events.
    for (const type of ['contextmenu', 'input']) {
      this.element.addEventListener(type, event => event.stopPropagation());
    }

    this.#kind.createOption(i18nString(UIStrings.breakpoint), 'REGULAR_BREAKPOINT');
    const conditional = this.#kind.createOption(i18nString(UIStrings.conditionalBreakpoint), 'CONDITIONAL_BREAKPOINT');
    const logpoint = this.#kind.createOption(i18nString(UIStrings.logpoint), 'LOGPOINT');
    // Has to come before `#createState`, which reads the selected kind to pick the placeholder.
    // Whatever is not a logpoint starts as conditional, even with an empty condition.
    this.#kind.select(isLogpoint ? logpoint : conditional);
    const toolbar = new Toolbar();
    toolbar.classList.add('source-frame-breakpoint-toolbar');
    toolbar.appendText(`Line ${editorLineNumber + 1}:`);
    toolbar.appendToolbarItem(this.#kind);
    const close = new Button();
    close.data = {variant: 'icon', iconName: 'cross', size: 'SMALL', title: i18nString(UIStrings.closeDialog)};
    close.setAttribute('jslog', `${VisualLogging.close().track({click: true})}`);
    close.addEventListener('click', () => this.saveAndFinish());
    this.contentElement.createChild('div', 'dialog-header').append(toolbar, close);

    this.#editor = new TextEditor(this.#createState(oldCondition));
    this.#editorHistory = new TextEditorHistory(this.#editor, this.#history);
    const field = this.contentElement.createChild('div', 'condition-editor');
    field.setAttribute('jslog', `${VisualLogging.textField().track({change: true})}`);
    field.append(this.#editor);

    const address = documentationAddress('breakpoints');
    const link = XLink.create(address, i18nString(UIStrings.learnMore), 'link', undefined, 'learn-more');
    link.prepend(Icon.create('open-externally', 'link-icon'));
    this.contentElement.createChild('div', 'link-wrapper').append(link);
  }

  /**
   * Read from the select element at each call, so it follows the user's choice. The cast relies on
   * the option values given in the constructor.
   */
  get breakpointType(): BreakpointEntryKind {
    return this.#kind.element.value as BreakpointEntryKind;
  }

  focusEditor(): void {
    this.#editor.focus();
    continueTyping();
  }

  /**
   * Takes the text as it stands, without the test for a complete expression that Enter makes.
   */
  saveAndFinish(): void {
    this.finishEditing(true, this.#editor.state.doc.toString());
  }

  /** Only the first call counts. */
  finishEditing(committed: boolean, text: string): void {
    if (this.#isFinished) {
      return;
    }
    // Set before the callback runs, because that detaches the dialog, and a save requested by the
    // loss of focus may still come later.
    this.#isFinished = true;
    // Blank text counts as empty, while other text keeps its outer spaces: '  ' becomes '', but '
    // x > 5' stays as it is.
    const condition = text.trim() && text;
    if (condition) {
      this.#history.pushHistoryItem(condition);
    }
    // A logpoint with blank text gives an empty condition and `isLogpoint` false.
    this.#onFinish({committed, condition, isLogpoint: condition !== '' && this.breakpointType === 'LOGPOINT'});
  }

  #createState(doc: string): EditorState {
    // `#editorHistory` is assigned after this state is built. The callback may refer to it because
    // it reads the field when completions are asked for, as the key bindings do when a key is
    // pressed.
    const completeFromHistory = (context: CompletionContext) => this.#editorHistory.historyCompletions(context);
    // The old text starts out selected, so typing replaces it. The dialog's key bindings stand
    // before the base configuration because, at equal priority, earlier extensions get the key
    // first.
    return EditorState.create({
      doc,
      selection: {anchor: 0, head: doc.length},
      extensions: [
        this.#placeholder.of(this.#explainKind()),
        keymap.of(this.#keymap()),
        javascriptLanguage,
        Config.baseConfiguration(doc),
        Config.closeBrackets.instance(),
        Config.autocompletion.instance(),
        EditorView.lineWrapping,
        Config.showCompletionHint,
        Config.conservativeCompletion,
        javascriptLanguage.data.of({autocomplete: completeFromHistory}),
        JavaScript.completion(),
        argumentHints(),
      ],
    });
  }

  #keymap(): KeyBinding[] {
    // Complete text is saved and other text gets a new line, so an expression can span several
    // lines. The text is read once, so what is saved is what was checked.
    const finishIfComplete = (view: EditorView) => {
      const text = view.state.doc.toString();
      void JavaScript.isExpressionComplete(text).then(isComplete =>
        isComplete ? this.finishEditing(true, text) : insertNewlineAndIndent(view),
      );
      // The answer is not known yet, but the key has to be claimed now, or the editor would go on
      // to its next binding for it.
      return true;
    };
    const cancel = () => {
      this.finishEditing(false, '');
      return true;
    };
    // When `moveHistory` returns false, the editor tries the next binding, so the arrows can still
    // move the cursor. Shift-Enter adds a line without the check. Escape does not propagate, so
    // handlers further out don't act on it as well.
    return [
      {key: 'ArrowUp', run: () => this.#editorHistory.moveHistory(-1)},
      {key: 'ArrowDown', run: () => this.#editorHistory.moveHistory(1)},
      {mac: 'Ctrl-p', run: () => this.#editorHistory.moveHistory(-1, true)},
      {mac: 'Ctrl-n', run: () => this.#editorHistory.moveHistory(1, true)},
      {key: 'Enter', run: finishIfComplete, shift: insertNewlineAndIndent},
      {key: 'Mod-Enter', run: finishIfComplete},
      {key: 'Escape', run: cancel, stopPropagation: true},
    ];
  }

  /** Sets the selector's tooltip, and gives the editor's placeholder. */
  #explainKind(): Extension {
    const isLogpoint = this.breakpointType === 'LOGPOINT';
    this.#kind.element.title = i18nString(isLogpoint ? UIStrings.logpointTooltip : UIStrings.conditionTooltip);
    return placeholder(i18nString(isLogpoint ? UIStrings.logpointPlaceholder : UIStrings.conditionPlaceholder));
  }

  #onKindChanged(): void {
    // A plain breakpoint has no text, so this choice commits at once. Whatever was typed is
    // dropped and does not enter the history.
    if (this.breakpointType === 'REGULAR_BREAKPOINT') {
      this.finishEditing(true, '');
      return;
    }
    // Reconfiguring the compartment swaps the placeholder and leaves the text alone. The focus
    // then returns from the selector to the editor.
    this.#editor.dispatch({effects: this.#placeholder.reconfigure(this.#explainKind())});
    this.focusEditor();
  }
}
