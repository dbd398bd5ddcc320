/*
 * Lays out what a request sent as a tree with three sections: the query string, the form
 * parameters, and a JSON or plain text body. Showing the view refreshes the query string and the
 * post data, and changed request headers refresh the post data again. For parameters and JSON, a
 * refresh puts a new `render` closure on the section, and the header buttons just flip a flag and
 * call that closure. Whether a section shows its source is remembered per section, while URL
 * decoding is one flag shared by both parameter lists. The form data and request payload sections
 * are not visible together.
 */
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {NameValue, NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import objectPropertiesSectionStyles from '#ui/legacy/components/object_ui/objectPropertiesSection.css?inline';
import objectValueStyles from '#ui/legacy/components/object_ui/objectValue.css?inline';
import {RootElement} from '#ui/legacy/components/object_ui/RootElement.ts';
import {parseLongJSON} from '#ui/legacy/components/source_frame/parseLongJSON.ts';
import {createTextButton} from '#ui/legacy/controls/UIUtils.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import {type TreeOutline, TreeOutlineInShadow} from '#ui/legacy/tree/TreeOutline.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import payloadTreeStyles from './requestPayloadTree.css?inline';
import styles from './requestPayloadView.css?inline';

const UIStrings = {
  queryStringParameters: 'Query String Parameters',
  formData: 'Form Data',
  requestPayload: 'Request Payload',
  unableToDecodeValue: '(unable to decode value)',
  empty: '(empty)',
  copyValue: 'Copy value',
  copy: 'Copy',
  showMore: 'Show more',
  viewSource: 'View source',
  viewParsed: 'View parsed',
  viewUrlEncoded: 'View URL-encoded',
  viewDecoded: 'View decoded',
} as const;
const str_ = i18n.registerUIStrings('panels/network/RequestPayloadView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Longest piece of source text put into the page at first, in UTF-16 code units. The rest waits
 * for the "Show more" button.
 */
const SHOWN_SOURCE_LENGTH = 3000;

/** Sections that show their source text. */
const sourceSections = new WeakSet<Category>();

/** An action of a section, shown as a button in its header and as a menu item. */
interface HeaderAction {
  label: string;
  buttonContext: string;
  menuContext: string;
  run: () => void;
}

/** The payload of a request: its query parameters, and the form data, JSON or text that it sent. */
export class RequestPayloadView extends VBox {
  readonly #request: NetworkRequest;
  /**
   * Shared by the query string and the form data, so switching it in one section has to render
   * both.
   */
  #decodesParameters: boolean;
  readonly #queryStringCategory: Category;
  readonly #formDataCategory: Category;
  readonly #requestPayloadCategory: Category;
  /** Identifies the latest refresh. Older ones that still wait for post data are dropped. */
  #refreshVersion = 0;

  constructor(request: NetworkRequest) {
    super();
    this.registerRequiredCSS(styles);
    this.element.classList.add('request-payload-view');
    this.element.setAttribute('jslog', `${VisualLogging.pane('payload').track({resize: true})}`);
    this.#request = request;
    const contentType = request.requestContentType();
    // Decoding starts switched on if there is no content type or the body is URL-encoded.
    // "application/x-www-form-urlencoded; charset=UTF-8" matches, while "multipart/form-data;
    // boundary=x" does not, since its values are not percent-encoded.
    this.#decodesParameters = !contentType || /^application\/x-www-form-urlencoded\s*(;.*)?$/i.test(contentType);

    const tree = new TreeOutlineInShadow();
    tree.registerRequiredCSS(objectValueStyles, objectPropertiesSectionStyles, payloadTreeStyles);
    tree.element.classList.add('request-payload-tree');
    tree.makeDense();
    tree.setShowSelectionOnKeyboardFocus(true);
    this.element.append(tree.element);
    // Each section appends itself to the tree in its constructor, so the order of these three
    // lines is the order on screen.
    this.#queryStringCategory = new Category(tree, 'query-string');
    this.#formDataCategory = new Category(tree, 'form-data');
    this.#requestPayloadCategory = new Category(tree, 'request-payload', i18nString(UIStrings.requestPayload));
  }

  override wasShown(): void {
    super.wasShown();
    // The same function and receiver must be passed in `willHide`, or the listener would outlive
    // the time the view is shown.
    this.#request.addEventListener('RequestHeadersChanged', this.refreshFormData, this);
    this.refreshQueryString();
    void this.refreshFormData();
  }

  override willHide(): void {
    this.#request.removeEventListener('RequestHeadersChanged', this.refreshFormData, this);
    super.willHide();
  }

  /** Creates the element for a parameter's name or value. */
  static formatParameter(value: string, className: string, decodes: boolean): HTMLElement {
    const element = document.createElement('div');
    element.className = className;
    let text = value;
    if (decodes) {
      try {
        // A plus sign means a space in form encoding and has to be replaced before decoding.
        // "a+b%2Bc" becomes "a b%2Bc" and then "a b+c"; in the opposite order the encoded plus
        // would turn into a space as well.
        text = decodeURIComponent(value.replaceAll('+', ' '));
      } catch {
        // `decodeURIComponent` throws on malformed sequences such as "%zz". The message replaces
        // the text of this one name or value, and the others still decode.
        text = i18nString(UIStrings.unableToDecodeValue);
        element.classList.add('payload-decode-error');
      }
    }
    element.classList.toggle('empty-value', !text);
    element.textContent = text;
    return element;
  }

  // ---- What is shown

  refreshQueryString(): void {
    const parameters = this.#request.queryParameters;
    // Only a missing list hides the section. An empty one is still shown, with a count of 0.
    this.#queryStringCategory.hidden = !parameters;
    if (parameters) {
      const source = this.#request.queryString() ?? '';
      this.refreshParams(i18nString(UIStrings.queryStringParameters), parameters, source, this.#queryStringCategory);
    }
  }

  /**
   * Loads the post data, decides between form, JSON and text, and then updates both body sections
   * in one go. Nothing on screen changes before the last await, so a refresh that has been
   * overtaken leaves no trace.
   */
  async refreshFormData(): Promise<void> {
    const version = ++this.#refreshVersion;
    const postData = await this.#request.requestFormData();
    const parameters = postData ? await this.#request.formParameters() : null;
    const isForm = Boolean(parameters?.length);
    // JSON is tried only when no form parameters were found. The result is an object around the
    // value, so a body of `null`, `0` or `false` still counts as parsed JSON in the test below.
    const json = postData && !isForm ? await parseJSON(postData) : null;
    // Calls can overlap, for example when headers change while post data is loading. If call 1 is
    // still waiting when call 2 raises the version to 2, call 1 stops here, whichever of them
    // finishes first.
    if (version !== this.#refreshVersion) {
      return;
    }
    // Both flags are set before the early return, so a request without post data hides both
    // sections.
    this.#formDataCategory.hidden = !isForm;
    this.#requestPayloadCategory.hidden = !postData || isForm;
    if (!postData) {
      return;
    }
    if (parameters && isForm) {
      this.refreshParams(i18nString(UIStrings.formData), parameters, postData, this.#formDataCategory);
    } else if (json) {
      this.refreshRequestJSONPayload(json.value, postData);
    } else {
      this.#requestPayloadCategory.setHeader(i18nString(UIStrings.requestPayload));
      this.populateTreeElementWithSourceText(this.#requestPayloadCategory, postData);
    }
  }

  /**
   * The flag has to change before rendering, because both the texts and the label of the toggle
   * are derived from it. A section that has not been filled yet still has the empty default
   * `render`, so the call does nothing there.
   */
  toggleURLDecoding(): void {
    this.#decodesParameters = !this.#decodesParameters;
    this.#queryStringCategory.render();
    this.#formDataCategory.render();
  }

  // ---- Lists of parameters

  refreshParams(title: string, parameters: readonly NameValue[], sourceText: string, category: Category): void {
    // The closure holds the latest parameters and source text. The toggles can therefore render
    // again without asking the request, and the next refresh replaces the closure along with its
    // data.
    category.render = () => {
      category.removeChildren();
      // Created anew on each render, because its label and effect are fixed from the form that is
      // showing at that moment.
      const viewSource = this.createViewSourceToggle(category);
      if (sourceSections.has(category)) {
        category.setHeader(title, parameters.length, [viewSource]);
        this.populateTreeElementWithSourceText(category, sourceText);
      } else {
        // The decoding toggle is offered for the parsed list only, as the source text is shown
        // without decoding.
        category.setHeader(title, parameters.length, [viewSource, this.#createDecodingToggle()]);
        this.appendParamsParsed(parameters, category);
      }
    };
    category.render();
  }

  appendParamsParsed(parameters: readonly NameValue[], category: Category): void {
    for (const {name, value} of parameters) {
      const entry = document.createElement('div');
      entry.className = 'payload-entry';
      if (name) {
        entry.append(
          RequestPayloadView.formatParameter(name, 'payload-name', this.#decodesParameters),
          RequestPayloadView.formatParameter(value, 'payload-value source-code', this.#decodesParameters),
        );
      } else {
        // The placeholder is a translated label and not payload data, so it must not go through
        // decoding, which would alter any plus or percent sign in it.
        const empty = RequestPayloadView.formatParameter(i18nString(UIStrings.empty), 'empty-request-payload', false);
        entry.append(empty);
      }
      const leaf = category.createLeaf();
      leaf.title = entry;
      // The untranslated string is passed on, since the handler translates it when it opens the
      // menu. The value is decoded only when the item is chosen.
      this.addEntryContextMenuHandler(leaf, UIStrings.copyValue, 'copy-value', () => decodePercents(value));
    }
  }

  createViewSourceToggle(category: Category): HeaderAction {
    // Captured once, so the label and `run` agree on the direction. Running the action renders the
    // section, which replaces this object with one for the other direction.
    const isSource = sourceSections.has(category);
    return {
      label: i18nString(isSource ? UIStrings.viewParsed : UIStrings.viewSource),
      buttonContext: 'source-parse',
      menuContext: isSource ? 'view-parsed' : 'view-source',
      run: () => {
        if (isSource) {
          sourceSections.delete(category);
        } else {
          sourceSections.add(category);
        }
        category.render();
      },
    };
  }

  #createDecodingToggle(): HeaderAction {
    return {
      label: i18nString(this.#decodesParameters ? UIStrings.viewUrlEncoded : UIStrings.viewDecoded),
      buttonContext: 'decode-encode',
      menuContext: 'toggle-url-decoding',
      run: () => this.toggleURLDecoding(),
    };
  }

  // ---- Other payloads

  refreshRequestJSONPayload(value: unknown, sourceText: string): void {
    const category = this.#requestPayloadCategory;
    // Same scheme as in `refreshParams`: the closure keeps the parsed value and the source, so
    // switching between them needs no second parse.
    category.render = () => {
      category.removeChildren();
      category.setHeader(i18nString(UIStrings.requestPayload), undefined, [this.createViewSourceToggle(category)]);
      const isSource = sourceSections.has(category);
      // The list element outlives its children, so the classes for the object tree have to be
      // taken off again for the source form. There the entry brings its own `source-code` class.
      category.childrenListElement.classList.toggle('object-properties-section', !isSource);
      category.childrenListElement.classList.toggle('source-code', !isSource);
      if (isSource) {
        this.populateTreeElementWithSourceText(category, sourceText);
      } else {
        this.appendJSONPayloadParsed(value, category);
      }
    };
    category.render();
  }

  appendJSONPayloadParsed(value: unknown, category: Category): void {
    const object = RemoteObject.fromLocalObject(value);
    const root = new RootElement(object);
    root.title = object.description ?? '';
    category.appendChild(root);
    // A primitive such as `42` is a valid JSON body but has nothing to unfold, so its root loses
    // the expand arrow.
    if (object.hasChildren) {
      root.expand();
    } else {
      root.setExpandable(false);
    }
  }

  populateTreeElementWithSourceText(category: Category, text: string): void {
    // Needed when `refreshFormData` calls this directly for plain text: a repeated refresh would
    // otherwise add a second copy. Callers that render have already cleared the section.
    category.removeChildren();
    const trimmed = text.trim();
    const entry = document.createElement('div');
    entry.className = 'payload-value source-code';
    entry.textContent = trimmed.slice(0, SHOWN_SOURCE_LENGTH);
    const leaf = category.createLeaf();
    leaf.title = entry;
    // Copies the whole trimmed text, even while only its beginning is shown.
    this.addEntryContextMenuHandler(leaf, UIStrings.copy, 'copy-payload', () => trimmed);
    // With 3000 characters there is no button; with 3001 the first 3000 are shown, followed by the
    // button.
    if (trimmed.length > SHOWN_SOURCE_LENGTH) {
      const button = createTextButton(
        i18nString(UIStrings.showMore),
        event => {
          event.consume();
          // Replacing the text also removes the button, which is a child of the same element.
          entry.textContent = trimmed;
        },
        {className: 'request-payload-show-more-button', jslogContext: 'show-more'},
      );
      // Must come after `textContent` is set, as that assignment drops all children.
      entry.append(button);
    }
  }

  addEntryContextMenuHandler(entry: TreeElement, menuItem: string, jslogContext: string, getValue: () => string): void {
    entry.listItemElement.addEventListener('contextmenu', event => {
      event.consume(true);
      const contextMenu = new ContextMenu(event);
      const copy = () => {
        userMetrics.actionTaken(Action.NetworkPanelCopyValue);
        void InspectorFrontendHostInstance.copyText(getValue());
      };
      contextMenu.clipboardSection().appendItem(i18nString(menuItem), copy, {jslogContext});
      void contextMenu.show();
    });
  }
}

/** A section of the payload. All requests share its expanded state. */
export class Category extends TreeElement {
  override toggleOnClick = true;
  /** Renders the content in the chosen form. */
  render: () => void = () => {};
  readonly #expandedSetting: Setting<boolean>;
  #actions: readonly HeaderAction[] = [];

  constructor(tree: TreeOutline, id: string, title = '') {
    super(title, true);
    // Stays hidden until a refresh finds something to show in it.
    this.hidden = true;
    // The key holds the section's id and nothing of the request, for example
    // `request-info-form-data-category-expanded`. Sections start expanded until the user folds
    // one.
    this.#expandedSetting = Settings.instance().createSetting(`request-info-${id}-category-expanded`, true);
    this.expanded = this.#expandedSetting.get();
    this.listItemElement.classList.add('payload-category');
    this.listItemElement.setAttribute('jslog', `${VisualLogging.section().context(id)}`);
    this.listItemElement.addEventListener('contextmenu', event => this.#showMenu(event));
    tree.appendChild(this);
  }

  createLeaf(): TreeElement {
    const leaf = new TreeElement();
    this.appendChild(leaf);
    return leaf;
  }

  override onexpand(): void {
    this.#expandedSetting.set(true);
  }

  override oncollapse(): void {
    this.#expandedSetting.set(false);
  }

  /** The count is shown while the section is collapsed, the actions while it is expanded. */
  setHeader(title: string, count?: number, actions: readonly HeaderAction[] = []): void {
    // Replacing the title removes the old buttons, and keyboard focus with them. The position of
    // the focused button is therefore looked up first, while the old actions and buttons still
    // match.
    const focused = this.#actions.findIndex((_, index) => this.#buttons()[index]?.hasFocus());
    this.#actions = actions;
    const header = document.createElement('span');
    header.className = 'payload-header';
    header.createChild('span', 'payload-title').textContent = title;
    // Compares with undefined so that a count of 0 is displayed too.
    if (count !== undefined) {
      header.createChild('span', 'payload-count').textContent = `\u00A0(${count})`;
    }
    for (const {label, buttonContext, run} of actions) {
      const onClick = (event: Event) => {
        // The header toggles the section on click, so the event is stopped here to keep a button
        // press from folding it.
        event.consume();
        run();
      };
      const options = {className: 'payload-toggle', jslogContext: buttonContext, variant: 'text'} as const;
      header.append(createTextButton(label, onClick, options));
    }
    this.title = header;
    // If no button had focus, the index is -1, the lookup gives undefined and nothing is focused.
    this.#buttons()[focused]?.focus();
  }

  #buttons(): HTMLElement[] {
    return [...this.listItemElement.querySelectorAll<HTMLElement>('.payload-toggle')];
  }

  #showMenu(event: Event): void {
    // Mirrors the header, whose actions belong to the expanded state. The event is left unconsumed
    // here, so it can be handled elsewhere.
    if (!this.expanded || !this.#actions.length) {
      return;
    }
    event.consume(true);
    const contextMenu = new ContextMenu(event);
    for (const {label, menuContext, run} of this.#actions) {
      contextMenu.newSection().appendItem(label, run, {jslogContext: menuContext});
    }
    void contextMenu.show();
  }
}

async function parseJSON(text: string): Promise<{value: unknown} | null> {
  try {
    // The await has to stay inside the try block. A returned promise that rejects would bypass the
    // catch and fail in the caller.
    return {value: await parseLongJSON(text)};
  } catch {
    return null;
  }
}

/** Decodes the value, or returns it unchanged if it is wrongly encoded. */
function decodePercents(value: string): string {
  try {
    return decodeURIComponent(value);
  } catch {
    return value;
  }
}
