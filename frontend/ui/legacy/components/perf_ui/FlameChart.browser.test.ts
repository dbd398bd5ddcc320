/*
 * Mounts a real FlameChart in the page and checks it from outside: by level offsets, by the
 * colours of canvas pixels, and by what it reports to its delegate and listeners. show() builds
 * the data, the provider and the chart and keeps them in variables shared by the whole module, so
 * a test calls it first and then acts through the chart, by synthetic mouse and key events, or by
 * putting new data in `data`. With the chart at the page's corner and a window of 1000 ms on 1000
 * pixels, an entry's start time is also its x.
 */
import {afterEach, describe, expect, it, vi} from 'vitest';
import {drag} from '#testing/drag.ts';
import {setUpPage} from '#testing/page.ts';
import * as RenderCoordinator from '#ui/components/render_coordinator/render_coordinator.ts';
import {BrickBreaker} from './brick_game/BrickBreaker.ts';
import {FlameChart} from './FlameChart.ts';
import {FlameChartTimelineData} from './FlameChartTimelineData.ts';
import type {FlameChartDataProvider, FlameChartGroup, FlameChartGroupStyle} from './FlameChartTypes.ts';

/**
 * A duration of NaN makes the entry a flag without a length. Without a color the provider below
 * answers blue, which the pixel tests read as 0, 0, 255.
 */
type Entry = [level: number, start: number, duration: number, color?: string];

let chart: FlameChart;
/**
 * The provider returns this variable at each call, so assigning it is how a test hands the chart
 * new data.
 */
let data: FlameChartTimelineData;
let events: Array<[string, unknown]>;
let expansion: Record<string, boolean>;
/**
 * show() does not clear this, but the chart reports a group or null while it takes in its data,
 * which overwrites what the previous test left.
 */
let selectedTrack: string | undefined;

/**
 * `style` is spread last, so a test names just what differs. The header height of 17 and the
 * padding of 4 are what the expected offsets add up.
 */
function group(name: string, startLevel: number, style: Partial<FlameChartGroupStyle> = {}): FlameChartGroup {
  const plain = {height: 17, padding: 4, collapsible: true, color: 'black', backgroundColor: 'white', nestingLevel: 0};
  return {name, startLevel, expanded: true, selectable: true, style: {...plain, ...style}};
}

/**
 * A tuple has the start before the duration, while the constructor takes levels, durations,
 * starts; hence the columns 0, 2, 1. The color stays with the provider, so the cast to number
 * holds.
 */
function dataOf(entries: Entry[], groups: FlameChartGroup[]): FlameChartTimelineData {
  const column = (index: number) => entries.map(entry => entry[index] as number);
  return new FlameChartTimelineData(column(0), column(2), column(1), groups);
}

/** A pixel for each millisecond. */
function show(entries: Entry[], groups: FlameChartGroup[] = [], more: Partial<FlameChartDataProvider> = {}): void {
  setUpPage({'flamechart-selected-navigation': 'classic'});
  data = dataOf(entries, groups);
  events = [];
  expansion = {};
  const provider: FlameChartDataProvider = {
    minimumBoundary: () => 0,
    totalTime: () => 1000,
    // Levels count from 0, so the depth is the deepest level plus one, and 0 without entries.
    maxStackDepth: () => entries.reduce((depth, [level]) => Math.max(depth, level + 1), 0),
    timelineData: () => data,
    formatValue: String,
    hasTrackConfigurationMode: () => true,
    entryTitle: index => `e${index}`,
    entryFont: () => null,
    entryColor: index => entries[index][3] ?? 'rgb(0, 0, 255)',
    textColor: () => 'black',
    decorateEntry: () => false,
    forceDecoration: () => false,
    preparePopoverElement: index => Object.assign(document.createElement('div'), {textContent: `about e${index}`}),
    canJumpToEntry: () => false,
    ...more,
  };
  chart = new FlameChart(
    provider,
    {
      windowChanged: (start, end) => void events.push(['window', [start, end]]),
      updateRangeSelection: (...range) => void events.push(['range', range]),
      updateSelectedGroup: (_, track) => void (selectedTrack = track?.name),
    },
    {groupExpansionSetting: {get: () => expansion, set: value => (expansion = value)}},
  );
  chart.addEventListener('EntryInvoked', event => void events.push(['invoked', event.data]));
  // Plays the owner's part: a reported selection is set on the chart, where the key tests read it
  // back.
  chart.addEventListener('EntrySelected', event => chart.setSelectedEntry(event.data));
  chart.markAsRoot();
  chart.element.style.cssText = 'position: absolute; top: 0; left: 0; width: 1000px; height: 400px';
  chart.show(document.body);
  // draw() leaves the bars out while the width is 0, so the chart is laid out before update(),
  // which draws at once instead of in a later frame.
  chart.doResize();
  chart.update();
}
// Waits for pending renders, so that they do not run into the next test.
afterEach(async () => {
  chart.detach();
  await RenderCoordinator.done();
});

/**
 * Two pixels below the top edge of the level, which is inside its 17 pixel bar. The offset is the
 * one before scrolling, so it is a y on the canvas while the chart is scrolled to the top.
 */
const middleOf = (level: number): number => chart.levelToOffset(level) + 2;
/**
 * Gives red, green, blue and alpha from 0 to 255; an unpainted pixel is four zeros. getImageData()
 * counts backing pixels, so x and y fit at a device pixel ratio of 1.
 */
const pixel = (x: number, y: number): number[] => [
  ...chart.getCanvas().getContext('2d')!.getImageData(x, y, 1, 1).data,
];
const mouse = (type: string, clientX: number, clientY: number, init: MouseEventInit = {}): boolean =>
  chart.getCanvas().dispatchEvent(new MouseEvent(type, {clientX, clientY, bubbles: true, ...init}));
const press = (code: string): boolean =>
  chart.getCanvas().dispatchEvent(new KeyboardEvent('keydown', {code, key: code, cancelable: true}));

/**
 * Entries 0 to 3 sit on the level of their own index, and entry 4 is back on level 0. Entry 1 lies
 * within the time of entry 0, and entry 3 within that of entry 2.
 */
const FOUR_LEVELS: Entry[] = [
  [0, 100, 400],
  [1, 150, 100],
  [2, 600, 100],
  [3, 620, 10],
  [0, 700, 100],
];

describe('layout', () => {
  // Each row gives the offsets of levels 0 to 3, with null for a level not shown. With headers,
  // A's header is at 17 and its levels at 34 and 51; they end at 68, the padding puts B's header
  // at 72, and its levels follow at 89 and 106.
  it.each<[string, FlameChartGroup[], Array<number | null>]>([
    ['no groups', [], [17, 34, 51, 68]],
    ['headers on their own rows', [group('A', 0), group('B', 2)], [34, 51, 89, 106]],
    [
      'a collapsed group that shares its header line',
      [{...group('A', 0, {shareHeaderLine: true}), expanded: false}, group('B', 2)],
      [null, null, 55, 72],
    ],
    [
      'its first level as the overview',
      [{...group('A', 0, {shareHeaderLine: true, useFirstLineForOverview: true}), expanded: false}, group('B', 2)],
      [17, null, 55, 72],
    ],
    ['a hidden group', [{...group('A', 0), hidden: true}, group('B', 2)], [null, null, 38, 55]],
    [
      'a child of a collapsed group',
      [{...group('A', 0), expanded: false}, group('child', 1, {nestingLevel: 1}), group('B', 3)],
      [null, null, null, 55],
    ],
  ])('places the levels with %s', (_, groups, offsets) => {
    show(FOUR_LEVELS, groups);
    expect([0, 1, 2, 3].map(level => (chart.levelIsVisible(level) ? chart.levelToOffset(level) : null))).toEqual(
      offsets,
    );
  });

  it('keeps order, expansion and hidden state over new data, and never hides the last track', () => {
    const groups = () => [group('A', 0), group('B', 2), group('C', 3)];
    show(FOUR_LEVELS, groups());
    // C goes from third place to second to first; the third call finds nothing above it and
    // changes nothing.
    chart.moveGroupUp(2);
    chart.moveGroupUp(2);
    chart.moveGroupUp(2);
    chart.expandGroup(0, false);
    chart.hideGroup(1);
    // These are fresh group objects, all expanded and none hidden, so what is expected next comes
    // from the chart's own memory of the names.
    data = dataOf(FOUR_LEVELS, groups());
    expect([0, 2, 3].map(level => chart.levelIsVisible(level))).toEqual([false, false, true]);
    expect(chart.levelToOffset(3)).toBe(34);
    expect(expansion).toEqual({A: false});

    // B is hidden already. A can still go, but then C is the last one shown and the second call is
    // refused.
    chart.hideGroup(0);
    chart.hideGroup(2);
    expect(data.groups.map(({hidden}) => Boolean(hidden))).toEqual([true, true, false]);
  });

  it('keeps the selected track when another one leaves', () => {
    const groups = [group('A', 0), group('B', 2), group('C', 3)];
    show(FOUR_LEVELS, groups);
    chart.selectGroup(1);
    data = dataOf(FOUR_LEVELS, groups.slice(1));
    // Asking for the data makes the chart take it in. B is found again by its name, though its
    // index went from 1 to 0.
    chart.timelineData();
    expect(selectedTrack).toBe('B');
  });

  it('moves and hides tracks by their buttons in the configuration mode', () => {
    show(FOUR_LEVELS, [group('A', 0), group('B', 2)]);
    chart.setTrackConfigurationMode(true);
    expect(chart.coordinatesToEntryIndex(200, 40)).toBe(-1);
    // This click moves A below B, and the next one hides A in the second row. Had A been hidden in
    // first place, level 2 would be at 38 instead of 34, as in the case of a hidden group above.
    mouse('click', 30, 25);
    mouse('click', 50, 45);
    chart.setTrackConfigurationMode(false);
    expect([chart.levelIsVisible(0), chart.levelToOffset(2)]).toEqual([false, 34]);
  });
});

describe('drawing', () => {
  it('draws the latest entry of each pixel column, and one that reaches in from the left', () => {
    // 100 entries start in each pixel from 510 to 539, and just the last of each hundred is green.
    // A red pixel would mean that an earlier entry won.
    const crowd = Array.from({length: 3000}, (_, index): Entry => {
      return [0, 510 + index / 100, 0.005, index % 100 === 99 ? 'rgb(0, 255, 0)' : 'rgb(255, 0, 0)'];
    });
    // The first entry runs from -50 to 20, so it fills pixel 5 but not pixel 30.
    show([[0, -50, 70], ...crowd]);
    expect([5, 30, 510, 525, 539, 541].map(x => pixel(x, middleOf(0)))).toEqual([
      [0, 0, 255, 255],
      [0, 0, 0, 0],
      [0, 255, 0, 255],
      [0, 255, 0, 255],
      [0, 255, 0, 255],
      [0, 0, 0, 0],
    ]);
  });

  it('offers an entry with forced decoration to the provider however crowded its column is', () => {
    const decorateEntry = vi.fn(() => false);
    const entries = Array.from({length: 50}, (_, index): Entry => [0, 10 + index / 100, 0.005]);
    show(entries, [], {forceDecoration: index => index === 7, decorateEntry});
    // All 50 entries start within half a pixel. The calls go into a set because entry 7 may be
    // offered in more than one draw.
    expect(new Set(decorateEntry.mock.calls.map((call: unknown[]) => call[0]))).toEqual(new Set([7]));
  });

  it('sums a collapsed group up on its header row, deeper levels on top', () => {
    show(
      [
        [0, 100, 400],
        [1, 150, 100, 'rgb(0, 255, 0)'],
      ],
      [{...group('A', 0), expanded: false}],
    );
    // Both rows are read at y 20, inside the header at 17 to 34. Entry 1 covers entry 0 from 150
    // to 250, so 120 shows blue and 160 green.
    expect([pixel(120, 20), pixel(160, 20)]).toEqual([
      [0, 0, 255, 255],
      [0, 255, 0, 255],
    ]);
  });

  it('dims all but the chosen entries', () => {
    show(FOUR_LEVELS);
    chart.enableDimming([1], false, false);
    chart.update();
    // Equal red and blue mean that the bar has lost its blue hue. Its exact shade is left open.
    const [red, , blue] = pixel(480, middleOf(0));
    expect(red).toBe(blue);
    expect(pixel(240, middleOf(1))).toEqual([0, 0, 255, 255]);
  });

  it('counts the ruler from the navigation in effect', () => {
    const formatValue = vi.fn(String);
    const starts = [150, 210, 220, 650].map(time => ({ts: time * 1000}));
    show(FOUR_LEVELS, [], {formatValue, mainFrameNavigationStartEvents: () => starts});
    // The labels stand at 0, 100, 200 and so on. Those before the first navigation count back from
    // it, as 0 - 150 = -150; later ones count from the latest one passed, as 300 - 220 = 80 and
    // 700 - 650 = 50.
    expect(formatValue.mock.calls.slice(0, 8).map(([value]) => value)).toEqual([-150, -50, 50, 80, 180, 280, 380, 50]);
  });
});

describe('the pointer', () => {
  it('hits bars with a margin, flags side by side, and the topmost custom-drawn entry', () => {
    show(
      [
        [0, 100, 100],
        [1, 300, NaN],
        [1, 300, NaN],
        [2, 500, 1],
        [2, 510, 1],
      ],
      [],
      {getDrawOverride: index => (index > 2 ? (_, x) => ({x, width: 30, z: index === 3 ? 2 : 1}) : undefined)},
    );
    // The width of a flag is known after a draw, and the second flag at 300 is expected just right
    // of the first.
    const flag = chart.getCustomDrawnPositionForEntryIndex(1)!;
    const hits = [
      [97, 0],
      [98, 0],
      [300, 1],
      [flag.x + flag.width + 1, 1],
      [520, 2],
      [535, 2],
    ].map(([x, level]) => chart.coordinatesToEntryIndex(x, middleOf(level)));
    // The bar from 100 is hit from 98 on. The custom-drawn entries cover 500 to 530 and 510 to
    // 540: at 520 both are there and the higher z wins, at 535 just entry 4 is.
    expect(hits).toEqual([-1, 0, 1, 2, 3, 4]);
  });

  it('hits an entry beside the shorter ones inside it', () => {
    const entries: Entry[] = [
      [0, 100, 400],
      [0, 150, 1],
      [0, 200, 1],
    ];
    // At 300 the entry that started last is entry 2, but it ended at 201, so the search has to go
    // back to entry 0.
    show(entries, [], {forceDrawableLevel: () => true});
    expect([150, 300, 600].map(x => chart.coordinatesToEntryIndex(x, middleOf(0)))).toEqual([1, 0, -1]);
  });

  it('invokes on a click, selects a range with Shift, and does nothing at the end of a drag', () => {
    show(FOUR_LEVELS);
    mouse('click', 200, middleOf(1));
    mouse('click', 200, middleOf(1), {shiftKey: true});
    mouse('click', 900, middleOf(1));
    expect(events).toEqual([
      ['invoked', 1],
      ['range', [150, 250]],
      ['invoked', -1],
    ]);
    // The pointer moves 6 pixels and ends on entry 1, where a plain click would have invoked it.
    drag(chart.getCanvas(), [
      [194, 36],
      [200, 36],
    ]);
    events = [];
    mouse('click', 200, 36);
    expect(events).toEqual([]);
  });

  it('keeps the popover inside the chart', () => {
    show([[0, 900, 100]]);
    // The mouse is 5 pixels from the chart's right edge, so the popover has to open to the left of
    // it.
    mouse('mousemove', 995, 20);
    const popover = chart.contentElement.querySelector('.flame-chart-entry-info')!;
    expect(popover.textContent).toBe('about e0');
    expect(popover.getBoundingClientRect().right).toBeLessThan(995);
    mouse('mouseout', 0, 0);
    expect(popover.textContent).toBe('');
  });
});

describe('selection', () => {
  // Where no entry lies in the direction of an arrow, the selection stays. Going up from the top
  // entry of a group drops it to -1. From -1 the arrows go from group to group, and Enter takes
  // the first entry of B.
  it.each<[number, string[], number]>([
    [0, ['ArrowRight'], 4],
    [0, ['ArrowLeft'], 0],
    [0, ['ArrowDown'], 1],
    [0, ['ArrowDown', 'ArrowDown'], 1],
    [3, ['ArrowUp'], 2],
    [3, ['ArrowUp', 'ArrowUp'], -1],
    [-1, ['ArrowDown', 'ArrowDown', 'Enter'], 2],
  ])('goes from %i by %j to %i', (from, keys, to) => {
    show(FOUR_LEVELS, [group('A', 0), group('B', 2)]);
    chart.setSelectedEntry(from);
    keys.forEach(press);
    expect(chart.getSelectedEntryIndex()).toBe(to);
  });

  it('ends with its arrows when the group is collapsed', () => {
    show(FOUR_LEVELS, [group('A', 0), group('B', 2)]);
    // The arrows are set on the data object in use, so no new data is taken in. Collapsing A
    // leaves them alone, as entry 2 belongs to B.
    data.initiatorsData = [{initiatorIndex: 1, eventIndex: 2}];
    chart.setSelectedEntry(2);
    chart.expandGroup(0, false);
    expect(chart.getSelectedEntryIndex()).toBe(2);
    chart.expandGroup(1, false);
    expect([chart.getSelectedEntryIndex(), data.initiatorsData]).toEqual([-1, []]);
  });

  it('shifts the window to an entry outside it', () => {
    show(FOUR_LEVELS);
    chart.setWindowTimes(500, 1000);
    chart.setSelectedEntry(1);
    // Entry 1 runs from 150 to 250. The window keeps its length of 500 and moves just far enough
    // to hold all of it.
    expect(events).toEqual([['window', [150, 650]]]);
  });
});

it('hands the keys back when the brick game is closed', () => {
  show(FOUR_LEVELS, [group('Main', 0), group('B', 2)]);
  const game = chart.contentElement.appendChild(new BrickBreaker(chart));
  // dispatchEvent() returns false when a listener cancels the event, so false means that the game
  // has taken the key.
  const key = (name: string) => document.dispatchEvent(new KeyboardEvent('keydown', {key: name, cancelable: true}));
  expect([game.isConnected, key('x')]).toEqual([true, false]);
  key('Escape');
  expect([game.isConnected, key('x')]).toEqual([false, true]);
});
