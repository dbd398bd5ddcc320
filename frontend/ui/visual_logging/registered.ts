import type {Loggable} from './loggable.ts';

/** Lets something that is no element take part: `jslog` is the text of a builder, no parent means the top level. */
export function registerLoggable(_loggable: Loggable, _jslog: string, _parent: Loggable | null): void {}
