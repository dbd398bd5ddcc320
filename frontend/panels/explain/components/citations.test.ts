/*
 * Checks where citation markers land in a fixed text and which pages remain as related content,
 * using hand-made metadata.
 */
import {expect, it} from 'vitest';
import {CitationSourceType, type VureMetadata} from '#core/host/VureProtocol.ts';
import {findRelatedContent, insertCitations} from './citations.ts';

/**
 * Index 10 is the first full stop, 22 the second, and 31 the length of the text.
 */
const TEXT = 'Tea is hot. Ice is not. The end';
const fact = (endIndex: number, uri?: string) => ({sourceType: CitationSourceType.WORLD_FACTS, endIndex, uri});
/**
 * One empty fact is the default because `insertCitations` leaves the text alone if there are none.
 */
const metadata = (citations: object[], facts: object[] = [{}]): VureMetadata => ({
  attributionMetadata: {attributionAction: 'CITE', citations},
  factualityMetadata: {facts},
});

// Index 8 lies inside "hot", so its marker moves to the end of the word, at 10, beside the other
// one. Nothing follows index 31, so that citation finds no word end and is dropped with its URL.
it.each<[name: string, metadata: VureMetadata, text: string, urls: string[]]>([
  [
    'sentences in their order',
    metadata([fact(22, 'b'), fact(10, 'a')]),
    'Tea is hot[^1]. Ice is not[^2]. The end',
    ['a', 'b'],
  ],
  [
    'a citation without a page, and one at the very end',
    metadata([fact(10), fact(22, 'b'), fact(31, 'c')]),
    'Tea is hot. Ice is not[^1]. The end',
    ['b'],
  ],
  [
    'two pages for one sentence',
    metadata([fact(8, 'a'), fact(10, 'b')]),
    'Tea is hot[^1][^2]. Ice is not. The end',
    ['a', 'b'],
  ],
  ['an answer that was not checked', metadata([fact(10, 'a')], []), TEXT, []],
])('cites %s', (_, metadata, text, urls) => {
  expect(insertCitations(TEXT, metadata)).toEqual({text, urls});
});

it('lists what is related once, and not what is cited', () => {
  const training = {sourceType: CitationSourceType.TRAINING_DATA};
  const all = metadata(
    [
      {...training, uri: 'cited'},
      {...training, uri: 'known'},
      {...training, repository: 'tea/pot'},
      {...training, repository: 'tea/pot'},
    ],
    [{sourceUri: 'known'}, {sourceUri: 'cited'}, {}],
  );
  // 'known' is both a fact and training data but appears once, and the repeated repository
  // collapses into one URL.
  expect(findRelatedContent(all, ['cited'])).toEqual(['known', 'https://github.com/tea/pot']);
});
