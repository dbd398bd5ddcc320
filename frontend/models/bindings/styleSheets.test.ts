/*
 * Runs pages in a real target and checks that style sheets and the workspace files that show them
 * stay in step. An edit starts on one side, through the CSS model, a script in the page or a
 * file's working copy or revision, and the test then waits for its effect on the other. Positions
 * are checked in the same way: a raw location is followed while the text before it grows, shrinks
 * or goes away. The tests share the bindings, which are made anew before each one, so the helpers
 * work only inside a test. Effects arrive asynchronously, hence the polling; where nothing may
 * happen, a test sleeps and then looks.
 */
import {transform} from 'lightningcss';
import {beforeEach, expect, test, vi} from 'vitest';
import {CSSLocation} from '#core/sdk/css/CSSLocation.ts';
import {DOMModelUndoStack} from '#core/sdk/dom/DOMModelUndoStack.ts';
import {CSSModel, DebuggerModel} from '#core/sdk/ids.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {encodeForPage} from '#models/persistence/encodeForPage.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';
import {TextRange} from '#models/text_utils/TextRange.ts';
import {Message} from '#models/workspace/UISourceCode.ts';
import {type Bindings, createBindings} from '#testing/bindings.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {createSettings} from '#testing/settings.ts';
import {LiveLocationPool} from './LiveLocation.ts';
import {NetworkProject} from './NetworkProject.ts';
import {PresentationSourceFrameMessageManager} from './PresentationConsoleMessageHelper.ts';
import {SASSSourceMapping} from './SASSSourceMapping.ts';

let bindings: Bindings;

beforeEach(() => {
  createSettings();
  registerModels();
  bindings = createBindings();
});

/**
 * Polls, because a file appears only some time after its sheet or script is known. It looks for
 * the bare name, so the first match wins if two files share one.
 */
const file = (name: string) =>
  vi.waitUntil(() => bindings.workspace.uiSourceCodes().find(file => file.name() === name));

/**
 * Loads the files as a page and waits until it has exactly sheetCount sheets; with one too many
 * the wait fails just as with one too few. The returned headers are a snapshot: sheets that come
 * or go later don't change the array, so tests can compare against it.
 */
async function open(files: Record<string, string | Uint8Array>, sheetCount: number) {
  const {target, page} = await attachToPage(files, {path: '/index.html'});
  const cssModel = target.model(CSSModel)!;
  await vi.waitUntil(() => cssModel.styleSheetHeaders().length === sheetCount);
  // The second argument is an expression that the page evaluates, so 'frames[0].document' reads
  // the colour inside an iframe. Both strings are pasted into code, so a selector must not contain
  // a single quote.
  const colorOf = (selector: string, document = 'document') =>
    page.evaluate(`getComputedStyle(${document}.querySelector('${selector}')).color`);
  return {target, page, cssModel, colorOf, headers: cssModel.allStyleSheets()};
}

/** Returns a function that gives the current position of the location. */
async function follow(location: CSSLocation): Promise<() => string | undefined> {
  // Undefined means either that no update has come yet or that the location is shown nowhere, so a
  // test should see a real place first before it takes undefined for a removal. Link texts count
  // lines and columns from 1, while locations count from 0.
  let place: string | undefined;
  await bindings.cssWorkspaceBinding.createLiveLocation(
    location,
    async live => void (place = (await live.uiLocation())?.linkText(true, true)),
    new LiveLocationPool(),
  );
  return () => place;
}

/** The start of the document's first script, and a function that gives the place where it is shown. */
async function followScript({target, page}: Awaited<ReturnType<typeof open>>) {
  // Inline scripts carry the URL of their document, so the page's URL finds them. The start stays
  // fixed as a raw location, whereas place asks the binding anew at each call, unlike follow,
  // which is told of changes.
  const script = await vi.waitUntil(() => target.model(DebuggerModel)!.scriptsForSourceURL(page.url)[0]);
  const start = script.rawLocation(script.lineOffset, script.columnOffset)!;
  const place = async () =>
    (await bindings.debuggerWorkspaceBinding.rawLocationToUILocation(start))?.linkText(true, true);
  return {start, place};
}

test.each(['linked', 'inline'])('a rule of a minified, %s sheet leads to its authored line, and back', async kind => {
  const authored = 'h1 {\n  color: blue;\n}\n\n.price {\n  color: red;\n}\n';
  const {code, map} = transform({filename: 'theme.css', code: Buffer.from(authored), minify: true, sourceMap: true});
  // The marker is put together from pieces so that tools that look for source map comments don't
  // find one in this file itself.
  const css = `${code}\n/*# ${'sourceMappingURL'}=min.css.map */`;
  const sheet = kind === 'linked' ? '<link rel="stylesheet" href="min.css">' : `<style>${css}</style>`;
  const {
    headers: [header],
    page,
  } = await open({'index.html': `<p class="price">2</p>\n${sheet}`, 'min.css': css, 'min.css.map': String(map)}, 1);

  const location = new CSSLocation(
    header,
    header.lineNumberInSource(0),
    header.columnNumberInSource(0, css.indexOf('.price')),
  );
  // The selector .price is in the fifth line of the authored text, which is index 4. So the link
  // text says 5:1, and the way back below starts from uiLocation(4).
  const place = await follow(location);
  await vi.waitFor(() => expect(place()).toBe('theme.css:5:1'));
  const theme = await file('theme.css');
  expect(await theme.requestContentData()).toMatchObject({text: authored});
  expect(bindings.cssWorkspaceBinding.uiLocationToRawLocations(theme.uiLocation(4))).toEqual([location]);
  expect(SASSSourceMapping.uiSourceOrigin(theme)).toEqual([header.sourceURL]);

  // The authored file exists only through the source map of this sheet, so both the place and the
  // file must go with the element.
  await page.evaluate("document.querySelector('link, style').remove()");
  await vi.waitFor(() =>
    expect([place(), bindings.workspace.uiSourceCodeForURL(theme.url())]).toEqual([undefined, null]),
  );
});

test('the sheets of one URL share a file, and edits flow both ways, down to an empty text', async () => {
  const html = '<link rel="stylesheet" href="shop.css"><p>2</p>';
  const {cssModel, headers, colorOf, page} = await open(
    {'index.html': `${html}<iframe src="inner.html"></iframe>`, 'inner.html': html, 'shop.css': 'p{color:red}'},
    2,
  );
  const shop = await file('shop.css');
  const colorsAre = (color: string) =>
    vi.waitFor(async () =>
      expect([await colorOf('p'), await colorOf('p', 'frames[0].document')]).toEqual([color, color]),
    );
  expect(NetworkProject.framesForUISourceCode(shop)).toHaveLength(2);

  // In 'p{color:red}' the declaration takes columns 2 to 11. Only the sheet of one frame is edited
  // here, yet the other frame must change too, because both show the same file.
  await cssModel.setStyleText(headers[0].id, new TextRange(0, 2, 0, 11), 'color:blue', true);
  await colorsAre('rgb(0, 0, 255)');
  expect(shop.workingCopy()).toBe('p{color:blue}');
  // An empty text is a text like any other: the rule has to vanish from both frames, which leaves
  // the default black. Code that tests the text for truthiness would skip this edit.
  shop.setWorkingCopy('');
  await colorsAre('rgb(0, 0, 0)');
  // The colour turns red and not blue, because the edit through the CSS model had changed only the
  // working copy, and the saved text was still the loaded one.
  shop.resetWorkingCopy();
  await colorsAre('rgb(255, 0, 0)');
  shop.addRevision('p{color:lime}');
  await colorsAre('rgb(0, 255, 0)');
  expect(shop.isDirty()).toBe(false);

  // The file outlives one of its two sheets and has to forget just the frame that is gone.
  await page.evaluate("document.querySelector('iframe').remove()");
  await vi.waitFor(() => expect(cssModel.styleSheetHeaders()).toHaveLength(1));
  expect(NetworkProject.framesForUISourceCode(await file('shop.css'))).toHaveLength(1);
});

test('a page does not load its imports again for a text that it has already', async () => {
  const css = '@import "more.css"; p{color:red}';
  const files = {'index.html': '<link rel="stylesheet" href="shop.css"><p>2</p>', 'shop.css': css, 'more.css': 'p{}'};
  const {cssModel, headers, colorOf} = await open(files, 2);
  const shop = await file('shop.css');
  // The revision equals what the sheet already has. Setting it anyway would make the page load
  // more.css again and replace its header.
  shop.addRevision(css);
  // There is no event to wait for when nothing should happen, so this gives a wrong reload time to
  // show up.
  await new Promise(resolve => setTimeout(resolve, 500));
  expect(cssModel.allStyleSheets()).toEqual(headers);
  // A text that does differ must still get through, so the check for equal texts can't simply
  // swallow revisions.
  shop.addRevision(css.replace('red', 'blue'));
  await vi.waitFor(async () => expect(await colorOf('p')).toBe('rgb(0, 0, 255)'));
});

test.each(['utf-8', 'gbk', 'big5', 'shift_jis'])(
  'without a charset of its own, a sheet has that of its page, %s, and its rules are where they are shown',
  async charset => {
    // In Shift_JIS the second byte of 表 is that of a backslash, and so is the second byte of 功 in
    // Big5. Text that is decoded wrongly would therefore gain CSS escapes as well as wrong
    // characters.
    const css = '.表{top:0}a::after{content:"功茶"}/* 茶 */p{color:red}b{top:0}\n';
    // Where encodeForPage has no result, the Blob supplies the text as UTF-8.
    const encoded = encodeForPage(css, 'Stylesheet', charset) ?? new Blob([css]);
    const {cssModel, headers, colorOf} = await open(
      {
        'index.html': Buffer.from(`<meta charset="${charset}"><link rel="stylesheet" href="shop.css"><p>2</p>`),
        'shop.css': new Uint8Array(await encoded.arrayBuffer()),
      },
      1,
    );
    const shop = await file('shop.css');
    expect(await shop.requestContentData()).toMatchObject({text: css});
    expect(await ResourceTreeModel.resourceForURL(shop.url())?.requestContentData()).toMatchObject({text: css});

    const [{id: styleSheetId}] = headers;
    // Asks the backend for the position each time, since the first edit moves the rule b behind
    // it.
    const find = async (selectorText: string) => {
      const {ranges} = await cssModel.agent.invoke_getLocationForSelector({styleSheetId, selectorText});
      return TextRange.fromObject(ranges[0]);
    };
    await cssModel.domModel().requestDocument();
    let edited = css;
    // Shift_JIS has neither ß nor é, so the first edit brings in characters that the sheet's own
    // encoding can't hold. The second edit comes behind them in the same line and goes wrong if
    // their width is miscounted.
    for (const [selector, before, after] of [
      ['p', 'color:red', '/* 新 Spaß… éé */color:blue'],
      ['b', 'top:0', 'top:1px'],
    ]) {
      // The selector's range ends before the brace, so the declarations start one column later.
      // The texts to be replaced are plain ASCII, so their length is also their width in any of
      // the charsets.
      const {endColumn} = await find(selector);
      const block = new TextRange(0, endColumn + 1, 0, endColumn + 1 + before.length);
      await cssModel.setStyleText(styleSheetId, block, after, true);
      edited = edited.replace(`${selector}{${before}`, `${selector}{${after}`);
      await vi.waitFor(() => expect(shop.workingCopy()).toBe(edited));
    }
    expect(await colorOf('p')).toBe('rgb(0, 0, 255)');
    // The backend's column need not be an index into the shown text, so it is converted first.
    // Slicing the text there must then give exactly the last rule.
    const {startColumn} = await find('b');
    const {columnNumber} = await new CSSLocation(headers[0], 0, startColumn).inShownText();
    expect(edited.slice(columnNumber)).toBe('b{top:1px}\n');
  },
);

test('a sheet that the page has read in another charset is shown as the page has it', async () => {
  const {headers, page} = await open(
    {
      'index.html': Buffer.from('<meta charset="windows-1252"><link rel="stylesheet" href="shop.css"><p>2</p>'),
      'shop.css': Buffer.from('p::after{content:"é"}'),
    },
    1,
  );
  // The é of the file is two bytes in UTF-8, and windows-1252 reads them as two characters. This
  // is what the page really uses, so the file has to show it and not the é that was meant.
  const text = 'p::after{content:"Ã©"}';
  const content = () => page.evaluate("getComputedStyle(document.querySelector('p'), '::after').content");
  expect(await content()).toBe('"Ã©"');
  const shop = await file('shop.css');
  expect(await shop.requestContentData()).toMatchObject({text});
  expect(await headers[0].originalContentProvider().requestContentData()).toMatchObject({text});
  // The edit sends the whole text back to the page. The content must come out as the same two
  // characters, neither repaired to é nor encoded once more.
  shop.setWorkingCopy(`${text}p{color:blue}`);
  await vi.waitFor(async () =>
    expect(await page.evaluate("getComputedStyle(document.querySelector('p')).color")).toBe('rgb(0, 0, 255)'),
  );
  expect(await content()).toBe('"Ã©"');
});

// Here the two characters are really in the text, and the charset is right. Nothing may take them
// for a decoding error and turn them into é.
test('a text that was encoded twice is shown as the page has it, also after an edit beside it', async () => {
  const css = 'p::after{content:"Ã©"}p{color:red}';
  const {cssModel, headers, page} = await open(
    {
      'index.html': `<meta charset="utf-8"><link rel="stylesheet" href="shop.css"><style>${css}</style><p>2</p>`,
      'shop.css': css,
    },
    2,
  );
  for (const header of headers) {
    expect(ContentData.textOr(await header.requestContentData(), null), header.sourceURL).toBe(css);
    // The text ends with 'color:red}', so the range from 10 to 1 before the end covers the
    // declaration without its brace. The range counts from the start of the sheet, so it fits the
    // inline sheet as well as the linked one.
    await cssModel.setStyleText(header.id, new TextRange(0, css.length - 10, 0, css.length - 1), '', true);
  }
  const shop = await file('shop.css');
  await vi.waitFor(() => expect(shop.workingCopy()).toBe(css.replace('color:red', '')));
  // The resource still stands for what was loaded, so it keeps the declaration that the file has
  // lost.
  const resource = ResourceTreeModel.resourceForURL(shop.url())!;
  expect(ContentData.textOr(await resource.requestContentData(), null)).toBe(css);
  expect(await page.evaluate("getComputedStyle(document.querySelector('p'), '::after').content")).toBe('"Ã©"');
});

test('locations and messages find a sheet that comes back', async () => {
  const messages = new PresentationSourceFrameMessageManager();
  const {headers, page, target, cssModel} = await open(
    {'index.html': '<link rel="stylesheet" href="shop.css">', 'shop.css': 'a{}\np{color:red}'},
    1,
  );
  const place = await follow(new CSSLocation(headers[0], 1, 2));
  await cssModel.setStyleText(headers[0].id, new TextRange(0, 2, 0, 2), 'top:0;\n', true);
  await vi.waitFor(() => expect(place()).toBe('shop.css:3:3'));
  // The page keeps the element in a global, so that the same link can be appended again below.
  await page.evaluate("window.link = document.querySelector('link'), link.remove()");
  await vi.waitFor(() => expect(place()).toBeUndefined());
  // No sheet has this URL at the moment, so the message has to wait until one comes back.
  messages.addMessage(new Message('Issue', 'Too red'), {url: headers[0].sourceURL, line: 1, column: 2}, target);
  await page.evaluate('document.head.append(link)');
  await vi.waitFor(() => expect(place()).toBe('shop.css:2:3'));
  const shop = await file('shop.css');
  await vi.waitFor(() => expect([...shop.messages()].map(message => message.lineNumber())).toEqual([1]));
});

test.each([
  [
    '<link rel="stylesheet" href="shop.css">',
    ['shop.css:1:1', 'shop.css:1:4', 'shop.css:2:1'],
    ['shop.css:1:1', 'shop.css:3:2', 'shop.css:4:1'],
  ],
  [
    '<p></p><style>a{}b{}\ni{}</style>',
    ['index.html:1:15', 'index.html:1:18', 'index.html:2:1'],
    ['index.html:1:15', 'index.html:3:2', 'index.html:4:1'],
  ],
])('an edit moves the places behind it: %s', async (html, before, after) => {
  const {
    cssModel,
    headers: [header],
  } = await open({'index.html': html, 'shop.css': 'a{}b{}\ni{}'}, 1);
  // Takes a position within the sheet and converts it to one in the document, which is what a raw
  // location needs for an inline sheet.
  const followRule = (line: number, column: number) =>
    follow(new CSSLocation(header, header.lineNumberInSource(line), header.columnNumberInSource(line, column)));
  const places = await Promise.all([followRule(0, 0), followRule(0, 3), followRule(1, 0)]);
  expect(places.map(place => place())).toEqual(before);
  await cssModel.setStyleText(header.id, new TextRange(0, 2, 0, 2), '\ntop:0;\n', true);
  await vi.waitFor(() => expect(places.map(place => place())).toEqual(after));
});

test('editing an inline sheet edits its document, and moves the scripts and sheets behind it', async () => {
  const html =
    '<style>a{}</style><script>1</script>\n<style>b{}</style>\n<style>i{}\n/*# sourceURL=named.css */</style>';
  const opened = await open({'index.html': html}, 3);
  const {cssModel} = opened;
  // The third sheet names its own URL, so it is shown in named.css, and edits of the document's
  // other sheets must not move it.
  const [first, second] = cssModel.allStyleSheets().filter(header => !header.hasSourceURL);
  const named = cssModel.allStyleSheets().find(header => header.hasSourceURL)!;
  const document = await file('index.html');
  const script = await followScript(opened);
  const locations = [first, second, named].map(header => new CSSLocation(header, header.startLine, header.startColumn));
  const places = await Promise.all(locations.map(follow));
  expect(places.map(place => place())).toEqual(['index.html:1:8', 'index.html:2:8', 'named.css:1:1']);

  await cssModel.setStyleText(first.id, new TextRange(0, 2, 0, 2), '\ntop:0;\n', true);
  await cssModel.setStyleText(second.id, new TextRange(0, 2, 0, 2), 'left:0', true);
  await vi.waitFor(() =>
    expect(document.workingCopy()).toBe(html.replace('a{}', 'a{\ntop:0;\n}').replace('b{}', 'b{left:0}')),
  );
  await vi.waitFor(() =>
    expect(places.map(place => place())).toEqual(['index.html:1:8', 'index.html:4:8', 'named.css:1:1']),
  );
  // The raw location is still the one from the loaded page, with the sheet in line index 1. Only
  // the shown position has moved, to line index 3.
  expect(bindings.cssWorkspaceBinding.uiLocationToRawLocations(document.uiLocation(3, 7))).toEqual([locations[1]]);
  // The edited first rule ends in the third line. There the brace, the closing style tag and the
  // script tag take 1 + 8 + 8 = 17 characters, so the script starts in column 18.
  expect(await script.place()).toBe('index.html:3:18');
  expect(await bindings.debuggerWorkspaceBinding.uiLocationToRawLocations(document, 2, 17)).toEqual([script.start]);

  // Undoes the edits of both sheets, the later one first. The text expected below therefore has
  // neither of them.
  await DOMModelUndoStack.instance().undo();
  await DOMModelUndoStack.instance().undo();
  await cssModel.setStyleText(first.id, new TextRange(0, 2, 0, 2), 'top:1px', true);
  await vi.waitFor(() => expect(document.workingCopy()).toBe(html.replace('a{}', 'a{top:1px}')));
  // The script began at column 26, and the 7 characters of 'top:1px' push it to 33. The shifts of
  // the undone edits must no longer count.
  expect(await bindings.debuggerWorkspaceBinding.uiLocationToRawLocations(document, 0, 33)).toEqual([script.start]);
});

test('edits of an inline sheet and of its document keep each other', async () => {
  const html = '<style>i{}p{color:red}</style><p>2</p><script>1</script>';
  const opened = await open({'index.html': html}, 1);
  const {cssModel, headers, colorOf} = opened;
  const document = await file('index.html');
  await document.requestContentData();
  const script = await followScript(opened);
  const placeOfScript = await script.place();
  const setColor = async (before: string, after: string) => {
    // Searches the current text, because earlier edits and saves move the declaration. The text to
    // be replaced must be there, or the range would start at -1.
    const start = (await cssModel.getStyleSheetText(headers[0].id))!.indexOf(before);
    await cssModel.setStyleText(headers[0].id, new TextRange(0, start, 0, start + before.length), after, true);
  };

  // The save changes the document both outside the sheet, with a new first line, and inside it.
  // The next edit through the CSS model must be written into this text without losing either
  // change.
  document.setWorkingCopy(`<!-- 茶 -->\n${html.replace('i{}', 'i{top:0}')}`);
  document.commitWorkingCopy();
  await vi.waitFor(async () => expect(await cssModel.getStyleSheetText(headers[0].id)).toContain('top:0'));
  await setColor('color:red', 'color:blue');
  const saved = `<!-- 茶 -->\n${html.replace('i{}', 'i{top:0}').replace('red', 'blue')}`;
  await vi.waitFor(() => expect(document.content()).toBe(saved));
  // Breakpoints know what was typed, and would count it twice.
  expect(await script.place()).toBe(placeOfScript);

  // While the document has unsaved text, an edit of the sheet goes into the working copy only.
  // Without any, as above, it is in the saved content at once.
  document.setWorkingCopy(`<!-- unsaved -->${saved}`);
  await setColor('color:blue', 'color:lime');
  await vi.waitFor(() => expect(document.workingCopy()).toBe(`<!-- unsaved -->${saved.replace('blue', 'lime')}`));
  expect(document.content()).toBe(saved);

  // The second round saves the same text as the first, but the page has turned blue in between.
  // The revision must still make it red again.
  for (const _ of [1, 2]) {
    document.addRevision(html);
    await vi.waitFor(async () => expect(await colorOf('p')).toBe('rgb(255, 0, 0)'));
    await setColor('color:red', 'color:blue');
    await vi.waitFor(() => expect(document.content()).toBe(html.replace('red', 'blue')));
  }
});

test('sheets follow the saved document, but not those that a script has written, nor an override that is linked', async () => {
  // The page itself rewrites its second sheet while loading, so that sheet no longer has the text
  // that the document gives for it.
  const script = 'document.styleSheets[1].ownerNode.textContent = "i{color:lime}"';
  const sheets = '<style>p{color:red}</style><style>i{color:red}</style><style>p{color:red}</style>';
  const html = `<p>2</p><i>3</i>${sheets}<script>${script}</script>`;
  const {cssModel, headers, colorOf} = await open({'index.html': html}, 3);
  const document = await file('index.html');
  await document.requestContentData();
  document.addRevision(html.replace('p{color:red}', 'p{color:teal}'));
  // Made from the original html, so the teal of the revision before is gone again. The lookahead
  // picks the last p rule, the one with no further 'p{' behind it, and leaves the equal first rule
  // red.
  const saved = html.replace('i{color:red}', 'i{color:blue}').replace(/p{color:red}(?!.*p{)/, 'p{top:0;color:blue}');
  document.addRevision(saved);
  await vi.waitFor(async () => expect(await colorOf('p')).toBe('rgb(0, 0, 255)'));
  expect(await cssModel.getStyleSheetText(headers[0].id)).toBe('p{color:red}');
  expect(await colorOf('i')).toBe('rgb(0, 255, 0)');
  // The third sheet now holds 'p{top:0;color:blue}', whose declarations take columns 2 to 18. The
  // edit has to land in the third sheet's part of the document, although the first has a similar
  // rule.
  await cssModel.setStyleText(headers[2].id, new TextRange(0, 2, 0, 18), 'color:lime', true);
  await vi.waitFor(() => expect(document.content()).toBe(saved.replace('top:0;color:blue', 'color:lime')));
});

test('rules that a script has inserted survive when their document is saved, also after an edit of their sheet', async () => {
  const html = '<style>p{top:0}</style><style>i{top:0}</style><p>2</p><i>3</i>';
  const {page, cssModel, headers, colorOf} = await open({'index.html': html}, 2);
  const document = await file('index.html');
  await document.requestContentData();
  await page.evaluate("document.styleSheets[0].insertRule('p { color: red; }')");
  // Brings the model's texts up to date with the inserted rule, which stands before the authored
  // one. That is why the position of 'top' is searched for and not assumed to be 2.
  await cssModel.updateTexts();
  const start = (await cssModel.getStyleSheetText(headers[0].id))!.indexOf('top');
  await cssModel.setStyleText(headers[0].id, new TextRange(0, start, 0, start + 5), 'top:1px', true);
  // Only the edited declaration reaches the document; the rule that the script inserted stays in
  // the page.
  const edited = html.replace('top:0', 'top:1px');
  await vi.waitFor(() => expect(document.content()).toBe(edited));
  // This time the texts aren't updated, and the save changes the very sheet with the inserted
  // rule. Writing the document's text over it would lose the red.
  await page.evaluate("document.styleSheets[1].insertRule('i { color: red; }')");
  document.addRevision(edited.replace('i{top:0}', 'i{top:1px}'));
  await new Promise(resolve => setTimeout(resolve, 200));
  expect([await colorOf('p'), await colorOf('i')]).toEqual(['rgb(255, 0, 0)', 'rgb(255, 0, 0)']);
});

test('an edit of a sheet that a script has replaced leaves the document alone', async () => {
  const html =
    '<style>p{color:red}</style><p>2</p><script>document.styleSheets[0].ownerNode.textContent="b{}p{}"</script>';
  const {cssModel, headers, colorOf} = await open({'index.html': html}, 1);
  const document = await file('index.html');
  // Column 5 is inside the p rule of the script's text 'b{}p{}'. In the document's own text the
  // same column is in the middle of a word, so copying the edit there would garble it.
  await cssModel.setStyleText(headers[0].id, new TextRange(0, 5, 0, 5), 'color:blue', true);
  await vi.waitFor(async () => expect(await colorOf('p')).toBe('rgb(0, 0, 255)'));
  await new Promise(resolve => setTimeout(resolve, 100));
  // The content was not requested in this test, so an empty working copy also counts as unchanged.
  expect(document.workingCopy() || html).toBe(html);
});

test('sheets of components and templates are not taken for those of the document', async () => {
  const connected =
    "connectedCallback() { this.attachShadow({mode: 'open'}).innerHTML = '<style>p{color:red}</style>' }";
  const component = `customElements.define('my-tea', class extends HTMLElement { ${connected} })`;
  // The content of a template is inert, so these two have no sheets and the page has two in all.
  // Still, the document contains the same CSS text four times, so the text alone can't tell which
  // place belongs to a sheet.
  const ofTemplates = '<template><style>p{color:red}</style></template>'.repeat(2);
  const html = `<script>${component}</script><my-tea></my-tea>${ofTemplates}<style>p{color:red}</style><p>2</p>`;
  const {cssModel, headers, colorOf} = await open({'index.html': html}, 2);
  const document = await file('index.html');
  // The html is a single line, so the start column is enough to pick out the document's own sheet,
  // which is the last one.
  const own = headers.find(({startColumn}) => startColumn === html.lastIndexOf('p{'))!;

  await cssModel.setStyleText(own.id, new TextRange(0, 2, 0, 11), 'color:blue', true);
  const edited = html.replace(/red(?=}<.style><p>)/, 'blue');
  await vi.waitFor(() => expect(document.content()).toBe(edited));
  // The save puts one sheet before the edited one and another behind it, so neither its old
  // position nor its number among the style tags finds it any more.
  const saved = `<style>i{color:red}</style>\n${edited.replace('blue', 'lime')}<style>b{}</style>`;
  document.addRevision(saved);
  await vi.waitFor(async () => expect(await colorOf('p')).toBe('rgb(0, 255, 0)'));
  // The last step that can be undone is the save's change to lime, not the earlier edit. So the
  // sheet goes back to blue, the document follows, and the two added sheets stay.
  await DOMModelUndoStack.instance().undo();
  await vi.waitFor(() => expect(document.content()).toBe(saved.replace('lime', 'blue')));
  // The component's sheet had the same text throughout and must not have been touched by the edit,
  // the save or the undo.
  expect(await Promise.all(headers.map(header => cssModel.getStyleSheetText(header.id)))).toEqual(
    headers.map(header => (header === own ? 'p{color:blue}' : 'p{color:red}')),
  );
});

test('rules are shown where they are in the saved document, whatever was typed', async () => {
  const html = '<style>a{}</style>\n<script>1</script>\n<style>b{}</style>';
  const opened = await open({'index.html': html}, 2);
  const {cssModel, headers} = opened;
  const document = await file('index.html');
  await document.requestContentData();
  const script = await followScript(opened);
  const place = await follow(new CSSLocation(headers[1], headers[1].startLine, headers[1].startColumn));
  const addLine = () => cssModel.setStyleText(headers[0].id, new TextRange(0, 2, 0, 2), '\n', true);

  document.setWorkingCopy(`<!doctype html>\n${html}`);
  document.commitWorkingCopy();
  await vi.waitFor(() => expect(place()).toBe('index.html:4:8'));
  await addLine();
  await vi.waitFor(() => expect(place()).toBe('index.html:5:8'));
  // Breakpoints know what was typed, and would count it twice.
  expect(await script.place()).toBe('index.html:2:9');

  document.addRevision(html);
  await vi.waitFor(() => expect(place()).toBe('index.html:3:8'));
  await addLine();
  await vi.waitFor(() => expect(place()).toBe('index.html:4:8'));
  expect(await script.place()).toBe('index.html:3:9');
});
