/*
 * Keeps the badges of one tree row, with a container element and a map by name that must stay in
 * step. The constructor adds the badges that the node's known state decides, while those for
 * layout wait for computed style from the page and come from an asynchronous update. Adding and
 * removing go through one pair of methods, which also register the badge with the shared manager
 * or take it out again. Disposal removes the badges and keeps a late update from adding new ones.
 */
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {reveal} from '#core/common/registration/Revealer.ts';
import * as i18n from '#core/i18n/i18n.ts';
import type {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import type {Adorner} from '#ui/components/adorners/Adorner.ts';
import {ViewManager} from '#ui/legacy/views/ViewManager.ts';
import {isViewRegistered} from '#ui/legacy/views/ViewRegistration.ts';
import {
  AdornerManager,
  type AdornerName,
  adornerComparator,
  createAdorner,
  createLinkAdorner,
} from '../AdornerManager.ts';

const UIStrings = {
  enableGrid: 'Enable grid mode',
  disableGrid: 'Disable grid mode',
  enableFlex: 'Enable flex mode',
  disableFlex: 'Disable flex mode',
  enableScrollSnap: 'Enable scroll-snap overlay',
  disableScrollSnap: 'Disable scroll-snap overlay',
  enableContainer: 'Enable container query overlay',
  disableContainer: 'Disable container query overlay',
  openMediaPanel: 'Jump to Media panel',
  scrollable: 'This element has a scrollable overflow',
  adFrame: 'This frame was identified as an ad frame',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/tree/RowAdorners', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** By the word that names the overlay in the methods and events of the overlay model. */
const OVERLAY_LABELS = {
  Grid: [UIStrings.enableGrid, UIStrings.disableGrid],
  FlexContainer: [UIStrings.enableFlex, UIStrings.disableFlex],
  ScrollSnap: [UIStrings.enableScrollSnap, UIStrings.disableScrollSnap],
  ContainerQuery: [UIStrings.enableContainer, UIStrings.disableContainer],
} as const;

/** The badges behind the title of one row, at most one of each kind. */
export class RowAdorners {
  readonly element = document.createElement('div');
  readonly #node: DOMNode;
  readonly #adorners = new Map<string, {adorner: Adorner; listeners: EventDescriptor[]}>();
  #disposed = false;

  constructor(node: DOMNode) {
    this.#node = node;
    this.element.className = 'adorner-container';
    if (node.isAdFrameNode()) {
      this.adorn(createAdorner('ad')).title = i18nString(UIStrings.adFrame);
    }
    const slot = node.assignedSlot?.deferredNode;
    if (slot) {
      // The target may be gone by the time of the click, so a failed reveal is ignored instead of
      // becoming an unhandled rejection.
      this.adorn(createLinkAdorner('slot', () => void reveal(slot).catch(() => {})));
    }
    if (node.isMediaNode() && node.id && isViewRegistered('medias')) {
      const label = i18nString(UIStrings.openMediaPanel);
      const open = (): void => void ViewManager.instance().showView('medias');
      this.adorn(createLinkAdorner('media', open, {label, iconLast: true})).classList.add('media');
    }
    this.updateScrollAdorner();
  }

  /** The listeners are removed together with the badge. */
  adorn(adorner: Adorner, ...listeners: EventDescriptor[]): Adorner {
    // An older badge of the same name goes first. Otherwise its map entry would be overwritten and
    // its listeners could no longer be removed.
    this.removeAdornersByType(adorner.name);
    // The children are already in order, so the new badge goes before the first one that sorts
    // after it. If there is none, null makes insertBefore append.
    const next = ([...this.element.children] as Adorner[]).find(other => adornerComparator(adorner, other) < 0);
    this.element.insertBefore(adorner, next ?? null);
    this.#adorners.set(adorner.name, {adorner, listeners});
    AdornerManager.instance().registerAdorner(adorner);
    return adorner;
  }

  removeAdornersByType(name: string): void {
    const entry = this.#adorners.get(name);
    if (entry) {
      this.#adorners.delete(name);
      removeEventListeners(entry.listeners);
      AdornerManager.instance().deregisterAdorner(entry.adorner);
      entry.adorner.remove();
    }
  }

  dispose(): void {
    this.#disposed = true;
    // A Map allows the current key to be deleted during iteration, so no copy of the keys is
    // needed.
    for (const name of this.#adorners.keys()) {
      this.removeAdornersByType(name);
    }
  }

  updateScrollAdorner(): void {
    const node = this.#node;
    const document = node.ownerDocument;
    // Scrolling of the whole document is shown on the row of its root element, and the #document
    // row itself gets no badge for it.
    const scrollsDocument = document?.isScrollable() && node === document.documentElement;
    if (scrollsDocument || (node.nodeName() !== '#document' && node.isScrollable())) {
      this.adorn(createAdorner('scroll')).title = i18nString(UIStrings.scrollable);
    } else {
      this.removeAdornersByType('scroll');
    }
  }

  async updateStyleAdorners(): Promise<void> {
    const node = this.#node;
    if (node.nodeType() !== Node.ELEMENT_NODE || !node.id || !node.isRegistered()) {
      return;
    }
    const layout = await node.domModel().cssModel().getLayoutPropertiesFromComputedStyle(node.id);
    // The row may have been disposed during the wait. A badge added now would stay registered,
    // with its listener attached, and nothing would remove it.
    if (this.#disposed) {
      return;
    }
    // A subgrid gets the badge below instead of this one. Both drive the same Grid overlay.
    this.#setOverlayAdorner('grid', 'Grid', layout?.isGrid && !layout.isSubgrid);
    this.#setOverlayAdorner('subgrid', 'Grid', layout?.isSubgrid);
    this.#setOverlayAdorner('flex', 'FlexContainer', layout?.isFlex);
    this.#setOverlayAdorner('scroll-snap', 'ScrollSnap', layout?.hasScroll);
    this.#setOverlayAdorner('container', 'ContainerQuery', layout?.isContainer);
  }

  /**
   * Without layout data the callers pass undefined, which the default turns into false, so the
   * badge is removed.
   */
  #setOverlayAdorner(name: AdornerName, overlay: keyof typeof OVERLAY_LABELS, wanted = false): void {
    if (!wanted) {
      this.removeAdornersByType(name);
    }
    // An existing badge is kept, so repeated style updates don't add a second listener or disturb
    // its toggle state.
    if (!wanted || this.#adorners.has(name)) {
      return;
    }
    const {id} = this.#node;
    const model = this.#node.domModel().overlayModel();
    const [off, on] = OVERLAY_LABELS[overlay];
    const adorner = createAdorner(name);
    adorner.classList.add(name === 'subgrid' ? 'grid' : name);
    // The callback takes isActive() as the state that is now wanted. For the name 'flex' an active
    // badge calls highlightFlexContainerInPersistentOverlay, an inactive one the hide method.
    adorner.addInteraction(
      () => model[`${adorner.isActive() ? 'highlight' : 'hide'}${overlay}InPersistentOverlay`](id),
      {isToggle: true, ariaLabelDefault: i18nString(off), ariaLabelActive: i18nString(on)},
    );
    // The overlay may already be on when the badge is made, for example after the badge was
    // removed and added again.
    adorner.toggle(model[`isHighlighted${overlay}InPersistentOverlay`](id));
    const listener = model.addEventListener(`Persistent${overlay}OverlayStateChanged`, ({data}) => {
      // The model sends this event for other nodes as well. Listening keeps the badge right when
      // the overlay is switched from somewhere else.
      if (data.nodeId === id) {
        adorner.toggle(data.enabled);
      }
    });
    this.adorn(adorner, listener);
  }
}
