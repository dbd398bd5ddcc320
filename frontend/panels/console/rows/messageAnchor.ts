/*
 * Builds the part of a console row that links to where the message came from. Cookie issues can
 * lead to the cookie report instead, while other messages get a source link, followed by icons for
 * the affected request and issue. The resolvers are just handed on to these icons. If no link can
 * be made, the row gets no anchor and therefore no icons either.
 */
import {Action} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {hostConfig} from '#core/root/Runtime.ts';
import type {IssueResolver} from '#models/issues_manager/IssueResolver.ts';
import {NetworkLog} from '#models/logs/NetworkLog.ts';
import type {RequestResolver} from '#models/logs/RequestResolver.ts';
import {CookieReport} from '#panels/security/forward/CookieReport.ts';
import {IssueLinkIcon} from '#ui/components/issue_counter/IssueLinkIcon.ts';
import {RequestLinkIcon} from '#ui/components/request_link_icon/RequestLinkIcon.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import type {RowContext} from './RowContext.ts';

const UIStrings = {
  cookieReport: 'See the cookie report',
  showCookieReport: 'Click to open privacy and security panel and show third-party cookie report',
} as const;
const str_ = i18n.registerUIStrings('panels/console/messageAnchor', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Find the request or issue for a link, even if it is reported later. */
export interface Resolvers {
  readonly requestResolver: RequestResolver;
  readonly issueResolver: IssueResolver;
}

/** Creates the link to the message's source and to its request or issue. Returns null if the source is not known. */
export function buildMessageAnchor(row: RowContext, resolvers: Resolvers): HTMLElement | null {
  // Both conditions are needed: with the setting off or absent, a cookie issue is treated like any
  // other message and needs a source of its own.
  const isCookieReport = Boolean(row.message.isCookieReportIssue && hostConfig.rorEzuvuPrivacyUI?.enabled);
  const link = isCookieReport ? createCookieReportLink() : createSourceLink(row);
  if (!link) {
    return null;
  }
  const anchor = row.createSpan();
  anchor.className = 'console-message-anchor';
  anchor.classList.toggle('cookie-report-anchor', isCookieReport);
  anchor.append(row.parts.addLink(link));
  // A message with both a request and an issue gives link, space, icon, space, icon, space. The
  // last space separates the anchor from whatever follows it.
  for (const icon of isCookieReport ? [] : createAffectedResourceLinks(row, resolvers)) {
    anchor.append(' ', icon);
  }
  anchor.append(' ');
  return anchor;
}

function createCookieReportLink(): HTMLElement {
  return Linkifier.linkifyRevealable(
    new CookieReport(),
    i18nString(UIStrings.cookieReport),
    undefined,
    i18nString(UIStrings.showCookieReport),
  );
}

function createSourceLink({message, links}: RowContext): HTMLElement | null {
  const {idScope, scriptId, stackTrace, stackFrameWithBreakpoint, url, line, column} = message;
  // Each way of linking below needs this scope, so a URL alone is not enough.
  if (!idScope) {
    return null;
  }
  const isAboutStyleSheet = NetworkLog.requestForConsoleMessage(message)?.resourceType().isStyleSheet();
  const options = {
    columnNumber: column,
    inlineFrameIndex: 0,
    userMetric: isAboutStyleSheet ? Action.StyleSheetInitiatorLinkClicked : undefined,
  };
  // The first source that applies wins: the frame with the breakpoint, then the script id, then
  // the top of the stack trace, and the bare URL last. A message with both a script id and a stack
  // trace is thus linked by its script id.
  if (stackFrameWithBreakpoint) {
    return links.maybeLinkifyConsoleCallFrame(idScope, stackFrameWithBreakpoint, {
      ...options,
      revealBreakpoint: true,
    });
  }
  if (scriptId) {
    return links.linkifyScriptLocation(idScope, scriptId, url ?? '', line, options);
  }
  if (stackTrace?.callFrames.length) {
    return links.linkifyStackTraceTopFrame(idScope, stackTrace);
  }
  // The URL can also be the word 'undefined' as a string, which counts as no URL.
  return url && url !== 'undefined' ? links.linkifyScriptLocation(idScope, null, url, line, options) : null;
}

function createAffectedResourceLinks(row: RowContext, {requestResolver, issueResolver}: Resolvers): HTMLElement[] {
  const {requestId, issueId} = row.message.getAffectedResources() ?? {};
  // One empty span stands in for each id that is present, so a message with just a request id gets
  // one span.
  if (row.isTextOnly) {
    // These links are icons.
    return [requestId, issueId].filter(Boolean).map(() => row.createSpan());
  }
  const icons = [];
  if (requestId) {
    const icon = new RequestLinkIcon();
    icon.data = {affectedRequest: {requestId}, requestResolver, displayURL: false};
    icons.push(icon);
  }
  if (issueId) {
    const icon = new IssueLinkIcon();
    icon.data = {issueId, issueResolver};
    icons.push(icon);
  }
  for (const icon of icons) {
    icon.classList.add('resource-links');
  }
  return icons;
}
