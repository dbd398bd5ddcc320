import {existsSync, readdirSync, readFileSync, writeFileSync} from 'node:fs';
import {join, posix} from 'node:path';
import type {Plugin} from 'vite';
import {shortPath} from './shortPath.mjs';

const frontend = join(import.meta.dirname, '../frontend');
const FOLDERS = ['core', 'entrypoints', 'legacy_test_runner', 'models', 'panels', 'services', 'ui'];
const PAGE = 'integration_test_runner.html';
/** Scripts also find the items of toolbars in the module `ui/legacy/Toolbar.js`. */
const TOOLBAR_ITEMS = ['Item', 'Button', 'Toggle', 'MenuButton', 'ComboBox', 'Checkbox', 'Input'].map(
  name => `ui/legacy/toolbar/Toolbar${name}`,
);

/** The modules that scripts of the test harness can import. */
export function frontendModules(): string[] {
  return FOLDERS.flatMap(folder =>
    readdirSync(join(frontend, folder), {recursive: true, encoding: 'utf8'}).map(name => join(folder, name)),
  ).filter(file => /(?<!\.d|\.test)\.ts$/.test(file));
}

/** Modules that scripts may also import without the subfolder that sorts them: short path and path, without ending. */
function shortPaths(): Map<string, string> {
  const paths = frontendModules().map(file => file.replaceAll('\\', '/').slice(0, -'.ts'.length));
  return new Map(paths.map(path => [shortPath(path), path] as const).filter(([short, path]) => short !== path));
}

/** Puts the harness page beside the other pages, while its modules lie in a folder of their own. */
export function besideOtherPages(): Plugin {
  let folder: string;
  return {
    name: 'beside-other-pages',
    // Relative to the module that loads the texts. In other pages' builds that module is in the assets folder.
    config: () => ({define: {LOCALES_FOLDER: JSON.stringify('./locales/')}}),
    configResolved({root, build: {outDir}}) {
      folder = join(root, outDir);
    },
    closeBundle() {
      const page = readFileSync(join(folder, PAGE), 'utf8');
      writeFileSync(join(folder, '..', PAGE), page.replaceAll('"./', '"./harness/'));
      for (const [path, file] of shortPaths()) {
        const modules = [file, ...(path === 'ui/legacy/Toolbar' ? TOOLBAR_ITEMS : [])];
        const lines = modules.map(name => `export * from './${posix.relative(posix.dirname(path), name)}.js';\n`);
        writeFileSync(join(folder, `${path}.js`), lines.join(''));
      }
    },
  };
}

/** During development, also serves modules under their names in the build. */
export function builtNames(): Plugin {
  return {
    name: 'built-names',
    configureServer(server) {
      server.middlewares.use((request, response, next) => {
        const [, name] = /^\/([^?]+)\.js(?=\?|$)/.exec(request.url ?? '') ?? [];
        const path = name && (shortPaths().get(name) ?? name);
        if (!path || !existsSync(join(frontend, `${path}.ts`))) {
          next();
          return;
        }
        response.setHeader('Content-Type', 'text/javascript');
        response.end(`export * from '/${path}.ts';`);
      });
    },
  };
}
