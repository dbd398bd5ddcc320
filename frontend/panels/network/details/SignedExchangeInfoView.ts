/*
 * Builds a tree that shows a signed HTTP exchange: its errors, header, signatures and certificate.
 * Everything happens once, in the constructor, which reads the exchange info of the request and
 * adds the categories in the order in which they appear. An error is listed as a message at the
 * top and, where it names a signature and a field, also marks the row of that field. Rows come
 * from formatHeader() or its hexadecimal counterpart, and Category places them in the tree.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {XLink} from '#ui/legacy/controls/XLink.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import {type TreeOutline, TreeOutlineInShadow} from '#ui/legacy/tree/TreeOutline.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import treeStyles from './signedExchangeInfoTree.css?inline';
import styles from './signedExchangeInfoView.css?inline';

const UIStrings = {
  errors: 'Errors',
  signedHttpExchange: 'Signed HTTP exchange',
  learnmore: 'Learn\u00A0more',
  requestUrl: 'Request URL',
  viewRequest: 'View request',
  responseCode: 'Response code',
  headerIntegrityHash: 'Header integrity hash',
  responseHeaders: 'Response headers',
  signature: 'Signature',
  label: 'Label',
  certificateUrl: 'Certificate URL',
  viewCertificate: 'View certificate',
  integrity: 'Integrity',
  certificateSha: 'Certificate SHA256',
  validityUrl: 'Validity URL',
  date: 'Date',
  expires: 'Expires',
  certificate: 'Certificate',
  subject: 'Subject',
  validFrom: 'Valid from',
  validUntil: 'Valid until',
  issuer: 'Issuer',
} as const;
const str_ = i18n.registerUIStrings('panels/network/SignedExchangeInfoView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const EXPLAINER_URL = 'https://github.com/WICG/webpackage';

/** The content of a signed exchange, with its errors. */
export class SignedExchangeInfoView extends VBox {
  /** The headers of the signed response. */
  readonly responseHeadersItem: TreeElement | null = null;

  constructor(request: NetworkRequest) {
    super();
    const info = request.signedExchangeInfo();
    // A caller has to check for signed exchange info first, as the view can't be built without it.
    if (!info) {
      throw new Error('The request has no signed exchange');
    }
    this.registerRequiredCSS(styles);
    this.element.classList.add('signed-exchange-info-view');
    const tree = new TreeOutlineInShadow();
    tree.registerRequiredCSS(treeStyles);
    tree.element.classList.add('signed-exchange-info-tree');
    tree.makeDense();
    tree.setFocusable(false);
    tree.expandTreeElementsWhenArrowing = true;
    this.element.append(tree.element);

    const errors = info.errors ?? [];
    // Without errors the category is left out, rather than shown empty.
    if (errors.length) {
      const category = new Category(tree, i18nString(UIStrings.errors));
      for (const {message} of errors) {
        category.createLeaf(createError(message));
      }
    }

    // Added even without a header; it then holds nothing but its title.
    const exchange = new Category(tree, createExchangeTitle());
    if (info.header) {
      this.responseHeadersItem = this.#addHeader(exchange, info.header, request);
      // An error names its signature by position. With two signatures and an error whose
      // signatureIndex is 1, just the rows of the second can be marked. An error without an index
      // appears only among the messages.
      for (const [index, signature] of info.header.signatures.entries()) {
        const wrongFields = errors
          .filter(({signatureIndex}) => signatureIndex === index)
          .map(error => error.errorField);
        this.#addSignature(new Category(tree, i18nString(UIStrings.signature)), signature, new Set(wrongFields));
      }
    }
    if (info.securityDetails) {
      const {subjectName, validFrom, validTo, issuer} = info.securityDetails;
      const certificate = new Category(tree, i18nString(UIStrings.certificate));
      certificate.createLeaf(this.formatHeader(i18nString(UIStrings.subject), subjectName));
      certificate.createLeaf(this.formatHeader(i18nString(UIStrings.validFrom), toDateText(validFrom)));
      certificate.createLeaf(this.formatHeader(i18nString(UIStrings.validUntil), toDateText(validTo)));
      certificate.createLeaf(this.formatHeader(i18nString(UIStrings.issuer), issuer));
    }
  }

  /**
   * Returns the element of the response headers, which the constructor keeps in
   * responseHeadersItem.
   */
  #addHeader(category: Category, header: Protocol.Network.SignedExchangeHeader, request: NetworkRequest): TreeElement {
    const url = this.formatHeader(i18nString(UIStrings.requestUrl), header.requestUrl);
    const destination = request.redirectDestination();
    // Without a redirect destination there is nothing to reveal, so the link is left out.
    if (destination) {
      url.append(createLink(i18nString(UIStrings.viewRequest), () => void reveal(destination)));
    }
    category.createLeaf(url);
    category.createLeaf(this.formatHeader(i18nString(UIStrings.responseCode), String(header.responseCode)));
    category.createLeaf(this.formatHeader(i18nString(UIStrings.headerIntegrityHash), header.headerIntegrity));
    // The value is empty because the headers follow as leaves below this row.
    const headers = category.createLeaf(this.formatHeader(i18nString(UIStrings.responseHeaders), ''));
    for (const [name, value] of Object.entries(header.responseHeaders)) {
      const leaf = new TreeElement(this.formatHeader(name, String(value)));
      leaf.selectable = false;
      headers.appendChild(leaf);
    }
    headers.expand();
    return headers;
  }

  /**
   * Adds the rows of one signature. `wrongFields` holds the fields of the errors reported for it,
   * with undefined for an error that names no field.
   */
  #addSignature(
    category: Category,
    signature: Protocol.Network.SignedExchangeSignature,
    wrongFields: ReadonlySet<Protocol.Network.SignedExchangeErrorField | undefined>,
  ): void {
    const {certUrl, certSha256, certificates} = signature;
    const add = (name: string, value: string, field?: Protocol.Network.SignedExchangeErrorField, isHex = false) => {
      // The method is called without its instance, so neither of the two may use `this`.
      const format = isHex ? this.formatHeaderForHexData : this.formatHeader;
      // The label is added without a field. Without the second test, an undefined in `wrongFields`
      // would mark the label as wrong.
      const row = format(i18nString(name), value, wrongFields.has(field) && field !== undefined);
      category.createLeaf(row);
      return row;
    };
    add(UIStrings.label, signature.label);
    add(UIStrings.signature, signature.signature, 'signatureSig', true);
    if (certUrl) {
      const row = add(UIStrings.certificateUrl, certUrl, 'signatureCertUrl');
      // The address can be present without the certificates, and then the row gets no link to the
      // viewer.
      if (certificates) {
        const show = () => InspectorFrontendHostInstance.showCertificateViewer(certificates);
        row.append(createLink(i18nString(UIStrings.viewCertificate), show));
      }
    }
    add(UIStrings.integrity, signature.integrity, 'signatureIntegrity');
    if (certSha256) {
      add(UIStrings.certificateSha, certSha256, 'signatureCertSha256', true);
    }
    add(UIStrings.validityUrl, signature.validityUrl, 'signatureValidityUrl');
    // Both times share one error field, so an error in the timestamps marks the two rows together.
    add(UIStrings.date, toDateText(signature.date), 'signatureTimestamps');
    add(UIStrings.expires, toDateText(signature.expires), 'signatureTimestamps');
  }

  /**
   * Both parts are set as textContent, so markup in a header shows as plain characters.
   */
  formatHeader(name: string, value: string, isWrong = false): HTMLElement {
    const row = document.createElement('div');
    row.classList.toggle('error-field', isWrong);
    row.createChild('span', 'header-name').textContent = `${name}: `;
    row.createChild('span', 'header-value source-code').textContent = value;
    return row;
  }

  /** Separates the bytes of a hexadecimal value by blanks. */
  formatHeaderForHexData(name: string, value: string, isWrong = false): HTMLElement {
    const row = document.createElement('div');
    row.classList.toggle('error-field', isWrong);
    row.createChild('span', 'header-name').textContent = `${name}: `;
    // Puts a blank after each pair, the last one included: "a1b2c3" becomes "a1 b2 c3 ". A single
    // digit left over at the end stays as it is.
    row.createChild('div', 'header-value source-code hex-data').textContent = value.replace(/(.{2})/g, '$1 ');
    return row;
  }
}

/**
 * A part of the tree that opens and closes on click. It starts open and adds itself to the tree,
 * so the order of construction is the order on screen.
 */
export class Category extends TreeElement {
  override toggleOnClick = true;

  constructor(tree: TreeOutline, title: string | Node) {
    super(title, true);
    this.selectable = false;
    this.expanded = true;
    this.listItemElement.classList.add('signed-exchange-category');
    tree.appendChild(this);
  }

  /**
   * Returns the leaf so that a caller can nest more below it, as #addHeader() does with the
   * response headers.
   */
  createLeaf(title: string | Node): TreeElement {
    const leaf = new TreeElement(title);
    leaf.selectable = false;
    this.appendChild(leaf);
    return leaf;
  }
}

function createError(message: string): HTMLElement {
  const row = document.createElement('div');
  row.className = 'error-log';
  const icon = new Icon();
  icon.data = {iconName: 'cross-circle-filled', color: 'var(--icon-error)', width: '14px', height: '14px'};
  row.append(icon, message);
  return row;
}

function createExchangeTitle(): HTMLElement {
  const title = document.createElement('span');
  const link = XLink.create(EXPLAINER_URL, i18nString(UIStrings.learnmore), 'header-toggle', false, 'learn-more');
  title.append(i18nString(UIStrings.signedHttpExchange), link);
  return title;
}

function createLink(text: string, run: () => void): HTMLElement {
  const link = document.createElement('button');
  link.className = 'rorezuvu-link text-button link-style header-toggle';
  link.textContent = text;
  link.addEventListener('click', event => {
    // Consumed so that the click isn't also left to the tree around the button, whose categories
    // toggle on click.
    event.consume(true);
    run();
  });
  return link;
}

function toDateText(seconds: number): string {
  // Date counts in milliseconds: 86400 seconds become 86400000, one day after the epoch. UTC makes
  // the text the same in every time zone.
  return new Date(seconds * 1000).toUTCString();
}
