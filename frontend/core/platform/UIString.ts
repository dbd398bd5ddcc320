/** A text in the language of the user, or one that is locked against translation. */
export type LocalizedString = string;

/** @public */
export const LocalizedEmptyString: LocalizedString = '';
