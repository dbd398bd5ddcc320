/*
 * Answers each search with 'started' and then its results; 'workerReady' announces that the
 * handler is set.
 */
import {searchTexts, type TextSearch} from '#models/text_utils/searchTexts.ts';

self.onmessage = ({data}: MessageEvent<TextSearch>) => {
  self.postMessage('started');
  self.postMessage(searchTexts(data));
};
self.postMessage('workerReady');
