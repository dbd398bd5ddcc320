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
  if (typeof object.url === 'string') {
    object.url = urlOfPath(object.url);
  }
  for (const [name, value] of Object.entries(object)) {
    const memberPath = `${path}.${name}`;
    if (memberPath !== '.result.result.value' && typeof value === 'object' && value !== null) {
      patchMembers(value as Record<string, unknown>, memberPath);
    }
  }
}

/** The URL of a file that Node names by its path. Other texts stay as they are. */
export function urlOfPath(text: string): string {
  return isPlatformPath(text, isWin()) ? ParsedURL.rawPathToUrlString(text) : text;
}

export function isPlatformPath(path: string, isWindows: boolean): boolean {
  return isWindows ? /^(?:[a-z]:[/\\]|\\\\)/i.test(path) : path.startsWith('/');
}
