/*
 * Wraps a CodeMirror view in an element and keeps its state when the view goes. The view is made
 * on connection or at the first use of `editor`, from a stored state that is first brought up to
 * date with settings and theme. While it lives, transactions pass through one dispatch function,
 * which updates the view, announces the user's edits and renews the setting listeners after a
 * reconfiguration. Removal from the page stores the state, ends the listeners and destroys the
 * view.
 */
import {
  EditorSelection,
  EditorState,
  StateEffect,
  StateField,
  Transaction,
  type TransactionSpec,
} from '@codemirror/state';
import {Decoration, type DecorationSet, EditorView, repositionTooltips} from '@codemirror/view';
import type {EventTargetEvent} from '#core/common/events/EventTarget.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {WindowBoundsServiceImpl} from '#services/window_bounds/window_bounds.ts';
import {continueTyping} from '#ui/legacy/dom/typing.ts';
import {ThemeChangeEvent, ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';
import {codeHighlighterStyles} from '../code_highlighter/codeHighlighterStyles.ts';
import {type AnyDynamicSetting, baseConfiguration, DynamicSetting, dynamicSettings} from './config.ts';
import {type Location, toLineColumn, toOffset} from './position.ts';
import {themeOfPage, themeSlot} from './theme.ts';

const clearHighlightedLine = StateEffect.define<null>();
const setHighlightedLine = StateEffect.define<number>();

/**
 * Moves the mark along with edits before it looks at the effects, whose positions belong to the
 * new text. A line decoration has to sit at the start of its line, so the effect must carry that
 * offset.
 */
const highlightedLineField = StateField.define<DecorationSet>({
  create: () => Decoration.none,
  update(lines, transaction) {
    let updated = lines.map(transaction.changes);
    for (const effect of transaction.effects) {
      if (effect.is(clearHighlightedLine)) {
        updated = Decoration.none;
      } else if (effect.is(setHighlightedLine)) {
        updated = Decoration.set(Decoration.line({class: 'cm-highlightedLine'}).range(effect.value));
      }
    }
    return updated;
  },
  provide: field => EditorView.decorations.from(field),
});

/**
 * Looked up by the exact user event. A transaction without one gives undefined, and no event is
 * fired.
 */
const inputTypes: ReadonlyMap<string | undefined, string> = new Map([
  ['input.type', 'insertText'],
  ['input.type.compose', 'insertCompositionText'],
  ['input.paste', 'insertFromPaste'],
  ['input.drop', 'insertFromDrop'],
  ['input.complete', 'insertReplacementText'],
  ['delete.selection', 'deleteContent'],
  ['delete.forward', 'deleteContentForward'],
  ['delete.backward', 'deleteContentBackward'],
  ['delete.cut', 'deleteByCut'],
  ['move.drop', 'deleteByDrag'],
  ['undo', 'historyUndo'],
  ['redo', 'historyRedo'],
]);

/**
 * Matched as prefixes: "input" covers "input.type" and "input.paste" too.
 */
const TYPING_EVENTS = ['input', 'delete', 'move', 'undo', 'redo'];

const RESIZE_DELAY = 50;

type SettingListener = (event: EventTargetEvent<unknown>) => void;

/**
 * A code editor. Its text, selection and undo history outlive its removal from the page. Each edit of the user fires an
 * "input" event with its `inputType`. Edits by code fire none.
 */
export class TextEditor extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  readonly #resizeObserver = new ResizeObserver(() => this.#onResize());
  /**
   * While it is set, its state is the valid one, and `#storedState` may be out of date.
   */
  #view: EditorView | null = null;
  /** The state while there is no view. */
  #storedState?: EditorState;
  /**
   * The list that the current listeners were made for, compared by identity.
   */
  #dynamicSettings = DynamicSetting.none;
  /**
   * Listeners are kept with their settings, because removal needs the same function again.
   */
  #settingListeners: Array<[setting: AnyDynamicSetting, listener: SettingListener]> = [];
  /**
   * Saved at each scroll, as an effect that the next view can start from.
   */
  #scrollSnapshot?: StateEffect<unknown>;
  #resizeTimer = -1;

  constructor(state?: EditorState) {
    super();
    this.#storedState = state;
    const style = document.createElement('style');
    style.textContent = codeHighlighterStyles.cssText;
    this.#shadow.append(style);
  }

  /** The live view, made when it is first asked for. */
  get editor(): EditorView {
    return this.#view ?? this.#createView();
  }

  /**
   * Makes the view if there is none, even off the page.
   */
  dispatch(transaction: TransactionSpec): void {
    this.editor.dispatch(transaction);
  }

  get state(): EditorState {
    if (this.#view) {
      return this.#view.state;
    }
    // Stored at once, so that repeated reads return the same object.
    this.#storedState ??= EditorState.create({extensions: baseConfiguration('')});
    return this.#storedState;
  }

  set state(state: EditorState) {
    if (this.#view) {
      if (this.#view.state !== state) {
        this.#view.setState(state);
        // `setState` doesn't pass through `dispatchTransactions`, so the listeners have to be
        // renewed here.
        this.#followSettings();
      }
    } else {
      this.#storedState = state;
    }
  }

  #createView(): EditorView {
    const view = new EditorView({
      state: this.#upToDateState(),
      parent: this.#shadow,
      root: this.#shadow,
      scrollTo: this.#scrollSnapshot,
      dispatchTransactions: (transactions, target) => {
        // Updates first, so that listeners for "input" already read the new text. They get one
        // event per matching transaction, while `continueTyping` is called once for the whole
        // batch.
        target.update(transactions);
        for (const transaction of transactions) {
          this.#announceInput(transaction);
        }
        if (transactions.some(transaction => TYPING_EVENTS.some(type => transaction.isUserEvent(type)))) {
          continueTyping();
        }
        if (transactions.some(({reconfigured}) => reconfigured)) {
          this.#followSettings();
        }
      },
    });
    this.#view = view;
    view.scrollDOM.addEventListener('scroll', () => {
      this.#scrollSnapshot = view.scrollSnapshot();
      this.scrollEventHandledToSaveScrollPositionForTest();
    });
    // The editor fires its own event for every edit, including those that the browser doesn't know.
    view.contentDOM.addEventListener('input', event => event.stopPropagation());
    // Reads `#view`, so it comes after the assignment above.
    this.#followSettings();
    this.#resizeObserver.observe(WindowBoundsServiceImpl.instance().getRorEzuvuBoundingElement());
    window.addEventListener('resize', this.#onResize);
    ThemeSupport.instance().addEventListener(ThemeChangeEvent.eventName, this.#onThemeChange);
    return view;
  }

  /** Without a view, the state didn't follow changes of settings. */
  #upToDateState(): EditorState {
    const {state} = this;
    const effects = state
      .facet(dynamicSettings)
      .map(setting => setting.sync(state, setting.settingValue()))
      .filter(effect => effect !== null);
    const theme = themeOfPage();
    if (themeSlot.get(state) !== undefined && themeSlot.get(state) !== theme) {
      effects.push(themeSlot.reconfigure(theme));
    }
    return effects.length ? state.update({effects}).state : state;
  }

  connectedCallback(): void {
    if (!this.#view) {
      this.#createView();
    } else if (this.#scrollSnapshot) {
      this.#view.dispatch({effects: this.#scrollSnapshot});
    }
  }

  disconnectedCallback(): void {
    const view = this.#view;
    if (!view) {
      return;
    }
    // Comes before the state is stored, so that the mark doesn't return with the next view.
    view.dispatch({effects: clearHighlightedLine.of(null)});
    this.#storedState = view.state;
    this.#resizeObserver.disconnect();
    window.removeEventListener('resize', this.#onResize);
    ThemeSupport.instance().removeEventListener(ThemeChangeEvent.eventName, this.#onThemeChange);
    view.destroy();
    this.#view = null;
    // Without a view the list of settings is empty, which removes the listeners.
    this.#followSettings();
  }

  override focus(): void {
    this.#view?.focus();
  }

  /** For tests to replace. */
  scrollEventHandledToSaveScrollPositionForTest(): void {}

  readonly #onThemeChange = (): void => {
    this.#view?.dispatch({effects: themeSlot.reconfigure(themeOfPage())});
  };

  /**
   * The first resize starts the timer and others are ignored until it fires: at 0, 20 and 40 ms
   * they lead to one update at 50. The view may be gone by then, hence the check.
   */
  readonly #onResize = (): void => {
    if (this.#resizeTimer === -1) {
      this.#resizeTimer = window.setTimeout(() => {
        this.#resizeTimer = -1;
        if (this.#view) {
          repositionTooltips(this.#view);
        }
      }, RESIZE_DELAY);
    }
  };

  #announceInput(transaction: Transaction): void {
    const inputType = inputTypes.get(transaction.annotation(Transaction.userEvent));
    if (inputType) {
      this.dispatchEvent(new InputEvent('input', {inputType}));
    }
  }

  /**
   * Does nothing while the list is the same object; otherwise removes the old listeners before it
   * adds new ones, so that a setting isn't followed twice.
   */
  #followSettings(): void {
    const settings = this.#view?.state.facet(dynamicSettings) ?? DynamicSetting.none;
    if (settings === this.#dynamicSettings) {
      return;
    }
    for (const [{settingName}, listener] of this.#settingListeners) {
      moduleSetting(settingName).removeChangeListener(listener);
    }
    this.#dynamicSettings = settings;
    this.#settingListeners = settings.map(setting => {
      const listener: SettingListener = ({data}) => {
        // Reads the state when the setting changes. No effect means that the editor already has
        // the value.
        const effect = setting.sync(this.state, data);
        if (effect) {
          this.#view?.dispatch({effects: effect});
        }
      };
      moduleSetting(setting.settingName).addChangeListener(listener);
      return [setting, listener];
    });
  }

  /**
   * Selects the range and scrolls it into view if needed. The line of the selection's head stays marked until the next
   * reveal.
   */
  revealPosition(selection: EditorSelection, highlight = true): void {
    const view = this.#view;
    if (!view) {
      return;
    }
    const {main} = selection;
    const effects: Array<StateEffect<unknown>> = [];
    if (highlight) {
      // With `false` a missing field gives undefined instead of an error. It is added at the first
      // highlight and then kept.
      const isInstalled = view.state.field(highlightedLineField, false) !== undefined;
      view.dispatch({
        effects: isInstalled ? clearHighlightedLine.of(null) : StateEffect.appendConfig.of(highlightedLineField),
      });
      effects.push(setHighlightedLine.of(view.state.doc.lineAt(main.head).from));
    } else {
      effects.push(clearHighlightedLine.of(null));
    }
    const box = view.scrollDOM.getBoundingClientRect();
    const head = view.coordsAtPos(main.head);
    // A range scrolls no further than needed. A cursor is centered if it is out of view or not
    // drawn, when it has no coordinates: in a box from 100 to 300, a head at 320 is centered, one
    // at 150 to 165 stays.
    if (!main.empty) {
      effects.push(EditorView.scrollIntoView(main));
    } else if (!head || head.top < box.top || head.bottom > box.bottom) {
      effects.push(EditorView.scrollIntoView(main, {y: 'center'}));
    } else if (head.left < box.left || head.right > box.right) {
      effects.push(EditorView.scrollIntoView(main, {x: 'center'}));
    }
    // This user event is neither an input type nor typing, so a reveal isn't announced as an edit.
    view.dispatch({selection, effects, userEvent: 'select.reveal'});
  }

  /**
   * With no anchor given, the result is a cursor at the head.
   */
  createSelection(head: Location, anchor: Location = head): EditorSelection {
    return EditorSelection.single(this.toOffset(anchor), this.toOffset(head));
  }

  toLineColumn(offset: number): Location {
    return toLineColumn(this.state.doc, offset);
  }

  toOffset(location: Location): number {
    return toOffset(this.state.doc, location);
  }
}

customElements.define('rorezuvu-text-editor', TextEditor);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-text-editor': TextEditor;
  }
}
