/*
 * Connects the types of profiles with the sidebar, the launcher and the area that shows one view
 * at a time. Types report added, removed, completed and failed profiles as events, and the panel
 * answers by updating the section, the cached view and what is on screen. Changes of the visible
 * view pass through one method, which keeps the shown profile, the context and the save action in
 * step with it. The state of the record button is computed afresh from the selected type and the
 * available profilers whenever one of them changes. Actions reach the panel and the shown profile
 * through the context, where both are present only while the panel is showing.
 */
import {Console} from '#core/common/events/Console.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {deepActiveElement} from '#core/platform/DOMUtilities.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {CPUProfilerModel} from '#core/sdk/profiling/CPUProfilerModel.ts';
import {HeapProfilerModel} from '#core/sdk/profiling/HeapProfilerModel.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import type {Action, ActionDelegate as Delegate} from '#ui/legacy/actions/ActionRegistration.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import objectValueStyles from '#ui/legacy/components/object_ui/objectValue.css?inline';
import {createFileSelectorElement} from '#ui/legacy/controls/UIUtils.ts';
import {anotherProfilerActiveLabel} from '#ui/legacy/dom/Labels.ts';
import {MessageDialog} from '#ui/legacy/overlays/MessageDialog.ts';
import {Toolbar} from '#ui/legacy/toolbar/Toolbar.ts';
import type {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {TreeOutlineInShadow} from '#ui/legacy/tree/TreeOutline.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import {PanelWithSidebar} from '#ui/legacy/views/Panel.ts';
import type {SearchableView} from '#ui/legacy/views/SearchableView.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {type DataDisplayDelegate, ProfileHeader, type ProfileWidget} from './ProfileHeader.ts';
import {ProfileLauncherView} from './ProfileLauncherView.ts';
import type {ProfileType} from './ProfileType.ts';
import {LauncherTreeElement, ProfileTypeSection} from './ProfileTypeSection.ts';
import {handleProfileAction} from './profileActions.ts';
import launcherStyles from './profileLauncherView.css?inline';
import panelStyles from './profilesPanel.css?inline';
import sidebarStyles from './profilesSidebarTree.css?inline';

const UIStrings = {
  cantLoadFileSupportedFile: "Can't load this file. The supported extensions are ''{PH1}''.",
  cantLoadProfileWhileAnother: "Can't load a profile while another one is being recorded.",
  profileLoadingFailed: 'Profile loading failed',
  failReason: 'Reason: {PH1}',
  profileFailed: '{PH1} failed',
} as const;
const str_ = i18n.registerUIStrings('panels/profiler/ProfilesPanel', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** A sidebar of profiles by type, and next to it the launcher or the view of one profile. */
export class ProfilesPanel extends PanelWithSidebar implements DataDisplayDelegate {
  readonly #profileTypes: readonly ProfileType[];
  readonly #sidebarTree = new TreeOutlineInShadow('NavigationTree');
  readonly #launcherItem = new LauncherTreeElement(this);
  readonly #sections = new Map<ProfileType, ProfileTypeSection>();
  readonly #launcherView = new ProfileLauncherView(this);
  /**
   * Views are created on first use and kept until their profile is removed, so returning to a
   * profile brings back the same widget. Notices about failed profiles are not kept here.
   */
  readonly #views = new Map<ProfileHeader, ProfileWidget>();
  readonly #viewContainer: HTMLElement;
  readonly #viewToolbar: Toolbar;
  readonly #recordAction: Action;
  readonly #recordButton: ToolbarButton;
  readonly #saveAction = ActionRegistry.instance().getAction('profiler.save-to-file');
  /** Clears itself when it is opened, so that the same file can be chosen again. */
  readonly #fileSelector = createFileSelectorElement(file => void this.loadFromFile(file));
  /**
   * The launcher, the view of a profile, or a notice that a profile has failed.
   */
  #visibleView: Widget | null = null;
  /**
   * Null while the launcher is visible. It is also set when only a failure notice stands in for
   * the profile.
   */
  #shownProfile: ProfileHeader | null = null;
  /**
   * The type chosen in the launcher, which the record button acts on. The shown profile may be of
   * another type.
   */
  #selectedProfileType: ProfileType | null = null;

  constructor(name: string, profileTypes: readonly ProfileType[], recordActionId: string) {
    super(name, 240);
    this.#profileTypes = profileTypes;
    this.element.classList.add('profiles');
    this.registerRequiredCSS(objectValueStyles, panelStyles, launcherStyles);
    this.element.append(this.#fileSelector);

    this.#viewToolbar = createToolbar(this.mainElement(), 'profile-view');
    this.#viewContainer = this.mainElement().createChild('div', 'vbox');
    this.#viewContainer.id = 'profile-views';

    this.#recordAction = ActionRegistry.instance().getAction(recordActionId);
    this.#recordButton = Toolbar.createActionButton(this.#recordAction);
    // The button shows whether the type is recording, and a press doesn't always change that.
    this.#recordButton.toggleOnClick(false);
    const toolbar = createToolbar(this.panelSidebarElement(), 'profiles-sidebar');
    toolbar.appendToolbarItem(this.#recordButton);
    toolbar.appendToolbarItem(Toolbar.createActionButton('profiler.clear-all'));
    toolbar.appendSeparator();
    toolbar.appendToolbarItem(Toolbar.createActionButton('profiler.load-from-file'));
    toolbar.appendToolbarItem(Toolbar.createActionButton(this.#saveAction));
    toolbar.appendSeparator();
    toolbar.appendToolbarItem(Toolbar.createActionButton('components.collect-garbage'));

    this.#sidebarTree.registerRequiredCSS(sidebarStyles);
    this.#sidebarTree.hideOverflow();
    this.#sidebarTree.element.classList.add('profiles-sidebar-tree-box');
    this.#sidebarTree.appendChild(this.#launcherItem);
    this.panelSidebarElement().append(this.#sidebarTree.element);

    // Has to listen before restoreSelectedProfileType runs below, because that event gives
    // #selectedProfileType its first value.
    this.#launcherView.addEventListener('ProfileTypeSelected', ({data: type}) => {
      this.#selectedProfileType = type;
      this.#updateRecordState();
    });
    for (const type of profileTypes) {
      this.#registerProfileType(type);
    }
    this.#launcherView.restoreSelectedProfileType();
    // Registering a type that already has profiles may have put one of them on screen. Selecting
    // this row brings the launcher to the front.
    this.#launcherItem.select(true);

    // These three events cover the inputs of #updateRecordState that change outside the panel:
    // whether targets are suspended, and whether there is a profiler.
    TargetManager.instance().addEventListener('SuspendStateChanged', this.#updateRecordState, this);
    Context.instance().addFlavorChangeListener(CPUProfilerModel, this.#updateRecordState, this);
    Context.instance().addFlavorChangeListener(HeapProfilerModel, this.#updateRecordState, this);
  }

  #registerProfileType(type: ProfileType): void {
    this.#launcherView.addProfileType(type);
    const section = new ProfileTypeSection(this, type);
    this.#sections.set(type, section);
    this.#sidebarTree.appendChild(section);
    type.addEventListener('add-profile-header', ({data}) => this.#addProfileHeader(data));
    type.addEventListener('remove-profile-header', ({data}) => this.#removeProfileHeader(data));
    // Profiles whose type has no temporary view appear here for the first time, since showProfile
    // refuses them during the recording.
    type.addEventListener('profile-complete', ({data}) => this.showProfile(data));
    type.addEventListener('view-updated', () => {
      this.#updateRecordState();
      // If the profile on screen has failed, showing it again replaces its view with the notice.
      if (this.#shownProfile?.failure) {
        this.showProfile(this.#shownProfile);
      }
    });
    // Catches up on profiles added before the panel listened. The one being recorded is not among
    // them.
    for (const profile of type.getProfiles()) {
      this.#addProfileHeader(profile);
    }
  }

  override wasShown(): void {
    super.wasShown();
    Context.instance().setFlavor(ProfilesPanel, this);
    // While the panel was hidden, #setVisibleView put null into the context, so the current
    // profile has to be published now.
    Context.instance().setFlavor(ProfileHeader, this.#shownProfile);
  }

  /** The keys for loading and saving belong to other panels while this one is hidden. */
  override willHide(): void {
    Context.instance().setFlavor(ProfilesPanel, null);
    Context.instance().setFlavor(ProfileHeader, null);
    super.willHide();
  }

  override focus(): void {
    this.#sidebarTree.focus();
  }

  override searchableView(): SearchableView | null {
    // The launcher and the failure notice need not have this method, hence the cast to a partial
    // type and the null.
    return (this.#visibleView as Partial<ProfileWidget> | null)?.searchableView?.() ?? null;
  }

  // Recording

  #updateRecordState(): void {
    const type = this.#selectedProfileType;
    const context = Context.instance();
    const hasProfiler = Boolean(context.flavor(CPUProfilerModel) ?? context.flavor(HeapProfilerModel));
    const isRecording = Boolean(type?.isRecording());
    // A running recording keeps the button enabled even if the targets get suspended or the
    // profiler goes away, so that it can still be stopped.
    const isEnabled = isRecording || (hasProfiler && !TargetManager.instance().allTargetsSuspended());
    this.#recordAction.setEnabled(isEnabled);
    this.#recordAction.setToggled(isRecording);
    this.#recordButton.setTitle(
      isEnabled ? (type?.buttonTooltip ?? '') : anotherProfilerActiveLabel(),
      this.#recordAction.id(),
    );
    // The launcher gets the same enabled state as the action, so that its button and the one in
    // the toolbar agree.
    if (type) {
      this.#launcherView.updateProfileType(type, isEnabled);
    }
  }

  /**
   * The result is true on every path, so it does not tell whether a recording has started.
   */
  toggleRecord(): boolean {
    const type = this.#selectedProfileType;
    // The launcher's button calls this method directly, so the enabled state of the action has to
    // be checked here as well.
    if (!type || !this.#recordAction.enabled()) {
      return true;
    }
    // Remembered before anything changes, because updating the buttons or swapping the view can
    // take the focus away. It is given back at the end.
    const focused = deepActiveElement(this.element.ownerDocument);
    const isRecording = type.buttonClicked();
    this.#updateRecordState();
    // Only types with a temporary view switch to the profile at once. For the others the launcher
    // or the earlier view stays until the profile is complete.
    if (isRecording && type.hasTemporaryView()) {
      this.showProfile(type.profileBeingRecorded());
    }
    if (focused instanceof HTMLElement) {
      focused.focus();
    }
    return true;
  }

  // Profiles

  #addProfileHeader(profile: ProfileHeader): void {
    this.#sections.get(profile.profileType())?.addProfileHeader(profile);
    // A new profile does not push aside one that is on screen, but it does replace the launcher if
    // it can be shown yet.
    if (!this.#shownProfile) {
      this.showProfile(profile);
    }
  }

  #removeProfileHeader(profile: ProfileHeader): void {
    // The section goes first, since removing the row can move the selection and thereby change
    // #shownProfile, which the next check reads.
    const isSectionEmpty = this.#sections.get(profile.profileType())?.removeProfileHeader(profile);
    // By now the sidebar has selected a neighbour, and shows that if it can be shown.
    if (isSectionEmpty || this.#shownProfile === profile) {
      this.#launcherItem.select(true);
      // Called directly as well, so the launcher appears even if its row was selected before.
      this.showLauncherView();
    }
    // By now another view has taken the place of this one, so no visible view is disposed.
    void this.#views.get(profile)?.disposeView();
    this.#views.delete(profile);
  }

  /** Removes every profile of every type. */
  reset(): void {
    // Otherwise each removal would select and show the next profile, just to remove it too.
    this.#launcherItem.select(true);
    // Each removal comes back as an event, and #removeProfileHeader then clears the row and the
    // cached view.
    for (const type of this.#profileTypes) {
      type.reset();
    }
    // The sections add this class when they form a group, and none is left after the reset.
    this.#sidebarTree.element.classList.remove('some-expandable');
    this.#updateRecordState();
  }

  showLoadFromFileDialog(): void {
    this.#fileSelector.click();
  }

  async loadFromFile(file: File): Promise<void> {
    // Types without an extension cannot load files, so they are neither tried nor named in the
    // error. This also makes the cast below hold.
    const types = this.#profileTypes.filter(type => type.fileExtension());
    // The first type whose extension ends the name wins, in the order the types were given. The
    // comparison is case-sensitive.
    const type = types.find(type => file.name.endsWith(type.fileExtension() as string));
    if (!type) {
      // The set names an extension once even if several types share it. The message brings the
      // outer quotes and the join adds the inner ones, so ".a" and ".b" read as '.a', '.b'.
      const extensions = new Set(types.map(type => type.fileExtension()));
      Console.instance().error(i18nString(UIStrings.cantLoadFileSupportedFile, {PH1: [...extensions].join("', '")}));
      return;
    }
    // A type has a single slot for the profile in progress, and loading uses it too. A second file
    // of the same type is therefore refused while the first one loads.
    if (type.profileBeingRecorded()) {
      Console.instance().error(i18nString(UIStrings.cantLoadProfileWhileAnother));
      return;
    }
    // On success there is nothing left to do, because the completed profile is shown through its
    // event. On failure the type has already removed it.
    const error = await type.loadFromFile(file);
    if (error) {
      const reason = i18nString(UIStrings.failReason, {PH1: error.message});
      void MessageDialog.show(i18nString(UIStrings.profileLoadingFailed), reason, undefined, 'profile-loading-failed');
    }
  }

  // Views

  showLauncherView(): void {
    this.#setVisibleView(this.#launcherView, null);
  }

  /** Null for a profile that has nothing to show: it has failed, or is still being recorded. */
  showProfile(profile: ProfileHeader | null): ProfileWidget | null {
    const type = profile?.profileType();
    if (!profile || !type || (type.profileBeingRecorded() === profile && !type.hasTemporaryView())) {
      return null;
    }
    // A failed profile gets no view, not even one cached from its recording, and the caller
    // receives null.
    const view = profile.failure === null ? this.viewForProfile(profile) : null;
    // Ends the call when the view is already on screen, which includes calls that come back from
    // selecting the row below.
    if (view === this.#visibleView) {
      return view;
    }
    const createNotice = () =>
      new EmptyWidget(i18nString(UIStrings.profileFailed, {PH1: profile.title}), profile.failure ?? '');
    this.#setVisibleView(view ?? createNotice(), profile);
    void view?.toolbarItems().then(items => {
      // The items arrive later, when the user may have moved on. Without this check they would
      // land in the toolbar of another view.
      if (this.#visibleView === view) {
        // Two requests for the same view can be pending if the user left and came back. Clearing
        // first keeps the items from appearing twice.
        this.#viewToolbar.removeToolbarItems();
        for (const item of items) {
          this.#viewToolbar.appendToolbarItem(item);
        }
        this.#viewToolbar.parentElement?.classList.toggle('hidden', !items.length);
      }
    });
    // Selecting the row calls showProfile again through its onselect. The view must be in place by
    // then, so that the inner call finds it and returns.
    const item = this.#sections.get(type)?.sidebarElementForProfile(profile);
    if (item && !item.selected) {
      item.revealAndSelect(true);
    }
    return view;
  }

  /**
   * Creates the view if needed but does not put it on screen.
   */
  viewForProfile(profile: ProfileHeader): ProfileWidget {
    return getWithDefault(this.#views, profile, () => {
      const view = profile.createView(this);
      view.element.classList.add('profile-view');
      return view;
    });
  }

  #setVisibleView(view: Widget, profile: ProfileHeader | null): void {
    // Detaching and showing the same widget again would be wasted work and would empty its
    // toolbar.
    if (view === this.#visibleView) {
      return;
    }
    // Has to be asked before the old view is detached, as an element taken out of the document
    // loses the focus.
    const hadFocus = this.#visibleView?.hasFocus();
    this.#visibleView?.detach();
    this.#visibleView = view;
    this.#shownProfile = profile;
    // A hidden panel must not claim the context. It publishes the profile in wasShown instead.
    Context.instance().setFlavor(ProfileHeader, this.isShowing() ? profile : null);
    this.#saveAction.setEnabled(Boolean(profile?.canSaveToFile()));
    // The old items go at once, and the bar stays hidden until showProfile has items for the new
    // view. The launcher has none.
    this.#viewToolbar.removeToolbarItems();
    this.#viewToolbar.parentElement?.classList.add('hidden');
    view.show(this.#viewContainer);
    if (hadFocus) {
      view.focus();
    }
  }

  /**
   * Does nothing here, whichever object is asked for.
   */
  showObject(_snapshotObjectId: string, _perspectiveName: string, _model?: HeapProfilerModel | null): void {}

  /**
   * Resolves to null, so callers get no link to the object.
   */
  async linkifyObject(): Promise<null> {
    return null;
  }
}

function createToolbar(parent: HTMLElement, jslogContext: string): Toolbar {
  const toolbar = new Toolbar();
  toolbar.wrappable = true;
  toolbar.setAttribute('jslog', `${VisualLogging.toolbar(jslogContext)}`);
  // The wrapper is what #setVisibleView and showProfile hide and reveal as the toolbar's
  // parentElement, so each toolbar needs one of its own.
  parent.createChild('div', 'profiles-toolbar').append(toolbar);
  return toolbar;
}

/**
 * Clearing and loading go to the panel, and other actions to the shown profile. The result is
 * false if there is no profile to act on, as when the launcher is visible or the panel is hidden.
 */
export class ActionDelegate implements Delegate {
  handleAction(context: Context, actionId: string): boolean {
    const panel = context.flavor(ProfilesPanel);
    if (panel && actionId === 'profiler.clear-all') {
      panel.reset();
      return true;
    }
    if (panel && actionId === 'profiler.load-from-file') {
      panel.showLoadFromFileDialog();
      return true;
    }
    const profile = context.flavor(ProfileHeader);
    return Boolean(profile && handleProfileAction(profile, actionId));
  }
}
