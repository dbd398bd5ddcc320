import {createHash} from 'node:crypto';
import {readFileSync, writeFileSync} from 'node:fs';
import {join} from 'node:path';
import {normalizePath, type Plugin, type Rollup} from 'vite';

const frontend = normalizePath(join(import.meta.dirname, '../frontend/'));

/** The page that the desktop program loads again whenever apps come or go. */
const PAGE = 'rn_keldra';
/** In bytes, before compression. */
const MOST_CODE = 1_700_000;

/** Lazy modules that every start of a page loads too, for the connection and the toolbars. */
const ALWAYS = [
  'entrypoints/inspector_main/inspector_main.ts',
  'entrypoints/inspector_main/NodeIndicator.ts',
  'entrypoints/inspector_main/OutermostTargetSelector.ts',
  'panels/console_counters/WarningErrorCounter.ts',
];
const CONSOLE = ['panels/console/ConsoleView.ts', 'panels/console/ConsolePanel.ts'];
/** The lazy modules of the panels that the desktop program opens, by the `panel` in the page's address. */
const PANELS: Record<string, string[]> = {
  // The Console is in the drawer below it.
  'rn-welcome': ['panels/rn_welcome/NVRAWelcome.ts', ...CONSOLE],
  console: CONSOLE,
  network: ['panels/network/NetworkPanel.ts'],
};

/** Modules only import from their own layer and lower ones, so no two of these chunks import each other. */
const LAYERS: ReadonlyArray<[chunk: string, modules: RegExp]> = [
  ['core', /\/node_modules\/|\/package\.json$|vite\/preload-helper|\?worker|\/frontend\/core\/(?!sdk\/)/],
  ['sdk', /\/frontend\/(?:core\/sdk|models\/text_utils|panels\/\w+\/forward)\//],
  ['models', /\/frontend\/(?:models|services)\//],
  ['ui', /\/frontend\/ui\//],
  ['panels', /\/frontend\/(?:panels|entrypoints\/(?!rn_keldra\/))/],
];
/** Importing them registers a model that not every page wants. */
const APART = /\/(?:ChildTargetManager|InspectorMainImpl|inspector_main|OutermostTargetSelector)\.ts$/;

interface Context {
  getModuleInfo: Rollup.GetModuleInfo;
}

/** The modules and all that they import statically. */
function closure(modules: string[], context: Context): Set<string> {
  const found = new Set(modules.map(path => frontend + path));
  for (const id of found) {
    for (const imported of context.getModuleInfo(id)?.importedIds ?? []) {
      found.add(imported);
    }
  }
  return found;
}

/**
 * Names the chunk of a module of the first view. Left to itself, the bundler makes one very large chunk, which is
 * compiled on a single core while the page waits, and dozens of tiny ones, of which each takes a request.
 */
function chunkOfFirstView() {
  let ofFrame: Set<string>;
  let ofPage: Set<string> | undefined;
  let ofPanels: Set<string>[];
  return (id: string, context: Context) => {
    if (!ofPage) {
      ofFrame = closure(['entrypoints/device_mode_emulation_frame/device_mode_emulation_frame.ts'], context);
      ofPage = closure([`entrypoints/${PAGE}/${PAGE}.ts`], context);
      ofPanels = [ALWAYS, ...Object.values(PANELS)].map(parts => closure(parts, context));
    }
    if (ofFrame.has(id) || APART.test(id)) {
      return null;
    }
    if (ofPage.has(id)) {
      return LAYERS.find(([, modules]) => modules.test(id))?.[0];
    }
    // Panels share a chunk exactly if they share all of its modules.
    const panels = ofPanels.flatMap((modules, i) => (modules.has(id) ? ['start', ...Object.keys(PANELS)][i] : []));
    return panels.length > 0 ? panels.join('-') : null;
  };
}

type Chunk = Rollup.OutputChunk;

/** What a page loads before it is complete, with the given lazy modules. */
function chunksOf(entry: Chunk, lazyParts: string[], bundle: Rollup.OutputBundle): Set<Chunk> {
  const chunks = (names: string[]) => names.map(name => bundle[name]).filter(output => output?.type === 'chunk');
  const isLazyPart = ({moduleIds}: Chunk) => lazyParts.some(part => moduleIds.some(id => id.endsWith(part)));
  // The bundler may put a lazy part into a shared chunk, and load a chunk that only passes it on.
  const leadsToLazyPart = (chunk: Chunk) =>
    isLazyPart(chunk) || (chunk.moduleIds.length === 0 && chunks(chunk.imports).some(isLazyPart));
  const loaded = new Set([entry]);
  for (const {imports, dynamicImports} of loaded) {
    for (const chunk of [...chunks(imports), ...chunks(dynamicImports).filter(leadsToLazyPart)]) {
      loaded.add(chunk);
    }
  }
  return loaded;
}

/**
 * A script that loads the lazy modules of the wanted panel beside the page's own, instead of after them, and the texts.
 * It lies in the folder of the chunks.
 */
function preloadScript(entry: Chunk, bundle: Rollup.OutputBundle): string {
  const own = chunksOf(entry, [], bundle);
  const files = (parts: string[]) =>
    [...chunksOf(entry, [...ALWAYS, ...parts], bundle)]
      .filter(chunk => !own.has(chunk))
      .map(({fileName}) => fileName.slice(fileName.lastIndexOf('/') + 1));
  const panels = Object.fromEntries(Object.entries(PANELS).map(([panel, parts]) => [panel, files(parts)]));
  return `{
  const load = (rel, file, as = '') => {
    const link = document.createElement('link');
    Object.assign(link, {rel, as, crossOrigin: '', href: new URL(file, document.currentScript.src)});
    document.head.append(link);
  };
  const panels = ${JSON.stringify(panels)};
  const panel = new URLSearchParams(location.search).get('panel') ?? 'rn-welcome';
  load('preload', '../core/i18n/locales/en-US.json', 'fetch');
  for (const file of Object.hasOwn(panels, panel) ? panels[panel] : ${JSON.stringify(files([]))}) {
    load('modulepreload', file);
  }
}
`;
}

/**
 * Bundles the first view in few files, and makes the page load its lazy first panel from the start. Prints how much code its first view has, and fails the build
 * if that is too much.
 */
export function firstView(): Plugin {
  return {
    name: 'first-view',
    apply: 'build',
    config: () => ({
      build: {
        rolldownOptions: {
          output: {
            codeSplitting: {
              includeDependenciesRecursively: false,
              groups: [{name: chunkOfFirstView(), debugName: 'first view'}],
            },
          },
        },
      },
    }),
    writeBundle({dir}, bundle) {
      const entry = Object.values(bundle).find(output => output.type === 'chunk' && output.name === PAGE) as Chunk;
      const script = preloadScript(entry, bundle);
      const name = `assets/preload-${createHash('sha256').update(script).digest('hex').slice(0, 8)}.js`;
      writeFileSync(join(dir!, name), script);
      const page = join(dir!, `${PAGE}.html`);
      writeFileSync(
        page,
        readFileSync(page, 'utf8').replace('<script type="module"', `<script async src="./${name}"></script>\n  $&`),
      );

      const chunks = chunksOf(entry, [...ALWAYS, ...Object.values(PANELS).flat()], bundle);
      const size = [...chunks].reduce((sum, {code}) => sum + Buffer.byteLength(code), 0);
      console.log(`Code of the first view: ${Math.round(size / 1000)} kB`);
      if (size > MOST_CODE) {
        this.error(`The first view of ${PAGE} loads ${size} bytes of code, more than ${MOST_CODE}`);
      }
    },
  };
}
