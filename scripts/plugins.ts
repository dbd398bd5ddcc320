import type {PluginOption} from 'vite';
import {ariaMetadata} from './ariaMetadata.ts';
import {cssProperties} from './cssProperties.ts';
import {icons} from './icons.ts';
import {injectedScripts} from './injectedScripts.ts';
import {jslogContexts} from './jslogContexts.ts';
import {languageModes} from './languageModes.ts';
import {locales} from './locales.mjs';
import {nativeFunctions} from './nativeFunctions.ts';

/** Plugins that the frontend's sources need in every server and build: dev, build and browser tests. */
export const plugins: PluginOption[] = [
  icons(),
  jslogContexts(),
  locales(),
  nativeFunctions(),
  languageModes(),
  cssProperties(),
  ariaMetadata(),
  injectedScripts(),
];
