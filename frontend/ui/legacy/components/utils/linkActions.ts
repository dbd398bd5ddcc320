/*
 * Keeps what each link leads to and turns that into an ordered list of things to do with it.
 * `setLinkInfo` stores the info under the link's element, `handleClick` fetches it again, and
 * `linkActions` derives the actions from the info, the workspace and the registered revealers and
 * handlers. The order of that list carries meaning, because a click runs its first entry. Nothing
 * is cached, so a changed setting or a newly loaded file counts from the next call on.
 */
import {RevealerRegistry, reveal, revealDestination} from '#core/common/registration/Revealer.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {LiveLocation} from '#models/bindings/LiveLocation.ts';
import {resourceForURL} from '#models/bindings/ResourceUtils.ts';
import type {UILocation} from '#models/workspace/UILocation.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {isBeingEdited} from '#ui/legacy/dom/ElementHelpers.ts';
import {copyFileNameLabel, copyLinkAddressLabel, openLinkExternallyLabel} from '#ui/legacy/dom/Labels.ts';
import {linkHandlerSetting, linkHandlers} from './LinkHandlerSettingUI.ts';

const UIStrings = {
  reveal: 'Reveal',
  revealInS: 'Reveal in {PH1}',
  openUsingS: 'Open using {PH1}',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/utils/linkActions', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** What a link leads to. Lines and columns count from 0. */
export interface LinkInfo {
  icon: HTMLElement | null;
  enableDecorator: boolean;
  uiLocation: UILocation | null;
  liveLocation: LiveLocation | null;
  url: string | null;
  lineNumber: number | null;
  columnNumber: number | null;
  inlineFrameIndex: number;
  /** Shown by the link in place of its location. */
  revealable: object | null;
  /** Takes the link's place when its target goes. */
  fallback: Element | null;
  /** Recorded when the link is followed. */
  userMetric?: number;
}

/** One thing to do with a link. The first is what a click does. */
export interface LinkAction {
  section: 'reveal' | 'clipboard';
  title: string;
  jslogContext: string;
  handler: () => void;
}

/**
 * The keys are weak, so an entry doesn't keep a link alive that has left the page.
 */
const linkInfos = new WeakMap<Node, LinkInfo>();

export function linkInfo(link: Node | null): LinkInfo | null {
  return (link && linkInfos.get(link)) ?? null;
}

export function setLinkInfo(link: Element, info: LinkInfo): void {
  linkInfos.set(link, info);
}

/**
 * A stored location wins. Otherwise the URL is looked up in the workspace as it stands and then
 * without its hash, so "a.js#x" still finds the file "a.js". Missing lines and columns count as 0.
 */
function uiLocationOf({uiLocation, url, lineNumber, columnNumber}: Partial<LinkInfo>): UILocation | null {
  if (uiLocation || !url) {
    return uiLocation ?? null;
  }
  const workspace = WorkspaceImpl.instance();
  const uiSourceCode = workspace.uiSourceCodeForURL(url) ?? workspace.uiSourceCodeForURL(ParsedURL.urlWithoutHash(url));
  return uiSourceCode?.uiLocation(lineNumber ?? 0, columnNumber ?? 0) ?? null;
}

export function openUsingLabel(title: string): string {
  return i18nString(UIStrings.openUsingS, {PH1: title});
}

/**
 * Without an info the list is empty. Otherwise the order is: the link handler chosen in the
 * settings, the revealer, the other handlers, a new tab, and last the entries for the clipboard.
 * Entries that don't apply are left out and the next one moves up, so a URL with neither revealer
 * nor handler opens in a new tab on a click.
 */
export function linkActions(info: Partial<LinkInfo> | null): LinkAction[] {
  if (!info) {
    return [];
  }
  const uiLocation = uiLocationOf(info);
  // Reads the location given in the info, not the one just looked up, so a link known by its URL
  // keeps that URL with its hash.
  const url = info.uiLocation?.uiSourceCode.contentURL() ?? info.url;
  const resource = url ? resourceForURL(url) : null;
  const contentProvider = uiLocation?.uiSourceCode ?? resource;
  // The object set for the link goes before the place in a file, and that before the bare
  // resource.
  const revealable = info.revealable ?? uiLocation ?? resource;

  const actions: LinkAction[] = [];
  // On pages without the matching panel, the object can't be revealed.
  if (revealable && RevealerRegistry.instance().getApplicableRegisteredRevealers(revealable).length) {
    const destination = revealDestination(revealable);
    actions.push({
      section: 'reveal',
      title: destination ? i18nString(UIStrings.revealInS, {PH1: destination}) : i18nString(UIStrings.reveal),
      jslogContext: 'reveal',
      handler: () => void reveal(revealable),
    });
  }
  if (contentProvider) {
    const lineNumber = uiLocation?.lineNumber ?? info.lineNumber ?? 0;
    for (const [title, handler] of linkHandlers) {
      const action: LinkAction = {
        section: 'reveal',
        title: openUsingLabel(title),
        jslogContext: 'open-using',
        handler: () => handler(contentProvider, lineNumber),
      };
      // With handlers A and B and B chosen, the titles come out as B, reveal, A.
      if (title === linkHandlerSetting().get()) {
        actions.unshift(action);
      } else {
        actions.push(action);
      }
    }
  }
  // A URL known just from the location's file isn't enough here: there must be a resource for it
  // or a URL in the info.
  if (url && (resource || info.url)) {
    actions.push(
      {
        section: 'reveal',
        title: openLinkExternallyLabel(),
        jslogContext: 'open-in-new-tab',
        handler: () => InspectorFrontendHostInstance.openInNewTab(url),
      },
      {
        section: 'clipboard',
        title: copyLinkAddressLabel(),
        jslogContext: 'copy-link-address',
        handler: () => void InspectorFrontendHostInstance.copyText(url),
      },
    );
  }
  if (uiLocation) {
    actions.push({
      section: 'clipboard',
      title: copyFileNameLabel(),
      jslogContext: 'copy-file-name',
      handler: () => void InspectorFrontendHostInstance.copyText(uiLocation.uiSourceCode.displayName()),
    });
  }
  return actions;
}

/** Tells whether there was an action. */
export function invokeFirstAction(info: Partial<LinkInfo>): boolean {
  const [action] = linkActions(info);
  if (!action) {
    return false;
  }
  // The action starts before the metric is recorded, so a link without actions isn't counted.
  action.handler();
  if (info.userMetric) {
    userMetrics.actionTaken(info.userMetric);
  }
  return true;
}

/** Follows the clicked link, unless the user edits it or marks text in it. Tells whether it led anywhere. */
export function handleClick(event: Event): boolean {
  // The info belongs to the element that listens, while the event's target may be a node inside
  // it. The browser clears `currentTarget` after dispatch, so this must run within the listener.
  const link = event.currentTarget as Element;
  const info = linkInfo(link);
  if (!info || isBeingEdited(event.target as Node) || link.hasSelection()) {
    return false;
  }
  return invokeFirstAction(info);
}
