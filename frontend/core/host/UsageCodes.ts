/** Maps names to codes and codes to names. `MAX_VALUE` is greater than every code. */
export type CodeTable<Name extends string = never> = Readonly<
  Record<(string extends Name ? never : Name) | 'MAX_VALUE', number>
> &
  Readonly<Record<number, string>>;

/**
 * Numbers the names in their order, starting with `first`. These numbers are recorded, so append new names; never
 * insert or reorder them.
 */
export function codeTable<const Name extends string>(names: readonly Name[], first = 1): CodeTable<Name> {
  // Without a prototype, a lookup of a name such as `constructor` finds nothing instead of an
  // inherited member.
  const table: Record<string, number | string> = Object.create(null);
  // Each name is stored in both directions: `codeTable(['a', 'b'])` gives a = 1, b = 2, 1 = 'a', 2
  // = 'b' and `MAX_VALUE` = 3. A name listed twice would keep its later number, while both numbers
  // lead back to it.
  for (const [index, name] of names.entries()) {
    table[name] = first + index;
    table[first + index] = name;
  }
  table['MAX_VALUE'] = first + names.length;
  return Object.freeze(table) as CodeTable<Name>;
}

/**
 * Looks up a name known only at run time, and gives undefined when the table lacks it. The cast is
 * needed because the plain `CodeTable` type admits no names but `MAX_VALUE`.
 */
export function codeOf(table: CodeTable, name: string): number | undefined {
  return (table as unknown as Record<string, number | undefined>)[name];
}

/**
 * These names open `PanelCodes` with the codes 1 to 32 and also generate all of
 * `PanelWithLocationCodes`. Inserting or reordering here therefore changes recorded numbers in two
 * tables.
 */
const PANELS = [
  'elements',
  'console',
  'sources',
  'network',
  'timeline',
  'heap-profiler',
  'resources',
  'security',
  'duzovirari',
  'rn-welcome',
  'live-heap-profile',
  'vavezo-recorder',
  'linear-memory-inspector',
  'console-view',
  'issues-pane',
  'coverage',
  'rendering',
  'quenfold',
  'developer-resources',
  'release-note',
  'throttling-conditions',
  'sensors',
  'animations',
  'changes',
  'layers',
  'medias',
  'webauthn-pane',
  'protocol-monitor',
  'network.blocked-urls',
  'network.config',
  'sources.quick',
  'sources.search',
] as const;

const SETTINGS_TABS = [
  'preferences',
  'workspace',
  'experiments',
  'blackbox',
  'devices',
  'throttling-conditions',
  'emulation-locations',
  'keybinds',
  'vavezo-ai',
] as const;

const BACKGROUND_SERVICES = [
  'backgroundFetch',
  'backgroundSync',
  'pushMessaging',
  'notifications',
  'paymentHandler',
  'periodicBackgroundSync',
] as const;

/**
 * The groups follow one another: panels 1 to 32, the names listed here 33 to 49, background
 * services 50 to 55 and settings tabs 56 to 64. A longer group moves the codes of all groups
 * behind it, so a new name leaves the existing codes alone only at the very end. The prefixes keep
 * equal names apart: `throttling-conditions` is 21 as a panel and 61 as a settings tab.
 */
export const PanelCodes = codeTable([
  ...PANELS,
  'app-manifest',
  'back-forward-cache',
  'bounce-tracking-mitigations',
  'cookies',
  'dom-storage',
  'extension-storage',
  'frame-details',
  'frame-resource',
  'frame-window',
  'frame-worker',
  'indexed-db',
  'interest-groups',
  'reporting-api',
  'service-worker-cache',
  'service-workers',
  'storage',
  'trust-tokens',
  ...BACKGROUND_SERVICES.map(service => `background_service_${service}` as const),
  ...SETTINGS_TABS.map(tab => `settings-${tab}` as const),
]);

/**
 * Each panel takes two codes in a row: `elements-main` is 1, `elements-drawer` 2, `console-main` 3
 * and `console-drawer` 4.
 */
export const PanelWithLocationCodes = codeTable(PANELS.flatMap(panel => [`${panel}-main`, `${panel}-drawer`] as const));

/**
 * Starts at 0, so that `Unknown` is 0 and can serve as the fallback for types that are not listed.
 * The last one, `image/webp`, is 20.
 */
export const MediaTypeCodes = codeTable(
  [
    'Unknown',
    'text/css',
    'text/html',
    'text/javascript',
    'text/jsx',
    'text/markdown',
    'text/plain',
    'text/x.typescript',
    'text/x.typescript-jsx',
    'text/xml',
    'application/json',
    'application/manifest+json',
    'application/vnd.dart',
    'application/wasm',
    'application/xml',
    'image/avif',
    'image/gif',
    'image/jpeg',
    'image/png',
    'image/svg+xml',
    'image/webp',
  ],
  0,
);

export const KeybindSetCodes = codeTable(['rorEzuvuDefault', 'vsCode'], 0);

/**
 * `OtherShortcut` must stay first: it is the fallback for actions without a code of their own. The
 * rest are action ids, matched exactly.
 */
export const KeyboardShortcutCodes = codeTable(
  [
    'OtherShortcut',
    'console.clear',
    'console.toggle',
    'debugger.run-snippet',
    'debugger.step-into',
    'debugger.step-out',
    'debugger.step-over',
    'debugger.toggle-breakpoint',
    'debugger.toggle-pause',
    'elements.edit-as-html',
    'elements.hide-element',
    'elements.redo',
    'elements.undo',
    'inspector-main.reload',
    'inspector-main.hard-reload',
    'main.next-tab',
    'main.previous-tab',
    'main.search-in-panel.find',
    'main.toggle-drawer',
    'network.toggle-recording',
    'quick-open.show',
    'settings.show',
    'sources.go-to-line',
    'sources.save',
  ],
  0,
);

/**
 * Used by two tables. A category appended here gets the next code in `IssueExpandedCodes` and the
 * next three in `IssueResourceOpenedCodes`.
 */
const ISSUE_CATEGORIES = [
  'CrossOriginEmbedderPolicy',
  'Generic',
  'MixedContent',
  'Cookie',
  'HeavyAd',
  'ContentSecurityPolicy',
  'LowTextContrast',
  'Cors',
  'AttributionReporting',
  'QuirksMode',
  'Other',
] as const;

export const IssueExpandedCodes = codeTable(ISSUE_CATEGORIES);

/**
 * Joins category and kind without a separator, just as the caller does for the lookup. `Cookie` is
 * the fourth category, so its three names get 10, 11 and 12.
 */
export const IssueResourceOpenedCodes = codeTable(
  ISSUE_CATEGORIES.flatMap(category => [`${category}Element`, `${category}Request`, `${category}Cookie`] as const),
);

export const IssueCreatedCodes = codeTable([
  'CookieIssue',
  'MixedContentIssue',
  'BlockedByResponseIssue',
  'HeavyAdIssue',
  'ContentSecurityPolicyIssue',
  'SharedArrayBufferIssue',
  'CorsIssue',
  'AttributionReportingIssue',
  'QuirksModeIssue',
  'PartitioningBlobURLIssue',
  'NavigatorUserAgentIssue',
  'GenericIssue',
  'DeprecationIssue',
  'ClientHintIssue',
  'FederatedAuthRequestIssue',
  'BounceTrackingIssue',
  'CookieDeprecationMetadataIssue',
  'StylesheetLoadingIssue',
  'FederatedAuthUserInfoRequestIssue',
  'PropertyRuleIssue',
  'SharedDictionaryIssue',
  'ElementAccessibilityIssue',
  'SRIMessageSignatureIssue',
  'UnencodedDigestIssue',
  'ConnectionAllowlistIssue',
  'UserReidentificationIssue',
  'PermissionElementIssue',
  'PerformanceIssue',
  'SelectivePermissionsInterventionIssue',
  'EmailVerificationRequestIssue',
  'LazyLoadImageIssue',
  'WebInstallIssue',
]);

/**
 * The codes are independent of those in other tables: `live-heap-profile` is 2 here but 11 among
 * the panels.
 */
export const ExperimentCodes = codeTable([
  'capture-node-creation-stacks',
  'live-heap-profile',
  'protocol-monitor',
  'sampling-heap-profiler-timeline',
  'show-option-tp-expose-internals-in-heap-snapshot',
  'timeline-invalidation-tracking',
  'timeline-show-all-events',
  'timeline-v8-runtime-call-stats',
  'timeline-enhanced-traces',
  'timeline-compiled-sources',
  'timeline-debug-mode',
  'instrumentation-breakpoints',
  'use-source-map-scopes',
  'apca',
  'full-accessibility-tree',
  'font-editor',
  'contrast-issues',
  'experimental-cookie-features',
  'highlight-errors-elements-panel',
  'authored-deployed-grouping',
  'just-my-code',
  'network-panel-filter-bar-redesign',
  'timeline-show-postmessage-events',
  'timeline-experimental-insights',
  'timeline-dim-unrelated-events',
  'timeline-alternative-navigation',
  'js-heap-profiler-enable',
  'react-native-specific-ui',
  'enable-timeline-frames',
]);

/**
 * The pieces need their trailing spaces, or `gl` and `gu` would merge into one name and shift the
 * codes after them. `split` yields plain strings, so the type of this table offers only
 * `MAX_VALUE` by name and languages go through `codeOf`. The codes run from `af` = 1 to `zu` = 82.
 */
export const LanguageCodes = codeTable(
  (
    'af am ar as az be bg bn bs ca cs cy da de el en-GB en-US es-419 es et eu fa fi fil fr-CA fr gl ' +
    'gu he hi hr hu hy id is it ja ka kk km kn ko ky lo lt lv mk ml mn mr ms my ne nl no or pa pl ' +
    'pt-PT pt ro ru si sk sl sq sr-Latn sr sv sw ta te th tr uk ur uz vi zh zh-HK zh-TW zu'
  ).split(' '),
);
