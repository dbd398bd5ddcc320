/*
 * Shows check boxes that force pseudo-classes on the selected element, and a toolbar button that
 * is checked while any is forced. A click only tells the CSS model what to force or release; the
 * boxes are then set from the model's state in update, which runs on a new selection, on the
 * model's event and when the pane is shown. The less common states are also filtered by what suits
 * the element, which takes a call into the page and is therefore throttled and done only while the
 * pane is visible.
 */
import {Throttler} from '#core/common/async/Throttler.ts';
import {moduleSetting} from '#core/common/settings/Settings.ts';
import {Action as UserAction} from '#core/host/UserMetrics.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {CSSModel} from '#core/sdk/css/CSSModel.ts';
import {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {Button} from '#ui/components/buttons/Button.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {CheckboxLabel} from '#ui/legacy/controls/CheckboxLabel.ts';
import {bindCheckbox} from '#ui/legacy/controls/SettingsUI.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import {openInNewTab} from '#ui/legacy/dom/openInNewTab.ts';
import {Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {createPaneToggle} from './createPaneToggle.ts';
import styles from './toolbarPanes.css?inline';

const UIStrings = {
  emulateFocusedPage: 'Emulate a focused page',
  keepPageFocused: 'Keep page focused. Commonly used for debugging disappearing elements.',
  learnMore: 'Learn more',
  forceElementState: 'Force element state',
  forceSpecificState: 'Force specific element state',
  toggleElementState: 'Toggle Element State',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/sidebars/ElementStatePaneWidget', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const FOCUS_DOCUMENTATION = 'https://developer.mozilla.org/docs/Web/API/Document/hasFocus';
const COMMON_STATES = ['active', 'hover', 'focus', 'focus-within', 'focus-visible', 'target'];
/**
 * Each name here needs an entry in #boxes, because #updateSpecificStates looks all of them up
 * without a check.
 */
export const SpecificPseudoStates = (
  'enabled disabled valid invalid user-valid user-invalid required optional read-only read-write in-range ' +
  'out-of-range visited link checked indeterminate placeholder-shown autofill open'
).split(' ');
/** Forcing one of a pair releases the other. */
const DUALS = [
  ['valid', 'invalid'],
  ['user-valid', 'user-invalid'],
  ['read-only', 'read-write'],
  ['in-range', 'out-of-range'],
  ['enabled', 'disabled'],
  ['visited', 'link'],
];

/** The states that it makes sense to force on this element. */
function specificStatesOf(node: DOMNode, isFormAssociated: boolean): Set<string> {
  const is = (...tags: string[]): boolean => tags.includes(node.nodeName().toLowerCase());
  // A missing attribute reads as undefined, so one with an empty value, such as a bare "disabled",
  // counts as present.
  const has = (attribute: string, element = node): boolean => element.getAttribute(attribute) !== undefined;
  // Editing is inherited, so the ancestors are searched too, until a parent of null ends the
  // recursion.
  const isEditable = (element: DOMNode | null): boolean =>
    element !== null && (has('contenteditable', element) || isEditable(element.parentNode));
  const isField = is('input', 'select', 'textarea');
  const isControl = isField || isFormAssociated || is('button', 'fieldset');
  const isText = is('input', 'textarea');
  const isCheckable = is('input') && /^(checkbox|radio)$/i.test(node.getAttribute('type') ?? '');
  const isWritable = isText ? !has('readonly') && !has('disabled') : isEditable(node);
  // Where an attribute already decides a state, only the opposite is offered: a disabled button
  // gets "enabled", a required field gets "optional". For example, a link with href outside
  // editable content gets "read-write", "visited" and "link", while a plain div there gets just
  // "read-write".
  const rules: Array<[applies: boolean, ...states: string[]]> = [
    [isControl || is('optgroup', 'option'), has('disabled') ? 'enabled' : 'disabled'],
    [isControl || is('object', 'output', 'img'), 'valid', 'invalid'],
    [isField, 'user-valid', 'user-invalid', has('required') ? 'optional' : 'required'],
    [true, isWritable ? 'read-only' : 'read-write'],
    [is('input') && (has('min') || has('max')), 'in-range', 'out-of-range'],
    [is('a', 'area') && has('href'), 'visited', 'link'],
    [isCheckable || is('option'), 'checked'],
    [isCheckable || is('progress'), 'indeterminate'],
    [isText, 'placeholder-shown'],
    [is('input'), 'autofill'],
    [is('input', 'select', 'dialog', 'details'), 'open'],
  ];
  return new Set(rules.flatMap(([applies, ...states]) => (applies ? states : [])));
}

const selectedElement = (): DOMNode | null => Context.instance().flavor(DOMNode)?.enclosingElementOrSelf() ?? null;

/** Check boxes that force pseudo-classes on the selected element. */
export class ElementStatePaneWidget extends Widget {
  /**
   * Holds the common and the specific boxes alike, keyed by the state's name without the colon, so
   * that update can treat them in one loop.
   */
  readonly #boxes = new Map<string, CheckboxLabel>();
  readonly #specific: HTMLElement;
  readonly #throttler = new Throttler(100);
  readonly #onUpdated: (isAnyForced: boolean) => void;

  constructor(onUpdated: (isAnyForced: boolean) => void) {
    super(true);
    this.#onUpdated = onUpdated;
    this.registerRequiredCSS(styles);
    const content = this.contentElement;
    content.classList.add('styles-element-state-pane');
    content.setAttribute('jslog', `${VisualLogging.pane('element-states')}`);

    const focusBox = CheckboxLabel.create(
      i18nString(UIStrings.emulateFocusedPage),
      false,
      undefined,
      'emulate-page-focus',
      true,
    );
    focusBox.textElement.title = i18nString(UIStrings.keepPageFocused);
    // This box follows a setting and not the selected element. It is not in #boxes, so update
    // neither disables nor resets it when there is no node.
    bindCheckbox(focusBox.checkboxElement, moduleSetting('emulate-page-focus'), {
      enable: UserAction.ToggleEmulateFocusedPageFromStylesPaneOn,
      disable: UserAction.ToggleEmulateFocusedPageFromStylesPaneOff,
    });
    const help = new Button();
    help.data = {
      variant: 'icon',
      size: 'SMALL',
      iconName: 'help',
      title: i18nString(UIStrings.learnMore),
      jslogContext: 'learn-more',
    };
    help.addEventListener('click', () => openInNewTab(FOCUS_DOCUMENTATION));
    content.createChild('div', 'page-state-checkbox').append(focusBox, help);

    content.createChild('div', 'section-header').textContent = i18nString(UIStrings.forceElementState);
    this.#addBoxes(content.createChild('div', 'pseudo-states-container'), COMMON_STATES);
    this.#specific = content.createChild('details', 'specific-details');
    this.#specific.createChild('summary', 'section-header').textContent = i18nString(UIStrings.forceSpecificState);
    this.#addBoxes(
      this.#specific.createChild('div', 'pseudo-states-container specific-pseudo-states'),
      SpecificPseudoStates,
    );

    Context.instance().addFlavorChangeListener(DOMNode, this.update, this);
    // Forcing a state may release its dual and can also be done from elsewhere, so the boxes are
    // read anew from the model on this event.
    TargetManager.instance().addModelListener(CSSModel, 'PseudoStateForced', this.update, this, {scoped: true});
  }

  override wasShown(): void {
    this.update();
  }

  /**
   * The boxes and the button are updated even while the pane is hidden; the filtering waits until
   * wasShown calls this again. The check marks have to be set before the filtering, which keeps
   * checked boxes visible.
   */
  update(): void {
    const node = selectedElement();
    const forced = node?.domModel().cssModel().pseudoState(node) ?? [];
    for (const [state, {checkboxElement}] of this.#boxes) {
      // States cannot be forced here on a pseudo-element, nor without a selection.
      checkboxElement.disabled = !node || Boolean(node.pseudoType());
      checkboxElement.checked = forced.includes(state);
    }
    this.#onUpdated(forced.length > 0);
    if (this.isShowing()) {
      void this.#throttler.schedule(() => this.#updateSpecificStates(node));
    }
  }

  #addBoxes(grid: HTMLElement, states: readonly string[]): void {
    ARIAUtils.markAsPresentation(grid);
    for (const state of states) {
      const box = grid.appendChild(
        CheckboxLabel.createWithStringLiteral(`:${state}`, false, undefined, undefined, true),
      );
      box.checkboxElement.setAttribute('jslog', `${VisualLogging.toggle(state).track({change: true})}`);
      box.checkboxElement.addEventListener('click', () => this.#force(state, box.checkboxElement.checked));
      this.#boxes.set(state, box);
    }
  }

  /**
   * Takes the state without its colon. With "link" forced, checking "visited" first releases
   * "link" and then forces "visited". Unchecking "visited" releases just that and does not bring
   * "link" back. States outside DUALS have no dual and are simply switched.
   */
  #force(state: string, enable: boolean): void {
    const node = selectedElement();
    const dual = DUALS.find(pair => pair.includes(state))?.find(other => other !== state);
    if (enable && dual) {
      node?.domModel().cssModel().forcePseudoState(node, dual, false);
    }
    node?.domModel().cssModel().forcePseudoState(node, state, enable);
  }

  async #updateSpecificStates(node: DOMNode | null): Promise<void> {
    // This function runs in the page, so it can use nothing from this module. It finds custom
    // elements whose class declares itself form-associated, which then get the states of form
    // controls. Without a usable result the element counts as not associated.
    const formAssociated = await node?.callFunction(function (this: Element) {
      return (this.constructor as {formAssociated?: unknown}).formAssociated === true;
    });
    const states = node ? specificStatesOf(node, Boolean(formAssociated?.value)) : new Set();
    for (const state of SpecificPseudoStates) {
      const box = this.#boxes.get(state)!;
      // A forced state stays visible, so that it can be released.
      box.classList.toggle('hidden', !states.has(state) && !box.checkboxElement.checked);
    }
    // The set is empty only without a node, since every element gets either "read-only" or
    // "read-write".
    this.#specific.classList.toggle('hidden', !states.size);
  }
}

let instance: ButtonProvider | undefined;

export class ButtonProvider {
  /**
   * The view and the button need each other. The button is created second because it takes the
   * view, and the arrow function reads #button only when it is called. The view's constructor must
   * therefore not report a state itself, as the field does not exist yet at that point.
   */
  readonly #view: ElementStatePaneWidget = new ElementStatePaneWidget(isAnyForced =>
    this.#button.setChecked(isAnyForced),
  );
  readonly #button = createPaneToggle(i18nString(UIStrings.toggleElementState), 'hover', 'element-states', this.#view);

  /**
   * Creates the pane on first use and then keeps it, so that its listeners on the context and the
   * models are registered once.
   */
  static instance(): ButtonProvider {
    instance ??= new ButtonProvider();
    return instance;
  }

  item() {
    this.#button.element.classList.add('element-state');
    return this.#button;
  }
}
