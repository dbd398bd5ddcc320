/*
 * Builds the bar above the rules, with the filter, the layers toggle, the new-rule button and the
 * rendering shortcuts, and manages the slot below it, where one sub-pane can be open. The pane
 * calls update after each rebuild, which enables or hides buttons to suit the selected node.
 * Sub-panes, including those of other toolbar items, go through showToolbarPane, which keeps the
 * open widget, its toggle and the running slide consistent. Items registered elsewhere arrive
 * later, and ready tells when the bar is complete.
 */
import '#ui/legacy/toolbar/Toolbar.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {naturalOrderComparator} from '#core/platform/StringUtilities.ts';
import {displayNameForURL} from '#models/bindings/ResourceUtils.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {LongClickController} from '#ui/legacy/toolbar/LongClickController.ts';
import {ToolbarButton} from '#ui/legacy/toolbar/ToolbarButton.ts';
import {ToolbarFilter} from '#ui/legacy/toolbar/ToolbarInput.ts';
import type {ToolbarItem} from '#ui/legacy/toolbar/ToolbarItem.ts';
import {ToolbarToggle} from '#ui/legacy/toolbar/ToolbarToggle.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {LayersWidget} from './LayersWidget.ts';
import type {StylesSidebarPane} from './StylesSidebarPane.ts';

const UIStrings = {
  toggleCSSLayers: 'Toggle CSS layers view',
  newStyleRule: 'New Style Rule',
  toggleRenderingEmulations: 'Toggle common rendering emulations',
  automaticDarkMode: 'Automatic dark mode',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/styles/StylesToolbar', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Slides in from above. Played in reverse, the same keyframes slide the sub-pane out.
 */
const SLIDE = {marginTop: ['-60px', '0']};
const SLIDE_MS = 100;

/** The toolbar of the Styles pane, and the one sub-pane that may be open below it. */
export class StylesToolbar {
  /**
   * Must stay the first field, because the toolbar and the slot are created inside it by the
   * initialisers below.
   */
  readonly element = document.createElement('div');
  readonly toolbar = this.element.createChild('rorezuvu-toolbar', 'styles-pane-toolbar');
  readonly filter = new ToolbarFilter(undefined, 1, 1);
  /** Resolves when the toolbar has all its items, including the registered ones. */
  readonly ready: Promise<void>;
  readonly #pane: StylesSidebarPane;
  readonly #slot = this.element
    .createChild('div', 'styles-sidebar-toolbar-pane-container')
    .createChild('div', 'styles-sidebar-toolbar-pane');
  readonly #layersButton = new ToolbarToggle(
    i18nString(UIStrings.toggleCSSLayers),
    'layers',
    'layers-filled',
    undefined,
    false,
  );
  readonly #newRuleButton = new ToolbarButton(
    i18nString(UIStrings.newStyleRule),
    'plus',
    undefined,
    'elements.new-style-rule',
  );
  /**
   * Undefined until the layers view is first needed.
   */
  #layers: LayersWidget | undefined;
  #widget: Widget | null = null;
  #toggle: ToolbarToggle | null = null;
  /** The sub-pane that is sliding out. */
  #leaving: Widget | null = null;
  #slide: Animation | undefined;

  constructor(pane: StylesSidebarPane) {
    this.#pane = pane;
    this.element.className = 'styles-sidebar-pane-toolbar-container';
    this.#layersButton.element.setAttribute(
      'jslog',
      `${VisualLogging.toggleSubpane('css-layers').track({click: true})}`,
    );
    this.#layersButton.setVisible(false);
    // A click while the layers view is open passes null and so closes it.
    this.#layersButton.addEventListener('Click', () =>
      this.showToolbarPane(this.#widget === this.#layersWidget() ? null : this.#layersWidget(), this.#layersButton),
    );

    // Releasing the mouse after a long press also causes a click, which must not add a rule in
    // addition to opening the menu. If the menu was opened by something other than a mouse event,
    // no such click follows and the flag stays false.
    let wasLongClick = false;
    this.#newRuleButton.setLongClickable(true);
    this.#newRuleButton.element.addEventListener('pointerdown', () => (wasLongClick = false));
    new LongClickController(this.#newRuleButton.element, event => {
      wasLongClick = event instanceof MouseEvent;
      this.#showStyleSheetMenu(event);
    });
    this.#newRuleButton.addEventListener(
      'Click',
      () => wasLongClick || void pane.createNewRuleInViaInspectorStyleSheet(),
    );

    this.toolbar.appendToolbarItem(this.filter);
    this.toolbar.appendToolbarItem(this.#layersButton);
    // The last two buttons are appended after the registered items have loaded, which keeps them
    // at the end of the bar.
    this.ready = this.toolbar.appendItemsAtLocation('styles-sidebarpane-toolbar').then(() => {
      this.toolbar.appendToolbarItem(this.#newRuleButton);
      this.toolbar.appendToolbarItem(createRenderingShortcuts());
    });
  }

  update(hasElement: boolean, hasLayers: boolean): void {
    this.#newRuleButton.setEnabled(hasElement);
    this.#layersButton.setVisible(hasLayers);
    // Without layers the view has nothing to show and its button is hidden, so it is closed. If it
    // was never created, #layers is undefined and differs from the null of an empty slot.
    if (!hasLayers && this.#widget === this.#layers) {
      this.showToolbarPane(null, null);
    }
  }

  async revealLayer(path: string): Promise<void> {
    this.showToolbarPane(this.#layersWidget(), this.#layersButton);
    await this.#layersWidget().revealLayer(path);
  }

  /** Slides a sub-pane in, or with null the open one out. Replacing an open one isn't animated. */
  showToolbarPane(widget: Widget | null, toggle: ToolbarToggle | null): void {
    // The old toggle is released before the new one is set, so the order also works if both are
    // the same button.
    this.#toggle?.setToggled(false);
    this.#toggle = toggle;
    toggle?.setToggled(widget !== null);
    const previous = this.#widget;
    // The toggles are up to date at this point, and showing the open widget again would needlessly
    // restart it.
    if (widget === previous) {
      return;
    }
    this.#widget = widget;
    // Cancelling doesn't trigger onfinish, so a widget that was still sliding out is detached here
    // by hand. This also allows reopening that same widget in the middle of its slide.
    this.#slide?.cancel();
    this.#slide = undefined;
    this.#leaving?.detach();
    this.#leaving = null;
    if (!widget) {
      // The widget stays attached while it slides out, though #widget is already null, and is
      // detached at the end.
      this.#leaving = previous;
      this.#slide = this.#slot.animate(SLIDE, {duration: SLIDE_MS, direction: 'reverse'});
      this.#slide.onfinish = () => {
        this.#leaving?.detach();
        this.#leaving = null;
      };
      return;
    }
    previous?.detach();
    widget.show(this.#slot);
    widget.focus();
    if (!previous) {
      this.#slide = this.#slot.animate(SLIDE, SLIDE_MS);
    }
  }

  #layersWidget(): LayersWidget {
    return (this.#layers ??= new LayersWidget(this.#pane.computedStyleModel()));
  }

  #showStyleSheetMenu(event: Event): void {
    const pane = this.#pane;
    const menu = menuBelow(event, this.#newRuleButton.element);
    // Offers style sheets that have a URL of their own. Inline ones are left out, and the
    // inspector's sheet has its own entry at the bottom. Natural order puts a2.css before a10.css.
    const sheets = (pane.cssModel()?.styleSheetHeaders() ?? [])
      .filter(header => !header.isViaInspector() && !header.isInline && header.resourceURL())
      .map(header => ({header, title: displayNameForURL(header.resourceURL())}))
      .sort((a, b) => naturalOrderComparator(a.title, b.title));
    for (const {header, title} of sheets) {
      menu
        .defaultSection()
        .appendItem(title, () => void pane.createNewRuleInStyleSheet(header), {jslogContext: 'style-sheet-header'});
    }
    menu.footerSection().appendItem('inspector-stylesheet', () => void pane.createNewRuleInViaInspectorStyleSheet(), {
      jslogContext: 'inspector-stylesheet',
    });
    void menu.show();
  }
}

/**
 * Opens at the lower left corner of the button, wherever the pointer is.
 */
function menuBelow(event: Event, element: Element): ContextMenu {
  const {left, bottom} = element.getBoundingClientRect();
  return new ContextMenu(event, {x: left, y: bottom});
}

function createRenderingShortcuts(): ToolbarItem {
  const scheme = Settings.instance().moduleSetting<string>('emulated-css-media-feature-prefers-color-scheme');
  const autoDark = Settings.instance().moduleSetting<boolean>('emulate-auto-dark-mode');
  const button = new ToolbarToggle(
    i18nString(UIStrings.toggleRenderingEmulations),
    'brush',
    'brush-filled',
    undefined,
    false,
  );
  button.element.setAttribute('jslog', `${VisualLogging.dropDown('rendering-emulations').track({click: true})}`);
  // The button is lit if a colour scheme or automatic dark mode is being emulated. Since it
  // listens to both settings, it also follows changes made elsewhere.
  const updateButton = (): void => button.setToggled(Boolean(scheme.get()) || autoDark.get());
  scheme.addChangeListener(updateButton);
  autoDark.addChangeListener(updateButton);
  updateButton();
  button.addEventListener('Click', ({data: event}) => {
    // Built anew for each click, so the check marks show the current settings.
    const menu = menuBelow(event, button.element);
    for (const value of ['light', 'dark']) {
      const checked = scheme.get() === value;
      // Choosing a scheme turns automatic dark mode off first. Choosing the entry that is already
      // checked unchecks it.
      const choose = (): void => {
        autoDark.set(false);
        scheme.set(checked ? '' : value);
      };
      menu.defaultSection().appendCheckboxItem(`prefers-color-scheme: ${value}`, choose, {
        checked,
        jslogContext: value === 'light' ? 'prefer-light-color-scheme' : 'prefer-dark-color-scheme',
      });
    }
    menu
      .defaultSection()
      .appendCheckboxItem(i18nString(UIStrings.automaticDarkMode), () => autoDark.set(!autoDark.get()), {
        checked: autoDark.get(),
        jslogContext: 'emulate-auto-dark-mode',
      });
    void menu.show();
  });
  return button;
}
