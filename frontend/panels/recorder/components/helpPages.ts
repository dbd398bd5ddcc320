import {homepage} from '../../../../package.json';

const address = (page: string): string => new URL(page, homepage).href;

export const RECORDER_HELP = address('/docs/recorder');
export const SELECTOR_HELP = address('/docs/recorder/selectors');
export const EXTENSIONS_HELP = address('/docs/recorder/extensions');
export const FEEDBACK = address('/feedback/recorder');
