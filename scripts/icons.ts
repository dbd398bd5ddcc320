import {readdirSync, readFileSync} from 'node:fs';
import {createRequire} from 'node:module';
import {dirname, join} from 'node:path';
import type {Plugin} from 'vite';
import drawings from './icons.json' with {type: 'json'};

const ownImages = join(import.meta.dirname, '../frontend/Images');
const packageImages = join(dirname(createRequire(import.meta.url).resolve('@tabler/icons/package.json')), 'icons');
const moduleName = 'virtual:images';

/** The images drawn for the workbench itself; all others are named in icons.json with their drawing in the package. */
const ownNames = readdirSync(ownImages, {recursive: true, encoding: 'utf8'})
  .filter(file => file.endsWith('.svg'))
  .map(file => file.slice(0, -4).replaceAll('\\', '/'));

export const imageNames: readonly string[] = [...new Set([...ownNames, ...Object.keys(drawings)])].sort();

/** The image as a file of its own. Fails when the name has no drawing. */
export function readImage(name: string): string {
  if (ownNames.includes(name)) {
    return readFileSync(join(ownImages, `${name}.svg`), 'utf8');
  }
  const [kind, drawing] = ((drawings as Record<string, string>)[name] ?? '').split('/');
  // "solid" fills an outline for which the package has no filled form.
  const folder = kind === 'solid' ? 'outline' : kind;
  let source: string;
  try {
    source = readFileSync(join(packageImages, folder, `${drawing}.svg`), 'utf8');
  } catch (cause) {
    throw new Error(`The icon "${name}" has no drawing "${kind}/${drawing}"; see scripts/icons.json`, {cause});
  }
  const shapes = source
    .slice(source.indexOf('>') + 1, source.lastIndexOf('</svg>'))
    .replace('<path stroke="none" d="M0 0h24v24H0z" fill="none" />', '')
    .replace(/\s*\n\s*/g, '');
  const fill = kind === 'outline' ? 'none' : 'currentColor';
  const stroke =
    kind === 'filled'
      ? ''
      : ' stroke="currentColor" stroke-width="1.75" stroke-linecap="round" stroke-linejoin="round"';
  return `<svg xmlns="http://www.w3.org/2000/svg" width="24" height="24" viewBox="0 0 24 24" fill="${fill}"${stroke}>${shapes}</svg>`;
}

/** Provides the names for the icon registry, and puts the files into the folder `Images` beside the pages. */
export function icons(): Plugin {
  let folder = './';
  return {
    name: 'icons',
    configResolved(config) {
      if (config.command === 'build') {
        // Built scripts lie in a folder of their own, beside the images.
        folder = `${'../'.repeat(config.build.assetsDir.split('/').length)}Images/`;
      }
    },
    resolveId: id => (id === moduleName ? `\0${moduleName}` : undefined),
    load(id) {
      if (id === `\0${moduleName}`) {
        return `export const folder = '${folder}'; export const names = '${imageNames.join(' ')}'.split(' ');`;
      }
      return undefined;
    },
    configureServer(server) {
      server.middlewares.use((request, response, next) => {
        const name = /\/Images\/([^?]+)\.svg$/.exec(request.url ?? '')?.[1];
        if (!name || !imageNames.includes(name)) {
          next();
          return;
        }
        response.setHeader('Content-Type', 'image/svg+xml');
        response.end(readImage(name));
      });
    },
    generateBundle() {
      for (const name of imageNames) {
        this.emitFile({type: 'asset', fileName: `Images/${name}.svg`, source: readImage(name)});
      }
    },
  };
}
