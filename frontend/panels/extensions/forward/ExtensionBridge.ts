import {ObjectWrapper} from '#core/common/events/ObjectWrapper.ts';
import type {TextRange} from '#models/text_utils/TextRange.ts';
import type {View} from '#ui/legacy/views/View.ts';

export interface SidebarPane extends View {
  /** "elements" or "sources"; a pane for any other panel is never shown. */
  panelName(): string;
}

export interface EventTypes {
  SidebarPaneAdded: SidebarPane;
  SourceSelectionChanged: {url: string; range: TextRange};
  ProfilingStarted: undefined;
  ProfilingStopped: undefined;
}

let instance: ExtensionBridge | undefined;

/**
 * Connects panels and extensions: panels get the extensions' sidebar panes here and announce what extensions can
 * subscribe to. It is small, so that only a host with extensions has to load the extension server.
 */
export class ExtensionBridge extends ObjectWrapper<EventTypes> {
  readonly #sidebarPanes: SidebarPane[] = [];

  static instance(): ExtensionBridge {
    instance ??= new ExtensionBridge();
    return instance;
  }

  /** Calls back for each present and future pane of the panel. */
  observeSidebarPanes(panelName: string, add: (pane: SidebarPane) => void): void {
    const addIfWanted = (pane: SidebarPane) => {
      if (pane.panelName() === panelName) {
        add(pane);
      }
    };
    this.#sidebarPanes.forEach(addIfWanted);
    this.addEventListener('SidebarPaneAdded', ({data}) => addIfWanted(data));
  }

  sidebarPanes(): readonly SidebarPane[] {
    return this.#sidebarPanes;
  }

  addSidebarPane(pane: SidebarPane): void {
    this.#sidebarPanes.push(pane);
    this.dispatchEventToListeners('SidebarPaneAdded', pane);
  }

  /** The file in the Sources editor, and its main selection. */
  sourceSelectionChanged(url: string, range: TextRange): void {
    this.dispatchEventToListeners('SourceSelectionChanged', {url, range});
  }

  profilingStarted(): void {
    this.dispatchEventToListeners('ProfilingStarted');
  }

  profilingStopped(): void {
    this.dispatchEventToListeners('ProfilingStopped');
  }
}
