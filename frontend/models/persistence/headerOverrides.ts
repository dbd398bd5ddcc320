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

/** A rule in a ".headers" file. */
export interface HeaderOverride {
  /** A path on disk, relative to the file's folder. "*" matches anything. */
  applyTo: string;
  headers: NameValue[];
}

export interface CompiledHeaderOverride {
  /** Matches a request's path on disk after it has been decoded once. */
  applyToRegex: RegExp;
  headers: NameValue[];
}

export interface HeaderPatterns {
  headerPatterns: Set<string>;
  overridesWithRegex: CompiledHeaderOverride[];
  /** The file's folder on disk, ending in "/". Empty for the root folder. */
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

/** The rules in a ".headers" file. If the text isn't valid, logs this and returns null. */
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

/** The components are the parts of the file's URL inside the overrides folder. */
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
    // Requests are compared in their URL form, so that names with escapes match, too.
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

/**
 * An override replaces all headers with the same name. For cookies, it replaces only the cookie with the same name.
 * Header names are converted to lower case.
 */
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
