/*
 * Turns trace events into pieces for display: rows for WebSocket events, elements for warnings,
 * and invalidations grouped by reason. The functions keep no state; what they need beyond the
 * event, such as its initiator or its warnings, they look up in what the trace handlers have
 * already gathered.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {millisToString} from '#core/i18n/TimeUtilities.ts';
import type {ParsedTrace} from '#models/trace/handlers/ModelHandlers.ts';
import type {Warning} from '#models/trace/handlers/WarningsHandler.ts';
import * as Events from '#models/trace/types/Events.ts';
import {XLink} from '#ui/legacy/controls/XLink.ts';

// Pieces of an event's description that the details pane and the chart's popover share.

const UIStrings = {
  protocol: 'WebSocket protocol',
  dataLength: 'Data length',
  bytes: '{PH1} byte(s)',
  forcedReflow: 'Forced reflow',
  bottleneck: '{PH1} is a likely performance bottleneck.',
  overDeadline: 'Idle callback execution extended beyond deadline by {PH1}',
  longTask: 'Long task',
  sTookS: '{PH1} took {PH2}.',
  longInteraction: 'Long interaction',
  poorResponsiveness: '{PH1} is indicating poor page responsiveness.',
} as const;
const str_ = i18n.registerUIStrings('panels/timeline/components/DetailsView', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export function buildRowsForWebSocketEvent(
  event: Events.Event,
  trace: ParsedTrace,
): Array<{key: string; value: string}> {
  const rows = [];
  // The initiator comes first, so a transfer is described by the event that created its socket,
  // while a create event without such an initiator is used itself. If neither is a create event,
  // the address and protocol rows are left out.
  const created = [trace.Initiators.eventToInitiator.get(event) ?? event, event].find(Events.isWebSocketCreate);
  if (created) {
    const {url = '', websocketProtocol} = created.args.data;
    rows.push({key: 'URL', value: url});
    if (websocketProtocol) {
      rows.push({key: i18nString(UIStrings.protocol), value: websocketProtocol});
    }
  }
  // A length of zero gives no row, just like a missing one.
  if (Events.isWebSocketTransfer(event) && event.args.data.dataLength) {
    rows.push({
      key: i18nString(UIStrings.dataLength),
      value: i18nString(UIStrings.bytes, {PH1: event.args.data.dataLength}),
    });
  }
  return rows;
}

function warningElement(warning: Warning, event: Events.Event): HTMLElement {
  // In milliseconds; an event without a duration counts as 0. A callback of 62,000 microseconds
  // with 50 ms allotted is reported as 12 ms over.
  const duration = (event.dur ?? 0) / 1000;
  const format = i18n.getFormatLocalizedString.bind(undefined, str_);
  const link = (term: string, title: string, context: string): HTMLElement =>
    XLink.create(`https://developer.mozilla.org/docs/Glossary/${term}`, i18nString(title), undefined, false, context);
  switch (warning) {
    case 'FORCED_REFLOW':
      return format(UIStrings.bottleneck, {PH1: link('Reflow', UIStrings.forcedReflow, 'forced-reflow')});
    case 'IDLE_CALLBACK_OVER_TIME':
      // The check also gives access to the allotted time; an event of another kind yields an empty
      // span, as an element has to be returned.
      return Events.isFireIdleCallback(event)
        ? format(UIStrings.overDeadline, {PH1: millisToString(duration - event.args.data.allottedMilliseconds, true)})
        : document.createElement('span');
    case 'LONG_TASK':
      return format(UIStrings.sTookS, {
        PH1: link('Long_task', UIStrings.longTask, 'long-tasks'),
        PH2: millisToString(duration, true),
      });
    case 'LONG_INTERACTION':
      return format(UIStrings.poorResponsiveness, {
        PH1: link('Interaction_to_next_paint', UIStrings.longInteraction, 'long-interaction'),
      });
  }
}

export function buildWarningElementsForEvent(event: Events.Event, trace: ParsedTrace): HTMLElement[] {
  return trace.Warnings.perEvent.get(event)?.map(warning => warningElement(warning, event)) ?? [];
}

/**
 * Yields the text by which generateInvalidationsList groups, so two events land in one group just
 * when their texts are equal.
 */
function reasonOf(event: Events.InvalidationTrackingEvent): string {
  const {reason = 'unknown'} = event.args.data;
  const withSubject = (text: string, subject?: string): string => (subject ? `${text} (${subject})` : text);
  // The selector kind stands in for a missing reason. Any other kind falls through and stays
  // 'unknown'.
  if (reason === 'unknown' && Events.isScheduleStyleInvalidationTracking(event)) {
    const {invalidatedSelectorId, changedAttribute, changedClass, changedId} = event.args.data;
    switch (invalidatedSelectorId) {
      case 'attribute':
        return withSubject('Attribute', changedAttribute);
      case 'class':
        return withSubject('Class', changedClass);
      case 'id':
        return withSubject('Id', changedId);
    }
  }
  const extraData = Events.isStyleRecalcInvalidationTracking(event) ? event.args.data.extraData : undefined;
  // Appended without brackets, so ':hover' gives 'PseudoClass:hover', whereas an attribute such as
  // 'open' gives 'Attribute (open)', the same text as the branch above.
  if (reason === 'PseudoClass') {
    return reason + (extraData ?? '');
  }
  return reason === 'Attribute' ? withSubject(reason, extraData) : reason;
}

/** The reasons are in the order of their first appearance. */
export function generateInvalidationsList(invalidations: readonly Events.InvalidationTrackingEvent[]) {
  const groupedByReason = Map.groupBy(invalidations, reasonOf);
  groupedByReason.delete('StyleInvalidator');
  // The node ids come from all the invalidations, those of the group just deleted included; the
  // set drops repeats.
  return {groupedByReason, backendNodeIds: new Set(invalidations.map(({args}) => args.data.nodeId))};
}
