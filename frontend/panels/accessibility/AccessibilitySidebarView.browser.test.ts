/*
 * Runs the Accessibility sidebar on a real page and checks its rows against what the browser
 * reports. Each test calls openView, which attaches to the page made from PAGE, shows the view in
 * a host of fixed size and returns query helpers. Selecting a node means setting the DOMNode
 * flavor in Context, the same signal the view listens to, and edits are verified by evaluating
 * script in the page. Updates pass through a throttler and the protocol, so expectations that
 * follow a change poll or wait instead of reading once.
 */
import {beforeEach, expect, onTestFinished, test, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {registerLinkifier} from '#core/common/registration/Linkifier.ts';
import {RevealerRegistry, registerRevealer} from '#core/common/registration/Revealer.ts';
import {experiments} from '#core/root/Runtime.ts';
import {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {linkifyNodeReference} from '#panels/elements/DOMLinkifier.ts';
import {deepElements} from '#testing/appearance.ts';
import {nodeOf} from '#testing/domNodes.ts';
import {setUpPage} from '#testing/page.ts';
import {attachToPage} from '#testing/realTargets.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {Widget} from '#ui/legacy/widget/Widget.ts';
import {AccessibilitySidebarView} from './AccessibilitySidebarView.ts';

// The view's doUpdate asks whether this experiment is enabled, so the name is registered before a
// view exists.
experiments.register('full-accessibility-tree', '');
registerLinkifier({loadLinkifier: async () => ({linkify: node => linkifyNodeReference(node as never)})});

/**
 * aria-labelledby lists one id that exists and one, gone, that does not. The name is therefore
 * "Mail" from the label, while the aria-label is superseded.
 */
const PAGE = `<title>Page</title>
<label id="caption" for="mail">Mail</label>
<input id="mail" aria-label="Your mail" aria-labelledby="caption gone" aria-busy="false" required>
<section id="group" aria-label="Group"><button id="one">One</button><button id="two">Two</button></section>
<div aria-hidden="true" id="hider"><b id="hidden">Text</b></div>`;

beforeEach(() => {
  setUpPage();
  // The view of the previous test subscribed to the old Context, so a new one keeps that view from
  // reacting to later selections.
  Context.instance({forceNew: true});
  RevealerRegistry.removeInstance();
  registerModels();
});

async function openView() {
  const {target, page} = await attachToPage({'index.html': PAGE});
  // Revealing a node merely sets the flavor, so a reveal from inside the view changes the
  // selection without an Elements panel.
  registerRevealer({
    contextTypes: () => [DOMNode],
    loadRevealer: async () => ({reveal: async node => Context.instance().setFlavor(DOMNode, node as DOMNode)}),
  });
  const view = AccessibilitySidebarView.instance({forceNew: true, throttlingTimeout: 0});
  const host = new Widget();
  host.markAsRoot();
  host.element.style.cssText = 'display: flex; width: 500px; height: 800px';
  host.show(document.body);
  view.show(host.element);
  onTestFinished(() => host.detach());
  const find = (selector: string) =>
    [...deepElements(view.element)].filter(element => element.matches(selector)) as HTMLElement[];
  // Rows separate name and value with a no-break space, which is turned into a plain one so that
  // expectations can be typed normally.
  const texts = (selector: string) =>
    find(selector).map(element => element.deepTextContent().replaceAll('\u00A0', ' ').trim());
  const select = async (id: string) => {
    const node = await nodeOf(target, id);
    Context.instance().setFlavor(DOMNode, node);
    // The view sets its axNode only once the protocol has answered. Without this wait a test could
    // read the rows of the node selected before.
    await vi.waitUntil(() => view.axNode()?.backendDOMNodeId() === node.backendNodeId());
    return node;
  };
  return {target, page, view, find, texts, select};
}

test('names, sources and reasons are those of the browser, with links to the nodes behind them', async () => {
  const {texts, find, select} = await openView();
  await select('mail');
  await expect
    .poll(() => texts('.property'))
    .toEqual(expect.arrayContaining(['Name: "Mail"', 'Role: textbox', 'Required: true']));
  await vi.waitFor(() => {
    expect(texts('li')).toContain('aria-label: "Your mail"');
    // With two ids in the list, the one without a node gets a row of its own, marked invalid.
    expect(texts('.invalid')).toEqual(['gone']);
  });
  expect(find('.ax-value-source-superseded').length).toBeGreaterThan(0);

  await select('hidden');
  await expect.poll(() => texts('.ax-reason')).toEqual(['aria-hidden is true on ancestor:']);
  await expect.poll(() => texts('li')).toContain('aria-hidden is true on ancestor: div#hider');
});

test('an ARIA value is completed and written; a change of the node leaves the edit alone', async () => {
  const {page, texts, find, select} = await openView();
  await select('mail');
  await expect.poll(() => texts('.ax-name.monospace')).toContain('aria-busy');
  // Looks the row up again at each call, because an update may replace its elements.
  const valueElement = (name: string) =>
    find('.ax-name').find(element => element.textContent === name)!.parentElement!.lastElementChild as HTMLElement;
  await userEvent.click(valueElement('aria-busy'));
  await userEvent.keyboard('tr');
  await vi.waitUntil(() => find('.auto-complete-text')[0]?.textContent === 'ue');
  // The attribute changes while the editor for aria-busy is open. The pause gives the update time
  // to arrive, and Enter must still write "tr" plus the completion "ue".
  await page.evaluate('mail.setAttribute("aria-label", "New")');
  await new Promise(done => setTimeout(done, 300));
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => page.evaluate('mail.getAttribute("aria-busy")')).toBe('true');
  await expect.poll(() => valueElement('aria-label').textContent).toBe('New');

  // Another node is selected, from the page: the text still belongs to the first.
  await userEvent.click(valueElement('aria-label'));
  await userEvent.keyboard('Mine');
  await select('group');
  // Both labels are read in one string: the open edit was written to mail, and group kept its own
  // label.
  await expect.poll(() => page.evaluate('mail.ariaLabel + group.ariaLabel')).toBe('MineGroup');

  await userEvent.click(valueElement('aria-label'));
  await userEvent.keyboard('Other{Escape}');
  expect(valueElement('aria-label').textContent).toBe('Group');
  expect(await page.evaluate('group.ariaLabel')).toBe('Group');
});

test('the small tree leads to parents and children by keyboard and mouse', async () => {
  const {page, view, texts, find, select} = await openView();
  await select('group');
  await expect
    .poll(() => texts('.ax-node'))
    .toEqual(['RootWebArea "Page"', 'region "Group"', 'button "One"', 'button "Two"']);
  find('.ax-node.inspected')[0].focus();
  // Two steps down from the region pass "One" and reach "Two". This moves the preselection, while
  // the inspected node stays the region.
  await userEvent.keyboard('{ArrowDown}{ArrowDown}');
  expect(texts('.preselected')).toEqual(['button "Two"']);
  // The new label makes the view update itself, and the preselection has to survive that.
  await page.evaluate("group.ariaLabel = 'Changed'");
  await expect.poll(() => texts('.inspected')).toEqual(['region "Changed"']);
  expect(texts('.preselected')).toEqual(['button "Two"']);
  await page.evaluate("group.ariaLabel = 'Group'");
  await expect.poll(() => texts('.inspected')).toEqual(['region "Group"']);
  await userEvent.keyboard('{Enter}');
  await expect.poll(() => texts('.inspected')).toEqual(['button "Two"']);
  expect(view.node()).toBe(Context.instance().flavor(DOMNode));
  // Clicking the node that is already inspected leads to its parent and leaves the clicked node
  // preselected.
  await userEvent.click(find('.ax-node.inspected')[0]);
  await expect.poll(() => texts('.inspected')).toEqual(['region "Group"']);
  await expect.poll(() => texts('.preselected')).toEqual(['button "Two"']);
});

test('an answer for the node selected before is ignored', async () => {
  const {target, view, texts, select} = await openView();
  const [first, second] = [await nodeOf(target, 'one'), await nodeOf(target, 'two')];
  await select('group');
  Context.instance().setFlavor(DOMNode, first);
  // This call captures the first node before the flavor changes. When its answer arrives the view
  // holds the second node, so the result must be dropped.
  const earlier = view.doUpdate();
  Context.instance().setFlavor(DOMNode, second);
  await Promise.all([view.doUpdate(), earlier]);
  await expect.poll(() => texts('.property')).toContain('Name: "Two"');
  expect(view.axNode()?.backendDOMNodeId()).toBe(second.backendNodeId());
});
