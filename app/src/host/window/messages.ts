import type {MessageBoxOptions} from '../ShellHost.ts';

/** A menu as the window's frame draws it. */
export interface DrawnMenu {
  label: string;
  items: DrawnItem[];
}

export interface DrawnItem {
  /** Absent for a line between items. */
  id?: number;
  label: string;
  accelerator?: string;
  enabled: boolean;
  isRadio: boolean;
  checked: boolean;
}

export interface Key {
  key: string;
  code: string;
  ctrlKey: boolean;
  shiftKey: boolean;
  altKey: boolean;
  metaKey: boolean;
}

export type DrawnBox = Required<Omit<MessageBoxOptions, 'detail'>> & {id: number; detail?: string};

/** What the program tells the window around a page. */
export type ToWindow =
  | {type: 'menus'; menus: DrawnMenu[]}
  | {type: 'title'; title: string}
  | {type: 'background'; color: string}
  | {type: 'dark'; isDark: boolean}
  /** A key that the page didn't use, or any key while a menu is open. */
  | {type: 'key'; key: Key}
  /** The page has lost the focus, maybe to another window. */
  | {type: 'blur'}
  | {type: 'zoom'; change: 'in' | 'out' | 'reset'}
  | {type: 'box'; box: DrawnBox};

/** What the window around a page tells the program. */
export type FromWindow =
  | {type: 'ready'; width: number; height: number}
  | {type: 'resized'; width: number; height: number}
  | {type: 'menu'; isOpen: boolean}
  | {type: 'item'; id: number}
  | {type: 'answer'; id: number; button: number};

/** What is seen of a page from outside. */
export type FromPage =
  | {type: 'title'; title: string}
  | {type: 'dark'; isDark: boolean}
  | {type: 'key'; key: Key}
  | {type: 'blur'}
  | {type: 'open'; url: string};
