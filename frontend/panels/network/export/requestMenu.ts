/*
 * Fills the context menu of a network request with items for copying, replaying, overriding,
 * clearing and blocking. The copy items for one request and for the whole log draw on the same
 * table of command formats, and they all end in one helper that writes the clipboard or shows why
 * it could not. Most texts are produced only when an item is chosen; headers and the stack trace
 * are taken while the menu is built, because they decide whether their item exists. The blocking
 * items compare the request with the current patterns and then store a new list in place of the
 * old one.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {isWin} from '#core/host/Platform.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {trimMiddle} from '#core/platform/StringUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {experiments} from '#core/root/Runtime.ts';
import {MultitargetNetworkManager} from '#core/sdk/network/MultitargetNetworkManager.ts';
import {NetworkManager} from '#core/sdk/network/NetworkManager.ts';
import {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {NetworkLog} from '#models/logs/NetworkLog.ts';
import {isForbiddenNetworkUrl} from '#models/persistence/overridePaths.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import {areOverridesOffered, enableHeaderOverrides} from '#panels/persistence/overridesSetup.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {beautifyFunctionName} from '#ui/legacy/dom/Labels.ts';
import type {ContextMenu, ContextSubMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {ConfirmDialog} from '#ui/legacy/overlays/ConfirmDialog.ts';
import {MessageDialog} from '#ui/legacy/overlays/MessageDialog.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {UIRequestLocation} from '../forward/UIRequestLocation.ts';
import type {NetworkLogView} from '../log/NetworkLogView.ts';
import {FetchStyle, generateCurlCommand, generateFetchCall, generatePowerShellCommand} from './copyCommands.ts';
import {harTextOf} from './harFiles.ts';

const UIStrings = {
  copy: 'Copy',
  copyURL: 'Copy URL',
  copyAllURLs: 'Copy all URLs',
  copyAllListedURLs: 'Copy all listed URLs',
  copyRequestHeaders: 'Copy request headers',
  copyResponseHeaders: 'Copy response headers',
  copyResponse: 'Copy response',
  copyStacktrace: 'Copy stack trace',
  copyAsCurl: 'Copy as `cURL`',
  copyAllAsCurl: 'Copy all as `cURL`',
  copyAllListedAsCurl: 'Copy all listed as `cURL`',
  copyAsCurlCmd: 'Copy as `cURL` (`cmd`)',
  copyAllAsCurlCmd: 'Copy all as `cURL` (`cmd`)',
  copyAllListedAsCurlCmd: 'Copy all listed as `cURL` (`cmd`)',
  copyAsCurlBash: 'Copy as `cURL` (`bash`)',
  copyAllAsCurlBash: 'Copy all as `cURL` (`bash`)',
  copyAllListedAsCurlBash: 'Copy all listed as `cURL` (`bash`)',
  copyAsPowershell: 'Copy as `PowerShell`',
  copyAllAsPowershell: 'Copy all as `PowerShell`',
  copyAllListedAsPowershell: 'Copy all listed as `PowerShell`',
  copyAsFetch: 'Copy as `fetch`',
  copyAllAsFetch: 'Copy all as `fetch`',
  copyAllListedAsFetch: 'Copy all listed as `fetch`',
  copyAsNodejsFetch: 'Copy as `fetch` (`Node.js`)',
  copyAllAsNodejsFetch: 'Copy all as `fetch` (`Node.js`)',
  copyAllListedAsNodejsFetch: 'Copy all listed as `fetch` (`Node.js`)',
  copyAllAsHarSanitized: 'Copy all as `HAR` (sanitized)',
  copyAllListedAsHarSanitized: 'Copy all listed as `HAR` (sanitized)',
  copyAllAsHarWithSensitiveData: 'Copy all as `HAR` (with sensitive data)',
  copyAllListedAsHarWithSensitiveData: 'Copy all listed as `HAR` (with sensitive data)',
  couldNotCopy: 'Could not copy',
  clearBrowserCache: 'Clear browser cache',
  areYouSureYouWantToClearBrowser: 'Are you sure you want to clear browser cache?',
  clearBrowserCookies: 'Clear browser cookies',
  areYouSureYouWantToClearBrowserCookies: 'Are you sure you want to clear browser cookies?',
  blockRequestUrl: 'Block request URL',
  blockRequestDomain: 'Block request domain',
  unblockS: 'Unblock {PH1}',
  replayXhr: 'Replay XHR',
  overrideHeaders: 'Override headers',
} as const;
const str_ = i18n.registerUIStrings('panels/network/requestMenu', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const AI_ACTION = 'morvish.network-panel-context';
const BLOCKING_VIEW = 'network.blocked-urls';
/**
 * Limits only what the unblock title shows. Comparing and removing patterns use the full text.
 */
const MAX_PATTERN_LENGTH = 20;

/** A format for copying requests, with the menu titles for one, all and all listed requests. */
interface CommandForm {
  /**
   * These are the untranslated strings; `i18nString` is applied when an item is added.
   */
  texts: readonly [one: string, all: string, listed: string];
  /**
   * Used as a suffix: `as-fetch` becomes `copy-as-fetch` for one request and `copy-all-as-fetch`
   * for the log.
   */
  jslogContext: string;
  /**
   * May reject. For a single request the reason is shown to the user, while copying all requests
   * leaves out the one that failed.
   */
  generate: (request: NetworkRequest) => Promise<string>;
}

/**
 * The order here is the order in both menus. Windows gets five forms, since `cmd` and `bash` need
 * different quoting for cURL; other platforms get four, with a single cURL form.
 */
function commandForms(): CommandForm[] {
  const forWindows = (request: NetworkRequest) => generateCurlCommand(request, 'win');
  const forShells = (request: NetworkRequest) => generateCurlCommand(request, 'unix');
  return [
    ...(isWin()
      ? [
          {
            texts: [UIStrings.copyAsCurlCmd, UIStrings.copyAllAsCurlCmd, UIStrings.copyAllListedAsCurlCmd] as const,
            jslogContext: 'as-curl-cmd',
            generate: forWindows,
          },
          {
            texts: [UIStrings.copyAsCurlBash, UIStrings.copyAllAsCurlBash, UIStrings.copyAllListedAsCurlBash] as const,
            jslogContext: 'as-curl-bash',
            generate: forShells,
          },
        ]
      : [
          {
            texts: [UIStrings.copyAsCurl, UIStrings.copyAllAsCurl, UIStrings.copyAllListedAsCurl] as const,
            jslogContext: 'as-curl',
            generate: forShells,
          },
        ]),
    {
      texts: [UIStrings.copyAsPowershell, UIStrings.copyAllAsPowershell, UIStrings.copyAllListedAsPowershell],
      jslogContext: 'as-powershell',
      generate: generatePowerShellCommand,
    },
    {
      texts: [UIStrings.copyAsFetch, UIStrings.copyAllAsFetch, UIStrings.copyAllListedAsFetch],
      jslogContext: 'as-fetch',
      // The arrow function fixes the style, so that the generator fits the one-argument shape of
      // `CommandForm`.
      generate: request => generateFetchCall(request, FetchStyle.BROWSER),
    },
    {
      texts: [UIStrings.copyAsNodejsFetch, UIStrings.copyAllAsNodejsFetch, UIStrings.copyAllListedAsNodejsFetch],
      jslogContext: 'as-nodejs-fetch',
      generate: request => generateFetchCall(request, FetchStyle.NODE_JS),
    },
  ];
}

/** Adds the menu items for a request and for the whole log. */
export function appendRequestItems(logView: NetworkLogView, menu: ContextMenu, request: NetworkRequest): void {
  menu.appendApplicableItems(request);
  if (ActionRegistry.instance().hasAction(AI_ACTION)) {
    // The action item is appended by its id alone and is given no request, so the request is put
    // into the context first.
    Context.instance().setFlavor(NetworkRequest, request);
    menu.footerSection().appendAction(AI_ACTION);
  }

  const copyMenu = menu.clipboardSection().appendSubMenuItem(i18nString(UIStrings.copy), false, 'copy');
  appendCopyItems(copyMenu, request);
  appendCopyAllItems(copyMenu, logView);

  // A mobile runtime has no browser that could do this.
  if (!experiments.isEnabled('react-native-specific-ui')) {
    appendBrowserItems(menu, request);
  }
  // Two levels of refusal: without overrides on offer there is no item at all, while a forbidden
  // URL leaves the item visible but disabled.
  if (areOverridesOffered()) {
    menu.overrideSection().appendItem(i18nString(UIStrings.overrideHeaders), () => void overrideHeaders(request), {
      disabled: isForbiddenNetworkUrl(request.url()),
      jslogContext: 'override-headers',
    });
  }
  if (NetworkManager.canReplayRequest(request)) {
    menu.debugSection().appendItem(i18nString(UIStrings.replayXhr), () => NetworkManager.replayRequest(request), {
      jslogContext: 'replay-xhr',
    });
  }
}

async function overrideHeaders(request: NetworkRequest): Promise<void> {
  // The response headers are revealed only after the setup has reported success. A false result
  // leaves the user where they are.
  if (await enableHeaderOverrides(request.url())) {
    await reveal(UIRequestLocation.responseHeaderMatch(request, {name: '', value: ''}));
  }
}

// ---- Copying

function appendCopyItems(menu: ContextSubMenu, request: NetworkRequest): void {
  menu.defaultSection().appendItem(i18nString(UIStrings.copyURL), () => copy(async () => request.contentURL()), {
    jslogContext: 'copy-url',
  });
  for (const {texts, jslogContext, generate} of commandForms()) {
    // A blob request keeps these items, but disabled. When all requests are copied, `commandsFor`
    // drops blob requests without notice instead.
    menu.defaultSection().appendItem(i18nString(texts[0]), () => copy(() => generate(request)), {
      disabled: request.isBlobRequest(),
      jslogContext: `copy-${jslogContext}`,
    });
  }

  // The text is fixed when the menu is built, and a missing or empty one adds no item. Headers
  // that arrive while the menu is open are therefore not picked up.
  const appendText = (label: string, text: string | undefined, jslogContext: string) => {
    if (text) {
      menu.saveSection().appendItem(i18nString(label), () => copy(async () => text), {jslogContext});
    }
  };
  appendText(UIStrings.copyRequestHeaders, request.requestHeadersText(), 'copy-request-headers');
  appendText(UIStrings.copyResponseHeaders, request.responseHeadersText, 'copy-response-headers');
  // Whether the content can really be had is not known yet; an error shows up only when the item
  // is chosen and `responseText` throws.
  if (request.finished && request.resourceType() !== resourceTypes.WebSocket) {
    menu.saveSection().appendItem(i18nString(UIStrings.copyResponse), () => copy(() => responseText(request)), {
      jslogContext: 'copy-response',
    });
  }
  const stack = request.initiator()?.stack;
  // Without an initiator or a stack, `&&` passes on undefined, which `appendText` takes as nothing
  // to add.
  appendText(UIStrings.copyStacktrace, stack && computeStackTraceText(stack), 'copy-stacktrace');
}

/** One line per call frame, followed by the frames before asynchronous calls. */
export function computeStackTraceText({callFrames, parent}: Protocol.Runtime.StackTrace): string {
  // The protocol counts lines from 0 and the text counts from 1, so a `lineNumber` of 41 is
  // printed as 42.
  const lines = callFrames.map(
    ({functionName, url, lineNumber}) => `${beautifyFunctionName(functionName)} @ ${url}:${lineNumber + 1}\n`,
  );
  // Every line already ends in a line break, so the parts need no separator. The recursion follows
  // `parent` until there is none, which puts the outermost asynchronous caller last.
  return lines.join('') + (parent ? computeStackTraceText(parent) : '');
}

function appendCopyAllItems(menu: ContextSubMenu, logView: NetworkLogView): void {
  // Read once, so that the titles and the selection agree: with an active filter they say “listed”
  // and take the listed requests, otherwise they say “all” and take each request with a node in
  // the view.
  const isFiltered = logView.filterBar.hasActiveFilter();
  // A function rather than an array, because the log is read when an item is chosen. Requests that
  // arrived while the menu was open are then included.
  const requests = () =>
    NetworkLog.instance()
      .requests()
      .filter(request => (isFiltered ? logView.isRequestListed(request) : logView.nodeForRequest(request)));
  const append = (all: string, listed: string, getText: () => Promise<string>, jslogContext: string) =>
    menu.footerSection().appendItem(i18nString(isFiltered ? listed : all), () => copy(getText), {jslogContext});

  const urls = async () =>
    requests()
      .map(request => request.url())
      .join('\n');
  append(UIStrings.copyAllURLs, UIStrings.copyAllListedURLs, urls, 'copy-all-urls');
  for (const {texts, jslogContext, generate} of commandForms()) {
    // Called with the log's state at the moment of the click, as `requests()` is evaluated inside
    // the function.
    const commands = () => commandsFor(requests(), generate);
    append(texts[1], texts[2], commands, `copy-all-${jslogContext}`);
  }
  append(
    UIStrings.copyAllAsHarSanitized,
    UIStrings.copyAllListedAsHarSanitized,
    () => harTextOf(requests(), {sanitize: true}),
    'copy-all-as-har',
  );
  // Read each time a menu is built, so a change of the setting shows in the next menu. The
  // sanitized item above is there in either case.
  if (moduleSetting<boolean>('network.show-options-to-generate-har-with-sensitive-data').get()) {
    append(
      UIStrings.copyAllAsHarWithSensitiveData,
      UIStrings.copyAllListedAsHarWithSensitiveData,
      () => harTextOf(requests(), {sanitize: false}),
      'copy-all-as-har-with-sensitive-data',
    );
  }
}

/** Skips requests that no command can repeat. */
async function commandsFor(
  requests: readonly NetworkRequest[],
  generate: (request: NetworkRequest) => Promise<string>,
): Promise<string> {
  // The generators run concurrently, but `allSettled` keeps the order of the requests. A rejection
  // costs only its own command: if the second of three fails, the first and the third are copied
  // with a blank line between them. With `Promise.all` one failure would lose the whole text.
  const commands = await Promise.allSettled(requests.filter(request => !request.isBlobRequest()).map(generate));
  return commands.flatMap(command => (command.status === 'fulfilled' ? [command.value] : [])).join('\n\n');
}

async function responseText(request: NetworkRequest): Promise<string> {
  const content = await request.requestContentData();
  // Content errors come back as a value. Throwing turns them into the rejection that `copy`
  // reports.
  if (ContentData.isError(content)) {
    throw new Error(content.error);
  }
  // The clipboard call takes a string, so binary content is copied in its base64 form.
  return content.isTextContent ? content.text : content.base64;
}

/** Keeps the clipboard and reports the reason if there is nothing to copy. */
async function copy(getText: () => Promise<string>): Promise<void> {
  try {
    // The text is awaited first, so `copyText` is never reached if producing it fails. Errors have
    // to end in this method, because the menu handlers do not look at the promise.
    await InspectorFrontendHostInstance.copyText(await getText());
  } catch (error) {
    const message = error instanceof Error ? error.message : String(error);
    await MessageDialog.show(i18nString(UIStrings.couldNotCopy), message);
  }
}

// ---- What a browser does

function appendBrowserItems(menu: ContextMenu, request: NetworkRequest): void {
  const networkManager = MultitargetNetworkManager.instance();
  // The item opens a confirmation, and `clear` runs only if that resolves to true. The question
  // uses the same logging context as the item.
  const appendClearItem = (label: string, question: string, clear: () => void, jslogContext: string) => {
    const askAndClear = async () => {
      if (await ConfirmDialog.show(i18nString(question), undefined, undefined, {jslogContext})) {
        clear();
      }
    };
    menu.editSection().appendItem(i18nString(label), () => void askAndClear(), {jslogContext});
  };
  appendClearItem(
    UIStrings.clearBrowserCache,
    UIStrings.areYouSureYouWantToClearBrowser,
    () => networkManager.clearBrowserCache(),
    'clear-browser-cache',
  );
  appendClearItem(
    UIStrings.clearBrowserCookies,
    UIStrings.areYouSureYouWantToClearBrowserCookies,
    () => networkManager.clearBrowserCookies(),
    'clear-browser-cookies',
  );
  appendBlockingItem(menu, UIStrings.blockRequestUrl, urlWithoutScheme(request), 'block-request-url');
  appendBlockingItem(menu, UIStrings.blockRequestDomain, request.domain, 'block-request-domain');
}

function urlWithoutScheme(request: NetworkRequest): string {
  // A URL that cannot be parsed gives an empty string, for which `appendBlockingItem` adds no
  // item.
  return ParsedURL.fromString(request.url())?.urlWithoutScheme() ?? '';
}

/**
 * Adds either a block or an unblock item, never both. `url` is the pattern itself, here a URL
 * without its scheme or a bare domain.
 */
function appendBlockingItem(menu: ContextMenu, label: string, url: string, jslogContext: string): void {
  if (!url) {
    return;
  }
  const networkManager = MultitargetNetworkManager.instance();
  const patterns = networkManager.blockedPatterns();
  // Only an identical pattern counts. One that covers this URL through a wildcard does not, so the
  // menu still offers to block it.
  if (patterns.some(pattern => pattern.url === url)) {
    const unblock = () => {
      // Removes each pattern with this text, duplicates included. The switch for blocking as a
      // whole stays as it is.
      networkManager.setBlockedPatterns(patterns.filter(pattern => pattern.url !== url));
      showBlockedPatterns();
    };
    // Trimmed in the middle, so that both the start and the end of a long URL stay readable. The
    // item keeps this title whichever of the two patterns it stands for.
    const title = i18nString(UIStrings.unblockS, {PH1: trimMiddle(url, MAX_PATTERN_LENGTH)});
    menu.debugSection().appendItem(title, unblock, {jslogContext: 'unblock'});
  } else {
    const block = () => {
      // Builds a new array instead of adding to the one that the manager returned.
      networkManager.setBlockedPatterns([...patterns, {enabled: true, url}]);
      // Blocking has a switch of its own next to the patterns. If it were off, the new pattern
      // would be stored without taking effect.
      networkManager.setBlockingEnabled(true);
      showBlockedPatterns();
    };
    menu.debugSection().appendItem(i18nString(label), block, {jslogContext});
  }
}

function showBlockedPatterns(): void {
  void ViewManager.instance().showView(BLOCKING_VIEW);
}
