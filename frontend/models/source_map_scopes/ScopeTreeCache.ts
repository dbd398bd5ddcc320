import {getWithDefault} from '#core/platform/MapUtilities.ts';
import type {Script} from '#core/sdk/debugger/Script.ts';
import type {ScopeTreeNode} from '#models/formatter/FormatterActions.ts';
import {formatterWorkerPool} from '#models/formatter/FormatterWorkerPool.ts';
import {ContentData} from '#models/text_utils/ContentData.ts';

const scopeTrees = new WeakMap<Script, Promise<ScopeTreeNode | null>>();

/** Computed once for each script, in a worker. Null if the script's text can't be loaded or parsed. */
export function scopeTreeForScript(script: Script): Promise<ScopeTreeNode | null> {
  return getWithDefault(scopeTrees, script, async () => {
    const content = await script.requestContentData();
    return ContentData.isError(content) || !content.isTextContent
      ? null
      : formatterWorkerPool().javaScriptScopeTree(content.text, script.isModule ? 'module' : 'script');
  });
}
