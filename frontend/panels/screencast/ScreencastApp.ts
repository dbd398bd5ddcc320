/*
 * Puts the inspector into a split view and shows the picture of the primary page beside it. One
 * instance serves as app, app provider, toolbar item and model observer. The arrival and removal
 * of capture models create and dispose the screencast view, and clicks on the toggle change a
 * setting. Both ways end in one method that derives the layout and the toggle from the setting and
 * the presence of a view.
 */
import type {App} from '#core/common/registration/App.ts';
import type {AppProvider} from '#core/common/registration/AppProvider.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {ScreenCaptureModel} from '#core/sdk/page/ScreenCaptureModel.ts';
import {type SDKModelObserver, TargetManager} from '#core/sdk/target/TargetManager.ts';
import {SplitWidget} from '#ui/legacy/layout/SplitWidget.ts';
import type {ToolbarItemProvider} from '#ui/legacy/toolbar/Toolbar.ts';
import {ToolbarToggle} from '#ui/legacy/toolbar/ToolbarToggle.ts';
import {InspectorView} from '#ui/legacy/views/InspectorView.ts';
import {RootView} from '#ui/legacy/widget/RootView.ts';
import {ScreencastView} from './ScreencastView.ts';

const UIStrings = {toggleScreencast: 'Toggle screencast'} as const;
const str_ = i18n.registerUIStrings('panels/screencast/ScreencastApp', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Created on first use and then shared, so that the toolbar item and the layout act on the same
 * state.
 */
let instance: ScreencastApp | undefined;

/** The main view, and beside it the picture of the primary page while there is one and the user wants it. */
export class ScreencastApp implements App, AppProvider, ToolbarItemProvider, SDKModelObserver<ScreenCaptureModel> {
  readonly #enabledSetting = Settings.instance().createSetting('screencast-enabled', true);
  readonly #toggle = new ToolbarToggle(
    i18nString(UIStrings.toggleScreencast),
    'devices',
    undefined,
    'toggle-screencast',
  );
  #rootSplit: SplitWidget | null = null;
  #screenCaptureModel: ScreenCaptureModel | null = null;
  #screencastView: ScreencastView | null = null;

  private constructor() {
    this.#toggle.setToggled(this.#enabledSetting.get());
    // There is nothing to show until a capture model of the primary page arrives.
    this.#toggle.setEnabled(false);
    this.#toggle.addEventListener('Click', () => {
      this.#enabledSetting.set(this.#toggle.isToggled());
      this.#onScreencastEnabledChange();
    });
    TargetManager.instance().observeModels(ScreenCaptureModel, this);
  }

  static instance(): ScreencastApp {
    instance ??= new ScreencastApp();
    return instance;
  }

  createApp(): App {
    return this;
  }

  item(): ToolbarToggle {
    return this.#toggle;
  }

  presentUI(document: Document): void {
    const rootView = new RootView();
    const inspectorView = InspectorView.instance();
    const split = new SplitWidget(true, true, 'inspector-view.screencast-split-view-state', 300, 300);
    this.#rootSplit = split;
    split.show(rootView.element);
    // Only the sidebar, which holds the inspector, is visible until there is a picture.
    split.hideMain();
    split.setSidebarWidget(inspectorView);
    split.setDefaultFocusedChild(inspectorView);
    inspectorView.setOwnerSplit(split);
    rootView.attachToDocument(document);
    rootView.focus();
  }

  modelAdded(screenCaptureModel: ScreenCaptureModel): void {
    // Other targets can have capture models too, but a single page is shown.
    if (screenCaptureModel.target() !== TargetManager.instance().primaryPageTarget()) {
      return;
    }
    this.#screenCaptureModel = screenCaptureModel;
    this.#toggle.setEnabled(true);
    this.#screencastView = new ScreencastView(screenCaptureModel);
    this.#rootSplit?.setMainWidget(this.#screencastView);
    this.#onScreencastEnabledChange();
  }

  modelRemoved(screenCaptureModel: ScreenCaptureModel): void {
    // The removal of a model that was passed over in modelAdded must not close the current
    // picture.
    if (screenCaptureModel !== this.#screenCaptureModel) {
      return;
    }
    this.#screenCaptureModel = null;
    this.#toggle.setEnabled(false);
    this.#screencastView?.dispose();
    // Cleared before the layout is updated, as the update takes a missing view as the reason to
    // hide the main part.
    this.#screencastView = null;
    this.#onScreencastEnabledChange();
  }

  #onScreencastEnabledChange(): void {
    const split = this.#rootSplit;
    if (!split) {
      return;
    }
    // The setting holds the user's wish and isn't changed here. If the page goes away, the toggle
    // goes off, but the wish is still there when the next page arrives.
    const isEnabled = this.#enabledSetting.get() && this.#screencastView !== null;
    this.#toggle.setToggled(isEnabled);
    if (isEnabled) {
      split.showBoth();
    } else {
      split.hideMain();
    }
  }
}
