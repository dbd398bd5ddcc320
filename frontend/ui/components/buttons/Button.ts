/*
 * Implements a form-associated button element that mirrors one state object into a native button
 * in its shadow tree. Apart from `value`, the setters of the state render at once, so a
 * combination that `checkState` refuses throws from the assignment itself. Whether there are
 * children is learnt later, from `slotchange`, and affects only the check and the classes. Clicks
 * pass a capturing listener on the host, which blocks, submits, resets or toggles before others
 * react. A button that nobody has configured is first rendered when connected.
 */
import {action} from '#ui/visual_logging/jslog.ts';
import {adoptStyles} from '../helpers/adoptStyles.ts';
import {Icon} from '../icon_button/Icon.ts';
import styles from './button.css?inline';

export type Variant =
  'primary' | 'tonal' | 'outlined' | 'text' | 'toolbar' | 'primary_toolbar' | 'icon' | 'icon_toggle' | 'adorner_icon';
export type Size = 'REGULAR' | 'SMALL' | 'MICRO';
export type ToggleType = 'primary-toggle' | 'red-toggle';
export type ButtonType = 'button' | 'submit' | 'reset';

export interface ButtonData {
  variant: Variant;
  /** REGULAR when not given. */
  size?: Size;
  /** A name of the icon registry, or an address. */
  iconName?: string;
  /** Shown instead of `iconName` while toggled. */
  toggledIconName?: string;
  toggleType?: ToggleType;
  /** An "icon_toggle" button flips `toggled` on each click unless this is false. */
  toggleOnClick?: boolean;
  toggled?: boolean;
  /** Shows a dot, placed by the container's `--dot-toggle-top` and `--dot-toggle-left`. */
  checked?: boolean;
  /** Keeps the pressed look. */
  active?: boolean;
  spinner?: boolean;
  type?: ButtonType;
  disabled?: boolean;
  /** The tooltip. */
  title?: string;
  /** Makes the inner button an Action of visual logging. */
  jslogContext?: string;
  longClickable?: boolean;
}

/**
 * What the button keeps beyond `ButtonData`: settled defaults, and two properties that can be set
 * only one by one.
 */
interface State extends ButtonData {
  size: Size;
  type: ButtonType;
  toggleOnClick: boolean;
  reducedFocusRing?: boolean;
  value?: string;
}

const CLASSES_OF_VARIANT: Record<Variant, string> = {
  primary: 'primary',
  tonal: 'tonal',
  outlined: 'outlined',
  text: 'text',
  toolbar: 'toolbar',
  primary_toolbar: 'toolbar primary-toolbar',
  icon: 'icon',
  icon_toggle: 'icon',
  adorner_icon: 'icon',
};

/** The push button of the whole frontend. Its text is its label; a click reaches listeners after it has toggled. */
export class Button extends HTMLElement {
  /**
   * Needed for `#internals` to offer the form and the validity; without it, those getters would
   * throw.
   */
  static readonly formAssociated = true;
  static readonly observedAttributes = ['aria-label'];

  readonly #internals = this.attachInternals();
  readonly #button = document.createElement('button');
  readonly #slot = document.createElement('slot');
  #icon?: Icon;
  #longClickMark?: Icon;
  #spinner?: HTMLSpanElement;
  /**
   * Counts any node assigned to the slot, so even blank text makes this true.
   */
  #hasChildren = false;
  /** Whether the shadow tree shows the current state. */
  #isCurrent = false;
  #state: State = {variant: 'primary', size: 'REGULAR', type: 'button', toggleOnClick: true};

  constructor() {
    super();
    // The host itself should mean nothing to screen readers; the native button inside carries the
    // role.
    this.#internals.role = 'presentation';
    const root = this.attachShadow({mode: 'open', delegatesFocus: true});
    adoptStyles(root, styles);
    this.#button.append(this.#slot);
    root.append(this.#button);
    this.#button.addEventListener('keydown', keepActivation);
    this.#slot.addEventListener('slotchange', () => {
      // Renders only when the slot turns from empty to filled or back; further children change
      // nothing. The event comes after the change to the children, so an error thrown here does
      // not reach the code that added them.
      if (this.#hasChildren !== this.#slot.assignedNodes().length > 0) {
        this.#hasChildren = !this.#hasChildren;
        this.#renderButton();
      }
    });
    // Capturing makes this run ahead of the ordinary listeners on the element, whether the click
    // starts inside or on the host, and being added in the constructor puts it before later
    // capturing ones.
    this.addEventListener('click', event => this.#click(event), {capture: true});
  }

  /** Screen readers see the inner button, so it takes over this element's label. */
  attributeChangedCallback(name: string, _oldValue: string | null, value: string | null): void {
    setAttribute(this.#button, name, value);
  }

  /** Replaces the whole configuration: what is absent takes its default. */
  set data(data: ButtonData) {
    // `ButtonData` cannot express these two, so they are carried over instead of being lost with
    // the old state.
    const {reducedFocusRing, value} = this.#state;
    // `toggled` stays undefined when not given, as that decides whether `aria-pressed` exists at
    // all. Size and type use `||`, so an empty string gets the default too.
    this.#state = {
      variant: data.variant,
      iconName: data.iconName,
      toggledIconName: data.toggledIconName,
      toggleOnClick: data.toggleOnClick ?? true,
      size: data.size || 'REGULAR',
      active: Boolean(data.active),
      spinner: Boolean(data.spinner),
      type: data.type || 'button',
      toggled: data.toggled,
      toggleType: data.toggleType,
      checked: data.checked,
      disabled: Boolean(data.disabled),
      title: data.title,
      jslogContext: data.jslogContext,
      longClickable: data.longClickable,
      reducedFocusRing,
      value,
    };
    this.#render();
  }

  set iconName(iconName: string | undefined) {
    this.#set({iconName});
  }

  set toggledIconName(toggledIconName: string | undefined) {
    this.#set({toggledIconName});
  }

  set toggleType(toggleType: ToggleType | undefined) {
    this.#set({toggleType});
  }

  set variant(variant: Variant) {
    this.#set({variant});
  }

  set size(size: Size) {
    this.#set({size});
  }

  /** Draws the focus ring inside the button. */
  set reducedFocusRing(reducedFocusRing: boolean) {
    this.#set({reducedFocusRing});
  }

  set toggleOnClick(toggleOnClick: boolean) {
    this.#set({toggleOnClick});
  }

  set checked(checked: boolean | undefined) {
    this.#set({checked});
  }

  set spinner(spinner: boolean) {
    this.#set({spinner});
  }

  set longClickable(longClickable: boolean) {
    this.#set({longClickable});
  }

  override get title(): string {
    return this.#state.title ?? '';
  }

  /** The tooltip of the inner button; the host has none of its own. */
  override set title(title: string) {
    this.#set({title});
  }

  get type(): ButtonType {
    return this.#state.type;
  }

  set type(type: ButtonType) {
    this.#set({type});
  }

  get disabled(): boolean {
    return Boolean(this.#state.disabled);
  }

  set disabled(disabled: boolean) {
    this.#set({disabled});
  }

  get toggled(): boolean {
    return Boolean(this.#state.toggled);
  }

  set toggled(toggled: boolean) {
    this.#set({toggled});
  }

  get active(): boolean {
    return Boolean(this.#state.active);
  }

  set active(active: boolean) {
    this.#set({active});
  }

  get jslogContext(): string | undefined {
    return this.#state.jslogContext;
  }

  set jslogContext(jslogContext: string | undefined) {
    this.#set({jslogContext});
  }

  get value(): string {
    return this.#state.value ?? '';
  }

  set value(value: string) {
    // Only stored: nothing in the shadow tree shows the value, so there is no need to render.
    this.#state.value = value;
  }

  get form(): HTMLFormElement | null {
    return this.#internals.form;
  }

  get name(): string | null {
    return this.getAttribute('name');
  }

  get validity(): ValidityState {
    return this.#internals.validity;
  }

  get validationMessage(): string {
    return this.#internals.validationMessage;
  }

  get willValidate(): boolean {
    return this.#internals.willValidate;
  }

  checkValidity(): boolean {
    return this.#internals.checkValidity();
  }

  reportValidity(): boolean {
    return this.#internals.reportValidity();
  }

  /** A copy keeps its variant, icon and state. */
  override cloneNode(deep?: boolean): Node {
    const clone = super.cloneNode(deep) as Button;
    // Copies the state into the clone's own object, so the two are independent afterwards. The
    // label needs no care, as the copied `aria-label` attribute reaches the inner button through
    // `attributeChangedCallback`.
    clone.#set(this.#state);
    return clone;
  }

  connectedCallback(): void {
    // Skips the work for a button that was configured before it was connected, or is merely being
    // moved. After a refused state the flag is still false, so connecting checks that state again.
    if (!this.#isCurrent) {
      this.#render();
    }
  }

  adoptedCallback(): void {
    adoptStyles(this.shadowRoot!, styles);
  }

  #set(change: Partial<State>): void {
    // The change is applied before it is checked; when rendering throws, the refused value remains
    // in the state. Properties set one by one must therefore be valid after each step, for
    // instance the icon before the variant "toolbar".
    Object.assign(this.#state, change);
    this.#render();
  }

  #click(event: Event): void {
    const {disabled, type, toggleOnClick, variant, iconName} = this.#state;
    if (disabled) {
      // Stopped while capturing, the click reaches neither the ordinary listeners on this element
      // nor its ancestors.
      event.stopPropagation();
      event.preventDefault();
      return;
    }
    if (this.form && type === 'submit') {
      event.preventDefault();
      // The inner button has no form, as it sits in the shadow tree, so the host acts for it. A
      // dispatched event informs the form's listeners, with this element as submitter, but does
      // not make the browser send the form.
      this.form.dispatchEvent(new SubmitEvent('submit', {submitter: this, bubbles: true, cancelable: true}));
    }
    if (this.form && type === 'reset') {
      event.preventDefault();
      this.form.reset();
    }
    if (toggleOnClick && variant === 'icon_toggle' && iconName) {
      // Goes through the setter, so icon, classes and `aria-pressed` have changed by the time the
      // next listener runs. An undefined state counts as false and becomes true.
      this.toggled = !this.toggled;
    }
  }

  /** Validates the state and renders, including what depends on the children. */
  #renderButton(): void {
    checkState(this.#state, this.#hasChildren);
    const classes = classesOf(this.#state, this.#hasChildren);
    if (this.#button.className !== classes) {
      this.#button.className = classes;
    }
  }

  /** Written by hand rather than as a template: a page holds hundreds of buttons, and each property renders. */
  #render(): void {
    // Cleared first, so that it stays false if the check on the next line throws.
    this.#isCurrent = false;
    this.#renderButton();
    const state = this.#state;
    const button = this.#button;
    button.disabled = Boolean(state.disabled);
    setAttribute(button, 'title', state.title || null);
    // Three cases: undefined removes the attribute, which makes this a plain button, while false
    // and true mark a toggle that is off or on.
    setAttribute(button, 'aria-pressed', state.toggled === undefined ? null : String(state.toggled));
    const jslog = state.jslogContext && action().track({click: true}).context(state.jslogContext);
    setAttribute(button, 'jslog', jslog ? jslog.toString() : null);

    this.#icon = toggleChild(Boolean(state.iconName), this.#icon, () => new Icon());
    if (this.#icon) {
      this.#icon.name = state.toggled ? state.toggledIconName : state.iconName;
    }
    this.#longClickMark = toggleChild(Boolean(state.longClickable), this.#longClickMark, () =>
      Icon.create('triangle-bottom-right', 'long-click'),
    );
    this.#spinner = toggleChild(Boolean(state.spinner), this.#spinner, makeSpinner);
    if (this.#spinner) {
      const kinds = [state.variant === 'primary' && 'primary', state.variant === 'outlined' && 'outlined'];
      // `filter` drops the false entries: an outlined, disabled button gives "spinner outlined
      // disabled".
      this.#spinner.className = ['spinner', ...kinds, state.disabled && 'disabled'].filter(Boolean).join(' ');
    }
    // Places the optional children from back to front, each before the one placed last, which
    // yields icon, mark, spinner, slot. A missing one is skipped, and one already in its place is
    // not moved, so a render without changes leaves the tree alone.
    let next: Node = this.#slot;
    for (const child of [this.#spinner, this.#longClickMark, this.#icon]) {
      if (child) {
        if (child.nextSibling !== next) {
          button.insertBefore(child, next);
        }
        next = child;
      }
    }
    this.#isCurrent = true;
  }
}

/** Stops keys that activate the button, so that containers with keyboard navigation don't react to them. */
function keepActivation(event: KeyboardEvent): void {
  if (event.key === 'Enter' || event.key === ' ') {
    // The default action is not prevented, so the browser still turns the key into a click.
    event.stopPropagation();
  }
}

function checkState({variant, iconName}: State, hasChildren: boolean): void {
  if (!variant) {
    throw new Error('Button requires a variant to be defined');
  }
  // Only these three variants have rules about icon and children; "icon_toggle" and "adorner_icon"
  // pass with any combination.
  const kind = variant === 'toolbar' || variant === 'primary_toolbar' ? 'Toolbar' : variant === 'icon' ? 'Icon' : null;
  if (kind && !iconName) {
    throw new Error(`${kind} button requires an icon`);
  }
  if (kind && hasChildren) {
    throw new Error(`${kind} button does not accept children`);
  }
}

/**
 * For example, variant "icon" with an icon, `checked` and size "MICRO" but no children gives "icon
 * checked only-icon micro".
 */
function classesOf(state: State, hasChildren: boolean): string {
  let classes = CLASSES_OF_VARIANT[state.variant] ?? '';
  if (state.toggleType) {
    classes += ` ${state.toggleType}`;
  }
  if (state.toggled) {
    classes += ' toggled';
  }
  if (state.checked) {
    classes += ' checked';
  }
  if (state.iconName) {
    classes += hasChildren ? ' text-with-icon' : ' only-icon';
  }
  if (state.size !== 'REGULAR') {
    classes += state.size === 'MICRO' ? ' micro' : ' small';
  }
  if (state.reducedFocusRing) {
    classes += ' reduced-focus-ring';
  }
  if (state.active) {
    classes += ' active';
  }
  return classes;
}

/** Animated by script, because keyframes in the style sheet would slow down every button. */
function makeSpinner(): HTMLSpanElement {
  const spinner = document.createElement('span');
  // One turn a second without end. The element is kept between renders, so a change of another
  // property does not restart the turning.
  spinner.animate({rotate: ['0turn', '1turn']}, {duration: 1000, iterations: Number.POSITIVE_INFINITY});
  return spinner;
}

function setAttribute(element: Element, name: string, value: string | null): void {
  if (value === null) {
    element.removeAttribute(name);
  } else if (element.getAttribute(name) !== value) {
    element.setAttribute(name, value);
  }
}

/**
 * Keeps an existing child, makes one when it is first wanted and removes it when no longer wanted.
 * The caller must store the result, and `#render` does the inserting.
 */
function toggleChild<T extends Element>(wanted: boolean, child: T | undefined, make: () => T): T | undefined {
  if (wanted) {
    return child ?? make();
  }
  child?.remove();
  return undefined;
}

customElements.define('rorezuvu-button', Button);

declare global {
  interface HTMLElementTagNameMap {
    'rorezuvu-button': Button;
  }
}
