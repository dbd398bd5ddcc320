/*
 * Keeps the sidebar entry of one frame in step with the page. Callers report resources, opened
 * windows and workers, which become child elements, mostly below categories that are created on
 * demand. Maps lead from a resource or worker to its element, and they must change together with
 * the tree. A navigation empties the maps and the tree and drops the details view, which is built
 * again when the frame is next shown.
 */
import {resourceTypes} from '#core/common/resources/ResourceType.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import type {Resource} from '#core/sdk/page/Resource.ts';
import type {ResourceTreeFrame} from '#core/sdk/page/ResourceTreeFrame.ts';
import {asWidget} from '#panels/application/components/TemplateElement.ts';
import {SidebarCategoryTreeElement} from '#panels/application/sidebar/SidebarCategoryTreeElement.ts';
import {type SidebarHost, SidebarItemTreeElement} from '#panels/application/sidebar/SidebarItemTreeElement.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import type {TreeElement, TreeElementComparator} from '#ui/legacy/tree/TreeElement.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';
import {FrameDetailsReportView} from './FrameDetailsReportView.ts';
import {FrameResourceTreeElement, FrameWorkerTreeElement, OpenedWindowTreeElement} from './frameChildElements.ts';

const UIStrings = {
  resourcesDescription: "On this page you can view the frame's resources.",
  openedWindows: 'Opened Windows',
  windowsDescription: 'On this page you can view windows opened via window.open().',
  serviceWorkers: 'Service workers',
  webWorkers: 'Web Workers',
  workersDescription: 'On this page you can view dedicated workers that are created by the parent frame.',
} as const;
const str_ = i18n.registerUIStrings('panels/application/frames/FrameTreeElement', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

type TargetInfo = Protocol.Target.TargetInfo;

/** Frames first, then categories, then documents; each by title. */
export function presentationOrderCompare(a: TreeElement, b: TreeElement): number {
  // The titles count only if the ranks are equal, because the difference is then 0. A frame `z`
  // comes before a category `a` (0 - 1 = -1), while two categories are compared by their titles.
  const rank = (element: TreeElement) =>
    element instanceof FrameTreeElement ? 0 : element instanceof SidebarCategoryTreeElement ? 1 : 2;
  return rank(a) - rank(b) || a.titleAsText().localeCompare(b.titleAsText());
}

/** A frame, with its child frames, its resources by type, its workers and the windows that it has opened. */
export class FrameTreeElement extends SidebarItemTreeElement {
  readonly frame: ResourceTreeFrame;
  /**
   * The keys are names of resource types, or fixed ones such as `opened-windows`. An entry exists
   * only as long as its category is in the tree.
   */
  readonly #categories = new Map<string, SidebarCategoryTreeElement>();
  readonly #resources = new Map<string, FrameResourceTreeElement>();
  /** By the ids of their targets. */
  readonly #workers = new Map<string, FrameWorkerTreeElement>();
  /**
   * The view is what the panel shows, but the report is what has to be disposed of, so both are
   * kept.
   */
  #details?: {report: FrameDetailsReportView; view: Widget};

  constructor(panel: SidebarHost, frame: ResourceTreeFrame) {
    super(panel, '', false, 'frame');
    this.frame = frame;
    this.listItemElement.addEventListener('mouseenter', () => void frame.highlight());
    this.listItemElement.addEventListener('mouseleave', () => OverlayModel.hideDOMNodeHighlight());
    // Fills in the icon and the title, which was passed as empty above. There is no parent yet, so
    // the step that sorts the element in again does nothing.
    this.frameNavigated();
  }

  override get itemURL(): string {
    // The outermost frame has the same address whatever page it shows.
    return this.frame.isOutermostFrame() ? 'frame://' : `frame://${encodeURI(this.frame.url)}`;
  }

  /**
   * The default order lets windows, workers and categories be added without naming a comparator
   * and still be sorted.
   */
  override appendChild(child: TreeElement, comparator: TreeElementComparator | null = presentationOrderCompare): void {
    super.appendChild(child, comparator);
  }

  /** Drops all that belonged to the old document. */
  frameNavigated(): void {
    const icon = this.frame.isOutermostFrame() ? 'frame' : 'iframe';
    this.setIcon(
      this.frame.unreachableUrl() ? `${icon}-crossed` : icon,
      this.frame.unreachableUrl() ? 'red-icon' : undefined,
    );
    // Has to be read before the children are removed, because the selected element may be one of
    // them.
    const hadSelection = this.treeOutline?.selectedTreeElement?.hasAncestorOrSelf(this);
    this.#dropDetails();
    this.removeChildren();
    this.#categories.clear();
    this.#resources.clear();
    this.#workers.clear();
    const title = this.frame.displayName();
    // The place among the siblings is determined on insertion. So a new title requires taking the
    // element out and adding it again.
    if (title !== this.title) {
      this.title = title;
      ARIAUtils.setLabel(this.listItemElement, title);
      const {parent} = this;
      parent?.removeChild(this);
      parent?.appendChild(this);
    }
    // A selected child is gone by now, and the selection moves to the frame itself. Showing the
    // content builds a view for the new document.
    if (hadSelection) {
      this.select(true);
      this.showContent();
    }
  }

  /**
   * An element that leaves the tree must not keep live links. Dropping the details twice does no
   * harm, as the second call finds none.
   */
  override onunbind(): void {
    this.#dropDetails();
  }

  elementForResource(resource: Resource): FrameResourceTreeElement | undefined {
    return this.#resources.get(resource.key());
  }

  /** A resource that is loaded again replaces its element. Redirects are not listed. */
  appendResource(resource: Resource): void {
    const known = this.elementForResource(resource);
    // The same object reported twice changes nothing. A different object with the same key goes on
    // and takes the place of the known element.
    if (known?.resource === resource || [301, 302, 303].includes(resource.statusCode())) {
      return;
    }
    const type = resource.resourceType();
    const element = new FrameResourceTreeElement(this.resourcesPanel, resource);
    this.#resources.set(resource.key(), element);
    const parent =
      type === resourceTypes.Document
        ? this
        : this.#category(type.name(), type.category().title(), i18nString(UIStrings.resourcesDescription));
    // The order is passed explicitly, because the parent may be a category, to which the default
    // of this class does not apply.
    parent.appendChild(element, presentationOrderCompare);
    // Removed only after the new element is in place. The map already points to the new one, so
    // the old one must be reached through `known`.
    known?.remove();
  }

  /**
   * The element is returned because this class keeps no map of windows. A caller that wants to
   * change it later has to hold on to it.
   */
  windowOpened(targetInfo: TargetInfo): OpenedWindowTreeElement {
    const element = new OpenedWindowTreeElement(this.resourcesPanel, targetInfo);
    this.#category(
      'opened-windows',
      i18nString(UIStrings.openedWindows),
      i18nString(UIStrings.windowsDescription),
    ).appendChild(element);
    return element;
  }

  workerCreated(targetInfo: TargetInfo): void {
    // A worker may be reported more than once. A second element would replace the first in the
    // map, and workerEnded could then no longer remove the first.
    if (this.#workers.has(targetInfo.targetId)) {
      return;
    }
    const element = new FrameWorkerTreeElement(this.resourcesPanel, targetInfo);
    this.#workers.set(targetInfo.targetId, element);
    const [key, name] =
      targetInfo.type === 'service_worker'
        ? ['service-workers', i18nString(UIStrings.serviceWorkers)]
        : ['web-workers', i18nString(UIStrings.webWorkers)];
    this.#category(key, name, i18nString(UIStrings.workersDescription)).appendChild(element);
  }

  workerEnded(targetId: string): void {
    this.#workers.get(targetId)?.remove();
    this.#workers.delete(targetId);
    // A category that has become empty leaves both the tree and the map. If it stayed in the map,
    // #category would add the next worker to an element that is no longer shown. Deleting the
    // current entry while looping over a Map is allowed.
    for (const [key, category] of this.#categories) {
      if (!category.childCount()) {
        category.remove();
        this.#categories.delete(key);
      }
    }
  }

  protected override showContent(): void {
    // Built on first use and then kept until the frame navigates or leaves the tree.
    if (!this.#details) {
      const report = new FrameDetailsReportView(this.frame);
      this.#details = {report, view: asWidget(report)};
    }
    this.showView(this.#details.view, 'frame-details');
    OverlayModel.hideDOMNodeHighlight();
  }

  #dropDetails(): void {
    this.#details?.report.dispose();
    this.#details = undefined;
  }

  #category(key: string, name: string, description: string): SidebarCategoryTreeElement {
    let category = this.#categories.get(key);
    if (!category) {
      category = new SidebarCategoryTreeElement(this.resourcesPanel, {key, name, description});
      this.#categories.set(key, category);
      this.appendChild(category);
    }
    return category;
  }
}
