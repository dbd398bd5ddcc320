/*
 * Shortens the protocol definitions while building, by putting single characters in place of
 * frequent phrases, and emits a module that expands them again when it is loaded.
 */
import {readFileSync} from 'node:fs';
import type {Plugin} from 'vite';

const FILE = '/protocol_client/definitions.json';

/** Phrases that the definitions repeat hundreds of times, and their marks. Later phrases may contain earlier ones. */
const PHRASES: ReadonlyArray<[mark: string, phrase: string]> = [
  ['~', '{"name":"'],
  ['^', '","type":"'],
  ['`', '","optional":true'],
  ['%', '","$ref":"'],
  ['@', '","parameters":[~'],
  ['!', '^object","properties":[~'],
  ['*', '^string'],
  [';', '","items":{"$ref":"'],
  ['&', ']},{"id":"'],
  ['+', '^boolean'],
  ['<', '","returns":[~'],
  ['>', '^integer'],
  ['#', '","'],
  ['(', '},~'],
  [')', '}],"returns":[~'],
  ['/', '^array`,"items":{"$ref":"'],
  ['=', '*#enum":["'],
  ['?', 'items":{"type":"string"}'],
  ['|', '^number'],
];

/** Halves the size of the protocol definitions in the first view. Built pages restore the original text. */
export function definitionsShorthand(): Plugin {
  return {
    name: 'definitions-shorthand',
    apply: 'build',
    enforce: 'pre',
    load(id) {
      if (!id.endsWith(`${FILE}?raw`)) {
        return undefined;
      }
      // Writing the JSON anew removes the whitespace between tokens, without which the phrases
      // would not match.
      let text = JSON.stringify(JSON.parse(readFileSync(id.slice(0, -'?raw'.length), 'utf8')));
      for (const [mark, phrase] of PHRASES) {
        // A mark already in the text would be expanded into a phrase on loading, so the build
        // stops instead.
        if (text.includes(mark)) {
          this.error(`The definitions contain "${mark}", which stands for a phrase`);
        }
        text = text.replaceAll(phrase, mark);
      }
      // Phrases are expanded in list order, so each may use only marks above it. For example, '='
      // stands for '*#enum":["', which becomes '","type":"string","enum":["'. With full phrases in
      // the map, the page needs just one pass.
      const full = new Map<string, string>();
      const restore = (shortened: string) => shortened.replace(/./gs, character => full.get(character) ?? character);
      for (const [mark, phrase] of PHRASES) {
        full.set(mark, restore(phrase));
      }
      // Escapes the marks that have a meaning inside a character class, such as '^'.
      const marks = new RegExp(`[${[...full.keys()].join('').replace(/[\\]^-]/g, '\\$&')}]`, 'g');
      return `const full = ${JSON.stringify(Object.fromEntries(full))};
        export default ${JSON.stringify(text)}.replace(${marks}, mark => full[mark]);`;
    },
  };
}
