import type {InsightRunner} from './InsightSets.ts';

/** The insights by name, in the order in which they are computed. */
export const Models: Readonly<Record<string, InsightRunner>> = Object.freeze({});
