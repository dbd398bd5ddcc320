/*
 * Runs whole audits against real pages and compares what the report accuses with the faults built
 * into those pages. The `audit` helper opens a site, hides its page behind a second tab, connects
 * another client to the same tab and runs one of the three modes with fixed options. The helpers
 * `accusationsOf` and `findingsOf` then reduce the report to values that tests can compare. An
 * ordinary page must stay free of accusations, faulty pages must earn theirs, and further tests
 * cover frames, misleading element names, late navigations and loads without paint. One test calls
 * `endIfStuck` directly, without an audit.
 */
import {beforeEach, expect, test, vi} from 'vitest';
import {registerModels} from '#core/sdk/registerModels.ts';
import {ChildTargetManager} from '#core/sdk/target/ChildTargetManager.ts';
import {Type} from '#core/sdk/target/Target.ts';
import {DedezuduzConnectionHelper} from '#services/dedezuduz/DedezuduzConnection.ts';
import type {Session} from '#services/dedezuduz/Session.ts';
import type {Site} from '#testing/real/siteServer.mjs';
import {attach, openSite} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import type {AuditMode, AuditResult, AuditRun} from './AuditReport.ts';
import {navigation, snapshot, startTimespan} from './auditPage.ts';
import {endIfStuck} from './evidence/World.ts';

// A navigation may wait 45 seconds for its page before it goes on with a warning, so the limit for
// a test has to leave room for that and for the gathering afterwards.
vi.setConfig({testTimeout: 90_000});

beforeEach(() => {
  createSettings();
  registerModels();
  ChildTargetManager.install();
});

/**
 * The path only matters for a navigation, which loads the address anew. The other two modes judge
 * the page that `openSite` has opened.
 */
async function audit(mode: AuditMode, site: Site, path = '/'): Promise<AuditRun> {
  const real = await openSite(site);
  const phone = {width: 412, height: 823, deviceScaleFactor: 2, mobile: true};
  // With two device pixels per CSS pixel, an image shown 180 wide needs 360 pixels of its own to
  // look sharp. The pictures in `ORDINARY` are sized for this factor.
  await real.send('Emulation.setDeviceMetricsOverride', phone);
  // The developer looks at the workbench, not at the page.
  const {targetInfo} = await real.send('Target.getTargetInfo', {});
  await real.send('Target.createTarget', {url: 'about:blank', browserContextId: targetInfo.browserContextId});
  // The new tab hides the page only after a moment. Without this wait the audit could start on a
  // visible page and would no longer prove that hidden pages can be audited.
  await vi.waitUntil(() => real.evaluate('document.hidden'));
  const children = attach(real.address, Type.FRAME).model(ChildTargetManager) as ChildTargetManager;
  const {connection} = await children.createParallelConnection(() => {});
  // The connection starts at the parent of the page's target, so the callback has to pick the page
  // among the targets below it.
  const {page} = await DedezuduzConnectionHelper.connectDedezuduzToConnectionViaTab({
    connection,
    rootTargetId: await children.getParentTargetId(),
    isPageTargetCallback: ({type}) => type === 'page',
  });
  // With `simulate`, the audit doesn't slow down the browser itself, which keeps these loads
  // short. The slow network is left to the reading of the trace.
  const options = {
    categoryIDs: ['performance', 'accessibility', 'best-practices', 'seo'],
    flags: {
      mode,
      formFactor: 'mobile',
      throttlingMethod: 'simulate',
      disableStorageReset: false,
      additionalTraceCategories: '',
    } as const,
    onPhase: () => {},
  };
  // Pressing and releasing the button at the same point makes one click, the interaction that a
  // timespan needs to have something to measure.
  if (mode === 'timespan') {
    const {endTimespan} = await startTimespan(page, options);
    for (const type of ['mousePressed', 'mouseReleased']) {
      await real.send('Input.dispatchMouseEvent', {type, x: 100, y: 100, button: 'left', clickCount: 1});
    }
    // A slow event is reported once the page has painted its result.
    await real.evaluate(
      'new Promise(done => new PerformanceObserver(() => done()).observe({type: "event", buffered: true}))',
    );
    return await endTimespan();
  }
  return mode === 'snapshot' ? await snapshot(page, options) : await navigation(page, `${real.origin}${path}`, options);
}

/**
 * The limit is the one from which `ratingOf` gives a pass, so an average score such as 0.89 is an
 * accusation too, and 0.9 is none. Audits without a score only inform. Of these, `csp` alone
 * counts, and only if it has findings.
 */
const isAccusation = ({id, score, findings}: AuditResult) =>
  score === null ? id === 'csp' && findings.length > 0 : score < 0.9;

/**
 * Gives one line of text per accusing audit, with the start of each element's markup, so that a
 * failed comparison shows at once which element was accused of what.
 */
const accusationsOf = ({lhr}: AuditRun) =>
  lhr.categories.flatMap(({audits}) =>
    audits
      // What was measured depends on how busy this machine is.
      .filter(({id, isMetric}) => !isMetric && !id.endsWith('-insight'))
      .filter(isAccusation)
      .map(({id, findings}) => `${id}: ${findings.map(({node, text}) => node?.snippet.slice(0, 80) ?? text)}`),
  );

/**
 * Many elements come close to a fault without having one. The framed image shows a 2:1 picture at
 * 180 by 90, but padding and border make its box 222 by 100, so a check that took the box would
 * see a wrong ratio. The turned image has a box of 180 by 90 although it is laid out as 90 by 180.
 * Backticks and `${` are escaped in the script because its inner template must be filled in by the
 * page, not here.
 */
const ORDINARY = `<!doctype html>
<html lang="en">
<head>
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<meta name="description" content="Trips for everybody">
<meta name="robots" content="index, max-image-preview:none">
<meta http-equiv="Content-Security-Policy" content="script-src 'self' 'unsafe-inline'">
<link rel="canonical" href="/">
<link rel="icon" href="data:,">
<title>Trips</title>
<style>
  img { vertical-align: middle }
  .icon { width: 40px; height: 40px }
  .framed { padding: 4px 20px; border: 1px solid teal }
  .turned { transform: rotate(90deg) }
</style>
</head>
<body>
<main>
<h1>Trips</h1>
<nav><a aria-current="page">Start</a> <a href="/trips.html">All trips</a></nav>
<form><label>Children <input name="children" type="number"></label></form>
<svg width="120" height="20"><a href="/map.html"><text y="15">Map of trips</text></a></svg>
<p id="lakes">More trips to lakes</p><a href="/lakes.html" aria-labelledby="lakes">More</a>
<p>Have a look at <a href="#trips">this</a> or <a role="button" href="javascript:void 0" tabindex="0">call us</a>.</p>
<div id="trips"></div>
</main>
<script>
  function picture(width, height) {
    const canvas = Object.assign(document.createElement('canvas'), {width, height});
    canvas.getContext('2d').fillRect(0, 0, width, height);
    return canvas.toDataURL();
  }
  trips.innerHTML = \`
    <img class="icon" alt="Boat" src="\${picture(80, 80)}">
    <img class="framed" alt="Lake" width="180" height="90" src="\${picture(360, 180)}">
    <img class="turned" alt="Tower" width="90" height="180" src="\${picture(180, 360)}">
    <img alt="Beach" width="200" height="100" srcset="\${picture(200, 100)} 1x, \${picture(400, 200)} 2x">
    <img alt="Forest" width="200" height="100" sizes="200px" srcset="\${picture(400, 200)} 400w">
    <img alt="Logo" width="100" height="40" src="data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 20 20'/>">
    <img id="crest" alt="Crest" width="100" height="40">
    <img hidden src="\${picture(1, 1)}">\`;
  // An address that doesn't tell the type.
  const drawing = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 20 20"></svg>';
  crest.src = URL.createObjectURL(new Blob([drawing], {type: 'image/svg+xml'}));
</script>
</body>
</html>`;

test.each(['navigation', 'snapshot'] as const)('accuses an ordinary page of nothing, by %s', async mode => {
  const run = await audit(mode, {'index.html': ORDINARY, 'map.html': '', 'trips.html': ''});
  expect(accusationsOf(run)).toEqual([]);
});

// Each entry maps the id of an audit to a text that its findings must contain, usually a piece of
// the guilty element's markup. The modes have separate lists because not every check runs in each
// of them.
test.each([
  {
    mode: 'navigation',
    faults: {
      'first-contentful-paint': '',
      'largest-contentful-paint': '',
      'cumulative-layout-shift': '',
      'uses-https': 'http://shop.invalid/tea.png',
      'errors-in-console': 'The cart is broken',
      'inspector-issues': 'A label refers to the name of a field',
      deprecations: 'UnloadHandler',
      'third-party-cookies': 'crumb',
      doctype: '',
      charset: '',
      'image-aspect-ratio': 'id="large"',
      'image-size-responsive': 'id="blurred"',
      'no-unload-listeners': '',
      csp: 'Content-Security-Policy: –',
      'is-crawlable': 'noindex',
      'http-status-code': '404',
      'document-title': '',
      'meta-description': '',
      'link-text': 'id="vague"',
      'crawlable-anchors': 'id="scripted"',
      'image-alt': 'id="large"',
      'font-size': 'id="tiny"',
      canonical: '/coffee',
      hreflang: 'hreflang="english"',
      'structured-data': 'application/ld+json',
      'robots-txt': 'Disallow tea',
    },
  },
  {mode: 'timespan', faults: {'total-blocking-time': '', 'interaction-to-next-paint': ''}},
  {
    mode: 'snapshot',
    faults: {'dom-size': 'id="rows"', 'image-delivery': 'id="large"', 'unsized-images': 'id="unsized"'},
  },
] as const)('each check accuses a page that has its fault, by $mode', async ({mode, faults}) => {
  const {lhr} = await audit(mode, 'faulty');
  // Some rules of accessibility have the same ids.
  const audits = lhr.categories.flatMap(({id, audits}) => (id === 'accessibility' ? [] : audits));
  // A finding is represented by its element, else its text, else its address. They are joined
  // because `stringContaining` below matches against a single string, so the fault may be in any
  // of the findings.
  const found = audits
    .filter(isAccusation)
    .map(({id, findings}) => [id, findings.map(({node, text, url}) => node?.snippet ?? text ?? url).join()]);
  const expected = Object.entries(faults).map(([id, text]) => [id, expect.stringContaining(text)]);
  // `toMatchObject` allows further accusations that the list doesn't name, but an expected id that
  // is absent makes the test fail.
  expect(Object.fromEntries(found)).toMatchObject(Object.fromEntries(expected));
});

test('accessibility covers frames, also those of other sites and those without scripts', async () => {
  // Light grey on white has a contrast of about 1.6 to 1, far below the 4.5 to 1 that WCAG asks of
  // normal text. So every frame brings exactly one known fault.
  const frame = (text: string) => `<p style="color: #ccc; background: #fff">${text}</p>`;
  const {lhr} = await audit('snapshot', {
    'index.html': `<!doctype html><html lang="en"><title>Shop</title><main><h1>Shop</h1>
      <iframe title="Near" src="near.html"></iframe><iframe title="Far" src="{{otherOrigin}}/far.html"></iframe>
      <iframe title="Mail" sandbox="allow-same-origin" src="mail.html"></iframe>
      <iframe title="Preview" sandbox src="preview.html"></iframe></main>`,
    'near.html': frame('Near'),
    'far.html': frame('Far'),
    'mail.html': `<link rel="stylesheet" href="{{otherOrigin}}/mail.css"><video autoplay src="lost.webm"></video>${frame('Mail')}`,
    'mail.css': 'p { margin: 0 }',
    'preview.html': frame('Preview'),
  });
  const {audits} = lhr.categories.find(({id}) => id === 'accessibility')!;
  const failed = audits.filter(({score}) => score === 0);
  // A frame needs no title and no language of its own.
  expect(failed.map(({id}) => id)).toEqual(['color-contrast']);
  // In axe, this rule reports frames that the engine didn't reach. Here the audit runs the engine
  // in each frame by itself, so the rule has nothing to say.
  expect(audits.find(({id}) => id === 'frame-tested')).toBeUndefined();
  // The findings of four frames arrive in one audit. They are sorted because the order in which
  // frames are visited doesn't matter here.
  expect(failed[0].findings.map(({node}) => node?.label).sort()).toEqual(['Far', 'Mail', 'Near', 'Preview']);
  // A frame that couldn't be checked would have left a warning.
  expect(lhr.warnings).toEqual([]);
});

// A form offers its fields as properties under their names, so with a field named `parentNode`,
// `form.parentNode` is that field and not the parent. An image named `body` shadows
// `document.body` in the same way. Code that runs in the page must not rely on such plain property
// reads.
test('names of form fields and images hide nothing from the audit', async () => {
  const names = [
    'parentNode',
    'getAttributeNames',
    'nodeName',
    'classList',
    'childNodes',
    'getRootNode',
    'textContent',
  ];
  const run = await audit('snapshot', {
    'index.html': `<!doctype html><html lang="en"><meta name="description" content="Tea"><title>Shop</title>
      <meta name="viewport" content="width=device-width"><main><h1>Shop</h1>
      <img name="body" alt="Cup" src="data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg'/>" width="9" height="9">
      <form onsubmit="return false" aria-pressed="true">${names.map(name => `<input aria-label="${name}" name="${name}">`).join('')}
      <p style="color: #ccc; background: #fff">Pale</p></form></main>`,
  });
  expect(run.lhr.warnings).toEqual([]);
  const failed = run.lhr.categories.flatMap(({audits}) => audits.filter(({score}) => score === 0));
  const found = failed.flatMap(({id, findings}) => findings.map(({node}) => `${id} ${node?.label} ${node?.path}`));
  // The paths count child nodes from 0 without blank text: the doctype comes before `HTML`, the
  // heading and the image before `FORM`, and the seven fields 0 to 6 before `P`, which gets 7.
  expect(found).toEqual([
    'aria-allowed-attr Pale 1,HTML,1,BODY,0,MAIN,2,FORM',
    'color-contrast Pale 1,HTML,1,BODY,0,MAIN,2,FORM,7,P',
  ]);
});

/**
 * Gives an empty list both when the audit is absent and when it found nothing.
 */
const findingsOf = ({lhr}: AuditRun, wanted: string) =>
  lhr.categories.flatMap(({audits}) => audits.filter(({id}) => id === wanted).flatMap(({findings}) => findings));

test('tells why an insight accuses the page', async () => {
  const run = await audit('navigation', 'slow', '/faulty');
  const textsOf = (id: string) => findingsOf(run, id).map(({text}) => text);
  expect(textsOf('document-latency-insight')).toEqual(['Had redirects', 'No compression applied', undefined]);
  expect(textsOf('dom-size-insight')).toEqual(['Total elements', 'DOM depth', 'Most children']);
  expect(findingsOf(run, 'forced-reflow-insight')[0]).toMatchObject({
    text: 'measureList',
    source: {url: expect.stringMatching(/\/shop$/)},
  });
});

test('names issues as the Issues panel does, and failed requests by their address only', async () => {
  const run = await audit('navigation', {
    'index.html': '<!doctype html><title>Tea</title><label for="tea">Tea</label><input name="tea"><img src="gone.png">',
  });
  // Comparing the whole list also proves that the issue is reported once and brings no element or
  // address with it.
  expect(findingsOf(run, 'inspector-issues')).toEqual([
    {text: 'A label refers to the name of a field instead of its id'},
  ]);
  expect(findingsOf(run, 'errors-in-console')).toEqual([
    {text: expect.stringContaining('404'), url: expect.stringMatching(/gone\.png$/)},
  ]);
});

test('ends a script that blocks the page for ever', async () => {
  const page = await openSite('basic');
  const send = (method: string, parameters?: object) => page.send(method, parameters);
  // Not awaited, since this loop never ends by itself and would hold up the test.
  const work = page.evaluate('for (;;);');
  await expect(endIfStuck({id: '', send, on: () => () => {}} as unknown as Session, work, 500)).rejects.toThrow();
  // Shows that the script was really stopped and that the page can compute again, not just that
  // the waiting was given up.
  expect(await page.evaluate('1 + 1')).toBe(2);
});

// The page moves on after 600 ms, which is less than the 1000 ms of rest that a load must show. So
// the audit is still waiting when the first document disappears, and has to start waiting again in
// the next one.
test('follows a page that moves on after it has loaded', async () => {
  const {lhr} = await audit('navigation', {
    'index.html': '<!doctype html><p>One moment</p><script>setTimeout(() => { location = "shop.html" }, 600)</script>',
    'shop.html': '<!doctype html><title>Shop</title><p>Welcome</p>',
  });
  expect(new URL(lhr.finalUrl).pathname).toBe('/shop.html');
  expect(lhr.warnings).toEqual([]);
});

test('scores no load that painted nothing', async () => {
  const {lhr} = await audit('navigation', {'index.html': '<!doctype html><title>Shop</title>'});
  // `performance` is the first of the requested categories. It must have no score at all, as a
  // number would suggest that something had been measured.
  expect(lhr.categories[0].score).toBeNull();
});
