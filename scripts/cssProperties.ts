import {readFileSync} from 'node:fs';
import {createRequire} from 'node:module';
import {definitionSyntax} from 'css-tree';
import type {Plugin} from 'vite';

const moduleName = 'virtual:css-properties';

interface Definition {
  name: string;
  syntax?: string;
  inherited?: string;
  legacyAliasOf?: string;
  longhands?: string[];
  resetLonghands?: string[];
}

/** Colour names come from the colour module, and are only added to colour properties. */
const SKIPPED_TYPES = ['color', 'color-base'];
/** The definitions only describe in prose what a property applies to. */
const SVG_ONLY =
  /^(fill|stroke|marker|stop|flood|color-interpolation)(-|$)|^(c?[xy]|r[xy]?|d|clip-rule|lighting-color|shape-rendering|text-anchor|vector-effect)$/;

/** Property names with their inheritance, aliases and keywords, from the standards' own definitions. */
function propertyTable(): object {
  const file = createRequire(import.meta.url).resolve('@webref/css/css.json');
  const {properties, types}: Record<string, Definition[]> = JSON.parse(readFileSync(file, 'utf8'));
  const byName = new Map(properties.map(property => [property.name, property]));
  const canonical = (property: Definition) => byName.get(property.legacyAliasOf ?? '') ?? property;

  /** All longhands of a shorthand, including nested ones. For a longhand, itself. */
  function leaves(property: Definition): Definition[] {
    const {longhands = [], resetLonghands = []} = canonical(property);
    const parts = [...longhands, ...resetLonghands].flatMap(name => byName.get(name) ?? []);
    return parts.length ? [...new Set(parts.flatMap(leaves))] : [canonical(property)];
  }

  function keywords({syntax}: Definition, found = new Set<string>(), seen = new Set<Definition>()): Set<string> {
    let depthInFunctions = 0;
    // The parser lists the arguments of a function beside it, up to a closing token.
    definitionSyntax.walk(definitionSyntax.parse(syntax ?? ''), node => {
      if (node.type === 'Function' || (node.type === 'Token' && node.value === '(')) {
        depthInFunctions++;
      } else if (node.type === 'Token' && node.value === ')') {
        depthInFunctions--;
      } else if (depthInFunctions) {
        return;
      } else if (node.type === 'Keyword') {
        found.add(node.name);
      } else if (node.type === 'Property' || (node.type === 'Type' && !SKIPPED_TYPES.includes(node.name))) {
        for (const part of (node.type === 'Type' ? types : properties).filter(({name}) => name === node.name)) {
          if (!seen.has(part)) {
            keywords(part, found, seen.add(part));
          }
        }
      }
    });
    return found;
  }

  const isInherited = ({inherited = ''}: Definition) => inherited.startsWith('yes');
  return properties
    .filter(({name}) => !name.startsWith('--'))
    .map(property => ({
      name: property.name,
      inherited: isInherited(canonical(property)) || leaves(property).every(isInherited) || undefined,
      svg: SVG_ONLY.test(property.name) || undefined,
      aliasOf: property.legacyAliasOf,
      values: [...keywords(canonical(property))],
    }));
}

export function cssProperties(): Plugin {
  return {
    name: 'css-properties',
    resolveId: id => (id === moduleName ? `\0${moduleName}` : undefined),
    load: id => (id === `\0${moduleName}` ? `export default ${JSON.stringify(propertyTable())};` : undefined),
  };
}
