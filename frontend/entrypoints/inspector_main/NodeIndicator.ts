/*
 * Keeps a toolbar button in step with the list of available targets. Each AvailableTargetsChanged
 * event goes through one update method, which sets the icon's class and decides whether to reveal
 * the item, while a click asks the host to open the Node frontend. The item starts hidden, and
 * once shown it stays.
 */
import type {EventTargetEvent} from '#core/common/events/EventTarget.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import type {ToolbarItemProvider} from '#ui/legacy/toolbar/Toolbar.ts';
import {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import styles from './nodeIcon.css?inline';

const UIStrings = {
  openDedicatedTools: 'Open dedicated RorEzuvu for `Node.js`',
} as const;
const str_ = i18n.registerUIStrings('entrypoints/inspector_main/NodeIndicator', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

let indicatorInstance: NodeIndicator | undefined;

/** Appears once there is a Node.js process to debug, and opens the frontend for it. */
export class NodeIndicator implements ToolbarItemProvider {
  readonly #icon: HTMLElement;
  readonly #item: ToolbarItem;

  constructor() {
    const element = document.createElement('div');
    this.#icon = createShadowRootWithCoreStyles(element, {cssFile: styles}).createChild('div', 'node-icon');
    element.addEventListener('click', () => InspectorFrontendHostInstance.openNodeFrontend());
    this.#item = new ToolbarItem(element);
    this.#item.setTitle(i18nString(UIStrings.openDedicatedTools));
    this.#item.setVisible(false);
    TargetManager.instance().addEventListener('AvailableTargetsChanged', this.#update, this);
    // No event has come yet, so an empty list gives the icon its inactive class from the start.
    this.#update({data: []});
  }

  static instance({forceNew = false}: {forceNew?: boolean} = {}): NodeIndicator {
    if (!indicatorInstance || forceNew) {
      indicatorInstance = new NodeIndicator();
    }
    return indicatorInstance;
  }

  item(): ToolbarItem {
    return this.#item;
  }

  #update({data: targets}: Pick<EventTargetEvent<Protocol.Target.TargetInfo[]>, 'data'>): void {
    // A process that already has a debugger attached doesn't count: one attached node target and
    // one page give false, and a further unattached node target gives true.
    const isActive = targets.some(({type, attached}) => type === 'node' && !attached);
    this.#icon.classList.toggle('inactive', !isActive);
    // The built-in host has no window to open.
    if (isActive && !InspectorFrontendHostInstance.isHostedMode()) {
      // Nothing sets this back to false. When the last free process goes, the icon turns inactive
      // but the item keeps its place.
      this.#item.setVisible(true);
    }
  }
}
