import {readFileSync} from 'node:fs';
import {createRequire} from 'node:module';
import type {Plugin} from 'vite';

const moduleName = 'virtual:language-modes';

const {resolve} = createRequire(import.meta.url);
const read = (file: string) => readFileSync(resolve(`codemirror5/${file}`), 'utf8');

/**
 * Provides the older editor's language modes for workers. Imported as modules they would load the whole editor, which
 * needs a document. As classic scripts they only need the small core that comes with them.
 */
export function languageModes(): Plugin {
  return {
    name: 'language-modes',
    resolveId: id => (id === moduleName ? `\0${moduleName}` : undefined),
    load(id) {
      if (id !== `\0${moduleName}`) {
        return undefined;
      }
      const scripts = ['addon/runmode/runmode-standalone.js', 'mode/javascript/javascript.js', 'mode/xml/xml.js'].map(
        read,
      );
      return `const CodeMirror = {};
(function (globalThis, exports, module, define, require) {
${scripts.join('\n')}
})({});
export default CodeMirror;`;
    },
  };
}
