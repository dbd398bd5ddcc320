/*
 * Turns the text of a `jslog` attribute into a typed config and gives a short readable name for
 * such a config. Parsing throws on an element type that `VisualElements` doesn't list.
 */
import {checkContextValue} from './contextCheck.ts';
import type {TrackOptions} from './jslog.ts';
import {type VisualElementName, VisualElements, visualElementName} from './visualElements.ts';

/** What a `jslog` text says. */
export interface LoggingConfig {
  ve: number;
  context?: string;
  /** The name of a parent provider. */
  parent?: string;
  track?: TrackOptions;
}

export function parseJslog(jslog: string): LoggingConfig {
  // Spaces go first, so "Action; context: clear; track: click, keydown: Enter" yields context
  // "clear" and track {click: true, keydown: "Enter"}. The type must lead; the other parts may
  // come in whatever order.
  const [type, ...parts] = jslog.replaceAll(' ', '').split(';');
  // An own-property check, so that an inherited name such as "toString" doesn't pass as a type.
  if (!Object.hasOwn(VisualElements, type)) {
    throw new Error(`Unkown VE: ${jslog}`);
  }
  const config: LoggingConfig = {ve: VisualElements[type as VisualElementName]};
  const partAfter = (prefix: string): string | undefined =>
    parts.find(part => part.startsWith(prefix))?.slice(prefix.length);

  const context = partAfter('context:');
  if (context) {
    checkContextValue(context);
    config.context = context;
  }
  const parent = partAfter('parent:');
  if (parent) {
    config.parent = parent;
  }
  const track = partAfter('track:');
  if (track) {
    config.track = {};
    for (const interaction of track.split(',')) {
      if (interaction.startsWith('keydown:')) {
        config.track.keydown = interaction.slice('keydown:'.length);
      } else {
        config.track[interaction as keyof TrackOptions] = true;
      }
    }
  }
  return config;
}

/** "Action: clear", as paths and the inspection overlay name a visual element. */
export function describe({ve, context}: LoggingConfig): string {
  return `${visualElementName(ve)}${context ? `: ${context}` : ''}`;
}
