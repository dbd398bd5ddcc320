/*
 * Opens small sites in a real browser, evaluates the recording client and the replay client there
 * as text, and compares the selectors or elements that come back with literal expectations. Each
 * test opens its site, gets a `run` function from `worldOf`, and evaluates the client with it
 * before using what the client defines, because those globals live in that one world.
 * `page.evaluate` serves to change or read the page itself. Results cross over by value, so the
 * evaluated code turns elements into strings, numbers or booleans first.
 */
import recordingClient from 'virtual:recording-client';
import replayClient from 'virtual:replay-client';
import {expect, test} from 'vitest';
import type {RealPage} from '#testing/real/launch.mjs';
import {openSite} from '#testing/realTargets.ts';
import {accessibilityFunctions} from '../../util/accessibilityFunctions.ts';

/**
 * Two paragraphs begin with these 44 characters, so a text selector has to reach beyond them: the
 * one expected for the third paragraph goes on with `of the north`.
 */
const LONG = 'Our green tea is picked by hand in the hills';
/**
 * The groups of elements supply the rows of the first test: repeated test ids, list items told
 * apart by class or position, equal buttons in differently named sections, a doubled id, an id
 * with both kinds of quotes, and SVG. The script nests one component in another. Their shadow
 * roots are open, since `BADGE` reaches them through `shadowRoot`.
 */
const site = {
  'index.html': `<!doctype html><title>Selectors</title>
    <main id="main">
      <p data-testid="save">One</p><p data-testid="save" data-own="mine">Two</p>
      <ul><li>Tea</li><li>Tea</li><li class="new">Tea</li></ul>
      <form><input><input type="password" value="geheim"><input type="checkbox"></form>
      <section aria-label="Shop"><button>Buy</button></section><section aria-label="Help"><button>Buy</button></section>
      <div><b id="twice">a</b><b id="twice">b</b></div>
      <p>${LONG} of the north</p><p>${LONG} of the south</p>
      <em title='say "x"' id='say "it&apos;s"'>quoted</em>
      <svg width="9" height="9"><path d="M0 0h9v9z"></path><foreignObject></foreignObject></svg>
      <fieldset><label>Size<i></i><textarea></textarea></label></fieldset><fieldset><label>Size<i></i><textarea></textarea></label></fieldset>
      <my-card></my-card>
    </main><style>fieldset i::after { content: ":" }</style>
    <script>
      const card = document.querySelector('my-card').attachShadow({mode: 'open'});
      card.innerHTML = '<div><my-badge></my-badge></div><i>Outer</i>';
      card.querySelector('my-badge').attachShadow({mode: 'open'}).innerHTML = '<i>New!</i><u>Old</u>';
    </script>`,
};
/**
 * The text of an expression, not an element. It goes from root to root because
 * `document.querySelector` doesn't look into shadow trees.
 */
const BADGE = `document.querySelector('my-card').shadowRoot.querySelector('my-badge').shadowRoot`;

/** Evaluates expressions beside the page's own scripts, as the clients do. */
async function worldOf(page: RealPage): Promise<RealPage['evaluate']> {
  const {frameTree} = await page.send('Page.getFrameTree');
  const world = {frameId: frameTree.frame.id, worldName: 'test'};
  // An isolated world shares the DOM with the page but has its own globals, so the clients and the
  // page's scripts don't see each other's variables. The world belongs to the current document; a
  // page that navigates needs a new one.
  const {executionContextId: contextId} = await page.send('Page.createIsolatedWorld', world);
  return async expression => {
    // `awaitPromise` lets expressions be async functions that are called at once. `returnByValue`
    // serializes the result, so an element can't be returned as such. The command line API
    // supplies `getAccessibleName` and `getAccessibleRole`, which are no globals of a page.
    const options = {contextId, awaitPromise: true, returnByValue: true, includeCommandLineAPI: true, timeout: 10_000};
    const {result, exceptionDetails} = await page.send('Runtime.evaluate', {expression, ...options});
    // An error in the evaluated code arrives as a part of the answer and doesn't reject the
    // promise. Without this check, it would look like a strange result.
    expect(exceptionDetails).toBeUndefined();
    return result.value;
  };
}

test('elements get lasting selectors of each kind, and each of them finds the element again', async () => {
  const page = await openSite(site);
  const run = await worldOf(page);
  // The replay object is kept as a global for the later calls. The final `undefined` is what comes
  // back, as otherwise the value of the assignment, the object itself, would have to be
  // serialized.
  await run(`${recordingClient}; globalThis.replay = (${replayClient})(${accessibilityFunctions}); undefined`);
  // Records the selectors of one element, then looks for it with each selector alone. The
  // comparison is by identity and has to happen in the page. A selector that leads elsewhere gets
  // an additional entry, so that the caller's `toEqual` fails and shows which one it was.
  // `element` is pasted in as text and evaluated repeatedly, so it must yield the same node each
  // time.
  const selectorsOf = (element: string, options = {}): Promise<string[][]> =>
    run(`(async () => {
      RorEzuvuRecorder.startRecording(${accessibilityFunctions}, ${JSON.stringify(options)});
      const selectors = RorEzuvuRecorder.recordingClientForTesting.getSelectors(${element});
      RorEzuvuRecorder.stopRecording();
      for (const selector of selectors) {
        if ((await replay.findElement([selector], 'attached', 0)) !== ${element}) {
          selector.push('finds something else');
        }
      }
      return selectors;
    })()`);

  // `JSON.stringify` puts the selector in quotes and escapes those within: `find('li', 1)` gives
  // `document.querySelectorAll("li")[1]`.
  const find = (selector: string, index = 0) => `document.querySelectorAll(${JSON.stringify(selector)})[${index}]`;
  // Each row has an expression for the element and then the expected selectors in their order:
  // ARIA, CSS, XPath, pierce, text. A kind that can't identify the element is left out, such as
  // the text of the second `li`, as three items say Tea. Several strings in one selector are a
  // chain: `aria/Help`, then `aria/Buy`, is the Buy within Help. The badge has no XPath, which
  // can't enter shadow trees, and its CSS takes one string per tree.
  const cases: Array<[element: string, ...selectors: string[][]]> = [
    [
      find('p'),
      ["html > body > #main > [data-testid='save']"],
      ['xpath///*[@data-testid="save"]'],
      ["pierce/html > body > #main > [data-testid='save']"],
      ['text/One'],
    ],
    // Others before it have the same attribute, or the same id.
    [find('p', 1), ['p:nth-of-type(2)'], ['xpath//html/body/main/p[2]'], ['pierce/p:nth-of-type(2)'], ['text/Two']],
    [find('b', 1), ['b:nth-of-type(2)'], ['xpath//html/body/main/div/b[2]'], ['pierce/b:nth-of-type(2)']],
    [
      find('foreignObject'),
      ['aria/[role="image"]', 'aria/[role="group"]'],
      ['foreignObject'],
      ['xpath///*[@id="main"]/*[local-name()="svg"]/*[local-name()="foreignObject"]'],
      ['pierce/foreignObject'],
    ],
    [find('li', 1), ['li:nth-of-type(2)'], ['xpath///*[@id="main"]/ul/li[2]'], ['pierce/li:nth-of-type(2)']],
    [find('li', 2), ['li.new'], ['xpath///*[@id="main"]/ul/li[3]'], ['pierce/li.new']],
    // Nothing of the password in it.
    [
      find('form'),
      ['aria/[role="main"]', 'aria/[role="form"]'],
      ['form'],
      ['xpath///*[@id="main"]/form'],
      ['pierce/form'],
    ],
    [find('input'), ['input:nth-of-type(1)'], ['xpath///*[@id="main"]/form/input[1]'], ['pierce/input:nth-of-type(1)']],
    [
      find('button', 1),
      ['aria/Help', 'aria/Buy'],
      ['section:nth-of-type(2) > button'],
      ['xpath///*[@id="main"]/section[2]/button'],
      ['pierce/section:nth-of-type(2) > button'],
    ],
    [
      find('p', 2),
      ['p:nth-of-type(3)'],
      ['xpath///*[@id="main"]/p[3]'],
      ['pierce/p:nth-of-type(3)'],
      [`text/${LONG} of the north`],
    ],
    // Its name is unique neither in the page nor in what contains the field.
    [
      find('fieldset textarea', 1),
      ['fieldset:nth-of-type(2) textarea'],
      ['xpath///*[@id="main"]/fieldset[2]/label/textarea'],
      ['pierce/fieldset:nth-of-type(2) textarea'],
    ],
    [
      find('em'),
      ['aria/[role="main"]', 'aria/[role="emphasis"]'],
      [String.raw`#say\ \"it\'s\"`],
      [`xpath///*[@id=concat("say ", '"', "it's", '"', "")]`],
      [String.raw`pierce/#say\ \"it\'s\"`],
      ['text/quoted'],
    ],
    [`${BADGE}.querySelector('i')`, ['my-card', 'my-badge', 'i'], ['pierce/my-badge', 'pierce/i'], ['text/New!']],
  ];
  for (const [element, ...selectors] of cases) {
    expect(await selectorsOf(element)).toEqual(selectors);
  }
  // The chosen attribute takes precedence over `data-testid`; without the option, the same
  // paragraph got `p:nth-of-type(2)`. CSS comes first in the result although the option names
  // `text` first, so the option selects kinds but doesn't order them.
  const options = {selectorAttribute: 'data-own', selectorTypesToRecord: ['text', 'css']};
  expect(await selectorsOf(find('p', 1), options)).toEqual([["[data-own='mine']"], ['text/Two']]);
});

// A form offers its fields as properties under their names. Here `form.parentNode` is the third
// input and not the body, so code that climbs or counts by plain property access would go astray.
test('fields whose names hide properties of their form get selectors, too', async () => {
  const page = await openSite({
    'index.html': `<!doctype html><title>Trip</title><form>
      <input name="children"><input name="parentElement"><input name="parentNode"><input name="id"></form>`,
  });
  const run = await worldOf(page);
  // Client, start and query are one script, whose last statement provides the result. Nothing is
  // stopped, because the page isn't used again.
  const expression = `${recordingClient};
    RorEzuvuRecorder.startRecording({getAccessibleName, getAccessibleRole}, {selectorTypesToRecord: ['css', 'xpath']});
    RorEzuvuRecorder.recordingClientForTesting.getSelectors(document.querySelectorAll('input')[1])`;
  expect(await run(expression)).toEqual([['input:nth-of-type(2)'], ['xpath//html/body/form/input[2]']]);
});

test('what a field shows only under the mouse is not its name', async () => {
  const page = await openSite({
    'index.html': '<!doctype html><title>Born</title><input onmouseenter="placeholder = \'dd/mm/yyyy\'">',
  });
  const run = await worldOf(page);
  // The recording starts while the field has no placeholder yet. Started after the mouse has
  // moved, the client would have just the changed field to go by.
  await run(`${recordingClient}; RorEzuvuRecorder.startRecording(${accessibilityFunctions})`);
  await page.send('Input.dispatchMouseEvent', {type: 'mouseMoved', x: 30, y: 15});
  // Makes sure that the mouse has hit the field and the handler has run. If it had missed, the
  // last expectation would hold without proving anything.
  expect(await page.evaluate('document.querySelector("input").placeholder')).toBe('dd/mm/yyyy');
  const selectors = await run(
    'RorEzuvuRecorder.recordingClientForTesting.getSelectors(document.querySelector("input"))',
  );
  // There is no `aria/dd/mm/yyyy` at the front, as a replay would look for that name before its
  // own mouse is there.
  expect(selectors).toEqual([['input'], ['xpath//html/body/input'], ['pierce/input']]);
});

test('the larger a page is, the less the browser is asked for accessible names, so that a click stays fast', async () => {
  // Text for the page, where `size` is the parameter of the function around it. A row has four
  // elements, `p`, `input`, `button` and `a`, so a size of 400 makes 100 rows.
  const rows = `Array.from({length: size / 4}, (_, i) => \`<p><input placeholder="Amount \${i}"><button>Buy</button><a href="#">More \${i}</a></p>\`)`;
  const page = await openSite({'index.html': '<title>Shop</title>'});
  const run = await worldOf(page);
  await run(`${recordingClient}; undefined`);
  // Repeats the placeholder of the field at index 17 in a list that isn't displayed. The field is
  // still expected to get `aria/Amount 17`, so hidden text must not make a name ambiguous.
  const closedList = '<div role="tooltip" style="display: none"><ul role="listbox"><li>Amount 17</li></ul></div>';
  const select = async (size: number) => {
    // The assignment yields the whole HTML; `length` reduces the answer to a number.
    await page.evaluate(
      `(size => document.body.innerHTML = ${rows}.join('') + ${JSON.stringify(closedList)})(${size}).length`,
    );
    // The callback runs before the next frame is drawn and the timeout after it, so the new
    // content has been laid out when the measurement begins.
    await page.evaluate('new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)))');
    // Both functions are wrapped to count how often the client asks the browser, summed up over
    // three elements. The joined text reads like `aria/More 17 or p:nth-of-type(18) > a`.
    return run(`(() => {
      let calls = 0;
      const counting = ask => node => (calls++, ask(node));
      RorEzuvuRecorder.startRecording({
        getAccessibleName: counting(getAccessibleName),
        getAccessibleRole: counting(getAccessibleRole),
      }, {selectorTypesToRecord: ['aria', 'css']});
      const selectors = ['a', 'button', 'input'].map(tag =>
        RorEzuvuRecorder.recordingClientForTesting.getSelectors(document.querySelectorAll(tag)[17]).join(' or '));
      RorEzuvuRecorder.stopRecording();
      return {calls, selectors};
    })()`);
  };
  // Index 17 counts from zero and `nth-of-type` from one, hence 18.
  const [link, button, field] = ['a', 'button', 'input'].map(tag => `p:nth-of-type(18) > ${tag}`);
  // The button gets no ARIA selector because the buttons of all rows are called Buy.
  const selectors = [`aria/More 17 or ${link}`, button, `aria/Amount 17 or ${field}`];
  expect(await select(400)).toEqual({calls: expect.any(Number), selectors});
  const large = await select(2000);
  expect(large.selectors).toEqual(selectors);
  // Six calls for three elements leave two for each on average, however many rows there are.
  expect(large.calls).toBeLessThanOrEqual(6);
  // With 5000 rows the names are given up entirely, and the CSS selectors remain.
  expect(await select(20_000)).toEqual({calls: 0, selectors: [link, button, field]});
});

test('elements are found by the names that the browser gives them, also in a page too large to ask it for all', async () => {
  // Each line draws names from other sources, such as generated content, labels, placeholders,
  // captions and images. The 600 empty elements just make the page large.
  const page = await openSite({
    'index.html': `<!doctype html><title>Names</title>
      <style>.star::before { content: "★ " } .new::after { content: " (new)" } .loud { text-transform: uppercase }</style>
      <button class="star">Star</button><a href="#" class="new">Link</a><button class="loud">Loud</button>
      <button>Seen<span hidden>Hidden</span></button><div aria-hidden="true"><button>Behind</button></div><button><i aria-hidden="true">×</i><b>Close</b></button>
      <label for="field">First name</label><input id="field"><label for="note" class="new">Note</label><input id="note"><label>Wrapped <input></label>
      <input placeholder="Search"><input type="submit"><input type="submit" value="Go"><input type="file">
      <b id="one">One</b><b id="two">Two</b><div role="group" aria-labelledby="one two"></div>
      <a href="#"><img alt="Picture"> and text</a><button><svg><title>Save</title></svg></button>
      <table><caption>Prices</caption><tr><th>Head</th></tr></table><fieldset><legend>Size</legend></fieldset>
      <details open><summary>More</summary></details><select aria-label="List"><option>First</option></select>
      <div tabindex="0">Focus</div><div role="tab"><img alt="x"> Tab</div><h2>Two <em>parts</em></h2>
      <script>document.write('<u></u>'.repeat(600))</script>`,
  });
  const run = await worldOf(page);
  // Asks the browser for the name of each element in the body, skips blank ones, and has the
  // replay look for each name. Several elements may share a name, so what counts is that something
  // is found, not which element.
  const expression = `(async () => {
    const replay = (${replayClient})(${accessibilityFunctions});
    const names = [...document.querySelectorAll('body *')].map(element => getAccessibleName(element)).filter(name => name?.trim());
    const missed = [];
    for (const name of names) {
      if (!(await replay.findElement(['aria/' + name], 'attached', 0))) {
        missed.push(name);
      }
    }
    return {count: names.length, missed};
  })()`;
  const result = await run(expression);
  expect(result).toEqual({count: expect.any(Number), missed: []});
  // Without names there would be none to miss, and the expectation before would hold for nothing.
  expect(result.count).toBeGreaterThan(20);
});

test('a replay goes on at once where selectors lead to several elements, or to a name that comes from outside a component', async () => {
  const page = await openSite({
    'index.html': `<!doctype html><title>Links</title>
      <ul><li><a href="#">Tea</a> <button>Buy</button></li><li><a href="#">Milk</a> <button>Buy</button></li></ul>
      <my-button>Save</my-button><div>${'<u></u>'.repeat(400)}</div>
      <script>
        document.querySelector('my-button').attachShadow({mode: 'open'}).innerHTML = '<button><slot></slot></button>';
      </script>`,
  });
  const run = await worldOf(page);
  // The elements become their tag and text, as they can't be returned themselves; one that isn't
  // found stays `null`. `Promise.all` keeps the order of the steps.
  const found = await run(`(async () => {
    const replay = (${replayClient})(${accessibilityFunctions});
    const steps = [
      ['li a'],
      ['xpath//html/body/ul/li/a'],
      ['aria/Buy', 'li > button', 'xpath//html/body/ul/li/button'],
      ['aria/Save', ['my-button', 'button']],
    ];
    const elements = await Promise.all(steps.map(selectors => replay.findElement(selectors, 'visible', 0, true)));
    return elements.map(element => element && element.localName + element.textContent);
  })()`);
  // Where several match, the first is taken. The last entry has no text because Save belongs to
  // the host and is merely slotted into the button.
  expect(found).toEqual(['aTea', 'aTea', 'buttonBuy', 'button']);
});
