/*
 * Scans the frontend's TypeScript files as plain text, without parsing them, when the virtual
 * module is loaded, and turns the quoted words into a sorted set.
 */
import {readdirSync, readFileSync} from 'node:fs';
import {join} from 'node:path';
import type {Plugin} from 'vite';

const moduleName = 'virtual:jslog-contexts';
const frontend = join(import.meta.dirname, '../frontend');

/** Provides the known contexts for visual logging: every string in the sources that has the form of a context. */
export function jslogContexts(): Plugin {
  return {
    name: 'jslog-contexts',
    resolveId: id => (id === moduleName ? `\0${moduleName}` : undefined),
    load(id) {
      if (id !== `\0${moduleName}`) {
        return undefined;
      }
      const contexts = new Set<string>();
      for (const file of readdirSync(frontend, {recursive: true, encoding: 'utf8'})) {
        if (file.endsWith('.ts') && !file.endsWith('.test.ts')) {
          const source = readFileSync(join(frontend, file), 'utf8');
          // Opening and closing quotes need not match. `'main-menu'` gives main-menu, while `'two
          // words'` and `'1st'` give nothing.
          for (const [, text] of source.matchAll(/['"`]([A-Za-z][\w.-]*)['"`]/g)) {
            contexts.add(text);
          }
        }
      }
      // No match contains a space or a quote, so joining and splitting restores the same entries.
      return `export const contexts = new Set('${[...contexts].sort().join(' ')}'.split(' '));`;
    },
  };
}
