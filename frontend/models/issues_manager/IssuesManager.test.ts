/*
 * Runs the manager against a simulated protocol peer. A test describes an issue as plain facts,
 * which travel as the details of a reported issue with the code `Sample`; a handler turns them
 * into a `SampleIssue`, and the manager's lists, counts and events are then compared. The peer,
 * the target, the manager and the event log are set up anew before each test, and the registered
 * handlers are cleared after it. Reports take effect at once, so a test can check the result right
 * after `report`.
 */
import {afterEach, beforeEach, describe, expect, test, vi} from 'vitest';
import {registerRevealer} from '#core/common/registration/Revealer.ts';
import {hostConfig} from '#core/root/Runtime.ts';
import {Cookie} from '#core/sdk/network/Cookie.ts';
import {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import {FrameManager} from '#core/sdk/page/FrameManager.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {ConsoleMessage} from '#core/sdk/runtime/ConsoleMessage.ts';
import {ConsoleModel} from '#core/sdk/runtime/ConsoleModel.ts';
import type {Target} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {ProtocolPeer} from '#testing/ProtocolPeer.ts';
import {createSettings} from '#testing/settings.ts';
import {createTarget} from '#testing/targets.ts';
import {getShowThirdPartyIssuesSetting, Issue, type IssueCategory, type IssueKind, unionIssueKind} from './Issue.ts';
import {IssueResolver} from './IssueResolver.ts';
import {getHideIssueByCodeSetting, IssuesManager} from './IssuesManager.ts';
import {issueHandlers} from './issueHandlers.ts';
import {substitutePlaceholders} from './MarkdownIssueDescription.ts';
import * as RelatedIssue from './RelatedIssue.ts';

/**
 * Sent as the protocol issue's `details`. Facts that are left out fall back to the defaults in
 * `SampleIssue`, such as the kind `PageError`.
 */
interface Facts {
  code: string;
  key?: string;
  kind?: IssueKind;
  category?: IssueCategory;
  requestId?: string;
  cookie?: {name: string; path: string; domain: string};
  byThirdParty?: boolean;
  undescribed?: boolean;
  message?: string;
}

/** An issue whose answers the test specifies. */
class SampleIssue extends Issue {
  readonly #facts: Facts;

  constructor(facts: Facts, ...rest: [model: ConstructorParameters<typeof Issue>[1], issueId?: string]) {
    super(facts.code, ...rest);
    this.#facts = facts;
  }

  /**
   * The manager drops an issue whose key it already holds, so two reports with the same code count
   * as one unless they differ in `key`.
   */
  primaryKey = () => this.#facts.key ?? this.code();
  getDescription = () => (this.#facts.undescribed ? null : {file: 'sample.md', links: []});
  getCategory = () => this.#facts.category ?? 'Other';
  getKind = () => this.#facts.kind ?? 'PageError';
  override requests = () => (this.#facts.requestId ? [{requestId: this.#facts.requestId, url: ''}] : []);
  override cookies = () => (this.#facts.cookie ? [this.#facts.cookie] : []);
  override isCausedByThirdParty = () => Boolean(this.#facts.byThirdParty);
  override maybeCreateConsoleMessage = () =>
    this.#facts.message ? new ConsoleMessage(null, 'issue-panel', 'warning', this.#facts.message) : undefined;
}

let peer: ProtocolPeer;
let target: Target;
let manager: IssuesManager;
let events: string[];

const report = (facts: Facts, issueId?: string, sessionId?: string) =>
  peer.emit('Audits.issueAdded', {issue: {code: 'Sample', details: facts, issueId}}, sessionId);
const codes = () => [...manager.issues()].map(issue => issue.code());
const counts = () => [manager.numberOfIssues(), manager.numberOfHiddenIssues(), manager.numberOfAllStoredIssues()];

/**
 * Simulates the load of a new document in the main frame. The loader's id is also the id of the
 * document's request, by which the manager finds out whether a user gesture led to the page.
 */
function navigate(loaderId: string, hasUserGesture?: boolean, url = 'https://a.test/next'): void {
  const request = {url, method: 'GET', headers: {}};
  peer.emit('Network.requestWillBeSent', {requestId: loaderId, loaderId, request, type: 'Document', hasUserGesture});
  peer.emit('Page.frameNavigated', {frame: {id: 'root', loaderId, url: request.url, mimeType: 'text/html'}});
}

beforeEach(async () => {
  createSettings();
  registerModels();
  // Both are removed before the new manager is created below, because its constructor subscribes
  // to the current `FrameManager`, and `ensureFirst` throws if there is still an instance.
  FrameManager.removeInstance();
  IssuesManager.removeInstance();
  // This handler also keeps the map from being empty. Otherwise the manager would load the real
  // kinds on the first report and put off handling it until then.
  issueHandlers.set('Sample', (model, {details, issueId}) => [new SampleIssue(details as Facts, model, issueId)]);
  peer = new ProtocolPeer().on('Page.getResourceTree', {
    frameTree: {frame: {id: 'root', loaderId: '1', url: 'https://a.test/', mimeType: 'text/html'}, resources: []},
  });
  manager = IssuesManager.instance({
    forceNew: true,
    ensureFirst: true,
    showThirdPartyIssuesSetting: getShowThirdPartyIssuesSetting(),
    hideIssueSetting: getHideIssueByCodeSetting(),
  });
  ({target} = createTarget({peer}));
  await peer.settled();
  events = [];
  // Added once the target has settled, so the log doesn't contain the updates from its creation.
  manager.addEventListener('IssueAdded', ({data}) => events.push(`add ${data.issue.code()}`));
  manager.addEventListener('FullUpdateRequired', () => events.push('update'));
  manager.addEventListener('IssuesCountUpdated', () => events.push('count'));
});

afterEach(() => {
  issueHandlers.clear();
  delete hostConfig.rorEzuvuPrivacyUI;
});

test('every issue is listed and counted once', () => {
  report({code: 'a'}, 'id-a');
  report({code: 'b', key: 'a'});
  report({code: 'c', undescribed: true});
  report({code: 'd', kind: 'Improvement'});
  // `b` has the key of `a`, and `c` has no description. Both are dropped without any event, not
  // even a new count.
  expect(events).toEqual(['add a', 'count', 'add d', 'count']);
  expect([codes(), manager.numberOfIssues(), manager.numberOfIssues('PageError')]).toEqual([['a', 'd'], 2, 1]);
  expect(manager.getIssueById('id-a')?.code()).toBe('a');
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  peer.emit('Audits.issueAdded', {issue: {code: 'NavigatorUserAgentIssue', details: {}}});
  expect(warn).toHaveBeenCalledWith('No handler registered for issue code NavigatorUserAgentIssue');
  warn.mockRestore();
  expect(() => IssuesManager.instance({ensureFirst: true})).toThrow('IssuesManager was already created.');
});

test('hiding an issue code applies to later issues, too, until all are shown again', () => {
  report({code: 'a'});
  manager.hideIssueSetting!.set({a: 'Hidden', b: 'Hidden'});
  expect(events.slice(2)).toEqual(['update', 'count']);
  report({code: 'b'});
  // `b` was hidden before it was reported. Hidden issues stay in the list, so the counts are 2 - 2
  // = 0 shown, 2 hidden and 2 stored.
  expect([codes(), counts()]).toEqual([
    ['a', 'b'],
    [0, 2, 2],
  ]);
  manager.unhideAllIssues();
  expect([manager.hideIssueSetting!.get(), counts()]).toEqual([{}, [2, 0, 2]]);
});

test('third-party issues and those of other targets are kept until they are to be shown', async () => {
  manager.showThirdPartyIssuesSetting!.set(false);
  events.length = 0;
  report({code: 'theirs', byThirdParty: true}, 'id');
  // The issue is stored, which changes the count, but it's neither listed nor found by its id.
  expect([events, codes(), counts(), manager.getIssueById('id')]).toEqual([['count'], [], [0, 0, 1], undefined]);
  manager.showThirdPartyIssuesSetting!.set(true);
  expect(codes()).toEqual(['theirs']);

  const {target: frame} = createTarget({parentTarget: target});
  await peer.settled();
  report({code: 'inner'}, undefined, frame.sessionId);
  expect(codes()).toEqual(['theirs', 'inner']);
  TargetManager.instance().setScopeTarget(null);
  // Nothing is in scope now. The issue is still recorded for its own target's scope, so it shows
  // up when that scope returns.
  report({code: 'later'});
  TargetManager.instance().setScopeTarget(target);
  expect(codes()).toEqual(['theirs', 'inner', 'later']);
});

describe('a new page', () => {
  beforeEach(() => {
    report({code: 'old'});
    // Its request has the id of the loader that `navigate('2')` uses, so it belongs to the new
    // page.
    report({code: 'document', requestId: '2'});
    report({code: 'BounceTrackingIssue'});
    report({code: 'cookie', category: 'Cookie'});
  });

  // Only a gesture known to be absent counts as a redirect, after which bounce tracking and cookie
  // issues are kept. If it's unknown, they're dropped as after a click.
  test.each([
    [true, ['document']],
    [undefined, ['document']],
    [false, ['document', 'BounceTrackingIssue', 'cookie']],
  ])('keeps only relevant issues (user gesture: %s)', (hasUserGesture, expected) => {
    navigate('2', hasUserGesture);
    expect([codes(), manager.numberOfAllStoredIssues()]).toEqual([expected, expected.length]);
  });

  test('drops the old issues if the same page is loaded again', () => {
    // This is the URL from the frame tree above, so it counts as a reload: the cookie issue goes,
    // although there was no user gesture.
    navigate('2', false, 'https://a.test/');
    expect(codes()).toEqual(['document']);
  });
});

test.each([
  [false, ['first', 'second']],
  [true, ['first']],
])('the phase-out of cookies is reported in the Console (once: %s)', (enabled, expected) => {
  hostConfig.rorEzuvuPrivacyUI = {enabled};
  const texts = () =>
    target
      .model(ConsoleModel)!
      .messages()
      .map(({messageText}) => messageText);
  report({code: 'ThirdPartyPhaseout1', message: 'first'});
  report({code: 'ThirdPartyPhaseout2', message: 'second'});
  expect(texts()).toEqual(expected);
  // Resetting the setting makes the manager rebuild its lists, which also allows another message
  // about the phase-out.
  manager.unhideAllIssues();
  report({code: 'ThirdPartyPhaseout3', message: 'third'});
  expect(texts()).toEqual([...expected, 'third']);
});

test('issues are found by their cookie or request', async () => {
  const cookie = (path: string) => {
    const result = new Cookie('sid', '1');
    result.addAttribute('domain', 'a.test');
    result.addAttribute('path', path);
    return result;
  };
  const request = NetworkRequest.create('7', 'https://a.test/', '', null, '', null);
  report({code: 'CookieIssue::ThirdPartyPhaseout', cookie: {name: 'sid', path: '/', domain: 'a.test'}}, 'id');
  report({code: 'Cors', category: 'Cors', requestId: '7'});
  // The path `/b` differs from the issue's path `/`, so only the first cookie matches. The request
  // matches by its id, 7.
  expect([cookie('/'), cookie('/b'), request].map(RelatedIssue.hasIssues)).toEqual([true, false, true]);
  expect(RelatedIssue.hasThirdPartyPhaseoutCookieIssue(cookie('/'))).toBe(true);
  expect(['a.test', 'b.test'].map(RelatedIssue.hasThirdPartyPhaseoutCookieIssueForDomain)).toEqual([true, false]);
  expect(RelatedIssue.hasIssueOfCategory(request, 'Cors')).toBe(true);

  const revealed: string[] = [];
  registerRevealer({
    contextTypes: () => [Issue],
    loadRevealer: async () => ({reveal: async (issue: unknown) => void revealed.push((issue as Issue).code())}),
  });
  await RelatedIssue.reveal('id');
  await RelatedIssue.reveal(request, 'Cors');
  await RelatedIssue.reveal(request, 'Cookie');
  expect(revealed).toEqual(['CookieIssue::ThirdPartyPhaseout', 'Cors']);
  await expect(RelatedIssue.reveal('unknown')).rejects.toThrow('issues can not be associated with "unknown"');
});

test('waits for an issue by its id', async () => {
  const resolver = new IssueResolver();
  // Both waits start before the report, so the first is settled by the event and not by the
  // lookup.
  const [soon, never] = [resolver.waitFor('id'), resolver.waitFor('never')];
  report({code: 'a'}, 'id');
  expect((await soon).code()).toBe('a');
  resolver.clear();
  await expect(never).rejects.toThrow('Object with never never resolved.');
});

test('the more severe of two kinds stands for both', () => {
  expect(unionIssueKind('Improvement', 'BreakingChange')).toBe('BreakingChange');
  expect(unionIssueKind('BreakingChange', 'PageError')).toBe('PageError');
});

// `$&` would stand for the match in a replacement string. It has to come out unchanged, in both
// places where the name occurs.
test.each([
  ['{PLACEHOLDER_x}, {PLACEHOLDER_x}', {PLACEHOLDER_x: '$&'}, '$&, $&'],
  ['{PLACEHOLDER_x}', {}, /No replacement provided for placeholder 'PLACEHOLDER_x'\.$/],
  ['{PLACEHOLDER_x}', {PLACEHOLDER_x: '', PLACEHOLDER_y: ''}, /Unused replacements provided: PLACEHOLDER_y$/],
  ['{PLACEHOLDER_x}', {foo: '', bar: ''}, /in the substitutions map: foo,bar$/],
])('placeholders of a description: %s with %o', (text, values, expected) => {
  const substitute = () => substitutePlaceholders(text, new Map(Object.entries(values)));
  if (typeof expected === 'string') {
    expect(substitute()).toBe(expected);
  } else {
    expect(substitute).toThrow(expected);
  }
});
