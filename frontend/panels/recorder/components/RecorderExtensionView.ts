/*
 * Places the frame of an extension's view under a header and tells that view when to show and
 * hide. Connecting, updating and disconnecting lead to the same two methods, which work from the
 * id last shown, so that a view is hidden before another one is shown. The close button only sends
 * an event; the view stays until the owner changes the descriptor or removes the element.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type {RecorderViewDescriptor} from '#models/extensions/RecorderPluginManager.ts';
import '#ui/components/buttons/Button.ts';
import '#ui/components/icon_button/Icon.ts';
import {html, nothing, type PropertyDeclarations, type TemplateResult} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {ExtensionManager} from '../extensions/ExtensionManager.ts';
import {RecorderElement} from './RecorderElement.ts';
import styles from './recorderExtensionView.css?inline';

const UIStrings = {
  extension: 'Content provided by a browser extension',
  closeView: 'Close',
} as const;
const str_ = i18n.registerUIStrings('panels/recorder/components/RecorderExtensionView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Bubbles and is composed, so it passes out of the shadow root of an enclosing recording view,
 * which doesn't handle it.
 */
export class ClosedEvent extends Event {
  static readonly eventName = 'recorderextensionviewclosed';
  constructor() {
    super(ClosedEvent.eventName, {bubbles: true, composed: true});
  }
}

/** A page that an extension shows in place of the recording. */
export class RecorderExtensionView extends RecorderElement {
  static override readonly sheets = [styles];
  static override readonly properties: PropertyDeclarations = {descriptor: {attribute: false}};

  declare descriptor?: RecorderViewDescriptor;
  #shownId?: string;

  /**
   * Connecting again with the same descriptor requests no update by itself, so the view is shown
   * from here.
   */
  override connectedCallback(): void {
    super.connectedCallback();
    this.#showView();
  }

  override disconnectedCallback(): void {
    super.disconnectedCallback();
    this.#hideView();
  }

  protected override willUpdate(): void {
    this.#showView();
  }

  /**
   * On a change from view a to view b, a is hidden first, then b is shown and remembered. With an
   * equal id nothing happens, even if the descriptor is a new object. An update that runs after
   * removal finds isConnected false and shows nothing.
   */
  #showView(): void {
    const id = this.isConnected ? this.descriptor?.id : undefined;
    if (id !== this.#shownId) {
      this.#hideView();
      if (id !== undefined) {
        ExtensionManager.instance().getView(id).show();
        this.#shownId = id;
      }
    }
  }

  /**
   * Uses the remembered id, since the descriptor may already name another view. Clearing it makes
   * a second call do nothing.
   */
  #hideView(): void {
    if (this.#shownId !== undefined) {
      ExtensionManager.instance().getView(this.#shownId).hide();
      this.#shownId = undefined;
    }
  }

  protected override render(): TemplateResult | typeof nothing {
    if (!this.descriptor) {
      return nothing;
    }
    const {id, title} = this.descriptor;
    const close = i18nString(UIStrings.closeView);
    return html`<div class="view" jslog=${VisualLogging.section('extension-view')}>
      <header>
        <rorezuvu-icon name="extension" title=${i18nString(UIStrings.extension)}></rorezuvu-icon>
        <span class="title">${title}</span>
        <rorezuvu-button .data=${{variant: 'icon', size: 'SMALL', iconName: 'cross', title: close, jslogContext: 'close-view'}}
          @click=${() => this.dispatchEvent(new ClosedEvent())}></rorezuvu-button>
      </header>
      <main>${ExtensionManager.instance().getView(id).frame()}</main>
    </div>`;
  }
}

customElements.define('rorezuvu-recorder-extension-view', RecorderExtensionView);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-recorder-extension-view': RecorderExtensionView;
  }
}
