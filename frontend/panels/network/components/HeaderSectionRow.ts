/*
 * Renders one header as a name cell and a value cell, plain or editable depending on
 * `HeaderRowData`, and turns user input into events. Data comes in through `data`, which renders
 * at once; typing updates two flags and may render again, and leaving a field commits its trimmed
 * text before `headeredited` is fired. Rendering while the user types depends on `EditableSpan`
 * keeping the text of a focused field. Moving the focus runs the commit of the field left behind,
 * so the order of steps in the paste and Escape handlers matters.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {setCookieBlockedReasonToUiString} from '#core/sdk/network/cookieReasons.ts';
import '#ui/components/icon_button/Icon.ts';
import '#ui/legacy/controls/XLink.ts';
import {html, nothing, render, type TemplateResult} from '#ui/lit/lit.ts';
import '#ui/components/buttons/Button.ts';
import {formatClientVariations} from './clientVariations.ts';
import './EditableSpan.ts';
import type {EditableSpan} from './EditableSpan.ts';
import {
  type BlockedResponseDetails,
  compareHeaders,
  HeaderEditState,
  type HeaderRowData,
  isValidHeaderName,
} from './headerRowData.ts';
import {nameAndValue} from './nameAndValue.ts';

const UIStrings = {
  learnMore: 'Learn more',
  learnMoreInTheIssuesTab: 'Learn more in the issues tab',
  decoded: 'Decoded:',
  editHeader: 'Override header',
  removeOverride: 'Remove this header override',
  headerName: 'Header name',
  headerNamesOnlyLetters: 'Header names should contain only letters, digits, hyphens or underscores',
  reloadPrompt: 'Refresh the page/request for these changes to take effect',
} as const;
const str_ = i18n.registerUIStrings('panels/network/components/HeaderSectionRow', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * These events don't bubble, so listeners have to be on the row itself. Name and value are copied
 * when the event is created, and a null value is reported as an empty string.
 */
class HeaderEvent extends Event {
  readonly headerName: string;
  readonly headerValue: string;

  constructor(type: string, {name, value}: HeaderRowData) {
    super(type);
    this.headerName = name;
    this.headerValue = value ?? '';
  }
}

export class HeaderEditedEvent extends HeaderEvent {
  static readonly eventName = 'headeredited';
  constructor(header: HeaderRowData) {
    super(HeaderEditedEvent.eventName, header);
  }
}

export class HeaderRemovedEvent extends HeaderEvent {
  static readonly eventName = 'headerremoved';
  constructor(header: HeaderRowData) {
    super(HeaderRemovedEvent.eventName, header);
  }
}

export class EnableHeaderEditingEvent extends Event {
  static readonly eventName = 'enableheaderediting';
  constructor() {
    super(EnableHeaderEditingEvent.eventName);
  }
}

/**
 * One header. This element and the sections around it have no shadow roots, because a selection can't span several of
 * them and users copy several headers at a time. The Headers tab provides the styles. Edits are fired as events; the
 * section stores them.
 */
export class HeaderSectionRow extends HTMLElement {
  /**
   * The owner's object, not a copy: committing a field writes `name` or `value` into it.
   */
  #header: HeaderRowData = {name: '', value: null};
  /** These two are updated while the user types. */
  #isValueChanged = false;
  #isNameValid = true;
  /** The name before "name: value" was pasted into it. Escape restores it. */
  #nameBeforePaste = '';

  set data({header}: {header: HeaderRowData}) {
    this.#header = header;
    // Without an `originalValue` there is nothing to compare with, and the value counts as
    // unchanged. An original of null is still compared.
    this.#isValueChanged = header.originalValue !== undefined && header.value !== header.originalValue;
    this.#isNameValid = isValidHeaderName(header.name);
    this.#render();
  }

  override focus(): void {
    requestAnimationFrame(() => this.#field('name')?.focus());
  }

  #field(cell: 'name' | 'value'): EditableSpan | null {
    return this.querySelector(`.${cell} rorezuvu-editable-span`);
  }

  #render(): void {
    const header = this.#header;
    const needsReload = header.nameEditable || header.isDeleted || this.#isValueChanged;
    const hint = needsReload ? labelledIcon('info', 'reload-hint', i18nString(UIStrings.reloadPrompt)) : nothing;
    const row = nameAndValue(this.#renderName(), html`${hint}${this.#renderValue()}`, {
      highlight: header.highlight,
      overridden: header.isOverride || this.#isValueChanged,
      incorrect: header.headerValueIncorrect,
      editable: header.valueEditable === HeaderEditState.On,
      deleted: header.isDeleted,
    });
    // `host` makes lit call the listeners with this row as `this`, so the templates can pass
    // private methods such as `#commitName` unbound.
    render(html`${row}${header.blockedDetails ? explanation(header.blockedDetails) : nothing}`, this, {host: this});
  }

  #renderName(): TemplateResult {
    const {name, headerNotSet, nameEditable, valueEditable, isDeleted} = this.#header;
    const badge = headerNotSet ? html`<span class="not-set">not-set</span> ` : nothing;
    if (!nameEditable || valueEditable !== HeaderEditState.On || isDeleted) {
      // Pseudo-headers such as ":path" keep their case.
      return html`${badge}${name.startsWith(':') ? name : html`<span class="capitalised">${name}</span>`}`;
    }
    const error = this.#isNameValid
      ? nothing
      : labelledIcon('cross-circle-filled', 'invalid-name', i18nString(UIStrings.headerNamesOnlyLetters));
    return html`${badge}${error}<rorezuvu-editable-span
      .data=${{value: name, label: i18nString(UIStrings.headerName)}}
      @focusout=${this.#commitName}
      @input=${this.#nameTyped}
      @keydown=${this.#keyDown}
      @paste=${this.#namePasted}
    ></rorezuvu-editable-span>`;
  }

  #renderValue(): TemplateResult {
    const header = this.#header;
    const {name, value, valueEditable = HeaderEditState.Never, isDeleted} = header;
    if (name === 'x-client-data' && !header.isResponseHeader) {
      return html`${value}<div>${i18nString(UIStrings.decoded)}</div><code>${formatClientVariations(value ?? '')}</code>`;
    }
    // A deleted header and one in the Never state get no button. A state other than Never and On
    // gets the edit button, which merely fires an event that asks for editing to be enabled.
    if (isDeleted || valueEditable !== HeaderEditState.On) {
      const enable = () => this.dispatchEvent(new EnableHeaderEditingEvent());
      const button =
        isDeleted || valueEditable === HeaderEditState.Never
          ? nothing
          : inlineButton('edit', i18nString(UIStrings.editHeader), 'enable-header-overrides', enable);
      return html`${value ?? nothing}${cookieWarning(header)}${button}`;
    }
    const remove = inlineButton('bin', i18nString(UIStrings.removeOverride), 'remove-header-override', () =>
      this.dispatchEvent(new HeaderRemovedEvent(this.#header)),
    );
    return html`<rorezuvu-editable-span
      .data=${{value: value ?? '', label: name}}
      @focusout=${this.#commitValue}
      @input=${this.#valueTyped}
      @keydown=${this.#keyDown}
    ></rorezuvu-editable-span>${cookieWarning(header)}${remove}`;
  }

  /**
   * Stores the trimmed, lower-case name, so ' X-Device ' becomes 'x-device'. An empty name, or one
   * that `compareHeaders` finds equal to the stored name, changes nothing and fires no event; the
   * rendering then puts the stored name back.
   */
  #commitName(): void {
    const name = this.#field('name')?.value.trim().toLowerCase();
    if (name && !compareHeaders(name, this.#header.name.trim())) {
      this.#header.name = name;
      this.dispatchEvent(new HeaderEditedEvent(this.#header));
    }
    // Taken from the stored name, because the field may have been left empty and the icon has to
    // match the name that returns.
    this.#isNameValid = isValidHeaderName(this.#header.name);
    // A value that was pasted together with the name is not stored yet.
    const typedValue = this.#field('value')?.value;
    this.#leaveField();
    if (typedValue !== undefined) {
      this.#field('value')!.value = typedValue;
    }
  }

  #commitValue(): void {
    const value = this.#field('value')?.value.trim();
    // The row may have been deleted while it had the focus.
    if (value !== undefined && !this.#header.isDeleted) {
      if (!compareHeaders(value, this.#header.value?.trim() ?? '')) {
        this.#header.value = value;
        this.dispatchEvent(new HeaderEditedEvent(this.#header));
      }
      this.#nameBeforePaste = '';
      this.#leaveField();
    }
  }

  /**
   * The selection made on focus outlives the blur, so it is removed here. As the field has lost
   * the focus, the rendering replaces its text with the stored one.
   */
  #leaveField(): void {
    getSelection()?.removeAllRanges();
    this.#render();
  }

  #nameTyped(): void {
    this.#isNameValid = isValidHeaderName(this.#field('name')?.value ?? '');
    this.#render();
  }

  #valueTyped(): void {
    const {originalValue} = this.#header;
    const isChanged = originalValue !== undefined && !compareHeaders(originalValue ?? '', this.#field('value')?.value);
    // Renders just when the flag flips: with the original '1', typing '12' renders, and going on
    // to '123' doesn't. A flip also ends the highlight.
    if (isChanged !== this.#isValueChanged) {
      this.#isValueChanged = isChanged;
      this.#header.highlight = false;
      this.#render();
    }
  }

  #keyDown(event: KeyboardEvent): void {
    if (event.key !== 'Escape') {
      return;
    }
    event.consume();
    const field = event.currentTarget as EditableSpan;
    const nameField = this.#field('name');
    if (field === nameField) {
      // The stored text goes back before the blur, so that the commit run by `focusout` finds
      // nothing new to report.
      field.value = this.#header.name;
    } else {
      field.value = this.#header.value ?? '';
      // Setting the text from code fires no `input` event, so the flag is updated by hand.
      this.#valueTyped();
      // Read before the focus moves: `nameField.focus()` makes the value field commit, and
      // `#commitValue` clears `#nameBeforePaste`.
      const name = this.#nameBeforePaste;
      if (name && nameField) {
        nameField.focus();
        nameField.value = name;
        this.#nameTyped();
        return;
      }
    }
    field.blur();
  }

  /**
   * Splits a pasted 'etag: 7' at the first colon, here at index 4, into the name 'etag' and the
   * value '7'. A text without a colon, or with one at index 0 as in ':path', goes into the name as
   * a whole. The pasted text replaces the name instead of being inserted at the caret.
   */
  #namePasted(event: ClipboardEvent): void {
    event.preventDefault();
    const text = event.clipboardData?.getData('text/plain') ?? '';
    const colon = text.indexOf(':');
    const valueField = this.#field('value');
    const isPair = colon > 0 && valueField;
    (event.currentTarget as EditableSpan).value = isPair ? text.slice(0, colon) : text;
    this.#nameTyped();
    if (isPair) {
      // `focus()` below makes `#commitName` run, which can overwrite `#header.name` and renders.
      // The old name therefore has to be saved first, and the value has to be in its field already
      // for `#commitName` to carry it over.
      this.#nameBeforePaste = this.#header.name;
      valueField.value = text.slice(colon + 1).trim();
      valueField.focus();
      this.#valueTyped();
    }
  }
}

function labelledIcon(name: string, className: string, label: string): TemplateResult {
  return html`<rorezuvu-icon class=${className} name=${name} role="img" title=${label} aria-label=${label}></rorezuvu-icon>`;
}

function inlineButton(iconName: string, title: string, jslogContext: string, onClick: () => void): TemplateResult {
  const data = {variant: 'icon', size: 'MICRO', iconName, title, jslogContext};
  return html`<rorezuvu-button class="inline-button ${iconName}" .data=${data} @click=${onClick}></rorezuvu-button>`;
}

function cookieWarning({name, setCookieBlockedReasons}: HeaderRowData): TemplateResult | typeof nothing {
  if (name !== 'set-cookie' || !setCookieBlockedReasons) {
    return nothing;
  }
  const title = setCookieBlockedReasons.map(setCookieBlockedReasonToUiString).join('\n');
  return labelledIcon('warning-filled', 'warning', title);
}

/**
 * `explanation` and `comment` are functions, called during rendering. A `reveal` action takes
 * precedence over a `link`; without either, the box ends after the examples.
 */
function explanation({explanation, examples, link, reveal}: BlockedResponseDetails): TemplateResult {
  return html`<div class="call-to-action">
    <strong>${explanation()}</strong>
    ${examples.map(
      ({codeSnippet, comment}) =>
        html`<div><code>${codeSnippet}</code>${comment ? html` — <span>${comment()}</span>` : nothing}</div>`,
    )}
    ${
      reveal
        ? html`<button class="link" @click=${reveal}
            ><rorezuvu-icon name="issue-exclamation-filled"></rorezuvu-icon>${i18nString(UIStrings.learnMoreInTheIssuesTab)}</button
          >`
        : link
          ? html`<x-link class="link" href=${link.url}
            ><rorezuvu-icon name="open-externally"></rorezuvu-icon>${i18nString(UIStrings.learnMore)}</x-link
          >`
          : nothing
    }
  </div>`;
}

customElements.define('rorezuvu-header-section-row', HeaderSectionRow);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-header-section-row': HeaderSectionRow;
  }
}
