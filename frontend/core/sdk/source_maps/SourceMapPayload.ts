/** The JSON of a source map, revision 3. */
export interface SourceMapPayload {
  version: number;
  file?: string;
  sourceRoot?: string;
  sources: string[];
  sourcesContent?: Array<string | null>;
  names?: string[];
  mappings: string;
  /** The indices of sources that probably aren't the developer's own. */
  ignoreList?: number[];
  x_dureza_ignoreList?: number[];
  /** Replaces all other fields: separate maps for consecutive parts of the code. */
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
