import {fileURLToPath} from 'node:url';
import {build, type Plugin, type Rolldown} from 'vite';

const moduleName = 'virtual:live-metrics-reporter';
const input = fileURLToPath(
  new URL('../frontend/models/live_metrics/web_vitals_injected/reporter.ts', import.meta.url),
);

/** Gives the script that measures the inspected page, bundled with its library, as the text of a classic script. */
export function liveMetricsReporter(): Plugin {
  return {
    name: 'live-metrics-reporter',
    resolveId: id => (id === moduleName ? `\0${moduleName}` : undefined),
    async load(id) {
      if (id !== `\0${moduleName}`) {
        return undefined;
      }
      const {output} = (await build({
        configFile: false,
        logLevel: 'silent',
        publicDir: false,
        build: {write: false, modulePreload: false, rolldownOptions: {input, output: {format: 'iife'}}},
      })) as Rolldown.RolldownOutput;
      return `export default ${JSON.stringify(output[0].code)};`;
    },
  };
}
