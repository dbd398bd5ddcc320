/*
 * Answers the formatter's requests by direct function calls, for tests without workers. The
 * exported function replaces the pool's `runTask`; each task then goes through `answer`, which
 * picks the function by method name.
 */
import {vi} from 'vitest';
import {evaluatableJavaScriptSubstring} from '#entrypoints/formatter_worker/evaluatableJavaScriptSubstring.ts';
import {format} from '#entrypoints/formatter_worker/format.ts';
import {parseScopes} from '#entrypoints/formatter_worker/ScopeParser.ts';
import {substituteExpression} from '#entrypoints/formatter_worker/Substitute.ts';
import type {FormatterRequest} from '#models/formatter/FormatterActions.ts';
import {FormatterWorkerPool} from '#models/formatter/FormatterWorkerPool.ts';

function answer({method, params}: FormatterRequest): unknown {
  switch (method) {
    case 'format':
      return format(params.mimeType, params.content, params.indentString);
    case 'javaScriptSubstitute':
      return substituteExpression(params.content, params.mapping);
    case 'javaScriptScopeTree':
      return parseScopes(params.content, params.sourceType)?.export();
    // Whatever is not one of the three methods above ends here, so a new method needs a case of
    // its own.
    default:
      return evaluatableJavaScriptSubstring(params.content);
  }
}

/** For tests in Node, which has no page workers: the formatter's own code answers in the test's thread. */
export function runFormatterInThread(): void {
  // The spy sits on the prototype, so it serves every pool that inherits `runTask`, until the mock
  // is restored.
  vi.spyOn(FormatterWorkerPool.prototype, 'runTask').mockImplementation(async (method, params) => {
    try {
      // No result and a thrown error both reach the caller as null.
      return (answer({method, params} as FormatterRequest) ?? null) as never;
    } catch {
      return null;
    }
  });
}
