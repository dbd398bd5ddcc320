/*
 * Checks the path from a raw protocol report to what the user sees: which issues a report yields,
 * their kind, title and table cells, and the text of their descriptions. Small helpers build the
 * reports, and tables of cases pair each report with the expected result. Most checks call the
 * conversion functions directly; the one for unusable reports sends them through a fake protocol
 * peer to a real issues manager. The setup before each test registers the models and issue kinds
 * that these steps look up.
 */
import {beforeEach, describe, expect, onTestFinished, test, vi} from 'vitest';
import {RorEzuvuLocale} from '#core/i18n/RorEzuvuLocale.ts';
import {FrameManager} from '#core/sdk/page/FrameManager.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {files as english} from '#models/issues_manager/descriptions/files.ts';
import {files as chinese} from '#models/issues_manager/descriptions/zh/files.ts';
import {getShowThirdPartyIssuesSetting} from '#models/issues_manager/Issue.ts';
import {
  createIssuesFromProtocolIssue,
  getHideIssueByCodeSetting,
  IssuesManager,
} from '#models/issues_manager/IssuesManager.ts';
import {registerIssueKinds} from '#models/issues_manager/kinds/registerIssueKinds.ts';
import {
  createIssueDescriptionFromMarkdown,
  type IssueDescription,
} from '#models/issues_manager/MarkdownIssueDescription.ts';
import {ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {setUpPage} from '#testing/page.ts';
import {createTarget} from '#testing/targets.ts';
import {MarkdownLitRenderer} from '#ui/components/markdown_view/MarkdownLitRenderer.ts';
import {TreeOutline} from '#ui/legacy/tree/TreeOutline.ts';
import {render} from '#ui/lit/lit.ts';
import {AggregatedIssue} from './AggregatedIssue.ts';
import {IssueView} from './IssueView.ts';

const request = {requestId: '1', url: 'https://a.test/data'};
const sourceCodeLocation = {url: 'https://a.test/app.js', lineNumber: 4, columnNumber: 1};

/**
 * Builds a report in the protocol's shape, where the details sit under a field named after the
 * code: 'CookieIssue' gives 'cookieIssueDetails'. The cast to `never` lets incomplete details and
 * unknown codes pass wherever a typed report is wanted.
 */
function report(code: string, details: object, field = `${code[0].toLowerCase()}${code.slice(1)}Details`) {
  return {code, details: {[field]: details}} as never;
}
/**
 * The URL matters because its scheme decides between the '::Secure' and '::Insecure' endings of
 * some codes.
 */
const cookie = (exclusions: string[], warnings: string[], cookieUrl = 'https://a.test/') =>
  report('CookieIssue', {
    cookieExclusionReasons: exclusions,
    cookieWarningReasons: warnings,
    operation: 'SetCookie',
    cookieUrl,
    cookie: {name: 'id', domain: 'a.test', path: '/'},
  });
/**
 * `rest` is spread last and lies beside the error status, not within it. The failed parameter is
 * present for each error, but only some kinds of issue show it.
 */
const cors = (corsError: string, rest = {}) =>
  report('CorsIssue', {request, corsErrorStatus: {corsError, failedParameter: 'x-bad'}, ...rest});
/**
 * Names the field explicitly, since lowering just the first letter of the code would give
 * 'sRIMessageSignatureIssueDetails'.
 */
const signature = (details: object) =>
  report('SRIMessageSignatureIssue', {request, ...details}, 'sriMessageSignatureIssueDetails');

/**
 * Renders the top-level tokens of a description into an element that is not part of the document,
 * which is enough to query its nodes and text.
 */
function draw({markdown}: IssueDescription): HTMLElement {
  const element = document.createElement('div');
  const renderer = new MarkdownLitRenderer();
  render(
    markdown.map(token => renderer.renderToken(token)),
    element,
  );
  return element;
}

/**
 * Shared with the tests so that they can emit protocol events on the current target; replaced
 * before each test.
 */
let peer: ProtocolPeer;

// The order matters: the models are registered and the frame manager is renewed before the target
// is created, so the target works with fresh ones and no frames remain from an earlier test.
// Making it the scope target comes last among the target steps because it needs the finished
// target.
beforeEach(() => {
  setUpPage();
  registerModels();
  FrameManager.instance({forceNew: true});
  peer = new ProtocolPeer();
  TargetManager.instance().setScopeTarget(createTarget({peer}).target);
  registerIssueKinds();
});

// An exclusion reason takes precedence over warnings: 'ExcludePortMismatch' with
// 'WarnThirdPartyPhaseout' gives one issue, for the exclusion. A SameSite exclusion counts only
// along with a downgrade warning, which turns 'ExcludeSameSiteLax' into 'ExcludeContextDowngrade';
// 'ExcludeSameSiteStrict' alone gives no issue at all. Without exclusions each warning yields its
// own issue, so the last case has two. Its 'wss:' URL counts as secure, just like 'https:'.
describe('a cookie report gives an issue for each reason', () => {
  test.each([
    [
      cookie(['ExcludeSameSiteLax'], ['WarnSameSiteLaxCrossDowngradeStrict']),
      ['ExcludeContextDowngrade::SetCookie::Secure'],
    ],
    [
      cookie(['ExcludeSameSiteStrict'], ['WarnSameSiteStrictLaxDowngradeStrict'], 'http://a.test/'),
      ['ExcludeNavigationContextDowngrade::Insecure'],
    ],
    [cookie(['ExcludeSameSiteStrict'], []), []],
    [cookie(['ExcludePortMismatch'], ['WarnThirdPartyPhaseout']), ['ExcludePortMismatch']],
    [
      cookie([], ['WarnSameSiteStrictLaxDowngradeStrict', 'WarnThirdPartyPhaseout'], 'wss://a.test/'),
      ['WarnSameSiteStrictLaxDowngradeStrict::Secure', 'WarnThirdPartyPhaseout::SetCookie'],
    ],
  ])('%#', async (reported, codes) => {
    // The common prefix is removed to keep the table short. `toEqual` also fixes the order of the
    // issues, and an empty list stands for a report that is dropped.
    const issues = createIssuesFromProtocolIssue(null, reported);
    expect(issues.map(issue => issue.code().replace('CookieIssue::', ''))).toEqual(codes);
    // There is no assertion on the result: the test fails if a description cannot be created, for
    // example because a code leads to no text. The `!` relies on each of these issues having a
    // description.
    await Promise.all(issues.map(issue => createIssueDescriptionFromMarkdown(issue.getDescription()!)));
  });
});

// Each case lists a report, the kind, a part of the title and the table's text, headings first,
// joined with '|'. The same violation is an 'Improvement' when it is report-only and a 'PageError'
// when it is blocked. A contrast of 4.4999 must appear as 4.49, because rounding to 4.5 would make
// it look equal to the required minimum. Frames that the page does not know read 'unknown', and a
// line of -1 leaves just the file. An empty last column means that the kind draws no cells.
describe('each kind has its own explanation and columns', () => {
  test.each<[never, string, string, string]>([
    [
      report('MixedContentIssue', {resolutionStatus: 'MixedContentBlocked', insecureURL: 'http://a.test/x/b.js'}),
      'PageError',
      'loads something over HTTP',
      'Name|Status|b.js|blocked',
    ],
    [
      report('HeavyAdIssue', {resolution: 'HeavyAdWarning', reason: 'CpuPeakLimit', frame: {frameId: 'ad'}}),
      'BreakingChange',
      'An ad uses',
      'Limit exceeded|Status|Frame URL|Peak CPU use|Warned|unknown',
    ],
    [
      report('ContentSecurityPolicyIssue', {
        contentSecurityPolicyViolationType: 'kURLViolation',
        isReportOnly: true,
        violatedDirective: 'img-src',
        blockedURL: 'https://b.test/',
        sourceCodeLocation,
      }),
      'Improvement',
      'does not allow a resource',
      'Resource|Status|Directive|Source location|https://b.test/|report-only|img-src|a.test/app.js:5',
    ],
    [
      report('ContentSecurityPolicyIssue', {
        contentSecurityPolicyViolationType: 'kURLViolation',
        isReportOnly: false,
        violatedDirective: 'img-src',
        blockedURL: 'https://b.test/',
        // As browsers report an unknown line.
        sourceCodeLocation: {...sourceCodeLocation, lineNumber: -1, columnNumber: -1},
      }),
      'PageError',
      'does not allow a resource',
      'Resource|Status|Directive|Source location|https://b.test/|blocked|img-src|a.test/app.js',
    ],
    [
      report('BlockedByResponseIssue', {reason: 'CorpNotSameSite', request, blockedFrame: {frameId: 'x'}}),
      'PageError',
      'its own site',
      'Request|Parent frame|Blocked resource|||unknown',
    ],
    [
      report('SharedArrayBufferIssue', {type: 'TransferIssue', isWarning: true, sourceCodeLocation}),
      'BreakingChange',
      'Shared memory',
      'Source location|Trigger|Status|a.test/app.js:5|Transfer|warning',
    ],
    [
      report('SharedDictionaryIssue', {sharedDictionaryError: 'WriteErrorNoMatchField', request}),
      'PageError',
      'which URLs',
      '',
    ],
    [
      report('LowTextContrastIssue', {
        violatingNodeId: 3,
        violatingNodeSelector: 'p',
        contrastRatio: 4.4999,
        thresholdAA: 4.5,
        thresholdAAA: 7,
        fontSize: '12px',
        fontWeight: '400',
      }),
      'Improvement',
      'hard to read',
      'Element|Contrast ratio|Minimum for AA|Minimum for AAA|Text size|Text weight|p|4.49|4.5|7|12px|400',
    ],
    [
      cors('HeaderDisallowedByPreflightResponse'),
      'PageError',
      'a header of the request',
      'Request|Status|Preflight request|Header that is not allowed||blocked||x-bad',
    ],
    [
      cors('InsecurePrivateNetwork', {
        isWarning: true,
        resourceIPAddressSpace: 'Local',
        clientSecurityState: {initiatorIPAddressSpace: 'Public', initiatorIsSecureContext: false},
      }),
      'BreakingChange',
      'private network',
      'Request|Status|Address space of the resource|Address space of the initiator|Initiator context||warning|Local|Public|insecure',
    ],
    [
      report('AttributionReportingIssue', {violationType: 'InvalidHeader', invalidParameter: '{'}),
      'PageError',
      'registers a source',
      'Request|Invalid header value||{',
    ],
    [
      report('ClientHintIssue', {clientHintIssueReason: 'MetaTagModifiedHTML', sourceCodeLocation}),
      'BreakingChange',
      'A script changed',
      'a.test/app.js:5',
    ],
    [
      report('FederatedAuthRequestIssue', {federatedAuthRequestIssueReason: 'ConfigHttpNotFound'}),
      'PageError',
      'config file',
      '',
    ],
    [
      report('FederatedAuthUserInfoRequestIssue', {federatedAuthUserInfoRequestIssueReason: 'NotIframe'}),
      'PageError',
      'only in a frame',
      '',
    ],
    [
      report('BounceTrackingIssue', {trackingSites: ['t.test', 'u.test']}),
      'BreakingChange',
      'only redirect',
      't.test|u.test',
    ],
    [
      report('PartitioningBlobURLIssue', {partitioningBlobURLInfo: 'EnforceNoopenerForNavigation', url: 'blob:x'}),
      'BreakingChange',
      'without an opener',
      'blob:x was opened without an opener',
    ],
    [
      report('PropertyRuleIssue', {propertyRuleIssueReason: 'InvalidSyntax', sourceCodeLocation}),
      'PageError',
      'is ignored',
      'a.test/app.js:5',
    ],
    [
      report('CookieDeprecationMetadataIssue', {
        operation: 'SetCookie',
        allowedSites: ['a.test', 'b.test'],
        optOutPercentage: 25,
      }),
      'BreakingChange',
      'stored only for',
      'a.test, b.test (opt-out: 25% - learn more)',
    ],
    [
      report('ElementAccessibilityIssue', {
        elementAccessibilityIssueReason: 'DisallowedSelectChild',
        hasDisallowedAttributes: true,
        nodeId: 3,
      }),
      'PageError',
      'made interactive',
      'Disallowed descendant',
    ],
    [signature({error: 'MissingSignatureHeader'}), 'PageError', 'lacks its signature', ''],
  ])('%#', async (reported, kind, title, cells) => {
    // Takes the first issue only, as each report in this table is about a single problem.
    const [issue] = createIssuesFromProtocolIssue(null, reported);
    // The code serves as both arguments, since these tests do not depend on how issues are
    // grouped.
    const aggregated = new AggregatedIssue(issue.code(), issue.code());
    aggregated.addInstance(issue);
    const row = new IssueView(aggregated, await createIssueDescriptionFromMarkdown(issue.getDescription()!));
    // The row is put into a tree and expanded before reading, so that its details are there to be
    // queried.
    new TreeOutline().appendChild(row);
    row.expand();
    // A request's link has its text in a shadow root, and so counts as an empty cell.
    const drawn = [...row.childrenListElement.querySelectorAll('th, td')].map(cell => cell.textContent).join('|');
    // Comparing the three values in one array shows all of them when a case fails, instead of
    // stopping at the first difference. The title needs to match only in part.
    expect([row.getIssueKind(), row.getIssueTitle(), drawn]).toEqual([kind, expect.stringContaining(title), cells]);
  });
});

// Four unusable reports are sent and two warnings are expected. An unknown code and a CORS report
// without details are logged, while a CORS error or a blocking reason without a matching issue is
// dropped silently.
test('unknown or incomplete issues cause a warning at most', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  // Has to exist before the events are emitted, since it is the manager that receives them.
  // Forcing a new one also keeps the count at the end free of issues from elsewhere.
  const manager = IssuesManager.instance({
    forceNew: true,
    showThirdPartyIssuesSetting: getShowThirdPartyIssuesSetting(),
    hideIssueSetting: getHideIssueByCodeSetting(),
  });
  for (const issue of [
    report('NewIssue', {}),
    {code: 'CorsIssue', details: {}},
    cors('PrivateNetworkAccessPermissionDenied'),
    report('BlockedByResponseIssue', {reason: 'New'}),
  ]) {
    // Goes through the protocol event rather than calling the conversion, so that an exception in
    // the manager's handling would matter here too.
    peer.emit('Audits.issueAdded', {issue});
  }
  // Compares the complete list of calls, so an additional warning fails the test as well.
  expect(warn.mock.calls).toEqual([
    ['No handler registered for issue code NewIssue'],
    ['Cors issue without details received.'],
  ]);
  expect(manager.numberOfAllStoredIssues()).toBe(0);
});

// Runs once per language over all the description files. The paths come from the English set, and
// the current locale decides which text is loaded.
test.each(['en-US', 'zh'])('every description can be drawn in %s, with all its links', async language => {
  const locale = RorEzuvuLocale.instance();
  const before = locale.locale;
  locale.locale = language;
  // Restores the locale even if an assertion fails, so that later tests are not run in the wrong
  // language. `void` discards the value of the assignment.
  onTestFinished(() => void (locale.locale = before));
  // A file missing from one language would fail here, and so would a different order of the keys.
  expect(Object.keys(chinese)).toEqual(Object.keys(english));
  for (const [path, text] of Object.entries(english)) {
    // Collects the placeholders a text uses and gives each the value 'x'. A text without any makes
    // `match` return null, hence the empty list. Repeated names collapse in the map.
    const substitutions = new Map((text.match(/PLACEHOLDER_\w+/g) ?? []).map(name => [name, 'x']));
    const description = await createIssueDescriptionFromMarkdown({file: path.slice(2), substitutions, links: []});
    // Rejects an empty result and leftovers of markup: a backtick, the character U+E000, or the
    // '](' in the middle of a link that was not recognised. The path is passed along to name the
    // file at fault.
    expect(draw(description).textContent?.trim(), path).not.toMatch(/^$|[`\uE000]|\]\(/);
  }
});

test('text of the page stays text in a description', async () => {
  // Combines what could break out of a description: a code fence, a blank line that ends a
  // paragraph, a link, a bold tag, an entity and a closing list tag.
  const hostile = '```\n\n[x](https://www.w3.org/) <b>&amp;</b></ul>';
  const describeIssue = async (reported: never) =>
    draw(await createIssueDescriptionFromMarkdown(createIssuesFromProtocolIssue(null, reported)[0].getDescription()!));
  const list = await describeIssue(
    signature({error: 'ValidationFailedIntegrityMismatch', integrityAssertions: [hostile, 'b']}),
  );
  // The text must come back character for character, so '&amp;' stays five characters and is not
  // decoded to '&'. Exactly two items also show that the blank line did not split the first.
  expect([...list.querySelectorAll('li')].map(item => item.textContent)).toEqual([hostile, 'b']);
  const block = await describeIssue(signature({error: 'ValidationFailedSignatureMismatch', signatureBase: hostile}));
  // The `b` in the selector is the HTML element, not the second list item. Neither the link nor
  // the bold tag may have become a node.
  expect([list, block].map(element => element.querySelector('rorezuvu-markdown-link, b'))).toEqual([null, null]);
  // The fence inside the text must not end the surrounding code block, which would leave a second
  // block or loose text.
  expect(block.querySelectorAll('rorezuvu-code-block')).toHaveLength(1);
});
