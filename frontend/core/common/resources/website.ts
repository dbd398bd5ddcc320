// biome-ignore lint/style/noRestrictedImports: the package file says where our website is, and lies in no layer
import {homepage} from '../../../../package.json';

/** A page of our website; its home page when none is named. */
export const websiteAddress = (path = ''): string => new URL(path, homepage).href;

/** A page of the published documentation; its start page when none is named. */
export const documentationAddress = (page = ''): string => websiteAddress(`/docs/${page}`);
