import {DebuggerPlugin} from '../debugger/editor/DebuggerPlugin.ts';
import {AiWarningInfobarPlugin} from './AiWarningInfobarPlugin.ts';
import {CoveragePlugin} from './CoveragePlugin.ts';
import {CSSPlugin} from './CSSPlugin.ts';
import type {PluginClass} from './Plugin.ts';
import {MemoryLineProfilePlugin, PerformanceLineProfilePlugin} from './ProfilePlugin.ts';
import {ResourceOriginPlugin} from './ResourceOriginPlugin.ts';
import {SnippetsPlugin} from './SnippetsPlugin.ts';

/** This order also decides the order of the toolbar items, menu items and editor extensions. */
export const pluginClasses: readonly PluginClass[] = [
  // Style sheets
  CSSPlugin,
  // Scripts
  DebuggerPlugin,
  // Snippets, origin and measurements
  SnippetsPlugin,
  ResourceOriginPlugin,
  CoveragePlugin,
  MemoryLineProfilePlugin,
  PerformanceLineProfilePlugin,
  AiWarningInfobarPlugin,
];
