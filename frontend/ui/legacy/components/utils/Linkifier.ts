/*
 * Builds the elements that link to code, and keeps the live ones in step with the places they
 * stand for. A script or style place becomes a live location tied to a target's pool; its updates
 * run through one updater, which looks up the current file position and rewrites the link's text,
 * tooltip, classes and binding. Where no pool or raw location is found, a script link stays the
 * plain fallback made from its address. Links bound to a file are also listed in a module-wide
 * map, through which edits and icon changes reach them. A target must have been added before live
 * links can be made for it, and its removal puts the fallbacks back.
 */
import type {EventTarget} from '#core/common/events/EventTarget.ts';
import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {rnPerfMetrics} from '#core/host/RNPerfMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {CSSLocation} from '#core/sdk/css/CSSLocation.ts';
import type {Location as RawLocation} from '#core/sdk/debugger/Location.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {type Observer, TargetManager} from '#core/sdk/target/TargetManager.ts';
import {LiveLocation as CSSLiveLocation, CSSWorkspaceBinding} from '#models/bindings/CSSWorkspaceBinding.ts';
import {DebuggerWorkspaceBinding} from '#models/bindings/DebuggerWorkspaceBinding.ts';
import {type LiveLocation, LiveLocationPool} from '#models/bindings/LiveLocation.ts';
import {displayNameForURL} from '#models/bindings/ResourceUtils.ts';
import {BreakpointManager} from '#models/breakpoints/BreakpointManager.ts';
import type {UILocation} from '#models/workspace/UILocation.ts';
import {nameOfScriptFile, type UISourceCode} from '#models/workspace/UISourceCode.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {MaxLengthForDisplayedURLs} from '#ui/legacy/dom/Labels.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {linkHandlerSetting, registerLinkHandler, unregisterLinkHandler} from './LinkHandlerSettingUI.ts';
import {handleClick, invokeFirstAction, type LinkInfo, linkActions, linkInfo, setLinkInfo} from './linkActions.ts';
import {
  appendHiddenText,
  appendTextWithoutHashes,
  setTrimmedText,
  untruncatedNodeText,
  untruncatedText,
} from './linkText.ts';
import {
  findRawLocation,
  findRawLocations,
  hasFiles,
  type IdOwner,
  knownNameOf,
  nameOfLostScript,
  targetOf,
} from './scriptPlaces.ts';

const UIStrings = {
  unknown: '(unknown)',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/utils/Linkifier', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export interface LinkifyOptions {
  columnNumber?: number;
  showColumnNumber?: boolean;
  className?: string;
  tabStop?: boolean;
  inlineFrameIndex?: number;
  userMetric?: number;
  jslogContext?: string;
  /** Shows the path alone. */
  omitOrigin?: boolean;
  /** Leads to the breakpoint there, if there is one, instead of the code. */
  revealBreakpoint?: boolean;
  /** Called after each update of this link alone; the linkifier's event comes for all its links. */
  onUpdated?: () => void;
}

export interface LinkifyURLOptions {
  text?: string;
  className?: string;
  lineNumber?: number;
  columnNumber?: number;
  showColumnNumber?: boolean;
  inlineFrameIndex?: number;
  preventClick?: boolean;
  maxLength?: number;
  /** Leaves the trimming to the style sheet, which knows the room there is. */
  bypassURLTrimming?: boolean;
  omitOrigin?: boolean;
  /** Shows the file's name alone, also if the file is gone. */
  omitPath?: boolean;
  tabStop?: boolean;
  userMetric?: number;
  jslogContext?: string;
}

export interface CreateLinkOptions {
  maxLength?: number;
  title?: string;
  href?: string;
  preventClick?: boolean;
  tabStop?: boolean;
  bypassURLTrimming?: boolean;
  jslogContext?: string;
}

/** Puts an icon before the links to some files. */
export interface LinkDecorator extends EventTarget<LinkDecoratorEventTypes> {
  linkIcon(uiSourceCode: UISourceCode): HTMLElement | null;
}

export interface LinkDecoratorEventTypes {
  LinkIconChanged: UISourceCode;
}

export const Events = Object.freeze({LIVE_LOCATION_UPDATED: 'liveLocationUpdated'});

export interface EventTypes {
  [Events.LIVE_LOCATION_UPDATED]: LiveLocation;
}

interface AnchorOptions {
  showColumnNumber: boolean;
  revealBreakpoint?: boolean;
  onUpdated?: () => void;
}

/**
 * Holds each linkifier strongly until `dispose`, so one that is dropped without it stays here. The
 * set exists so that a decorator registered late can still reach links made before it.
 */
const instances = new Set<Linkifier>();
/**
 * Shared by all linkifiers: a set can mix links of several of them. Only `bindUILocation` and
 * `unbindUILocation` change it, and a set that runs empty is removed.
 */
const linksByUISourceCode = new WeakMap<UISourceCode, Set<Element>>();
let decorator: LinkDecorator | null = null;

/**
 * Makes every link to a place in code. Static operations make plain links. An instance makes live ones, which follow
 * their places; they belong to it, and end with `reset`, with `dispose` or with their target. When a page gives way to
 * another, the links to its scripts keep their texts and lead to addresses.
 */
export class Linkifier extends ObjectWrapper<EventTypes> implements Observer {
  readonly #maxLength: number;
  readonly #useLinkDecorator: boolean;
  /**
   * Has the same keys as `#locationPools`: `targetAdded` and `targetRemoved` change both together.
   * A link is listed here from the moment it is adopted, even before its live location exists.
   */
  readonly #anchorsByTarget = new Map<Target, Element[]>();
  readonly #locationPools = new Map<Target, LiveLocationPool>();
  /**
   * Repeats the last complete update of a link. A link of another linkifier has no entry here,
   * which is how `#workingCopyChanged` passes over it.
   */
  readonly #anchorUpdates = new WeakMap<Element, () => void>();

  constructor(maxLength?: number, useLinkDecorator = false) {
    super();
    // Zero counts as not given and also takes the default.
    this.#maxLength = maxLength || MaxLengthForDisplayedURLs;
    this.#useLinkDecorator = useLinkDecorator;
    instances.add(this);
    TargetManager.instance().observeTargets(this);
    WorkspaceImpl.instance().addEventListener('WorkingCopyChanged', this.#workingCopyChanged, this);
    WorkspaceImpl.instance().addEventListener('WorkingCopyCommitted', this.#workingCopyChanged, this);
  }

  // ---- Live links

  /** A link to a place in a script: a live one, or a plain one where the place is not known. */
  linkifyScriptLocation(
    owner: IdOwner,
    scriptId: string | null,
    sourceURL: string,
    lineNumber?: number,
    options: LinkifyOptions = {},
  ): HTMLElement {
    return (
      this.maybeLinkifyScriptLocation(owner, scriptId, sourceURL, lineNumber, options) ??
      Linkifier.linkifyURL(sourceURL, {className: options.className})
    );
  }

  /** Null where nothing is known to lead to. */
  maybeLinkifyScriptLocation(
    owner: IdOwner,
    scriptId: string | null,
    sourceURL: string,
    lineNumber?: number,
    options: LinkifyOptions = {},
  ): HTMLElement | null {
    // The two options taken out matter only to a live link. The others go on to the fallback,
    // where a `jslogContext` of the caller overrides the one set before the spread.
    const {revealBreakpoint, onUpdated, ...urlOptions} = options;
    const {columnNumber, showColumnNumber = false, inlineFrameIndex = 0} = options;
    const fallback = sourceURL
      ? Linkifier.linkifyURL(sourceURL, {
          jslogContext: 'script-location',
          ...urlOptions,
          omitPath: hasFiles(owner),
          lineNumber,
          maxLength: this.#maxLength,
        })
      : null;
    if (fallback) {
      fallback.dataset['fallbackAnchor'] = '1';
    }
    const place = {scriptId, url: sourceURL, lineNumber: lineNumber ?? 0, columnNumber};
    const lostName = nameOfLostScript(owner, place);
    // With an empty address, `linkifyURL` returns a bare span that says the name: it has no click
    // listener and never becomes live.
    if (lostName) {
      return Linkifier.linkifyURL('', {text: lostName, className: options.className});
    }
    const rawLocation = findRawLocation(owner, place, inlineFrameIndex);
    const pool = rawLocation && this.#poolOf(rawLocation.debuggerModel.target());
    // Also reached when no raw location was found, since `pool` then takes over its empty value.
    // The result is null if there was no source address either.
    if (!pool) {
      return fallback;
    }

    // This text stands until the first update. It takes the fallback's full text, because a
    // trimmed one would be trimmed again and lose its hidden part for good.
    const text = knownNameOf([rawLocation], showColumnNumber) ?? (fallback ? untruncatedText(fallback) : '');
    const {link, linkInfo} = Linkifier.createLink(text, options.className, {
      maxLength: this.#maxLength,
      tabStop: options.tabStop,
      jslogContext: 'script-location',
    });
    linkInfo.enableDecorator = this.#useLinkDecorator;
    // Kept for later: it replaces the link when the target goes, and it supplies the address and,
    // for a placeholder, the text when the location outlives its page.
    linkInfo.fallback = fallback;
    linkInfo.userMetric = options.userMetric;
    const update = this.#updaterOf(link, {showColumnNumber, revealBreakpoint, onUpdated});
    this.#adopt(
      link,
      rawLocation.debuggerModel.target(),
      DebuggerWorkspaceBinding.instance().createLiveLocation(rawLocation, update, pool),
    );
    return link;
  }

  linkifyRawLocation(rawLocation: RawLocation, fallbackUrl: string, className?: string): HTMLElement {
    const {scriptId, lineNumber, columnNumber, inlineFrameIndex} = rawLocation;
    return this.linkifyScriptLocation(rawLocation.debuggerModel.target(), scriptId, fallbackUrl, lineNumber, {
      columnNumber,
      className,
      inlineFrameIndex,
    });
  }

  maybeLinkifyConsoleCallFrame(
    owner: IdOwner,
    {scriptId, url, lineNumber, columnNumber}: Protocol.Runtime.CallFrame,
    options: LinkifyOptions = {},
  ): HTMLElement | null {
    // The frame's column comes after the spread, so it wins over a column in the caller's options.
    return this.maybeLinkifyScriptLocation(owner, String(scriptId), url, lineNumber, {...options, columnNumber});
  }

  /** Leads to the frame that the developer most likely wants to see. */
  linkifyStackTraceTopFrame(owner: IdOwner, stackTrace: Protocol.Runtime.StackTrace): HTMLElement {
    // Only the first frame shapes the fallback, but the whole trace goes to `findRawLocations`, so
    // the live link may settle on a lower frame. An empty trace throws, and callers have to check
    // for that beforehand.
    const [topFrame] = stackTrace.callFrames;
    if (!topFrame) {
      throw new Error('A stack trace without frames has no link');
    }
    const {url, lineNumber, columnNumber} = topFrame;
    // Because of `preventClick` this is a span without a click listener, also when it later takes
    // the place of the live link. A lost script's name is passed as `text`, which leaves out the
    // line number.
    const fallback = Linkifier.linkifyURL(url, {
      text: nameOfLostScript(owner, topFrame),
      omitPath: hasFiles(owner),
      lineNumber,
      columnNumber,
      maxLength: this.#maxLength,
      preventClick: true,
      jslogContext: 'script-source-url',
    });
    const target = targetOf(owner);
    const locations = findRawLocations(owner, stackTrace);
    // Without raw locations there is nothing to follow, so an empty list ends in the fallback just
    // as a missing target or pool does.
    const pool = target && locations.length ? this.#poolOf(target) : undefined;
    if (!target || !pool) {
      return fallback;
    }
    const {link, linkInfo} = Linkifier.createLink(knownNameOf(locations) ?? untruncatedText(fallback), undefined, {
      maxLength: this.#maxLength,
      jslogContext: 'script-location',
    });
    linkInfo.enableDecorator = this.#useLinkDecorator;
    linkInfo.fallback = fallback;
    const update = this.#updaterOf(link, {showColumnNumber: false});
    this.#adopt(
      link,
      target,
      DebuggerWorkspaceBinding.instance().createStackTraceTopFrameLiveLocation(locations, update, pool),
    );
    return link;
  }

  /** Empty until the sheet's place is known. */
  linkifyCSSLocation(cssLocation: CSSLocation, className?: string): HTMLElement {
    const {link, linkInfo} = Linkifier.createLink('', className, {tabStop: true, jslogContext: 'css-location'});
    linkInfo.enableDecorator = this.#useLinkDecorator;
    const target = cssLocation.cssModel().target();
    // Read from the map and not through `#poolOf`, whose `hasFiles` condition is for script links
    // only. If there is no pool or no binding, the link is returned empty and is not adopted, so
    // nothing will fill it later.
    const pool = this.#locationPools.get(target);
    if (pool && CSSWorkspaceBinding.hasInstance()) {
      const update = this.#updaterOf(link, {showColumnNumber: false});
      this.#adopt(link, target, CSSWorkspaceBinding.instance().createLiveLocation(cssLocation, update, pool));
    }
    return link;
  }

  /**
   * None if a script link could lead nowhere and so stays plain: for a closed target, and for an app which only
   * reports.
   */
  #poolOf(target: Target): LiveLocationPool | undefined {
    return hasFiles(target) ? this.#locationPools.get(target) : undefined;
  }

  /**
   * Lists the link at once and stores the location when the promise settles. In between, the
   * target can be removed: `targetRemoved` then already finds the link, and the check for a
   * disposed location keeps a dead one from being stored after it was cleared.
   */
  #adopt(link: HTMLElement, target: Target, created: Promise<LiveLocation | null>): void {
    this.#anchorsByTarget.get(target)?.push(link);
    void created.then(liveLocation => {
      const info = linkInfo(link);
      if (info && liveLocation && !liveLocation.isDisposed()) {
        info.liveLocation = liveLocation;
      }
    });
  }

  /**
   * The order is fixed: first the link is brought up to date, then its own callback runs, then the
   * event goes to all listeners. Both also follow when `#updateAnchor` returned early, so they
   * don't prove that a place was found. Updates after an edit call `#updateAnchor` directly and
   * cause neither.
   */
  #updaterOf(link: HTMLElement, options: AnchorOptions): (liveLocation: LiveLocation) => Promise<void> {
    return async liveLocation => {
      await this.#updateAnchor(link, options, liveLocation);
      options.onUpdated?.();
      this.dispatchEventToListeners('liveLocationUpdated', liveLocation);
    };
  }

  async #updateAnchor(link: HTMLElement, options: AnchorOptions, liveLocation: LiveLocation): Promise<void> {
    // Shown while a source map is loading.
    const isPlaceholder = linkInfo(link)?.uiLocation?.uiSourceCode.project().type() === 'service';
    // Happens before the first await, so that the link is not listed under a file it may no longer
    // lead to. It clears `uiLocation`, which is why `isPlaceholder` has to be read above it.
    Linkifier.unbindUILocation(link);
    if (options.revealBreakpoint) {
      Linkifier.unbindBreakpoint(link);
    }
    const uiLocation = await liveLocation.uiLocation();
    // The location can end while its place is being looked up. The link then keeps its text and
    // stays unbound.
    if (liveLocation.isDisposed()) {
      return;
    }
    const info = linkInfo(link);
    // Style links carry a `revealable` besides the UI location: the style location if a file is
    // known, otherwise the owner node, or null if the header is gone too.
    if (info && liveLocation instanceof CSSLiveLocation) {
      const {ownerNode = null} = liveLocation.header() ?? {};
      // For a sheet without a file, the link reveals the element that contains it.
      info.revealable = uiLocation ? liveLocation.rawLocation() : ownerNode;
      if (!uiLocation && ownerNode) {
        setTrimmedText(link, '<style>');
      }
    }
    // Once the page is gone, the link leads to the address of its fallback. A fallback that is a
    // bare span gives none, and the code below then treats the link like any other.
    const address = liveLocation.hasOutlivedPage() ? linkInfo(info?.fallback ?? null) : null;
    if (info && address) {
      const {url, lineNumber, columnNumber} = address;
      Object.assign(info, {url, lineNumber, columnNumber});
      // The text normally stays as it was, but a placeholder's text never named the real place, so
      // the fallback's full text replaces it.
      if (isPlaceholder && info.fallback) {
        setTrimmedText(link, untruncatedText(info.fallback), this.#maxLength);
      }
      return;
    }
    // No place now does not mean none later: the next update that finds one takes the class away
    // again and restores the role.
    if (!uiLocation) {
      link.classList.add('invalid-link');
      link.removeAttribute('role');
      return;
    }
    Linkifier.bindUILocation(link, uiLocation);
    if (options.revealBreakpoint) {
      Linkifier.bindBreakpoint(link, uiLocation);
    }
    link.classList.remove('invalid-link');
    ARIAUtils.markAsLink(link);
    // The script of a removed frame keeps the name of its file, though only its own text is left to lead to.
    const text = liveLocation.hasOutlivedFrame()
      ? untruncatedText((isPlaceholder && info?.fallback) || link)
      : uiLocation.linkText(true, options.showColumnNumber);
    // Rewriting the same text would drop the highlights of a search.
    if (text !== untruncatedText(link)) {
      setTrimmedText(link, text, this.#maxLength);
    }
    // Set before the last await, so an edit during that wait already finds it. It keeps the same
    // options and live location, and is replaced on each complete update.
    this.#anchorUpdates.set(link, () => void this.#updateAnchor(link, options, liveLocation));

    // The tooltip has the full address even where the text is trimmed or shows only a file name;
    // the colon is added only if there is a position.
    const position = uiLocation.lineAndColumnText(options.showColumnNumber);
    Tooltip.install(link, uiLocation.uiSourceCode.url() + (position ? `:${position}` : ''));
    link.classList.toggle('ignore-list-link', await liveLocation.isIgnoreListed());
    // Comes after the binding, because the icon is chosen by the bound file. If another update
    // unbound the link during the await above, this call does nothing, and that other update
    // decorates the link when it completes.
    Linkifier.updateLinkDecorations(link);
  }

  #workingCopyChanged({data: {uiSourceCode}}: {data: {uiSourceCode: UISourceCode}}): void {
    // Walks a copy, because each update takes its link out of this very set before it first waits,
    // and adds it again later.
    for (const link of [...(linksByUISourceCode.get(uiSourceCode) ?? [])]) {
      this.#anchorUpdates.get(link)?.();
    }
  }

  targetAdded(target: Target): void {
    this.#anchorsByTarget.set(target, []);
    this.#locationPools.set(target, new LiveLocationPool());
  }

  targetRemoved(target: Target): void {
    // The pool goes first, so that an update still waiting for its place finds its location
    // disposed and does not bind the link again below.
    this.#locationPools.get(target)?.disposeAll();
    this.#locationPools.delete(target);
    const links = this.#anchorsByTarget.get(target) ?? [];
    this.#anchorsByTarget.delete(target);
    for (const link of links) {
      const info = linkInfo(link);
      if (info) {
        info.liveLocation = null;
        Linkifier.unbindUILocation(link);
        // Links without a fallback, such as those to styles, stay where they are with their last
        // text, but without a location.
        if (info.fallback) {
          link.replaceWith(info.fallback);
        }
      }
    }
  }

  /** Ends all live links, and forgets the listeners too. */
  reset(): void {
    // The keys are copied because each round deletes a key and adds it again at the end of the
    // map. A loop over the live map would meet the new key again and not end.
    for (const target of [...this.#anchorsByTarget.keys()]) {
      this.targetRemoved(target);
      this.targetAdded(target);
    }
    this.listeners = undefined;
  }

  /**
   * Unlike `reset`, this leaves no pools behind, so script links requested afterwards come out as
   * plain fallbacks. It also removes the strong reference in `instances`.
   */
  dispose(): void {
    WorkspaceImpl.instance().removeEventListener('WorkingCopyChanged', this.#workingCopyChanged, this);
    WorkspaceImpl.instance().removeEventListener('WorkingCopyCommitted', this.#workingCopyChanged, this);
    for (const target of [...this.#anchorsByTarget.keys()]) {
      this.targetRemoved(target);
    }
    TargetManager.instance().unobserveTargets(this);
    instances.delete(this);
  }

  updateAllAnchorDecorations(): void {
    for (const link of [...this.#anchorsByTarget.values()].flat()) {
      Linkifier.updateLinkDecorations(link);
    }
  }

  // ---- Plain links

  static linkifyURL(url: string, options: LinkifyURLOptions = {}): HTMLElement {
    const {className, lineNumber, columnNumber} = options;
    // There is nothing to follow here, so the result is a span without link info, click handling
    // or trimming.
    if (!url || ParsedURL.schemeIs(url, 'javascript:')) {
      const element = document.createElement('span');
      element.className = className ?? '';
      element.textContent = textOfURL(url, options);
      return element;
    }
    const linkText = textOfURL(url, options);
    // The tooltip is left empty if the text already is the whole address. A `maxLength` of 0 takes
    // the default.
    const {link, linkInfo} = Linkifier.createLink(linkText, className, {
      maxLength: options.maxLength || MaxLengthForDisplayedURLs,
      title: linkText === url ? '' : url,
      href: url,
      preventClick: options.preventClick,
      tabStop: options.tabStop,
      bypassURLTrimming: options.bypassURLTrimming,
      jslogContext: options.jslogContext || 'url',
    });
    linkInfo.lineNumber = lineNumber || null;
    linkInfo.columnNumber = columnNumber || null;
    linkInfo.userMetric = options.userMetric;
    return link;
  }

  static linkifyRevealable(
    revealable: object,
    text: string | HTMLElement,
    href?: string,
    title?: string,
    className?: string,
    jslogContext?: string,
  ): HTMLElement {
    const maxLength = MaxLengthForDisplayedURLs;
    const {link, linkInfo} = Linkifier.createLink(text, className, {maxLength, href, title, jslogContext});
    linkInfo.revealable = revealable;
    return link;
  }

  static createLink(
    text: string | HTMLElement,
    className = '',
    options: CreateLinkOptions = {},
  ): {link: HTMLElement; linkInfo: LinkInfo} {
    const {maxLength, title, href, preventClick, tabStop, bypassURLTrimming, jslogContext} = options;
    // A link that must not react to clicks is a span, not a button. It is still marked as a link
    // for assistive technology further down.
    const link = document.createElement(preventClick ? 'span' : 'button');
    link.className = `${className} rorezuvu-link`.trim();
    if (!preventClick) {
      link.classList.add('text-button', 'link-style');
    }
    Tooltip.install(link, title);
    if (href) {
      link.setAttribute('href', href);
    }
    link.setAttribute('jslog', `${VisualLogging.link(jslogContext).track({click: true})}`);
    if (text instanceof HTMLElement) {
      link.append(text);
    } else if (bypassURLTrimming) {
      link.classList.add('rorezuvu-link-styled-trim');
      appendTextWithoutHashes(link, text);
    } else {
      setTrimmedText(link, text, maxLength);
    }

    const info: LinkInfo = {
      icon: null,
      enableDecorator: false,
      uiLocation: null,
      liveLocation: null,
      url: href || null,
      lineNumber: null,
      columnNumber: null,
      inlineFrameIndex: 0,
      revealable: null,
      fallback: null,
    };
    // Callers go on filling the returned object after this, for instance with a fallback or a
    // revealable, and later steps get at it again through `linkInfo(link)`.
    setLinkInfo(link, info);
    if (preventClick) {
      link.classList.add('rorezuvu-link-prevent-click');
    } else {
      // Reads `info` at the time of the click, so a location that arrived after the link was made
      // counts. A click that `handleClick` does not take goes on to the elements around the link.
      link.addEventListener('click', event => {
        rnPerfMetrics.stackTraceFrameClicked(info.liveLocation !== null);
        if (handleClick(event)) {
          event.consume(true);
        }
      });
    }
    ARIAUtils.markAsLink(link);
    // With -1, script can still focus the link, but the Tab key passes over it.
    link.tabIndex = tabStop ? 0 : -1;
    return {link, linkInfo: info};
  }

  static readonly setTrimmedText = setTrimmedText;
  static readonly appendTextWithoutHashes = appendTextWithoutHashes;
  static readonly appendHiddenText = appendHiddenText;
  static readonly untruncatedNodeText = untruncatedNodeText;

  // ---- What links lead to

  static readonly linkInfo = linkInfo;
  static readonly linkActions = linkActions;
  static readonly invokeFirstAction = invokeFirstAction;
  static readonly handleClick = handleClick;

  static uiLocation(link: Element): UILocation | null {
    return linkInfo(link)?.uiLocation ?? null;
  }

  /** For links that other elements draw themselves. */
  static handleClickFromNewComponentLand(linkInfo: Partial<LinkInfo>): void {
    invokeFirstAction(linkInfo);
  }

  /**
   * Does not undo an earlier binding. If the link is already bound to another file, call
   * `unbindUILocation` first, or the link stays in that file's set and keeps getting its updates.
   */
  static bindUILocation(link: Element, uiLocation: UILocation): void {
    const info = linkInfo(link);
    if (info) {
      info.uiLocation = uiLocation;
      const links = linksByUISourceCode.get(uiLocation.uiSourceCode) ?? new Set();
      linksByUISourceCode.set(uiLocation.uiSourceCode, links.add(link));
    }
  }

  static unbindUILocation(link: Element): void {
    const info = linkInfo(link);
    // A link that is not bound is left as it is, so repeated calls do no harm. The location is
    // cleared last because the file to unlist is read from it.
    if (info?.uiLocation) {
      const {uiSourceCode} = info.uiLocation;
      const links = linksByUISourceCode.get(uiSourceCode);
      links?.delete(link);
      if (!links?.size) {
        linksByUISourceCode.delete(uiSourceCode);
      }
      info.uiLocation = null;
    }
  }

  static bindBreakpoint(link: Element, uiLocation: UILocation): void {
    const info = linkInfo(link);
    const breakpoint = BreakpointManager.instance().findBreakpoint(uiLocation);
    // Without a breakpoint at the place, `revealable` keeps its value, so the link leads to the
    // code.
    if (info && breakpoint) {
      info.revealable = breakpoint;
    }
  }

  /**
   * Clears whatever `revealable` holds, not only a breakpoint. `#updateAnchor` therefore calls it
   * just for links that asked for breakpoints.
   */
  static unbindBreakpoint(link: Element): void {
    const info = linkInfo(link);
    if (info) {
      info.revealable = null;
    }
  }

  // ---- Decorations

  /** There is one for the whole page, set at its start. */
  static setLinkDecorator(linkDecorator: LinkDecorator): void {
    if (decorator) {
      throw new Error('Cannot re-register link decorator.');
    }
    decorator = linkDecorator;
    decorator.addEventListener('LinkIconChanged', ({data: uiSourceCode}) => {
      for (const link of linksByUISourceCode.get(uiSourceCode) ?? []) {
        Linkifier.updateLinkDecorations(link);
      }
    });
    // Links bound before the decorator was set got no icon then, so they are gone through once
    // here.
    for (const linkifier of instances) {
      linkifier.updateAllAnchorDecorations();
    }
  }

  static updateLinkDecorations(link: Element): void {
    const info = linkInfo(link);
    // Needs a decorator, a link that opted in and a bound file. If one is missing, an icon already
    // there is left alone.
    if (!decorator || !info?.enableDecorator || !info.uiLocation) {
      return;
    }
    // The old icon goes before the new one is asked for, so repeated calls leave at most one. A
    // null from the decorator leaves none.
    info.icon?.remove();
    info.icon = decorator.linkIcon(info.uiLocation.uiSourceCode);
    if (info.icon) {
      info.icon.style.marginRight = '2px';
      link.prepend(info.icon);
    }
  }

  // ---- Handlers

  static readonly linkHandlerSetting = linkHandlerSetting;
  static readonly registerLinkHandler = registerLinkHandler;
  static readonly unregisterLinkHandler = unregisterLinkHandler;
}

/** What a plain link to the address says. */
export function textOfURL(url: string, options: LinkifyURLOptions = {}): string {
  const {text, omitOrigin, omitPath, lineNumber, columnNumber, showColumnNumber} = options;
  if (!url || ParsedURL.schemeIs(url, 'javascript:')) {
    return text || url || i18nString(UIStrings.unknown);
  }
  // Without `omitOrigin` the whole address stands in for the origin, so the remainder two lines
  // below is empty and the name falls through to `text` or the file name.
  const origin = omitOrigin ? ParsedURL.extractOrigin(url) : url;
  const fileName = (omitPath && nameOfScriptFile(url)) || displayNameForURL(url);
  // What remains after the origin wins over `text`. With an origin cut off before /lib/a.js, the
  // name is /lib/a.js even if a text is given.
  const name = (url.startsWith(origin) && url.slice(origin.length)) || text || fileName;
  // A given text is taken as complete and gets no position.
  if (lineNumber === undefined || text) {
    return name;
  }
  return `${name}:${lineNumber + 1}${showColumnNumber && columnNumber !== undefined ? `:${columnNumber + 1}` : ''}`;
}
