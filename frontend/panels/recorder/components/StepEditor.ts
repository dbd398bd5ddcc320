/*
 * Shows a step as rows of inputs and turns what the user does there into new steps. Setting `step`
 * makes the state, and the rows are drawn from it. A blur or a click builds an edit, applyEdit
 * works it into the state of that moment, and `#commit` has toStep check the result. An accepted
 * state replaces the old one and goes out as stepedited, while a refused one only sets `error`.
 * Entries of lists are addressed by index, both in the edits and in the `data-path` values by
 * which the focus finds its input after a render.
 */
import {userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {toKebabCase} from '#core/platform/StringUtilities.ts';
import '#ui/components/buttons/Button.ts';
import '#ui/components/suggestion_input/SuggestionInput.ts';
import type {SuggestionInput} from '#ui/components/suggestion_input/SuggestionInput.ts';
import {html, live, nothing, type PropertyDeclarations, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {SelectorPickedEvent} from '../controllers/SelectorPicker.ts';
import {type Step, StepType} from '../models/Schema.ts';
import {applyEdit, IndexedEdits, InsertedValue} from './applyEdit.ts';
import {
  defaultByAttribute,
  defaultStep,
  type EditableStep,
  fromStep,
  toStep,
  withPickedElement,
} from './EditableStep.ts';
import {RecorderElement} from './RecorderElement.ts';
import './SelectorPickerButton.ts';
import {withInspectedPage} from './inspectedPage.ts';
import styles from './stepEditor.css?inline';
import {type Attribute, attributesByType, defaultValues, parseInput} from './stepSchema.ts';

const UIStrings = {
  deleteRow: 'Delete row',
  addFrameIndex: 'Add a frame index within the frame tree',
  removeFrameIndex: 'Remove the frame index',
  addSelector: 'Add a selector',
  removeSelector: 'Remove the selector',
  addSelectorPart: 'Add a part',
  removeSelectorPart: 'Remove the part',
  /** @example {timeout} attributeName */
  addAttribute: 'Add {attributeName}',
  /** @example {Step.x is not a number} error */
  notSaved: 'Not saved: {error}',
  unknownActionType: 'There is no such type of step.',
} as const;
const str_ = i18n.registerUIStrings('panels/recorder/components/StepEditor', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The kinds of edit that are counted in the usage metrics. */
const Edit = {
  SELECTOR_ADDED: 4,
  SELECTOR_REMOVED: 5,
  SELECTOR_PART_ADDED: 6,
  SELECTOR_PART_EDITED: 7,
  SELECTOR_PART_REMOVED: 8,
  TYPE_CHANGED: 9,
  OTHER: 10,
} as const;

/** The rows below the type, in their order. Attributes that are no lists have one input. */
const ROWS = (Object.keys(defaultValues) as Attribute[]).filter(attribute => attribute !== 'type');

/**
 * Attributes that are not listed here get an empty type.
 */
const MIME_TYPES: Partial<Record<Attribute, string>> = {expression: 'text/javascript', properties: 'application/json'};

/**
 * Does not bubble, so listeners have to be on the editor itself. `data` is the whole step, not
 * just the change.
 */
export class StepEditedEvent extends Event {
  static readonly eventName = 'stepedited';
  readonly data: Step;
  constructor(step: Step) {
    super(StepEditedEvent.eventName);
    this.data = step;
  }
}

interface InlineButton {
  name: string;
  title: string;
  icon: 'plus' | 'minus';
  /**
   * What applyEdit gets at the click. It is built at the render, with the indexes of that time.
   */
  edit: object;
  /**
   * The `data-path` of the input to focus after the edit. A path that matches no input leaves the
   * focus alone.
   */
  focus: string;
  metric?: number;
}

interface InputOptions {
  /**
   * Becomes `data-path`. Inputs without one cannot be the target of `#focus`.
   */
  path?: string;
  mimeType?: string;
  options?: readonly string[];
  disabled?: boolean;
  jslog?: string;
}

/**
 * The form for editing a step. It never changes the step itself: it reports each change that makes a valid step, and
 * shows any other as not saved.
 */
export class StepEditor extends RecorderElement {
  static override readonly sheets = [styles];
  static override readonly properties: PropertyDeclarations = {
    state: {attribute: false},
    error: {attribute: false},
    isTypeEditable: {type: Boolean},
    disabled: {type: Boolean},
  };

  /**
   * The last accepted form of the step, which can be ahead of the step that the owner has set. It
   * is replaced as a whole, which is how Lit notices a change.
   */
  declare state: EditableStep;
  /** Why the last refused change was refused. */
  declare error?: string;
  /**
   * Locks only the type; the other rows stay editable.
   */
  declare isTypeEditable: boolean;
  declare disabled: boolean;
  /**
   * The object last set, kept just to compare identity in the setter.
   */
  #step?: Step;

  constructor() {
    super();
    // A stand-by state, so that the first render has a type to look up even before a step is set.
    this.state = Object.freeze({type: StepType.WaitForElement});
    this.isTypeEditable = true;
    this.disabled = false;
  }

  /** Setting the same step again, as every render of the recording does, keeps the state of the form. */
  set step(step: Step) {
    // Compares identity, not content: an equal copy counts as a new step, and it resets the state
    // and clears the error.
    if (step !== this.#step) {
      this.#step = step;
      this.state = fromStep(step);
      this.error = undefined;
    }
  }

  protected override createRenderRoot(): HTMLElement | DocumentFragment {
    const root = super.createRenderRoot();
    // One listener on the root serves all inputs, including those that later renders add.
    root.addEventListener('keydown', event => this.#onKeyDown(event as KeyboardEvent));
    return root;
  }

  /** Enter goes on to the next input; leaving an input commits it. */
  #onKeyDown(event: KeyboardEvent): void {
    // Seen from this root, a key pressed inside an input's own shadow tree has the input element
    // as its target. On a button `closest` finds none, and Enter keeps its usual effect.
    const input = (event.target as Element).closest<SuggestionInput>('rorezuvu-suggestion-input');
    // While text is being composed, Enter confirms the composition and must not leave the input.
    if (event.key !== 'Enter' || event.isComposing || !input) {
      return;
    }
    event.preventDefault();
    event.stopPropagation();
    // Collected anew at each key press, since edits add and remove inputs. The order is that of
    // the document, so it runs from the type down through the rows.
    const inputs = [...this.renderRoot.querySelectorAll('rorezuvu-suggestion-input')];
    const next = inputs[inputs.indexOf(input) + 1];
    // Moving the focus blurs the current input, which commits it. The last input has no successor,
    // so it is blurred directly.
    if (next) {
      next.focus();
    } else {
      input.blur();
    }
  }

  /**
   * The one way by which edits get into the state. toStep throws for a state that makes no valid
   * step, and as it runs before the dispatch and the assignment, a refused change reports nothing
   * and leaves the state as it was. With offsetX at 7, typing 'far' sets the error and keeps the
   * 7.
   */
  #commit(state: EditableStep): void {
    try {
      this.dispatchEvent(new StepEditedEvent(toStep(state)));
      this.state = state;
    } catch (error) {
      this.error = error instanceof Error ? error.message : String(error);
    }
  }

  /**
   * An input for a new entry exists only after the render, so this waits for it first.
   */
  async #focus(path: string): Promise<void> {
    await this.updateComplete;
    this.renderRoot.querySelector<HTMLElement>(`[data-path="${path}"]`)?.focus();
  }

  /**
   * Reached on each blur of the type input, so an unchanged type has to return early; otherwise
   * just passing through would replace the step by a default one.
   */
  async #changeType(text: string): Promise<void> {
    if (text === this.state.type) {
      return;
    }
    // Looking the text up narrows it to a StepType and refuses anything else before a default is
    // asked for.
    const type = Object.values(StepType).find(value => value === text);
    if (!type) {
      this.error = i18nString(UIStrings.unknownActionType);
      return;
    }
    // The default step replaces the whole state, so what the old type had is gone: a click turned
    // into 'navigate' keeps neither selectors nor offsets.
    this.#commit(await defaultStep(type, withInspectedPage));
    userMetrics.recordingEdited(Edit.TYPE_CHANGED);
  }

  /**
   * Adds an optional attribute with a default value, then focuses the first input of its row.
   */
  async #addAttribute(attribute: Attribute): Promise<void> {
    const value = await defaultByAttribute(attribute, withInspectedPage);
    // The state is read after the wait, so edits committed in the meantime are kept.
    this.#commit(applyEdit(this.state, {[attribute]: value}));
    await this.updateComplete;
    this.renderRoot.querySelector<HTMLElement>(`[data-attribute="${attribute}"] rorezuvu-suggestion-input`)?.focus();
  }

  /** `edit` turns the typed text into an edit. It returns none if the field has been removed meanwhile. */
  #renderInput(
    attribute: Attribute,
    value: unknown,
    placeholder: unknown,
    edit: (value: unknown) => object | undefined,
    {path, mimeType = '', jslog}: InputOptions = {},
    metric: number = Edit.OTHER,
  ): TemplateResult {
    // The text as drawn. The blur handler compares with it to tell a change from a mere visit.
    const text = value === undefined ? '' : String(value);
    const onBlur = ({currentTarget}: Event): void => {
      const typed = (currentTarget as SuggestionInput).value;
      // Passing through an input changes nothing.
      if (this.disabled || typed === text) {
        return;
      }
      // The attribute decides how the text is read. For offsetX, '7' becomes the number 7, and the
      // edit is then {offsetX: 7}.
      const change = edit(parseInput(attribute, typed));
      // The blur may come from an input whose entry is already gone. Then there is no edit, and
      // the removed entry is not brought back.
      if (change) {
        this.#commit(applyEdit(this.state, change));
        userMetrics.recordingEdited(metric);
        if (attribute === 'properties') {
          userMetrics.recordingAssertion(2);
        } else if (attribute === 'attributes') {
          userMetrics.recordingAssertion(3);
        }
      }
    };
    // `live` compares with what the input holds now, not with what was last drawn. After a refused
    // 'far' the drawn text is still '7', so without it the next render would see no difference and
    // leave 'far' there.
    return html`<rorezuvu-suggestion-input .disabled=${this.disabled} .placeholder=${String(placeholder)} .value=${live(text)}
      .mimeType=${mimeType} data-path=${path ?? nothing} jslog=${jslog ?? nothing} @blur=${onBlur}></rorezuvu-suggestion-input>`;
  }

  /**
   * Makes the small plus and minus buttons of the lists. While the form is disabled there are
   * none.
   */
  #renderInlineButton({name, title, icon, edit, focus, metric = Edit.OTHER}: InlineButton): unknown {
    if (this.disabled) {
      return nothing;
    }
    const onClick = (event: Event): void => {
      event.preventDefault();
      event.stopPropagation();
      // Pressing the button first blurs the input being edited, which commits its text. The state
      // is therefore read here, at the click, and not at the render.
      this.#commit(applyEdit(this.state, edit));
      void this.#focus(focus);
      userMetrics.recordingEdited(metric);
    };
    return html`<rorezuvu-button class="inline-button" name=${name} @click=${onClick}
      .data=${{variant: 'icon', size: 'SMALL', iconName: icon, title, jslogContext: name}}></rorezuvu-button>`;
  }

  #renderDeleteButton(attribute: Attribute): unknown {
    // Only attributes that are optional for the current type can be deleted; without a required
    // one the step would be invalid.
    if (this.disabled || !attributesByType[this.state.type].optional.includes(attribute)) {
      return nothing;
    }
    const onClick = (event: Event): void => {
      event.preventDefault();
      event.stopPropagation();
      // Undefined stands for removal: `#renderRow` draws no row for such an attribute, and
      // `#renderAddButtons` offers it again.
      this.#commit(applyEdit(this.state, {[attribute]: undefined}));
    };
    const title = i18nString(UIStrings.deleteRow);
    return html`<rorezuvu-button class="inline-button" @click=${onClick}
      .data=${{variant: 'icon', size: 'SMALL', iconName: 'bin', title, jslogContext: 'delete'}}></rorezuvu-button>`;
  }

  #renderTypeRow(): TemplateResult {
    // `isTypeEditable` locks this input alone, while `disabled` locks the whole form.
    const isDisabled = this.disabled || !this.isTypeEditable;
    const onBlur = ({currentTarget}: Event): void => {
      if (!isDisabled) {
        void this.#changeType((currentTarget as SuggestionInput).value);
      }
    };
    return html`<div class="row" data-attribute="type" jslog=${VisualLogging.treeItem('type')}>
      <span class="name">type:</span>
      <rorezuvu-suggestion-input .disabled=${isDisabled} .options=${Object.values(StepType)}
        .placeholder=${defaultValues.type} .value=${live(this.state.type)} @blur=${onBlur}></rorezuvu-suggestion-input>
    </div>`;
  }

  /**
   * Picks the layout for an attribute. Lists get a heading and a row for each entry, and the rest
   * a single input. Attributes that the state lacks have no row.
   */
  #renderRow(attribute: Attribute): unknown {
    if (this.state[attribute] === undefined) {
      return nothing;
    }
    switch (attribute) {
      case 'frame':
        return this.#renderList(attribute, 'frame:', this.#renderFrame());
      case 'selectors':
        return this.#renderList(
          attribute,
          'selectors:',
          this.#renderSelectors(),
          html`<rorezuvu-recorder-selector-picker-button .disabled=${this.disabled} @selectorpicked=${this.#onPicked}
          ></rorezuvu-recorder-selector-picker-button>`,
        );
      case 'assertedEvents':
        return this.#renderList(attribute, 'asserted events:', this.#renderAssertedEvents());
      case 'attributes':
        return this.#renderList(attribute, 'attributes:', this.#renderAttributes());
      default: {
        // If the row was deleted while its input had the focus, a late blur must not add the
        // attribute again.
        const edit = (value: unknown) => (this.state[attribute] === undefined ? undefined : {[attribute]: value});
        const options = {mimeType: MIME_TYPES[attribute]};
        return html`<div class="row" data-attribute=${attribute} jslog=${VisualLogging.treeItem(toKebabCase(attribute))}>
          <span class="name">${attribute}:</span>
          ${this.#renderInput(attribute, this.state[attribute], defaultValues[attribute], edit, options)}
          ${this.#renderDeleteButton(attribute)}
        </div>`;
      }
    }
  }

  /**
   * The heading carries the delete button for the whole list, apart from the buttons of its
   * entries. `button` is an extra one, used for the selector picker.
   */
  #renderList(attribute: Attribute, label: string, rows: unknown, button: unknown = nothing): TemplateResult {
    return html`<div class="attribute" data-attribute=${attribute} jslog=${VisualLogging.treeItem(toKebabCase(attribute))}>
      <div class="row"><span class="name">${label}</span>${button}${this.#renderDeleteButton(attribute)}</div>
      ${rows}
    </div>`;
  }

  /**
   * Each frame index gets an input, a button that inserts a default after it and one that removes
   * it. After a removal the focus goes to the entry that moved up, or to the new last one: of 3
   * entries, removing index 2 focuses min(2, 3 - 2) = 1. Removing the only entry gives -1, which
   * matches no input.
   */
  #renderFrame(): unknown {
    const frame = this.state.frame ?? [];
    const [firstDefault] = defaultValues.frame;
    // An index with a plain value replaces that entry, with InsertedValue it puts a new one there,
    // and with undefined it removes the entry.
    const edit = (index: number, value: unknown) => ({frame: new IndexedEdits([[index, value]])});
    return frame.map(
      (value, index) => html`<div class="padded row">
        ${this.#renderInput(
          'frame',
          value,
          firstDefault,
          typed => (index < (this.state.frame?.length ?? 0) ? edit(index, typed) : undefined),
          {path: `frame.${index}`},
        )}
        ${this.#renderInlineButton({
          name: 'add-frame',
          title: i18nString(UIStrings.addFrameIndex),
          icon: 'plus',
          edit: edit(index + 1, new InsertedValue(firstDefault)),
          focus: `frame.${index + 1}`,
        })}
        ${this.#renderInlineButton({
          name: 'remove-frame',
          title: i18nString(UIStrings.removeFrameIndex),
          icon: 'minus',
          edit: edit(index, undefined),
          focus: `frame.${Math.min(index, frame.length - 2)}`,
        })}
      </div>`,
    );
  }

  /**
   * A selector is a list of parts here, even where the step has a single string. There are buttons
   * on two levels: those beside the heading add or remove a selector, and those beside an input do
   * so with a part.
   */
  #renderSelectors(): unknown {
    const selectors = this.state.selectors ?? [];
    const [defaultSelector] = defaultValues.selectors;
    const edit = (index: number, value: unknown) => ({selectors: new IndexedEdits([[index, value]])});
    return selectors.map(
      (selector, index) => html`<div class="padded row" data-selector-path="selectors.${index}">
          <span class="name">selector #${index + 1}:</span>
          ${this.#renderInlineButton({
            name: 'add-selector',
            title: i18nString(UIStrings.addSelector),
            icon: 'plus',
            edit: edit(index + 1, new InsertedValue(defaultSelector)),
            focus: `selectors.${index + 1}.0`,
            metric: Edit.SELECTOR_ADDED,
          })}
          ${this.#renderInlineButton({
            name: 'remove-selector',
            title: i18nString(UIStrings.removeSelector),
            icon: 'minus',
            edit: edit(index, undefined),
            focus: `selectors.${Math.min(index, selectors.length - 2)}.0`,
            metric: Edit.SELECTOR_REMOVED,
          })}
        </div>
        ${selector.map((part, partIndex) => {
          const editPart = (place: number, value: unknown) => edit(index, new IndexedEdits([[place, value]]));
          return html`<div class="double padded row">
            ${this.#renderInput(
              'selectors',
              part,
              defaultSelector[0],
              typed =>
                partIndex < (this.state.selectors?.[index]?.length ?? 0) ? editPart(partIndex, typed) : undefined,
              {path: `selectors.${index}.${partIndex}`},
              Edit.SELECTOR_PART_EDITED,
            )}
            ${this.#renderInlineButton({
              name: 'add-selector-part',
              title: i18nString(UIStrings.addSelectorPart),
              icon: 'plus',
              edit: editPart(partIndex + 1, new InsertedValue(defaultSelector[0])),
              focus: `selectors.${index}.${partIndex + 1}`,
              metric: Edit.SELECTOR_PART_ADDED,
            })}
            ${this.#renderInlineButton({
              name: 'remove-selector-part',
              title: i18nString(UIStrings.removeSelectorPart),
              icon: 'minus',
              edit: editPart(partIndex, undefined),
              focus: `selectors.${index}.${Math.min(partIndex, selector.length - 2)}`,
              metric: Edit.SELECTOR_PART_REMOVED,
            })}
          </div>`;
        })}`,
    );
  }

  /**
   * The type of an event is plain text; only its title and url have inputs. Events can be neither
   * added nor removed one by one here.
   */
  #renderAssertedEvents(): unknown {
    const [defaultEvent] = defaultValues.assertedEvents;
    return this.state.assertedEvents?.map((event, index) => {
      // The edit names one field of one event, and it is dropped if that field is no longer in the
      // state.
      const field = (name: 'title' | 'url'): TemplateResult =>
        html`<div class="padded row" jslog=${VisualLogging.treeItem(`event-${name}`)}>
          <span class="name">${name}:</span>
          ${this.#renderInput('assertedEvents', event[name], defaultEvent[name], value =>
            this.state.assertedEvents?.[index]?.[name] === undefined
              ? undefined
              : {assertedEvents: new IndexedEdits([[index, {[name]: value}]])},
          )}
        </div>`;
      return html`<div class="padded row" jslog=${VisualLogging.treeItem('event-type')}>
          <span class="name">type:</span><span>${event.type}</span>
        </div>
        ${field('title')}${field('url')}`;
    });
  }

  /**
   * The state holds attributes as a list of rows with a name and a value, while the step has an
   * object keyed by name. Rows therefore have an order and can be addressed by index like the
   * other lists.
   */
  #renderAttributes(): unknown {
    const attributes = this.state.attributes ?? [];
    const [defaultRow] = defaultValues.attributes;
    const edit = (index: number, value: unknown) => ({attributes: new IndexedEdits([[index, value]])});
    return attributes.map((row, index) => {
      // Name and value are committed separately, each on its own blur. Only the name has a `jslog`
      // of its own.
      const input = (field: 'name' | 'value'): TemplateResult =>
        this.#renderInput(
          'attributes',
          row[field],
          defaultRow[field],
          value => (this.state.attributes?.[index]?.[field] === undefined ? undefined : edit(index, {[field]: value})),
          {
            path: `attributes.${index}.${field}`,
            ...(field === 'name' && {jslog: `${VisualLogging.key().track({change: true})}`}),
          },
        );
      // A new row gets a name that no other row has, as two equal names could not both be keys of
      // the step's object. The focus then goes to that name, whereas after a removal it goes to a
      // value.
      return html`<div class="padded row" jslog=${VisualLogging.treeItem('attribute')}>
        ${input('name')}<span class="separator">:</span>${input('value')}
        ${this.#renderInlineButton({
          name: 'add-attribute-assertion',
          title: i18nString(UIStrings.addSelectorPart),
          icon: 'plus',
          edit: edit(index + 1, new InsertedValue({...defaultRow, name: unusedName(defaultRow.name, attributes)})),
          focus: `attributes.${index + 1}.name`,
        })}
        ${this.#renderInlineButton({
          name: 'remove-attribute-assertion',
          title: i18nString(UIStrings.removeSelectorPart),
          icon: 'minus',
          edit: edit(index, undefined),
          focus: `attributes.${Math.min(index, attributes.length - 2)}.value`,
        })}
      </div>`;
    });
  }

  /**
   * A picked element is committed like typed text, so it is refused in the same way if it makes no
   * valid step.
   */
  readonly #onPicked = (event: SelectorPickedEvent): void => {
    event.preventDefault();
    event.stopPropagation();
    this.#commit(withPickedElement(this.state, event.data));
  };

  /**
   * Offers each optional attribute of the current type that the state lacks. Once added, it loses
   * its button here and gets a row above.
   */
  #renderAddButtons(): unknown {
    if (this.disabled) {
      return nothing;
    }
    const missing = attributesByType[this.state.type].optional.filter(name => this.state[name] === undefined);
    return html`<div class="add-buttons">${missing.map(
      attributeName =>
        html`<rorezuvu-button .data=${{variant: 'outlined', jslogContext: `add-${toKebabCase(attributeName)}`}}
          @click=${(event: Event) => {
            event.preventDefault();
            event.stopPropagation();
            void this.#addAttribute(attributeName);
          }}>${i18nString(UIStrings.addAttribute, {attributeName})}</rorezuvu-button>`,
    )}</div>`;
  }

  /**
   * The error is drawn below the rows, which go on showing the last accepted state. The alert role
   * lets screen readers announce it when it appears.
   */
  protected override render(): TemplateResult {
    const {error} = this;
    return html`<div class="wrapper" jslog=${VisualLogging.tree('step-editor')}>
      ${this.#renderTypeRow()}${ROWS.map(attribute => this.#renderRow(attribute))}
      ${error ? html`<div class="error" role="alert">${i18nString(UIStrings.notSaved, {error})}</div>` : nothing}
      ${this.#renderAddButtons()}
    </div>`;
  }
}

/**
 * Returns the name itself if it is free, or else the first free one with a number. With
 * 'attribute' and 'attribute-1' taken, it tries both and returns 'attribute-2'. The loop ends
 * because the rows are finite and each round tries a new name.
 */
function unusedName(name: string, rows: ReadonlyArray<{name: string}>): string {
  let unused = name;
  for (let number = 1; rows.some(row => row.name === unused); number++) {
    unused = `${name}-${number}`;
  }
  return unused;
}

customElements.define('rorezuvu-recorder-step-editor', StepEditor);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-recorder-step-editor': StepEditor;
  }
}
