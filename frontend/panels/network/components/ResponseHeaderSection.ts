/*
 * Shows the response headers of a request, explains problems with them and lets the user override
 * them through a file. Setting the data builds the received rows: sorted headers, annotated with
 * refused cookies, overrides and the header behind a block. Beside them the section keeps edited
 * rows, paired by index, which take the user's changes and are stored with the request. An
 * asynchronous load of the file then decides whether editing is on. An edit with a valid name goes
 * from the row's event into the edited rows and on into the file. A simpler element lists early
 * hints through the same row builder.
 */
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {NameValue, NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import * as RelatedIssue from '#models/issues_manager/RelatedIssue.ts';
import {type HeaderOverride, parseHeaderOverrides} from '#models/persistence/headerOverrides.ts';
import {NetworkPersistenceManager} from '#models/persistence/NetworkPersistenceManager.ts';
import {isForbiddenNetworkUrl} from '#models/persistence/overridePaths.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {areOverridesOffered, enableHeaderOverrides} from '#panels/persistence/overridesSetup.ts';
import {html, nothing, render} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import type {HeaderEditedEvent} from './HeaderSectionRow.ts';
import {editHeaderFile, removeOverride, writeOverride} from './headerFileEdits.ts';
import {HeaderEditState, type HeaderRowData, isValidHeaderName} from './headerRowData.ts';
import {type HeaderSectionData, highlightRows, type RevealTarget, renderRows, toSortedRows} from './headerSections.ts';

const UIStrings = {
  addHeader: 'Add header',
  toEmbedThisFrameInYourDocument:
    'To embed this frame in your document, the response needs to enable the cross-origin embedder policy by specifying the following response header:',
  toUseThisResourceFromADifferentOrigin:
    'To use this resource from a different origin, the server needs to specify a cross-origin resource policy in the response headers:',
  chooseThisOptionIfTheResourceAnd:
    'Choose this option if the resource and the document are served from the same site.',
  onlyChooseThisOptionIfAn:
    'Only choose this option if an arbitrary website including this resource does not impose a security risk.',
  thisDocumentWasBlockedFrom:
    'The document was blocked from loading in a popup opened by a sandboxed iframe because this document specified a cross-origin opener policy.',
  toUseThisResourceFromADifferentSite:
    'To use this resource from a different site, the server may relax the cross-origin resource policy response header:',
  toUseThisResourceFromADifferentOriginRelax:
    'To use this resource from a different origin, the server may relax the cross-origin resource policy response header:',
} as const;
const str_ = i18n.registerUIStrings('panels/network/components/ResponseHeaderSection', UIStrings);
/**
 * Returns a function that looks up the text when called. The tables below are built while the
 * module loads, so they hold such functions instead of finished texts.
 */
const i18nLazyString = i18n.getLazilyComputedLocalizedString.bind(undefined, str_);

const ISSUES_OPENED_FROM_HEADERS = 1;
const ISOLATION_EXPLAINED = {url: 'https://developer.mozilla.org/docs/Web/API/Window/crossOriginIsolated'};

/**
 * This snippet and the next are shared by several entries below. A resource blocked as not
 * same-site is offered crossOrigin alone, since same-site would still exclude the embedding
 * document.
 */
const sameSite = {
  codeSnippet: 'Cross-Origin-Resource-Policy: same-site',
  comment: i18nLazyString(UIStrings.chooseThisOptionIfTheResourceAnd),
};
const crossOrigin = {
  codeSnippet: 'Cross-Origin-Resource-Policy: cross-origin',
  comment: i18nLazyString(UIStrings.onlyChooseThisOptionIfAn),
};

/** The header that caused the browser to block a response, by the reported reason. */
const BLOCKING_HEADERS: Readonly<Record<string, HeaderRowData>> = {
  'coep-frame-resource-needs-coep-header': {
    name: 'cross-origin-embedder-policy',
    value: null,
    blockedDetails: {
      explanation: i18nLazyString(UIStrings.toEmbedThisFrameInYourDocument),
      examples: [{codeSnippet: 'Cross-Origin-Embedder-Policy: require-corp'}],
      link: ISOLATION_EXPLAINED,
    },
  },
  'corp-not-same-origin-after-defaulted-to-same-origin-by-coep': {
    name: 'cross-origin-resource-policy',
    value: null,
    blockedDetails: {
      explanation: i18nLazyString(UIStrings.toUseThisResourceFromADifferentOrigin),
      examples: [sameSite, crossOrigin],
      link: ISOLATION_EXPLAINED,
    },
  },
  'coop-sandboxed-iframe-cannot-navigate-to-coop-page': {
    name: 'cross-origin-opener-policy',
    value: null,
    blockedDetails: {
      explanation: i18nLazyString(UIStrings.thisDocumentWasBlockedFrom),
      examples: [],
      link: ISOLATION_EXPLAINED,
    },
  },
  'corp-not-same-site': {
    name: 'cross-origin-resource-policy',
    value: null,
    headerValueIncorrect: true,
    blockedDetails: {
      explanation: i18nLazyString(UIStrings.toUseThisResourceFromADifferentSite),
      examples: [crossOrigin],
      link: null,
    },
  },
  'corp-not-same-origin': {
    name: 'cross-origin-resource-policy',
    value: null,
    headerValueIncorrect: true,
    blockedDetails: {
      explanation: i18nLazyString(UIStrings.toUseThisResourceFromADifferentOriginRelax),
      examples: [sameSite, crossOrigin],
      link: null,
    },
  },
};

/** The key under which a request stores its edited rows while another request is selected. */
export const RESPONSE_HEADER_SECTION_DATA_KEY = 'ResponseHeaderSection';

/** The response headers with their problems. Edits are saved in the ".headers" file of the overrides folder. */
export class ResponseHeaderSection extends HTMLElement {
  #request!: NetworkRequest;
  /**
   * The rows as built by the data setter, without the user's edits. #rows merges them with #edited
   * by index, so neither list may be reordered or shortened on its own.
   */
  #received: HeaderRowData[] = [];
  /** The edited state of each received header, followed by the added ones. */
  #edited: HeaderRowData[] = [];
  #editState: HeaderEditState = HeaderEditState.Never;
  #file: UISourceCode | null = null;
  /**
   * The number of the latest #load call. A call that finds another number after its await has been
   * overtaken and gives up.
   */
  #loads = 0;

  /**
   * The annotating steps run in a fixed order. explainBlocking comes last because it may insert a
   * row whose value is null, which markOverrides would compare as the text "null" and flag as an
   * override. The fields are assigned before #startAfresh, which reads all three of them.
   */
  set data({request, toReveal}: HeaderSectionData) {
    const rows = toResponseRows(request.sortedResponseHeaders, toReveal);
    explainRefusedCookies(rows, request);
    markOverrides(rows, request.originalResponseHeaders);
    explainBlocking(rows, request);
    this.#received = rows;

    const canOverride = areOverridesOffered() && !isForbiddenNetworkUrl(request.url());
    const file = canOverride ? NetworkPersistenceManager.instance().getHeadersUISourceCodeFromUrl(request.url()) : null;
    // When the same file is read again, the fields keep what the user is typing.
    if (request !== this.#request || file !== this.#file || !file) {
      // Off lasts until #load has read the file and the setting. Where overriding isn't possible
      // there is no file, #load returns early and Never stays.
      this.#editState = canOverride ? HeaderEditState.Off : HeaderEditState.Never;
    }
    this.#request = request;
    this.#file = file;
    // Stored rows are used only if there is a file that the edits belong to. Otherwise
    // #startAfresh rebuilds them from #received.
    this.#edited =
      (file && request.getAssociatedData<HeaderRowData[]>(RESPONSE_HEADER_SECTION_DATA_KEY)) || this.#startAfresh();
    void this.#load(file);
    this.#render();
  }

  /**
   * Discards the edits and starts from the received names and values, remembering each value as
   * the original. With a file, the array handed to the request is the same one that becomes
   * #edited and that later edits change in place; without a file, rows stored earlier are removed.
   */
  #startAfresh(): HeaderRowData[] {
    const rows = this.#received.map(({name, value}) => ({name, value, originalValue: value}));
    if (this.#file) {
      this.#request.setAssociatedData(RESPONSE_HEADER_SECTION_DATA_KEY, rows);
    } else {
      this.#request.deleteAssociatedData(RESPONSE_HEADER_SECTION_DATA_KEY);
    }
    return rows;
  }

  async #load(file: UISourceCode | null): Promise<void> {
    // The number rises for a null file too, so selecting a request without a file also cancels the
    // pending load of the previous one.
    const load = ++this.#loads;
    const content = await file?.requestContentData();
    if (!file || !content || load !== this.#loads) {
      return;
    }
    // The working copy is parsed, so unsaved changes in the file count as well. Content that fails
    // to load or parse makes this falsy.
    const isReadable = !ContentData.isError(content) && parseHeaderOverrides(file.workingCopy(), file.url());
    const isEnabled = moduleSetting<boolean>('persistence-network-overrides-enabled').get();
    this.#editState = isReadable && isEnabled ? HeaderEditState.On : HeaderEditState.Off;
    // Edited rows can't be matched with a file that isn't readable, so they are reset as well as
    // locked.
    if (!isReadable) {
      this.#edited = this.#startAfresh();
    }
    this.#render();
  }

  /**
   * Later spreads win: #received contributes the annotations, #edited the current name and value,
   * and the edit state is set last on each row. An added row has no counterpart in #received, and
   * spreading undefined adds nothing. The results are new objects, so changing them doesn't alter
   * either list.
   */
  #rows(): HeaderRowData[] {
    return this.#edited.map((edited, index) => ({
      ...this.#received[index],
      ...edited,
      valueEditable: this.#editState,
      isResponseHeader: true,
    }));
  }

  #render(): void {
    const jslog = `${VisualLogging.item('response-header')}`;
    const rows = this.#rows().map(
      (header, index) => html`<rorezuvu-header-section-row
        .data=${{header}}
        data-index=${index}
        jslog=${jslog}
        @headeredited=${(event: HeaderEditedEvent) => this.#headerEdited(index, event)}
        @headerremoved=${() => this.#headerRemoved(index)}
        @enableheaderediting=${this.#enableEditing}
      ></rorezuvu-header-section-row>`,
    );
    const button = {variant: 'outlined', size: 'SMALL', iconName: 'plus', jslogContext: 'add-header'};
    const addButton =
      this.#editState === HeaderEditState.On
        ? html`<rorezuvu-button class="add-header" .data=${button} @click=${this.#addHeader}
            >${i18nLazyString(UIStrings.addHeader)()}</rorezuvu-button
          >`
        : nothing;
    // Lit calls listeners with the host as their receiver. #enableEditing and #addHeader are
    // passed unbound and would otherwise run with the clicked element as this, where access to
    // private members throws.
    render(html`${rows}${addButton}`, this, {host: this});
  }

  /** Edits the file. `applyTo` is the name of this request in it. */
  #editFile(edit: (rules: HeaderOverride[], applyTo: string) => void): void {
    if (this.#file) {
      const applyTo = NetworkPersistenceManager.instance().headerRuleNameFor(this.#request.url());
      editHeaderFile(this.#file, rules => edit(rules, applyTo));
    }
  }

  #write(index: number, name: string, value: string): void {
    const request = this.#request;
    // Before the first edit, the headers as received become the originals that markOverrides
    // compares with from then on. Each one is copied so that later changes to the header objects
    // don't reach the originals.
    if (!request.originalResponseHeaders.length) {
      request.originalResponseHeaders = request.sortedResponseHeaders.map(header => ({...header}));
    }
    // Copied before Object.assign changes the row in place, because writeOverride needs the old
    // name and value beside the new ones. For the same reason #rows is called only after the
    // assignment.
    const previous = {...this.#edited[index]};
    Object.assign(this.#edited[index], {name, value});
    const rows = this.#rows();
    this.#editFile((rules, applyTo) => writeOverride(rules, applyTo, previous, rows[index], rows));
  }

  #headerEdited(index: number, {headerName, headerValue}: HeaderEditedEvent): void {
    // An invalid name changes neither #edited nor the file, so the row's last valid name remains
    // the one to replace or remove.
    if (isValidHeaderName(headerName)) {
      this.#write(index, headerName, headerValue);
      userMetrics.actionTaken(Action.HeaderOverrideHeaderEdited);
    }
  }

  #headerRemoved(index: number): void {
    // The row may show a rejected name; the file contains the last valid one.
    const row = this.#edited[index];
    const header = {name: row.name, value: row.value ?? ''};
    this.#editFile((rules, applyTo) => removeOverride(rules, applyTo, header));
    // The row is flagged and not spliced out. Removing index 2 would shift the edited row 3 onto
    // the received row 2, and #rows would mix the annotations of two headers.
    row.isDeleted = true;
    this.#render();
    userMetrics.actionTaken(Action.HeaderOverrideHeaderRemoved);
  }

  #addHeader(): void {
    const row = {name: 'header-name', value: 'header value', isOverride: true, nameEditable: true};
    // push returns the new length, so with five rows it gives 6 and the new row has index 5.
    // #write then saves the placeholder name and value at once.
    this.#write(this.#edited.push(row) - 1, row.name, row.value);
    this.#render();
    // The new element exists only after #render. The button has another tag name, so the last row
    // still matches last-of-type.
    this.querySelector<HTMLElement>('rorezuvu-header-section-row:last-of-type')?.focus();
    userMetrics.actionTaken(Action.HeaderOverrideHeaderAdded);
  }

  /** The Headers tab updates the data once the file exists and overrides are enabled. */
  #enableEditing(): void {
    userMetrics.actionTaken(Action.HeaderOverrideEnableEditingClicked);
    void enableHeaderOverrides(this.#request.url());
  }
}

/** The headers that the server sent ahead of its response. */
export class EarlyHintsHeaderSection extends HTMLElement {
  /**
   * These rows skip the cookie, override and blocking steps, and edits to them aren't handled
   * here.
   */
  set data({request, toReveal}: HeaderSectionData) {
    render(renderRows(toResponseRows(request.earlyHintsHeaders, toReveal)), this);
  }
}

/**
 * Replaces each whitespace character, line breaks included, with a blank. Header values and cookie
 * lines both pass through it, so they can be compared as equal texts.
 */
const withBlanks = (text: string): string => text.replace(/\s/g, ' ');

/**
 * Copies name and value into new rows, so annotations never land on the request's own headers. A
 * reveal target for another section is passed on as undefined.
 */
function toResponseRows(headers: readonly NameValue[], toReveal?: RevealTarget): HeaderRowData[] {
  const rows = toSortedRows(headers.map(({name, value}) => ({name, value: withBlanks(value)})));
  highlightRows(rows, toReveal?.section === 'Response' ? toReveal : undefined);
  return rows;
}

function explainRefusedCookies(rows: readonly HeaderRowData[], request: NetworkRequest): void {
  // Keyed by the whole cookie line, in the same normalized form as the row values. If two refused
  // cookies have identical lines, the later reasons apply to both rows.
  const reasons = new Map(
    request.blockedResponseCookies().map(({cookieLine, blockedReasons}) => [withBlanks(cookieLine), blockedReasons]),
  );
  for (const row of rows) {
    if (row.name === 'set-cookie' && row.value) {
      row.setCookieBlockedReasons = reasons.get(row.value);
    }
  }
}

/** Headers with the same name are compared as one value, except for cookies. */
function markOverrides(rows: readonly HeaderRowData[], originalHeaders: readonly NameValue[]): void {
  // Without originals there is nothing to compare with, and each header would look overridden.
  if (!originalHeaders.length) {
    return;
  }
  const originalRows = toResponseRows(originalHeaders);
  const originalCookies = new Set(originalRows.filter(({name}) => name === 'set-cookie').map(({value}) => value));
  const originalValues = joinValues(originalRows);
  const values = joinValues(rows);
  for (const row of rows) {
    // If vary was sent as "a" and "b" and is now "a" and "c", "a, b" differs from "a, c" and both
    // vary rows are marked. A name missing from the originals yields undefined and is marked too.
    // Cookies are looked up one by one, so changing one doesn't mark the others.
    row.isOverride =
      row.name === 'set-cookie'
        ? !originalCookies.has(row.value)
        : originalValues.get(row.name) !== values.get(row.name);
  }
}

/**
 * Joins in row order, so the same values in another order give a different text. The check for
 * undefined keeps an empty earlier value: "" and then "b" give ", b".
 */
function joinValues(rows: readonly HeaderRowData[]): Map<string, string> {
  const joined = new Map<string, string>();
  for (const {name, value} of rows) {
    const earlier = joined.get(name);
    joined.set(name, earlier === undefined ? `${value}` : `${earlier}, ${value}`);
  }
  return joined;
}

function explainBlocking(rows: HeaderRowData[], request: NetworkRequest): void {
  const known = BLOCKING_HEADERS[request.blockedReason() ?? ''];
  if (!known) {
    return;
  }
  // The table entry is shared by all requests. Copying it and its details keeps the reveal
  // callback, which is bound to this request, out of the table.
  const blocking = {...known};
  if (known.blockedDetails && RelatedIssue.hasIssueOfCategory(request, 'CrossOriginEmbedderPolicy')) {
    const reveal = (): void => {
      userMetrics.issuesPanelOpenedFrom(ISSUES_OPENED_FROM_HEADERS);
      void RelatedIssue.reveal(request, 'CrossOriginEmbedderPolicy');
    };
    blocking.blockedDetails = {...known.blockedDetails, reveal};
  }
  // Relies on the rows being sorted by name. With age, date and vary, cross-origin-resource-policy
  // finds date at index 1 and is inserted before it; -1 means that every name sorts earlier and
  // the row goes to the end.
  const index = rows.findIndex(({name}) => name >= blocking.name);
  if (rows[index]?.name === blocking.name) {
    // The row is spread last so that its real value replaces the null of the table entry, while
    // the explanation is kept. With several rows of this name, only the first gets it.
    rows[index] = {...blocking, ...rows[index]};
  } else {
    rows.splice(index === -1 ? rows.length : index, 0, {...blocking, headerNotSet: true});
  }
}

customElements.define('rorezuvu-response-header-section', ResponseHeaderSection);
customElements.define('rorezuvu-early-hints-header-section', EarlyHintsHeaderSection);

/**
 * Lets typed DOM calls such as querySelector return these classes for the two tag names.
 */
declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-response-header-section': ResponseHeaderSection;
    'rorezuvu-early-hints-header-section': EarlyHintsHeaderSection;
  }
}
