import {setDark} from '../../colours.ts';
import {MenuBar} from './MenuBar.ts';
import {focusMessageBox, showMessageBox, turnToMessageBox} from './messageBox.ts';
import type {FromWindow, Key, ToWindow} from './messages.ts';

const globals = globalThis as typeof globalThis & {
  /** Sends to the program. Defined once the program controls this page. */
  tell?: (text: string) => void;
  receive?: (message: ToWindow) => void;
  copyText?: (text: string) => boolean;
};
const ZOOM_STEPS = [0.5, 0.67, 0.75, 0.8, 0.9, 1, 1.1, 1.25, 1.5, 1.75, 2, 2.5, 3];
const RESIZE_SETTLED_MS = 250;
/** Where the theme is stored that the user has chosen for the main window's page. `window.html` reads it. */
const THEME = 'theme';

const page = document.querySelector('iframe')!;
const menuBar = new MenuBar(document.querySelector('#menu-bar')!, tell);

function tell(message: FromWindow): void {
  globals.tell?.(JSON.stringify(message));
}

/** For the next start, when this window is shown before its page. */
function rememberTheme(isDark: boolean, isChosen: boolean): void {
  if (isChosen) {
    localStorage.setItem(THEME, isDark ? 'dark' : 'light');
  } else {
    localStorage.removeItem(THEME);
  }
}

/** Keys go to the page, but to a message box as long as one is open that was asked for. */
function focusPage(): void {
  if (!focusMessageBox()) {
    page.focus();
  }
}

/** Returns whether the key was used. */
function takeKey(key: Key): boolean {
  return menuBar.takeKey(key) || (key.key === 'F6' && turnToMessageBox());
}

/** Whether the browser would reload or close the window for this key: F5, Ctrl+R, Ctrl+W or Ctrl+F4, also with Shift. */
function endsWindow({key, code, ctrlKey, metaKey}: Key): boolean {
  return key === 'F5' || ((ctrlKey || metaKey) && [key, code].some(name => /^(r|w|KeyR|KeyW|F4)$/i.test(name)));
}

globals.receive = message => {
  switch (message.type) {
    case 'menus':
      menuBar.setMenus(message.menus);
      break;
    case 'title':
      document.title = message.title;
      break;
    case 'background':
      document.body.style.setProperty('--page-background', message.color);
      break;
    case 'dark':
      setDark(message.isDark);
      if (message.isMainTheme) {
        rememberTheme(message.isDark, message.isChosen);
      }
      break;
    case 'key':
      takeKey(message.key);
      break;
    case 'blur':
      menuBar.closeWithoutFocus();
      break;
    case 'crashed':
      // The dead page gets no keys until it is loaded again, so that the shortcuts work.
      page.inert = true;
      page.blur();
      break;
    case 'zoom':
      zoom(message.change);
      break;
    case 'box':
      if (!message.box.isUnasked) {
        menuBar.close();
      }
      showMessageBox(message.box, button => {
        tell({type: 'answer', id: message.box.id, button});
        focusPage();
      });
  }
};

/** The copy command works without the focus; the clipboard interface doesn't. */
globals.copyText = text => {
  const put = (event: ClipboardEvent) => {
    event.preventDefault();
    event.clipboardData!.setData('text/plain', text);
  };
  document.addEventListener('copy', put, {once: true});
  return document.execCommand('copy');
};

/** Zooms only the page in the frame, not the menu bar. */
function zoom(change: 'in' | 'out' | 'reset'): void {
  const factor = Number(page.style.zoom || 1);
  page.style.zoom = String(
    {
      in: ZOOM_STEPS.find(step => step > factor) ?? factor,
      out: ZOOM_STEPS.findLast(step => step < factor) ?? factor,
      reset: 1,
    }[change],
  );
}

// Comes before the message boxes, because an open menu takes all keys.
addEventListener(
  'keydown',
  event => {
    if (!document.querySelector('dialog:modal') && takeKey(event)) {
      event.stopPropagation();
      if (event.key !== '0') {
        event.preventDefault();
      }
    } else if (endsWindow(event)) {
      event.preventDefault();
    }
  },
  true,
);
addEventListener('wheel', event => event.ctrlKey && event.preventDefault(), {passive: false});
addEventListener('contextmenu', event => event.preventDefault());
for (const type of ['dragover', 'drop']) {
  addEventListener(type, event => event.preventDefault());
}
// Focuses the page at the start and whenever the window gets the focus again.
addEventListener('focus', () => {
  if (document.activeElement === document.body) {
    focusPage();
  }
});
// Pages take the focus while they load, also from a message box. It can only be taken back once it has moved.
addEventListener('blur', () => {
  setTimeout(() => {
    if (document.activeElement === page) {
      focusMessageBox();
    }
  });
});
page.focus();
page.addEventListener('load', () => {
  if (page.inert) {
    page.inert = false;
    focusPage();
  }
});

let resized: ReturnType<typeof setTimeout>;
addEventListener('resize', () => {
  clearTimeout(resized);
  resized = setTimeout(() => tell({type: 'resized', width: outerWidth, height: outerHeight}), RESIZE_SETTLED_MS);
});

tell({type: 'ready'});
