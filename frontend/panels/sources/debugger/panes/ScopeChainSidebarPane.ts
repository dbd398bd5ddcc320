/*
 * Shows the variables of the selected call frame as a tree with one section per scope. A change of
 * the CallFrame flavor leads to flavorChanged, which drops the old frame's model, puts up a
 * message and listens to a new ScopeChainModel. When that model reports scopes, the sections are
 * rebuilt, but not before value edits in the tree have ended. The field holding the latest scopes
 * links the two paths: an update that has waited compares itself with it and gives up if it is out
 * of date.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {CallFrame} from '#core/sdk/debugger/CallFrame.ts';
import type {ScopeChainEntry} from '#core/sdk/debugger/Scope.ts';
import {ScopeChainModel} from '#models/source_map_scopes/ScopeChainModel.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import type {ContextFlavorListener} from '#ui/legacy/actions/ContextFlavorListener.ts';
import {ObjectPropertiesSectionsTreeOutline} from '#ui/legacy/components/object_ui/ObjectPropertiesSection.ts';
import {ObjectPropertiesSectionsTreeExpandController} from '#ui/legacy/components/object_ui/ObjectPropertiesSectionsTreeExpandController.ts';
import {PropertyListMode} from '#ui/legacy/components/object_ui/ObjectPropertyTreeElement.ts';
import {RootElement} from '#ui/legacy/components/object_ui/RootElement.ts';
import {cancelValueEditsIn, finishValueEditsIn, valueEditsIn} from '#ui/legacy/components/object_ui/valueEdits.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {VBox} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import paneStyles from './paneList.css?inline';
import styles from './scopeChainSidebarPane.css?inline';

const UIStrings = {
  loading: 'Loading...',
  notPaused: 'Not paused',
  noVariables: 'No variables',
  /** @example {makeCounter} PH1 */
  closureS: 'Closure ({PH1})',
  closure: 'Closure',
} as const;
const str_ = i18n.registerUIStrings('panels/sources/debugger/panes/ScopeChainSidebarPane', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** The sections fill one by one. Keeping the pane's height for this long preserves the sidebar's scroll position. */
const HOLD_HEIGHT_TIME = 300;

let instance: ScopeChainSidebarPane | undefined;

/** The variables of the selected call frame, a section for each scope. */
export class ScopeChainSidebarPane extends VBox implements ContextFlavorListener {
  readonly #tree = new ObjectPropertiesSectionsTreeOutline();
  readonly #expandController = new ObjectPropertiesSectionsTreeExpandController(this.#tree);
  readonly #linkifier = new Linkifier();
  readonly #info = document.createElement('div');
  #model: ScopeChainModel | null = null;
  /** The latest that are known of the selected frame. */
  #scopes: ScopeChainEntry[] | null = null;
  #heightTimer?: number;

  private constructor() {
    super(true);
    this.registerRequiredCSS(paneStyles);
    this.contentElement.setAttribute('jslog', `${VisualLogging.section('sources.scope-chain')}`);
    this.#tree.registerRequiredCSS(styles);
    this.#tree.setShowSelectionOnKeyboardFocus(true);
    this.#info.className = 'gray-info-message';
    this.#info.tabIndex = -1;
    // A frame may have been selected before the pane was built, so the constructor takes the
    // current flavor itself.
    this.flavorChanged();
  }

  static instance({forceNew = false} = {}): ScopeChainSidebarPane {
    if (!instance || forceNew) {
      instance = new ScopeChainSidebarPane();
    }
    return instance;
  }

  /** Assigns what the user has typed. Null if there is nothing to wait for. */
  static finishEdits(): Promise<unknown> | null {
    // Reads the variable and not instance(), so that asking for open edits never builds the pane.
    return instance ? finishValueEditsIn(instance.#tree.rootElement()) : null;
  }

  flavorChanged(): void {
    const frame = Context.instance().flavor(CallFrame);
    // After a step, what is half typed would be assigned in the next pause, perhaps to a variable of another function.
    cancelValueEditsIn(this.#tree.rootElement());
    this.#model?.dispose();
    // An update of the former frame may still be waiting for an edit to end. With null here its
    // comparison fails, so it can't draw old scopes under the new frame.
    this.#scopes = null;
    this.#model = frame && new ScopeChainModel(frame);
    this.#model?.addEventListener('ScopeChainUpdated', ({data}) => void this.#update(data.scopeChain));
    this.#linkifier.reset();
    // The height has to be read while the old sections are still in place, before replaceChildren
    // swaps them for the message. Without a frame it is 0, which lets the pane shrink at once.
    this.#holdHeight(frame ? this.element.offsetHeight : 0);
    this.#info.textContent = i18nString(frame ? UIStrings.loading : UIStrings.notPaused);
    this.contentElement.replaceChildren(this.#info);
  }

  override focus(): void {
    if (!this.hasFocus() && this.#model) {
      this.#tree.forceSelect();
    }
  }

  #holdHeight(height: number): void {
    const {style} = this.contentElement;
    style.minHeight = `${height}px`;
    // An earlier timer would otherwise end the newer hold too soon, for instance when the user
    // steps twice within 300 ms.
    window.clearTimeout(this.#heightTimer);
    this.#heightTimer = window.setTimeout(() => style.removeProperty('min-height'), HOLD_HEIGHT_TIME);
  }

  /** A source map may come at any time, also while the user types a new value. */
  async #update(scopes: ScopeChainEntry[]): Promise<void> {
    this.#scopes = scopes;
    await valueEditsIn(this.#tree.rootElement());
    // Suppose list A waits for an edit and list B arrives. Both calls resume once the edit ends,
    // but the field now holds B, so A is dropped and the tree is built once.
    if (scopes === this.#scopes) {
      this.#showScopes(scopes);
    }
  }

  #showScopes(scopes: ScopeChainEntry[]): void {
    this.#tree.removeChildren();
    this.contentElement.replaceChildren(this.#tree.element);
    let isOutsideFunction = false;
    for (const scope of scopes) {
      const section = this.#createSection(scope);
      const isLocal = scope.type() === 'local';
      // With the scopes block, local, closure, global in this order, block and local are expanded,
      // closure stays closed because it comes after local, and global is never expanded here. If
      // there is no local scope, everything but global opens.
      if (scope.type() !== 'global' && (isLocal || !isOutsideFunction)) {
        section.expand();
      }
      isOutsideFunction ||= isLocal;
      this.#tree.appendChild(section);
    }
    this.#tree.firstChild()?.select(true);
  }

  #createSection(scope: ScopeChainEntry): RootElement {
    const title = titleOf(scope);
    // The description is left out where it would repeat the title, or where there is no title.
    const subtitle = title && title !== scope.description() ? scope.description() : '';
    const header = document.createElement('div');
    header.className = 'scope-chain-sidebar-pane-section-header tree-element-title';
    const icon = scope.icon();
    if (icon) {
      Object.assign(header.createChild('img', 'scope-chain-sidebar-pane-section-icon'), {src: icon, alt: ''});
    }
    header.createChild('div', 'scope-chain-sidebar-pane-section-title').textContent = title;
    header.createChild('div', 'scope-chain-sidebar-pane-section-subtitle').textContent = subtitle;

    const placeholder = ['local', 'closure'].includes(scope.type()) ? i18nString(UIStrings.noVariables) : null;
    const extras = scope.extraProperties();
    const section = new RootElement(scope.object(), this.#linkifier, placeholder, PropertyListMode.All, extras);
    section.title = header;
    section.listItemElement.classList.add('scope-chain-sidebar-pane-section');
    ARIAUtils.setLabel(section.listItemElement, title);
    // The id consists of text alone, so a scope gets the same id whenever the sections are
    // rebuilt, although the RootElement is new. Scopes with equal title and subtitle share one.
    this.#expandController.watchSection(subtitle ? `${title}:${subtitle}` : title, section);
    return section;
  }
}

function titleOf(scope: ScopeChainEntry): string {
  if (scope.type() !== 'closure') {
    return scope.typeName();
  }
  // A closure of makeCounter becomes "Closure (makeCounter)", one without a name plain "Closure".
  const name = scope.name();
  return name ? i18nString(UIStrings.closureS, {PH1: name}) : i18nString(UIStrings.closure);
}
