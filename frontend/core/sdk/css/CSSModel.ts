/*
 * Mirrors the style sheets of one target and carries requests about node styles to the protocol's
 * CSS domain. Backend announcements come in through the registered CSSDispatcher, update the
 * header, URL and font maps held here, and leave as events. Edits go the other way: they run
 * through the shared DOMModelUndoStack, and those made to a sheet by id end in a StyleSheetChanged
 * event once accepted. Matched, inline and animated styles are requested only after the pending
 * enable call has settled. Suspending the model or leaving the page empties the maps, and later
 * announcements fill them again.
 */
import {Throttler} from '#core/common/async/Throttler.ts';
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {Action, userMetrics} from '#core/host/UserMetrics.ts';
import {DEFAULT_COMPARATOR} from '#core/platform/ArrayUtilities.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type {CSSApi} from '#core/protocol_client/ProtocolProxyApi.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {hostConfig} from '#core/root/Runtime.ts';
import {DOMModelUndoStack, isAccepted} from '#core/sdk/dom/DOMModelUndoStack.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {DOMModel, ResourceTreeModel} from '#core/sdk/ids.ts';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {SourceMapManager} from '#core/sdk/source_maps/SourceMapManager.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import type {SerializedRange, TextRange} from '#models/text_utils/TextRange.ts';
import {ComputedStyleFetcher} from './ComputedStyleFetcher.ts';
import {CSSDispatcher} from './CSSDispatcher.ts';
import {CSSFontFace} from './CSSFontFace.ts';
import {CSSLocation} from './CSSLocation.ts';
import type {CSSMatchedStyles} from './CSSMatchedStyles.ts';
import type {CSSMedia} from './CSSMedia.ts';
import {CSSPropertyTracker} from './CSSPropertyTracker.ts';
import type {CSSStyleDeclaration} from './CSSStyleDeclaration.ts';
import type {CSSStyleRule} from './CSSStyleRule.ts';
import {CSSStyleSheetHeader} from './CSSStyleSheetHeader.ts';
import {StyleSheetEdit} from './StyleSheetEdit.ts';

type NodeId = Protocol.DOM.NodeId;

/** The names for scripts of the test harness. @public */
export const Events = Object.freeze({
  StyleSheetAdded: 'StyleSheetAdded',
  StyleSheetRemoved: 'StyleSheetRemoved',
  StyleSheetChanged: 'StyleSheetChanged',
  MediaQueryResultChanged: 'MediaQueryResultChanged',
  FontsUpdated: 'FontsUpdated',
  ComputedStyleUpdated: 'ComputedStyleUpdated',
  PseudoStateForced: 'PseudoStateForced',
  ModelWasEnabled: 'ModelWasEnabled',
  ModelDisposed: 'ModelDisposed',
});

/**
 * Maps each event name to the data its listeners receive. Names mapped to undefined are dispatched
 * without data, so their listeners have to ask the model for the new state.
 */
export interface EventTypes {
  StyleSheetAdded: CSSStyleSheetHeader;
  /**
   * The header has already left the model's maps when this is dispatched, so looking it up by id
   * finds nothing. Listeners must use the header they are given.
   */
  StyleSheetRemoved: CSSStyleSheetHeader;
  /** There is no edit when the page changed the sheet or its whole text was replaced. */
  StyleSheetChanged: {styleSheetId: string; edit?: StyleSheetEdit};
  MediaQueryResultChanged: undefined;
  FontsUpdated: undefined;
  ComputedStyleUpdated: {nodeId: NodeId};
  PseudoStateForced: {node: DOMNode; pseudoClass: string; enable: boolean};
  ModelWasEnabled: undefined;
  ModelDisposed: CSSModel;
}

/**
 * The style attribute's declarations, and those that come from presentational attributes, which
 * are null if the backend reports none.
 */
export interface InlineStylePair {
  inlineStyle: CSSStyleDeclaration;
  attributesStyle: CSSStyleDeclaration | null;
}

/**
 * Flags computed by getLayoutPropertiesFromComputedStyle() from a node's computed values alone.
 */
export interface LayoutProperties {
  isFlex: boolean;
  isGrid: boolean;
  isSubgrid: boolean;
  isContainer: boolean;
  hasScroll: boolean;
}

/**
 * Fields that the backend leaves out become null for the colours and an empty string for the font
 * values, so a reader must be ready for both.
 */
export interface ContrastInfo {
  backgroundColors: string[] | null;
  computedFontSize: string;
  computedFontWeight: string;
}

/**
 * Key of the node marker that holds the forced pseudo-classes as a string array. The marker is
 * removed instead of being left as an empty array.
 */
export const PseudoStateMarker = 'pseudo-state-marker';
/**
 * Spacing handed to the throttler that schedules the next request in #poll().
 */
const POLLING_INTERVAL = 1000;

/**
 * The style sheets of a target, the styles of its nodes, and all edits of them. Rules, declarations and the cascade
 * need a grammar and a property table, so their modules are imported with the first request that needs them.
 */
export class CSSModel extends SDKModel<EventTypes> {
  static readonly modelName = 'CSSModel';

  readonly agent: CSSApi;
  readonly #domModel: DOMModel;
  readonly #resourceTreeModel: ResourceTreeModel | null;
  readonly #sourceMapManager: SourceMapManager<CSSStyleSheetHeader>;
  readonly #computedStyles: ComputedStyleFetcher;
  /**
   * The source of truth for which sheets exist. #idsByURL is an index over it, so both have to
   * change together, as they do in styleSheetAdded(), styleSheetRemoved() and #reset().
   */
  readonly #headers = new Map<string, CSSStyleSheetHeader>();
  /** Sheet ids by resource URL and frame id. */
  readonly #idsByURL = new Map<string, Map<string, Set<string>>>();
  /**
   * Holds promises, not strings, so callers that ask while the first request is still running
   * share it. The key is the header object and not its id, so a sheet announced again after a
   * reset gets a fresh entry.
   */
  readonly #originalTexts = new WeakMap<CSSStyleSheetHeader, Promise<string | null>>();
  /**
   * Keyed by the font's `src`. A later report with the same `src` replaces the earlier one.
   */
  readonly #fontFaces = new Map<string, CSSFontFace>();
  readonly #pollingThrottler = new Throttler(POLLING_INTERVAL);
  readonly #listeners: EventDescriptor[];
  /**
   * The last node asked for and its pending or finished result. There is just one entry, replaced
   * when the node changes.
   */
  #cachedCascade: {node: DOMNode; styles: Promise<CSSMatchedStyles | null>} | null = null;
  #tracker: CSSPropertyTracker | null = null;
  /**
   * True while a takeComputedStyleUpdates request is unanswered. It keeps #poll() from sending a
   * second one.
   */
  #isPolling = false;
  #isEnabled = false;
  /** Settles when the page has loaded the texts of its sheets. Until then it refuses to report the styles of nodes. */
  #enabling?: Promise<unknown>;
  /**
   * Remembers that coverage was requested, because enable() has to start the tracking again after
   * a suspension.
   */
  #isCoverageOn = false;
  /**
   * Cached answer of colorScheme(). Undefined means that the page has to be asked, either for the
   * first time or after a media query result has changed.
   */
  #colorScheme?: 'dark' | 'light';

  constructor(target: Target) {
    super(target);
    this.#domModel = target.model(DOMModel) as DOMModel;
    this.#sourceMapManager = new SourceMapManager(target);
    this.agent = target.cssAgent();
    this.#computedStyles = new ComputedStyleFetcher(this.agent);
    this.#resourceTreeModel = target.model(ResourceTreeModel);
    // A restored page needs a full disable and enable cycle, which also empties the maps. Other
    // navigations only drop the old sheets here, as the new document's sheets are announced by
    // themselves. An activation drops nothing, because the page that becomes visible is the one
    // whose sheets may already have been announced.
    this.#resourceTreeModel?.addEventListener('PrimaryPageChanged', ({data: {frame, type}}) => {
      if (frame.backForwardCacheDetails.restoredFromCache) {
        // The sheets of a restored page are announced only when the domain is enabled again.
        void this.suspendModel().then(() => this.resumeModel());
      } else if (type !== 'Activation') {
        this.#reset();
      }
    });
    // The dispatcher is registered before the domain is enabled, because enabling makes the
    // backend announce the sheets that exist already. The source map manager must exist by then
    // too, since styleSheetAdded() uses it.
    target.registerCSSDispatcher(new CSSDispatcher(this));
    // A suspended target is left alone here. Its domain gets enabled when resumeModel() runs.
    if (!target.suspended()) {
      void this.enable();
    }
    const useSourceMaps = moduleSetting<boolean>('css-source-maps-enabled');
    this.#sourceMapManager.setEnabled(useSourceMaps.get());
    this.#listeners = [useSourceMaps.addChangeListener(() => this.#sourceMapManager.setEnabled(useSourceMaps.get()))];
  }

  /** Removes the last sourceURL comment if it is on a line of its own, but not on the first line. */
  static trimSourceURL(text: string): string {
    let index = text.lastIndexOf('/*# sourceURL=');
    if (index === -1) {
      index = text.lastIndexOf('/*@ sourceURL=');
    }
    // Without a line break before the comment, it is on the first line and the text is returned as
    // it is. The same -1 covers the case that no comment was found.
    const lineBreak = index === -1 ? -1 : text.lastIndexOf('\n', index);
    if (lineBreak === -1) {
      return text;
    }
    const [line] = text.slice(lineBreak + 1).split('\n', 1);
    const isComment = /^[ \t]*\/\*[#@] sourceURL=[ \t]*\S*[ \t]*\*\/[ \t]*$/.test(line);
    return isComment ? text.slice(0, lineBreak) + text.slice(lineBreak + 1 + line.length) : text;
  }

  static readableLayerName(name: string): string {
    return name || '<anonymous>';
  }

  getAgent(): CSSApi {
    return this.agent;
  }

  domModel(): DOMModel {
    return this.#domModel;
  }

  sourceMapManager(): SourceMapManager<CSSStyleSheetHeader> {
    return this.#sourceMapManager;
  }

  isEnabled(): boolean {
    return this.#isEnabled;
  }

  /**
   * Resolves at once if enabling was never started, so it is no proof that the domain is on.
   * isEnabled() tells that.
   */
  async whenEnabled(): Promise<void> {
    await this.#enabling;
  }

  async enable(): Promise<void> {
    // The promise is stored before it is awaited, so requests that arrive meanwhile can wait for
    // it. #isEnabled turns true only after the reply, and ModelWasEnabled comes last, when
    // coverage is running again too.
    this.#enabling = this.agent.invoke_enable();
    await this.#enabling;
    this.#isEnabled = true;
    if (this.#isCoverageOn) {
      await this.startCoverage();
    }
    this.dispatchEventToListeners('ModelWasEnabled');
  }

  override async suspendModel(): Promise<void> {
    // Cleared before the backend is asked, so the model doesn't count as enabled while the request
    // is under way. The maps are emptied only after the reply, which lets sheets reported up to
    // then be removed with the others.
    this.#isEnabled = false;
    await this.agent.invoke_disable();
    this.#reset();
  }

  override resumeModel(): Promise<void> {
    return this.enable();
  }

  override dispose(): void {
    // Only a running tracker needs the message that ends tracking, so without one nothing is sent.
    if (this.#tracker) {
      this.disableCSSPropertyTracker();
    }
    removeEventListeners(this.#listeners);
    this.dispatchEventToListeners('ModelDisposed', this);
  }

  #reset(): void {
    // The headers are copied before the maps are cleared. Listeners of StyleSheetRemoved therefore
    // see a model that is already empty, and not one with some of the old sheets left.
    const headers = this.styleSheetHeaders();
    this.#headers.clear();
    this.#idsByURL.clear();
    this.#fontFaces.clear();
    for (const header of headers) {
      this.#sourceMapManager.detachSourceMap(header);
      this.dispatchEventToListeners('StyleSheetRemoved', header);
    }
  }

  // Style sheets.

  styleSheetHeaderForId(id: string): CSSStyleSheetHeader | null {
    return this.#headers.get(id) ?? null;
  }

  styleSheetHeaders(): CSSStyleSheetHeader[] {
    return [...this.#headers.values()];
  }

  getAllStyleSheetHeaders(): Iterable<CSSStyleSheetHeader> {
    return this.#headers.values();
  }

  /** Sorted by URL and position. */
  allStyleSheets(): CSSStyleSheetHeader[] {
    return this.styleSheetHeaders().sort((a, b) => DEFAULT_COMPARATOR(a.sourceURL, b.sourceURL) || compareStarts(a, b));
  }

  /**
   * Joins the id sets of all frames that use this URL. An unknown URL gives an empty array.
   */
  getStyleSheetIdsForURL(url: string): string[] {
    return [...(this.#idsByURL.get(url)?.values() ?? [])].flatMap(ids => [...ids]);
  }

  headersForSourceURL(url: string): CSSStyleSheetHeader[] {
    return this.getStyleSheetIdsForURL(url).flatMap(id => this.#headers.get(id) ?? []);
  }

  /** There are several locations if frames share the resource. */
  createRawLocationsByURL(url: string, lineNumber: number, columnNumber = 0): CSSLocation[] {
    const position = {startLine: lineNumber, startColumn: columnNumber};
    // Several inline sheets can share the URL of their document, so the sheet that starts last at
    // or before the position is the candidate. The ids only break ties, to keep the order stable.
    const nearestFirst = this.headersForSourceURL(url)
      .filter(header => compareStarts(header, position) <= 0)
      .sort((a, b) => compareStarts(b, a) || b.id.localeCompare(a.id));
    return nearestFirst
      .filter(header => !compareStarts(header, nearestFirst[0]) && header.containsLocation(lineNumber, columnNumber))
      .map(header => new CSSLocation(header, lineNumber, columnNumber));
  }

  styleSheetAdded(payload: Protocol.CSS.CSSStyleSheetHeader): void {
    // A second header under the same id would replace the first without a StyleSheetRemoved event
    // for it.
    console.assert(!this.#headers.has(payload.styleSheetId), 'A style sheet was announced twice.');
    // A sheet that failed to load has no text, so its URL must not be treated as its source.
    const withoutSource = {
      hasSourceURL: false,
      isConstructed: true,
      isInline: false,
      isMutable: false,
      sourceURL: '',
      sourceMapURL: undefined,
    };
    // The replacement values are spread last, so they win over those of the payload. The frame id
    // and the sheet id stay as reported.
    const header = new CSSStyleSheetHeader(this, payload.loadingFailed ? {...payload, ...withoutSource} : payload);
    this.#headers.set(header.id, header);
    const idsByFrame = getWithDefault(this.#idsByURL, header.resourceURL(), () => new Map<string, Set<string>>());
    getWithDefault(idsByFrame, header.frameId, () => new Set<string>()).add(header.id);
    // The header is in both maps before a source map is attached or listeners hear of it, so they
    // can already look it up by id or URL.
    this.#sourceMapManager.attachSourceMap(header, header.sourceURL, header.sourceMapURL);
    this.dispatchEventToListeners('StyleSheetAdded', header);
  }

  styleSheetRemoved(id: string): void {
    const header = this.#headers.get(id);
    // After a navigation has reset the model, the page still reports the removal of the old document's sheets.
    if (!header) {
      return;
    }
    this.#headers.delete(id);
    const idsByFrame = this.#idsByURL.get(header.resourceURL());
    console.assert(Boolean(idsByFrame), 'No frameId to styleSheetId map is available for given style sheet URL.');
    const ids = idsByFrame?.get(header.frameId);
    ids?.delete(id);
    // Emptied sets and maps are removed from the inside out, so a URL or frame stays in the index
    // only while it has a sheet.
    if (!ids?.size) {
      idsByFrame?.delete(header.frameId);
    }
    if (!idsByFrame?.size) {
      this.#idsByURL.delete(header.resourceURL());
    }
    this.#originalTexts.delete(header);
    this.#sourceMapManager.detachSourceMap(header);
    this.dispatchEventToListeners('StyleSheetRemoved', header);
  }

  /**
   * Passes on an edit made through applyEdit(), or announces a change of unknown extent if `edit`
   * is left out. Nothing is stored here.
   */
  fireStyleSheetChanged(styleSheetId: string, edit?: StyleSheetEdit): void {
    this.dispatchEventToListeners('StyleSheetChanged', {styleSheetId, edit});
  }

  async getStyleSheetText(styleSheetId: string): Promise<string | null> {
    const {text} = await this.agent.invoke_getStyleSheetText({styleSheetId});
    // Only a missing text gives null. An empty sheet gives an empty string, so callers must not
    // test the result for truthiness to detect a failure.
    return text === undefined ? null : CSSModel.trimSourceURL(text);
  }

  /** The browser adds the changes of scripts and other inspectors to a sheet's text only when somebody asks for styles. */
  async updateTexts(): Promise<void> {
    const root = (await this.#domModel.requestDocument())?.documentElement;
    // The reply is ignored, as the request is made for its side effect on the texts. Node id 0 is
    // sent if the document has no root element, and an error reply does no harm to that purpose.
    await this.agent.invoke_getMatchedStylesForNode({nodeId: root?.id ?? 0});
  }

  /** The text before any edit made through this model; fetched once. */
  originalStyleSheetText(header: CSSStyleSheetHeader): Promise<string | null> {
    const text = this.#originalTexts.get(header) ?? this.getStyleSheetText(header.id);
    // Stored without waiting for the text. A null result is kept like any other, so a sheet whose
    // text couldn't be read isn't asked for again.
    this.#originalTexts.set(header, text);
    return text;
  }

  /**
   * Must be called before an edit is sent. Afterwards the first fetch would return the edited text
   * and keep it as the original.
   */
  async ensureOriginalStyleSheetText(id: string): Promise<string | null> {
    const header = this.#headers.get(id);
    return header ? this.originalStyleSheetText(header) : null;
  }

  /** The sheet for new rules in a frame, by default in the main frame. Created if there is none. */
  async requestViaInspectorStylesheet(ofFrame?: string | null): Promise<CSSStyleSheetHeader | null> {
    // An empty frame id falls back to the main frame too. Null is returned if that isn't known
    // yet.
    const frameId = ofFrame || this.#resourceTreeModel?.mainFrame?.id;
    if (!frameId) {
      return null;
    }
    try {
      const existing = this.styleSheetHeaders().find(header => header.frameId === frameId && header.isViaInspector());
      // The await inside the try block matters: without it, a rejection from
      // createInspectorStylesheet() would skip the catch and reach the caller, who expects null.
      return existing ?? (await this.createInspectorStylesheet(frameId));
    } catch (error) {
      console.error(error);
      return null;
    }
  }

  /** With `force`, creates a sheet even if the frame already has one. Throws the backend's error. */
  async createInspectorStylesheet(frameId: string, force = false): Promise<CSSStyleSheetHeader | null> {
    const response = await this.agent.invoke_createStyleSheet({frameId, force});
    if (response.getError()) {
      throw new Error(response.getError());
    }
    // The header is looked up and not built from the reply, so this depends on styleSheetAdded()
    // having registered the new sheet before. Otherwise the result is null.
    return this.styleSheetHeaderForId(response.styleSheetId);
  }

  // Edits. They are announced, and can be undone, only once the backend has confirmed them.

  /**
   * Announces the edit that `send` has made, if any. Nothing else is edited, undone or redone meanwhile. Consecutive minor
   * changes and the major one after them are one step to undo.
   */
  async applyEdit(
    styleSheetId: string,
    majorChange: boolean,
    send: () => Promise<StyleSheetEdit | null>,
  ): Promise<StyleSheetEdit | null> {
    try {
      // Fetching the original text is part of the queued step, so it can't slip behind this edit
      // or see another one half done.
      const sendInOrder = async () => {
        await this.ensureOriginalStyleSheetText(styleSheetId);
        return await send();
      };
      // A null from `send` means that the backend refused, and `Boolean` makes the stack treat it
      // so. The undo stack takes a minor flag, hence the negation.
      const edit = await DOMModelUndoStack.instance().edit(this.#domModel, !majorChange, sendInOrder, Boolean);
      if (edit) {
        this.fireStyleSheetChanged(styleSheetId, edit);
      }
      return edit;
    } catch (error) {
      console.error(error);
      return null;
    }
  }

  /** `send` returns the backend's description of the edited piece, or nothing if the backend refused the edit. */
  async #edit<Payload extends object>(
    styleSheetId: string,
    range: TextRange,
    text: string,
    majorChange: boolean,
    send: (place: {styleSheetId: string; range: SerializedRange}) => Promise<Payload | undefined>,
  ): Promise<Payload | null> {
    // Turns a backend reply into a StyleSheetEdit, with the range as it was before the edit. An
    // undefined payload becomes null, so a refused edit is neither announced nor recorded.
    const edit = await this.applyEdit(styleSheetId, majorChange, async () => {
      const payload = await send({styleSheetId, range: range.serializeToObject()});
      return payload ? new StyleSheetEdit(styleSheetId, range, text, payload, {isMinor: !majorChange}) : null;
    });
    // Hands back the payload that `send` returned, which lets addRule() build its result from it.
    // The cast holds because the edit was created above with that very payload.
    return edit && (edit.payload as Payload);
  }

  /** Edits the text in front of a block: a selector, a name, a key or a condition. */
  async #editPrelude(
    styleSheetId: string,
    range: TextRange,
    text: string,
    send: (place: {styleSheetId: string; range: SerializedRange}) => Promise<object | undefined>,
  ): Promise<boolean> {
    // Counted before the request is sent, so refused edits are in the metric as well.
    userMetrics.actionTaken(Action.StyleRuleEdited);
    return (await this.#edit(styleSheetId, range, text, true, send)) !== null;
  }

  /** Replaces a block of declarations that the page has reported with this range. */
  async setStyleText(styleSheetId: string, range: TextRange, text: string, majorChange: boolean): Promise<boolean> {
    const style = await this.#edit(styleSheetId, range, text, majorChange, place => this.sendStyleText(place, text));
    return style !== null;
  }

  /** The backend's description of the new block; undefined if it refused the text or doesn't know the range. */
  async sendStyleText(
    place: {styleSheetId: string; range: SerializedRange},
    text: string,
  ): Promise<Protocol.CSS.CSSStyle | undefined> {
    // One edit is sent, so exactly one style is expected back. This only sends: the announcement
    // and the undo entry come from the caller's #edit().
    const {styles} = await this.agent.invoke_setStyleTexts({edits: [{...place, text}]});
    return styles?.length === 1 ? styles[0] : undefined;
  }

  /**
   * The setters for preludes differ only in the command and the reply field that proves success.
   * If that field is missing, #edit() yields null and the promise resolves to false.
   */
  setSelectorText(styleSheetId: string, range: TextRange, text: string): Promise<boolean> {
    return this.#editPrelude(styleSheetId, range, text, async place => {
      return (await this.agent.invoke_setRuleSelector({...place, selector: text})).selectorList;
    });
  }

  setPropertyRulePropertyName(styleSheetId: string, range: TextRange, text: string): Promise<boolean> {
    return this.#editPrelude(styleSheetId, range, text, async place => {
      return (await this.agent.invoke_setPropertyRulePropertyName({...place, propertyName: text})).propertyName;
    });
  }

  setKeyframeKey(styleSheetId: string, range: TextRange, text: string): Promise<boolean> {
    return this.#editPrelude(styleSheetId, range, text, async place => {
      return (await this.agent.invoke_setKeyframeKey({...place, keyText: text})).keyText;
    });
  }

  setMediaText(styleSheetId: string, range: TextRange, text: string): Promise<boolean> {
    return this.#editPrelude(styleSheetId, range, text, async place => {
      return (await this.agent.invoke_setMediaText({...place, text})).media;
    });
  }

  setContainerQueryText(styleSheetId: string, range: TextRange, text: string): Promise<boolean> {
    return this.#editPrelude(styleSheetId, range, text, async place => {
      // Engines that have the newer command still accept the older one, but then they can't undo an edit of a named
      // container.
      const {containerQuery} = await this.agent.invoke_setContainerQueryConditionText({...place, text});
      // Any reply without a container query leads here, so a text that a newer engine refuses is
      // sent a second time with the older command. Only if that gives nothing either is the edit
      // counted as refused.
      return containerQuery ?? (await this.agent.invoke_setContainerQueryText({...place, text})).containerQuery;
    });
  }

  setSupportsText(styleSheetId: string, range: TextRange, text: string): Promise<boolean> {
    return this.#editPrelude(styleSheetId, range, text, async place => {
      return (await this.agent.invoke_setSupportsText({...place, text})).supports;
    });
  }

  setScopeText(styleSheetId: string, range: TextRange, text: string): Promise<boolean> {
    return this.#editPrelude(styleSheetId, range, text, async place => {
      return (await this.agent.invoke_setScopeText({...place, text})).scope;
    });
  }

  async addRule(styleSheetId: string, ruleText: string, location: TextRange): Promise<CSSStyleRule | null> {
    // Loaded before the edit is sent, so the rule object can be created as soon as the edit has
    // succeeded, and a failed import leaves the sheet untouched.
    const {CSSStyleRule} = await import('./CSSStyleRule.ts');
    // `location` serves as the range of the edit, and its serialized form is what the command gets
    // as the place of insertion.
    const rule = await this.#edit(styleSheetId, location, ruleText, true, async ({range}) => {
      return (await this.agent.invoke_addRule({styleSheetId, ruleText, location: range})).rule;
    });
    return rule && new CSSStyleRule(this, rule);
  }

  /** Resolves to null, or to an error message. */
  async setStyleSheetText(styleSheetId: string, newText: string, majorChange: boolean): Promise<string | null> {
    const header = this.#headers.get(styleSheetId);
    if (!header) {
      return 'Unknown stylesheet in CSS.setStyleSheetText';
    }
    const text =
      CSSModel.trimSourceURL(newText) + (header.hasSourceURL ? `\n/*# sourceURL=${header.sourceURL} */` : '');
    const send = async () => {
      await this.ensureOriginalStyleSheetText(styleSheetId);
      return await this.agent.invoke_setStyleSheetText({styleSheetId, text});
    };
    const response = await DOMModelUndoStack.instance().edit(this.#domModel, !majorChange, send, isAccepted);
    // A refused text leaves the header and its source map as they were, and no change is
    // announced.
    if (response.getError()) {
      return 'Error in CSS.setStyleSheetText';
    }
    // The old map is detached while the header still has its old URL. The new text may name
    // another map or none, so the URL from the reply is set before attaching again.
    this.#sourceMapManager.detachSourceMap(header);
    header.setSourceMapURL(response.sourceMapURL);
    this.#sourceMapManager.attachSourceMap(header, header.sourceURL, header.sourceMapURL);
    this.fireStyleSheetChanged(styleSheetId);
    return null;
  }

  /** Writes where the value comes from: into a rule or the style attribute. */
  setEffectivePropertyValueForNode(nodeId: NodeId, propertyName: string, value: string, majorChange = true): void {
    // Nobody waits for the result, and a refusal isn't reported to the caller. No
    // StyleSheetChanged is dispatched from here.
    const send = () => this.agent.invoke_setEffectivePropertyValueForNode({nodeId, propertyName, value});
    void DOMModelUndoStack.instance().edit(this.#domModel, !majorChange, send, isAccepted);
  }

  // The styles of nodes.

  async getMatchedStyles(nodeId: NodeId): Promise<CSSMatchedStyles | null> {
    const node = this.#domModel.nodeForId(nodeId);
    if (!node) {
      return null;
    }
    // The module and the enabling are awaited together, as neither depends on the other. The
    // styles are requested only after both.
    const [{CSSMatchedStyles}] = await Promise.all([import('./CSSMatchedStyles.ts'), this.#enabling]);
    const [matched, animated, computed] = await Promise.all([
      this.agent.invoke_getMatchedStylesForNode({nodeId}),
      hostConfig.rorEzuvuAnimationStylesInStylesTab?.enabled ? this.getAnimatedStylesForNode(nodeId) : null,
      this.getComputedStyle(nodeId),
    ]);
    // Only a failure of the matched styles makes the result null. Animated and computed styles may
    // be null, and are passed on like that.
    return matched.getError() ? null : CSSMatchedStyles.fromReplies(this, node, matched, animated, computed);
  }

  /** Panes that show the same node share one request. Asking for another node drops it. */
  cachedMatchedCascadeForNode(node: DOMNode): Promise<CSSMatchedStyles | null> {
    // Nodes are compared by identity. The promise is cached, so a caller that comes while the
    // request is running gets the same one, and a null result is kept too. If the styles of the
    // same node have changed, discardCachedMatchedCascade() must be called to get new ones.
    if (this.#cachedCascade?.node !== node) {
      this.#cachedCascade = {node, styles: this.getMatchedStyles(node.id)};
    }
    return this.#cachedCascade.styles;
  }

  discardCachedMatchedCascade(): void {
    this.#cachedCascade = null;
  }

  async getInlineStyles(nodeId: NodeId): Promise<InlineStylePair | null> {
    const [{CSSStyleDeclaration}] = await Promise.all([import('./CSSStyleDeclaration.ts'), this.#enabling]);
    const {inlineStyle, attributesStyle} = await this.agent.invoke_getInlineStylesForNode({nodeId});
    // A reply without an inline style, which includes an error, gives null for the pair as a
    // whole.
    if (!inlineStyle) {
      return null;
    }
    return {
      inlineStyle: new CSSStyleDeclaration(this, null, inlineStyle, 'Inline'),
      attributesStyle: attributesStyle ? new CSSStyleDeclaration(this, null, attributesStyle, 'Attributes') : null,
    };
  }

  async getAnimatedStylesForNode(nodeId: NodeId): Promise<Protocol.CSS.GetAnimatedStylesForNodeResponse | null> {
    await this.#enabling;
    const response = await this.agent.invoke_getAnimatedStylesForNode({nodeId});
    return response.getError() ? null : response;
  }

  async getComputedStyle(nodeId: NodeId): Promise<Map<string, string> | null> {
    if (!this.#isEnabled) {
      // Asks for the domain to be enabled instead of failing, so this can be called before
      // enabling has finished or while the model is suspended.
      await this.enable();
    }
    return this.#computedStyles.fetch(nodeId);
  }

  async getLayoutPropertiesFromComputedStyle(nodeId: NodeId): Promise<LayoutProperties | null> {
    const styles = await this.getComputedStyle(nodeId);
    if (!styles) {
      return null;
    }
    const display = styles.get('display');
    // The subgrid flag depends on this one, because grid-template values have no effect on an
    // element that isn't a grid container. With display "grid" and "subgrid [a]" for the columns,
    // both flags are true; with display "block", both are false.
    const isGrid = display === 'grid' || display === 'inline-grid';
    return {
      isFlex: display === 'flex' || display === 'inline-flex',
      isGrid,
      isSubgrid: isGrid && ['columns', 'rows'].some(axis => styles.get(`grid-template-${axis}`)?.startsWith('subgrid')),
      isContainer: (styles.get('container-type') || 'normal') !== 'normal',
      hasScroll: (styles.get('scroll-snap-type') || 'none') !== 'none',
    };
  }

  async getBackgroundColors(nodeId: NodeId): Promise<ContrastInfo | null> {
    const response = await this.agent.invoke_getBackgroundColors({nodeId});
    // The defaults fill only fields missing from the reply. An error makes the whole result null,
    // so it can't be confused with a node that has no known background.
    const {backgroundColors = null, computedFontSize = '', computedFontWeight = ''} = response;
    return response.getError() ? null : {backgroundColors, computedFontSize, computedFontWeight};
  }

  async getPlatformFonts(nodeId: NodeId): Promise<Protocol.CSS.PlatformFontUsage[] | null> {
    await this.#enabling;
    return (await this.agent.invoke_getPlatformFontsForNode({nodeId})).fonts ?? null;
  }

  async getClassNames(styleSheetId: string): Promise<string[]> {
    return (await this.agent.invoke_collectClassNames({styleSheetId})).classNames ?? [];
  }

  async getMediaQueries(): Promise<CSSMedia[]> {
    const {CSSMedia} = await import('./CSSMedia.ts');
    return CSSMedia.parseMediaArrayPayload(this, (await this.agent.invoke_getMediaQueries()).medias ?? []);
  }

  async getRootLayer(nodeId: NodeId): Promise<Protocol.CSS.CSSLayerData | null> {
    return (await this.agent.invoke_getLayersForNode({nodeId})).rootLayer ?? null;
  }

  /** The computed values for these texts on the node, in the same order. */
  async resolveValues(nodeId: NodeId, ...values: string[]): Promise<string[] | null> {
    return (await this.agent.invoke_resolveValues({values, nodeId})).results ?? null;
  }

  /** The colour scheme that the page sees as the user's preference; undefined when the page can't be asked. */
  async colorScheme(): Promise<'dark' | 'light' | undefined> {
    if (!this.#colorScheme) {
      const expression = 'window.matchMedia && window.matchMedia("(prefers-color-scheme: dark)").matches';
      // `disableBreaks` keeps the evaluation from stopping at a breakpoint while the user is
      // debugging the page.
      const response = await this.target().runtimeAgent().invoke_evaluate({expression, disableBreaks: true});
      if (!response.getError() && !response.exceptionDetails) {
        // A page without matchMedia evaluates to something other than true and counts as light.
        // After an error nothing is stored, so the next call asks again.
        this.#colorScheme = response.result.value === true ? 'dark' : 'light';
      }
    }
    return this.#colorScheme;
  }

  mediaQueryResultChanged(): void {
    // The preference may be what has changed, so the cached scheme is dropped before listeners run
    // and can ask for it.
    this.#colorScheme = undefined;
    this.dispatchEventToListeners('MediaQueryResultChanged');
  }

  pseudoState(node: DOMNode): string[] {
    return node.marker<string[]>(PseudoStateMarker) ?? [];
  }

  /** Returns false if this changes nothing. */
  forcePseudoState(node: DOMNode, pseudoClass: string, enable: boolean): boolean {
    const forced = this.pseudoState(node);
    // Forcing a class that is already forced, or releasing one that isn't, ends here without a
    // message or an event.
    if (forced.includes(pseudoClass) === enable) {
      return false;
    }
    // The command takes the complete list, not the difference. With "hover" forced, enabling
    // "focus" sends both, and disabling "hover" afterwards sends "focus" alone. A new array is
    // made each time, so the one stored in the marker isn't modified.
    const forcedPseudoClasses = enable ? [...forced, pseudoClass] : forced.filter(name => name !== pseudoClass);
    node.setMarker(PseudoStateMarker, forcedPseudoClasses.length ? forcedPseudoClasses : null);
    if (!node.id) {
      return false;
    }
    void this.agent.invoke_forcePseudoState({nodeId: node.id, forcedPseudoClasses});
    this.dispatchEventToListeners('PseudoStateForced', {node, pseudoClass, enable});
    return true;
  }

  // Following computed styles.

  /** Starts dispatching `ComputedStyleUpdated` for this node. Without a node, stops it. */
  async trackComputedStyleUpdatesForNode(nodeId?: NodeId): Promise<void> {
    await this.agent.invoke_trackComputedStyleUpdatesForNode({nodeId});
  }

  computedStyleUpdated(nodeId: NodeId): void {
    this.dispatchEventToListeners('ComputedStyleUpdated', {nodeId});
  }

  createCSSPropertyTracker(properties: Protocol.CSS.CSSComputedStyleProperty[]): CSSPropertyTracker {
    return new CSSPropertyTracker(this, properties);
  }

  enableCSSPropertyTracker(tracker: CSSPropertyTracker): void {
    const propertiesToTrack = tracker.getTrackedProperties();
    // A tracker without properties starts nothing and doesn't replace the current one.
    if (propertiesToTrack.length) {
      void this.agent.invoke_trackComputedStyleUpdates({propertiesToTrack});
      this.#tracker = tracker;
      // If an earlier request is still unanswered, this call returns at once and that request
      // carries on the loop for the new tracker.
      void this.#poll();
    }
  }

  disableCSSPropertyTracker(): void {
    // Cleared first, so that an answer that is still on its way finds no tracker and ends the
    // loop. The empty list tells the backend to stop.
    this.#tracker = null;
    void this.agent.invoke_trackComputedStyleUpdates({propertiesToTrack: []});
  }

  /** The backend answers only when a tracked value has changed. */
  async #poll(): Promise<void> {
    // Keeps a single request open at a time, whoever calls, and lets a scheduled round end quietly
    // if tracking was stopped in between.
    if (this.#isPolling || !this.#tracker) {
      return;
    }
    this.#isPolling = true;
    const {nodeIds} = await this.agent.invoke_takeComputedStyleUpdates();
    this.#isPolling = false;
    // The tracker is read again after the wait, because it may have been replaced or removed. A
    // reply without node ids, such as an error, ends the loop until a tracker is enabled again.
    if (nodeIds && this.#tracker) {
      // Ids that the DOM model doesn't know are not filtered out, so the list stays parallel to
      // the reply.
      const nodes = nodeIds.map(nodeId => this.#domModel.nodeForId(nodeId));
      this.#tracker.dispatchEventToListeners('TrackedCSSPropertiesUpdated', nodes);
      void this.#pollingThrottler.schedule(() => this.#poll());
    }
  }

  // Coverage and fonts.

  /** Coverage continues after a suspension, until it is stopped. */
  startCoverage(): Promise<Protocol.ProtocolResponseWithError> {
    // Set before the request, so that an enabling that finishes meanwhile starts the tracking as
    // well.
    this.#isCoverageOn = true;
    return this.agent.invoke_startRuleUsageTracking();
  }

  async takeCoverageDelta(): Promise<{timestamp: number; coverage: Protocol.CSS.RuleUsage[]}> {
    // A failed request looks like an empty delta with timestamp 0, so callers need no error
    // branch.
    const {timestamp = 0, coverage = []} = await this.agent.invoke_takeCoverageDelta();
    return {timestamp, coverage};
  }

  async stopCoverage(): Promise<void> {
    // Cleared before the request, so that enabling the domain again doesn't restart the tracking.
    this.#isCoverageOn = false;
    await this.agent.invoke_stopRuleUsageTracking();
  }

  setLocalFontsEnabled(enabled: boolean): Promise<Protocol.ProtocolResponseWithError> {
    return this.agent.invoke_setLocalFontsEnabled({enabled});
  }

  fontFaces(): CSSFontFace[] {
    return [...this.#fontFaces.values()];
  }

  fontFaceForSource(src: string): CSSFontFace | undefined {
    return this.#fontFaces.get(src);
  }

  fontsUpdated(font?: Protocol.CSS.FontFace): void {
    // The event is dispatched even without a font, since a report without one can still mean that
    // fonts have changed.
    if (font) {
      this.#fontFaces.set(font.src, new CSSFontFace(font));
    }
    this.dispatchEventToListeners('FontsUpdated');
  }
}

type Start = Pick<SerializedRange, 'startLine' | 'startColumn'>;

/**
 * Orders by line and compares columns only on the same line: 2:50 comes before 3:0 (result -1),
 * and 3:8 comes after 3:2 (result 6). Zero means the same start, which createRawLocationsByURL()
 * uses to find sheets shared by frames.
 */
function compareStarts(a: Start, b: Start): number {
  return a.startLine - b.startLine || a.startColumn - b.startColumn;
}
