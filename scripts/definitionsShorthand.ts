import {readFileSync} from 'node:fs';
import type {Plugin} from 'vite';

const FILE = '/protocol_client/definitions.json';

/** What the protocol's definitions repeat hundreds of times, each with the mark that stands for it. Later ones hold earlier ones. */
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

/** Halves the largest text of the page's first view. Built pages write it out again as it was. */
export function definitionsShorthand(): Plugin {
  return {
    name: 'definitions-shorthand',
    apply: 'build',
    enforce: 'pre',
    load(id) {
      if (!id.endsWith(`${FILE}?raw`)) {
        return undefined;
      }
      let text = JSON.stringify(JSON.parse(readFileSync(id.slice(0, -'?raw'.length), 'utf8')));
      for (const [mark, phrase] of PHRASES) {
        if (text.includes(mark)) {
          this.error(`The definitions contain "${mark}", which stands for a phrase`);
        }
        text = text.replaceAll(phrase, mark);
      }
      return `export default ${JSON.stringify(PHRASES.toReversed())}.reduce(
        (text, [mark, phrase]) => text.replaceAll(mark, () => phrase), ${JSON.stringify(text)});`;
    },
  };
}
