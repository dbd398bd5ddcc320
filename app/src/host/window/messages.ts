import type {MessageBoxOptions} from '../ShellHost.ts';

/** A menu in the form that the window's page draws. */
export interface DrawnMenu {
  label: string;
  items: DrawnItem[];
}

export interface DrawnItem {
  /** Missing for a separator. */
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

export type DrawnBox = Required<Omit<MessageBoxOptions, 'detail' | 'askedAt'>> & {
  id: number;
  detail?: string;
  isUnasked: boolean;
};

/** Messages from the program to the window's own page. */
export type ToWindow =
  | {type: 'menus'; menus: DrawnMenu[]}
  | {type: 'title'; title: string}
  | {type: 'background'; color: string}
  | {type: 'dark'; isDark: boolean; isChosen: boolean; isMainTheme: boolean}
  /** A key that the page in the frame didn't use, or any key while a menu is open. */
  | {type: 'key'; key: Key}
  /** The page in the frame has lost the focus, maybe to another window. */
  | {type: 'blur'}
  | {type: 'crashed'}
  | {type: 'zoom'; change: 'in' | 'out' | 'reset'}
  | {type: 'box'; box: DrawnBox};

/** Messages from the window's own page to the program. */
export type FromWindow =
  | {type: 'ready'}
  | {type: 'resized'; width: number; height: number}
  | {type: 'menu'; isOpen: boolean}
  | {type: 'item'; id: number}
  | {type: 'answer'; id: number; button: number};

/** Messages of `watchPage` about the page in the frame. */
export type FromPage =
  | {type: 'title'; title: string}
  /** The theme is either chosen by the user or that of the system. */
  | {type: 'dark'; isDark: boolean; isChosen: boolean}
  | {type: 'key'; key: Key}
  | {type: 'blur'}
  | {type: 'open'; url: string};
