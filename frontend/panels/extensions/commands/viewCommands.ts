/*
 * Creates and changes the panels, buttons and sidebar panes of extensions, and lets extensions
 * reveal things, handle links, forward keys and subscribe to topics. Panels, buttons and panes are
 * stored under the ids that the extensions chose, and later commands get them back through find,
 * which also checks their kind. Paths of pages and icons pass through expandResourcePath, so that
 * only an extension's own resources are shown. Events flow the other way: through the server's
 * signals for views, and over the extension's port for opened links.
 */
import {reveal} from '#core/common/registration/Revealer.ts';
import {ResourceTreeModel} from '#core/sdk/page/ResourceTreeModel.ts';
import {ExtensionStatus, type StatusRecord} from '#models/extensions/ExtensionStatus.ts';
import type {ForwardedKey} from '#models/extensions/protocol.ts';
import {RecorderPluginManager} from '#models/extensions/RecorderPluginManager.ts';
import {NetworkLog} from '#models/logs/NetworkLog.ts';
import {WorkspaceImpl} from '#models/workspace/WorkspaceImpl.ts';
import {RevealableNetworkRequestFilter} from '#panels/network/forward/UIFilter.ts';
import {
  type LinkHandler,
  linkHandlers,
  registerLinkHandler,
  unregisterLinkHandler,
} from '#ui/legacy/components/utils/LinkHandlerSettingUI.ts';
import {InspectorView} from '#ui/legacy/views/InspectorView.ts';
import {ExtensionButton} from '../ExtensionButton.ts';
import {ExtensionPanel, ExtensionPanelView} from '../ExtensionPanel.ts';
import type {ExtensionServer} from '../ExtensionServer.ts';
import {ExtensionSidebarPane} from '../ExtensionSidebarPane.ts';
import {ExtensionBridge} from '../forward/ExtensionBridge.ts';
import {notifyPort} from '../Subscriptions.ts';
import {type Handlers, inspectorCommand} from './CommandHandler.ts';
import {makeResource} from './resourceCommands.ts';

type Names =
  | 'createPanel'
  | 'showPanel'
  | 'createToolbarButton'
  | 'updateButton'
  | 'createSidebarPane'
  | 'setSidebarContent'
  | 'setSidebarPage'
  | 'setSidebarHeight'
  | 'createRecorderView'
  | 'showRecorderView'
  | 'showNetworkPanel'
  | 'openResource'
  | 'setOpenResourceHandler'
  | 'setThemeChangeHandler'
  | '_forwardKeyboardEvent'
  | 'subscribe'
  | 'unsubscribe';

/** The URL of a path in the extension; nothing when it leads elsewhere. */
export function expandResourcePath(extensionOrigin: string, path: string): string | undefined {
  // The path is resolved first and compared afterwards, so "a/../b.html" gives b.html at the
  // extension's root, while an absolute URL of another site gives undefined. The slash at the end
  // of the prefix matters: without it, an origin that merely begins with the same text would pass.
  // A path that can't be parsed also gives undefined.
  const url = URL.parse(path, `${extensionOrigin}/`)?.href;
  return url?.startsWith(`${extensionOrigin}/`) ? url : undefined;
}

/** What extensions add to the interface, and show in it. */
export function viewCommands(server: ExtensionServer): Handlers<Names> {
  /** By the ids that the extensions have chosen. */
  const clientObjects = new Map<string, ExtensionPanelView | ExtensionButton | ExtensionSidebarPane>();

  const outsideExtension = (argument: string) =>
    ExtensionStatus.E_BADARG(argument, 'Resources paths cannot point to non-extension resources');
  const resolve = (path: string, port: MessagePort) => expandResourcePath(server.getExtensionOrigin(port), path);

  function find<T extends object>(objectClass: abstract new (...args: never[]) => T, id: string): T | StatusRecord {
    const object = clientObjects.get(id);
    // An id of the wrong kind counts as unknown: showPanel with the id of a button answers
    // E_NOTFOUND. Callers recognize the status by its 'code' property.
    return object instanceof objectClass ? object : ExtensionStatus.E_NOTFOUND(id);
  }

  return {
    createPanel: inspectorCommand(({id, title, page}, port) => {
      // A second panel with the same title would get the same id and share the first one's tab.
      const name = (server.getExtensionOrigin(port) + title).replace(/\s|:\d+/g, '');
      const inspectorView = InspectorView.instance();
      // Since whitespace is dropped from the name, the titles "My Tab" and "MyTab" of one
      // extension collide here. The checks come before anything is created, so a refused command
      // leaves nothing behind.
      if (clientObjects.has(id) || inspectorView.hasPanel(id) || inspectorView.hasPanel(name)) {
        return ExtensionStatus.E_EXISTS(id);
      }
      const url = resolve(page, port);
      if (!url) {
        return outsideExtension('page');
      }
      const view = new ExtensionPanelView(name, title, new ExtensionPanel(server, name, id, url));
      // Later commands find the panel by the extension's id, while the view itself was given the
      // name made from origin and title.
      clientObjects.set(id, view);
      inspectorView.addPanel(view);
      return ExtensionStatus.OK();
    }),

    showPanel: inspectorCommand(async ({id}) => {
      const view = find(ExtensionPanelView, id);
      if ('code' in view) {
        return view;
      }
      await view.revealView();
      return ExtensionStatus.OK();
    }),

    createToolbarButton: inspectorCommand(async ({panel, id, icon, tooltip, disabled}, port) => {
      const view = find(ExtensionPanelView, panel);
      if ('code' in view) {
        return view;
      }
      const iconURL = resolve(icon ?? '', port);
      if (!iconURL) {
        return outsideExtension('icon');
      }
      const button = new ExtensionButton(server, id, iconURL, tooltip, disabled);
      // The button is stored before the wait for the panel's widget, so that an updateButton
      // arriving in the meantime already finds it.
      clientObjects.set(id, button);
      (await view.widget()).addToolbarItem(button.toolbarButton());
      return ExtensionStatus.OK();
    }),

    updateButton: inspectorCommand(({id, icon, tooltip, disabled}, port) => {
      const button = find(ExtensionButton, id);
      if ('code' in button) {
        return button;
      }
      const iconURL = icon && resolve(icon, port);
      // A missing icon is fine and is passed on as it is. Only an icon that was given and leads
      // out of the extension is refused.
      if (icon && !iconURL) {
        return outsideExtension('icon');
      }
      button.update(iconURL, tooltip, disabled);
      return ExtensionStatus.OK();
    }),

    createSidebarPane: inspectorCommand(({id, panel, title}) => {
      const pane = new ExtensionSidebarPane(server, panel, title, id);
      clientObjects.set(id, pane);
      ExtensionBridge.instance().addSidebarPane(pane);
      return ExtensionStatus.OK();
    }),

    setSidebarContent: inspectorCommand(({id, rootTitle, expression, evaluateOptions, evaluateOnPage}, port) => {
      const pane = find(ExtensionSidebarPane, id);
      if ('code' in pane) {
        return pane;
      }
      // The expression has two meanings. With evaluateOnPage it is source text to evaluate on
      // behalf of the extension's origin, otherwise it is itself the object to show.
      return evaluateOnPage
        ? pane.setExpression(String(expression), rootTitle, evaluateOptions, server.getExtensionOrigin(port))
        : pane.setObject(expression, rootTitle);
    }),

    setSidebarPage: inspectorCommand(({id, page}, port) => {
      const pane = find(ExtensionSidebarPane, id);
      if ('code' in pane) {
        return pane;
      }
      const url = resolve(page, port);
      if (!url) {
        return outsideExtension('page');
      }
      pane.setPage(url);
      // Success has no answer here, whereas a wrong id or page is answered with a status.
      return undefined;
    }),

    setSidebarHeight: inspectorCommand(({id, height}) => {
      const pane = find(ExtensionSidebarPane, id);
      if ('code' in pane) {
        return pane;
      }
      pane.setHeight(height);
      return ExtensionStatus.OK();
    }),

    createRecorderView: inspectorCommand(({id, title, pagePath}, port) => {
      if (clientObjects.has(id)) {
        return ExtensionStatus.E_EXISTS(id);
      }
      const url = resolve(pagePath, port);
      if (!url) {
        return outsideExtension('pagePath');
      }
      RecorderPluginManager.instance().registerView({
        id,
        title,
        pagePath: url,
        // These callbacks do for a Recorder view what ExtensionNotifierView does for others: they
        // report by id alone, without a frame index.
        onShown: () => server.notifyViewShown(id),
        onHidden: () => server.notifyViewHidden(id),
      });
      return ExtensionStatus.OK();
    }),

    showRecorderView: inspectorCommand(({id}) => {
      RecorderPluginManager.instance().showView(id);
      return ExtensionStatus.OK();
    }),

    showNetworkPanel: inspectorCommand(async ({filter}) => {
      await reveal(new RevealableNetworkRequestFilter(filter));
      return ExtensionStatus.OK();
    }),

    openResource: inspectorCommand(async ({url, lineNumber, columnNumber}) => {
      const target =
        WorkspaceImpl.instance()
          .uiSourceCodeForURL(url)
          ?.uiLocation(lineNumber ?? 0, columnNumber) ??
        ResourceTreeModel.resourceForURL(url) ??
        NetworkLog.instance().requestForURL(url);
      if (!target) {
        return ExtensionStatus.E_NOTFOUND(url);
      }
      await reveal(target);
      return ExtensionStatus.OK();
    }),

    setOpenResourceHandler: inspectorCommand(({handlerPresent}, port) => {
      const {name} = server.registeredExtension(port);
      if (handlerPresent) {
        const handler: LinkHandler = (contentProvider, lineNumber) =>
          notifyPort(port, 'open-resource', [makeResource(contentProvider), lineNumber]);
        // Handlers are registered by the extension's name, so pages of the same extension share
        // one entry.
        registerLinkHandler(name, handler);
        // Without the page, links would do nothing. Keep the handler if another page has replaced it.
        port.addEventListener('close', () => {
          // If page A registers a handler, page B replaces it and A then closes, the entry holds
          // B's handler and stays. Removing by name alone would take B's away.
          if (linkHandlers.get(name) === handler) {
            unregisterLinkHandler(name);
          }
        });
      } else {
        unregisterLinkHandler(name);
      }
    }),

    setThemeChangeHandler: inspectorCommand(({handlerPresent}, port) => {
      server.setThemeChangeHandler(port, handlerPresent);
    }),

    _forwardKeyboardEvent: inspectorCommand(({entries}) => {
      entries.forEach(dispatchKey);
    }),

    subscribe: inspectorCommand(({type}, port) => {
      // The subscriber is the port and not the extension, so each page subscribes for itself and
      // has to unsubscribe through the same port.
      server.subscriptions.subscribe(type, port);
    }),

    unsubscribe: inspectorCommand(({type}, port) => {
      server.subscriptions.unsubscribe(type, port);
    }),
  };
}

const ESCAPE = 27;

/** So that the inspector's shortcuts work while an extension's page has the focus. */
function dispatchKey({eventType, ...entry}: ForwardedKey): void {
  // The last two properties come after the forwarded ones, so an entry can't override them.
  const event = new KeyboardEvent(eventType, {...entry, bubbles: true, cancelable: true});
  // The event's own keyCode is read-only, so the code travels in an extra property. If it is
  // missing or 0, Escape gets 27 and any other key 0.
  Object.assign(event, {__keyCode: entry.keyCode || (entry.key === 'Escape' ? ESCAPE : 0)});
  // The event starts at the document, so listeners there and on the window receive it, but no
  // element inside the document does.
  document.dispatchEvent(event);
}
