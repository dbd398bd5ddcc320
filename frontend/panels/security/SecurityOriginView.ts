/*
 * Builds the detail page for one origin: its lock icon, a button that reveals its requests in the
 * Network panel, and sections on the connection, the certificate and Certificate Transparency. The
 * constructor renders everything from an OriginState, and setSecurityState later replaces just the
 * lock icon. When there are no security details, one short section picked by the security state
 * takes their place. Tables and toggle buttons come from the shared helpers createTable and
 * createToggle, which know nothing about security.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {MultitargetNetworkManager} from '#core/sdk/network/MultitargetNetworkManager.ts';
import {UIRequestFilter} from '#panels/network/forward/UIFilter.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import lockIconStyles from './lockIcon.css?inline';
import styles from './originView.css?inline';
import {getCipherFullName, getKeyExchangeName, type SecurityState} from './SecurityModel.ts';
import {
  createCertificateViewerButton,
  createHighlightedUrl,
  getSecurityStateIconForDetailedView,
} from './securityElements.ts';

const UIStrings = {
  origin: 'Origin',
  viewRequests: 'View requests in Network Panel',
  connection: 'Connection',
  protocol: 'Protocol',
  keyExchange: 'Key exchange',
  serverSignature: 'Server signature',
  unknownField: 'unknown',
  cipher: 'Cipher',
  encryptedClientHello: 'Encrypted ClientHello',
  enabled: 'enabled',
  certificate: 'Certificate',
  subject: 'Subject',
  validFrom: 'Valid from',
  validUntil: 'Valid until',
  issuer: 'Issuer',
  openFullDetails: 'Open full certificate details',
  transparency: 'Certificate Transparency',
  logName: 'Log name',
  logId: 'Log ID',
  validationStatus: 'Validation status',
  source: 'Source',
  issuedAt: 'Issued at',
  hashAlgorithm: 'Hash algorithm',
  signatureAlgorithm: 'Signature algorithm',
  signatureData: 'Signature data',
  showFullDetails: 'Show full details',
  hideFullDetails: 'Hide full details',
  complies: "This request complies with `Vavezo`'s Certificate Transparency policy.",
  doesNotComply: "This request does not comply with `Vavezo`'s Certificate Transparency policy.",
  fromCache: 'This response was loaded from cache. Some security details might be missing.',
  fromFirstResponse: 'The security details above are from the first inspected response.',
  na: '(n/a)',
  showMore: 'Show more ({PH1} total)',
  showLess: 'Show less',
  secure: 'Secure',
  secureText: 'This origin is a non-HTTPS secure origin.',
  notSecure: 'Not secure',
  notSecureText: 'Your connection to this origin is not secure.',
  noInformation: 'No security information',
  noInformationText: 'No security details are available for this origin.',
} as const;
const str_ = i18n.registerUIStrings('panels/security/SecurityOriginView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Keyed by their numbers in TLS. */
const SIGNATURE_SCHEMES = new Map([
  [0x0201, 'RSA with SHA-1'],
  [0x0401, 'RSA with SHA-256'],
  [0x0501, 'RSA with SHA-384'],
  [0x0601, 'RSA with SHA-512'],
  [0x0403, 'ECDSA with SHA-256'],
  [0x0503, 'ECDSA with SHA-384'],
  [0x0804, 'RSA-PSS with SHA-256'],
  [0x0805, 'RSA-PSS with SHA-384'],
  [0x0806, 'RSA-PSS with SHA-512'],
]);

export interface OriginState {
  /** The worst state among the origin's requests. */
  securityState: SecurityState;
  /**
   * Null makes SecurityOriginView show a short text section instead of the detail tables.
   */
  securityDetails: Protocol.Network.SecurityDetails | null;
  /** Whether the first request was answered from the cache. */
  loadedFromCache: boolean;
  /**
   * Created by the panel the first time the origin is shown, then reused; absent until then.
   */
  originView?: SecurityOriginView;
}

/** A row without a value is left out. */
function createTable(rows: Array<[key: string, value: string | Node | undefined]>): HTMLElement {
  const table = document.createElement('table');
  table.className = 'details-table';
  for (const [key, value] of rows) {
    // Only undefined drops the row. An empty string would still give a row with an empty cell, so
    // callers turn such values into undefined where the row should go.
    if (value !== undefined) {
      const row = table.createChild('tr', 'details-table-row');
      row.createChild('td').textContent = key;
      // append adds a string as a text node, so values from a certificate or server are not parsed
      // as markup.
      row.createChild('td').append(value);
    }
  }
  return table;
}

/**
 * Makes a button that flips between two labels and hands the new state to apply. It starts closed,
 * and apply(false) runs before the function returns, so callers need no initial setup of their
 * own.
 */
function createToggle(
  closedText: string,
  openText: string,
  jslogContext: string,
  apply: (isOpen: boolean) => void,
): HTMLElement {
  let isOpen = false;
  // Reads button, which is declared further down. This works because the first call comes after
  // the button exists; an earlier one would throw.
  const update = () => {
    button.textContent = button.ariaLabel = isOpen ? openText : closedText;
    button.ariaExpanded = String(isOpen);
    apply(isOpen);
  };
  const toggle = () => {
    isOpen = !isOpen;
    update();
  };
  const button = createTextButton(closedText, toggle, {jslogContext});
  update();
  return button;
}

function createSanDiv(names: string[]): HTMLElement {
  const list = document.createElement('div');
  // An empty list shows "(n/a)", and the loop below then has nothing to add.
  if (!names.length) {
    list.className = 'empty-san';
    list.textContent = i18nString(UIStrings.na);
  }
  // With 3 names no entry is marked and there is no button. With 5, indexes 2 to 4 are marked as
  // truncated and the button says "Show more (5 total)", which is the full count and not the
  // number of marked entries.
  const isLong = names.length > 3;
  for (const [index, name] of names.entries()) {
    list.createChild('div', isLong && index >= 2 ? 'san-entry truncated-entry' : 'san-entry').textContent = name;
  }
  if (isLong) {
    // The class on the list carries the open or closed state, so a click changes one element
    // however many names there are. As the toggle starts closed, the class is set at once.
    list.append(
      createToggle(
        i18nString(UIStrings.showMore, {PH1: names.length}),
        i18nString(UIStrings.showLess),
        'security.toggle-san-truncation',
        isOpen => list.classList.toggle('truncated-san', !isOpen),
      ),
    );
  }
  return list;
}

/**
 * Takes milliseconds and prints UTC, so the viewer's time zone does not shift the dates.
 * Certificate dates come in seconds and are multiplied by 1000 first; SCT timestamps are passed as
 * they are.
 */
const asDate = (milliseconds: number) => new Date(milliseconds).toUTCString();
/**
 * Spaces out a hex string for reading: "a1b2c3" becomes "a1 b2 c3 ", with a space after the last
 * pair too.
 */
const inPairs = (hex: string) => hex.replace(/../g, '$& ');

/** The connection to one origin and its certificate, as its first response told them. */
export class SecurityOriginView extends VBox {
  readonly #lockIcon: HTMLElement;

  constructor(origin: string, {securityState, securityDetails, loadedFromCache}: OriginState) {
    super(true);
    this.registerRequiredCSS(lockIconStyles, styles);
    this.element.setAttribute('jslog', `${VisualLogging.pane('security.origin-view')}`);
    this.setMinimumSize(200, 100);
    this.contentElement.classList.add('security-origin-view');

    const title = this.contentElement.createChild('div', 'title-section');
    const header = title.createChild('div', 'title-section-header');
    header.textContent = i18nString(UIStrings.origin);
    ARIAUtils.markAsHeading(header, 1);
    const display = title.createChild('div', 'origin-display');
    // Has to be assigned before setSecurityState runs, because that method fills this element.
    this.#lockIcon = display.createChild('span', 'origin-lock');
    this.setSecurityState(securityState);
    display.append(createHighlightedUrl(origin, securityState));
    // Host and scheme are both passed, because the host alone would also match requests to the
    // same host under another scheme.
    const showRequests = () => {
      const {host, scheme} = new ParsedURL(origin);
      void reveal(
        UIRequestFilter.filters([
          {filterType: 'domain', filterValue: host},
          {filterType: 'scheme', filterValue: scheme},
        ]),
      );
    };
    title
      .createChild('div', 'view-network-button')
      .append(createTextButton(i18nString(UIStrings.viewRequests), showRequests, {jslogContext: 'reveal-in-network'}));

    // Details take priority over the state: an insecure origin that has details still gets the
    // tables. Without them, "secure" and "unknown" have texts of their own and the remaining
    // states share the last one.
    if (securityDetails) {
      this.#addConnection(securityDetails);
      this.#addCertificate(origin, securityDetails);
      this.#addTransparency(securityDetails, loadedFromCache);
    } else if (securityState === 'secure') {
      this.#addSection(UIStrings.secure).append(i18nString(UIStrings.secureText));
    } else if (securityState === 'unknown') {
      this.#addSection(UIStrings.noInformation).append(i18nString(UIStrings.noInformationText));
    } else {
      this.#addSection(UIStrings.notSecure).append(i18nString(UIStrings.notSecureText));
    }
  }

  /**
   * Called again by the panel when a later request worsens the origin's state. replaceChildren
   * takes out the old icon, so repeated calls do not pile up icons.
   */
  setSecurityState(state: SecurityState): void {
    this.#lockIcon.replaceChildren(getSecurityStateIconForDetailedView(state));
  }

  /**
   * Takes an untranslated UIStrings value and localizes it here, so callers must not pass text
   * that is already localized. The returned section is attached to the page, and callers append
   * their content to it.
   */
  #addSection(title: string): HTMLElement {
    const section = this.contentElement.createChild('div', 'origin-view-section');
    const heading = section.createChild('div', 'origin-view-section-title');
    heading.textContent = i18nString(title);
    ARIAUtils.markAsHeading(heading, 2);
    return section;
  }

  #addConnection(details: Protocol.Network.SecurityDetails): void {
    // A scheme that is not in the map is shown by its decimal number: 0x0807 would read "unknown
    // (2055)". A missing or zero scheme leaves the row out.
    const scheme = details.serverSignatureAlgorithm;
    this.#addSection(UIStrings.connection).append(
      createTable([
        [i18nString(UIStrings.protocol), details.protocol],
        [i18nString(UIStrings.keyExchange), getKeyExchangeName(details) || undefined],
        [
          i18nString(UIStrings.serverSignature),
          scheme ? (SIGNATURE_SCHEMES.get(scheme) ?? `${i18nString(UIStrings.unknownField)} (${scheme})`) : undefined,
        ],
        [i18nString(UIStrings.cipher), getCipherFullName(details)],
        [
          i18nString(UIStrings.encryptedClientHello),
          details.encryptedClientHello ? i18nString(UIStrings.enabled) : undefined,
        ],
      ]),
    );
  }

  /**
   * The details describe the certificate but do not contain it, so the viewer button gets a
   * callback that looks it up by origin. The button's row has an empty key to keep it in the value
   * column.
   */
  #addCertificate(origin: string, details: Protocol.Network.SecurityDetails): void {
    this.#addSection(UIStrings.certificate).append(
      createTable([
        [i18nString(UIStrings.subject), details.subjectName],
        ['SAN', createSanDiv(details.sanList)],
        [i18nString(UIStrings.validFrom), asDate(details.validFrom * 1000)],
        [i18nString(UIStrings.validUntil), asDate(details.validTo * 1000)],
        [i18nString(UIStrings.issuer), details.issuer],
        [
          '',
          createCertificateViewerButton(
            i18nString(UIStrings.openFullDetails),
            'security.view-certificate-for-origin',
            () => MultitargetNetworkManager.instance().getCertificate(origin),
          ),
        ],
      ]),
    );
  }

  #addTransparency(details: Protocol.Network.SecurityDetails, loadedFromCache: boolean): void {
    const {signedCertificateTimestampList: timestamps, certificateTransparencyCompliance: compliance} = details;
    if (!timestamps.length && compliance === 'unknown') {
      return;
    }
    const section = this.#addSection(UIStrings.transparency);
    // The summary has one row for each timestamp, and the tables after it repeat the same
    // timestamps with more fields. Both are built up front, so the toggle only has to swap which
    // one is hidden.
    const summary = createTable(timestamps.map(sct => ['SCT', `${sct.logDescription} (${sct.origin}, ${sct.status})`]));
    summary.classList.add('sct-summary');
    section.append(summary);
    const full = section.createChild('div', 'sct-details');
    for (const sct of timestamps) {
      full.append(
        createTable([
          [i18nString(UIStrings.logName), sct.logDescription],
          [i18nString(UIStrings.logId), inPairs(sct.logId)],
          [i18nString(UIStrings.validationStatus), sct.status],
          [i18nString(UIStrings.source), sct.origin],
          [i18nString(UIStrings.issuedAt), asDate(sct.timestamp)],
          [i18nString(UIStrings.hashAlgorithm), sct.hashAlgorithm],
          [i18nString(UIStrings.signatureAlgorithm), sct.signatureAlgorithm],
          [i18nString(UIStrings.signatureData), inPairs(sct.signatureData)],
        ]),
      );
    }
    // Without timestamps the summary and the full list are both empty, so there is nothing to
    // switch between. Otherwise the toggle's first run shows the summary and hides the full list.
    if (timestamps.length) {
      const toggle = createToggle(
        i18nString(UIStrings.showFullDetails),
        i18nString(UIStrings.hideFullDetails),
        'security.toggle-scts-details',
        isOpen => {
          summary.hidden = isOpen;
          full.hidden = !isOpen;
        },
      );
      toggle.classList.add('details-toggle');
      section.append(toggle);
    }
    // "unknown" adds no sentence; of the other values, just "compliant" gives the positive one.
    if (compliance !== 'unknown') {
      section.createChild('div', 'origin-view-section-notes').textContent = i18nString(
        compliance === 'compliant' ? UIStrings.complies : UIStrings.doesNotComply,
      );
    }
    const notes = this.contentElement.createChild('div', 'origin-view-section origin-view-notes');
    for (const note of [...(loadedFromCache ? [UIStrings.fromCache] : []), UIStrings.fromFirstResponse]) {
      notes.createChild('div').textContent = i18nString(note);
    }
  }
}
