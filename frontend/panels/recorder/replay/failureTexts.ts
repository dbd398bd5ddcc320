import * as i18n from '#core/i18n/i18n.ts';
import {trimEndWithMaxLength} from '#core/platform/StringUtilities.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {Obstacle} from '../injected/aim.ts';
import {MissingElementError} from '../models/replayErrors.ts';
import type {Selector, Step} from '../models/Schema.ts';
import type {TimeLimit} from './TimeLimit.ts';

const MAX_MESSAGE_LENGTH = 200;

const UIStrings = {
  /** @example {5000} time @example {#save, text/Save} selectors */
  notFound: 'Could not find element within {time} ms: {selectors}',
  /** @example {5000} time @example {div#veil} cover @example {#save} selectors */
  elementCovered: 'Could not reach the element within {time} ms, because {cover} covers it: {selectors}',
  /** @example {5000} time @example {div#veil} cover @example {#save} selectors */
  frameCovered: 'Could not reach the element within {time} ms, because {cover} covers its frame: {selectors}',
  /** @example {5000} time @example {#save} selectors */
  outOfView: 'Could not reach the element within {time} ms, because it is outside of the view: {selectors}',
  /** @example {5000} time @example {#save} selectors */
  mouseElsewhere: 'Could not reach the element within {time} ms, because the mouse does not arrive there: {selectors}',
  /** @example {click} type @example {5000} time */
  tookTooLong: 'The step "{type}" did not finish within {time} ms',
  /** @example {0, 2} path */
  frameNotFound: 'Could not find frame {path}',
  /** @example {a step as JSON} step */
  targetNotFound: 'Target is not found for step: {step}',
  /** @example {5000} time */
  noAnswer: 'The page did not answer within {time} ms',
  /** @example {5000} time */
  noNavigation: 'The page did not navigate within {time} ms',
  /** @example {https://shop.example/} url @example {net::ERR_CONNECTION_REFUSED} error */
  navigationFailed: 'Could not navigate to {url}: {error}',
  /** @example {Delete this order?} message */
  dialogOpen: 'The page shows a dialog, which has to be closed first: {message}',
  leaveDialogOpen: 'The browser asks whether to leave the page, which has to be answered first',
  notAllowed: 'Not allowed to replay on vavezo:// URLs',
  /** @example {green} value */
  noOption: 'Could not find option "{value}"',
  elementsNotAsExpected: 'waitForElement timed out. The element(s) could not be found.',
  /** @example {5000} time */
  expressionNotTrue: 'waitForExpression timed out. The expression did not become true within {time} ms.',
} as const;
const str_ = i18n.registerUIStrings('panels/recorder/replay/failureTexts', UIStrings);

/** Why a step failed, in the user's language. */
export function failureText(name: keyof typeof UIStrings, values: Record<string, string | number> = {}): string {
  const texts = Object.entries(values).map(([key, value]) => [key, String(value)]);
  return i18n.getLocalizedString(str_, UIStrings[name], Object.fromEntries(texts));
}

/** Why a page that shows a dialog does nothing else. */
export const dialogText = ({type, message}: Protocol.Page.JavascriptDialogOpeningEvent) =>
  type === 'beforeunload'
    ? failureText('leaveDialogOpen')
    : failureText('dialogOpen', {message: trimEndWithMaxLength(message, MAX_MESSAGE_LENGTH)});

const textOf = (selectors: Selector[]) => selectors.map(selector => [selector].flat().join(' >> ')).join(', ');

export const notFound = (selectors: Selector[], {milliseconds}: TimeLimit) =>
  new MissingElementError(failureText('notFound', {time: milliseconds, selectors: textOf(selectors)}));

export const notReached = ({type, cover = ''}: Obstacle, selectors: Selector[], {milliseconds}: TimeLimit) =>
  failureText(type, {time: milliseconds, cover, selectors: textOf(selectors)});

export const tookTooLong = ({type}: Step, {milliseconds}: TimeLimit) =>
  failureText('tookTooLong', {type, time: milliseconds});
