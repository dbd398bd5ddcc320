/*
 * Shows a toolbar button whose dialog edits the ignore list patterns. The patterns live in a
 * shared setting, not in the element: rows read them from it and write changes back, and change
 * listeners schedule the next render while the element is in the document. A new pattern waits in
 * the text field until #finish passes it to the IgnoreListManager.
 */
import {type RegExpSetting, type RegExpSettingItem, Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {IgnoreListManager} from '#models/bindings/IgnoreListManager.ts';
import '#ui/components/buttons/Button.ts';
import '#ui/components/dialogs/ButtonDialog.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import {scheduleRender} from '#ui/components/helpers/ScheduledRender.ts';
import {checkboxStyles, textInputStyles} from '#ui/components/input/inputStyles.ts';
import {Directives, html, render, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './ignoreListSetting.css?inline';

const UIStrings = {
  showIgnoreListSettingDialog: 'Show ignore list settings',
  ignoreList: 'Ignore list',
  ignoreListDescription: 'Calls in scripts that match one of these regular expressions are folded in the flame chart.',
  ignoreScriptsWhoseNamesMatchS: "Ignore scripts whose names match ''{regex}''",
  removeRegex: "Remove the pattern ''{regex}''",
  ignoreScriptsWhoseNamesMatchNewRegex: 'Ignore scripts whose names match the new pattern',
  addNewRegex: 'Add a regular expression for the addresses of scripts',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/components/IgnoreListSetting', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

function isValidPattern(pattern: string): boolean {
  try {
    // An empty pattern would compile and match everything, so it is turned down first. A broken
    // one such as '(' makes the constructor throw, which counts as invalid too.
    return Boolean(pattern && new RegExp(pattern));
  } catch {
    return false;
  }
}

/**
 * A toolbar button with a dialog for the patterns of the ignore list. They apply to the debugger and to all stack traces
 * too, so a pattern counts only when Enter or its checkbox has finished it.
 */
export class IgnoreListSetting extends HTMLElement {
  readonly #shadow = this.attachShadow({mode: 'open'});
  readonly #patterns = Settings.instance().moduleSetting('skip-stack-frames-pattern') as RegExpSetting;
  readonly #isEnabled = Settings.instance().moduleSetting<boolean>('enable-ignore-listing');
  /**
   * Held in a field so that the listeners are removed with the very function they were added with.
   */
  readonly #scheduleRender = (): void => void scheduleRender(this, this.#render);

  constructor() {
    super();
    // Keeps right clicks within the element from reaching handlers further up the page.
    this.addEventListener('contextmenu', event => event.stopPropagation());
  }

  connectedCallback(): void {
    adoptStyles(this.#shadow, checkboxStyles, textInputStyles, styles);
    this.#patterns.addChangeListener(this.#scheduleRender);
    this.#isEnabled.addChangeListener(this.#scheduleRender);
    this.#scheduleRender();
  }

  disconnectedCallback(): void {
    // The settings outlive the element, and listeners left on them would keep it alive and
    // rendering.
    this.#patterns.removeChangeListener(this.#scheduleRender);
    this.#isEnabled.removeChangeListener(this.#scheduleRender);
  }

  #finish(): void {
    const input = this.#shadow.querySelector<HTMLInputElement>('.new-regex-text-input')!;
    const pattern = input.value.trim();
    // An invalid pattern is not added and stays in the field to be corrected; surrounding spaces
    // have been trimmed away before the test.
    if (isValidPattern(pattern)) {
      IgnoreListManager.instance().addRegexToIgnoreList(pattern);
      input.value = '';
    }
    // Needed even when nothing was added, since no setting has changed then and the ticked
    // checkbox still has to be cleared.
    this.#scheduleRender();
  }

  #onKeyDown(event: KeyboardEvent): void {
    const input = event.target as HTMLInputElement;
    // An Enter that confirms an input method's composition must not finish the pattern.
    if (event.key === 'Enter' && !event.isComposing) {
      this.#finish();
    } else if (event.key === 'Escape') {
      // The dialog closes on Escape too, so the key is consumed here and just drops the unfinished
      // pattern.
      event.consume(true);
      input.value = '';
      input.blur();
    }
  }

  /**
   * The checkbox and the bin both address the pattern by its index in the setting, so the rows
   * must be drawn from the whole list in its own order.
   */
  #renderRow({pattern, disabled}: RegExpSettingItem, index: number): TemplateResult {
    const title = i18nString(UIStrings.ignoreScriptsWhoseNamesMatchS, {regex: pattern});
    const toggle = (): void => {
      const items = this.#patterns.getAsArray();
      // The copy made here has one item replaced: for an enabled pattern at index 1, item 1 gets
      // disabled set to true and the others stay as they are.
      this.#patterns.setAsArray(items.with(index, {...items[index], disabled: !disabled}));
    };
    return html`<div class="regex-row">
      <label title=${title}>
        <input
          type="checkbox"
          aria-label=${title}
          jslog=${VisualLogging.toggle('timeline.ignore-list-pattern').track({change: true})}
          .checked=${Directives.live(!disabled)}
          @change=${toggle}>${pattern}
      </label>
      <rorezuvu-button
        .data=${{
          variant: 'icon',
          iconName: 'bin',
          title: i18nString(UIStrings.removeRegex, {regex: pattern}),
          jslogContext: 'timeline.ignore-list-pattern.remove',
        }}
        @click=${() => this.#patterns.setAsArray(this.#patterns.getAsArray().toSpliced(index, 1))}></rorezuvu-button>
    </div>`;
  }

  readonly #render = (): void => {
    // The new pattern's checkbox is bound to a live false, so each render unticks it; a plain
    // binding would see false unchanged and leave the tick. The text field has no value binding,
    // so a render caused by a setting doesn't wipe what is being typed.
    render(
      html`<rorezuvu-button-dialog .data=${{
        variant: 'toolbar',
        iconName: 'compress',
        disabled: !this.#isEnabled.get(),
        iconTitle: i18nString(UIStrings.showIgnoreListSettingDialog),
        horizontalAlignment: 'auto',
        closeButton: true,
        closeOnESC: true,
        dialogTitle: i18nString(UIStrings.ignoreList),
        jslogContext: 'timeline.ignore-list',
      }}>
        <div class="ignore-list-setting-content">
          <div class="description">${i18nString(UIStrings.ignoreListDescription)}</div>
          ${this.#patterns.getAsArray().map((item, index) => this.#renderRow(item, index))}
          <div class="regex-row">
            <input
              type="checkbox"
              title=${i18nString(UIStrings.ignoreScriptsWhoseNamesMatchNewRegex)}
              jslog=${VisualLogging.toggle('timeline.ignore-list-new-regex.checkbox').track({change: true})}
              .checked=${Directives.live(false)}
              @change=${() => this.#finish()}>
            <input
              type="text"
              class="new-regex-text-input rorezuvu-text-input"
              placeholder="/framework\\.js$"
              title=${i18nString(UIStrings.addNewRegex)}
              jslog=${VisualLogging.textField('timeline.ignore-list-new-regex.text').track({change: true})}
              @keydown=${(event: KeyboardEvent) => this.#onKeyDown(event)}>
          </div>
        </div>
      </rorezuvu-button-dialog>`,
      this.#shadow,
    );
  };
}

customElements.define('rorezuvu-perf-ignore-list-setting', IgnoreListSetting);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-perf-ignore-list-setting': IgnoreListSetting;
  }
}
