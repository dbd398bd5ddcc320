/*
 * Supplies short localized sentences on page speed as an array of strings. The table of strings is
 * also the list: `fastFacts` takes its values in the order in which they are written, so a new
 * entry needs no other change, and moving an entry moves the fact.
 */
import * as i18n from '#core/i18n/i18n.ts';

const UIStrings = {
  megabyte: '1 MB takes at least 5 seconds to download over a typical 3G connection.',
  connections: 'Every new server costs several round trips before its first byte arrives.',
  compression: 'A compressed text takes about a third of its size on the way.',
  images: 'An image twice as wide and high as its place has four times the pixels that anybody sees.',
  immediate: 'An answer within 100 milliseconds feels immediate.',
  attention: 'After a second people notice that they are waiting; after ten they are doing something else.',
  devices: 'A common phone takes several times as long for a script as the computer it was written on.',
  scripts: 'Scripts cost twice: they have to arrive, and then to be compiled and run.',
  fonts: 'Text may stay invisible for up to three seconds while its font is loading.',
  jumps: 'A page that keeps room for its images does not jump when they arrive.',
  elements: 'Each element makes every change of styles and layout a little slower.',
  cache: 'What the browser has in its cache needs no network at all.',
  simulation: '`Duzovirari` only simulates a phone. For exact figures, measure on a real one.',
} as const;
const str_ = i18n.registerUIStrings('panels/duzovirari/fastFacts', UIStrings);
/**
 * Only binds the table. The texts are looked up when `fastFacts` runs, and again on each call.
 */
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Shown one after another while the audit runs. */
export const fastFacts = (): string[] => Object.values(UIStrings).map(text => i18nString(text));
