/*
 * Checks the code block in a real page: its heading, highlighting and read-only text, the
 * confirmation after copying, and the option without a button. Each case sets its properties on a
 * new block, attaches it and waits for the render before it looks into the shadow root.
 */
import {afterEach, beforeEach, expect, it, vi} from 'vitest';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {setUpPage} from '#testing/page.ts';
import * as RenderCoordinator from '../render_coordinator/render_coordinator.ts';
import {CodeBlock} from './CodeBlock.ts';

beforeEach(() => {
  setUpPage();
  document.body.replaceChildren();
});
// Restores the real timers and the spied clipboard function even if a case fails halfway.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

async function show(data: Partial<CodeBlock>): Promise<ShadowRoot> {
  // Goes through the setters in the order of the keys, before the block is attached.
  const block = Object.assign(new CodeBlock(), data);
  document.body.append(block);
  await RenderCoordinator.done();
  return block.shadowRoot!;
}

/**
 * Undefined where nothing matches, which is how the missing confirmation is recognized.
 */
const textOf = (root: ShadowRoot, selector: string) => root.querySelector(selector)?.textContent?.trim();

// One row sets the language before the code, so neither order may lose the highlighting. "python"
// has no highlighter of its own and falls back to HTML, yet still serves as the heading.
it.each<[Partial<CodeBlock>, string, string]>([
  [{code: 'let a', codeLang: 'js'}, 'js', 'token-keyword'],
  [{codeLang: 'css', code: 'a { color: red }', header: 'Styles'}, 'Styles', 'token-property'],
  [{code: '<b>', codeLang: 'python'}, 'python', 'token-tag'],
  [{code: '<b>'}, 'Code', 'token-tag'],
])('shows %j under the heading %j', async (data, heading, className) => {
  const root = await show(data);
  expect(textOf(root, '.heading-text')).toBe(heading);
  const editor = root.querySelector('rorezuvu-text-editor')!;
  expect(editor.state.doc.toString()).toBe(data.code);
  expect(editor.state.readOnly).toBe(true);
  // On a busy machine the editor goes on reading its text after it has been drawn.
  await expect.poll(() => editor.shadowRoot!.querySelector(`.${className}`)).not.toBe(null);
  expect(root.querySelector('.notice')).toBe(null);
});

it('copies its code, and says so until some time after the last click', async () => {
  const copyText = vi.spyOn(InspectorFrontendHostInstance, 'copyText').mockResolvedValue();
  const root = await show({code: 'a\n', timeout: 200, displayNotice: true});
  expect(textOf(root, '.notice')).toBe('Use code snippets with caution');
  // Frames go on, so that it renders.
  vi.useFakeTimers({toFake: ['setTimeout', 'clearTimeout']});
  const click = () => root.querySelector<HTMLElement>('rorezuvu-button')!.click();
  const confirmationAfter = async (time: number) => {
    vi.advanceTimersByTime(time);
    await RenderCoordinator.done();
    return textOf(root, '.copy-button-wrapper span');
  };
  click();
  expect(await confirmationAfter(199)).toBe('Copied to clipboard');
  // Starts the 200 ms again. 199 ms later, 398 after the first click, the message must still be
  // there; one more millisecond ends it.
  click();
  expect(await confirmationAfter(199)).toBe('Copied to clipboard');
  expect(await confirmationAfter(1)).toBe(undefined);
  // The trailing line break has to reach the clipboard too.
  expect(copyText.mock.calls).toEqual([['a\n'], ['a\n']]);
});

it('has no button where none is wanted', async () => {
  expect((await show({code: 'a', showCopyButton: false})).querySelector('rorezuvu-button')).toBe(null);
});
