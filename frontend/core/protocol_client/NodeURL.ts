import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {isWin} from '#core/host/Platform.ts';

/**
 * Node reports files by path, but the workbench uses URLs. Converts each `url` of the message that is a path, except
 * inside values of evaluations, which belong to the developer.
 */
export function patch(message: object): void {
  patchMembers(message as Record<string, unknown>, '');
}

function patchMembers(object: Record<string, unknown>, path: string): void {
  const {url} = object;
  if (typeof url === 'string' && isPlatformPath(url, isWin())) {
    object.url = ParsedURL.rawPathToUrlString(url);
  }
  for (const [name, value] of Object.entries(object)) {
    const memberPath = `${path}.${name}`;
    if (memberPath !== '.result.result.value' && typeof value === 'object' && value !== null) {
      patchMembers(value as Record<string, unknown>, memberPath);
    }
  }
}

export function isPlatformPath(path: string, isWindows: boolean): boolean {
  return isWindows ? /^(?:[a-z]:[/\\]|\\\\)/i.test(path) : path.startsWith('/');
}
