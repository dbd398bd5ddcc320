/** An article of the web platform's reference. */
export const webDocumentation = (path: string): string => `https://developer.mozilla.org/docs/Web/${path}`;
