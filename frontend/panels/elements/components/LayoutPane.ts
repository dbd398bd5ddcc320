/*
 * Finds the grid and flex containers of the page and draws a row for each, with controls for its
 * overlay. One shared instance does the work, and it listens to settings, DOM models and the
 * selected node just while it is shown. Changes lead to LayoutPane.refresh and from there to
 * render, which queries the page anew. Whether an overlay is on, and its colour, is kept by the
 * overlay model: the controls write to it, its events cause a refresh, and the rows read it back.
 */
import {Throttler} from '#core/common/async/Throttler.ts';
import {type EventDescriptor, removeEventListeners} from '#core/common/events/EventTarget.ts';
import {reveal} from '#core/common/registration/Revealer.ts';
import {moduleSetting, type Setting} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {toKebabCase} from '#core/platform/StringUtilities.ts';
import {DOMModel} from '#core/sdk/dom/DOMModel.ts';
import {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import '#ui/components/buttons/Button.ts';
import {legacyWrapper, WrappableComponent} from '#ui/components/legacy_wrapper/LegacyWrapper.ts';
import '#ui/components/node_text/NodeText.ts';
import * as RenderCoordinator from '#ui/components/render_coordinator/render_coordinator.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {Widget} from '#ui/legacy/widget/Widget.ts';
import {html, live, render, repeat} from '#ui/lit/lit.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './layoutPane.css?inline';

const UIStrings = {
  grid: 'Grid',
  flexbox: 'Flexbox',
  overlayDisplaySettings: 'Overlay display settings',
  gridOverlays: 'Grid overlays',
  noGridLayouts: 'No grid layouts found on this page',
  flexboxOverlays: 'Flexbox overlays',
  noFlexboxLayouts: 'No flexbox layouts found on this page',
  chooseColor: 'Choose the overlay color for this element',
  colorPickerOpened: 'Color picker opened.',
  showElement: 'Show element in the Elements panel',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/components/LayoutPane', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * The controls appear in this order. A name added here gets both its control and its change
 * listener without further code.
 */
const GRID_SETTINGS = ['show-grid-line-labels', 'show-grid-track-sizes', 'show-grid-areas', 'extend-grid-lines'];
/** The page looks through all its nodes for each update. */
const UPDATE_INTERVAL = 1000;

/**
 * These words become part of method names on the overlay model, so their spelling matters.
 */
type Kind = 'Grid' | 'Flex';

/**
 * The right arrow opens the section and the left one closes it, whatever its state was. The
 * listener has to sit inside a "details" element.
 */
function toggleByArrowKey(event: KeyboardEvent): void {
  if (event.key === 'ArrowLeft' || event.key === 'ArrowRight') {
    (event.currentTarget as Element).closest('details')!.open = event.key === 'ArrowRight';
  }
}

/**
 * Serves keydown and keyup alike. The default action is cancelled for both, but the picker opens
 * on keyup, so a held key, which repeats keydown, opens it once.
 */
function openColorPickerByKey(event: KeyboardEvent): void {
  if (event.key === 'Enter' || event.key === ' ') {
    event.preventDefault();
    if (event.type === 'keyup') {
      (event.currentTarget as HTMLElement).click();
      ARIAUtils.alert(i18nString(UIStrings.colorPickerOpened));
    }
  }
}

function renderSetting(setting: Setting<unknown>): unknown {
  const {name} = setting;
  if (setting.type() === 'boolean') {
    // With "live", lit compares against the current state of the checkbox and not against the
    // value it rendered last. Otherwise a box that the user has changed could keep its state when
    // the setting says something else.
    return html`<label title=${setting.title()} jslog=${VisualLogging.toggle(name).track({click: true})}>
      <input type="checkbox" .checked=${live(Boolean(setting.get()))}
        @change=${(event: Event) => setting.set((event.target as HTMLInputElement).checked)} />${setting.title()}
    </label>`;
  }
  // Settings of other types become a list of their options. Their values should be strings,
  // because the select hands back a string, which is then compared strictly with each option.
  return html`<select title=${setting.title()} jslog=${VisualLogging.dropDown(name).track({change: true})}
    @change=${(event: Event) => setting.set((event.target as HTMLSelectElement).value)}>
    ${setting.options().map(
      ({value, title}) =>
        html`<option value=${value} .selected=${live(value === setting.get())}
          jslog=${VisualLogging.item(toKebabCase(String(value))).track({click: true})}>${title}</option>`,
    )}
  </select>`;
}

/** Each row stays with its node, so an open colour picker does too. */
const renderContainers = (nodes: DOMNode[], kind: Kind): unknown =>
  repeat(
    nodes,
    node => node,
    node => renderContainer(node, kind),
  );

function renderContainer(node: DOMNode, kind: Kind): unknown {
  // Taken from the node itself, since the list can mix nodes of several targets and an id has a
  // meaning just within its own model.
  const model = node.domModel().overlayModel();
  // The overlay model uses two words for flexbox: "FlexContainer" in the methods for visibility
  // and "Flex" in those for colour. Ticking a flex row calls
  // highlightFlexContainerInPersistentOverlay, while choosing its colour calls
  // setColorOfFlexInPersistentOverlay.
  const overlay = kind === 'Grid' ? 'Grid' : 'FlexContainer';
  const label = {nodeTitle: node.localName(), nodeId: node.getAttribute('id'), nodeClasses: node.classNames()};
  const toggle = ({target}: Event): void =>
    model[`${(target as HTMLInputElement).checked ? 'highlight' : 'hide'}${overlay}InPersistentOverlay`](node.id);
  // Bound to "input" as well as "change", so the overlay follows while the user is still trying
  // out colours.
  const setColor = ({target}: Event): void =>
    model[`setColorOf${kind}InPersistentOverlay`](node.id, (target as HTMLInputElement).value);
  // The page scrolls to the node after the reveal has succeeded. If it fails, nothing more happens
  // and no rejection is left unhandled.
  const show = (): void =>
    void reveal(node).then(
      () => node.scrollIntoView(),
      () => {},
    );
  const showTitle = i18nString(UIStrings.showElement);
  return html`<div class="element" jslog=${VisualLogging.item()}>
    <label jslog=${VisualLogging.toggle().track({click: true})}>
      <input type="checkbox" .checked=${live(model[`isHighlighted${overlay}InPersistentOverlay`](node.id))} @change=${toggle} />
      <rorezuvu-node-text .data=${label} @mouseenter=${() => node.highlight()}
        @mouseleave=${() => OverlayModel.hideDOMNodeHighlight()}></rorezuvu-node-text>
    </label>
    <input type="color" title=${i18nString(UIStrings.chooseColor)} .value=${live(model[`colorOf${kind}InPersistentOverlay`](node.id))}
      jslog=${VisualLogging.showStyleEditor('color').track({click: true})}
      @input=${setColor} @change=${setColor} @keydown=${openColorPickerByKey} @keyup=${openColorPickerByKey} />
    <rorezuvu-button aria-label=${showTitle} @click=${show}
      .data=${{variant: 'icon', size: 'SMALL', iconName: 'select-element', title: showTitle, jslogContext: 'elements.select-element'}}
    ></rorezuvu-button>
  </div>`;
}

/**
 * Kept outside the class so that refresh can check for a pane without creating one.
 */
let instance: LayoutPane | undefined;

/** Lists the grid and flex containers of the page, and switches their overlays. */
export class LayoutPane extends WrappableComponent {
  readonly #shadow = createShadowRootWithCoreStyles(this, {cssFile: styles});
  readonly #settings = GRID_SETTINGS.map(name => moduleSetting(name));
  readonly #showUserAgentShadow = moduleSetting<boolean>('show-ua-shadow-dom');
  readonly #models = new Map<DOMModel, EventDescriptor[]>();
  #listeners: EventDescriptor[] = [];
  readonly #throttler = new Throttler(UPDATE_INTERVAL);
  #generation = 0;

  static instance(): LayoutPane {
    if (!instance) {
      instance = new LayoutPane();
      const {element} = legacyWrapper(Widget, instance);
      element.style.minWidth = 'min-content';
      element.style.overflow = 'auto';
      element.setAttribute('jslog', `${VisualLogging.pane('layout').track({resize: true})}`);
    }
    return instance;
  }

  /** Updates the lists if the pane is visible. */
  static refresh(): void {
    // Uses no "this", so the function itself can serve as a listener and be removed again by the
    // same reference. It does nothing before the pane exists or while it is hidden, which also
    // covers a throttled call that comes due after hiding.
    if (instance?.wrapper?.isShowing()) {
      void instance.render();
    }
  }

  override wasShown(): void {
    // What is registered here is undone in willHide, so showing the pane again does not leave two
    // sets of listeners.
    this.#listeners = [...this.#settings, this.#showUserAgentShadow].map(each =>
      each.addChangeListener(LayoutPane.refresh),
    );
    TargetManager.instance().observeModels(DOMModel, this, {scoped: true});
    Context.instance().addFlavorChangeListener(DOMNode, LayoutPane.refresh);
  }

  override willHide(): void {
    removeEventListeners(this.#listeners);
    Context.instance().removeFlavorChangeListener(DOMNode, LayoutPane.refresh);
    TargetManager.instance().unobserveModels(DOMModel, this);
    // The listeners on the models have to be removed as well. Deleting the current key while
    // walking through the keys of a Map is allowed and skips no entry.
    for (const model of this.#models.keys()) {
      this.modelRemoved(model);
    }
  }

  modelAdded(model: DOMModel): void {
    // One throttler serves all models, so a burst of DOM changes, even across targets, does not
    // start a search for every node. Overlay changes below refresh without this delay, so the rows
    // soon match the overlays.
    const refreshSoon = (): void => void this.#throttler.schedule(LayoutPane.refresh);
    this.#models.set(model, [
      // A changed "display" is reported by the page, but not that of new nodes.
      model.addEventListener('NodeInserted', refreshSoon),
      model.addEventListener('NodeRemoved', refreshSoon),
      model.addEventListener('ChildNodeCountUpdated', refreshSoon),
      model.overlayModel().addEventListener('PersistentGridOverlayStateChanged', LayoutPane.refresh),
      model.overlayModel().addEventListener('PersistentFlexContainerOverlayStateChanged', LayoutPane.refresh),
    ]);
  }

  modelRemoved(model: DOMModel): void {
    // The fallback covers a model that has no entry in the map, for example because willHide has
    // already removed it.
    removeEventListeners(this.#models.get(model) ?? []);
    this.#models.delete(model);
  }

  override async render(): Promise<void> {
    // Numbers the calls, as a later one can start while this one waits for the page. If call 1 is
    // still waiting when call 2 begins, the field holds 2, and call 1 then stops without drawing
    // its older result over the newer one.
    const generation = ++this.#generation;
    const [grids, flexes] = await Promise.all([this.#findContainers('grid'), this.#findContainers('flex')]);
    if (generation !== this.#generation) {
      return;
    }
    const summary = (title: string, context: string) =>
      html`<summary @keydown=${toggleByArrowKey} jslog=${VisualLogging.sectionHeader(context).track({click: true})}>${i18nString(title)}</summary>`;
    const section = (title: string, context: string, content: unknown) =>
      html`<section jslog=${VisualLogging.section(context)}><h3>${i18nString(title)}</h3>${content}</section>`;
    // In the template, "open" is a fixed attribute that lit sets when it first creates the
    // elements. Later renderings don't touch it, so a section that the user has closed stays
    // closed.
    await RenderCoordinator.write('LayoutPane render', () =>
      render(
        html`<details open>
          ${summary(UIStrings.grid, 'grid-settings')}
          ${section(UIStrings.overlayDisplaySettings, 'grid-settings', this.#settings.map(renderSetting))}
          ${section(
            grids.length ? UIStrings.gridOverlays : UIStrings.noGridLayouts,
            'grid-overlays',
            renderContainers(grids, 'Grid'),
          )}
        </details>
        <details open>
          ${summary(UIStrings.flexbox, 'flexbox-overlays')}
          ${section(
            flexes.length ? UIStrings.flexboxOverlays : UIStrings.noFlexboxLayouts,
            'flexbox-overlays',
            renderContainers(flexes, 'Flex'),
          )}
        </details>`,
        this.#shadow,
      ),
    );
  }

  async #findContainers(display: string): Promise<DOMNode[]> {
    // Inline containers count too: "grid" searches for "grid" and "inline-grid".
    const values = [display, `inline-${display}`].map(value => ({name: 'display', value}));
    const models = TargetManager.instance().models(DOMModel, {scoped: true});
    const lists = await Promise.all(
      models.map(async model => {
        // Each model handles its own failure. A rejection would otherwise fail the whole
        // Promise.all, and the containers of the other targets would be lost with it.
        try {
          return (await model.getNodesByStyle(values, true)).map(id => model.nodeForId(id));
        } catch (error) {
          console.warn(error);
          return [];
        }
      }),
    );
    // An id without a known node yields null and is dropped first, because the next filter calls a
    // method on the node. That filter hides nodes inside the browser's own shadow roots unless the
    // setting shows them.
    return lists
      .flat()
      .filter(node => node !== null)
      .filter(node => this.#showUserAgentShadow.get() || !node.ancestorUserAgentShadowRoot());
  }
}

customElements.define('rorezuvu-layout-pane', LayoutPane);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-layout-pane': LayoutPane;
  }
}
