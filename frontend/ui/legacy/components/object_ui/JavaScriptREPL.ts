import {parse} from 'acorn';
import {trimEndWithMaxLength} from '#core/platform/StringUtilities.ts';
import {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import type {EvaluationResult} from '#core/sdk/runtime/RuntimeModel.ts';
import {formatterWorkerPool} from '#models/formatter/FormatterWorkerPool.ts';
import {allVariablesInCallFrame} from '#models/source_map_scopes/NamesResolver.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {RemoteObjectPreviewFormatter} from './RemoteObjectPreviewFormatter.ts';

/** Nothing longer is evaluated only for its preview. */
const MAX_LENGTH_FOR_EVALUATION = 2000;
const MAX_DESCRIPTION_LENGTH = 400;

export interface EvaluationPreview {
  preview: DocumentFragment;
  /** Null when nothing was evaluated. It belongs to the caller, who releases it. */
  result: EvaluationResult | null;
}

/** Prepares typed expressions for evaluation, and shows the result on one line. */
export class JavaScriptREPL {
  /** Replaces the authored names in an expression with those of the running code, if the program is paused there. */
  static async substituteNames(
    text: string,
    {debuggerModel}: Pick<ExecutionContext, 'debuggerModel'>,
  ): Promise<string> {
    const callFrame = debuggerModel.selectedCallFrame();
    const names = callFrame?.script.isJavaScript() ? await allVariablesInCallFrame(callFrame).catch(() => null) : null;
    return names?.size ? formatterWorkerPool().javaScriptSubstitute(text, names) : text;
  }

  /** Puts an object literal in parentheses, so that its braces don't count as those of a block. */
  static wrapObjectLiteral(text: string): string {
    let end = text.length;
    while (end && /[\s;]/.test(text[end - 1])) {
      end--;
    }
    const code = text.slice(0, end).trimStart();
    if (code.length < 2 || !code.startsWith('{') || !code.endsWith('}')) {
      return text;
    }
    const body = code.slice(1, -1).trim();
    if (/[\n\r\u2028\u2029]/.test(body) || closesMoreThanItOpens(body)) {
      return text;
    }
    const literal = `({${body}})`;
    return parses(`return {${body}};`) && parses(literal) ? literal : text;
  }

  /** Evaluates in the selected execution context, or in the selected call frame during a pause. */
  static async evaluateAndBuildPreview(
    text: string,
    throwOnSideEffect: boolean,
    replMode: boolean,
    timeout?: number,
    allowErrors?: boolean,
    objectGroup?: string,
    awaitPromise = false,
    silent = false,
  ): Promise<EvaluationPreview> {
    const context = Context.instance().flavor(ExecutionContext);
    if (!text || !context || (throwOnSideEffect && text.length > MAX_LENGTH_FOR_EVALUATION)) {
      return {preview: document.createDocumentFragment(), result: null};
    }
    const expression = await JavaScriptREPL.substituteNames(text, context);
    const result = await context.evaluate(
      {
        expression: JavaScriptREPL.wrapObjectLiteral(expression),
        generatePreview: true,
        includeCommandLineAPI: true,
        throwOnSideEffect,
        timeout,
        objectGroup,
        disableBreaks: true,
        replMode,
        silent,
      },
      false,
      awaitPromise,
    );
    return {preview: JavaScriptREPL.buildEvaluationPreview(result, allowErrors), result};
  }

  static buildEvaluationPreview(result: EvaluationResult, allowErrors = false): DocumentFragment {
    const fragment = document.createDocumentFragment();
    if ('error' in result) {
      return fragment;
    }
    const {object, exceptionDetails} = result;
    const exception = exceptionDetails?.exception?.description;
    if (exception) {
      if (allowErrors || exception.startsWith('TypeError: ')) {
        fragment.createChild('span').textContent = `${exceptionDetails.text} ${exception}`;
      }
      return fragment;
    }
    const {type, subtype, preview, className, description} = object;
    const formatter = new RemoteObjectPreviewFormatter();
    if (preview && type === 'object' && subtype !== 'node' && subtype !== 'trustedtype') {
      formatter.appendObjectPreview(fragment, preview, false);
    } else {
      const text = trimEndWithMaxLength(description ?? '', MAX_DESCRIPTION_LENGTH);
      fragment.append(formatter.renderPropertyPreview(type, subtype, className, text));
    }
    return fragment;
  }
}

/** This is also true for "{a}, {b}" without its first and last brace. */
function closesMoreThanItOpens(text: string): boolean {
  let depth = 0;
  for (const character of text) {
    if (character === '{') {
      depth++;
    } else if (character === '}' && --depth < 0) {
      return true;
    }
  }
  return false;
}

function parses(code: string): boolean {
  try {
    parse(code, {ecmaVersion: 2022, allowAwaitOutsideFunction: true, allowReturnOutsideFunction: true});
    return true;
  } catch {
    return false;
  }
}
