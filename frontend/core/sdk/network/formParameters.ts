import type {NameValue} from './NetworkRequest.ts';

const PART =
  /^\r\ncontent-disposition\s*:\s*form-data\s*;\s*name="([^"]*)"(\s*;\s*filename="[^"]*")?(\r\ncontent-type\s*:[^\r\n]*)?\r\n\r\n(.*)\r\n$/is;

/** The parameters of a query or of URL-encoded form data, without decoding them. */
export function parseParameters(text: string): NameValue[] {
  return text
    .split('&')
    .filter(pair => pair)
    .map(pair => {
      const equals = pair.indexOf('=');
      return equals === -1 ? {name: pair, value: ''} : {name: pair.slice(0, equals), value: pair.slice(equals + 1)};
    });
}

/** The parts of a multipart form. For files and for parts with a content type, the value is `binaryLabel`. */
export function parseMultipartFormData(body: string, boundary: string, binaryLabel: string): NameValue[] {
  return body.split(`--${boundary}`).flatMap(part => {
    const match = PART.exec(part);
    if (!match) {
      return [];
    }
    const [, name, fileName, contentType, value] = match;
    return [{name, value: fileName || contentType ? binaryLabel : value}];
  });
}
