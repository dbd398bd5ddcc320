import type {Brand} from './Brand.ts';

/** A text in the language of the user, or one that is locked against translation. */
export type LocalizedString = Brand<string, 'LocalizedString'>;

export const LocalizedEmptyString = '' as LocalizedString;
