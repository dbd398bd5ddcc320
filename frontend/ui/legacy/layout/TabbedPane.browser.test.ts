/*
 * Runs a real tabbed pane in a browser page and checks its selection, overflow menu, keyboard,
 * mouse, dragging, focus and layout. Each test gets a new root and pane, with tabs fixed at 100
 * pixels and the overflow button at 30, so the tabs that fit can be worked out by hand. Most
 * checks read the header as a short text, which also waits for the pending update of the tab
 * elements; looking up a tab element before that wait may find nothing.
 */
import {afterEach, beforeEach, expect, it, vi} from 'vitest';
import {userEvent} from 'vitest/browser';
import {deepActiveElement} from '#core/platform/DOMUtilities.ts';
import {setUpPage} from '#testing/page.ts';
import {ZoomManager} from '#ui/legacy/dom/ZoomManager.ts';
import {GlassPanePanes} from '#ui/legacy/overlays/GlassPane.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {VBox, type Widget} from '#ui/legacy/widget/Widget.ts';
import {type Events, TabbedPane} from './TabbedPane.ts';

let root: Widget;
let pane: TabbedPane;
/**
 * The zoom manager reads this through a closure, so a test can change the zoom by assigning it and
 * firing a resize event.
 */
let zoom = 1;

beforeEach(() => {
  setUpPage({'active-keybind-set': 'rorEzuvuDefault', 'user-shortcuts': []});
  ZoomManager.instance({forceNew: true, win: window, frontendHost: {zoomFactor: () => zoom}});
  root = new VBox();
  // The root sits in the page's top left corner, so client coordinates in the drag test are also
  // positions in the strip.
  root.element.style.cssText = 'position: absolute; inset: 0 auto auto 0; width: 600px; height: 200px';
  root.markAsRoot();
  root.show(document.body);
  pane = new TabbedPane();
  pane.registerRequiredCSS(
    `.tabbed-pane-header-tab { width: 100px }
     .tabbed-pane-header-tabs-drop-down-container { width: 30px; padding: 0 !important }`,
  );
});

afterEach(() => {
  // Goes through a copy, the newest overlay first, so that hiding one cannot disturb the loop.
  for (const overlay of [...GlassPanePanes].reverse()) {
    overlay.hide();
  }
  root.detach(true);
});

function addTabs(ids: string, closeable = false): void {
  // Each character is the id of one tab, and its capital is the title.
  for (const id of ids) {
    const view = new VBox();
    // Makes the view focusable, so that focus can move from the header into the content.
    view.element.tabIndex = -1;
    view.setDefaultFocusedElement(view.element);
    pane.appendTab(id, id.toUpperCase(), view, undefined, false, closeable);
  }
}

/** The strip as a text, the selected tab in brackets, ">" for the menu of the others. */
async function strip(width?: number): Promise<string> {
  // Without a width, the strip is read at its present size.
  if (width) {
    root.element.style.width = `${width}px`;
    root.doResize();
  }
  await pane.waitForTabElementUpdate();
  const contents = pane.headerElement().querySelector('.tabbed-pane-header-contents')!;
  const tabs = [...contents.querySelectorAll('.tabbed-pane-header-tab')].map(tab => {
    const id = tab.id.replace('tab-', '');
    return tab.ariaSelected === 'true' ? `[${id}]` : id;
  });
  return tabs.join('') + (contents.querySelector('.tabbed-pane-header-tabs-drop-down-container') ? '>' : '');
}

const tab = (id: string) => pane.headerElement().querySelector<HTMLElement>(`#tab-${id}`)!;

/**
 * The menu may open with a delay, so this retries until some overlay contains items.
 */
async function menu(): Promise<HTMLElement[]> {
  return await vi.waitFor(() => {
    const items = [...GlassPanePanes].flatMap(({contentElement}) => [
      ...contentElement.querySelectorAll<HTMLElement>('.soft-context-menu-item'),
    ]);
    expect(items.length).toBeGreaterThan(0);
    return items;
  });
}

it('selects the first tab once it is shown', async () => {
  addTabs('ab');
  expect(pane.selectedTabId).toBe(null);
  pane.show(root.element);
  expect(pane.visibleView).toBe(pane.tabView('a'));
  expect(await strip()).toBe('[a]b');
  pane.closeTabs(['a', 'b']);
  // With automatic selection off, showing the pane again must leave the new tab unselected.
  pane.setAutoSelectFirstItemOnShow(false);
  pane.detach();
  addTabs('c');
  pane.show(root.element);
  expect(pane.selectedTabId).toBe(null);
});

it('tells what is invoked, selected and closed', () => {
  const events: string[] = [];
  for (const name of ['TabInvoked', 'TabSelected', 'TabClosed'] satisfies (keyof typeof Events)[]) {
    pane.addEventListener(name, ({data}) => events.push(`${name} ${data.prevTabId ?? '-'} ${data.tabId}`));
  }
  addTabs('ab');
  addTabs('cd', true);
  pane.show(root.element);
  // Selecting the current tab again counts as invoked but not as selected.
  pane.selectTab('a');
  pane.setCurrentTabLocked(true);
  // A locked pane and an unknown id are both refused, and neither adds an event to the list below.
  expect([pane.selectTab('b'), pane.selectTab('x')]).toEqual([false, false]);
  pane.setCurrentTabLocked(false);
  pane.selectTab('d');
  pane.selectTab('c');
  expect(events).toEqual([
    'TabInvoked - a',
    'TabSelected - a',
    'TabInvoked a a',
    'TabInvoked a d',
    'TabSelected a d',
    'TabInvoked d c',
    'TabSelected d c',
  ]);
  // Closing on behalf of the user spares the tabs that are not closeable. The next tab is selected
  // once both others are gone, so d is not selected in between.
  pane.closeTabs(pane.tabIds(), true);
  expect(pane.tabIds()).toEqual(['a', 'b']);
  expect(events.slice(7)).toEqual(['TabClosed - c', 'TabClosed - d', 'TabInvoked - a', 'TabSelected - a']);
  // Without that flag, even a tab that is not closeable is closed.
  pane.closeTab('a');
  expect(pane.selectedTabId).toBe('b');
});

it('keeps the tabs that fit, the selected one among them, and lists the others in a menu', async () => {
  addTabs('abcdef');
  pane.show(root.element);
  // Three tabs and the menu button need 330 pixels, four would need 430.
  expect(await strip(350)).toBe('[a]bc>');
  expect(await strip(600)).toBe('[a]bcdef');
  // Six tabs fill 600 exactly and need no button. One pixel less brings the button in, which
  // leaves room for five.
  expect(await strip(599)).toBe('[a]bcde>');
  pane.selectTab('f');
  // The selected tab takes the last of the three places, and c gives way.
  expect(await strip(350)).toBe('ab[f]>');
  const dropDown = pane.headerElement().querySelector<HTMLElement>('.tabbed-pane-header-tabs-drop-down-container')!;
  dropDown.click();
  const items = await menu();
  expect(items.map(item => item.textContent)).toEqual(['C', 'D', 'E']);
  await userEvent.click(items[2]);
  await vi.waitFor(async () => expect(await strip()).toBe('ab[e]>'));
  pane.selectTab('a');
  // Selecting a tab that is already in the strip does not change which tabs are there.
  expect(await strip()).toBe('[a]be>');
  pane.changeTabTitle('b', 'Longer');
  // A changed title makes the pane choose anew. Four tabs and the button take 430 of 450 pixels,
  // and e drops out.
  expect(await strip(450)).toBe('[a]bcd>');
});

it('measures tabs anew when their content or the zoom changes', async () => {
  // A separate pane without the fixed widths, so that its tabs are as wide as their content.
  const natural = new TabbedPane();
  natural.appendTab('a', 'A', new VBox());
  natural.appendTab('b', 'B', new VBox(), undefined, false, true);
  natural.show(root.element);
  const widths = async () => {
    await natural.waitForTabElementUpdate();
    return natural.shownTabElements().map(({offsetWidth}) => offsetWidth);
  };
  const [a, b] = await widths();
  natural.changeTabTitle('a', 'A much longer title');
  natural.setBadge('b', '3');
  expect((await widths())[0]).toBeGreaterThan(a + 50);
  expect((await widths())[1]).toBe(b + 17 + 4);
  natural.changeTabTitle('a', 'A');
  natural.setBadge('b', null);
  expect(await widths()).toEqual([a, b]);
  // Measuring clones a tab, so the calls show whether it was measured. A plain resize must reuse
  // the known width.
  const measured = vi.spyOn(natural.shownTabElements()[0], 'cloneNode');
  root.doResize();
  await widths();
  expect(measured).not.toHaveBeenCalled();
  zoom = 2;
  window.dispatchEvent(new Event('resize'));
  await widths();
  expect(measured).toHaveBeenCalledOnce();
  // The setup does not reset this, so later tests depend on it.
  zoom = 1;
});

it('is driven by keys', async () => {
  addTabs('abcd');
  pane.show(root.element);
  await strip();
  pane.focusSelectedTabHeader();
  // Going left from the first tab wraps round to the last.
  await userEvent.keyboard('{ArrowLeft}');
  expect([await strip(), deepActiveElement(document)]).toEqual(['abc[d]', tab('d')]);
  await userEvent.keyboard('{ArrowRight}{ArrowRight}');
  expect(await strip()).toBe('a[b]cd');
  const input = pane.tabView('b')!.element.createChild('input');
  pane.tabView('b')!.setDefaultFocusedElement(input);
  await userEvent.keyboard(' ');
  // Space moves the focus into the view, and the empty value shows that it was not typed into the
  // input as well.
  expect([deepActiveElement(document), input.value]).toEqual([input, '']);
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}');
  expect(deepActiveElement(document)).toBe(tab('b'));
  expect(await strip(250)).toBe('a[b]>');
  // To the right of the last visible tab comes the menu of the hidden ones. One step down from C
  // chooses D.
  await userEvent.keyboard('{ArrowRight}');
  expect((await menu()).map(item => item.textContent)).toEqual(['C', 'D']);
  await userEvent.keyboard('{ArrowDown}{Enter}');
  await vi.waitFor(() => expect(pane.selectedTabId).toBe('d'));
});

it('selects by mouse, closes by its cross, the middle button and the menu', async () => {
  addTabs('a');
  addTabs('bcde', true);
  pane.show(root.element);
  await strip();
  await userEvent.click(tab('b'));
  expect(await strip()).toBe('a[b]cde');
  expect(pane.tabView('b')!.hasFocus()).toBe(true);
  await userEvent.click(tab('b').querySelector('.close-button')!);
  expect(await strip()).toBe('[a]cde');
  // The middle button closes a tab in the background without touching the selection.
  tab('e').dispatchEvent(new MouseEvent('auxclick', {button: 1, bubbles: true}));
  expect(await strip()).toBe('[a]cd');
  await userEvent.click(tab('c'), {button: 'right'});
  const items = await menu();
  expect(items.map(item => item.textContent)).toEqual([
    'Close',
    'Close others',
    'Close tabs to the right',
    'Close all',
    'Move left',
    'Move right',
  ]);
  await userEvent.click(items[1]);
  // Closing the others removes d but spares a, which is not closeable.
  await vi.waitFor(() => expect(pane.tabIds()).toEqual(['a', 'c']));
});

it('lets the user drag tabs', async () => {
  const changed = vi.fn();
  pane.addEventListener('TabOrderChanged', changed);
  pane.setAllowTabReorder(true);
  addTabs('abcd');
  pane.show(root.element);
  await strip();
  const send = (type: string, x: number, buttons: number) =>
    tab('a').dispatchEvent(
      new PointerEvent(type, {bubbles: true, composed: true, button: 0, buttons, clientX: x, clientY: 10}),
    );
  send('pointerdown', 50, 1);
  // The drag does not start at once, so the moves have to wait for it.
  await vi.waitFor(() => expect(tab('a').classList).toContain('dragging'));
  send('pointermove', 90, 1);
  expect(changed).not.toHaveBeenCalled();
  // The pointer moved by 40, less than half a tab, so the tab follows but the order stays.
  expect(tab('a').getBoundingClientRect().x).toBe(40);
  send('pointermove', 110, 1);
  expect(await strip()).toBe('b[a]cd');
  // After 60 pixels the tabs swap. The dragged tab keeps following the pointer and does not jump
  // to its new place at 100.
  expect(tab('a').getBoundingClientRect().x).toBe(60);
  send('pointermove', 210, 1);
  expect(await strip()).toBe('bc[a]d');
  send('pointermove', 150, 1);
  expect(await strip()).toBe('b[a]cd');
  send('pointerup', 150, 0);
  // Once released, the tab settles in the second place.
  await vi.waitFor(() => expect(tab('a').getBoundingClientRect().x).toBe(100));
  expect(pane.tabIds().join('')).toBe('bacd');
});

it('gives the toolbar less room before the tabs lose theirs', async () => {
  addTabs('ab');
  const button = new ToolbarButton('Wide', undefined, 'A wide button');
  pane.rightToolbar().appendToolbarItem(button);
  pane.show(root.element);
  await strip(600);
  expect(pane.rightToolbar().hasCompactLayout()).toBe(false);
  // Room for the full toolbar and 30 pixels more is too little for two tabs, so the toolbar has to
  // become compact.
  await strip(pane.rightToolbar().offsetWidth + 30);
  expect(pane.rightToolbar().hasCompactLayout()).toBe(true);
  await strip(600);
  expect(pane.rightToolbar().hasCompactLayout()).toBe(false);
});

it('shows its placeholder while there is no tab', async () => {
  const placeholder = document.createElement('div');
  const button = placeholder.createChild('button');
  pane.setPlaceholderElement(placeholder, button);
  pane.show(root.element);
  await strip();
  pane.focus();
  expect(deepActiveElement(document)).toBe(button);
  addTabs('a');
  await strip();
  // The first tab takes the placeholder out of the page.
  expect(placeholder.isConnected).toBe(false);
  pane.selectTab('a');
  pane.focusSelectedTabHeader();
  pane.closeTab('a');
  // The focus was on the closed tab's header, so it has to move on to the placeholder's button.
  await expect.poll(() => deepActiveElement(document)).toBe(button);
});

it.each([
  ['whose successor has nothing to focus', () => pane.focus()],
  ['that is in the background', () => tab('b').focus()],
])('keeps the focus when a tab is closed %s', async (_case, focus) => {
  for (const id of 'abc') {
    // These views have nothing to focus, so the focus has to land on a tab header.
    pane.appendTab(id, id, new VBox(), undefined, false, true);
  }
  pane.show(root.element);
  await pane.waitForTabElementUpdate();
  pane.selectTab('c');
  focus();
  pane.closeTab('b', true);
  pane.closeTab('c', true);
  await expect.poll(() => deepActiveElement(document)).toBe(tab('a'));
});

it('shrinks tabs, or stacks them, when told so', async () => {
  pane.setShrinkableTabs(true);
  addTabs('abcd');
  pane.show(root.element);
  expect(await strip(320)).toBe('[a]bcd');
  // Four tabs share 320 pixels, which overrides their fixed width and avoids the menu.
  expect(tab('d').offsetWidth).toBe(80);
  pane.makeVerticalTabLayout();
  // Stacked tabs do not compete for width, so all four stay at 100 pixels.
  expect(await strip(100)).toBe('[a]bcd');
  expect(tab('b').offsetTop).toBeGreaterThan(tab('a').offsetTop);
});
