/*
 * Turns the analysis log into two forms: a session split into states by pauses, and a SQL query
 * printed to the console. Both read the entries of `getAnalysisLog`, each of which carries its own
 * interactions and a chain of parents. The first replays them in time order on copies, while the
 * second writes them out as they are, nested parents included.
 */
import {type AnalysisEntry, type AnalysisInteraction, getAnalysisLog} from './debugMirror.ts';

/** A rest between two events that starts a new state. */
const STATE_GAP = 1000;
const DEEPEST_PARENT = 7;

interface State {
  type: 'State';
  time: number;
  /** What was on the page, largest first. */
  elements: Array<{ve: string; context?: string; veid: number}>;
  interactions: Array<AnalysisInteraction & {veid: number}>;
}

/** The session as a row of states, each with what was shown and what the user did. */
export function buildStateFlow(): {type: 'Session'; children: State[]} {
  // Entries and their interactions become one timeline. The sort is stable, so an entry stays
  // ahead of its own interactions when their times are equal.
  const events = getAnalysisLog()
    .flatMap(entry => [
      {time: entry.time, entry, interaction: null},
      ...entry.interactions.map(interaction => ({time: interaction.time, entry, interaction})),
    ])
    .sort((a, b) => a.time - b.time);
  if (!events.length) {
    throw new Error('Nothing was logged in the mode AdHocAnalysis');
  }

  const shown = new Map<number, AnalysisEntry>();
  // An element counts for no more than its smallest ancestor: 50 by 20 inside a parent of 10 by 10
  // gives 100, not 1000. A parent's current size in `shown` goes before the one stored with the
  // entry.
  const area = (entry: AnalysisEntry): number => {
    const own = entry.width * entry.height;
    return entry.parent ? Math.min(own, area(shown.get(entry.parent.veid) ?? entry.parent)) : own;
  };
  const children: State[] = [];
  let interactions: State['interactions'] = [];
  const closeState = (time: number): void => {
    const elements = [...shown.values()]
      .filter(entry => area(entry) > 0)
      .sort((a, b) => area(b) - area(a))
      .map(({ve, context, veid}) => ({ve, context, veid}));
    children.push({type: 'State', time, elements, interactions});
    // A new array is needed, since the state just pushed keeps the old one.
    interactions = [];
  };

  let lastTime = events[0].time;
  for (const {time, entry, interaction} of events) {
    // With events at 0, 400 and 1500, the gap of 1100 closes a state at time 400, and 1500 opens
    // the next. `shown` is carried over, so elements persist across states.
    if (time - lastTime > STATE_GAP) {
      closeState(lastTime);
    }
    lastTime = time;
    const {veid} = entry;
    if (!interaction) {
      // A copy, because later resizes write to it and must not alter the log.
      shown.set(veid, {...entry});
    } else if (interaction.type === 'Resize') {
      const current = shown.get(veid) ?? {...entry};
      const before = area(current);
      current.width = Number(interaction.width);
      current.height = Number(interaction.height);
      shown.set(veid, current);
      // A resize from or to no area is an appearance or disappearance, which the element lists
      // already show.
      if (before > 0 && area(current) > 0) {
        interactions.push({...interaction, veid});
      }
    } else {
      interactions.push({...interaction, veid});
    }
  }
  closeState(lastTime);
  return {type: 'Session', children};
}

/** Writes the log to the console as a query over the table `processed_logs`. */
export function exportAdHocAnalysisLogForSql(): void {
  const text = (value: unknown): string =>
    value === undefined || value === null ? '$NullString' : `"${String(value).replace(/["\\]/g, '\\$&')}"`;
  const number = (value: unknown): string =>
    typeof value === 'number' && Number.isFinite(value) ? String(Math.round(value)) : '$NullInt';
  const element = ({ve, context, veid, width, height, parent}: AnalysisEntry): string =>
    `$VeFields(${text(ve)}, ${text(context)}, ${number(veid)}, ${number(width)}, ${number(height)}, ${
      parent ? `STRUCT(${element(parent)})` : 'NULL'
    })`;
  const interaction = ({type, context, width, height, mouseButton, time}: AnalysisInteraction): string =>
    `$Interaction(${text(type)}, ${text(context)}, ${[width, height, mouseButton, time].map(number).join(', ')})`;
  const entry = (logged: AnalysisEntry): string =>
    `$Entry(STRUCT(${element(logged)}), [${logged.interactions.map(interaction).join(', ')}], ${number(logged.time)})`;

  // The first entry names the fields of parents, however deep those of the others are.
  let deepest: AnalysisEntry | null = null;
  // Each round wraps the previous entry as parent, so seven rounds give an entry with six
  // ancestors.
  for (let depth = 0; depth < DEEPEST_PARENT; depth++) {
    deepest = {ve: '', veid: 0, width: 0, height: 0, parent: deepest, interactions: [], time: 0};
  }
  const none: AnalysisInteraction = {type: '', time: 0};
  const entries = [{...deepest!, interactions: [none]}, ...getAnalysisLog()];
  console.log(`DEFINE MACRO NullString CAST(NULL AS STRING);
DEFINE MACRO NullInt CAST(NULL AS INT64);
DEFINE MACRO VeFields $1 AS ve, $2 AS context, $3 AS veid, $4 AS width, $5 AS height, $6 AS parent;
DEFINE MACRO Interaction STRUCT($1 AS type, $2 AS context, $3 AS width, $4 AS height, $5 AS mouseButton, $6 AS time);
DEFINE MACRO Entry STRUCT($1 AS ve, $2 AS interactions, $3 AS time);

WITH processed_logs AS (
  SELECT * FROM UNNEST([
    ${entries.map(entry).join(',\n    ')}
  ])
)
SELECT * FROM processed_logs;`);
}
