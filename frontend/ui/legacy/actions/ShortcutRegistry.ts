/*
 * Matches key presses against the key bindings and runs the actions bound to them.
 * registerBindings merges the stored shortcuts of the user with the bindings of the registered
 * actions into a tree of key sequences and a list by action id, and it runs again when one of the
 * two settings changes. Each press ends up in handleKey, which drops what doesn't concern it,
 * consumes the event, and either continues a waiting chord, starts one or runs actions through
 * #runActions. The waiting chord is state shared by all presses, also those from listeners on
 * single elements.
 */
import type {Setting} from '#core/common/settings/Settings.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as Platform from '#core/host/Platform.ts';
import {userMetrics} from '#core/host/UserMetrics.ts';
import {deepActiveElement} from '#core/platform/DOMUtilities.ts';
import {Multimap} from '#core/platform/MapUtilities.ts';
import {isEditing} from '#ui/legacy/dom/ElementHelpers.ts';
import {holdKeys} from '#ui/legacy/dom/holdKeys.ts';
import {
  DefaultShortcutSetting,
  KeyboardShortcut,
  type KeyDescriptor,
  Modifiers,
  type StoredShortcut,
  Type,
} from '#ui/legacy/dom/KeyboardShortcut.ts';
import {Tooltip} from '#ui/legacy/dom/Tooltip.ts';
import {isText, resumeTyping} from '#ui/legacy/dom/typing.ts';
import {Dialog} from '#ui/legacy/overlays/Dialog.ts';
import {Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {type Action, getRegisteredActionExtensions, type KeyBinding} from './ActionRegistration.ts';
import type {ActionRegistry} from './ActionRegistry.ts';
import {Context} from './Context.ts';

/** How long the first key of a chord waits for the next one. */
export const KeyTimeout = 1000;

/** The actions whose keys the host is told, so that it can pass them on while the inspected page has the focus. */
export const ForwardedActions: ReadonlySet<string> = new Set([
  'main.toggle-dock',
  'debugger.toggle-breakpoints-active',
  'debugger.toggle-pause',
  'quick-open.show-command-menu',
  'console.toggle',
]);

/** The flavor that is set while a key which the host passed on is handled. */
export class ForwardedShortcut {
  /**
   * One shared object, so setting it again while it is set is no change for Context.
   */
  static readonly instance = new ForwardedShortcut();
}

/** By action id, what a view does itself instead of the action; resolves to whether it handled the key. */
export type ShortcutHandlers = Readonly<Record<string, () => Promise<boolean>>>;

let registryInstance: ShortcutRegistry | null = null;

/** Knows the keys of every action and runs the actions of each key press. */
export class ShortcutRegistry {
  readonly #actionRegistry: ActionRegistry;
  /**
   * Filled with the user's shortcuts before those of the actions; the first of an action gives its
   * title.
   */
  readonly #actionToShortcut = new Multimap<string, KeyboardShortcut>();
  /**
   * The root, with depth 0. Its children are the first keys of all sequences.
   */
  readonly #keyMap = new ShortcutTreeNode(0, 0);
  /** The node of the keys pressed so far while a chord waits for its next key. */
  #activePrefixKey: ShortcutTreeNode | null = null;
  /**
   * Set and cleared together with #activePrefixKey, so it is null exactly when no chord waits.
   */
  #activePrefixTimeout: number | null = null;
  /**
   * Runs the actions of the first key alone. It is read only while the timer is pending, so an old
   * value does no harm.
   */
  #consumePrefix: (() => Promise<boolean>) | null = null;
  readonly #actionsWithDefaultShortcut = new Set<string>();
  /**
   * Must be filled before the bindings of the actions are gone through, as these are checked
   * against it.
   */
  readonly #disabledDefaultShortcutsForAction = new Multimap<string, KeyboardShortcut>();
  readonly #keybindSetSetting: Setting<string>;
  readonly #userShortcutsSetting: Setting<StoredShortcut[]>;

  constructor(actionRegistry: ActionRegistry) {
    this.#actionRegistry = actionRegistry;
    this.#keybindSetSetting = moduleSetting('active-keybind-set') as Setting<string>;
    this.#keybindSetSetting.addChangeListener(({data}) => {
      userMetrics.keybindSetSettingChanged(data as string);
      this.registerBindings();
    });
    this.#userShortcutsSetting = moduleSetting('user-shortcuts') as Setting<StoredShortcut[]>;
    this.#userShortcutsSetting.addChangeListener(this.registerBindings, this);
    this.registerBindings();
    // Looks up the registry when a title is needed, so tooltips follow a replaced registry and
    // show no keys after removeInstance.
    Tooltip.setKeyTitlesProvider(id => registryInstance?.shortcutsForAction(id).map(key => key.title()) ?? []);
  }

  static instance(opts: {forceNew?: boolean | null; actionRegistry?: ActionRegistry | null} = {}): ShortcutRegistry {
    // The action registry is needed only when an instance is built; later calls can leave it out.
    if (!registryInstance || opts.forceNew) {
      if (!opts.actionRegistry) {
        throw new Error('Missing actionRegistry for shortcutRegistry');
      }
      registryInstance = new ShortcutRegistry(opts.actionRegistry);
    }
    return registryInstance;
  }

  static removeInstance(): void {
    registryInstance = null;
  }

  /** What to try for the key, in order. */
  applicableActions(key: number, handlers: ShortcutHandlers = {}): Action[] {
    // While a chord waits, only keys that continue it are found; otherwise the search starts at
    // the root.
    const node = (this.#activePrefixKey ?? this.#keyMap).getNode(key);
    const ids = node?.actions() ?? [];
    const actions = this.#actionRegistry.applicableActions(ids, Context.instance());
    // Actions that the view handles itself count even if their context doesn't apply now. The
    // check with hasAction skips ids that are bound but not registered as actions.
    for (const id of Object.keys(handlers)) {
      if (ids.includes(id) && this.#actionRegistry.hasAction(id)) {
        actions.push(this.#actionRegistry.getAction(id));
      }
    }
    return actions;
  }

  /** The user's own first, then the bindings of the action. */
  shortcutsForAction(actionId: string): KeyboardShortcut[] {
    return [...this.#actionToShortcut.get(actionId)];
  }

  shortcutTitleForAction(actionId: string): string | undefined {
    return this.shortcutsForAction(actionId)[0]?.title();
  }

  /**
   * Follows the keys from the root; a key without a node makes the result empty. For Ctrl+K it
   * gives the actions bound to just that key, not those of a longer chord such as Ctrl+K Ctrl+S.
   */
  actionsForDescriptors(descriptors: readonly KeyDescriptor[]): string[] {
    let node: ShortcutTreeNode | null = this.#keyMap;
    for (const {key} of descriptors) {
      node = node?.getNode(key) ?? null;
    }
    return node?.actions() ?? [];
  }

  /** The keys that do something anywhere now, or that begin a chord. */
  globalShortcutKeys(): number[] {
    // Looks at first keys only; the second key of a chord isn't listed for its part in the chord.
    return [...this.#keyMap.chords().values()]
      .filter(
        node =>
          node.hasChords() || this.#actionRegistry.applicableActions(node.actions(), Context.instance()).length > 0,
      )
      .map(node => node.key());
  }

  actionHasDefaultShortcut(actionId: string): boolean {
    return this.#actionsWithDefaultShortcut.has(actionId);
  }

  disabledDefaultsForAction(actionId: string): Set<KeyboardShortcut> {
    return this.#disabledDefaultShortcutsForAction.get(actionId);
  }

  // Key presses

  /** Handles some actions inside the element only. Returns the listener, to remove it later. */
  addShortcutListener(element: Element, handlers: ShortcutHandlers): (event: KeyboardEvent) => void {
    const listener = this.getShortcutListener(handlers);
    element.addEventListener('keydown', listener as EventListener);
    return listener;
  }

  /**
   * Puts the keys that the handled actions have at this moment into a small tree, so that the
   * listener reacts to nothing else.
   */
  getShortcutListener(handlers: ShortcutHandlers): (event: KeyboardEvent) => void {
    const ownKeys = new ShortcutTreeNode(0, 0);
    for (const shortcut of Object.keys(handlers).flatMap(id => this.shortcutsForAction(id))) {
      ownKeys.addKeyMapping(
        shortcut.descriptors.map(({key}) => key),
        shortcut.action,
      );
    }
    return event => {
      // When a chord waits, its first key must also begin a sequence of this view. If not, the
      // event is left to other listeners.
      const node = this.#activePrefixKey ? ownKeys.getNode(this.#activePrefixKey.key()) : ownKeys;
      if (node?.getNode(KeyboardShortcut.makeKeyFromEvent(event))) {
        void this.handleShortcut(event, handlers);
      }
    };
  }

  /** Whether the event was taken shows in its `defaultPrevented` as soon as this returns. */
  async handleShortcut(event: KeyboardEvent, handlers?: ShortcutHandlers): Promise<void> {
    await this.handleKey(KeyboardShortcut.makeKeyFromEvent(event), event.key, event, handlers);
  }

  async handleKey(
    key: number,
    domKey: string,
    event?: KeyboardEvent | null,
    handlers?: ShortcutHandlers,
  ): Promise<void> {
    // With handlers or a waiting chord, the key is taken even if it would type text or a dialog is
    // open. So the second key of a chord can be a plain letter.
    const isScoped = Boolean(handlers || this.#activePrefixKey);
    // Looked up from the root even while a chord waits, because the key may begin a new one.
    const keyNode = this.#keyMap.getNode(key);
    const isRelevant = this.applicableActions(key, handlers).length > 0 || keyNode?.hasChords();
    // A modifier pressed alone ends here and leaves a waiting chord as it is. Keys without an
    // event, such as those from the host, skip the text check.
    if (!isRelevant || KeyboardShortcut.isModifier(key) || (!isScoped && event && isTextInput(key, domKey))) {
      return;
    }
    // Has to come before the first await, as the browser looks at the event as soon as its
    // listeners have returned.
    event?.consume(true);
    if (!isScoped && Dialog.hasInstance()) {
      resumeTyping();
      return;
    }

    if (this.#activePrefixTimeout !== null) {
      // Otherwise the action of the first key would run as well once the time is up.
      window.clearTimeout(this.#activePrefixTimeout);
      // Kept in a local variable, since a chord started during the wait below replaces the field.
      const consumePrefix = this.#consumePrefix;
      // Started before the prefix is cleared, because #runActions looks up its actions at once and
      // needs the prefix to find those of the chord.
      const running = this.#runActions(key, event, handlers);
      // Cleared before waiting, because keys pressed meanwhile may start another chord.
      this.#clearPrefix();
      if (await running) {
        return;
      }
      // The chord came to nothing, so the first key gets its own actions now and the current key
      // is then treated as a first key. With Ctrl+K and Ctrl+K Ctrl+S bound, a second Ctrl+K runs
      // the action of the first and starts waiting anew.
      await consumePrefix?.();
    }
    if (keyNode?.hasChords()) {
      this.#activePrefixKey = keyNode;
      const consumePrefix = () => this.#runActions(key, event, handlers);
      this.#consumePrefix = consumePrefix;
      this.#activePrefixTimeout = window.setTimeout(() => {
        // Cleared first, because the actions of the key itself are found from the root and not
        // below its own node.
        this.#clearPrefix();
        void consumePrefix();
      }, KeyTimeout);
    } else {
      await this.#runActions(key, event, handlers);
    }
  }

  #clearPrefix(): void {
    this.#activePrefixKey = null;
    this.#activePrefixTimeout = null;
  }

  async #runActions(key: number, event?: KeyboardEvent | null, handlers?: ShortcutHandlers): Promise<boolean> {
    // Of two views with an action for the same key, the one that has the focus is meant.
    const actions = this.applicableActions(key, handlers);
    // Actions of the focused view move to the front, as 1 - 0 is positive for them. The sort is
    // stable, so the rest keep the order of the action registry.
    actions.sort((a, b) => Number(isOfFocusedView(b)) - Number(isOfFocusedView(a)));
    for (const action of actions) {
      const id = action.id();
      if (event) {
        void VisualLogging.logKeyDown(null, event, id);
      }
      // With handlers, only these are called, never the action itself. An action without a handler
      // gives undefined, which counts as not handled, and the loop goes on.
      const handled = await (handlers ? handlers[id]?.() : executeWhileTyping(action));
      if (handled) {
        userMetrics.keyboardShortcutFired(id);
        return true;
      }
    }
    return false;
  }

  // Bindings

  registerUserShortcut(shortcut: KeyboardShortcut): void {
    // Defaults count as known too. A suppressed default isn't in this list, so the same keys can
    // be stored as the user's own.
    const isKnown = this.shortcutsForAction(shortcut.action).some(known =>
      known.descriptorsMatch(shortcut.descriptors),
    );
    if (!isKnown) {
      this.addShortcutToSetting(shortcut);
    }
  }

  /** A binding that came with its action is not deleted but suppressed. */
  removeShortcut(shortcut: KeyboardShortcut): void {
    if (shortcut.type === Type.DEFAULT_SHORTCUT || shortcut.type === Type.KEYBIND_SET_SHORTCUT) {
      // Another window may have suppressed it meanwhile.
      if (!this.isDisabledDefault(shortcut.descriptors, shortcut.action)) {
        this.addShortcutToSetting(shortcut.changeType(Type.DISABLED_DEFAULT));
      }
    } else {
      // Also reached for an entry that suppresses a default; deleting it brings the default back.
      this.removeShortcutFromSetting(shortcut);
    }
  }

  addShortcutToSetting({descriptors, action, type}: KeyboardShortcut): void {
    const stored = {descriptors, action, type, keybindSets: {}};
    // Setting the value triggers registerBindings through the change listener. Damaged entries
    // were filtered out of the list and vanish with this write.
    this.#userShortcutsSetting.set([...this.#storedShortcuts(), stored]);
  }

  removeShortcutFromSetting(shortcut: KeyboardShortcut): void {
    const stored = this.#storedShortcuts();
    const index = stored.findIndex(item => shortcut.equals(KeyboardShortcut.createShortcutFromSettingObject(item)));
    // An unknown shortcut writes nothing, so no rebuild follows. Of several equal entries one is
    // removed.
    if (index >= 0) {
      this.#userShortcutsSetting.set(stored.toSpliced(index, 1));
    }
  }

  /** Stored data may be damaged. Anything but a list of shortcuts counts as empty. */
  #storedShortcuts(): StoredShortcut[] {
    const stored: unknown = this.#userShortcutsSetting.get();
    // Both fields are needed to build a shortcut. The `?.` lets a null item fail the test instead
    // of throwing.
    return Array.isArray(stored)
      ? stored.filter(item => typeof item?.action === 'string' && Array.isArray(item.descriptors))
      : [];
  }

  /**
   * Keeps the list by action and the tree by keys in step; both have to get every shortcut.
   */
  registerShortcut(shortcut: KeyboardShortcut): void {
    this.#actionToShortcut.set(shortcut.action, shortcut);
    this.#keyMap.addKeyMapping(
      shortcut.descriptors.map(({key}) => key),
      shortcut.action,
    );
  }

  isDisabledDefault(descriptors: readonly KeyDescriptor[], actionId: string): boolean {
    return [...this.disabledDefaultsForAction(actionId)].some(shortcut => shortcut.descriptorsMatch(descriptors));
  }

  /**
   * Starts from nothing each time. The stored shortcuts go first, for two reasons: suppressed
   * defaults must be known before the bindings of the actions are read, and the user's own are to
   * be listed ahead of them.
   */
  registerBindings(): void {
    this.#actionToShortcut.clear();
    this.#keyMap.clear();
    this.#disabledDefaultShortcutsForAction.clear();
    this.#actionsWithDefaultShortcut.clear();
    const forwardedKeys: {keyCode: number; modifiers: number}[] = [];
    const forward = (actionId: string, descriptors: readonly KeyDescriptor[]): void => {
      if (ForwardedActions.has(actionId)) {
        // Each key of a chord is sent by itself, so Ctrl+K Ctrl+P becomes two entries.
        forwardedKeys.push(...descriptors.map(({key}) => KeyboardShortcut.keyCodeAndModifiersFromKey(key)));
      }
    };

    for (const stored of this.#storedShortcuts()) {
      const shortcut = KeyboardShortcut.createShortcutFromSettingObject(stored);
      if (shortcut.type === Type.DISABLED_DEFAULT) {
        this.#disabledDefaultShortcutsForAction.set(shortcut.action, shortcut);
      } else {
        forward(shortcut.action, shortcut.descriptors);
        this.registerShortcut(shortcut);
      }
    }

    const keybindSet = this.#keybindSetSetting.get();
    for (const action of getRegisteredActionExtensions()) {
      const id = action.id();
      for (const binding of action.bindings() ?? []) {
        if (!bindingApplies(binding, keybindSet)) {
          continue;
        }
        // Keys of a chord are separated by white space: 'Ctrl+K Ctrl+S' gives two descriptors.
        const descriptors = binding.shortcut.split(/\s+/).map(KeyboardShortcut.makeDescriptorFromBindingShortcut);
        const {keybindSets} = binding;
        if (this.isDisabledDefault(descriptors, id)) {
          this.#actionsWithDefaultShortcut.add(id);
          continue;
        }
        forward(id, descriptors);
        if (!keybindSets || keybindSets.includes(DefaultShortcutSetting)) {
          this.#actionsWithDefaultShortcut.add(id);
        }
        this.registerShortcut(
          keybindSets
            ? new KeyboardShortcut(descriptors, id, Type.KEYBIND_SET_SHORTCUT, new Set(keybindSets))
            : new KeyboardShortcut(descriptors, id, Type.DEFAULT_SHORTCUT),
        );
      }
    }
    // Sent after both passes have added their keys, and also when the list is empty.
    InspectorFrontendHostInstance.setWhitelistedShortcuts(JSON.stringify(forwardedKeys));
  }
}

/**
 * A missing platform or set means no restriction. On Linux, 'windows,linux' applies and 'mac'
 * doesn't.
 */
function bindingApplies({platform, keybindSets}: KeyBinding, activeSet: string): boolean {
  return (
    (!platform || platform.split(',').includes(Platform.platform())) &&
    (!keybindSets || keybindSets.includes(activeSet))
  );
}

/** Whether the key belongs to the text that is being edited. */
function isTextInput(key: number, domKey: string): boolean {
  // F8 matches and is never text, while the letter F has no digit after it and goes on to the
  // checks below.
  if (!isEditing() || /^F\d|Control|Shift|Alt|Meta|Escape|Win|U\+001B$/.test(domKey)) {
    return false;
  }
  const {keyCode, modifiers} = KeyboardShortcut.keyCodeAndModifiersFromKey(key);
  const {Shift, Ctrl, Alt, Meta} = Modifiers;
  const [Y, Z] = [89, 90];
  const isWin = Platform.isWin();
  // A checkbox has nothing to undo.
  const isTextFocused = isText(deepActiveElement(document));
  // The keys for undo and redo belong to the text if one has the focus. Ctrl+Shift+Z isn't among
  // them on Windows; there it falls through to the last line, which leaves it to the shortcuts.
  if (Platform.isMac()) {
    if (keyCode === Z && (modifiers === Meta.value || modifiers === (Meta.value | Shift.value))) {
      return isTextFocused;
    }
  } else if (
    (modifiers === Ctrl.value && (keyCode === Y || keyCode === Z)) ||
    (modifiers === (Ctrl.value | Shift.value) && keyCode === Z && !isWin)
  ) {
    return isTextFocused;
  }
  if (modifiers & Ctrl.value && modifiers & Alt.value) {
    // On Windows these two together stand for AltGr, which types characters.
    return isWin;
  }
  // Shift alone still types, so Shift+B is text, but Ctrl+E is not.
  return !(modifiers & (Ctrl.value | Alt.value | Meta.value));
}

/** A step of key sequences: the actions of the keys pressed so far, and the keys that may follow. */
export class ShortcutTreeNode {
  readonly #key: number;
  /**
   * How many keys lead to this node, which is also the index of the next key in a sequence.
   */
  readonly #depth: number;
  #actions: string[] = [];
  #chords = new Map<number, ShortcutTreeNode>();

  constructor(key: number, depth = 0) {
    this.#key = key;
    this.#depth = depth;
  }

  addAction(actionId: string): void {
    this.#actions.push(actionId);
  }

  key(): number {
    return this.#key;
  }

  chords(): Map<number, ShortcutTreeNode> {
    return this.#chords;
  }

  hasChords(): boolean {
    return this.#chords.size > 0;
  }

  /**
   * Goes one level down per key and adds the action where the sequence ends. For [K, S] the root
   * makes or reuses the child K at depth 1, which does the same for S at depth 2, where the length
   * is reached. Ctrl+K alone and Ctrl+K Ctrl+S thus share the node K.
   */
  addKeyMapping(keys: readonly number[], actionId: string): void {
    if (keys.length < this.#depth) {
      return;
    }
    if (keys.length === this.#depth) {
      this.addAction(actionId);
      return;
    }
    const key = keys[this.#depth];
    let child = this.#chords.get(key);
    if (!child) {
      child = new ShortcutTreeNode(key, this.#depth + 1);
      this.#chords.set(key, child);
    }
    child.addKeyMapping(keys, actionId);
  }

  getNode(key: number): ShortcutTreeNode | null {
    return this.#chords.get(key) ?? null;
  }

  /**
   * Gives out the inner array, not a copy, so callers must not change it.
   */
  actions(): string[] {
    return this.#actions;
  }

  /**
   * New containers replace the old ones, so an array given out earlier stays as it was.
   */
  clear(): void {
    this.#actions = [];
    this.#chords = new Map();
  }
}

/** What is typed until a text field has opened would otherwise change another text, or be a shortcut of the panel. */
async function executeWhileTyping(action: Action): Promise<boolean> {
  // The argument of `finally` is evaluated right after execute has been called, so keys are held
  // from then on. What holdKeys returns is called once the action has ended, even if it failed;
  // null adds no callback.
  return await action.execute().finally(action.opensTextField() ? holdKeys(document.documentElement, true) : null);
}

/**
 * False for an action without context types, and for flavors that aren't widgets, since these
 * can't have the focus.
 */
function isOfFocusedView(action: Action): boolean {
  const types = action.contextTypes() ?? [];
  return types.some(type => {
    const flavor = type && Context.instance().flavor(type);
    return flavor instanceof Widget && flavor.hasFocus();
  });
}
