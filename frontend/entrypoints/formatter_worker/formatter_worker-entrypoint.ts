/*
 * Answers messages to a web worker, each of which names one of five methods for source text and
 * carries its parameters. The result is posted back without a hint as to which request it belongs
 * to, so the sender has to keep track of that. CSS rules can arrive in several messages, while the
 * other methods send one.
 */
import type {FormatterRequest} from '#models/formatter/FormatterActions.ts';
import {parseCSS} from './CSSRuleParser.ts';
import {evaluatableJavaScriptSubstring} from './evaluatableJavaScriptSubstring.ts';
import {format} from './format.ts';
import {parseScopes} from './ScopeParser.ts';
import {substituteIfPossible} from './Substitute.ts';

if (new URLSearchParams(self.location.search).has('test')) {
  console.error = () => undefined;
}

/** The caller gets an exception as an error event of the worker. */
function answer({method, params}: FormatterRequest): void {
  switch (method) {
    case 'format': {
      const {content, mapping} = format(params.mimeType, params.content, params.indentString);
      // Typed arrays have a buffer that can be transferred, which plain lists don't. After the
      // transfer the buffers are detached and can't be used here any more.
      const original = Uint32Array.from(mapping.original);
      const formatted = Uint32Array.from(mapping.formatted);
      // Transferred instead of copied, because copying the lists of a long script would block the page.
      self.postMessage({content, mapping: {original, formatted}}, {transfer: [original.buffer, formatted.buffer]});
      break;
    }
    case 'parseCSS':
      parseCSS(params.content, chunk => self.postMessage(chunk));
      break;
    case 'javaScriptSubstitute':
      self.postMessage(substituteIfPossible(params.content, params.mapping));
      break;
    case 'javaScriptScopeTree':
      // If there is no scope tree, undefined is posted, so the sender still gets its answer.
      self.postMessage(parseScopes(params.content, params.sourceType)?.export());
      break;
    case 'evaluatableJavaScriptSubstring':
      self.postMessage(evaluatableJavaScriptSubstring(params.content));
      break;
    default:
      // The type check fails here if a method is added to the request type without a case above.
      throw new Error(`Unsupport method name: ${method satisfies never}`);
  }
}

self.onmessage = (event: MessageEvent<FormatterRequest>) => {
  if (event.data.method) {
    answer(event.data);
  }
};
// Comes after the handler is set, so that a request sent in reply finds it in place.
self.postMessage('workerReady');
