import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {DataGridImpl} from '#ui/legacy/components/data_grid/DataGrid.ts';
import {DataGridNode} from '#ui/legacy/components/data_grid/DataGridNode.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';

const UIStrings = {
  credentials: 'Credentials',
  id: 'ID',
  isResident: 'Is Resident',
  rpId: 'RP ID',
  userHandle: 'User Handle',
  signCount: 'Signature Count',
  actions: 'Actions',
  export: 'Export',
  remove: 'Remove',
  noCredentialsTryCallingSFromYour: 'No credentials. Try calling {PH1} from your website.',
} as const;
const str_ = i18n.registerUIStrings('panels/webauthn/CredentialGrid', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

type Credential = Protocol.WebAuthn.Credential;

export interface CredentialActions {
  exportCredential(credential: Credential): void;
  removeCredential(credential: Credential): void;
}

class CredentialRow extends DataGridNode {
  readonly credentialId: string;
  readonly #actions: CredentialActions;

  constructor(credential: Credential, actions: CredentialActions) {
    super({...credential});
    this.credentialId = credential.credentialId;
    this.#actions = actions;
  }

  override nodeSelfHeight(): number {
    return 24;
  }

  override createCell(columnId: string): HTMLElement {
    const cell = super.createCell(columnId);
    if (columnId !== 'actions') {
      cell.title = cell.textContent ?? '';
      return cell;
    }
    const credential = this.data as unknown as Credential;
    cell.append(
      createTextButton(i18nString(UIStrings.export), () => this.#actions.exportCredential(credential), {
        variant: 'text',
        jslogContext: 'webauthn.export-credential',
      }),
      createTextButton(i18nString(UIStrings.remove), () => this.#actions.removeCredential(credential), {
        variant: 'text',
        jslogContext: 'webauthn.remove-credential',
      }),
    );
    return cell;
  }
}

/** Stands in the grid while there are no credentials. */
class NoCredentialsRow extends DataGridNode {
  override selectable = false;

  override createCells(element: Element): void {
    const cell = this.createTDWithClass('center');
    cell.setAttribute('colspan', `${this.dataGrid?.visibleColumnsArray.length}`);
    const code = document.createElement('span');
    code.className = 'monospace';
    code.textContent = 'navigator.credentials.create()';
    cell.append(i18n.getFormatLocalizedString(str_, UIStrings.noCredentialsTryCallingSFromYour, {PH1: code}));
    element.replaceChildren(cell);
  }
}

/** The credentials of one authenticator. */
export class CredentialGrid extends DataGridImpl {
  readonly #actions: CredentialActions;

  constructor(actions: CredentialActions) {
    super({
      displayName: i18nString(UIStrings.credentials),
      columns: [
        {id: 'credentialId', title: i18nString(UIStrings.id), longText: true, weight: 24},
        {id: 'isResidentCredential', title: i18nString(UIStrings.isResident), dataType: 'Boolean', weight: 10},
        {id: 'rpId', title: i18nString(UIStrings.rpId)},
        {id: 'userHandle', title: i18nString(UIStrings.userHandle)},
        {id: 'signCount', title: i18nString(UIStrings.signCount)},
        // Wide enough for its two buttons.
        {id: 'actions', title: i18nString(UIStrings.actions), weight: 18},
      ],
    });
    this.#actions = actions;
    this.renderInline();
    this.setStriped(true);
    this.rootNode().appendChild(new NoCredentialsRow());
  }

  #find(credentialId: string): CredentialRow | undefined {
    return this.rootNode().children.find(
      (row): row is CredentialRow => row instanceof CredentialRow && row.credentialId === credentialId,
    );
  }

  /** Updates the row of a credential that is already listed. */
  setCredential(credential: Credential): void {
    const row = this.#find(credential.credentialId);
    if (row) {
      row.data = {...credential};
      return;
    }
    const root = this.rootNode();
    if (root.children[0] instanceof NoCredentialsRow) {
      root.removeChildren();
    }
    root.appendChild(new CredentialRow(credential, this.#actions));
  }

  deleteCredential(credentialId: string): void {
    this.#find(credentialId)?.remove();
    if (!this.rootNode().children.length) {
      this.rootNode().appendChild(new NoCredentialsRow());
    }
  }
}
