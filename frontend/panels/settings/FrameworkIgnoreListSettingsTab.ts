/*
 * Shows a master switch, checkboxes for general rules and an editable list of custom patterns. The
 * checkboxes are bound directly to their settings. The custom rules live in one array setting:
 * adding, editing, switching and removing all write a new array, and the setting's change listener
 * then rebuilds the rows from it. Rules carry no id, so rows and editor recognise them by object
 * identity, which relies on the setting handing out the same objects until the array is replaced.
 * The list widget drives the editing by calling back into this class.
 */
import {documentationAddress} from '#core/common/resources/website.ts';
import {moduleSetting, type RegExpSetting, type RegExpSettingItem} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {Button} from '#ui/components/buttons/Button.ts';
import {Card} from '#ui/components/cards/Card.ts';
import {CheckboxLabel} from '#ui/legacy/controls/CheckboxLabel.ts';
import {createSettingCheckbox} from '#ui/legacy/controls/SettingsUI.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {openInNewTab} from '#ui/legacy/dom/openInNewTab.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import {Editor, ListWidget, type ListWidgetDelegate, type ValidatorResult} from '#ui/legacy/lists/ListWidget.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './frameworkIgnoreListSettingsTab.css?inline';
import settingsStyles from './settingsScreen.css?inline';

const UIStrings = {
  ignoreListing: 'Ignore listing',
  description:
    'When enabled, the debugger will skip over ignore-listed scripts and will ignore exceptions that only affect them and the Performance panel will collapse matching flamechart items.',
  enableIgnoreListing: 'Enable ignore listing',
  enableIgnoreListingTooltip: 'Uncheck to disable all ignore listing',
  generalExclusionRules: 'General exclusion rules',
  contentScripts: 'Content scripts injected by extensions',
  thirdPartyScripts: 'Known third-party scripts from source maps',
  anonymousScripts: 'Anonymous scripts from eval or console',
  learnMore: 'Learn more',
  customExclusionRules: 'Custom exclusion rules',
  addRule: 'Add regex rule',
  addRuleDescription: "Add a regular expression rule for the script's URL",
  ignoreScriptsWhoseNamesMatch: "Ignore scripts whose names match ''{PH1}''",
  ruleCannotBeEmpty: "Rule can't be empty",
  ruleAlreadyExists: 'Rule already exists',
  ruleMustBeValid: 'Rule must be a valid regular expression',
} as const;
const str_ = i18n.registerUIStrings('panels/settings/FrameworkIgnoreListSettingsTab', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Edits the settings that say which scripts the debugger skips. Every change takes effect at once. */
export class FrameworkIgnoreListSettingsTab extends VBox implements ListWidgetDelegate<RegExpSettingItem> {
  /**
   * The one source for the custom rules; the rows are only ever rebuilt from it.
   */
  readonly #setting = moduleSetting('skip-stack-frames-pattern') as RegExpSetting;
  readonly #list = new ListWidget<RegExpSettingItem>(this);
  readonly #container: HTMLElement;
  /**
   * Made when a rule is first edited and shared by all rules after that.
   */
  #editor?: Editor<RegExpSettingItem>;

  constructor() {
    super(true);
    this.registerRequiredCSS(settingsStyles, styles);
    this.element.setAttribute('jslog', `${VisualLogging.pane('blackbox')}`);
    this.#container = this.contentElement
      .createChild('div', 'settings-card-container-wrapper')
      .createChild('div', 'settings-card-container ignore-list-settings');
    // These calls append to the container, so it has to exist by now, and their order is the order
    // of the cards.
    this.#addMasterSwitch();
    this.#addGeneralRules();
    this.#addCustomRules();
  }

  /**
   * The heading is an entry of UIStrings that is not localized yet. That happens here, so callers
   * must not do it first.
   */
  #addCard(heading: string): Card {
    const card = new Card();
    card.heading = i18nString(heading);
    this.#container.append(card);
    return card;
  }

  #addRuleGroup(heading: string): HTMLElement {
    const card = this.#addCard(heading);
    card.classList.add('ignore-list-options');
    const group = card.createChild('div', 'ignore-list-group');
    ARIAUtils.markAsGroup(group);
    ARIAUtils.setLabel(group, i18nString(heading));
    return group;
  }

  #addMasterSwitch(): void {
    const card = this.#addCard(UIStrings.ignoreListing);
    card.createChild('span', 'ignore-list-description').textContent = i18nString(UIStrings.description);
    const enabled = moduleSetting<boolean>('enable-ignore-listing');
    const row = card.createChild('div', 'enable-ignore-listing');
    row.append(createSettingCheckbox(i18nString(UIStrings.enableIgnoreListing), enabled));
    Tooltip.install(row, i18nString(UIStrings.enableIgnoreListingTooltip));
    const dim = () => this.#container.classList.toggle('ignore-listing-disabled', !enabled.get());
    enabled.addChangeListener(dim);
    // The listener runs only on later changes, so the class for the present value is set by hand.
    dim();
  }

  #addGeneralRules(): void {
    const group = this.#addRuleGroup(UIStrings.generalExclusionRules);
    // Returns the row, so that a caller can put something more into it, as is done with the help
    // button.
    const addOption = (title: string, settingName: string) => {
      const row = group.createChild('div', 'ignore-list-option');
      row.append(createSettingCheckbox(i18nString(title), moduleSetting<boolean>(settingName)));
      return row;
    };
    const help = new Button();
    help.data = {
      variant: 'icon',
      iconName: 'help',
      size: 'SMALL',
      title: i18nString(UIStrings.learnMore),
      jslogContext: 'learn-more',
    };
    help.addEventListener('click', () => openInNewTab(documentationAddress('settings/ignore-list/#skip-third-party')));
    addOption(UIStrings.contentScripts, 'skip-content-scripts');
    addOption(UIStrings.thirdPartyScripts, 'automatically-ignore-list-known-third-party-scripts').append(help);
    addOption(UIStrings.anonymousScripts, 'skip-anonymous-scripts');
  }

  #addCustomRules(): void {
    const group = this.#addRuleGroup(UIStrings.customExclusionRules);
    this.#list.element.classList.add('ignore-list');
    this.#list.registerRequiredCSS(styles);
    this.#list.show(group);
    // The new rule is not stored yet: it gets into the setting only through commitEdit, and a
    // cancelled edit leaves nothing behind. Its index is the present length, so with two rules it
    // is 2, the place after the last.
    const add = () => this.#list.addNewItem(this.#setting.getAsArray().length, {pattern: '', disabled: false});
    const button = createTextButton(i18nString(UIStrings.addRule), add, {
      className: 'add-button',
      jslogContext: 'settings.add-ignore-list-pattern',
    });
    ARIAUtils.setLabel(button, i18nString(UIStrings.addRuleDescription));
    group.append(button);
    this.#setting.addChangeListener(this.#loadRules, this);
  }

  /**
   * The constructor leaves the list empty; this is where the rows are first made.
   */
  override wasShown(): void {
    super.wasShown();
    this.#loadRules();
  }

  /**
   * Clears first, so it can run any number of times without doubling rows. The items passed on are
   * the setting's own objects, which the later comparisons by identity depend on.
   */
  #loadRules(): void {
    this.#list.clear();
    for (const rule of this.#setting.getAsArray()) {
      this.#list.appendItem(rule, true);
    }
  }

  /**
   * The row holds on to the rule object it was made for. Once that rule is replaced, the row is
   * outdated and a new one takes its place.
   */
  renderItem(rule: RegExpSettingItem): Element {
    const description = i18nString(UIStrings.ignoreScriptsWhoseNamesMatch, {PH1: rule.pattern});
    const label = CheckboxLabel.create(rule.pattern, !rule.disabled, undefined, 'settings.ignore-list-pattern');
    Tooltip.install(label, description);
    ARIAUtils.setLabel(label.checkboxElement, description);
    label.checkboxElement.addEventListener('input', () => {
      // Has to be found before the rule is replaced: afterwards the array holds another object,
      // and indexOf would give -1.
      const index = this.#setting.getAsArray().indexOf(rule);
      // Only the pattern and the new state are carried over, so a disabledForUrl is dropped when
      // the user decides by hand.
      this.#replaceRule(rule, {pattern: rule.pattern, disabled: !label.checkboxElement.checked});
      // The rows have been made anew.
      this.#list.contentElement.querySelectorAll<CheckboxLabel>('dt-checkbox')[index]?.checkboxElement.focus();
    });
    const row = document.createElement('div');
    row.className = 'ignore-list-item';
    row.append(label);
    return row;
  }

  /**
   * Exchanges the very same object and keeps the order: replacing b in [a, b, c] gives [a,
   * replacement, c]. A rule that is no longer in the array changes nothing, even if another has an
   * equal pattern.
   */
  #replaceRule(rule: RegExpSettingItem, replacement: RegExpSettingItem): void {
    this.#setting.setAsArray(this.#setting.getAsArray().map(other => (other === rule ? replacement : other)));
  }

  /**
   * Goes by position, unlike the other changes. toSpliced makes a copy, so the array that the
   * setting handed out is not altered.
   */
  removeItemRequested(_rule: RegExpSettingItem, index: number): void {
    this.#setting.setAsArray(this.#setting.getAsArray().toSpliced(index, 1));
  }

  /**
   * The editor still holds the text of its previous use, so the field is filled anew each time.
   */
  beginEdit(rule: RegExpSettingItem): Editor<RegExpSettingItem> {
    this.#editor ??= this.#createEditor();
    this.#editor.control('pattern').value = rule.pattern;
    return this.#editor;
  }

  commitEdit(rule: RegExpSettingItem, editor: Editor<RegExpSettingItem>, isNew: boolean): void {
    // Trimmed just as it was for validation, so that what is stored is what was checked. The other
    // fields are kept: a rule that is switched off stays off when its pattern is edited.
    const edited = {...rule, pattern: editor.control('pattern').value.trim()};
    // A new rule is not in the array, so #replaceRule would find nothing to exchange.
    if (isNew) {
      this.#setting.setAsArray([...this.#setting.getAsArray(), edited]);
    } else {
      this.#replaceRule(rule, edited);
    }
  }

  #createEditor(): Editor<RegExpSettingItem> {
    const editor = new Editor<RegExpSettingItem>();
    const description = i18nString(UIStrings.addRuleDescription);
    // The one editor serves all rules, so the validator takes the rule from its arguments and must
    // not capture one.
    const input = editor.createInput('pattern', 'text', '/framework\\.js$', (rule, _index, {value}) =>
      this.#validate(rule, value.trim()),
    );
    ARIAUtils.setLabel(input, description);
    editor.contentElement().createChild('div', 'ignore-list-edit-row').textContent = description;
    editor.contentElement().createChild('div', 'ignore-list-edit-row').append(input);
    return editor;
  }

  /**
   * The first check that fails gives the message. Leaving out the rule itself lets it be saved
   * unchanged. Patterns are compared as exact text, so 'lib' and 'Lib' are two different rules.
   */
  #validate(rule: RegExpSettingItem, pattern: string): ValidatorResult {
    const refuse = (reason: string) => ({valid: false, errorMessage: i18nString(reason)});
    if (!pattern) {
      return refuse(UIStrings.ruleCannotBeEmpty);
    }
    if (this.#setting.getAsArray().some(other => other !== rule && other.pattern === pattern)) {
      return refuse(UIStrings.ruleAlreadyExists);
    }
    try {
      // Created only to see whether the constructor throws, as it does for an unclosed '('. The
      // object itself isn't needed.
      new RegExp(pattern);
      return {valid: true};
    } catch {
      return refuse(UIStrings.ruleMustBeValid);
    }
  }
}
