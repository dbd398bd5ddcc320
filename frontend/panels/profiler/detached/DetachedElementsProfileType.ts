/*
 * Captures the detached DOM subtrees of the current target and keeps each capture as a profile of
 * its own. A click starts the capture without waiting for it: animations are released, the DOM
 * model is asked for its list, and the header is added and announced as complete. The header keeps
 * the DOM model with the list, as its view needs both to draw the nodes. A capture that got no
 * list is added too, marked as failed.
 */
import * as i18n from '#core/i18n/i18n.ts';
import type * as Protocol from '#core/protocol_client/protocol.ts';
import {DOMModel} from '#core/sdk/dom/DOMModel.ts';
import {HeapProfilerModel} from '#core/sdk/profiling/HeapProfilerModel.ts';
import {releaseAnimations} from '#panels/profiler/releaseAnimations.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {SimpleView} from '#ui/legacy/views/View.ts';
import {type DataDisplayDelegate, ProfileHeader, type ProfileWidget} from '../ProfileHeader.ts';
import {ProfileSidebarTreeElement} from '../ProfileSidebarTreeElement.ts';
import {ProfileType} from '../ProfileType.ts';

const UIStrings = {
  detachedElementsTitle: 'Detached elements',
  startDetachedElements: 'Get detached elements',
  detachedElementsDescription: 'Lists the elements that are no longer in the page but are kept alive by scripts.',
  detachedElementProfile: 'Detached elements {PH1}',
  listRefused: 'The target did not list its detached elements.',
  noDocuments: 'The target has no documents, and so no elements.',
} as const;
const str_ = i18n.registerUIStrings('panels/profiler/detached/DetachedElementsProfileType', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Lists the DOM subtrees that have left the page and are still alive. */
export class DetachedElementsProfileType extends ProfileType<DetachedElementsProfileHeader> {
  constructor() {
    super('DetachedElements', i18nString(UIStrings.detachedElementsTitle));
  }

  override get buttonTooltip(): string {
    return i18nString(UIStrings.startDetachedElements);
  }

  override get description(): string {
    return i18nString(UIStrings.detachedElementsDescription);
  }

  override isInstantProfile(): boolean {
    return true;
  }

  override buttonClicked(): boolean {
    void this.#capture();
    // A capture ends by itself, so there is no recording that a second click would have to stop.
    return false;
  }

  async #capture(): Promise<void> {
    const target = Context.instance().flavor(HeapProfilerModel)?.target();
    // Without a heap profiler in the current context, a click does nothing.
    if (!target) {
      return;
    }
    const model = target.model(DOMModel);
    if (model) {
      // Has to be finished before the list is fetched, or nodes held only by ended animations
      // could be in it.
      await releaseAnimations(target);
    }
    const infos = await model?.getDetachedDOMNodes();
    // `infos` is missing both when there is no DOM model and when the model gave no list; `model`
    // tells the two apart below.
    const profile = new DetachedElementsProfileHeader(this, model, infos ?? []);
    this.addProfile(profile);
    if (!infos) {
      // An empty list would say that the page leaks nothing.
      profile.fail(i18nString(model ? UIStrings.listRefused : UIStrings.noDocuments));
    }
    // Sent for a failed capture too.
    this.dispatchEventToListeners('profile-complete', profile);
  }
}

/** One capture. Its nodes live in the page, so it is neither saved nor loaded. */
export class DetachedElementsProfileHeader extends ProfileHeader {
  readonly #model: DOMModel | null;
  readonly #infos: Protocol.DOM.DetachedElementInfo[];

  constructor(type: ProfileType, model: DOMModel | null, infos: Protocol.DOM.DetachedElementInfo[]) {
    super(type, i18nString(UIStrings.detachedElementProfile, {PH1: type.nextProfileUid()}));
    this.#model = model;
    this.#infos = infos;
  }

  override createSidebarTreeElement(delegate: DataDisplayDelegate): ProfileSidebarTreeElement {
    return new ProfileSidebarTreeElement(delegate, this, 'profile-sidebar-tree-item');
  }

  override createView(): ProfileWidget {
    const view = new SimpleView(i18nString(UIStrings.detachedElementsTitle), false, 'detached-elements');
    view.element.classList.add('detached-elements-view');
    // A local constant keeps its null check valid inside the callback, which runs later.
    const model = this.#model;
    if (model) {
      // The DOM tree's code is loaded only by those who look at such a list.
      void import('./DetachedElementsDataGrid.ts').then(({DetachedElementsDataGrid}) =>
        new DetachedElementsDataGrid(model, this.#infos).asWidget().show(view.element),
      );
    }
    // Returned while still empty; the grid is put in once its code has arrived. Without a DOM
    // model the view stays empty.
    return view;
  }

  override canSaveToFile(): boolean {
    // Makes handleProfileAction pass over the save action, so the throwing saveToFile below isn't
    // reached from there.
    return false;
  }

  override async saveToFile(): Promise<void> {
    throw new Error('Detached elements have no file format');
  }

  override async loadFromFile(): Promise<void> {
    throw new Error('Detached elements have no file format');
  }
}
