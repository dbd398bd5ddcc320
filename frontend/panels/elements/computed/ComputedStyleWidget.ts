/*
 * Shows the computed style of the selected element as a filterable tree in which a property opens
 * to the declarations behind it. An update fetches the computed values and the matched styles,
 * turns them into a sorted list of properties, and hands that list to the filter step, which
 * builds the tree. A new filter repeats only this last step on the stored list, while the two
 * checkboxes and model changes run the whole update. Rows are cached on their property, so they
 * survive filtering but are dropped with the list at the next update.
 */
import '#ui/legacy/toolbar/Toolbar.ts';
import {lazy} from '#core/common/async/Lazy.ts';
import * as Color from '#core/common/color/Color.ts';
import {reveal} from '#core/common/registration/Revealer.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import * as i18n from '#core/i18n/i18n.ts';
import * as StringUtilities from '#core/platform/StringUtilities.ts';
import {createPlainTextSearchRegex, escapeForRegExp} from '#core/platform/StringUtilities.ts';
import type {ComputedStyles, CSSMatchedStyles} from '#core/sdk/css/CSSMatchedStyles.ts';
import {cssMetadata} from '#core/sdk/css/CSSMetadata.ts';
import type {CSSProperty} from '#core/sdk/css/CSSProperty.ts';
import {matchDeclaration} from '#core/sdk/css/CSSPropertyParser.ts';
import {
  ColorMatch,
  ColorMatcher,
  StringMatcher,
  URLMatch,
  URLMatcher,
} from '#core/sdk/css/CSSPropertyParserMatchers.ts';
import type {CSSRule} from '#core/sdk/css/CSSRule.ts';
import type {ComputedStyleModel} from '#panels/elements/ComputedStyleModel.ts';
import {ElementsSidebarPane} from '#panels/elements/ElementsSidebarPane.ts';
import {ImagePreviewPopover} from '#panels/elements/ImagePreviewPopover.ts';
import {resolveLonghands} from '#panels/elements/styles/resolveLonghands.ts';
import {
  createRuleOriginNode,
  revealSource,
  ruleLocation,
  selectorAround,
  styleTitle,
} from '#panels/elements/styles/ruleOrigin.ts';
import {Renderer, rendererBase, span} from '#panels/elements/values/Renderer.ts';
import {StringRenderer, URLRenderer} from '#panels/elements/values/textRenderers.ts';
import valueStyles from '#panels/elements/values/values.css?inline';
import {Context} from '#ui/legacy/actions/Context.ts';
import {ColorSwatch} from '#ui/legacy/components/inline_editor/ColorSwatch.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {ContextMenu} from '#ui/legacy/menus/ContextMenu.ts';
import {ToolbarSettingCheckbox} from '#ui/legacy/toolbar/ToolbarCheckbox.ts';
import {ToolbarFilter} from '#ui/legacy/toolbar/ToolbarInput.ts';
import {html} from '#ui/lit/lit.ts';
import {PlatformFontsWidget} from './PlatformFontsWidget.ts';
import {categorizePropertyName, categoryTitle, DefaultCategoryOrder} from './propertyCategories.ts';
import '#panels/elements/components/ComputedStyleProperty.ts';
import '#panels/elements/components/ComputedStyleTrace.ts';
import {TreeOutline} from '#ui/components/tree_outline/TreeOutline.ts';
import type {TreeNode} from '#ui/components/tree_outline/TreeOutlineUtils.ts';
import styles from './computedStyleWidget.css?inline';

const UIStrings = {
  showAll: 'Show all',
  group: 'Group',
  noMatchingProperty: 'No matching property',
  navigateToSelectorSource: 'Navigate to selector source',
  navigateToStyle: 'Navigate to style',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/computed/ComputedStyleWidget', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/**
 * Listed even when no declaration sets them and "Show all" is off.
 */
const ALWAYS_LISTED = new Set(['display', 'height', 'width']);
const MAX_LINK_LENGTH = 30;
/**
 * Compared with `offsetWidth`, in CSS pixels: a width of 259 counts as narrow, 260 does not.
 */
const NARROW_WIDTH = 260;

/** The data of a tree node is the function that renders it. */
type Row = TreeNode<() => unknown>;

interface ComputedProperty {
  name: string;
  value: string;
  /** The declarations that set it, in cascade order. */
  traces: CSSProperty[];
  /** Made on first use and kept while the filter changes. */
  rows: Map<string, Row>;
}

/**
 * Puts a read-only swatch around a color in a value. Text that matched as a color but can't be
 * parsed stays plain text, so nothing is lost from the value.
 */
class ComputedColorRenderer extends rendererBase(ColorMatch) {
  render({text}: ColorMatch): Node[] {
    const color = Color.parse(text);
    if (!color) {
      return [document.createTextNode(text)];
    }
    const swatch = new ColorSwatch();
    swatch.setReadonly(true);
    swatch.renderColor(color);
    swatch.append(span(text));
    return [swatch];
  }
}

/** Standard properties first, then prefixed ones, then custom ones. */
function compareNames(a: string, b: string): number {
  const rank = (name: string): number => (name.startsWith('--') ? 2 : name.startsWith('-webkit') ? 1 : 0);
  // Names are compared only when the ranks are equal, since a difference of 0 falls through `||`.
  // `color` (0) comes before `-webkit-line-clamp` (1), and that before `--accent` (2). Aliases are
  // compared by their canonical names.
  return (
    rank(a) - rank(b) ||
    StringUtilities.compare(cssMetadata().canonicalPropertyName(a), cssMetadata().canonicalPropertyName(b))
  );
}

/** The computed values of the selected element, each with the declarations that set it. */
export class ComputedStyleWidget extends ElementsSidebarPane {
  readonly input = new ToolbarFilter(undefined, 1, 1);
  readonly #showAll = Settings.instance().createSetting('show-inherited-computed-style-properties', false);
  readonly #group = Settings.instance().createSetting('group-computed-styles', false);
  readonly #tree = new TreeOutline<() => unknown>();
  readonly #noMatches: HTMLElement;
  readonly #linkifier = new Linkifier(MAX_LINK_LENGTH);
  readonly #imagePreview = new ImagePreviewPopover(this.contentElement, ImagePreviewPopover.linkOfEvent, () =>
    this.node(),
  );
  #matchedStyles: CSSMatchedStyles | null = null;
  #computedStyles: ComputedStyles = null;
  #properties: ComputedProperty[] = [];
  /**
   * Kept so that an update can apply the current filter to the new list. It must not have the `g`
   * or `y` flag: `test` would then carry `lastIndex` from one property to the next and skip
   * matches.
   */
  #filterRegex: RegExp | null = null;
  /** The categories that were opened by the program. Those that the user closes stay closed until the next filter. */
  readonly #openedCategories = new Set<string>();

  constructor(model: ComputedStyleModel) {
    super(model);
    this.registerRequiredCSS(styles);
    const content = this.contentElement;
    content.classList.add('styles-sidebar-computed-style-widget');
    const toolbar = content.createChild('rorezuvu-toolbar', 'styles-pane-toolbar');
    toolbar.appendToolbarItem(this.input);
    toolbar.appendToolbarItem(new ToolbarSettingCheckbox(this.#showAll, undefined, i18nString(UIStrings.showAll)));
    toolbar.appendToolbarItem(new ToolbarSettingCheckbox(this.#group, undefined, i18nString(UIStrings.group)));
    // An empty input gives null, which lists everything, rather than a pattern.
    this.input.addEventListener('TextChanged', ({data}) =>
      this.filterComputedStyles(data ? createPlainTextSearchRegex(data, 'i') : null),
    );
    this.#showAll.addChangeListener(this.update, this);
    this.#group.addChangeListener(this.update, this);
    this.#noMatches = content.createChild('div', 'gray-info-message');
    this.#noMatches.textContent = i18nString(UIStrings.noMatchingProperty);
    content.append(this.#tree);
    new PlatformFontsWidget(model).show(content);
    this.update();
  }

  /**
   * Tracking and the context flavor last only while the pane is visible; `willHide` undoes both.
   * The width is measured again at the end, because an element that isn't laid out has an
   * `offsetWidth` of 0 and would count as narrow.
   */
  override wasShown(): void {
    Context.instance().setFlavor(ComputedStyleWidget, this);
    this.computedStyleModel().setTracking(this, true);
    super.wasShown();
    this.onResize();
  }

  override willHide(): void {
    super.willHide();
    this.#imagePreview.hide();
    this.computedStyleModel().setTracking(this, false);
    Context.instance().setFlavor(ComputedStyleWidget, null);
  }

  override onResize(): void {
    this.#tree.classList.toggle('computed-narrow', this.contentElement.offsetWidth < NARROW_WIDTH);
  }

  override onCSSModelChanged(): void {
    this.update();
  }

  override onComputedStyleChanged(): void {
    this.update();
  }

  /** Filters down to one property, or to the longhands of a shorthand. */
  showProperty(name: string, isShorthand: boolean): void {
    // A shorthand for which no longhands are known falls back to its own name.
    const longhands = isShorthand ? (cssMetadata().getLonghands(name) ?? []) : [];
    this.input.setValue(name);
    // Matches whole names, so `margin` as a shorthand lists its longhands but not `margin-trim`.
    // The input shows only the given name. The pattern is set after the text, replacing any filter
    // made while `setValue` runs, and it holds until the user types.
    this.filterComputedStyles(new RegExp(`^(${[name, ...longhands].map(escapeForRegExp).join('|')})$`, 'i'));
    this.input.focus();
  }

  filterComputedStyles(regex: RegExp | null): void {
    // Compared by identity. An update passes the stored object and so keeps the record of opened
    // categories, while a new pattern, even one with the same source, clears it.
    if (regex !== this.#filterRegex) {
      this.#filterRegex = regex;
      this.#openedCategories.clear();
    }
    // A match in the name or in the value is enough: `flex` finds both `flex-wrap` and `display:
    // flex`.
    const listed = this.#properties.filter(({name, value}) => !regex || regex.test(name) || regex.test(value));
    const isGrouped = this.#group.get();
    // Categories without a match are left out. A property in two categories gets two ids, such as
    // `text:color` and `appearance:color`, and the `@` keeps category ids apart from those of
    // rows. Without grouping the category is empty and the id is `:color`.
    const tree = isGrouped
      ? DefaultCategoryOrder.flatMap((category): Row[] => {
          const rows = listed
            .filter(({name}) => categorizePropertyName(name).includes(category))
            .map(property => this.#propertyRow(property, category));
          return rows.length
            ? [
                {
                  id: `@${category}`,
                  treeNodeData: () => html`<span>${categoryTitle(category)}</span>`,
                  children: async () => rows,
                },
              ]
            : [];
        })
      : listed.map(property => this.#propertyRow(property, ''));
    this.#tree.data = {tree, compact: true, defaultRenderer: node => node.treeNodeData()};
    if (isGrouped) {
      const added = tree.map(({id}) => id).filter(id => !this.#openedCategories.has(id));
      // The ids belong to the tree that was just assigned, so this has to come after `data` is
      // set.
      void this.#tree.expandNodeIds(added);
      for (const id of added) {
        this.#openedCategories.add(id);
      }
    }
    this.#noMatches.classList.toggle('hidden', tree.length > 0);
  }

  override async doUpdate(): Promise<void> {
    const model = this.computedStyleModel();
    const node = model.elementNode();
    // The two requests run side by side. Without a selected node there are no matched styles, and
    // the list ends up empty.
    const [computed, matchedStyles] = await Promise.all([
      model.fetchComputedStyle(),
      node && this.cssModel()?.cachedMatchedCascadeForNode(node),
    ]);
    // The selection may have moved during the requests. The results would then describe another
    // element, so they are dropped before any field is touched.
    if (node !== model.elementNode() || this.staysShown()) {
      return;
    }
    // The popover and the links belong to rows that are about to be replaced. The linkifier has to
    // be reset before new rows ask it for links, or theirs would go as well.
    this.#imagePreview.hide();
    this.#linkifier.reset();
    this.#matchedStyles = matchedStyles ?? null;
    this.#computedStyles = computed?.computedStyle ?? null;
    // Needs both results. The new entries start with empty row caches, so no row made from the old
    // styles is reused.
    this.#properties = computed && matchedStyles ? this.#listProperties(computed.computedStyle, matchedStyles) : [];
    this.filterComputedStyles(this.#filterRegex);
  }

  /**
   * Works out which computed values to list and joins them with their declarations. Declarations
   * that aren't active in their own style, or have no state in the cascade, count neither as
   * declared nor as traces.
   */
  #listProperties(values: Map<string, string>, matchedStyles: CSSMatchedStyles): ComputedProperty[] {
    const metadata = cssMetadata();
    const declarations = matchedStyles
      .nodeStyles()
      .flatMap(style => style.allProperties())
      .filter(property => property.activeInStyle() && matchedStyles.propertyState(property));
    const declared = new Set(declarations.map(({name}) => metadata.canonicalPropertyName(name)));
    // Grouping here and the lookup below use the same key, so a declaration written under another
    // name with the same competition name is still found. `groupBy` keeps the order of the
    // declarations within a group.
    const traces = Map.groupBy(declarations, ({name}) => matchedStyles.competitionName(name));
    const showAll = this.#showAll.get();
    const listed: ComputedProperty[] = [];
    for (const [name, value] of values) {
      const canonical = metadata.canonicalPropertyName(name);
      // Custom properties are listed only with "Show all", even when the element declares them.
      const isWanted = showAll || ALWAYS_LISTED.has(name) || (declared.has(canonical) && !name.startsWith('--'));
      // An alias is skipped when it has the same value as its canonical property, which is listed
      // in its place. It stays when the values differ or the canonical name has no computed value.
      if (isWanted && (name === canonical || value !== values.get(canonical))) {
        listed.push({name, value, traces: traces.get(matchedStyles.competitionName(name)) ?? [], rows: new Map()});
      }
    }
    return listed.sort((a, b) => compareNames(a.name, b.name));
  }

  /**
   * Builds the value element for a property row or a trace, with colors, URLs and strings drawn by
   * their own renderers. `slot` is the place it takes in the surrounding component, and `rule` is
   * null for a computed value, which belongs to no single rule.
   */
  #renderValue(declaration: {name: string; value: string}, slot: string, rule: CSSRule | null): HTMLElement {
    const parsed = matchDeclaration(declaration.name, declaration.value, [
      new ColorMatcher(),
      new URLMatcher(),
      new StringMatcher(),
    ]);
    const element = Renderer.renderValueElement(declaration, parsed, [
      new ComputedColorRenderer(),
      new URLRenderer({rule, node: this.node()}),
      new StringRenderer(),
    ]);
    element.slot = slot;
    if (parsed?.hasMatches(URLMatch)) {
      // The tree has no styles for links.
      const links = span();
      // Appending moves the nodes, so the element is empty by the time the wrapper goes into it.
      createShadowRootWithCoreStyles(links, {cssFile: valueStyles}).append(...element.childNodes);
      // An inline style on the host wins over `:host` rules in its shadow root, so the value keeps
      // the font of its row.
      links.style.font = 'inherit';
      element.append(links);
    }
    return element;
  }

  /** A property in two categories has a row, with its own elements, in each. */
  #propertyRow(property: ComputedProperty, category: string): Row {
    const {name, traces, rows} = property;
    if (!rows.has(category)) {
      const id = `${category}:${name}`;
      // With no active declaration this is undefined, and both navigation and the context menu do
      // nothing.
      const active = traces.find(trace => this.#matchedStyles?.propertyState(trace) === 'Active');
      // The elements are made when the row is first drawn and reused afterwards. A DOM node can be
      // in only one place, which is why rows can't be shared between categories.
      const draw = lazy(() => {
        const nameElement = Renderer.renderNameElement(name);
        nameElement.slot = 'name';
        return html`<rorezuvu-computed-style-property .traceable=${traces.length > 0} .inherited=${traces.length === 0}
          @onnavigatetosource=${() => active && void reveal(active)}
          @contextmenu=${(event: Event) => active && showContextMenu(event, active)}
          >${nameElement}${this.#renderValue(property, 'value', null)}</rorezuvu-computed-style-property>`;
      });
      // Traces are built only when the row asks for its children. The index keeps their ids apart,
      // as in `layout:display:0` and `layout:display:1`.
      const children = (): Promise<Row[]> =>
        Promise.all(traces.map((trace, index) => this.#traceRow(trace, `${id}:${index}`)));
      // Without traces `children` is left out altogether, which makes the row a leaf. Custom
      // properties are logged under one fixed word instead of the names that page authors gave
      // them.
      rows.set(category, {
        id,
        treeNodeData: draw,
        jslogContext: name.startsWith('--') ? 'custom-property' : name,
        ...(traces.length ? {children} : {}),
      });
    }
    return rows.get(category)!;
  }

  async #traceRow(declaration: CSSProperty, id: string): Promise<Row> {
    const {ownerStyle} = declaration;
    // Looks for the shorthand that this very object came from; `includes` compares by identity, so
    // an equal declaration elsewhere in the style doesn't count.
    const shorthand = ownerStyle.allProperties().find(each => each.getLonghandProperties().includes(declaration));
    if (shorthand && this.#matchedStyles) {
      // Awaited so that the longhands are resolved before the value is rendered below.
      await resolveLonghands(shorthand, this.#matchedStyles, this.#computedStyles);
    }
    const rule = ownerStyle.parentRule;
    // The first non-empty text is the selector, with 'element.style' as the last resort. Any state
    // other than 'Overloaded' counts as active here.
    const data = {
      selector: styleTitle(ownerStyle) || selectorAround(ownerStyle) || 'element.style',
      active: this.#matchedStyles?.propertyState(declaration) !== 'Overloaded',
      ruleOriginNode: createRuleOriginNode(this.#linkifier, rule),
      onNavigateToSource: (event: Event) => {
        event.consume(true);
        void reveal(declaration);
      },
    };
    const template = html`<rorezuvu-computed-style-trace .data=${data} @contextmenu=${(event: Event) => showContextMenu(event, declaration)}
      >${this.#renderValue(declaration, 'trace-value', rule)}</rorezuvu-computed-style-trace>`;
    // The template is built once, so drawing the row again reuses the same value element.
    return {id, treeNodeData: () => template};
  }
}

function showContextMenu(event: Event, declaration: CSSProperty): void {
  const menu = new ContextMenu(event);
  const location = ruleLocation(declaration.ownerStyle.parentRule);
  // A declaration whose rule has no source location gets only the entry that leads to the
  // declaration itself.
  if (location) {
    menu.defaultSection().appendItem(i18nString(UIStrings.navigateToSelectorSource), () => revealSource(location), {
      jslogContext: 'navigate-to-selector-source',
    });
  }
  menu.defaultSection().appendItem(i18nString(UIStrings.navigateToStyle), () => void reveal(declaration), {
    jslogContext: 'navigate-to-style',
  });
  void menu.show();
}
