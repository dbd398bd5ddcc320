/** Revealing one opens the report of third-party cookies. */
export class CookieReport {}
