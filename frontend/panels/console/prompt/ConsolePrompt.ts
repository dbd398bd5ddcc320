/*
 * Edits a command in a CodeMirror editor and runs it in the selected execution context. Enter goes
 * through the keymap to `handleEnter`, which asks `enterWillEvaluate` whether to run the text or
 * break the line; `appendCommand` then adds the message and starts the evaluation. Changes in the
 * editor arrive at `#editorUpdate`, which refreshes the icon and tells listeners, while previews
 * are made when `requestPreview` is called. Syntax checks and previews are asynchronous, so the
 * context or a request number is compared again after the wait.
 */
import {autocompletion, type CompletionContext, closeCompletion, selectedCompletion} from '@codemirror/autocomplete';
import {insertNewlineAndIndent} from '@codemirror/commands';
import {javascriptLanguage} from '@codemirror/lang-javascript';
import {Compartment, EditorState, type Extension} from '@codemirror/state';
import {EditorView, type KeyBinding, keymap, type ViewUpdate} from '@codemirror/view';
import {Throttler} from '#core/common/async/Throttler.ts';
import {Console} from '#core/common/events/Console.ts';
import {eventMixin} from '#core/common/events/ObjectWrapper.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {Runtime} from '#core/root/Runtime.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import type {ConsoleMessage} from '#core/sdk/runtime/ConsoleMessage.ts';
import {ConsoleModel} from '#core/sdk/runtime/ConsoleModel.ts';
import {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import type {EvaluationResult} from '#core/sdk/runtime/RuntimeModel.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {AutocompleteHistory} from '#ui/components/text_editor/AutocompleteHistory.ts';
import {argumentHints, closeArgumentsHintsTooltip} from '#ui/components/text_editor/argumentHints.ts';
import * as Config from '#ui/components/text_editor/config.ts';
import * as JavaScript from '#ui/components/text_editor/javascript.ts';
import {TextEditor} from '#ui/components/text_editor/TextEditor.ts';
import {TextEditorHistory} from '#ui/components/text_editor/TextEditorHistory.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {JavaScriptREPL} from '#ui/legacy/components/object_ui/JavaScriptREPL.ts';
import {Panel} from '#ui/legacy/views/Panel.ts';
import {Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './consolePrompt.css?inline';

const UIStrings = {
  consolePrompt: 'Console prompt',
  /** @example {allow pasting} PH1 */
  selfXssWarning:
    'Warning: Don’t paste code into the RorEzuvu Console that you don’t understand or haven’t reviewed yourself. This could allow attackers to steal your identity or take control of your computer. Please type ‘{PH1}’ below and hit Enter to allow pasting.',
  allowPasting: 'allow pasting',
} as const;
const str_ = i18n.registerUIStrings('panels/console/ConsolePrompt', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Limits the evaluation for the preview of the typed text, in milliseconds. */
const PREVIEW_TIMEOUT = 500;

export interface ConsolePromptEvents {
  /**
   * Carries no data; listeners read the text from the prompt. It is also sent when another
   * completion is selected, although the document itself is unchanged.
   */
  TextChanged: undefined;
}

/** The Console's input line. Code typed here runs in the selected execution context. */
export class ConsolePrompt extends eventMixin<ConsolePromptEvents, typeof Widget>(Widget) {
  readonly editor: TextEditor;
  /**
   * Nothing in this class adds commands to the history. Whoever records them gets it from
   * `history()`.
   */
  readonly #history = new AutocompleteHistory(
    Settings.instance().createListSetting<string>('console-history', 'string', 'Local'),
  );
  readonly #editorHistory: TextEditorHistory;
  /**
   * Kept because closing the tooltip needs the very extension that was installed in the editor.
   */
  readonly #argumentHints = argumentHints();
  /**
   * Lets the language be taken out and put back in the running editor, without a new state that
   * would lose the text.
   */
  readonly #language = new Compartment();
  readonly #promptIcon = Icon.create('chevron-right', 'console-prompt-icon');
  readonly #iconThrottler = new Throttler(0);
  readonly #eagerPreviewElement = document.createElement('div');
  readonly #innerPreviewElement: HTMLElement;
  /**
   * The number of the latest preview request. An answer that belongs to a lower number is
   * outdated.
   */
  #requestPreviewCurrent = 0;
  #highlightingNode = false;
  /**
   * Read each time completions are asked for, so a change takes effect without reconfiguring the
   * editor.
   */
  #addCompletionsFromHistory = true;
  /** Whether the developer must first allow pasting by typing a phrase. */
  #isSelfXssWarningShown = false;

  constructor() {
    super();
    this.registerRequiredCSS(styles);
    this.element.classList.add('console-prompt-editor-container');
    this.element.setAttribute(
      'jslog',
      `${VisualLogging.textField('console-prompt').track({change: true, keydown: 'Enter|ArrowUp|ArrowDown|PageUp'})}`,
    );

    this.#eagerPreviewElement.className = 'console-eager-preview';
    this.#eagerPreviewElement.append(Icon.create('chevron-left-dot', 'preview-result-icon'));
    this.#innerPreviewElement = this.#eagerPreviewElement.createChild('div', 'console-eager-inner-preview');

    this.editor = new TextEditor(this.#createState());
    // A key that the editor has handled must not bubble on to shortcuts of the surrounding
    // elements.
    this.editor.addEventListener('keydown', event => {
      if (event.defaultPrevented) {
        event.stopPropagation();
      }
    });
    // Needs the finished editor, so it comes after the state whose key bindings and completion
    // source refer to it. They use it only when they are called.
    this.#editorHistory = new TextEditorHistory(this.editor, this.#history);
    this.element.append(this.#promptIcon, this.editor);
    // The prompt starts empty, and empty text can't be run, so the icon starts out faint.
    this.updatePromptIcon();
    userMetrics.panelLoaded('console', 'RorEzuvu.Launch.Console');
  }

  #createState(): EditorState {
    // Completion sources are compared by identity, so this one must be created only once.
    const historyCompletions = [
      {
        // Null tells CodeMirror that this source has nothing to offer; other sources still answer.
        autocomplete: (context: CompletionContext) =>
          this.#addCompletionsFromHistory ? this.#editorHistory.historyCompletions(context) : null,
      },
    ];
    // Among extensions of equal precedence the earlier one wins in CodeMirror, so the prompt's key
    // bindings stand before the general configuration.
    return EditorState.create({
      extensions: [
        keymap.of(this.editorKeymap()),
        EditorView.updateListener.of(update => this.#editorUpdate(update)),
        this.#argumentHints,
        Config.DynamicSetting.bool('console-autocomplete-on-enter', [], Config.conservativeCompletion).instance(),
        Config.showCompletionHint,
        Config.baseConfiguration(''),
        Config.autocompletion.instance(),
        EditorState.languageData.of(() => historyCompletions),
        EditorView.contentAttributes.of({'aria-label': i18nString(UIStrings.consolePrompt)}),
        EditorView.lineWrapping,
        autocompletion({aboveCursor: true}),
        this.#language.of(languageExtension()),
      ],
    });
  }

  /**
   * A binding that returns false passes the key on to the next one, so the arrows can still move
   * the caret when `moveHistory` declines. Shift+Enter breaks the line without asking whether the
   * text is complete.
   */
  editorKeymap(): KeyBinding[] {
    return [
      {key: 'ArrowUp', run: () => this.#editorHistory.moveHistory(-1)},
      {key: 'ArrowDown', run: () => this.#editorHistory.moveHistory(1)},
      {mac: 'Ctrl-p', run: () => this.#editorHistory.moveHistory(-1, true)},
      {mac: 'Ctrl-n', run: () => this.#editorHistory.moveHistory(1, true)},
      {key: 'Escape', run: () => this.#closeArgumentHints()},
      {key: 'Ctrl-Enter', run: () => this.#enterPressed(true)},
      {key: 'Enter', run: () => this.#enterPressed(false), shift: insertNewlineAndIndent},
    ];
  }

  #closeArgumentHints(): boolean {
    // The result also answers for the Escape key: true means that it was used up here.
    return closeArgumentsHintsTooltip(this.editor.editor, this.#argumentHints[0]);
  }

  /**
   * CodeMirror wants an answer at once, but the syntax check takes time. The key is therefore
   * claimed in any case, and `handleEnter` inserts the line break itself if one is due.
   */
  #enterPressed(force: boolean): boolean {
    void this.handleEnter(force);
    return true;
  }

  #editorUpdate({docChanged, selectionSet, state, startState}: ViewUpdate): void {
    // A selected completion counts as a change because the preview is made from the text including
    // its hint. A mere move of the caret affects just the icon, since Enter acts differently at
    // the end of the text.
    if (docChanged || selectedCompletion(state) !== selectedCompletion(startState)) {
      this.onTextChanged();
    } else if (selectionSet) {
      this.updatePromptIcon();
    }
  }

  // ---- Text and cursor

  /** The preview of the result, which the view places below the editor. */
  belowEditorElement(): HTMLElement {
    return this.#eagerPreviewElement;
  }

  history(): AutocompleteHistory {
    return this.#history;
  }

  text(): string {
    return this.editor.state.doc.toString();
  }

  /** Appends the text as if it had been typed. */
  append(text: string): void {
    this.editor.dispatch({changes: {from: this.editor.state.doc.length, insert: text}});
    // Must follow the insertion, because it reads the new length: appending ` + 2` to `1` puts the
    // caret at 5.
    this.moveCaretToEndOfPrompt();
  }

  clear(): void {
    // Goes through the update listener like typing does, so removing text also refreshes the icon
    // and sends `TextChanged`.
    this.editor.dispatch({changes: {from: 0, to: this.editor.state.doc.length}});
  }

  override focus(): void {
    this.editor.focus();
  }

  isCaretAtEndOfPrompt(): boolean {
    const {doc, selection} = this.editor.state;
    // Looks at the moving end of the main selection, so text selected up to the end counts as
    // having the caret there.
    return selection.main.head === doc.length;
  }

  moveCaretToEndOfPrompt(): void {
    this.editor.dispatch({selection: {anchor: this.editor.state.doc.length}});
  }

  clearAutocomplete(): void {
    closeCompletion(this.editor.editor);
  }

  setAddCompletionsFromHistory(value: boolean): void {
    this.#addCompletionsFromHistory = value;
  }

  onTextChanged(): void {
    this.updatePromptIcon();
    this.dispatchEventToListeners('TextChanged');
  }

  /** The icon is faint while Enter would insert a line break instead of running the text. */
  updatePromptIcon(): void {
    // The text and caret are read when the scheduled task runs, not when it is scheduled, so the
    // icon reflects the state at that time.
    void this.#iconThrottler.schedule(async () => {
      this.#promptIcon.classList.toggle('console-prompt-incomplete', !(await this.enterWillEvaluate(false)));
    });
  }

  // ---- Evaluation

  async enterWillEvaluate(force: boolean): Promise<boolean> {
    const text = this.text();
    // Settles the cases that need no syntax check. Empty text isn't run even with `force`; other
    // text is run if forced or if the caret is before the end, however incomplete it is.
    if (!text || force || !this.isCaretAtEndOfPrompt()) {
      return Boolean(text);
    }
    // Noted before the wait, so that a switch of context during the syntax check can be detected.
    // The developer pressed Enter for the old context, so the answer is then false.
    const executionContext = Context.instance().flavor(ExecutionContext);
    const isComplete = await JavaScript.isExpressionComplete(text);
    return isComplete && executionContext === Context.instance().flavor(ExecutionContext);
  }

  async handleEnter(force: boolean): Promise<void> {
    // Taken before the wait, so the command that runs is the text as it was when Enter was
    // pressed.
    const text = this.text();
    // Comes first because the phrase is not meant to run as code. Once pasting is allowed, or if
    // no warning was shown, the same words are treated as an ordinary command.
    if (this.#isSelfXssWarningShown && text === i18nString(UIStrings.allowPasting)) {
      this.#allowPasting(text);
    } else if (await this.enterWillEvaluate(force)) {
      // Without an execution context the text stays, so that Enter can be tried again.
      if (Context.instance().flavor(ExecutionContext)) {
        this.appendCommand(text, true);
        this.#closeArgumentHints();
        this.clear();
      }
    } else if (text) {
      // Reached when the text is incomplete or the context has changed meanwhile. Enter on an
      // empty prompt does nothing.
      insertNewlineAndIndent(this.editor.editor);
    }
  }

  appendCommand(text: string, useCommandLineAPI: boolean): void {
    const executionContext = Context.instance().flavor(ExecutionContext);
    const consoleModel = executionContext?.target().model(ConsoleModel);
    if (!executionContext || !consoleModel) {
      return;
    }
    // The message is added before the evaluation starts and shows the text as it was typed. The
    // parentheses around an object literal go just into the evaluated expression.
    const message = consoleModel.addCommandMessage(executionContext, text);
    const expression = JavaScriptREPL.wrapObjectLiteral(text);
    void this.evaluateCommandInConsole(executionContext, message, expression, useCommandLineAPI);
    // Commands are counted for the panel only if the prompt has a panel among its ancestors.
    if (isInPanel(this)) {
      userMetrics.actionTaken(Action.CommandEvaluatedInConsolePanel);
    }
  }

  /**
   * Works with the context it was given rather than the selected one, so a switch while names are
   * substituted doesn't send the command elsewhere. The message goes along so that the result can
   * be tied to its command.
   */
  async evaluateCommandInConsole(
    executionContext: ExecutionContext,
    message: ConsoleMessage,
    expression: string,
    useCommandLineAPI: boolean,
  ): Promise<void> {
    const substituted = await JavaScriptREPL.substituteNames(expression, executionContext);
    await executionContext
      .target()
      .model(ConsoleModel)
      ?.evaluateCommandInConsole(executionContext, message, substituted, useCommandLineAPI);
  }

  /** Previews the result of the text, if it can be evaluated without side effects. */
  async requestPreview(): Promise<void> {
    const request = ++this.#requestPreviewCurrent;
    // Trimmed because it is compared with the text of the preview below, where a space at the end
    // would hide that both are equal.
    const text = Config.contentIncludingHint(this.editor.editor).trim();
    // Kept from before the wait, since the result has to be released in the runtime it was
    // requested from, even if another context is selected by then.
    const executionContext = Context.instance().flavor(ExecutionContext);
    const {preview, result} = await JavaScriptREPL.evaluateAndBuildPreview(text, true, true, PREVIEW_TIMEOUT);
    // If request 2 starts while 1 is pending, the answer to 1 finds the counter at 2 and leaves
    // preview and highlight alone, even when it comes last.
    if (request === this.#requestPreviewCurrent) {
      // A preview that repeats the text tells nothing new: `42` would just show 42 again.
      const isWorthShowing = preview.textContent !== text && !isUndefined(result);
      this.#innerPreviewElement.replaceChildren(...(isWorthShowing ? [preview] : []));
      this.#highlightNode(result && 'object' in result && result.object?.subtype === 'node' ? result.object : null);
    }
    // Outdated results are released too, or their objects would be kept alive in the app.
    if (result) {
      executionContext?.runtimeModel.releaseEvaluationResult(result);
    }
  }

  /** Highlights the node in the page. Null removes the highlight if it came from here. */
  #highlightNode(node: RemoteObject | null): void {
    if (node) {
      OverlayModel.highlightObjectAsDOMNode(node);
    } else if (this.#highlightingNode) {
      OverlayModel.hideDOMNodeHighlight();
    }
    // Remembers whether the highlight is the prompt's own, so that a later null doesn't remove one
    // set from elsewhere.
    this.#highlightingNode = node !== null;
  }

  override willHide(): void {
    super.willHide();
    // Otherwise the node would stay highlighted in the page with no preview on screen to explain
    // it.
    this.#highlightNode(null);
  }

  // ---- Pasting

  /** From now on, pasting requires that the developer types a phrase first. */
  showSelfXssWarning(): void {
    const text = i18nString(UIStrings.selfXssWarning, {PH1: i18nString(UIStrings.allowPasting)});
    Console.instance().warn(text, 'self-xss');
    this.#isSelfXssWarningShown = true;
    // Takes highlighting and language completion out of the editor until the phrase has been
    // typed. The text stays as it is.
    this.editor.dispatch({effects: this.#language.reconfigure([])});
    userMetrics.actionTaken(Action.SelfXssWarningConsoleMessageShown);
  }

  #allowPasting(phrase: string): void {
    // Logged by hand, since the phrase doesn't become a command message as evaluated text does.
    Console.instance().log(phrase);
    this.clear();
    Settings.instance().createSetting('disable-self-xss-warning', false, 'Synced').set(true);
    // `handleEnter` looks at this flag and not at the setting, so both have to change.
    this.#isSelfXssWarningShown = false;
    this.editor.dispatch({effects: this.#language.reconfigure(languageExtension())});
    userMetrics.actionTaken(Action.SelfXssAllowPastingInConsole);
  }
}

/**
 * Called at the start and again after pasting was allowed, so both give the same language support.
 * The query parameter drops just the completion; parsing and indentation remain.
 */
function languageExtension(): Extension {
  return Runtime.queryParam('noJavaScriptCompletion') === 'true'
    ? javascriptLanguage
    : [javascriptLanguage, JavaScript.completion()];
}

/**
 * The debug server answers every evaluation with undefined, since it runs no code in apps. As a preview that would be
 * noise.
 */
function isUndefined(result: EvaluationResult | null): boolean {
  // Null and results without an object, such as errors, don't count as undefined, so the caller
  // judges them by their preview text alone.
  return result !== null && 'object' in result && result.object.type === 'undefined';
}

function isInPanel(widget: Widget | null): boolean {
  // Climbs the parents until it meets a panel; running out of parents means no.
  return widget !== null && (widget instanceof Panel || isInPanel(widget.parentWidget()));
}
