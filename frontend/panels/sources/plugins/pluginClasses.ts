import type {PluginClass} from './Plugin.ts';

/** Their order is that of their toolbar items, menu items and editor extensions. */
export const pluginClasses: readonly PluginClass[] = [
  // Style sheets
  // Scripts
  // Origin and measurements
];
