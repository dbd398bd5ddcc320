import {NetworkProject} from '#models/bindings/NetworkProject.ts';
import type {UISourceCode} from '#models/workspace/UISourceCode.ts';

const PREFIX = '(function (exports, require, module, __filename, __dirname) { ';
const SUFFIX = '\n});';
const SHEBANG = '#!/usr/bin/env node';

const isWrapped = (text: string): boolean => text.startsWith(PREFIX) && text.endsWith(SUFFIX);

export function belongsToNodeTarget(networkFile: UISourceCode): boolean {
  return NetworkProject.targetForUISourceCode(networkFile)?.type() === 'node';
}

/**
 * Converts new content to the form that the given file needs. Some versions of Node wrap modules in a function and
 * remove the shebang, while the file on disk has the shebang and no wrapper.
 */
export function rewrapNodeJSContent(uiSourceCode: UISourceCode, currentContent: string, newContent: string): string {
  if (uiSourceCode.project().type() === 'filesystem') {
    const content = isWrapped(newContent) ? newContent.slice(PREFIX.length, -SUFFIX.length) : newContent;
    return currentContent.startsWith(SHEBANG) && !content.startsWith(SHEBANG) ? SHEBANG + content : content;
  }
  const dropsShebang = newContent.startsWith(SHEBANG) && !currentContent.startsWith(SHEBANG);
  const content = dropsShebang ? newContent.slice(SHEBANG.length) : newContent;
  return isWrapped(currentContent) ? PREFIX + content + SUFFIX : content;
}
