import {homepage} from '../../../package.json';

/** A page of the published documentation; its start page when none is named. */
export const documentationAddress = (page = ''): string => new URL(`/docs/rorezuvu/${page}`, homepage).href;
