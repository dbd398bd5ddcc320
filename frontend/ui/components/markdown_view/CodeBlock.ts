/*
 * Shows read-only, highlighted code under a heading, with an optional copy button and notice.
 * Every setter stores its value and schedules a render; setting the code also builds a new editor
 * state. Rendering waits until the block is on the page, draws the template, and then switches the
 * editor to the right language if it has another. Copying raises a flag that a timer takes back,
 * with a render after each change. The code must be set by the time an attached block renders, or
 * rendering throws.
 */
import {css} from '@codemirror/lang-css';
import {html as markup} from '@codemirror/lang-html';
import {javascript} from '@codemirror/lang-javascript';
import {Compartment, EditorState, type Extension} from '@codemirror/state';
import {EditorView} from '@codemirror/view';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {html, nothing, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import '#ui/legacy/controls/XLink.ts';
import '../buttons/Button.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import linkStyles from '../helpers/link.css?inline';
import {scheduleRender} from '../helpers/ScheduledRender.ts';
import {baseConfiguration} from '../text_editor/config.ts';
import '../text_editor/TextEditor.ts';
import styles from './codeBlock.css?inline';

const UIStrings = {
  code: 'Code',
  copy: 'Copy code',
  copied: 'Copied to clipboard',
  disclaimer: 'Use code snippets with caution',
} as const;
const str_ = i18n.registerUIStrings('ui/components/markdown_view/CodeBlock', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const GENERATED_CODE_NOTICE = 'https://tavrin.example/legal/generated-code';

/**
 * The language extensions are created once and shared by all blocks. Rendering compares them by
 * identity, so an extension made anew each time would count as a change on every render.
 */
const plainJavaScript = javascript();
const languages: ReadonlyMap<string, Extension> = new Map([
  ['js', plainJavaScript],
  ['ts', javascript({typescript: true})],
  ['jsx', javascript({jsx: true})],
  ['css', css()],
]);
const anythingElse = markup({autoCloseTags: false, selfClosingTags: true});

/** Code to read and to copy, under a heading. */
export class CodeBlock extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  /**
   * Marks the part of the editor's configuration that holds the language, so that it can be
   * replaced without building a new state.
   */
  readonly #language = new Compartment();
  #code = '';
  #codeLang = '';
  /**
   * Read when the button is clicked, so a new value applies from the next click on.
   */
  #timeout = 1000;
  #displayNotice = false;
  #header?: string;
  #showCopyButton = true;
  #copied = false;
  #copyTimer?: number;
  /**
   * Stays as the `code` setter made it. A change of language gives the editor a state of its own,
   * and since this object remains the same, lit doesn't assign it again and undo that change.
   */
  #editorState?: EditorState;

  connectedCallback(): void {
    adoptStyles(this.#shadow, linkStyles, styles);
    // Needed because a render that was due before the block was attached did nothing.
    this.#update();
  }

  get code(): string {
    return this.#code;
  }

  set code(code: string) {
    this.#code = code;
    // An empty string gets a state as well, so it counts as code that was set. The language starts
    // as JavaScript whatever `codeLang` says, and the next render corrects it; this way the two
    // setters may be called in either order.
    this.#editorState = EditorState.create({
      doc: code,
      extensions: [
        baseConfiguration(code),
        EditorState.readOnly.of(true),
        EditorView.lineWrapping,
        this.#language.of(plainJavaScript),
      ],
    });
    this.#update();
  }

  /** "js", "ts", "jsx" or "css"; any other is highlighted as HTML. It is the heading where there is no `header`. */
  set codeLang(codeLang: string) {
    this.#codeLang = codeLang;
    this.#update();
  }

  /** For how many milliseconds it says that the code was copied. */
  set timeout(timeout: number) {
    this.#timeout = timeout;
    this.#update();
  }

  /** Warns that the code was generated. */
  set displayNotice(displayNotice: boolean) {
    this.#displayNotice = displayNotice;
    this.#update();
  }

  set header(header: string) {
    this.#header = header;
    this.#update();
  }

  set showCopyButton(showCopyButton: boolean) {
    this.#showCopyButton = showCopyButton;
    this.#update();
  }

  #update(): void {
    void scheduleRender(this, this.#render);
  }

  /**
   * An arrow function, because it is passed to the button as a listener and would otherwise run
   * with another `this`.
   */
  readonly #copy = (): void => {
    // Takes the string as it was set. The editor's document joins its lines with "\n" and would
    // lose other line breaks.
    void InspectorFrontendHostInstance.copyText(this.#code);
    this.#copied = true;
    this.#update();
    // Without this, the timer of an earlier click would remove the message too soon: with 1000 ms
    // and clicks at 0 and 900, it would vanish at 1000 instead of 1900.
    window.clearTimeout(this.#copyTimer);
    this.#copyTimer = window.setTimeout(() => {
      this.#copied = false;
      this.#update();
    }, this.#timeout);
  };

  #render(): void {
    // An editor lives on the page only. Once the block is attached, it is rendered again.
    if (!this.isConnected) {
      return;
    }
    if (!this.#editorState) {
      throw new Error('Unexpected: trying to render the text editor without editorState');
    }
    render(
      html`<div class="codeblock" jslog=${VisualLogging.section('code')}>
        <div class="editor-wrapper">
          <div class="heading">
            <h4 class="heading-text">${this.#header || this.#codeLang || i18nString(UIStrings.code)}</h4>
            ${this.#showCopyButton ? this.#renderCopyButton() : nothing}
          </div>
          <div class="code"><rorezuvu-text-editor .state=${this.#editorState}></rorezuvu-text-editor></div>
        </div>
        ${this.#displayNotice ? this.#renderNotice() : nothing}
      </div>`,
      this.#shadow,
    );
    // Lit renders synchronously, so the editor element is already in the shadow root.
    const editor = this.#shadow.querySelector('rorezuvu-text-editor')!;
    // The keys are matched exactly: "css" finds its extension, while "CSS", "python" and an empty
    // string get HTML.
    const language = languages.get(this.#codeLang) ?? anythingElse;
    // Looks at the state the editor has now. For "css", the first render after new code finds
    // JavaScript and switches; later ones find CSS and dispatch nothing.
    if (this.#language.get(editor.state) !== language) {
      editor.dispatch({effects: this.#language.reconfigure(language)});
    }
  }

  #renderCopyButton() {
    const data = {
      variant: 'icon',
      size: 'SMALL',
      jslogContext: 'copy',
      iconName: 'copy',
      title: i18nString(UIStrings.copy),
    };
    return html`<div class="copy-button-wrapper">
      ${this.#copied ? html`<span>${i18nString(UIStrings.copied)}</span>` : nothing}
      <rorezuvu-button .data=${data} @click=${this.#copy}></rorezuvu-button>
    </div>`;
  }

  #renderNotice() {
    const jslog = VisualLogging.link('code-disclaimer').track({click: true});
    return html`<p class="notice">
      <x-link class="link" href=${GENERATED_CODE_NOTICE} jslog=${jslog}>${i18nString(UIStrings.disclaimer)}</x-link>
    </p>`;
  }
}

customElements.define('rorezuvu-code-block', CodeBlock);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-code-block': CodeBlock;
  }
}
