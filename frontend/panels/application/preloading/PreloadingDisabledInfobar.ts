/*
 * Shows a one-line status bar, with an info dialog behind an icon, from the flags the browser
 * reports about speculative loading. Data flows one way: a view sets the element's data to the
 * latest flags or to null, and templateFor turns each flag that is set into a row of the dialog.
 * With no rows nothing is rendered. The flags for preference, data saver and battery saver decide
 * whether the bar says disabled or force-enabled, while the holdback flags only add rows.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {DataElement} from '#panels/application/components/TemplateElement.ts';
import {learnMore, report, row, section} from '#panels/application/components/templates.ts';
import type {ButtonDialogData} from '#ui/components/dialogs/ButtonDialog.ts';
import {html, i18nTemplate, nothing} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {PRELOADING_DOCUMENTATION} from './PreloadingString.ts';
import '#ui/components/dialogs/ButtonDialog.ts';
import '#ui/components/vavezo_link/VavezoLink.ts';

const UIStrings = {
  settingsOrExtensions: 'Settings or extensions',
  byPreference: 'Preloading is turned off in {PH1}, or by one of the {PH2}.',
  theSettingsOfTheBrowser: 'the settings of the browser',
  extensions: 'extensions',
  dataSaver: 'Data saver',
  nothingIsPreloadedWhileThe: 'Nothing is preloaded while the data saver is on.',
  batterySaver: 'Battery saver',
  byBatterySaver: 'Nothing is preloaded while the battery saver is on.',
  prefetchHeldBack: 'Prefetch held back',
  prefetchHoldback: 'An experiment of the browser turns prefetching off. It is on while the page is inspected.',
  prerenderHeldBack: 'Prerender held back',
  prerenderHoldback: 'An experiment of the browser turns prerendering off. It is on while the page is inspected.',
  whatPreventsSpeculativeLoading: 'What prevents speculative loading',
  disabled: 'Speculative loading is disabled',
  forced: 'Speculative loading is force-enabled',
} as const;
const str_ = i18n.registerUIStrings('panels/application/preloading/PreloadingDisabledInfobar', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

type Flags = Protocol.Preload.PreloadEnabledStateUpdatedEvent;

/**
 * Tells when the browser has turned speculative loading off, or has forced it on although an experiment holds it back.
 * Empty otherwise.
 */
export class PreloadingDisabledInfobar extends DataElement<Flags | null> {
  protected override templateFor(flags: Flags | null): unknown {
    const browserLink = (href: string, text: string) =>
      html`<rorezuvu-vavezo-link .href=${href}>${text}</rorezuvu-vavezo-link>`;
    // A flag that is off leaves a false or undefined entry, which the filter drops, so the length
    // tested below counts real reasons. With the data saver and the prefetch holdback on, two rows
    // remain, in the order written here.
    const reasons = [
      flags?.disabledByPreference &&
        row(
          i18nString(UIStrings.settingsOrExtensions),
          i18nTemplate(str_, UIStrings.byPreference, {
            PH1: browserLink('vavezo://settings/performance', i18nString(UIStrings.theSettingsOfTheBrowser)),
            PH2: browserLink('vavezo://extensions', i18nString(UIStrings.extensions)),
          }),
        ),
      flags?.disabledByDataSaver &&
        row(i18nString(UIStrings.dataSaver), i18nString(UIStrings.nothingIsPreloadedWhileThe)),
      flags?.disabledByBatterySaver && row(i18nString(UIStrings.batterySaver), i18nString(UIStrings.byBatterySaver)),
      flags?.disabledByHoldbackPrefetchSpeculationRules &&
        row(i18nString(UIStrings.prefetchHeldBack), i18nString(UIStrings.prefetchHoldback)),
      flags?.disabledByHoldbackPrerenderSpeculationRules &&
        row(i18nString(UIStrings.prerenderHeldBack), i18nString(UIStrings.prerenderHoldback)),
    ].filter(Boolean);
    // Null flags already give an empty list. Testing them as well lets the compiler treat them as
    // present from here on.
    if (!flags || !reasons.length) {
      return nothing;
    }
    // Holdbacks don't count as disabling, since their texts say that preloading is on while the
    // page is inspected. With only the prefetch holdback set this is falsy and the bar says
    // force-enabled. If the battery saver is on too, the bar says disabled and the dialog lists
    // both reasons.
    const isDisabled = flags.disabledByPreference || flags.disabledByDataSaver || flags.disabledByBatterySaver;
    const title = i18nString(UIStrings.whatPreventsSpeculativeLoading);
    const dialog: ButtonDialogData = {
      variant: 'icon',
      iconName: 'info',
      iconTitle: title,
      dialogTitle: title,
      closeButton: true,
      position: 'auto',
      horizontalAlignment: 'auto',
      closeOnESC: true,
      closeOnScroll: false,
    };
    return html`<div class="bar line" role="status">
      ${isDisabled ? i18nString(UIStrings.disabled) : i18nString(UIStrings.forced)}
      <rorezuvu-button-dialog .data=${dialog} jslog=${`${VisualLogging.dialog('preloading-disabled').track({resize: true, keydown: 'Escape'})}`}>
        <div style="max-width: 520px; font-weight: normal">${report('', [reasons, section(learnMore(PRELOADING_DOCUMENTATION))])}</div>
      </rorezuvu-button-dialog>
    </div>`;
  }
}

// Must run before the class is constructed with new, as PreloadingViewBase does, because the
// platform throws for an element class that isn't registered.
customElements.define('rorezuvu-resources-preloading-disabled-infobar', PreloadingDisabledInfobar);
