import {ParsedURL} from '#core/common/ParsedURL.ts';

/** For each URL its last component, with as many before it as it takes to tell it from the others; decoded. */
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
