/*
 * Presents the inspector view inside a fresh root view. The provider is shared, but it makes a new
 * app on each call.
 */
import type {App} from '#core/common/registration/App.ts';
import type {AppProvider} from '#core/common/registration/AppProvider.ts';
import {InspectorView} from '#ui/legacy/views/InspectorView.ts';
import {RootView} from '#ui/legacy/widget/RootView.ts';

/** The main view alone, filling the page. */
export class SimpleApp implements App {
  presentUI(document: Document): void {
    const rootView = new RootView();
    InspectorView.instance().show(rootView.element);
    rootView.attachToDocument(document);
    // Focus comes last, because an element that is not yet part of the document cannot take it.
    rootView.focus();
  }
}

let providerInstance: SimpleAppProvider | undefined;

export class SimpleAppProvider implements AppProvider {
  static instance({forceNew = false}: {forceNew?: boolean} = {}): SimpleAppProvider {
    if (!providerInstance || forceNew) {
      providerInstance = new SimpleAppProvider();
    }
    return providerInstance;
  }

  createApp(): App {
    return new SimpleApp();
  }
}
