import {Console} from '#core/common/events/Console.ts';
import * as i18n from '#core/i18n/i18n.ts';

const UIStrings = {
  refused: 'The browser refused the request: {PH1}',
} as const;
const str_ = i18n.registerUIStrings('panels/application/outcomes', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Tells the developer when the target refused what they asked for. True when there is no error. */
export function succeeded(error: string | null | undefined): boolean {
  if (error) {
    Console.instance().error(i18nString(UIStrings.refused, {PH1: error}));
  }
  return !error;
}

/** The same for an operation that fails by rejecting. */
export function fulfilled(operation: Promise<unknown>): Promise<boolean> {
  return operation.then(
    () => true,
    (error: Error) => succeeded(error.message),
  );
}
