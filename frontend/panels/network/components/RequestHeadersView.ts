import type {NetworkRequest} from '#core/sdk/NetworkRequest.ts';
import {WrappableComponent} from '#ui/components/legacy_wrapper/LegacyWrapper.ts';
import type {UIHeaderSection} from '../forward/UIRequestLocation.ts';

/** STOPGAP: the Headers tab, whose content follows. */
export class RequestHeadersView extends WrappableComponent {
  readonly #request: NetworkRequest;

  constructor(request: NetworkRequest) {
    super();
    this.#request = request;
  }

  override async render(): Promise<void> {
    this.textContent = this.#request.url();
  }

  revealHeader(_section: UIHeaderSection, _header?: string): void {}
}

customElements.define('rorezuvu-request-headers', RequestHeadersView);
