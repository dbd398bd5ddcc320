/*
 * Draws the cells of a request's row in the log. Each renderer reads the request behind a node and
 * appends text, icons or links to the cell it is given; nothing is cleared first, so the cell must
 * be empty. Two helpers are shared: setTextAndTitle() sets a text with its tooltip, and
 * appendSubtitle() adds the second line. Presses that should open the details are passed on as
 * RequestActivated events of the node's parent view. The initiator cell also leaves its element,
 * and for scripts its link, on the node.
 */
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {isMac} from '#core/host/Platform.ts';
import {Action} from '#core/host/UserMetrics.ts';
import {formatBytesToKb} from '#core/i18n/ByteUtilities.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {secondsToString} from '#core/i18n/TimeUtilities.ts';
import {trimMiddle} from '#core/platform/StringUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {displayNameForURL} from '#models/bindings/ResourceUtils.ts';
import {NetworkLog} from '#models/logs/NetworkLog.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {PanelUtils} from '#panels/utils/PanelUtils.ts';
import {FloatingButton} from '#ui/components/floating_button/FloatingButton.ts';
import {Icon} from '#ui/components/icon_button/Icon.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {uiLabelForNetworkPriority} from '#ui/legacy/components/utils/NetworkPriorities.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import {NetworkRequestId} from '../forward/NetworkRequestId.ts';
import type {NetworkRequestNode} from './NetworkDataGridNode.ts';

/**
 * The keys from alternativeJobWonWithoutRace onwards are values of a request's
 * alternateProtocolUsage. The protocol cell looks its tooltip up by that value, so these keys must
 * keep their names.
 */
const UIStrings = {
  // Status
  data: 'Data URL',
  canceled: 'Canceled',
  finished: 'Finished',
  failed: 'Failed',
  pendingq: 'Pending',
  unknown: 'Unknown',
  unknownExplanation:
    'The request belongs to a page that is gone, so nothing more will be learnt of it, not even whether it was answered in full.',
  corsError: 'CORS error',
  crossoriginResourceSharingErrorS: 'Cross-origin resource sharing error: {PH1}',
  webBundleError: 'Web Bundle error',
  blockeds: 'Blocked: {PH1}',
  blockedTooltip: 'This request was blocked because its headers are not as they should be. Click to see them.',
  // Why it was blocked
  other: 'other',
  csp: 'csp',
  origin: 'origin',
  rorezuvu: 'RorEzuvu',
  integrity: 'integrity',
  // Initiator
  push: 'Push / ',
  parser: 'Parser',
  redirect: 'Redirect',
  script: 'Script',
  preload: 'Preload',
  signedexchange: 'signed-exchange',
  preflight: 'Preflight',
  otherC: 'Other',
  selectTheRequestThatTriggered: 'Select the request that triggered this preflight',
  sPreflight: '{PH1} + Preflight',
  selectPreflightRequest: 'Select the preflight request',
  webBundleInnerRequest: 'Request served from a Web Bundle',
  // Size
  memoryCache: 'Memory cache',
  servedFromMemoryCacheResource: 'Served from the memory cache, resource size: {PH1}',
  serviceWorker: '`ServiceWorker`',
  servedFromServiceWorkerResource: 'Served from a `ServiceWorker`, resource size: {PH1}',
  matchedToServiceWorkerRouter: 'Matched rule {PH1} of the `ServiceWorker` router, resource size: {PH2}',
  matchedToServiceWorkerRouterWithNetworkSource:
    'Matched rule {PH1} of the `ServiceWorker` router, {PH2} transferred over the network, resource size: {PH3}',
  servedFromSignedHttpExchange: 'Served from a signed HTTP exchange, resource size: {PH1}',
  webBundle: 'Web Bundle',
  servedFromWebBundle: 'Served from a Web Bundle, resource size: {PH1}',
  prefetchCache: 'Prefetch cache',
  servedFromPrefetchCacheResource: 'Served from the prefetch cache, resource size: {PH1}',
  transferredOverNetworkResource: '{PH1} transferred over network, resource size: {PH2}',
  diskCache: 'Disk cache',
  servedFromDiskCacheResourceSizeS: 'Served from the disk cache, resource size: {PH1}',
  // Time
  pending: 'Pending',
  timeSubtitleTooltipText: 'Latency: the time from the request to its response',
  // Priority
  initialPriorityToolTip: '{PH1}, at first {PH2}',
  // Protocol
  alternativeJobWonWithoutRace: 'An alternative protocol was used without a race, because the server offers it',
  alternativeJobWonRace: 'An alternative protocol was used, because it won the race against the usual connection',
  mainJobWonRace: 'The usual connection was used, because it won the race against an alternative protocol',
  mappingMissing: 'No alternative protocol was used: none was known for the server yet',
  broken: 'No alternative protocol was used: the one that the server offers did not work before',
  dnsAlpnH3JobWonWithoutRace: 'HTTP/3 was used without a race, because the DNS record of the server offers it',
  dnsAlpnH3JobWonRace: 'HTTP/3, which the DNS record of the server offers, was used, because it won the race',
} as const;
const str_ = i18n.registerUIStrings('panels/network/requestCells', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * In characters. A longer name loses its middle and keeps its start and end.
 */
const MAX_NAME_LENGTH = 100;
/**
 * The button appears only if an action with this id is registered.
 */
const AI_ACTION = 'morvish.network-floating-button';

/**
 * The texts for blocking reasons, and whether the headers contain details. Texts that are in no string table are
 * technical names.
 */
const BLOCKED_REASONS: Partial<Record<Protocol.Network.BlockedReason, [text: () => string, isLink?: boolean]>> = {
  csp: [() => i18nString(UIStrings.csp)],
  'mixed-content': [() => 'mixed-content'],
  origin: [() => i18nString(UIStrings.origin)],
  inspector: [() => i18nString(UIStrings.rorezuvu)],
  'subresource-filter': [() => 'subresource-filter'],
  'content-type': [() => 'content-type'],
  'coep-frame-resource-needs-coep-header': [() => 'CoepFrameResourceNeedsCoepHeader', true],
  'coop-sandboxed-iframe-cannot-navigate-to-coop-page': [() => 'CoopSandboxedIframeCannotNavigateToCoopPage', true],
  'corp-not-same-origin': [() => 'NotSameOrigin', true],
  'corp-not-same-site': [() => 'NotSameSite', true],
  'corp-not-same-origin-after-defaulted-to-same-origin-by-coep': [
    () => 'NotSameOriginAfterDefaultedToSameOriginByCoep',
    true,
  ],
  'sri-message-signature-mismatch': [() => i18nString(UIStrings.integrity), true],
};

/** Fills a cell of a request's row. */
export type CellRenderer = (node: NetworkRequestNode, cell: HTMLElement) => void;

/** For cells that show a plain text. */
export const renderText =
  (textOf: (request: NetworkRequest, node: NetworkRequestNode) => string): CellRenderer =>
  (node, cell) =>
    setTextAndTitle(cell, textOf(node.request(), node));

/** For cells with the number of a request's cookies, for example. */
export const renderCount = (listOf: (request: NetworkRequest) => readonly unknown[] | undefined): CellRenderer =>
  renderText(request => String(listOf(request)?.length ?? ''));

// ---- The first columns

export function renderPrimaryCell(
  node: NetworkRequestNode,
  cell: HTMLElement,
  columnId: 'name' | 'path' | 'url',
): void {
  const request = node.request();
  const view = node.parentView();
  // Whichever column comes first carries the indentation, the icon, the AI button and the
  // listeners, so a row has them at most once however its columns are arranged. The listeners are
  // new functions each time: drawing into the same cell twice would make them run twice.
  if (node.dataGrid?.indexOfVisibleColumn(columnId) === 0) {
    cell.style.paddingLeft = node.leftPadding ? `${node.leftPadding}px` : '';
    // Lets the cell take the focus by script or click, without making it a stop for the Tab key.
    cell.tabIndex = -1;
    cell.addEventListener('dblclick', () => openInNewTab(request));
    cell.addEventListener('mousedown', event => {
      // With other buttons, the details would cover the context menu.
      if (event.button === 0 && !(isMac() && event.ctrlKey)) {
        // Selected first, so that listeners of the event find this request selected.
        node.select();
        view.dispatchEventToListeners('RequestActivated', {showPanel: true});
      }
    });
    cell.addEventListener('focus', () => view.resetFocus());
    cell.append(PanelUtils.getIconForNetworkRequest(request));
    const aiButton = createAiButtonIfAvailable(node);
    if (aiButton) {
      cell.append(aiButton);
    }
  }
  // These columns show the address as it is, without shortening, subtitle or tooltip.
  if (columnId !== 'name') {
    cell.append(columnId === 'path' ? request.pathname : request.url());
    return;
  }

  if (request.webBundleInnerRequestInfo()) {
    cell.append(createWebBundleIcon(request));
  }
  const name = trimMiddle(node.displayName(), MAX_NAME_LENGTH);
  // The label is decorated by the target, so a request without a network manager shows the bare
  // name.
  cell.append(request.networkManager?.target().decorateLabel(name) ?? name);
  appendSubtitle(cell, request.path());
  // A data URL contains the whole content, which would fill the tooltip.
  if (!request.url().startsWith('data')) {
    Tooltip.install(cell, request.url());
  }
}

/** URLs come from the app and are not trusted: only web addresses are opened in the developer's browser. */
function openInNewTab(request: NetworkRequest): void {
  // Upper and lower case are both accepted, so HTTPS: passes, while data:, file: and an app's own
  // scheme do not.
  if (/^https?:/i.test(request.url())) {
    InspectorFrontendHostInstance.openInNewTab(request.url());
  }
}

/**
 * The icon links to the request of the bundle. If that request's id or the network manager is
 * missing, there is nothing to link to and the bare icon is returned.
 */
function createWebBundleIcon(request: NetworkRequest): HTMLElement {
  const icon = Icon.create('bundle', 'icon');
  icon.style.color = 'var(--icon-info)';
  const title = i18nString(UIStrings.webBundleInnerRequest);
  icon.title = title;
  const bundleRequestId = request.webBundleInnerRequestInfo()?.bundleRequestId;
  return bundleRequestId && request.networkManager
    ? Linkifier.linkifyRevealable(
        new NetworkRequestId(bundleRequestId, request.networkManager),
        icon,
        undefined,
        title,
        undefined,
        'webbundle-request',
      )
    : icon;
}

/** The button of the AI assistant, which is shown while the pointer is over the row. */
function createAiButtonIfAvailable(node: NetworkRequestNode): HTMLElement | null {
  const registry = ActionRegistry.instance();
  if (!registry.hasAction(AI_ACTION)) {
    return null;
  }
  const action = registry.getAction(AI_ACTION);
  const container = document.createElement('span');
  container.className = 'ai-button-container';
  const button = new FloatingButton({title: action.title(), iconName: 'smart-assistant'});
  button.addEventListener(
    'click',
    event => {
      event.stopPropagation();
      // The action is executed without being told the request, so the row has to be selected
      // before it runs.
      node.select();
      void action.execute();
    },
    {capture: true},
  );
  // Otherwise the press would bubble to the cell, whose own listener opens the details.
  button.addEventListener('mousedown', event => event.stopPropagation(), {capture: true});
  container.append(button);
  return container;
}

export function renderMethodCell(node: NetworkRequestNode, cell: HTMLElement): void {
  const request = node.request();
  const preflightRequest = request.preflightRequest();
  if (!preflightRequest) {
    setTextAndTitle(cell, request.requestMethod);
    return;
  }
  // The text ends in a plus sign and the link follows it: GET + Preflight. The tooltip is given
  // separately, because a copy of the text would end at the plus sign.
  setTextAndTitle(cell, `${request.requestMethod} + `, i18nString(UIStrings.sPreflight, {PH1: request.requestMethod}));
  cell.append(
    Linkifier.linkifyRevealable(
      preflightRequest,
      i18nString(UIStrings.preflight),
      undefined,
      i18nString(UIStrings.selectPreflightRequest),
      undefined,
      'preflight-request',
    ),
  );
}

/**
 * Shows the first state that applies, so the order of the branches decides. A canceled request
 * with status 204 passes by the Canceled branch, which needs a missing status, and shows 204. A
 * blocked request with a status below 400 shows the block and not the number.
 */
export function renderStatusCell(node: NetworkRequestNode, cell: HTMLElement): void {
  const request = node.request();
  // Failures keep their full strength. Otherwise cached answers and requests without a status are
  // dimmed, pending ones included.
  cell.classList.toggle('network-dim-cell', !node.isFailed() && (request.cached() || !request.statusCode));

  // An error of a bundle comes before one of a request served from it, and both come before the
  // request's own state.
  const bundleError = request.webBundleInfo()?.errorMessage ?? request.webBundleInnerRequestInfo()?.errorMessage;
  if (bundleError) {
    setTextAndTitle(cell, i18nString(UIStrings.webBundleError), bundleError);
    return;
  }
  const corsErrorStatus = request.corsErrorStatus();
  // Canceled, blocked and CORS failures have branches of their own below, with a more precise
  // text.
  if (request.failed && !request.canceled && !request.wasBlocked() && !corsErrorStatus) {
    const failed = i18nString(UIStrings.failed);
    const description = request.localizedFailDescription;
    setTextAndTitle(cell, failed, description ? `${failed} ${description}` : undefined);
    if (description) {
      // Marked as always visible, so that the reason can be read in small rows too.
      appendSubtitle(cell, description, true);
    }
  } else if (request.statusCode >= 400) {
    // Stands before the blocked and CORS branches: with a CORS error and status 404, the cell
    // shows 404.
    renderStatusCode(request, cell);
  } else if (!request.statusCode && request.parsedURL.isDataURL()) {
    setTextAndTitle(cell, i18nString(UIStrings.data));
  } else if (!request.statusCode && request.canceled) {
    setTextAndTitle(cell, i18nString(UIStrings.canceled));
  } else if (request.wasBlocked()) {
    renderBlockedReason(node, cell);
  } else if (corsErrorStatus) {
    setTextAndTitle(
      cell,
      i18nString(UIStrings.corsError),
      i18nString(UIStrings.crossoriginResourceSharingErrorS, {PH1: corsErrorStatus.corsError}),
    );
  } else if (request.statusCode) {
    renderStatusCode(request, cell);
  } else if (request.finished) {
    setTextAndTitle(cell, i18nString(UIStrings.finished));
  } else if (request.senderHasGone) {
    // Comes after the test for finished requests, since one that has ended is known to be over
    // even if its page is gone.
    setTextAndTitle(cell, i18nString(UIStrings.unknown), i18nString(UIStrings.unknownExplanation));
  } else {
    setTextAndTitle(cell, i18nString(UIStrings.pendingq));
  }
}

function renderStatusCode(request: NetworkRequest, cell: HTMLElement): void {
  // For status 404 the cell shows the number, with Not Found as the subtitle and both in the
  // tooltip.
  const text = request.getInferredStatusText();
  cell.append(String(request.statusCode));
  appendSubtitle(cell, text);
  Tooltip.install(cell, `${request.statusCode} ${text}`);
}

function renderBlockedReason(node: NetworkRequestNode, cell: HTMLElement): void {
  const reason = node.request().blockedReason();
  // A missing reason and one that the table lacks both become other. The texts are functions, so
  // they are translated when a cell is drawn and not while the module loads.
  const [reasonText, isLink] = (reason && BLOCKED_REASONS[reason]) ?? [() => i18nString(UIStrings.other)];
  const text = i18nString(UIStrings.blockeds, {PH1: reasonText()});
  if (!isLink) {
    setTextAndTitle(cell, text);
    return;
  }
  // The text goes into an element of its own, so that a click counts only on the text and not on
  // the rest of the cell.
  const link = cell.createChild('span', 'rorezuvu-link');
  link.textContent = text;
  link.addEventListener('click', () =>
    node.parentView().dispatchEventToListeners('RequestActivated', {showPanel: true, tab: 'headers-component'}),
  );
  Tooltip.install(cell, i18nString(UIStrings.blockedTooltip));
}

// ---- Where the request came from

export function renderInitiatorCell(node: NetworkRequestNode, cell: HTMLElement): void {
  const request = node.request();
  // Set for every kind of initiator, whereas linkifiedInitiatorAnchor is set below for scripts
  // only.
  node.initiatorCell = cell;
  const initiator = NetworkLog.instance().initiatorInfoForRequest(request);
  // A pushed response gets this prefix before whatever the initiator adds, for example Push /
  // Other.
  if (request.timing?.pushStart) {
    cell.append(i18nString(UIStrings.push));
  }

  switch (initiator.type) {
    case 'parser': {
      const {url, lineNumber, columnNumber} = initiator;
      const uiSourceCode = WorkspaceImpl.instance().uiSourceCodeForURL(url);
      const text =
        uiSourceCode && lineNumber !== undefined ? `${uiSourceCode.displayName()}:${lineNumber + 1}` : undefined;
      const isStyleSheet = request.resourceType().isStyleSheet();
      // Clicks on the link are counted for style sheets only.
      const userMetric = isStyleSheet ? Action.StyleSheetInitiatorLinkClicked : undefined;
      cell.append(Linkifier.linkifyURL(url, {text, lineNumber, columnNumber, userMetric}));
      appendSubtitle(cell, i18nString(UIStrings.parser));
      break;
    }
    case 'redirect': {
      Tooltip.install(cell, initiator.url);
      // Revealing the source makes sense only if it has a row in this view. Without one, or
      // without a known source, the link leads to the address instead.
      const source = request.redirectSource();
      cell.append(
        source && node.parentView().nodeForRequest(source)
          ? Linkifier.linkifyRevealable(
              source,
              displayNameForURL(source.url()),
              undefined,
              undefined,
              undefined,
              'redirect-source-request',
            )
          : Linkifier.linkifyURL(initiator.url, {jslogContext: 'redirect-source-request-url'}),
      );
      appendSubtitle(cell, i18nString(UIStrings.redirect));
      break;
    }
    case 'script': {
      const {stack, scriptId, url, lineNumber, columnNumber} = initiator;
      const {linkifier} = node;
      // A stack is preferred, and the link then shows its top frame. The single script location
      // serves as the fallback. Both links come from the node's own linkifier, unlike the static
      // calls in the other cases.
      const link = stack
        ? linkifier.linkifyStackTraceTopFrame(request.initiatorIdScope, stack)
        : linkifier.linkifyScriptLocation(request.initiatorIdScope, scriptId, url, lineNumber, {
            columnNumber,
            inlineFrameIndex: 0,
          });
      // The popover replaces the tooltip.
      Tooltip.install(link, '');
      node.linkifiedInitiatorAnchor = link;
      cell.append(link);
      appendSubtitle(cell, i18nString(UIStrings.script));
      cell.classList.add('network-script-initiated');
      break;
    }
    case 'preload':
      setTextAndTitle(cell, i18nString(UIStrings.preload));
      cell.classList.add('network-dim-cell');
      break;
    case 'signedExchange':
      cell.append(Linkifier.linkifyURL(initiator.url));
      appendSubtitle(cell, i18nString(UIStrings.signedexchange));
      break;
    case 'preflight':
      cell.append(i18nString(UIStrings.preflight));
      // Without the triggering request, the cell has the word alone.
      if (initiator.initiatorRequest) {
        const title = i18nString(UIStrings.selectTheRequestThatTriggered);
        const icon = Icon.create('arrow-up-down-circle');
        const link = Linkifier.linkifyRevealable(
          initiator.initiatorRequest,
          icon,
          undefined,
          title,
          'trailing-link-icon',
          'initator-request',
        );
        // The link contains nothing but an icon, so a screen reader needs the label.
        ARIAUtils.setLabel(link, title);
        cell.append(link);
      }
      break;
    default:
      setTextAndTitle(cell, i18nString(UIStrings.otherC));
      cell.classList.add('network-dim-cell');
  }
}

export const renderAddressSpace =
  (addressSpaceOf: (request: NetworkRequest) => Protocol.Network.IPAddressSpace | undefined): CellRenderer =>
  (node, cell) => {
    // A missing address space is treated like Unknown, and both leave the cell empty.
    const addressSpace = addressSpaceOf(node.request()) ?? 'Unknown';
    if (addressSpace !== 'Unknown') {
      cell.append(addressSpace);
    }
  };

// ---- Connection, sizes, times

export function renderProtocolCell(node: NetworkRequestNode, cell: HTMLElement): void {
  const request = node.request();
  const usage = request.alternateProtocolUsage;
  // Without a usage or a stated reason this stays undefined, and the tooltip falls back to the
  // name of the protocol.
  const reason = usage && usage !== 'unspecifiedReason' ? i18nString(UIStrings[usage]) : undefined;
  setTextAndTitle(cell, request.protocol, reason);
}

export function renderPriorityCell(node: NetworkRequestNode, cell: HTMLElement): void {
  const request = node.request();
  const labelOf = (priority: Protocol.Network.ResourcePriority | null): string =>
    priority ? uiLabelForNetworkPriority(priority) : '';
  const current = labelOf(request.priority());
  const initial = labelOf(request.initialPriority());
  // The tooltip names both priorities only if both are known; otherwise it repeats the current
  // one. A missing priority gives an empty text.
  setTextAndTitle(
    cell,
    current,
    current && initial ? i18nString(UIStrings.initialPriorityToolTip, {PH1: current, PH2: initial}) : undefined,
  );
  appendSubtitle(cell, initial);
}

export function renderSizeCell(node: NetworkRequestNode, cell: HTMLElement): void {
  const request = node.request();
  const resourceSize = formatBytesToKb(request.resourceSize);
  const transferSize = formatBytesToKb(request.transferSize);
  const served = whereServedFrom(request, transferSize, resourceSize);
  // A response that did not simply come over the network shows its origin in place of the
  // transferred size. With neither an origin nor a known size, the cell gets only an empty
  // subtitle.
  if (served) {
    setTextAndTitle(cell, ...served);
    cell.classList.add('network-dim-cell');
  } else if (request.isSizeKnown) {
    const title = i18nString(UIStrings.transferredOverNetworkResource, {PH1: transferSize, PH2: resourceSize});
    setTextAndTitle(cell, transferSize, title);
  }
  appendSubtitle(cell, request.isSizeKnown ? resourceSize : '');
}

/** Returns null for a normal network response. */
function whereServedFrom(
  request: NetworkRequest,
  transferSize: string,
  resourceSize: string,
): [text: string, tooltip: string] | null {
  // The first match wins, so the order matters: a matched router rule hides the plain
  // ServiceWorker label, and cached() comes last, after the memory and prefetch caches have had
  // their own labels.
  const size = {PH1: resourceSize};
  if (request.cachedInMemory()) {
    return [i18nString(UIStrings.memoryCache), i18nString(UIStrings.servedFromMemoryCacheResource, size)];
  }
  const routerInfo = request.serviceWorkerRouterInfo;
  const rule = routerInfo?.ruleIdMatched;
  // Rule 0 means that the router had rules, but none for this request.
  if (routerInfo && rule) {
    // The tooltip tells the transferred size only if the rule chose the network as the source.
    return [
      '(ServiceWorker router)',
      routerInfo.matchedSourceType === 'network'
        ? i18nString(UIStrings.matchedToServiceWorkerRouterWithNetworkSource, {
            PH1: rule,
            PH2: transferSize,
            PH3: resourceSize,
          })
        : i18nString(UIStrings.matchedToServiceWorkerRouter, {PH1: rule, PH2: resourceSize}),
    ];
  }
  // Reached with rule 0 as well, because 0 fails the test above. Such a request is labelled as
  // served by the worker.
  if (request.fetchedViaServiceWorker) {
    return [i18nString(UIStrings.serviceWorker), i18nString(UIStrings.servedFromServiceWorkerResource, size)];
  }
  if (request.redirectSourceSignedExchangeInfoHasNoErrors()) {
    return ['(signed-exchange)', i18nString(UIStrings.servedFromSignedHttpExchange, size)];
  }
  if (request.webBundleInnerRequestInfo()) {
    return [i18nString(UIStrings.webBundle), i18nString(UIStrings.servedFromWebBundle, size)];
  }
  if (request.fromPrefetchCache()) {
    return [i18nString(UIStrings.prefetchCache), i18nString(UIStrings.servedFromPrefetchCacheResource, size)];
  }
  if (request.cached()) {
    return [i18nString(UIStrings.diskCache), i18nString(UIStrings.servedFromDiskCacheResourceSizeS, size)];
  }
  // The caller then shows the transferred size, if it is known.
  return null;
}

export function renderTimeCell(node: NetworkRequestNode, cell: HTMLElement): void {
  const request = node.request();
  // A request to the same machine may take less than a millisecond. It is finished, not pending.
  if (request.duration > 0 || (request.duration === 0 && request.finished)) {
    setTextAndTitle(cell, secondsToString(request.duration));
    // Failed requests may have no response.
    const latency = request.latency < 0 ? '' : secondsToString(request.latency);
    appendSubtitle(cell, latency, false, i18nString(UIStrings.timeSubtitleTooltipText));
  } else if (request.senderHasGone) {
    // Reached without a usable duration. Pending would promise an end that can no longer be
    // observed.
    setTextAndTitle(cell, i18nString(UIStrings.unknown), i18nString(UIStrings.unknownExplanation));
  } else {
    cell.classList.add('network-dim-cell');
    setTextAndTitle(cell, i18nString(UIStrings.pending));
  }
}

// ---- Helpers

function setTextAndTitle(cell: HTMLElement, text: string, title = text): void {
  // The default title also applies when undefined is passed, which callers use to repeat the text
  // as the tooltip. An empty title is kept as it is.
  cell.append(text);
  Tooltip.install(cell, title);
}

/** Adds the second line of a large row. In a small row it follows the text, and only if `isAlwaysVisible` is set. */
function appendSubtitle(cell: HTMLElement, text: string, isAlwaysVisible = false, title?: string): void {
  // The element is created for an empty text too.
  const subtitle = cell.createChild('div', 'network-cell-subtitle');
  subtitle.classList.toggle('always-visible', isAlwaysVisible);
  // Set as plain text, so that markup in a path or an error description is not interpreted.
  subtitle.textContent = text;
  if (title) {
    Tooltip.install(subtitle, title);
  }
}
