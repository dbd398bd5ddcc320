import {afterEach, describe, expect, it} from 'vitest';
import {userEvent} from 'vitest/browser';
import {moduleSetting} from '#core/common/Settings.ts';
import {ConsoleMessage, type ConsoleMessageDetails} from '#core/sdk/ConsoleMessage.ts';
import {showConsole} from '#testing/consoleView.ts';

type Shown = Awaited<ReturnType<typeof showConsole>>;

afterEach(() => document.body.replaceChildren());

const frame = () => new Promise(requestAnimationFrame);

/** The texts of the shown rows, each with its repeats: "hello ×2". */
async function rows({view}: Shown): Promise<string[]> {
  await frame();
  await frame();
  return Array.from({length: view.itemCount()}, (_, index) => {
    const row = view.itemElement(index)!;
    const text = row.toMessageTextString();
    return row.repeatCount() > 1 ? `${text} ×${row.repeatCount()}` : text;
  });
}

describe('rows', () => {
  it('stand in the order of their times, equal ones in the order in which they came', async () => {
    const shown = await showConsole();
    shown.log('b', {timestamp: 20});
    shown.log('c', {timestamp: 30});
    shown.log('a', {timestamp: 10});
    shown.log('b2', {timestamp: 20});
    expect(await rows(shown)).toEqual(['a', 'b', 'b2', 'c']);
  });
});
