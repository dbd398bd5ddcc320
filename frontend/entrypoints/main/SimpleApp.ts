import type {App} from '#core/common/App.ts';
import type {AppProvider} from '#core/common/AppProvider.ts';
import {InspectorView} from '#ui/legacy/InspectorView.ts';
import {RootView} from '#ui/legacy/RootView.ts';

/** The main view alone, filling the page. */
export class SimpleApp implements App {
  presentUI(document: Document): void {
    const rootView = new RootView();
    InspectorView.instance().show(rootView.element);
    rootView.attachToDocument(document);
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
