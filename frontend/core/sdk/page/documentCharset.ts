import {RuntimeModel} from '#core/sdk/ids.ts';
import {readAsUtf8} from '#core/sdk/network/readAsUtf8.ts';
import type {ResourceTreeFrame} from './ResourceTreeFrame.ts';

/** Scripts and style sheets without a charset have that of their document. Null if the page doesn't tell. */
export async function documentCharset(frame: ResourceTreeFrame): Promise<string | null> {
  const contexts = frame.resourceTreeModel().target().model(RuntimeModel)?.executionContexts() ?? [];
  const context = contexts.find(({frameId, isDefault}) => isDefault && frameId === frame.id);
  const options = {expression: 'document.characterSet', returnByValue: true, throwOnSideEffect: true, silent: true};
  const result = await context?.evaluateGlobal(options, false, false);
  return result && 'object' in result && typeof result.object.value === 'string' ? result.object.value : null;
}

/**
 * Whether the browser reports each byte of a sheet as a character, although the page has read it as UTF-8. In a document
 * with another charset, the characters that seem to be misread are those that the page really has. So are those of a text
 * that was encoded twice, but then it has more bytes than characters.
 */
export async function isReportedAsBytes(text: string, frame: ResourceTreeFrame | null, url: string): Promise<boolean> {
  const size = frame?.resourceForURL(url)?.contentSize() ?? 0;
  return (
    text.length >= size &&
    readAsUtf8(text) !== text &&
    ((frame && (await documentCharset(frame))) ?? 'UTF-8') === 'UTF-8'
  );
}
