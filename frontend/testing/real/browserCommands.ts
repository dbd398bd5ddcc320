import {commands as all} from 'vitest/browser';

/** In a file of its own, which tests in Node never load. */
export const commands = all;
