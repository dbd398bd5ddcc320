import {websiteAddress} from '#core/common/resources/website.ts';

/** A place in the published reference of the protocol, as "Page/" or "Page#method-reload". */
export const protocolReferenceAddress = (place: string): string => websiteAddress(`/rorezuvu-protocol/tot/${place}`);
