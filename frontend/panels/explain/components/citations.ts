import type {TokenizerAndRendererExtension} from 'marked';
import {CitationSourceType, type VureMetadata} from '#core/host/VureProtocol.ts';

/** The end of a word, including punctuation. */
const WORD_END = /[.,:;!?]*\s/g;
/** Where the service's repositories can be seen. */
const REPOSITORIES = 'https://github.com/';

/** Reads "[^1]" as a token of the type "citation". */
export const citationExtension: TokenizerAndRendererExtension = {
  name: 'citation',
  level: 'inline',
  start: text => {
    const index = text.indexOf('[^');
    return index < 0 ? undefined : index;
  },
  tokenizer: text => {
    const match = /^\[\^(\d+)\]/.exec(text);
    return match ? {type: 'citation', raw: match[0], linkText: Number(match[1])} : undefined;
  },
  renderer: () => '',
};

export interface CitedExplanation {
  /** The answer with a marker after each passage that has a source. */
  text: string;
  /** The URLs of the sources. Marker 1 refers to the first one. */
  urls: string[];
}

export function insertCitations(explanation: string, metadata: VureMetadata): CitedExplanation {
  const {factualityMetadata, attributionMetadata} = metadata;
  if (!factualityMetadata?.facts?.length || !attributionMetadata) {
    return {text: explanation, urls: []};
  }
  const places = (attributionMetadata.citations ?? [])
    .filter(({sourceType, uri}) => sourceType === CitationSourceType.WORLD_FACTS && uri)
    .map(({endIndex = 0, uri}) => {
      WORD_END.lastIndex = endIndex;
      return {index: WORD_END.exec(explanation)?.index ?? -1, endIndex, uri: uri!};
    })
    .filter(({index}) => index >= 0)
    .sort((a, b) => a.endIndex - b.endIndex);
  let text = '';
  let start = 0;
  for (const [position, {index}] of places.entries()) {
    text += `${explanation.slice(start, index)}[^${position + 1}]`;
    start = index;
  }
  return {text: text + explanation.slice(start), urls: places.map(({uri}) => uri)};
}

/** Related pages that the answer doesn't cite. */
export function findRelatedContent({factualityMetadata, attributionMetadata}: VureMetadata, cited: string[]): string[] {
  const facts = (factualityMetadata?.facts ?? [])
    .map(({sourceUri}) => sourceUri)
    .filter(uri => uri !== undefined && !cited.includes(uri)) as string[];
  const trainingData = (attributionMetadata?.citations ?? [])
    .filter(({sourceType}) => sourceType === CitationSourceType.TRAINING_DATA)
    .map(({uri, repository}) => uri || (repository && REPOSITORIES + repository))
    .filter(uri => uri && !cited.includes(uri) && !facts.includes(uri)) as string[];
  return [...facts, ...new Set(trainingData)];
}
