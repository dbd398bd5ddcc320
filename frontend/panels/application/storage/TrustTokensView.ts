/*
 * Lists how many private state tokens the browser stores for an issuer and lets the user delete
 * them by issuer. Entering the document starts a loop in which a finished reading sets the timer
 * for the next, and leaving the document ends it. A deletion joins the same loop by reading again
 * at once. The rows are drawn from the last answer, so a reading that brings no tokens field
 * leaves the table as it is.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {TemplateElement} from '#panels/application/components/TemplateElement.ts';
import {emptyState, renderIconActionButton, table, tableHeading} from '#panels/application/components/templates.ts';
import {webDocumentation} from '#panels/application/documentation.ts';
import {succeeded} from '#panels/application/outcomes.ts';
import {html} from '#ui/lit/lit.ts';

const UIStrings = {
  privateStateTokens: 'Private state tokens',
  deleteTokens: 'Delete all stored private state tokens issued by {PH1}.',
  allTokens: 'All stored private state tokens available in this browser instance.',
  issuer: 'Issuer',
  storedTokenCount: 'Stored token count',
  noPrivateStateTokensDetected: 'No private state tokens detected',
  description: 'On this page you can view all available private state tokens in the current browsing context.',
} as const;
const str_ = i18n.registerUIStrings('panels/application/storage/TrustTokensView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Counted from the end of one reading to the start of the next, so slow replies don't pile up.
 */
const REFRESH_INTERVAL_MS = 1000;

/** The private state tokens that the browser stores, by issuer. It refreshes itself while it is in the document. */
export class TrustTokensView extends TemplateElement {
  #tokens: Protocol.Storage.TrustTokens[] = [];
  /**
   * The one pending reading. It is kept so that leaving the document or an additional reading can
   * cancel it.
   */
  #timer?: ReturnType<typeof setTimeout>;

  override connectedCallback(): void {
    super.connectedCallback();
    void this.#refresh();
  }

  disconnectedCallback(): void {
    clearTimeout(this.#timer);
  }

  async #refresh(): Promise<void> {
    const reply = await TargetManager.instance().primaryPageTarget()?.storageAgent().invoke_getTrustTokens();
    // An empty list is still an answer and replaces the old one; only a missing list is skipped.
    if (reply?.tokens) {
      // Sorted by issuer, so rows keep their order from one reading to the next whatever order the
      // browser answers in.
      this.#tokens = reply.tokens.sort((a, b) => a.issuerOrigin.localeCompare(b.issuerOrigin));
      this.draw();
    }
    // A deletion may read while the timer's own reading is also under way. Cancelling before
    // setting leaves one timer, not two loops.
    clearTimeout(this.#timer);
    // The element may have left the document during the wait, after `disconnectedCallback` has
    // run. A timer set then would keep the loop going with nothing to stop it.
    if (this.isConnected) {
      this.#timer = setTimeout(() => void this.#refresh(), REFRESH_INTERVAL_MS);
    }
  }

  /**
   * Reads again whether or not the deletion succeeded, so the table shows what is really stored.
   */
  async #delete(issuerOrigin: string): Promise<void> {
    const reply = await TargetManager.instance()
      .primaryPageTarget()
      ?.storageAgent()
      .invoke_clearTrustTokens({issuerOrigin});
    succeeded(reply?.getError());
    await this.#refresh();
  }

  protected override template(): unknown {
    const title = i18nString(UIStrings.privateStateTokens);
    const items = this.#tokens
      .filter(({count}) => count > 0)
      .map(({issuerOrigin, count}) => ({issuer: issuerOrigin.replace(/\/$/, ''), count}));
    const deleteButton = (issuer: string) =>
      renderIconActionButton(
        'bin',
        i18nString(UIStrings.deleteTokens, {PH1: issuer}),
        () => this.#delete(issuer),
        'delete-all',
      );
    const content = this.#tokens.length
      ? [
          tableHeading(title, i18nString(UIStrings.allTokens)),
          table({
            name: title,
            inline: true,
            items,
            // Identifies a row by its issuer, not by its position, which can shift when the list
            // is read again.
            key: ({issuer}) => issuer,
            columns: [
              {id: 'issuer', title: i18nString(UIStrings.issuer), weight: 10, cell: ({issuer}) => issuer},
              {id: 'count', title: i18nString(UIStrings.storedTokenCount), weight: 5, cell: ({count}) => count},
              {id: 'delete-button', title: '', weight: 1, cell: ({issuer}) => deleteButton(issuer)},
            ],
          }),
        ]
      : emptyState(
          i18nString(UIStrings.noPrivateStateTokensDetected),
          i18nString(UIStrings.description),
          webDocumentation('API/Private_State_Token_API'),
        );
    return html`<div class="page">${content}</div>`;
  }
}

customElements.define('rorezuvu-trust-tokens-storage-view', TrustTokensView);
