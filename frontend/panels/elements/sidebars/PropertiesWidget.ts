/*
 * Lists the JavaScript properties of the node in the DOMNode flavor as a tree, with a text filter
 * and a switch for empty values. An update resolves the node to a remote object, loads its
 * properties into detached rows and has renewRows() bring them into the visible tree. It is
 * scheduled when the flavor changes or when the DOM reports a change to that node. Filtering only
 * hides or shows existing rows, so a change of the text or the switch needs no request to the
 * page, but it has to be repeated after an update.
 */
import '#ui/legacy/toolbar/Toolbar.ts';
import {Settings} from '#core/common/settings/Settings.ts';
import {Action as UserAction, userMetrics} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {createPlainTextSearchRegex} from '#core/platform/StringUtilities.ts';
import {DOMModel} from '#core/sdk/dom/DOMModel.ts';
import {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {ObjectPropertiesSectionsTreeOutline} from '#ui/legacy/components/object_ui/ObjectPropertiesSection.ts';
import {ObjectPropertiesSectionsTreeExpandController} from '#ui/legacy/components/object_ui/ObjectPropertiesSectionsTreeExpandController.ts';
import {ObjectPropertyTreeElement} from '#ui/legacy/components/object_ui/ObjectPropertyTreeElement.ts';
import {renewRows} from '#ui/legacy/components/object_ui/renewRows.ts';
import {ToolbarSettingCheckbox} from '#ui/legacy/toolbar/ToolbarCheckbox.ts';
import {ToolbarFilter} from '#ui/legacy/toolbar/ToolbarInput.ts';
import {TreeElement} from '#ui/legacy/tree/TreeElement.ts';
import {ThrottledWidget} from '#ui/legacy/widget/ThrottledWidget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import styles from './nodeWidgets.css?inline';

const UIStrings = {
  showAll: 'Show all',
  showAllTooltip: 'When unchecked, only properties whose values are neither null nor undefined will be shown',
  noMatchingProperty: 'No matching property',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/sidebars/PropertiesWidget', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const OBJECT_GROUP = 'properties-sidebar-pane';

/** The JavaScript properties of the selected node. */
export class PropertiesWidget extends ThrottledWidget {
  readonly #showAll = Settings.instance().createSetting('show-all-properties', false);
  readonly #tree = new ObjectPropertiesSectionsTreeOutline({readOnly: true});
  readonly #noMatches: HTMLElement;
  /**
   * Null while the filter field is empty, so that names don't matter.
   */
  #filter: RegExp | null = null;
  #lastRequestedNode: DOMNode | null = null;

  constructor(throttlingTimeout?: number) {
    super(true, throttlingTimeout);
    this.registerRequiredCSS(styles);
    this.contentElement.setAttribute('jslog', `${VisualLogging.pane('element-properties').track({resize: true})}`);

    const filter = new ToolbarFilter(undefined, 1, 1);
    filter.addEventListener('TextChanged', ({data: text}) => {
      // The typed text is taken literally and without regard to case, so a dot matches only a dot.
      this.#filter = text ? createPlainTextSearchRegex(text, 'i') : null;
      this.filterList();
    });
    const toolbar = this.contentElement
      .createChild('div', 'properties-widget-toolbar')
      .createChild('rorezuvu-toolbar', 'styles-pane-toolbar');
    toolbar.appendToolbarItem(filter);
    toolbar.appendToolbarItem(
      new ToolbarSettingCheckbox(this.#showAll, i18nString(UIStrings.showAllTooltip), i18nString(UIStrings.showAll)),
    );
    this.#showAll.addChangeListener(this.filterList, this);

    this.#noMatches = this.contentElement.createChild('div', 'gray-info-message hidden');
    this.#noMatches.textContent = i18nString(UIStrings.noMatchingProperty);
    this.#tree.setShowSelectionOnKeyboardFocus(true, false);
    this.#tree.addEventListener('ElementExpanded', () => userMetrics.actionTaken(UserAction.DOMPropertiesExpanded));
    new ObjectPropertiesSectionsTreeExpandController(this.#tree);
    this.contentElement.createChild('div', 'scroller').append(this.#tree.element);

    // Some of these events carry the node itself and others an object that holds it, so both
    // shapes are unwrapped. Changes to other nodes are ignored.
    const onNodeChange = ({data}: {data: DOMNode | {node: DOMNode}}): void => {
      if ((data instanceof DOMNode ? data : data.node) === Context.instance().flavor(DOMNode)) {
        this.update();
      }
    };
    for (const event of ['AttrModified', 'AttrRemoved', 'CharacterDataModified', 'ChildNodeCountUpdated'] as const) {
      TargetManager.instance().addModelListener(DOMModel, event, onNodeChange, undefined, {scoped: true});
    }
    Context.instance().addFlavorChangeListener(DOMNode, this.update, this);
    this.update();
  }

  override async doUpdate(): Promise<void> {
    // Released through the previous node, whose runtime holds the group, and therefore before the
    // field gets the new node. The comparison below needs the old value, too.
    this.#lastRequestedNode?.domModel().runtimeModel().releaseObjectGroup(OBJECT_GROUP);
    const node = Context.instance().flavor(DOMNode);
    const isSameNode = node === this.#lastRequestedNode;
    this.#lastRequestedNode = node;
    const object = await node?.resolveToObject(OBJECT_GROUP);
    // A node that can't be resolved leaves the tree as it is. If no node is selected, the code
    // goes on with no properties and empties the tree.
    if (node && !object) {
      return;
    }
    const properties = object && (await RemoteObject.loadFromObjectPerProto(object, true)).properties;
    const rows = new TreeElement();
    if (properties?.length) {
      ObjectPropertyTreeElement.populateWithProperties(rows, properties, null, true, true, object!);
    }
    if (!isSameNode) {
      // Rows of another node are removed at once, while those of the same node stay for
      // renewRows() to work on.
      this.#tree.removeChildren();
    }
    // The promise is awaited only after filtering, so rows that are already in the tree don't
    // appear unfiltered while the rest is pending.
    const renewal = renewRows(this.#tree.rootElement(), rows);
    this.filterList();
    await renewal;
  }

  filterList(): void {
    const options = {includeNullOrUndefinedValues: this.#showAll.get(), regex: this.#filter};
    const rows = this.#tree.rootElement().children();
    for (const row of rows) {
      // Hides a row that isn't a property, and a property that fails the name filter or the test
      // for null and undefined. Only the top level is filtered, not the children of expanded rows.
      row.hidden = !(row instanceof ObjectPropertyTreeElement && row.property.match(options));
    }
    // Without rows, nothing is visible either, so the message also appears for an empty tree.
    this.#noMatches.classList.toggle(
      'hidden',
      rows.some(row => !row.hidden),
    );
  }
}
