/*
 * Lets the user compose a protocol command and send or copy it. The command's name and a tree of
 * parameter records are the state; #render() draws the form from them, and the handlers of its
 * inputs change the records in place and then draw again. A change is committed when an input
 * loses focus, not while typing. Sending only dispatches an event with the command, its parameters
 * and the target, and leaves the rest to the listeners.
 */
import {eventMixin} from '#core/common/events/ObjectWrapper.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {isMac} from '#core/host/Platform.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {CommandMetadata} from '#core/protocol_client/AgentPrototype.ts';
import '#ui/components/buttons/Button.ts';
import '#ui/components/suggestion_input/SuggestionInput.ts';
import type {SuggestionInput} from '#ui/components/suggestion_input/SuggestionInput.ts';
import {PopoverHelper, type PopoverRequest} from '#ui/legacy/overlays/PopoverHelper.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import {Directives, html, nothing, render, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './jsonEditor.css?inline';
import type {ParameterRecord} from './parameterRecords.ts';
import * as Records from './parameterRecords.ts';
import {protocolReferenceAddress} from './protocolReference.ts';
import {TargetSelector} from './TargetSelector.ts';

const UIStrings = {
  deleteParameter: 'Delete parameter',
  addParameter: 'Add a parameter',
  resetDefaultValue: 'Reset to default value',
  addCustomProperty: 'Add custom property',
  sendCommandCtrlEnter: 'Send command - Ctrl+Enter',
  sendCommandCmdEnter: 'Send command - ⌘+Enter',
  copyCommand: 'Copy command',
  enterYourCommand: 'Enter your command...',
} as const;
const str_ = i18n.registerUIStrings('panels/protocol_monitor/JSONEditor', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface EventTypes {
  submiteditor: {command: string; parameters?: object; targetId: string};
}

/**
 * Matches anywhere in the option and ignores case, so 'page.en' finds 'Page.enable'.
 */
export const suggestionFilter = (option: string, typed: string): boolean =>
  option.toLowerCase().includes(typed.toLowerCase());

/** A form for one command, with a row for each of its parameters. */
export class JSONEditor extends eventMixin<EventTypes, typeof VBox>(VBox) {
  readonly #metadata: ReadonlyMap<string, CommandMetadata>;
  readonly #commandNames: string[];
  readonly #targets = new TargetSelector();
  #command = '';
  /**
   * The top level of the tree. Handlers hold on to single records, so edits change a record and
   * don't replace it.
   */
  #parameters: ParameterRecord[] = [];
  #hints?: PopoverHelper;

  constructor(metadata: ReadonlyMap<string, CommandMetadata>) {
    super(true);
    this.registerRequiredCSS(styles);
    this.#metadata = metadata;
    this.#commandNames = [...metadata.keys()];
    this.element.setAttribute('jslog', `${VisualLogging.pane('command-editor').track({resize: true})}`);
    this.contentElement.addEventListener('keydown', event => {
      if (event.key === 'Enter' && (event.ctrlKey || event.metaKey)) {
        event.consume(true);
        // Leaving an input commits what is being typed.
        const input = this.shadowRoot?.activeElement as HTMLElement | null;
        input?.blur();
        // blur() runs the input's blur handler before it returns, so the records, or a newly typed
        // command, are up to date here. The redraw comes later, as a microtask after this listener
        // and thus after focus() below.
        this.#send();
        input?.focus();
      }
    });
    this.#render();
  }

  get targetId(): string {
    return this.#targets.targetId;
  }

  override wasShown(): void {
    super.wasShown();
    // Made anew each time the editor is shown and disposed when it hides. The command is read when
    // a hint is asked for, so the hint follows later changes of the command.
    this.#hints = new PopoverHelper(
      this.contentElement,
      event => hintAt(event, this.#command),
      'protocol-monitor.hint',
    );
    this.#hints.setDisableOnClick(true);
    this.#hints.setTimeout(300);
  }

  override willHide(): void {
    this.#hints?.hidePopover();
    this.#hints?.dispose();
  }

  /** A command that is not known keeps the rows of the one before. */
  displayCommand(command: string, parameters: object, targetId?: string): void {
    this.#targets.targetId = targetId ?? '';
    this.#setCommand(command, parameters);
  }

  getParameters(): object | undefined {
    return Records.toObject(this.#parameters);
  }

  getCommandJson(): string {
    // Without a command nothing is serialized, and the command itself is returned. Parameters that
    // are undefined are left out of the JSON.
    return this.#command && JSON.stringify({command: this.#command, parameters: this.getParameters()});
  }

  #setCommand(command: string, parameters: object): void {
    this.#command = command;
    const definitions = this.#metadata.get(command)?.parameters;
    if (definitions) {
      this.#parameters = Records.readRecords(definitions, parameters);
    }
    this.#render();
  }

  #send(): void {
    const {targetId} = this;
    this.dispatchEventToListeners('submiteditor', {command: this.#command, parameters: this.getParameters(), targetId});
  }

  /** A listener that draws the form anew after its change. */
  #editing(edit: (input: SuggestionInput) => void): (event: Event) => void {
    return event => {
      // Must run within the event, since currentTarget is null once the dispatch is over, and
      // since #send() reads the records right after blur().
      edit(event.currentTarget as SuggestionInput);
      // Not while a render is removing the focused input.
      queueMicrotask(() => this.#render());
    };
  }

  #render(): void {
    const {description = '', replyArgs = []} = this.#metadata.get(this.#command) ?? {};
    const leaveCommand = ({currentTarget}: Event): void => {
      const {value} = currentTarget as SuggestionInput;
      // Just passing through the input must not touch the parameters. Only another name starts
      // over, with no values given.
      if (value !== this.#command) {
        this.#setCommand(value, {});
      }
    };
    const copy = () => void InspectorFrontendHostInstance.copyText(this.getCommandJson());
    const sendTitle = isMac() ? UIStrings.sendCommandCmdEnter : UIStrings.sendCommandCtrlEnter;
    render(
      html`<div class="form">
          <div class="row"><span class="name">target</span>: ${this.#targets.element}</div>
          <div class="row">
            <span class="name" data-description=${description} data-detail=${replyArgs.length ? `Returns: ${replyArgs}` : ''}>command</span>:
            <rorezuvu-suggestion-input
              class="command"
              .options=${this.#commandNames}
              .value=${this.#command}
              .placeholder=${i18nString(UIStrings.enterYourCommand)}
              .suggestionFilter=${suggestionFilter}
              .jslogContext=${'command'}
              @blur=${leaveCommand}
            ></rorezuvu-suggestion-input>
          </div>
          ${this.#parameters.length ? html`<div class="row"><span class="name">parameters</span>:</div>` : nothing}
          ${this.#renderLevel(this.#parameters)}
        </div>
        <div class="buttons">
          ${button('copy', UIStrings.copyCommand, 'copy-command', copy)}
          ${button('send', sendTitle, 'send-command', () => this.#send())}
        </div>`,
      this.contentElement,
    );
  }

  #renderLevel(records: readonly ParameterRecord[], parent?: ParameterRecord): TemplateResult | typeof nothing {
    // Sorts a copy, so the records keep their own order. The sort is stable: of four records whose
    // second and fourth are required, these two come first, then the first and third. The record
    // itself is the key, so a row's elements, with focus and typed text, stay with their record
    // when rows are added or removed.
    const rows = Directives.repeat(
      records.toSorted((a, b) => Number(a.optional) - Number(b.optional)),
      record => record,
      record =>
        html`<li>${this.#renderRow(record, parent)}${this.#renderLevel(Records.childrenOf(record), record)}</li>`,
    );
    // The recursion ends here, at records without children.
    return records.length ? html`<ul>${rows}</ul>` : nothing;
  }

  #renderRow(record: ParameterRecord, parent?: ParameterRecord): TemplateResult {
    const {name, type, optional, value, description, isCorrectType, isKeyEditable} = record;
    const hasValue = value !== undefined;
    const isContainer = Records.hasChildren(record);
    // Items of an array and entries with an editable key can be deleted. A top-level record has no
    // parent and so never can.
    const isRemovable = parent && (parent.type === 'array' || isKeyEditable);
    // An object with no defined fields, to which the user adds entries with keys of their own.
    const isFree = type === 'object' && !Records.fieldsOf(record);
    const add = this.#editing(() => Records.add(record));
    // Copies the defaults into the same record, which so keeps its place in its parent and its row
    // in the form.
    const reset = this.#editing(() => Object.assign(record, Records.defaultRecord(record)));
    // A container can be reset if it has a value and is optional or has children, so a required
    // empty array can't. Other records need a value and must be optional. An array item gets no
    // reset for its plain value, as it has the delete button.
    const canReset = isContainer
      ? hasValue && (optional || Records.childrenOf(record).length)
      : hasValue && optional && !isRemovable;
    const key = isKeyEditable
      ? html`<rorezuvu-suggestion-input
          class="key"
          .value=${name}
          .placeholder=${'<key>'}
          @blur=${this.#editing(input => Object.assign(record, {name: input.value}))}
        ></rorezuvu-suggestion-input>`
      : html`<span class="name" data-description=${description} data-detail="Type: ${type}">${name}</span>`;
    return html`<div class=${Directives.classMap({row: true, optional, unset: !hasValue})} data-name=${name}>
      ${isCorrectType ? nothing : html`<rorezuvu-icon name="warning-filled"></rorezuvu-icon>`}${key}:
      ${hasValue && !isContainer ? this.#renderValue(record, parent?.type === 'array') : nothing}
      ${isFree ? button('plus', UIStrings.addCustomProperty, 'add-custom-property', add) : nothing}
      ${type === 'array' || (!hasValue && !isFree) ? button('plus', UIStrings.addParameter, 'add-parameter', add) : nothing}
      ${canReset ? button('clear', UIStrings.resetDefaultValue, 'reset-to-default-value', reset) : nothing}
      ${
        isRemovable
          ? button(
              'bin',
              UIStrings.deleteParameter,
              'delete-parameter',
              this.#editing(() => Records.remove(parent, record)),
            )
          : nothing
      }
    </div>`;
  }

  #renderValue(record: ParameterRecord, isItem: boolean): TemplateResult {
    // The text as of this render. The blur handler compares the input with it to see whether the
    // user changed anything.
    const text = Records.textOf(record);
    // live() compares with what the input holds now, not with what was last rendered. If a commit
    // leaves the record's text as it was, the typed text is still replaced. Numbers and values
    // from a fixed list are committed on each blur, even when untouched.
    return html`<rorezuvu-suggestion-input
      class="value"
      .options=${Records.allowedValuesOf(record)}
      .autocomplete=${false}
      .value=${Directives.live(text)}
      .placeholder=${'<empty_string>'}
      .strikethrough=${record.isCorrectType}
      .jslogContext=${isItem ? 'parameter' : 'parameter-value'}
      @focus=${() => this.#clearWarning(record)}
      @blur=${this.#editing(({value}) => {
        // An untouched value stays as it was given, line breaks and all.
        if (value !== text || record.type === 'number' || Records.allowedValuesOf(record).length) {
          Records.commitText(record, value);
        }
      })}
    ></rorezuvu-suggestion-input>`;
  }

  #clearWarning(record: ParameterRecord): void {
    // Without a warning there is nothing to redraw, so merely focusing an input doesn't render the
    // form.
    if (!record.isCorrectType) {
      record.isCorrectType = true;
      this.#render();
    }
  }
}

/**
 * Takes the title untranslated, as it stands in UIStrings, and translates it here.
 */
function button(iconName: string, title: string, context: string, onClick: (event: Event) => void): TemplateResult {
  const data = {
    variant: 'icon',
    size: 'SMALL',
    iconName,
    title: i18nString(title),
    jslogContext: `protocol-monitor.${context}`,
  };
  return html`<rorezuvu-button .data=${data} @click=${onClick}></rorezuvu-button>`;
}

/**
 * Replaces the three characters by numeric references, such as code 60 for the less-than sign, so
 * that text from the protocol's descriptions is displayed as written and not read as HTML.
 */
const escapeMarkup = (text: string): string => text.replace(/[&<>]/g, character => `&#${character.charCodeAt(0)};`);

/** What a name means and what it holds. Of a long description only the first two sentences show. */
function hintAt(event: Event, command: string): PopoverRequest | null {
  // The first entry of the path is the innermost element, even inside a shadow root, where the
  // event's target would be the host.
  const [name] = event.composedPath() as HTMLElement[];
  // Reads the data attributes that the form puts on its names. Elements without them give no hint.
  const {description = '', detail = ''} = name.dataset ?? {};
  if (!description && !detail) {
    return null;
  }
  // Up to 150 characters the description stays whole. A longer one is split at its periods: the
  // first part becomes the heading, the second follows it, and the rest is dropped.
  const [heading, more = ''] = description.length > 150 ? description.split('.') : [description];
  return {
    box: name.boxInWindow(),
    show: async popover => {
      // Loaded when a hint is first shown. Later imports get the same module.
      const {CSSHintDetailsView} = await import('#panels/elements/components/CSSHintDetailsView.ts');
      // Empty parts are dropped before the first is taken as the message, so a name with only a
      // detail shows that as its message. Escaping comes before the join below, which adds line
      // breaks that must remain markup.
      const [message, ...rest] = [heading, more, detail].filter(Boolean).map(escapeMarkup);
      const hint = new CSSHintDetailsView({
        getMessage: () => message,
        getPossibleFixMessage: () => rest.join('<br>'),
        // The reference is organized by domain, the part before the dot: 'Page.enable' leads to
        // 'Page/'.
        getLearnMoreLink: () => protocolReferenceAddress(`${command.split('.')[0]}/`),
      });
      hint.style.margin = 'var(--sys-size-4) var(--sys-size-5)';
      popover.contentElement.append(hint);
      return true;
    },
  };
}
