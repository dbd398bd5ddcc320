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

function isSourceMap(payload: unknown): payload is SourceMapPayload {
  const {sections, sources} = Object(payload) as Partial<SourceMapPayload>;
  return Array.isArray(sections) || Array.isArray(sources);
}

/** Null if the text is no source map. */
export function parseSourceMap(text: string): SourceMapPayload | null {
  try {
    // Some servers begin the file with a line that keeps other sites from running it as a script.
    const payload: unknown = JSON.parse(text.replace(/^\uFEFF?(?:\)\]\}.*(?:\n|$))?/, ''));
    return isSourceMap(payload) ? payload : null;
  } catch {
    return null;
  }
}
