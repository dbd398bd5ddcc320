/*
 * Derives a category palette and a map of event styles from the two tables below. The styles take
 * their categories from the palette, which is built once, so all of them share the same category
 * objects. `UIRorezuvuController` hands both, together with the list of main categories, to the
 * setters in `EntryStyles`.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {Runtime} from '#core/root/Runtime.ts';
import * as EntryStyles from '../utils/EntryStyles.ts';

// How the events of a UI toolkit are titled and coloured, for pages that inspect one.

const UIStrings = {
  frameStart: 'Frame start',
  drawFrame: 'Draw frame',
  layout: 'Layout',
  rasterizing: 'Rasterizing',
  drawing: 'Drawing',
  painting: 'Painting',
  other: 'System',
  idle: 'Idle',
  loading: 'Loading',
  experience: 'Experience',
  scripting: 'Scripting',
  rendering: 'Rendering',
  gpu: 'GPU',
  async: 'Async',
  messaging: 'Messaging',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/recording/UIRorezuvuUtils', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Whether the event log offers a checkbox for it, and whose colour it has. */
const CATEGORIES: Record<EntryStyles.EventCategory, [visible: boolean, color: string]> = {
  layout: [true, 'loading'],
  rasterizing: [true, 'scripting'],
  drawing: [true, 'rendering'],
  painting: [true, 'painting'],
  other: [false, 'system'],
  idle: [false, 'idle'],
  loading: [false, 'loading'],
  experience: [false, 'rendering'],
  messaging: [false, 'messaging'],
  scripting: [false, 'scripting'],
  rendering: [false, 'rendering'],
  gpu: [false, 'painting'],
  async: [false, 'async'],
};

/** These are titled with their names. */
const EVENTS: ReadonlyArray<[EntryStyles.EventCategory, string[]]> = [
  [
    'painting',
    ['View::Paint', 'View::OnPaint', 'View::PaintChildren', 'View::OnPaintBackground', 'View::OnPaintBorder'],
  ],
  ['painting', ['Layer::PaintContentsToDisplayList']],
  ['layout', ['View::Layout', 'View::Layout(bounds_changed)']],
  ['rasterizing', ['RasterTask', 'RasterizerTaskImpl::RunOnWorkerThread']],
  ['drawing', ['DirectRenderer::DrawFrame']],
  ['other', ['ThreadControllerImpl::RunTask']],
];

export function isUiRorEzuvu(): boolean {
  return Runtime.queryParam('uiRorEzuvu') === 'true';
}

/**
 * Filled by the first call of `categories` and not on import, so the titles are translated only
 * when they are needed.
 */
let palette: EntryStyles.CategoryPalette | undefined;

export function categories(): EntryStyles.CategoryPalette {
  // For example, `layout` with [true, 'loading'] becomes a visible category titled 'Layout' that
  // uses the variables '--app-color-loading-children' and '--app-color-loading'.
  palette ??= Object.fromEntries(
    Object.entries(CATEGORIES).map(([key, [visible, color]]) => {
      // `Object.entries` widens the keys to string. The cast holds because the table's type
      // demands exactly one entry per category.
      const name = key as EntryStyles.EventCategory;
      const variable = `--app-color-${color}`;
      return [
        name,
        new EntryStyles.TimelineCategory(name, i18nString(UIStrings[name]), visible, `${variable}-children`, variable),
      ];
    }),
  ) as EntryStyles.CategoryPalette;
  return palette;
}

export function categorizeEvents(): EntryStyles.EventStylesMap {
  // The last argument marks the style as hidden. Such events still need a category, and all of
  // them get `drawing`.
  const hidden = (title: string) => new EntryStyles.TimelineRecordStyle(title, categories().drawing, true);
  // Keys written after the spread win, so a name added to `EVENTS` that also stands below would
  // lose its visible style.
  return {
    ...Object.fromEntries(
      EVENTS.flatMap(([category, names]) =>
        names.map(name => [name, new EntryStyles.TimelineRecordStyle(name, categories()[category])]),
      ),
    ),
    BeginFrame: hidden(i18nString(UIStrings.frameStart)),
    DrawFrame: hidden(i18nString(UIStrings.drawFrame)),
    NeedsBeginFrameChanged: hidden('NeedsBeginFrameChanged'),
  };
}

export function getMainCategoriesList(): EntryStyles.EventCategory[] {
  // Names six of the thirteen categories. 'idle' and 'other' are among them although the table
  // gives them no checkbox.
  return ['idle', 'drawing', 'painting', 'rasterizing', 'layout', 'other'];
}
