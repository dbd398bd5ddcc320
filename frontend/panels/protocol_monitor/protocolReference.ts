import {homepage} from '../../../package.json';

/** A place in the published reference of the protocol, as "Page/" or "Page#method-reload". */
export const protocolReferenceAddress = (place: string): string =>
  new URL(`/rorezuvu-protocol/tot/${place}`, homepage).href;
