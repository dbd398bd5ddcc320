/*
 * Shows a collapsible notice in a shadow root until the user dismisses it. Two pieces of state
 * decide what `#render` draws: the stored dismissal, which empties the element, and the expanded
 * flag, which lives with the element and starts out collapsed. The handlers change one of them and
 * then call `#render` themselves, as nothing here listens for changes of the setting.
 */
import {Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {adoptStyles} from '#ui/components/helpers/adoptStyles.ts';
import {html, nothing, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import '#ui/components/buttons/Button.ts';
import '#ui/components/icon_button/Icon.ts';
import styles from './networkEventCoverageInfobar.css?inline';

const UIStrings = {
  title: '[QZ-only] Network event coverage',
  details:
    'Only `fetch()` and `XMLHttpRequest` events are available here. Images loaded through the `Image` component are not supported yet.',
  dismiss: 'Dismiss',
} as const;
const str_ = i18n.registerUIStrings('panels/network/components/NetworkEventCoverageInfobar', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Explains which requests an app reports. It is not shown again once dismissed. */
export class NetworkEventCoverageInfobar extends HTMLElement {
  readonly #root = this.attachShadow({mode: 'open'});
  readonly #dismissed = Settings.instance().createSetting<boolean>('network-event-coverage-infobar-dismissed', false);
  #isExpanded = false;

  constructor() {
    super();
    adoptStyles(this.#root, styles);
  }

  connectedCallback(): void {
    this.#render();
  }

  #toggle(): void {
    this.#isExpanded = !this.#isExpanded;
    this.#render();
  }

  #onKeyDown(event: KeyboardEvent): void {
    // Keys pressed on the dismiss button bubble up to the header, and without the target check
    // they would toggle the notice as well. Preventing the default keeps Space from scrolling the
    // page.
    if (event.target === event.currentTarget && (event.key === 'Enter' || event.key === ' ')) {
      event.preventDefault();
      this.#toggle();
    }
  }

  #dismiss(event: Event): void {
    // The button lies inside the clickable header, so its click would otherwise go on to
    // `#toggle`.
    event.stopPropagation();
    this.#dismissed.set(true);
    this.#render();
  }

  #render(): void {
    const close = {
      variant: 'icon',
      iconName: 'cross',
      size: 'MICRO',
      title: i18nString(UIStrings.dismiss),
      jslogContext: 'dismiss',
    };
    const notice = html`<section jslog=${VisualLogging.section('network-event-coverage-infobar')}>
      <header role="button" tabindex="0" aria-expanded=${this.#isExpanded} @click=${this.#toggle} @keydown=${this.#onKeyDown}
          jslog=${VisualLogging.expand().track({click: true})}>
        <rorezuvu-icon name=${this.#isExpanded ? 'triangle-down' : 'triangle-right'}></rorezuvu-icon>
        <rorezuvu-icon name="info"></rorezuvu-icon>
        <span>${i18nString(UIStrings.title)}</span>
        <rorezuvu-button .data=${close} @click=${this.#dismiss}></rorezuvu-button>
      </header>
      ${this.#isExpanded ? html`<p>${i18nString(UIStrings.details)}</p>` : nothing}
    </section>`;
    // `host` binds the handlers, which are passed as bare private methods, to this element.
    render(this.#dismissed.get() ? nothing : notice, this.#root, {host: this});
  }
}

// `define` throws for a name that is already registered, so a second evaluation of the module has
// to skip it.
if (!customElements.get('rorezuvu-network-event-coverage-infobar')) {
  customElements.define('rorezuvu-network-event-coverage-infobar', NetworkEventCoverageInfobar);
}
