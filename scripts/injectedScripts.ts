import {fileURLToPath} from 'node:url';
import {build, type Plugin, type Rolldown} from 'vite';

const FRONTEND = new URL('../frontend/', import.meta.url);

/** By the module that gives each script's text. With a name, the text is an expression with the value of the default export. */
const SCRIPTS: Record<string, {file: string; name?: string}> = {
  'virtual:live-metrics-reporter': {file: 'models/live_metrics/web_vitals_injected/reporter.ts'},
  'virtual:extension-api': {file: 'models/extensions/api/extensionAPI.ts', name: 'extensionAPI'},
  'virtual:recording-client': {file: 'panels/recorder/injected/injected.ts'},
  'virtual:replay-client': {file: 'panels/recorder/injected/replay.ts', name: 'makeReplayClient'},
};

/** Bundles the scripts that the workbench runs in other pages. Each becomes the text of a classic script. */
export function injectedScripts(): Plugin {
  return {
    name: 'injected-scripts',
    resolveId: id => (Object.hasOwn(SCRIPTS, id) ? `\0${id}` : undefined),
    async load(id) {
      const script = id.startsWith('\0') ? SCRIPTS[id.slice(1)] : undefined;
      if (!script) {
        return undefined;
      }
      const {file, name} = script;
      const {output} = (await build({
        configFile: false,
        logLevel: 'silent',
        publicDir: false,
        build: {
          write: false,
          modulePreload: false,
          rolldownOptions: {
            input: fileURLToPath(new URL(file, FRONTEND)),
            preserveEntrySignatures: 'strict',
            output: {format: 'iife', name},
          },
        },
      })) as Rolldown.RolldownOutput;
      const {code} = output[0];
      return `export default ${JSON.stringify(name ? `(() => {${code}\nreturn ${name};})()` : code)};`;
    },
  };
}
