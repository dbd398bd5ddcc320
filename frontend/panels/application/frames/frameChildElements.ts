/*
 * Provides the sidebar entries that can hang below a frame: loaded resources, opened windows and
 * workers. Each one gives the panel a view when it is selected, and creates that view no earlier
 * than it is needed. A resource keeps its preview for later visits. A window combines target info
 * that arrives from outside with a request of its own on each selection, and both go through
 * `update`, which keeps title, icon and details in step.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {InspectorFrontendHostInstance} from '#core/host/InspectorFrontendHost.ts';
import {userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {Resource} from '#core/sdk/page/Resource.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {asWidget} from '#panels/application/components/TemplateElement.ts';
import {type SidebarHost, SidebarItemTreeElement} from '#panels/application/sidebar/SidebarItemTreeElement.ts';
import {ViewTreeElement} from '#panels/application/sidebar/ViewTreeElement.ts';
import {PreviewFactory} from '#ui/legacy/components/source_frame/PreviewFactory.ts';
import {SearchableContainer} from '#ui/legacy/components/source_frame/ResourceSourceFrame.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';
import {OpenedWindowDetailsView, WorkerDetailsView, windowTitle, workerTitle} from './OpenedWindowDetailsView.ts';

const UIStrings = {
  noDocumentDetected: 'No document detected',
  generated: "The content of this document has been generated dynamically via 'document.write()'.",
} as const;
const str_ = i18n.registerUIStrings('panels/application/frames/frameChildElements', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

type TargetInfo = Protocol.Target.TargetInfo;

/** A file that a frame has loaded. */
export class FrameResourceTreeElement extends SidebarItemTreeElement {
  readonly resource: Resource;
  /**
   * Holds the promise and not the widget, so a second request made while the preview is still
   * loading joins the first one.
   */
  #preview?: Promise<Widget>;

  constructor(panel: SidebarHost, resource: Resource) {
    super(
      panel,
      resource.isGenerated
        ? i18nString(UIStrings.noDocumentDetected)
        : ParsedURL.encodedPathToRawPathString(resource.displayName),
      false,
      'frame-resource',
    );
    this.resource = resource;
    this.tooltip = resource.url;
    this.setIcon('document', `navigator-file-tree-item navigator-${resource.resourceType().name()}-tree-item`);
    const row = this.listItemElement;
    row.draggable = true;
    row.addEventListener('dragstart', ({dataTransfer}) => {
      if (dataTransfer) {
        // The drag data has to be set synchronously during `dragstart`, so only content that is
        // already loaded can be used; otherwise the text is empty.
        dataTransfer.setData('text/plain', resource.content ?? '');
        dataTransfer.effectAllowed = 'copy';
      }
    });
    row.addEventListener('contextmenu', event => {
      const menu = new ContextMenu(event);
      menu.appendApplicableItems(resource);
      void menu.show();
    });
  }

  override get itemURL(): string {
    return this.resource.url;
  }

  override ondblclick(): boolean {
    InspectorFrontendHostInstance.openInNewTab(this.resource.url);
    return false;
  }

  /**
   * Selects the entry, waits for its preview and then moves to the position. The column defaults
   * to 0, so a line alone is enough.
   */
  async revealResource(lineNumber?: number, columnNumber = 0): Promise<void> {
    this.revealAndSelect(true);
    const view = await this.resourcesPanel.scheduleShowView(this.#preparePreview());
    if (view instanceof SearchableContainer && lineNumber !== undefined) {
      view.revealPosition({lineNumber, columnNumber});
    }
  }

  protected override showContent(): void {
    // A generated document gets an explanation in place of a preview.
    if (this.resource.isGenerated) {
      this.resourcesPanel.showCategoryView(
        'frame-resource',
        i18nString(UIStrings.noDocumentDetected),
        i18nString(UIStrings.generated),
        null,
      );
    } else {
      void this.resourcesPanel.scheduleShowView(this.#preparePreview());
    }
    userMetrics.panelShown('frame-resource');
  }

  #preparePreview(): Promise<Widget> {
    // The factory may yield no view for a type; the empty widget stands in, so callers can rely on
    // getting a widget.
    this.#preview ??= PreviewFactory.createPreview(this.resource, this.resource.mimeType).then(
      view => view ?? new EmptyWidget('', this.resource.url),
    );
    return this.#preview;
  }
}

/** A window that a frame has opened. It stays listed after it is closed. */
export class OpenedWindowTreeElement extends SidebarItemTreeElement {
  readonly #details = new OpenedWindowDetailsView();
  /**
   * Unset until the entry is first selected. `update` uses it to tell whether the details have to
   * be fed.
   */
  #view?: Widget;
  #targetInfo: TargetInfo;
  #isClosed = false;

  constructor(panel: SidebarHost, targetInfo: TargetInfo) {
    super(panel, windowTitle(targetInfo), false, 'window');
    // `update` assigns the field too, but TypeScript does not count an assignment inside a called
    // method as initialising it.
    this.#targetInfo = targetInfo;
    this.update(targetInfo);
  }

  override get itemURL(): string {
    return this.#targetInfo.url;
  }

  update(targetInfo: TargetInfo): void {
    this.#targetInfo = targetInfo;
    this.title = windowTitle(targetInfo);
    ARIAUtils.setLabel(this.listItemElement, this.title);
    this.setIcon(targetInfo.canAccessOpener ? 'popup' : 'frame');
    // Before the first selection only title, label and icon change. The stored info is enough, as
    // `showContent` passes it on once the view exists.
    if (this.#view) {
      this.#details.data = {targetInfo, isClosed: this.#isClosed};
    }
  }

  windowClosed(): void {
    // Set before `update`, which hands the flag to the details view together with the last known
    // info.
    this.#isClosed = true;
    this.listItemElement.classList.add('window-closed');
    this.update(this.#targetInfo);
  }

  protected override showContent(): void {
    this.#view ??= asWidget(this.#details);
    // Has to follow the creation of the view, since `update` skips the details without one. The
    // stored info is shown at once, and the refresh below corrects it when the reply arrives.
    this.update(this.#targetInfo);
    this.showView(this.#view, 'frame-window');
    void this.#refresh();
  }

  /** Browsers report a new address, but not the title that the loaded document then sets. */
  async #refresh(): Promise<void> {
    const {targetId} = this.#targetInfo;
    const reply = await TargetManager.instance().primaryPageTarget()?.targetAgent().invoke_getTargetInfo({targetId});
    // The window may have closed during the wait. The reply is then dropped, so the closed entry
    // keeps the info it had.
    if (reply?.targetInfo && !this.#isClosed) {
      this.update(reply.targetInfo);
    }
  }
}

export class FrameWorkerTreeElement extends ViewTreeElement {
  constructor(panel: SidebarHost, targetInfo: TargetInfo) {
    super(panel, {
      title: workerTitle(targetInfo),
      icon: 'gears',
      jslogContext: 'worker',
      itemURL: targetInfo.url,
      panelName: 'frame-worker',
      // The view is built on demand from the info given at construction; this class does not
      // update it afterwards.
      loadView: async () => asWidget(Object.assign(new WorkerDetailsView(), {data: targetInfo})),
    });
  }
}
