import {type AgentSearch, searchTexts} from '#models/ai_assistance/searchTexts.ts';

self.onmessage = ({data}: MessageEvent<AgentSearch>) => {
  self.postMessage('started');
  self.postMessage(searchTexts(data));
};
self.postMessage('workerReady');
