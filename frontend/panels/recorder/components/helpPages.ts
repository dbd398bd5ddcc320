import {documentationAddress, websiteAddress} from '#core/common/resources/website.ts';

export const RECORDER_HELP = documentationAddress('recorder');
export const SELECTOR_HELP = documentationAddress('recorder/selectors');
export const EXTENSIONS_HELP = documentationAddress('recorder/extensions');
export const FEEDBACK = websiteAddress('/feedback/recorder');
