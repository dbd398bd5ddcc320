import {RuntimeModel} from '#core/sdk/ids.ts';
import type {ResourceTreeFrame} from './ResourceTreeFrame.ts';

/** Scripts and style sheets without a charset have that of their document. Null if the page doesn't tell. */
export async function documentCharset(frame: ResourceTreeFrame): Promise<string | null> {
  const contexts = frame.resourceTreeModel().target().model(RuntimeModel)?.executionContexts() ?? [];
  const context = contexts.find(({frameId, isDefault}) => isDefault && frameId === frame.id);
  const options = {expression: 'document.characterSet', returnByValue: true, throwOnSideEffect: true, silent: true};
  const result = await context?.evaluateGlobal(options, false, false);
  return result && 'object' in result && typeof result.object.value === 'string' ? result.object.value : null;
}
