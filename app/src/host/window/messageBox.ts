import type {DrawnBox} from './messages.ts';

const SIGNS = {info: 'M8 7.2v4M8 4.8v.1', warning: 'M8 4.6v4M8 11.2v.1'};

/**
 * Shows a message box over the window. Its texts may come from apps, so they are never used as markup. One that nobody has
 * asked for lies in a corner and leaves the keys to the page until the user turns to it, by a click or F6.
 */
export function showMessageBox(box: DrawnBox, answer: (button: number) => void): void {
  const dialog = document.createElement('dialog');
  dialog.className = `message-box ${box.type}`;
  dialog.setAttribute('role', 'alertdialog');
  dialog.innerHTML = `
    <svg viewBox="0 0 16 16" aria-hidden="true"><circle cx="8" cy="8" r="6.5" /><path d="${SIGNS[box.type]}" /></svg>
    <h1></h1>
    <p class="message"></p>
    <p class="detail"></p>
    <div class="buttons"></div>`;
  const fill = (selector: string, text = '') => {
    const element = dialog.querySelector<HTMLElement>(selector)!;
    element.textContent = text;
    element.hidden = !text;
  };
  fill('h1', box.title);
  fill('.message', box.message);
  fill('.detail', box.detail);
  const buttons = box.buttons.map((label, index) => {
    const button = document.createElement('button');
    button.textContent = label;
    button.className = index === box.defaultId && box.defaultId !== box.cancelId ? 'primary' : '';
    button.classList.toggle('default', index === box.defaultId);
    button.addEventListener('click', () => close(index));
    return button;
  });
  dialog.querySelector('.buttons')!.append(...buttons);
  dialog.addEventListener('cancel', event => {
    event.preventDefault();
    close(box.cancelId);
  });
  if (box.isUnasked) {
    dialog.addEventListener('keydown', ({key}) => key === 'Escape' && close(box.cancelId));
    // The click may just have closed this box. Then it must not turn to another one.
    dialog.addEventListener('click', () => dialog.querySelector(':focus') || focusDefault(dialog));
    dialog.querySelector('.buttons')!.insertAdjacentHTML('afterbegin', '<small>按 F6 用键盘操作</small>');
  }
  // A click beside the buttons may select text, but must not take the keys from them.
  dialog.addEventListener('focusout', ({target}) => {
    setTimeout(() => {
      if (document.activeElement === dialog || document.activeElement === document.body) {
        (target as HTMLElement).focus();
      }
    });
  });
  const close = (index: number) => {
    dialog.remove();
    answer(index);
  };
  document.body.append(dialog);
  if (box.isUnasked) {
    dialog.open = true;
  } else {
    dialog.showModal();
    focusMessageBox();
  }
}

/** Gives the focus to the latest box that takes the keys. Returns false if there is none. */
export const focusMessageBox = (): boolean => focusLatest('.message-box:modal');

/** Turns to a box that nobody has asked for. Returns false if there is none. */
export const turnToMessageBox = (): boolean => focusLatest('.message-box:not(:modal)');

function focusLatest(selector: string): boolean {
  const box = [...document.querySelectorAll(selector)].at(-1);
  if (box) {
    focusDefault(box);
  }
  return box !== undefined;
}

const focusDefault = (box: Element) => box.querySelector<HTMLElement>('.default')?.focus();
