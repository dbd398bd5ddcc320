/*
 * Turns a grouping choice into the id of the group that an event belongs to, and later turns that
 * id into the name and colour of a row. groupingFunction is called once per choice and returns the
 * function to run on each event. displayInfoForGroup reads the id back from the tree node, so both
 * must be given the same GroupBy. Ids are plain strings, and an empty one marks an event for which
 * nothing was found.
 */
import {extensionOf} from '#core/common/resources/extensionAddress.ts';
import {type Setting, Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type {TraceTreeNode} from '#models/trace/extras/TraceTree.ts';
import {getNonResolvedURL} from '#models/trace/handlers/helpers.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import {frameIDForEvent} from '#models/trace/helpers/Trace.ts';
import type {Event} from '#models/trace/types/Events.ts';
import type {ToolbarOption} from '#ui/legacy/toolbar/ToolbarComboBox.ts';
import {categories, displayNameForFrame, eventColor, eventStyle} from '../TimelineUIUtils.ts';
import type {EntityMapper} from '../utils/EntityMapper.ts';
import {stringIsEventCategory} from '../utils/EntryStyles.ts';
import type {GroupDisplayInfo} from './ProfileGridNode.ts';

// The ways in which Bottom-up and Call tree group their top rows, and what the groups are called.

const UIStrings = {
  noGrouping: 'No grouping',
  groupByActivity: 'Group by activity',
  groupByCategory: 'Group by category',
  groupByDomain: 'Group by domain',
  groupByFrame: 'Group by frame',
  groupBySubdomain: 'Group by subdomain',
  groupByUrl: 'Group by URL',
  groupByThirdParties: 'Group by third party',
  vavezoExtensionsOverhead: '[Browser extensions overhead]',
  vRuntime: '[JavaScript engine]',
  unattributed: '[unattributed]',
  page: 'Page',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/details/eventGroups', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * The keys are the values stored in the setting, so renaming one orphans saved choices. Their
 * order here is the order of the toolbar options.
 */
const TITLES = {
  None: UIStrings.noGrouping,
  EventName: UIStrings.groupByActivity,
  Category: UIStrings.groupByCategory,
  Domain: UIStrings.groupByDomain,
  Frame: UIStrings.groupByFrame,
  Subdomain: UIStrings.groupBySubdomain,
  URL: UIStrings.groupByUrl,
  ThirdParties: UIStrings.groupByThirdParties,
};
export type GroupBy = keyof typeof TITLES;

/**
 * Both prefixes also serve as group ids: domainOf returns them unchanged and displayInfoForGroup
 * compares against them to choose a readable name.
 */
const EXTENSION_INTERNAL_PREFIX = 'extensions::';
const NATIVE_PREFIX = 'native ';

export function groupBySetting(): Setting<GroupBy> {
  return Settings.instance().createSetting<GroupBy>('timeline-tree-group-by', 'None');
}

export function groupByOptions(): ToolbarOption[] {
  return Object.entries(TITLES).map(([value, title]) => ({value, label: i18nString(title)}));
}

export function unattributed(): string {
  return i18nString(UIStrings.unattributed);
}

function domainOf(
  event: Event,
  groupBy: GroupBy,
  trace: ParsedTrace,
  mapper: EntityMapper | null,
  hosts: Map<string, string>,
): string {
  const url = getNonResolvedURL(event, trace);
  const entity = groupBy === 'ThirdParties' ? mapper?.entityForEvent(event) : null;
  // Without an address only third-party grouping can still place the event, through its entity. An
  // entity whose first domain is an extension gives that extension's origin, the same id that its
  // events with an address get below.
  if (!url) {
    return entity ? (extensionOf(entity.domains[0])?.origin ?? entity.name) : '';
  }
  const special =
    [EXTENSION_INTERNAL_PREFIX, NATIVE_PREFIX].find(prefix => url.startsWith(prefix)) ?? extensionOf(url)?.origin;
  // Checked before the grouping is considered, so engine and extension code keeps groups of its
  // own under all three groupings that come here.
  if (special) {
    return special;
  }
  if (groupBy === 'ThirdParties') {
    return entity?.name ?? '';
  }
  const host = getWithDefault(hosts, url, () => URL.parse(url)?.hostname ?? '');
  return groupBy === 'Subdomain' || /^[\d.]+$/.test(host) ? host : host.split('.').slice(-2).join('.');
}

/** Gives the id of an event's group; null for no grouping. */
export function groupingFunction(
  groupBy: GroupBy,
  trace: ParsedTrace,
  mapper: EntityMapper | null,
): ((event: Event) => string) | null {
  switch (groupBy) {
    case 'EventName':
      return event => eventStyle(event).title;
    case 'Category':
      return event => eventStyle(event).category.name;
    case 'Domain':
    case 'Subdomain':
    case 'ThirdParties': {
      // A trace can have a million events of a few addresses.
      const hosts = new Map<string, string>();
      // The closure keeps the map of hosts, so each address is parsed once for as long as this
      // function is in use.
      return event => domainOf(event, groupBy, trace, mapper, hosts);
    }
    case 'URL':
      return event => getNonResolvedURL(event, trace) ?? '';
    case 'Frame':
      // Events that name no frame are counted towards the main frame.
      return event => frameIDForEvent(event) || trace.Meta.mainFrameId || '';
    default:
      return null;
  }
}

export function displayInfoForGroup(
  node: TraceTreeNode,
  groupBy: GroupBy,
  trace: ParsedTrace,
  mapper: EntityMapper | null,
): GroupDisplayInfo {
  const id = String(node.id);
  const color = eventColor(node.event);
  if (groupBy === 'Category') {
    // An id that is no category at all yields false and so the unattributed name without a colour,
    // while a category missing from the table falls back to the one for other.
    const category = stringIsEventCategory(id) && (categories()[id] ?? categories().other);
    return category ? {name: category.title, color: category.getCSSValue()} : {name: unattributed()};
  }
  if (groupBy === 'Frame') {
    const frame = trace.PageFrames.frames.get(id);
    return {name: frame ? displayNameForFrame(frame) : i18nString(UIStrings.page), color};
  }
  if (id === EXTENSION_INTERNAL_PREFIX || id === NATIVE_PREFIX) {
    return {name: i18nString(id === NATIVE_PREFIX ? UIStrings.vRuntime : UIStrings.vavezoExtensionsOverhead), color};
  }
  // An extension's origin is hard to read, so its entity's name replaces it where known. Grouping
  // by URL keeps the address, and an empty id ends up as unattributed.
  const extension = groupBy !== 'URL' && extensionOf(id) ? mapper?.entityForEvent(node.event) : null;
  return {name: extension?.name || id || unattributed(), color};
}
