/*
 * Shows the address form that AutofillManager reported last as two linked halves: the address
 * text, cut into spans that react to hovering, and a table of the filled fields. The state is the
 * form and the list of highlighted matches, and a change to either one ends in a scheduled render
 * of the whole template into the shadow root. Hovering over a matched span or a table row replaces
 * the highlighted matches, which both halves read in the next render. Listeners are held only
 * while the element is connected, so connecting starts by asking the manager for the current form.
 * Two checkboxes write straight to persistent settings.
 */
import {documentationAddress} from '#core/common/resources/website.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {DeferredDOMNode} from '#core/sdk/dom/DeferredDOMNode.ts';
import {ResourceTreeModel} from '#core/sdk/ids.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import {FrameManager} from '#core/sdk/page/FrameManager.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {AdornerData} from '#ui/components/adorners/Adorner.ts';
import '#ui/components/adorners/Adorner.ts';
import {scheduleRender} from '#ui/components/helpers/ScheduledRender.ts';
import {checkboxStyles} from '#ui/components/input/inputStyles.ts';
import {WrappableComponent} from '#ui/components/legacy_wrapper/LegacyWrapper.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import '#ui/legacy/components/data_grid/DataGridElement.ts';
import '#ui/legacy/controls/XLink.ts';
import {Directives, html, live, nothing, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {AutofillManager, type FilledAddressForm} from './AutofillManager.ts';
import type {Match} from './addressMatches.ts';
import styles from './autofillView.css?inline';

const UIStrings = {
  noAutofill: 'No autofill detected',
  toStartDebugging: "To start debugging autofill, use Vavezo's autofill menu to fill an address form.",
  learnMore: 'Learn more',
  sendFeedback: 'Send feedback',
  showTestAddresses: 'Show test addresses in autofill menu',
  autoShow: 'Automatically open this panel',
  autoShowTooltip: 'Open the autofill panel automatically when an autofill activity is detected.',
  addressPreview: 'Address preview',
  formInspector: 'Form inspector',
  formField: 'Form field',
  predictedAutofillValue: 'Predicted autofill value',
  value: 'Value',
  attr: 'attr',
  autocompleteAttribute: 'Autocomplete attribute',
  heur: 'heur',
  inferredByHeuristics: 'Inferred by heuristics',
} as const;
const str_ = i18n.registerUIStrings('panels/autofill/AutofillView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Keyed by the fillingStrategy of a field. A strategy without an entry gives undefined, and the
 * row is then drawn without an adorner. The strings stay untranslated here and pass through
 * i18nString while rendering.
 */
const STRATEGIES: Readonly<Record<string, {label: string; title: string}>> = {
  autocompleteAttribute: {label: UIStrings.attr, title: UIStrings.autocompleteAttribute},
  autofillInferred: {label: UIStrings.heur, title: UIStrings.inferredByHeuristics},
};

/**
 * Creates a new span on each call, because a DOM node can have only one parent and so can't be
 * shared between the adorners of several rows.
 */
function adornerData(name: string, text: string): AdornerData {
  const content = document.createElement('span');
  content.textContent = text;
  return {name, content};
}

/**
 * The end is exclusive: a match from 6 to 10 covers positions 6 to 9, so a piece that starts at 10
 * no longer belongs to it.
 */
const covers = ({startIndex, endIndex}: Match, position: number): boolean =>
  startIndex <= position && position < endIndex;

/** The address form that the browser has filled last: the address, and which field got which part of it. */
export class AutofillView extends WrappableComponent {
  readonly #shadow = createShadowRootWithCoreStyles(this, {cssFile: [checkboxStyles, styles]});
  readonly #autoOpen = Settings.instance().createSetting('auto-open-autofill-view-on-event', true);
  readonly #showTestAddresses = Settings.instance().createSetting(
    'show-test-addresses-in-autofill-menu-on-event',
    false,
  );
  /**
   * Null selects the empty state in the template.
   */
  #form: Pick<FilledAddressForm, 'address' | 'filledFields' | 'matches'> | null = null;
  /**
   * Positions and field indexes in these matches refer to the current form, which is why #show
   * empties the list whenever it replaces the form.
   */
  #highlighted: readonly Match[] = [];

  /**
   * Reads the last form first, since one may have been filled while this element was not
   * listening. Nothing can slip in between that and the subscription, as both happen in the same
   * synchronous call.
   */
  connectedCallback(): void {
    this.#show(AutofillManager.instance().getLastFilledAddressForm());
    AutofillManager.instance().addEventListener('AddressFormFilled', this.#onFilled, this);
    TargetManager.instance().addModelListener(ResourceTreeModel, 'PrimaryPageChanged', this.#clear, this);
  }

  /**
   * Has to mirror connectedCallback, or an element that is detached and attached again would react
   * more than once to the same event.
   */
  disconnectedCallback(): void {
    AutofillManager.instance().removeEventListener('AddressFormFilled', this.#onFilled, this);
    TargetManager.instance().removeModelListener(ResourceTreeModel, 'PrimaryPageChanged', this.#clear, this);
  }

  #onFilled({data}: {data: FilledAddressForm}): void {
    this.#show(data);
  }

  /**
   * The form belongs to the page that was just left, so its fields can no longer be pointed at.
   */
  #clear(): void {
    this.#show(null);
  }

  /**
   * Doesn't render by itself: resetting the highlight does that, and the template then sees the
   * new form too.
   */
  #show(form: FilledAddressForm | null): void {
    this.#form = form;
    this.#highlight([]);
  }

  #highlight(matches: readonly Match[]): void {
    this.#highlighted = matches;
    void this.render();
  }

  /** In the next frame. */
  override render(): Promise<void> {
    // The template is built inside the callback, so it uses the form and highlight of the moment
    // when the callback runs, not those of the moment when render() was called.
    return scheduleRender(this, () => void render(this.#template(), this.#shadow));
  }

  #template(): unknown {
    const form = this.#form;
    // Shared by the empty and the filled layout. The live directive compares with the actual state
    // of the checkbox; without it, lit would compare with the value it rendered last and miss that
    // a click has changed the box since.
    const controls = html`
      <label title=${i18nString(UIStrings.showTestAddresses)}>
        <input type="checkbox" .checked=${live(this.#showTestAddresses.get())} @change=${this.#toggleTestAddresses}
          jslog=${VisualLogging.toggle(this.#showTestAddresses.name).track({change: true})} />${i18nString(UIStrings.showTestAddresses)}
      </label>
      <label title=${i18nString(UIStrings.autoShowTooltip)}>
        <input type="checkbox" .checked=${live(this.#autoOpen.get())} @change=${this.#toggleAutoOpen}
          jslog=${VisualLogging.toggle(this.#autoOpen.name).track({change: true})} />${i18nString(UIStrings.autoShow)}
      </label>
      <x-link class="rorezuvu-link feedback" href=${documentationAddress('feedback')}
        jslog=${VisualLogging.link('feedback').track({click: true})}>${i18nString(UIStrings.sendFeedback)}</x-link>`;
    if (!form) {
      return html`<main class="empty" jslog=${VisualLogging.pane('autofill-empty')}>
        <div class="controls">${controls}</div>
        <div class="placeholder">
          <div class="empty-state">
            <div class="empty-state-header">${i18nString(UIStrings.noAutofill)}</div>
            <div class="empty-state-description">
              <span>${i18nString(UIStrings.toStartDebugging)}</span>
              <x-link class="rorezuvu-link" href=${documentationAddress('autofill')}
                jslog=${VisualLogging.link('learn-more').track({click: true})}>${i18nString(UIStrings.learnMore)}</x-link>
            </div>
          </div>
        </div>
      </main>`;
    }
    // A form without filled fields still shows its address, just without the table.
    return html`<main jslog=${VisualLogging.pane('autofill')}>
      <div class="preview" role="region" aria-label=${i18nString(UIStrings.addressPreview)}>
        <div class="address">${this.#renderAddress(form)}</div>
        <div class="controls">${controls}</div>
      </div>
      ${form.filledFields.length ? this.#renderFields(form.filledFields) : nothing}
    </main>`;
  }

  /**
   * Splits the address wherever a match begins or ends, so that every piece is either entirely inside a match or
   * outside of it.
   */
  #renderAddress({address, matches}: Pick<FilledAddressForm, 'address' | 'matches'>): unknown {
    // The set drops positions shared by neighbouring or equal matches. For 'Alpha Beta' with one
    // match from 6 to 10, it holds 0, 10 and 6.
    const cuts = new Set([0, address.length, ...matches.flatMap(({startIndex, endIndex}) => [startIndex, endIndex])]);
    // Needs the numeric comparison, as the default one sorts by text and would put 10 before 6.
    // The sorted 0, 6, 10 give the pieces 'Alpha ' and 'Beta'. An empty address leaves the single
    // cut 0 and therefore no piece.
    const positions = [...cuts].sort((a, b) => a - b);
    return positions.slice(0, -1).map((start, index) => {
      const text = address.slice(start, positions[index + 1]);
      // Testing the start is enough, since no match begins or ends within a piece. Several matches
      // can surround one piece, for example when two fields hold the same value; hovering then
      // highlights both of their rows.
      const around = matches.filter(match => covers(match, start));
      if (!around.length) {
        return html`<span>${text}</span>`;
      }
      // Compares positions, so a match that other matches cut into several pieces lights up as a
      // whole.
      const isHighlighted = this.#highlighted.some(match => covers(match, start));
      return html`<span class=${isHighlighted ? 'matched highlighted' : 'matched'}
        jslog=${VisualLogging.item('matched-address-item').track({hover: true})}
        @mouseenter=${() => this.#highlight(around)} @mouseleave=${() => this.#highlight([])}>${text}</span>`;
    });
  }

  #renderFields(fields: readonly Protocol.Autofill.FilledField[]): unknown {
    return html`<div class="fields" role="region" aria-label=${i18nString(UIStrings.formInspector)}>
      <rorezuvu-data-grid striped name=${i18nString(UIStrings.formInspector)}>
        <table>
          <tr>
            <th id="name" weight="50" sortable>${i18nString(UIStrings.formField)}</th>
            <th id="autofill-type" weight="50" sortable>${i18nString(UIStrings.predictedAutofillValue)}</th>
            <th id="value" weight="50" sortable>${i18nString(UIStrings.value)}</th>
          </tr>
          ${fields.map((field, index) => this.#renderField(field, index))}
        </table>
      </rorezuvu-data-grid>
    </div>`;
  }

  /**
   * The index must be the position in filledFields, because matches name their field by it.
   */
  #renderField(field: Protocol.Autofill.FilledField, index: number): unknown {
    const strategy = STRATEGIES[field.fillingStrategy];
    const isHighlighted = this.#highlighted.some(({filledFieldIndex}) => filledFieldIndex === index);
    const background = isHighlighted ? 'background-color: var(--color-grid-hovered)' : '';
    // Highlights the matching parts of the address and the field in the page. The row's own
    // background also depends on a match, so a row whose value doesn't occur in the address keeps
    // its colour while the page node is still highlighted.
    const enter = (): void => {
      this.#highlight(this.#form?.matches.filter(({filledFieldIndex}) => filledFieldIndex === index) ?? []);
      // The frame may have gone since the form was filled; then only the highlight in the page is
      // skipped.
      const target = FrameManager.instance().getFrame(field.frameId)?.resourceTreeModel().target();
      if (target) {
        new DeferredDOMNode(target, field.fieldId).highlight();
      }
    };
    const leave = (): void => {
      this.#highlight([]);
      OverlayModel.hideDOMNodeHighlight();
    };
    // Hovering renders all rows again. The guard keeps the existing span as long as the strategy
    // is the same object, which holds for the constant entries of STRATEGIES.
    const adorner =
      strategy &&
      html` <rorezuvu-adorner title=${i18nString(strategy.title)}
        .data=${Directives.guard([strategy], () => adornerData(field.fillingStrategy, i18nString(strategy.label)))}></rorezuvu-adorner>`;
    // The grid shows copies of the cells, which this element's sheet doesn't reach.
    return html`<tr style="font-family: var(--sys-font-mono); ${background}" @mouseenter=${enter} @mouseleave=${leave}>
      <td>${field.name || `#${field.id}`} (${field.htmlType})</td>
      <td>${field.autofillType}${adorner ?? nothing}</td>
      <td>"${field.value}"</td>
    </tr>`;
  }

  /**
   * An arrow function, because render() is called without a host and lit would otherwise run the
   * handler with the checkbox as "this".
   */
  readonly #toggleAutoOpen = ({target}: Event): void => {
    this.#autoOpen.set((target as HTMLInputElement).checked);
  };

  /**
   * Writes the setting before notifying the manager, so the new value is already in place during
   * that call.
   */
  readonly #toggleTestAddresses = ({target}: Event): void => {
    this.#showTestAddresses.set((target as HTMLInputElement).checked);
    AutofillManager.instance().onShowAutofillTestAddressesSettingsChanged();
  };
}

// Runs when the module is loaded. The constructor of a custom element throws until its class is
// defined, so this has to come before the first "new AutofillView()".
customElements.define('rorezuvu-autofill-view', AutofillView);
