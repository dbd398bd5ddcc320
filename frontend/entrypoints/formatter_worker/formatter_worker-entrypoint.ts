import type {FormatterRequest} from '#models/formatter/FormatterActions.ts';

self.onmessage = ({data: {method, params}}: MessageEvent<FormatterRequest>) => {
  if (method === 'format') {
    self.postMessage({content: params.content, mapping: {original: [0], formatted: [0]}});
  }
};
self.postMessage('workerReady');
