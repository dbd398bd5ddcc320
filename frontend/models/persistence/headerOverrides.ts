import {escapeForRegExp} from '#core/platform/StringUtilities.ts';
import type {NameValue} from '#core/sdk/network/NetworkRequest.ts';
import {InterceptedRequest} from '#core/sdk/network/RequestInterception.ts';
import {
  decodeLocalPathToUrlPath,
  decodeTwice,
  directoryOfIndex,
  LONG_URLS_FOLDER,
  patternOfPath,
} from './overridePaths.ts';

export const HEADERS_FILENAME = '.headers';

/** A rule of a ".headers" file. */
export interface HeaderOverride {
  /** A path on disk, relative to the file's folder; "*" stands for anything. */
  applyTo: string;
  headers: NameValue[];
}

export interface CompiledHeaderOverride {
  /** Tested against a request's path on disk, decoded once. */
  applyToRegex: RegExp;
  headers: NameValue[];
}

export interface HeaderPatterns {
  headerPatterns: Set<string>;
  overridesWithRegex: CompiledHeaderOverride[];
  /** The file's folder on disk, ending in "/"; empty for the root. */
  path: string;
}

export function isHeaderOverride(value: unknown): value is HeaderOverride {
  const {applyTo, headers} = (value ?? {}) as Partial<HeaderOverride>;
  return (
    typeof applyTo === 'string' &&
    Array.isArray(headers) &&
    headers.every(header => typeof header?.name === 'string' && typeof header.value === 'string')
  );
}

/** The rules of a ".headers" file; null, and a line in the log, when its text is something else. */
export function parseHeaderOverrides(text: string | null, fileURL: string): HeaderOverride[] | null {
  try {
    const rules: unknown = JSON.parse(text || '[]');
    if (!Array.isArray(rules) || !rules.every(isHeaderOverride)) {
      throw new Error('Type mismatch after parsing');
    }
    return rules;
  } catch {
    console.error('Failed to parse', fileURL, 'for locally overriding headers.');
    return null;
  }
}

const wildcards = (text: string): string => text.split('*').map(escapeForRegExp).join('.*');

/** The components are those of the file's URL below the overrides folder. */
export function compileHeaderOverrides(
  components: readonly string[],
  rules: readonly HeaderOverride[],
): HeaderPatterns {
  const encodedFolder = components.join('/').slice(0, -HEADERS_FILENAME.length);
  const folder = decodeTwice(encodedFolder);
  const isLong = components.length > 2 && components[1] === LONG_URLS_FOLDER;
  const headerPatterns = new Set<string>();
  const overridesWithRegex: CompiledHeaderOverride[] = [];
  for (const {applyTo: localName, headers} of rules) {
    // Requests are compared in their URL form, so that a name with an escape finds its request.
    const applyTo = decodeLocalPathToUrlPath(localName);
    const match = (source: string) => overridesWithRegex.push({applyToRegex: new RegExp(`^${source}$`), headers});
    if (isLong) {
      headerPatterns.add(patternOfPath(`${decodeTwice(components[0])}/*`));
      match(wildcards(folder + applyTo));
      continue;
    }
    headerPatterns.add(patternOfPath(folder + applyTo));
    if (!folder) {
      headerPatterns.add(`file:///${applyTo}`);
      match(wildcards(`file:/${applyTo}`));
    }
    const directory = folder.startsWith('file:/') ? null : directoryOfIndex(applyTo);
    if (directory === null) {
      match(wildcards(folder + applyTo));
    } else {
      headerPatterns.add(patternOfPath(folder + directory));
      match(`${wildcards(folder + directory)}(?:index\\.html)?`);
    }
  }
  return {headerPatterns, overridesWithRegex, path: decodeLocalPathToUrlPath(encodedFolder)};
}

/** An override replaces all headers of its name, a cookie those of its own name. Names come out in lower case. */
export function mergeHeaders(baseHeaders: readonly NameValue[], overrideHeaders: readonly NameValue[]): NameValue[] {
  const [base, overrides] = [baseHeaders, overrideHeaders].map(headers => {
    const byName = new Map<string, NameValue[]>();
    for (const header of headers) {
      const name = header.name.toLowerCase();
      byName.set(name, [...(byName.get(name) ?? []), {name, value: header.value}]);
    }
    return byName;
  });
  const names = new Set([...overrides.keys(), ...base.keys()]);
  names.delete('set-cookie');
  return [
    ...[...names].flatMap(name => overrides.get(name) ?? base.get(name) ?? []),
    ...InterceptedRequest.mergeSetCookieHeaders(base.get('set-cookie') ?? [], overrides.get('set-cookie') ?? []),
  ];
}
