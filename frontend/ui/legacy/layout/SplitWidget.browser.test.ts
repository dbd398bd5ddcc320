/*
 * Exercises the split widget and its custom element in a real layout, measuring pixels inside a
 * root of fixed size. Each test gets a fresh page, zoom manager and root, so saved settings and
 * zoom don't carry over. A helper builds a split with two empty boxes, and another plays the
 * pointer events of a drag on its divider. The cases go from size limits over saved sizes and
 * modes to orientation, child handling and the element's attributes.
 */
import {afterEach, beforeEach, describe, expect, it, vi} from 'vitest';
import {Settings} from '#core/common/settings/Settings.ts';
import {setUpPage} from '#testing/page.ts';
import {ZoomManager} from '#ui/legacy/dom/ZoomManager.ts';
import {VBox, type Widget} from '#ui/legacy/widget/Widget.ts';
import {html, render} from '#ui/lit/lit.ts';
import {type ShowMode, SplitWidget, type SplitWidgetElement} from './SplitWidget.ts';

let root: Widget;
let zoom = 1;

beforeEach(() => {
  setUpPage();
  zoom = 1;
  // The fake host reads the variable when it is called, so a test can change the zoom later and
  // announce it with a resize event.
  ZoomManager.instance({forceNew: true, win: window, frontendHost: {zoomFactor: () => zoom}});
  root = new VBox();
  root.element.style.cssText = 'position: absolute; width: 500px; height: 400px';
  root.markAsRoot();
  root.show(document.body);
});

afterEach(() => root.detach(true));

function showSplit(...options: ConstructorParameters<typeof SplitWidget>): SplitWidget {
  const split = new SplitWidget(...options);
  split.setMainWidget(new VBox());
  split.setSidebarWidget(new VBox());
  split.show(root.element);
  return split;
}

const widthOf = (widget: Widget | null) => widget?.element.getBoundingClientRect().width;
/**
 * The default is an empty object, so {} means that nothing has been saved under the name.
 */
const saved = (name: string) => Settings.instance().createSetting(name, {}).get();

/** Drags the divider as a pointer does. */
function drag(split: SplitWidget, dx: number, dy = 0): void {
  const {x, y} = split.resizerElement().getBoundingClientRect();
  // `composed` lets the events reach listeners on the document even from within a shadow tree.
  // `buttons` has to be 1 during the move, since the drag code takes other values as a release.
  const at = (type: string, clientX: number, clientY: number, buttons: number) =>
    split
      .resizerElement()
      .dispatchEvent(new PointerEvent(type, {bubbles: true, composed: true, button: 0, buttons, clientX, clientY}));
  // Three pixels in from the corner, to press within the handle. The later events add the distance
  // to the same point.
  at('pointerdown', x + 3, y + 3, 1);
  at('pointermove', x + 3 + dx, y + 3 + dy, 1);
  at('pointerup', x + 3 + dx, y + 3 + dy, 0);
}

describe('SplitWidget', () => {
  // The main widget keeps 20 px: 500 - 20 = 480, 45 - 20 = 25 and 30 - 20 = 10. A sidebar that
  // wants 10 gets 21 where there is room, but drops below that in 30 px.
  it.each([
    [500, 200, 200],
    [500, 490, 480],
    [500, 10, 21],
    [30, 200, 10],
    [45, 200, 25],
    [45, 10, 21],
  ])('in %i px, gives a sidebar that wants %i px %i', (total, wanted, given) => {
    root.element.style.width = `${total}px`;
    const split = showSplit(true);
    split.setSidebarSize(wanted);
    // The sidebar's element is one pixel narrower than the size given to it, while the main widget
    // gets the full remainder.
    expect([split.sidebarSize(), widthOf(split.sidebarWidget())]).toEqual([given, given - 1]);
    expect(widthOf(split.mainWidget())).toBe(total - given);
  });

  it('lets both widgets give up the same part, and a drag go to the minimum', () => {
    root.element.style.width = '400px';
    const split = showSplit(true, false, 'some-split');
    split.mainWidget()!.setMinimumAndPreferredSizes(50, 0, 300, 0);
    split.sidebarWidget()!.setMinimumAndPreferredSizes(100, 0, 200, 0);
    split.forceSetSidebarWidth(250);
    // Equals 400 × 201 / 501: the preferred widths of 300 and 200, the latter with its extra
    // pixel, both shrunk by the same factor.
    expect(split.sidebarSize()).toBeCloseTo(160.48, 2);
    // A forced width leaves the setting untouched; the drag below writes it.
    expect(saved('some-split')).toEqual({});
    split.setSidebarSize(250);
    // The main widget is left with 150, less than its preferred 300 but above its minimum of 50.
    expect(split.sidebarSize()).toBe(250);
    drag(split, 60);
    expect(split.sidebarSize()).toBe(310);
    expect(saved('some-split')).toEqual({vertical: {size: 310}});
    drag(split, 900);
    // 310 + 900 is cut to 350, which leaves the main widget its minimum of 50.
    expect(split.sidebarSize()).toBe(350);
  });

  it('keeps a size for each orientation, unzoomed', () => {
    const split = showSplit(true, true, 'some-split', 0.5);
    // The default of 0.5 is a share of the total: 250 of the 500 px width here, and 200 of the 400
    // px height once the split is horizontal.
    expect(split.sidebarSize()).toBe(250);
    // The sidebar is second, so moving the divider right shrinks it: 250 - 30 = 220.
    drag(split, 30);
    expect(split.sidebarSize()).toBe(220);
    split.setVertical(false);
    expect(split.sidebarSize()).toBe(200);
    // Moving up by 50 enlarges the lower sidebar from 200 to 250, which is saved apart from the
    // vertical size.
    drag(split, 0, -50);
    split.setVertical(true);
    expect(split.sidebarSize()).toBe(220);
    expect(saved('some-split')).toEqual({vertical: {size: 220}, horizontal: {size: 250}});
    // Saved sizes don't depend on zoom: at factor 2, the stored 220 shows as 110 and the
    // horizontal 250 as 125 in a new split.
    zoom = 2;
    window.dispatchEvent(new Event('resize'));
    expect(split.sidebarSize()).toBe(110);
    expect(showSplit(false, true, 'some-split').sidebarSize()).toBe(125);
  });

  it('shows one or both, remembers which, and has a button for it', async () => {
    const split = showSplit(true, true, 'some-split');
    split.enableShowModeSaving();
    const modes: ShowMode[] = [];
    split.addEventListener('ShowModeChanged', ({data}) => modes.push(data));
    const button = split.createShowHideSidebarButton('Show', 'Hide', 'Shown', 'Hidden');
    expect(button.element.title).toBe('Hide');
    const sidebar = split.sidebarWidget()!;
    expect(split.toggleSidebar()).toBe(false);
    // The event and the button's title change at once, but the sidebar is still showing at this
    // point and goes away later, hence the wait below.
    expect([modes, button.element.title, sidebar.isShowing()]).toEqual([['OnlyMain'], 'Show', true]);
    await vi.waitFor(() => expect(sidebar.isShowing()).toBe(false));
    expect(widthOf(split.mainWidget())).toBe(500);
    expect(showSplitMode()).toBe('OnlyMain');
    expect(split.toggleSidebar()).toBe(true);
    expect(sidebar.isShowing()).toBe(true);
    split.hideMain();
    // Alone, the sidebar fills the full 500 px and doesn't give up a pixel, as it does beside the
    // main widget: 200 - 1 = 199.
    expect([split.mainWidget()!.isShowing(), widthOf(sidebar)]).toEqual([false, 500]);
    split.showBoth();
    expect([widthOf(split.mainWidget()), widthOf(sidebar)]).toEqual([300, 199]);

    // Reads the saved mode through a second widget of the same name, so the answer comes from the
    // setting and not from the first one's state.
    function showSplitMode(): ShowMode {
      const other = new SplitWidget(true, true, 'some-split');
      other.enableShowModeSaving();
      return other.showMode();
    }
  });

  it('chooses its orientation by its proportions', () => {
    const split = showSplit(true);
    split.setAutoAdjustOrientation(true);
    // Equal sides give a vertical split, also when it was horizontal just before; 500 × 700 is
    // narrow enough for a horizontal one.
    for (const [width, height, isVertical] of [
      [500, 700, false],
      [700, 700, true],
      [500, 500, true],
    ] as const) {
      root.element.style.cssText = `position: absolute; width: ${width}px; height: ${height}px`;
      // The proportions count as they were last laid out.
      root.doResize();
      // The first call lays out the new size, and the second can then choose by it.
      root.doResize();
      expect(split.isVertical(), `${width} × ${height}`).toBe(isVertical);
    }
  });

  it("forgets a child that somebody takes away, and doesn't mix up those that frames hold in place", () => {
    const split = showSplit(true);
    const sidebar = split.sidebarWidget()!;
    // With one child held in place, the order can still be changed, as the check of x shows: a
    // first sidebar would start near the left edge.
    split.mainWidget()!.setHideOnDetach();
    sidebar.detach();
    expect(split.sidebarWidget()).toBe(null);
    split.setSidebarWidget(sidebar);
    split.setSecondIsSidebar(true);
    expect(sidebar.element.getBoundingClientRect().x).toBeGreaterThan(100);
    sidebar.setHideOnDetach();
    const error = vi.spyOn(console, 'error').mockImplementation(() => {});
    split.setSecondIsSidebar(false);
    // With both children held in place, the swap is refused: one error is logged and the sidebar
    // stays second.
    expect(error).toHaveBeenCalledOnce();
    expect(split.isSidebarSecond()).toBe(true);
  });
});

describe('rorezuvu-split-view', () => {
  it('splits its two slots as the attributes say', async () => {
    const changed = vi.fn();
    // Drawing the same template again updates the existing element, so the widget taken from it
    // below stays the same throughout.
    const draw = (visibility: string, direction = 'column') =>
      render(
        html`<rorezuvu-split-view
          style="height: 400px"
          direction=${direction}
          sidebar-position="second"
          sidebar-initial-size="120"
          sidebar-visibility=${visibility}
          @change=${(event: CustomEvent) => changed(event.detail)}
        >
          <div slot="main">main</div>
          <div slot="sidebar">sidebar</div>
        </rorezuvu-split-view>`,
        root.element,
      );
    draw('hidden');
    const split = root.element.querySelector<SplitWidgetElement>('rorezuvu-split-view')!.getWidget()!;
    // The slotted children reach the widget some time after rendering, so their text has to be
    // waited for.
    await vi.waitFor(() => expect(split.mainWidget()?.element.textContent).toBe('main'));
    // Accepts a hidden sidebar in either form: no widget yet, or one that isn't showing.
    expect([split.showMode(), split.sidebarWidget()?.isShowing() ?? false]).toEqual(['OnlyMain', false]);
    draw('visible');
    // The change event has been sent by the time rendering returns, while the sidebar's own
    // showing is waited for.
    expect(changed).toHaveBeenLastCalledWith('Both');
    await vi.waitFor(() => expect(split.sidebarWidget()?.isShowing()).toBe(true));
    expect([split.sidebarSize(), split.sidebarWidget()!.element.textContent]).toEqual([120, 'sidebar']);
    // The direction names the opposite of what one may expect: 'column' gives a vertical split and
    // 'row' one that isn't.
    draw('visible', 'row');
    expect(split.isVertical()).toBe(false);
  });
});
