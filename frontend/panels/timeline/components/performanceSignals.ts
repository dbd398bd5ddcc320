import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {type Event, isSyntheticUserTiming} from '#models/trace/types/Events.ts';
import type {ExtensionTrackData, SyntheticExtensionTrackEntry} from '#models/trace/types/Extensions.ts';
import type {Micro, Milli} from '#models/trace/types/Timing.ts';

/** The most severe first. */
const SEVERITIES = ['error', 'warning', 'info'] as const;

/** A problem that the app has marked in its own timings, with all entries that report it. */
export interface PerformanceIssue {
  name: string;
  description?: string;
  severity: (typeof SEVERITIES)[number];
  learnMoreUrl?: string;
  events: Array<{event: Event; timestampMs: Milli}>;
}

function reportOf({rawSourceEvent}: SyntheticExtensionTrackEntry): Record<string, unknown> | undefined {
  const source = isSyntheticUserTiming(rawSourceEvent) ? rawSourceEvent.args.data.beginEvent : rawSourceEvent;
  const detail = source.args?.detail;
  if (typeof detail !== 'string' || !detail.includes('performanceIssue')) {
    return undefined;
  }
  try {
    return JSON.parse(detail).rorezuvu.performanceIssue;
  } catch {
    return undefined;
  }
}

/** Only addresses of the web are offered: the text comes from the app, or from a file. */
function webAddress(value: unknown): string | undefined {
  const url = typeof value === 'string' ? URL.parse(value) : null;
  return url && ['http:', 'https:'].includes(url.protocol) ? url.href : undefined;
}

/** The first entry of a name describes its issue. */
export function collectPerformanceIssues(tracks: readonly ExtensionTrackData[], traceStart: Micro): PerformanceIssue[] {
  const issues = new Map<string, PerformanceIssue>();
  for (const event of tracks.flatMap(({entriesByTrack}) => Object.values(entriesByTrack).flat())) {
    const {name, description, severity, learnMoreUrl} = reportOf(event) ?? {};
    if (typeof name === 'string') {
      getWithDefault<string, PerformanceIssue>(issues, name, () => ({
        name,
        description: typeof description === 'string' ? description : undefined,
        severity: SEVERITIES.find(known => known === severity) ?? 'info',
        learnMoreUrl: webAddress(learnMoreUrl),
        events: [],
      })).events.push({event, timestampMs: (event.ts - traceStart) / 1000});
    }
  }
  return [...issues.values()].sort(
    (a, b) => SEVERITIES.indexOf(a.severity) - SEVERITIES.indexOf(b.severity) || a.name.localeCompare(b.name),
  );
}
