/*
 * Fills a context menu from the address of a file or request: opening it in a new tab, passing the
 * content to a link handler, and copying the address or the name. Without an address nothing is
 * added. A file: address gets no item for a new tab, and a network request gets none for copying
 * here.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {NetworkRequest} from '#core/sdk/network/NetworkRequest.ts';
import type {Resource} from '#core/sdk/page/Resource.ts';
import {UISourceCode} from '#models/workspace/UISourceCode.ts';
import {copyFileNameLabel, copyLinkAddressLabel, openLinkExternallyLabel} from '#ui/legacy/dom/Labels.ts';
import type {ContextMenu, Provider} from '#ui/legacy/menus/ContextMenu.ts';
import {linkHandlers} from './LinkHandlerSettingUI.ts';
import {openUsingLabel} from './linkActions.ts';

type Provided = UISourceCode | Resource | NetworkRequest;

/** Adds to the menu of a file or a request what can be done with its address. */
export class ContentProviderContextMenuProvider implements Provider<Provided> {
  appendApplicableItems(_event: Event, contextMenu: ContextMenu, contentProvider: Provided): void {
    const url = contentProvider.contentURL();
    if (!url) {
      return;
    }
    const host = InspectorFrontendHostInstance;
    const revealSection = contextMenu.revealSection();
    if (!ParsedURL.schemeIs(url, 'file:')) {
      // A formatted view has its file's address with this at the end.
      const openInNewTab = () => host.openInNewTab(url.replace(/:formatted$/, ''));
      revealSection.appendItem(openLinkExternallyLabel(), openInNewTab, {jslogContext: 'open-in-new-tab'});
    }
    // The handlers are read whenever a menu is built, so later changes to them show up in the next
    // menu.
    for (const [title, handler] of linkHandlers) {
      revealSection.appendItem(openUsingLabel(title), () => handler(contentProvider, 0), {jslogContext: 'open-using'});
    }
    if (contentProvider instanceof NetworkRequest) {
      return;
    }
    // Requests have returned above, so what isn't a `UISourceCode` is a `Resource`, where
    // `displayName` is a property and not a method.
    const name = contentProvider instanceof UISourceCode ? contentProvider.displayName() : contentProvider.displayName;
    // The address is copied unchanged; only opening it strips the ending for formatted views.
    contextMenu
      .clipboardSection()
      .appendItem(copyLinkAddressLabel(), () => void host.copyText(url), {jslogContext: 'copy-link-address'});
    contextMenu
      .clipboardSection()
      .appendItem(copyFileNameLabel(), () => void host.copyText(name), {jslogContext: 'copy-file-name'});
  }
}
