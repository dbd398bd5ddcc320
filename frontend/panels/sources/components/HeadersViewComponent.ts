/*
 * Renders override rules as editable rows and turns edits into new file text. An input event
 * copies the field's text into `#rules` and writes the whole list to the working copy as JSON;
 * losing the focus commits it. `HeadersView` answers changes of the file by setting `data` again,
 * which schedules a render. Rows are known only by the block and header index in their data
 * attributes, so code that removes a row must correct the indices still in use, as `#leaveField`
 * and `#onFocusOut` do. `#focusRequest` carries the focus over to the next render.
 */
import {documentationAddress} from '#core/common/resources/website.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {HEADERS_FILENAME, type HeaderOverride} from '#models/persistence/headerOverrides.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import '#ui/components/buttons/Button.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import {scheduleRender} from '#ui/components/helpers/ScheduledRender.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import '#ui/legacy/controls/XLink.ts';
import {html, live, render, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './headersView.css?inline';

const UIStrings = {
  addHeader: 'Add a header',
  removeHeader: 'Remove this header',
  removeBlock: "Remove this '`ApplyTo`'-section",
  /** @example {.headers} PH1 */
  errorWhenParsing: "Error when parsing ''{PH1}''.",
  /** @example {.headers} PH1 */
  parsingErrorExplainer:
    "This is most likely due to a syntax error in ''{PH1}''. Try opening this file in an external editor to fix the error or delete the file and re-create the override.",
  addOverrideRule: 'Add override rule',
  learnMore: 'Learn more',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/components/HeadersViewComponent', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Also compared in `#renderRule` to recognize a header that nobody has filled in yet.
 */
const PLACEHOLDER_VALUE = 'header value';
const ROW_PARENT = 'headers-editor-row-parent';

/**
 * The component edits `headerOverrides` in place, so the caller must not go on using the array as
 * its own. With `parsingError` set, the rules aren't shown at all.
 */
export interface HeadersViewData {
  headerOverrides: HeaderOverride[];
  uiSourceCode: UISourceCode | null;
  parsingError: boolean;
}

/**
 * These are also the CSS classes of the fields, by which the event handlers tell what was edited.
 */
const FIELD_KINDS = ['apply-to', 'header-name', 'header-value'] as const;
type FieldKind = (typeof FIELD_KINDS)[number];

/**
 * Needs both indices on the row, so it can't match the "Apply to" row, which has a block index
 * only. For example, (0, 2, 'header-name') finds the name in the third header of the first rule.
 */
function fieldSelector(block: number, header: number, kind: FieldKind): string {
  return `[data-block-index="${block}"][data-header-index="${header}"] .${kind}`;
}

/** A header with the first generated name that the rule doesn't use yet. */
function newHeader({headers}: Pick<HeaderOverride, 'headers'>): {name: string; value: string} {
  let number = 1;
  // Fills gaps: with `header-name-1` and `header-name-3` in use, the result is `header-name-2`.
  while (headers.some(({name}) => name === `header-name-${number}`)) {
    number++;
  }
  return {name: `header-name-${number}`, value: PLACEHOLDER_VALUE};
}

/** The rules of a ".headers" file as a form. Each keystroke goes to the working copy; leaving a field saves the file. */
export class HeadersViewComponent extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  #rules: HeaderOverride[] = [];
  #uiSourceCode: UISourceCode | null = null;
  #parsingError = false;
  /** Selects the field that takes the focus after the next render. */
  #focusRequest: string | null = null;
  /**
   * What Escape puts back. It is taken when a field gets the focus, and again after a render that
   * moved the focus.
   */
  #textAtFocus = '';

  constructor() {
    super();
    // The listeners sit on the shadow root, so they outlast the rendered rows. This needs
    // `focusin` and `focusout`, because `focus` and `blur` don't bubble.
    this.#shadow.addEventListener('focusin', event => this.#onFocusIn(event));
    this.#shadow.addEventListener('focusout', event => this.#onFocusOut(event as FocusEvent));
    this.#shadow.addEventListener('keydown', event => this.#onKeyDown(event as KeyboardEvent));
    this.#shadow.addEventListener('input', event => this.#store(fieldOf(event)));
    this.addEventListener('contextmenu', event => {
      if (this.#uiSourceCode) {
        const menu = new ContextMenu(event);
        menu.appendApplicableItems(this.#uiSourceCode);
        void menu.show();
      }
    });
  }

  connectedCallback(): void {
    adoptStyles(this.#shadow, styles);
  }

  set data({headerOverrides, uiSourceCode, parsingError}: HeadersViewData) {
    this.#rules = headerOverrides;
    this.#uiSourceCode = uiSourceCode;
    this.#parsingError = parsingError;
    void scheduleRender(this, this.#render);
  }

  // ---- Changes

  #save(): void {
    // Writes all rules, not just the changed one. `HeadersView` reacts to the change with a
    // freshly parsed array, so don't rely on a rule object from before a save; look it up again by
    // its index.
    this.#uiSourceCode?.setWorkingCopy(JSON.stringify(this.#rules, null, 2));
    userMetrics.actionTaken(Action.HeaderOverrideHeadersFileEdited);
  }

  /** For changes by a button, which may be gone before it loses the focus. */
  #saveAndCommit(): void {
    this.#save();
    this.#uiSourceCode?.commitWorkingCopy();
  }

  /**
   * Takes the target from the field's row and class: a `header-value` in block 0, header 1 goes to
   * `#rules[0].headers[1].value`. This changes the working copy only; the commit follows when the
   * field loses the focus.
   */
  #store(field: HTMLElement | null): void {
    if (!field) {
      return;
    }
    const [block, header] = indicesOf(field);
    const text = field.textContent ?? '';
    if (field.classList.contains('apply-to')) {
      this.#rules[block].applyTo = text;
    } else {
      this.#rules[block].headers[header][field.classList.contains('header-name') ? 'name' : 'value'] = text;
    }
    this.#save();
  }

  #addHeader(block: number, clicked: number): void {
    const {index} = this.#leaveField(block, clicked);
    // Read only now, because leaving the field may have removed a header and saved.
    const rule = this.#rules[block];
    rule.headers.splice(index + 1, 0, newHeader(rule));
    // Set before the save, so that it is in place for the render that the save brings about.
    this.#focusRequest = fieldSelector(block, index + 1, 'header-name');
    this.#saveAndCommit();
  }

  #onRemoveHeader(block: number, clicked: number): void {
    const {index, isRemoved} = this.#leaveField(block, clicked);
    // If the name in this very row was cleared, leaving the field has removed the header already.
    // Removing again would take its neighbour.
    if (!isRemoved) {
      this.#removeHeader(block, index);
    }
  }

  #removeHeader(block: number, header: number): void {
    const rule = this.#rules[block];
    rule.headers.splice(header, 1);
    // A rule keeps at least one header, since the buttons for adding one are in the header rows.
    // The list is empty here, so the new one is `header-name-1`.
    if (!rule.headers.length) {
      rule.headers.push(newHeader(rule));
    }
    this.#saveAndCommit();
  }

  #addRule(): void {
    this.#leaveField();
    // The length before the push is the index of the new rule: with two rules, the request is for
    // block 2.
    this.#focusRequest = `[data-block-index="${this.#rules.length}"] .apply-to`;
    this.#rules.push({applyTo: '*', headers: [newHeader({headers: []})]});
    this.#saveAndCommit();
  }

  #removeRule(block: number): void {
    // This can remove a header but never a rule, so `block` still points to the right one
    // afterwards.
    this.#leaveField();
    this.#rules.splice(block, 1);
    this.#saveAndCommit();
  }

  // ---- Fields

  /**
   * Ends the edit in progress before a button acts. This removes a header whose name was cleared, and so may move the
   * header beside the button. `index` is that header's new place, or the place before it if it was the one removed.
   */
  #leaveField(block = -1, header = -1): {index: number; isRemoved: boolean} {
    const field = this.#shadow.activeElement;
    if (!(field instanceof HTMLElement) || !field.classList.contains('editable')) {
      return {index: header, isRemoved: false};
    }
    // All of this must be read before `blur()`, which runs `#onFocusOut` synchronously and may
    // change the rows. A header cleared in another block doesn't matter, as it moves nothing in
    // this one.
    const [editedBlock, edited] = indicesOf(field);
    const isCleared = field.classList.contains('header-name') && !field.textContent && editedBlock === block;
    field.blur();
    // With the button in row 2: clearing row 0 gives index 1, clearing row 2 itself gives index 1
    // and `isRemoved`, and clearing row 3 leaves index 2.
    return {index: isCleared && edited <= header ? header - 1 : header, isRemoved: isCleared && edited === header};
  }

  #onFocusIn(event: Event): void {
    const field = fieldOf(event);
    if (field) {
      this.#textAtFocus = field.textContent ?? '';
      // Selects the whole text, so that typing replaces it.
      getSelection()?.selectAllChildren(field);
    }
  }

  #onFocusOut(event: FocusEvent): void {
    const field = fieldOf(event);
    // An empty value is allowed and stays. An empty pattern becomes `*`, as in a new rule, and an
    // empty name removes its header.
    if (field && !field.textContent) {
      if (field.classList.contains('apply-to')) {
        field.textContent = '*';
        // Setting `textContent` from code fires no `input` event, so the text has to be stored
        // explicitly.
        this.#store(field);
      } else if (field.classList.contains('header-name')) {
        const [block, header] = indicesOf(field);
        this.#removeHeader(block, header);
        // The rows below move up, so the next field is found one row higher.
        const next = event.relatedTarget;
        const kind = FIELD_KINDS.find(kind => next instanceof HTMLElement && next.classList.contains(kind));
        // Removing a header doesn't renumber the rules, so an `apply-to` field needs no
        // correction. `kind` is also undefined if the focus goes to something other than a field.
        if (kind && kind !== 'apply-to') {
          const [nextBlock, nextHeader] = indicesOf(next as HTMLElement);
          // If row 1 is removed while the focus goes to row 2 of the same block, the request is
          // for row 1. Rows above it and other blocks keep their numbers.
          const isBelow = nextBlock === block && nextHeader > header;
          this.#focusRequest = fieldSelector(nextBlock, isBelow ? nextHeader - 1 : nextHeader, kind);
        }
      }
    }
    getSelection()?.removeAllRanges();
    this.#uiSourceCode?.commitWorkingCopy();
  }

  #onKeyDown(event: KeyboardEvent): void {
    const field = fieldOf(event);
    // During composition, Enter and Escape belong to the input method.
    if (!field || event.isComposing) {
      return;
    }
    // Leaving the field removes the header. The browser's own Tab or the jump to the next field
    // would work with rows that are about to move.
    if ((event.key === 'Enter' || event.key === 'Tab') && field.matches('.header-name') && !field.textContent) {
      event.preventDefault();
      field.blur();
    } else if (event.key === 'Enter') {
      event.preventDefault();
      // Collected before `blur()`, as leaving the field can lead to changes in the form. After the
      // last field the lookup gives undefined, and the focus goes nowhere.
      const fields = [...this.#shadow.querySelectorAll<HTMLElement>('.editable')];
      field.blur();
      fields[fields.indexOf(field) + 1]?.focus();
    } else if (event.key === 'Escape') {
      event.consume(true);
      // The typed text has reached the working copy already, so the old one must be stored as
      // well; `blur()` then commits it.
      field.textContent = this.#textAtFocus;
      this.#store(field);
      field.blur();
    }
  }

  // ---- Rendering

  readonly #render = (): void => {
    // `host` becomes `this` in event listeners given as plain methods, such as `#addRule` in the
    // template.
    render(this.#parsingError ? this.#renderError() : this.#renderRules(), this.#shadow, {host: this});
    if (this.#focusRequest) {
      const field = this.#shadow.querySelector<HTMLElement>(this.#focusRequest);
      field?.focus();
      // The field may have had the focus already, while it showed another header.
      this.#textAtFocus = field?.textContent ?? '';
      this.#focusRequest = null;
    }
  };

  #renderError(): TemplateResult {
    const values = {PH1: this.#uiSourceCode?.name() ?? HEADERS_FILENAME};
    return html`<div class="error">
      <div class="error-header">${i18nString(UIStrings.errorWhenParsing, values)}</div>
      <div class="error-body">${i18nString(UIStrings.parsingErrorExplainer, values)}</div>
    </div>`;
  }

  #renderRules(): TemplateResult {
    return html`${this.#rules.map((rule, block) => this.#renderRule(rule, block))}
      <rorezuvu-button class="add-block" .data=${{variant: 'outlined', jslogContext: 'headers-view.add-override-rule'}}
        @mousedown=${keepFocus} @click=${this.#addRule}>${i18nString(UIStrings.addOverrideRule)}</rorezuvu-button>
      <div class="learn-more-row">
        <x-link class="link" href=${documentationAddress('overrides')}
          jslog=${VisualLogging.link('learn-more').track({click: true})}>${i18nString(UIStrings.learnMore)}</x-link>
      </div>`;
  }

  #renderRule({applyTo, headers}: HeaderOverride, block: number): TemplateResult {
    // Removing such a header would only bring back the same one, so its remove button is hidden.
    const isUntouched =
      headers.length === 1 && headers[0].name === 'header-name-1' && headers[0].value === PLACEHOLDER_VALUE;
    return html`<div class="row" data-block-index=${block}
        jslog=${VisualLogging.treeItem(applyTo === '*' ? '*' : undefined)}>
        <div>${i18n.lockedString('Apply to')}</div>
        <div class="separator">:</div>
        ${renderField('apply-to', applyTo)}
        ${renderButton('remove-block', 'bin', UIStrings.removeBlock, () => this.#removeRule(block))}
      </div>
      ${headers.map(
        ({name, value}, header) => html`<div class="row padded" data-block-index=${block} data-header-index=${header}
          jslog=${VisualLogging.treeItem(name).parent(ROW_PARENT)}>
          ${renderField('header-name', name)}
          <div class="separator">:</div>
          ${renderField('header-value', value)}
          ${renderButton('add-header', 'plus', UIStrings.addHeader, () => this.#addHeader(block, header))}
          ${renderButton('remove-header', 'bin', UIStrings.removeHeader, () => this.#onRemoveHeader(block, header), isUntouched)}
        </div>`,
      )}`;
  }
}

/** `live` leaves a field alone that shows its value already, so that a render never moves the caret. */
function renderField(kind: FieldKind, text: string): TemplateResult {
  const loggable = kind === 'header-name' ? VisualLogging.key() : VisualLogging.value();
  return html`<span class="editable ${kind} ${kind === 'header-name' ? 'red' : ''}" contenteditable="plaintext-only"
    role="textbox" tabindex="0" spellcheck="false" .textContent=${live(text)}
    jslog=${loggable.track({change: true, keydown: 'Enter|Escape|Tab', click: true})}></span>`;
}

/**
 * `name` serves as CSS class and as logging context, except that `remove-block` is logged under
 * another name.
 */
function renderButton(name: string, iconName: string, title: string, onClick: () => void, hidden = false) {
  const jslogContext = `headers-view.${name === 'remove-block' ? 'remove-apply-to-section' : name}`;
  const data = {variant: 'icon', size: 'SMALL', iconName, title: i18nString(title), jslogContext};
  return html`<rorezuvu-button class="${name} inline-button" .data=${data} ?hidden=${hidden}
    @mousedown=${keepFocus} @click=${onClick}></rorezuvu-button>`;
}

/** Leaving a field may move the rows, so that the click would hit the button of another one. */
function keepFocus(event: Event): void {
  event.preventDefault();
}

/**
 * The listeners are inside the shadow tree, so `target` is the real field. On the host element it
 * would be the component itself.
 */
function fieldOf({target}: Event): HTMLElement | null {
  return target instanceof HTMLElement && target.classList.contains('editable') ? target : null;
}

/**
 * The field must be a direct child of its row. For an `apply-to` field the header index is NaN,
 * because that row has none; callers must check the kind before using it.
 */
function indicesOf(field: HTMLElement): [block: number, header: number] {
  const {blockIndex, headerIndex} = field.parentElement!.dataset;
  return [Number(blockIndex), Number(headerIndex)];
}

// Header rows are siblings of their rule's row, not children. This walks back over the `padded`
// rows to the first other one, so the third header of a rule passes two rows to reach it.
VisualLogging.registerParentProvider(ROW_PARENT, (row: Element) => {
  let parent = row.previousElementSibling;
  while (parent?.classList.contains('padded')) {
    parent = parent.previousElementSibling;
  }
  return parent ?? undefined;
});

// Must have run before `new HeadersViewComponent()`, which throws for an unregistered element
// class.
customElements.define('rorezuvu-sources-headers-view', HeadersViewComponent);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-sources-headers-view': HeadersViewComponent;
  }
}
