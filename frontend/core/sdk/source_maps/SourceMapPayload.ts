/** A source map as it is written, one of the format's revision 3. */
export interface SourceMapPayload {
  version: number;
  file?: string;
  sourceRoot?: string;
  sources: string[];
  sourcesContent?: Array<string | null>;
  names?: string[];
  mappings: string;
  /** The sources, by index, that are hardly the developer's own. */
  ignoreList?: number[];
  x_dureza_ignoreList?: number[];
  /** In place of all else: maps of stretches of the code, one behind the other. */
  sections?: SourceMapSection[];
  originalScopes?: Array<string | null>;
  generatedRanges?: string;
  x_com_bloomberg_sourcesFunctionMappings?: Array<string | null>;
}

export interface SourceMapSection {
  offset: {line: number; column: number};
  map?: SourceMapPayload;
  url?: string;
}
