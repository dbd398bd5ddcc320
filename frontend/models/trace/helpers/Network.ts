/*
 * Classifies requests by their recorded blocking status and priority, and reads a cache header
 * into an object that holds just the directives listed here.
 */
import type {SyntheticNetworkRequest} from '#models/trace/types/Events.ts';

export function isSyntheticNetworkRequestEventRenderBlocking(request: SyntheticNetworkRequest): boolean {
  const {renderBlocking} = request.args.data;
  return renderBlocking === 'blocking' || renderBlocking === 'in_body_parser_blocking';
}

/** Medium counts as high: it is the priority of scripts that block the parser. */
export function isSyntheticNetworkRequestHighPriority(request: SyntheticNetworkRequest): boolean {
  const {priority} = request.args.data;
  return priority === 'VeryHigh' || priority === 'High' || priority === 'Medium';
}

const FLAGS = ['no-cache', 'no-store', 'must-revalidate', 'private', 'public', 'immutable'] as const;
const LIFETIMES = ['max-age', 's-maxage', 'stale-while-revalidate'] as const;

/** Lifetimes are in seconds. */
export type CacheControl = Partial<
  Record<(typeof FLAGS)[number], boolean> & Record<(typeof LIFETIMES)[number], number>
>;

/**
 * A missing or empty header gives null, but one without a known directive gives an empty object.
 */
export function parseCacheControl(header: string | null | undefined): CacheControl | null {
  if (!header) {
    return null;
  }
  const directives: CacheControl = {};
  for (const directive of header.toLowerCase().split(',')) {
    const [name, value = ''] = directive.split('=').map(part => part.trim());
    const flag = FLAGS.find(known => known === name);
    const lifetime = LIFETIMES.find(known => known === name);
    // Quotes go first, so max-age="60" gives 60. A lifetime without a number gives NaN and is left
    // out below.
    const seconds = Number.parseInt(value.replaceAll('"', ''), 10);
    // A flag counts even if it has a value. When a lifetime is repeated, the last valid one wins.
    if (flag) {
      directives[flag] = true;
    } else if (lifetime && !Number.isNaN(seconds)) {
      directives[lifetime] = seconds;
    }
  }
  return directives;
}
