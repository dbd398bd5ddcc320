import {readFileSync} from 'node:fs';
import {join} from 'node:path';
import {normalizePath, type Plugin} from 'vite';

const frontend = join(import.meta.dirname, '../frontend');

/** The pages made from the template. Each loads the module `entrypoints/NAME/NAME.ts`. */
export const PAGES: Record<string, {title?: string; policy?: string}> = {
  device_mode_emulation_frame: {},
  inspector: {},
  js_app: {},
  node_app: {},
  node_debugger_app: {},
  rehydrated_rorezuvu_app: {},
  rn_keldra: {title: 'Tavrin开发助手', policy: "worker-src 'self' blob:"},
  rorezuvu_app: {},
  worker_app: {},
};

function documentOf(name: string): string {
  const {title = 'RorEzuvu', policy} = PAGES[name];
  return readFileSync(join(frontend, 'entrypoints/page.html'), 'utf8')
    .replaceAll('{{name}}', name)
    .replace('{{title}}', title)
    .replace('{{policy}}', policy ? `; ${policy}` : '');
}

/**
 * Builds and serves the entry pages as if each were a file at the root of the frontend. The dev server's own address
 * leads to the page of the program's window.
 */
export function entryPages(): Plugin {
  const namesByFile = new Map(Object.keys(PAGES).map(name => [normalizePath(join(frontend, `${name}.html`)), name]));
  return {
    name: 'entry-pages',
    enforce: 'pre',
    config: () => ({build: {rollupOptions: {input: [...namesByFile.keys()]}}}),
    resolveId: id => (namesByFile.has(id) ? id : undefined),
    load(id) {
      const name = namesByFile.get(id);
      return name && documentOf(name);
    },
    configureServer(server) {
      server.middlewares.use(async (request, response, next) => {
        if (/^\/(\?|$)/.test(request.url ?? '')) {
          const query = request.url!.slice(1) || '?ws=/cdp/welcome&panel=rn-welcome';
          response.writeHead(302, {Location: `/rn_keldra.html${query}`}).end();
          return;
        }
        const [path, name] = /^\/(\w+)\.html(?=\?|$)/.exec(request.url ?? '') ?? [];
        if (!path || !Object.hasOwn(PAGES, name)) {
          next();
          return;
        }
        response.setHeader('Content-Type', 'text/html');
        response.end(await server.transformIndexHtml(path, documentOf(name)));
      });
    },
  };
}
