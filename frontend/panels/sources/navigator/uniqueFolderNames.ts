import {ParsedURL} from '#core/common/resources/ParsedURL.ts';

/**
 * Names each folder by the last component of its URL, decoded, with as many parents as needed to make the name unique.
 */
export function uniqueFolderNames(urls: readonly string[]): string[] {
  const paths = urls.map(url => url.split('/'));
  return paths.map(path => {
    const end = (components: string[], length: number) => components.slice(-length).join('/');
    let length = 1;
    while (length < path.length && paths.some(other => other !== path && end(other, length) === end(path, length))) {
      length++;
    }
    return ParsedURL.encodedPathToRawPathString(end(path, length));
  });
}
