/*
 * Takes the keys that the host reports as unhandled and feeds the pressed ones to
 * ShortcutRegistry, with a flavor in Context marking them as forwarded.
 */
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {Events} from '#core/host/InspectorFrontendHostAPI.ts';
import {KeyboardShortcut} from '#ui/legacy/dom/KeyboardShortcut.ts';
import {Context} from './Context.ts';
import {ForwardedShortcut, ShortcutRegistry} from './ShortcutRegistry.ts';

interface UnhandledKeyEvent {
  type: string;
  key: string;
  keyCode: number;
  modifiers: number;
}

/** Runs the shortcuts that the host passes on while the inspected page has the focus. The start-up makes one. */
export class ForwardedInputEventHandler {
  constructor() {
    InspectorFrontendHostInstance.events.addEventListener(Events.KeyEventUnhandled, this.onKeyEventUnhandled, this);
  }

  async onKeyEventUnhandled({data}: {data: UnhandledKeyEvent}): Promise<void> {
    const {type, key, keyCode, modifiers} = data;
    if (type !== 'keydown') {
      return;
    }
    const context = Context.instance();
    const registry = ShortcutRegistry.instance();
    // Set before the lookup, since actions that list ForwardedShortcut among their context types
    // can apply because of it.
    context.setFlavor(ForwardedShortcut, ForwardedShortcut.instance);
    // No DOM event goes along, so the check for text input is skipped and nothing is consumed.
    await registry.handleKey(KeyboardShortcut.makeKey(keyCode, modifiers), key);
    context.setFlavor(ForwardedShortcut, null);
  }
}
