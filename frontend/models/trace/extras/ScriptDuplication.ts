import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {getScriptGeneratedSizes, type Script, type ScriptsData} from '#models/trace/handlers/ScriptsHandler.ts';

export interface DuplicationEntry {
  /** Of all copies but the largest. */
  estimatedDuplicateBytes: number;
  /** Largest first. */
  duplicates: Array<{script: Script; attributedSize: number}>;
}

/** By source name, the most wasteful first. */
export type ScriptDuplication = Map<string, DuplicationEntry>;

/** A bundler's own glue, which every bundle has. */
const IGNORED_SOURCES = ['webpack/bootstrap', 'webpack/runtime/', '(webpack)/buildin', 'external '];
const MIN_COPY_BYTES = 512;
/** A copy this much smaller than the largest is probably another part of the module. */
const MIN_COPY_SHARE = 0.1;

/** The same name for a module, whichever bundle and package folder it came through. */
export function normalizeSource(source: string): string {
  return source.replace(/\?$/, '').slice(Math.max(0, source.lastIndexOf('node_modules')));
}

export function getNodeModuleName(source: string): string {
  const path = source.split('node_modules/').at(-1)!;
  return path.split('/', path.startsWith('@') ? 2 : 1).join('/');
}

/** In place: drops the copies that are too small to count, and the sources that are then left with one. */
export function normalizeDuplication(duplication: ScriptDuplication): void {
  for (const [source, entry] of duplication) {
    const sorted = entry.duplicates.sort((a, b) => b.attributedSize - a.attributedSize);
    entry.duplicates = sorted.filter(
      ({attributedSize}) => attributedSize >= Math.max(MIN_COPY_BYTES, sorted[0].attributedSize * MIN_COPY_SHARE),
    );
    entry.estimatedDuplicateBytes = entry.duplicates.slice(1).reduce((sum, copy) => sum + copy.attributedSize, 0);
    if (entry.duplicates.length < 2) {
      duplication.delete(source);
    }
  }
}

/** Two apps can each have a `src/main.js`. Outside packages, files whose embedded texts differ are no copies. */
function dropNamesakes(duplication: ScriptDuplication): void {
  for (const [source, entry] of duplication) {
    if (!source.includes('node_modules')) {
      // The map may have the name with the question mark that `normalizeSource` takes away.
      const textIn = ({sourceMap}: Script) =>
        sourceMap?.embeddedContentByURL(source) ?? sourceMap?.embeddedContentByURL(`${source}?`) ?? null;
      const texts = entry.duplicates.map(({script}) => textIn(script));
      const isCopy = (text: string | null, index: number) =>
        texts.some((other, at) => at !== index && (text === null || other === null || text === other));
      entry.duplicates = entry.duplicates.filter((_, index) => isCopy(texts[index], index));
    }
  }
}

function ranked(duplication: ScriptDuplication): ScriptDuplication {
  dropNamesakes(duplication);
  normalizeDuplication(duplication);
  return new Map([...duplication].sort(([, a], [, b]) => b.estimatedDuplicateBytes - a.estimatedDuplicateBytes));
}

export function computeScriptDuplication({scripts}: ScriptsData): {
  duplication: ScriptDuplication;
  duplicationGroupedByNodeModules: ScriptDuplication;
} {
  const bySource: ScriptDuplication = new Map();
  const byPackage: ScriptDuplication = new Map();
  const copiesIn = (map: ScriptDuplication, name: string) =>
    getWithDefault(map, name, () => ({estimatedDuplicateBytes: 0, duplicates: []})).duplicates;
  for (const script of scripts) {
    const sizes = script.content ? getScriptGeneratedSizes(script) : null;
    if (sizes && 'errorMessage' in sizes) {
      console.error(sizes.errorMessage);
      continue;
    }
    for (const [url, attributedSize] of sizes?.files ?? []) {
      if (IGNORED_SOURCES.some(part => url.includes(part))) {
        continue;
      }
      const source = normalizeSource(url);
      copiesIn(bySource, source).push({script, attributedSize});
      const isPackage = source.includes('node_modules');
      const copies = copiesIn(byPackage, isPackage ? `node_modules/${getNodeModuleName(source)}` : source);
      const last = copies.at(-1);
      if (isPackage && last?.script === script) {
        last.attributedSize += attributedSize;
      } else {
        copies.push({script, attributedSize});
      }
    }
  }
  return {duplication: ranked(bySource), duplicationGroupedByNodeModules: ranked(byPackage)};
}
