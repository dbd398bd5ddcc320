/*
 * Reports whether a manifest lists `window-controls-overlay` in `display_override`, and offers a
 * checkbox and a platform list that emulate the overlay through the OverlayModel. `update` gathers
 * the facts asynchronously, switches off an emulation left from before and assigns `data`, from
 * which `templateFor` builds the content. While no style sheet text is found for the manifest URL,
 * a listener for added style sheets starts `update` again, so the switch can appear later without
 * the caller's help. A counter lets a call that was overtaken during the lookup stop before it
 * touches the emulation.
 */
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {CSSModel} from '#core/sdk/ids.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {DataElement} from '#panels/application/components/TemplateElement.ts';
import {icon, link} from '#panels/application/components/templates.ts';
import {webDocumentation} from '#panels/application/documentation.ts';
import {html, i18nTemplate, live, nothing} from '#ui/lit/lit.ts';
import {type Members, textOf} from './checkManifest.ts';

const UIStrings = {
  found: 'Found {PH1} in the {PH2} member of the {PH3}.',
  manifest: 'manifest',
  notFound: 'Define {PH1} in the manifest to use the area of the title bar for your app.',
  customizingTheTitleBar: 'Customizing the title bar',
  needHelpReadS: 'Need help? Read {PH1}.',
  emulate: 'Emulate the window controls overlay on',
  platform: 'Platform',
} as const;
const str_ = i18n.registerUIStrings('panels/application/manifest/WindowControlsView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * The keys are the values passed to the model and compared with its selected platform; the values
 * are the names shown.
 */
const PLATFORMS = {Windows: 'Windows', Mac: 'macOS', Linux: 'Linux'};

export interface WindowControlsData {
  manifestURL: string;
  /**
   * When false, the overlay model is null too, since `update` asks for a model only on request.
   */
  isRequested: boolean;
  /** Null when the overlay can't be emulated. */
  overlayModel: OverlayModel | null;
}

/** Whether the manifest asks for the window controls overlay, and the switch that emulates it. */
export class WindowControlsView extends DataElement<WindowControlsData> {
  #isEmulated = false;
  /**
   * Kept so that the next update can switch off the emulation even if it finds no model itself.
   */
  #overlayModel: OverlayModel | null = null;
  #lastUpdate = 0;
  readonly #listeners: EventDescriptor[] = [];

  /** When calls overlap, only the latest one renders. The emulation is offered once a style sheet for it is known. */
  async update(target: Target, manifestURL: string, manifest: Members): Promise<void> {
    const update = ++this.#lastUpdate;
    // `splice(0)` empties the list while handing over its entries, so at most the listener of the
    // latest call stays registered.
    removeEventListeners(this.#listeners.splice(0));
    const isRequested =
      Array.isArray(manifest.display_override) && manifest.display_override.includes('window-controls-overlay');
    const model = isRequested ? target.model(OverlayModel) : null;
    let isFound = false;
    // Registered before the lookup below is awaited, so a style sheet that arrives in the meantime
    // isn't missed: it starts a newer update, which makes this one stale.
    const listener =
      model &&
      target.model(CSSModel)?.addEventListener('StyleSheetAdded', () => {
        if (!isFound) {
          void this.update(target, manifestURL, manifest);
        }
      });
    this.#listeners.push(...(listener ? [listener] : []));
    const overlayModel = (await model?.hasStyleSheetText(manifestURL)) ? model : null;
    // From here on the listener ignores further style sheets, which would otherwise reset the
    // user's emulation.
    isFound = overlayModel !== null;
    if (update !== this.#lastUpdate) {
      return;
    }
    if (overlayModel || this.#isEmulated) {
      await (overlayModel ?? this.#overlayModel)?.toggleWindowControlsToolbar(false);
    }
    overlayModel?.setWindowControlsThemeColor(textOf(manifest, 'theme_color'));
    this.#isEmulated = false;
    this.#overlayModel = overlayModel;
    this.data = {manifestURL, isRequested, overlayModel};
  }

  protected override templateFor({manifestURL, isRequested, overlayModel}: WindowControlsData): unknown {
    const member = html`<code>${link(webDocumentation('Progressive_web_apps/Manifest/Reference/display_override'), 'display-override', 'display-override')}</code>`;
    const status = isRequested
      ? i18nTemplate(str_, UIStrings.found, {
          PH1: html`<code>window-controls-overlay</code>`,
          PH2: member,
          PH3: link(manifestURL, i18nString(UIStrings.manifest), 'manifest'),
        })
      : i18nTemplate(str_, UIStrings.notFound, {PH1: member});
    const help = link(
      webDocumentation('API/Window_Controls_Overlay_API'),
      i18nString(UIStrings.customizingTheTitleBar),
      'customize-pwa-tittle-bar',
    );
    return html`<div class="stack">
      <div class="line top">${isRequested ? icon('check-circle', 'good') : icon('info')}<span>${status}</span></div>
      ${overlayModel ? this.#renderEmulation(overlayModel) : nothing}
      <div>${i18nTemplate(str_, UIStrings.needHelpReadS, {PH1: help})}</div>
    </div>`;
  }

  #renderEmulation(model: OverlayModel): unknown {
    const toggle = (event: Event) => {
      this.#isEmulated = (event.target as HTMLInputElement).checked;
      void model.toggleWindowControlsToolbar(this.#isEmulated);
    };
    const choose = (event: Event) => {
      // The platform is set first, then the current state is passed again. With the checkbox clear
      // that state is false, so choosing a platform doesn't start the emulation.
      model.setWindowControlsPlatform((event.target as HTMLSelectElement).value);
      void model.toggleWindowControlsToolbar(this.#isEmulated);
    };
    const {selectedPlatform} = model.getWindowControlsConfig();
    const options = Object.entries(PLATFORMS).map(
      ([value, name]) => html`<option value=${value} .selected=${value === selectedPlatform}>${name}</option>`,
    );
    // Toggling doesn't draw, so Lit may have rendered false last while the box is checked. `live`
    // compares with the real checkbox, so the reset in `update` clears it.
    return html`<div class="line">
      <label class="line"><input type="checkbox" .checked=${live(this.#isEmulated)} @change=${toggle}>${i18nString(UIStrings.emulate)}</label>
      <select aria-label=${i18nString(UIStrings.platform)} @change=${choose}>${options}</select>
    </div>`;
  }
}

customElements.define('rorezuvu-window-controls-view', WindowControlsView);
