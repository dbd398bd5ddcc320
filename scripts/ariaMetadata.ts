import {aria, roles} from 'aria-query';
import type {Plugin} from 'vite';

const moduleName = 'virtual:aria-metadata';

/** Names of roles, and of attributes with their values, from the ARIA specification. */
function metadata(): object {
  return {
    attributes: aria.entries().map(([name, {type, values}]) => ({
      name,
      type,
      enum: type === 'tristate' ? ['true', 'false', 'mixed'] : values?.map(String),
    })),
    roles: roles.entries().flatMap(([name, {abstract}]) => (abstract ? [] : [{name}])),
  };
}

/** Gives the editor of ARIA attributes what it completes. */
export function ariaMetadata(): Plugin {
  return {
    name: 'aria-metadata',
    resolveId: id => (id === moduleName ? `\0${moduleName}` : undefined),
    load: id => (id === `\0${moduleName}` ? `export default ${JSON.stringify(metadata())}` : undefined),
  };
}
