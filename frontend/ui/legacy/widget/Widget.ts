import {deepActiveElement} from '#core/platform/DOMUtilities.ts';
import type {StyleText} from '#ui/components/helpers/adoptStyles.ts';
import {createShadowRootWithCoreStyles} from '#ui/legacy/dom/CoreStyles.ts';
import {Constraints, Size} from '#ui/legacy/dom/Geometry.ts';
import {enclosingWidget, placeWidgetElement, removeWidgetElement, widgetsByElement} from '#ui/legacy/dom/WidgetDOM.ts';
import type {XWidget} from '#ui/legacy/dom/XWidget.ts';
import {ThemeSupport} from '#ui/legacy/theme_support/theme_support.ts';
import {Directives} from '#ui/lit/lit.ts';

const storedScrollPositions = new WeakMap<Element, {scrollLeft: number; scrollTop: number}>();

interface PendingUpdate extends PromiseWithResolvers<boolean> {
  frame: number;
}

/**
 * A node of the tree from which every view is built, mirrored in the page: the element of a child lies somewhere
 * inside its parent's element. Subclasses override the hooks; `show` and `detach` move a widget, never plain DOM calls.
 */
export class Widget {
  readonly element: HTMLElement;
  /** Content and child widgets go here. */
  contentElement: HTMLElement;
  readonly shadowRoot: ShadowRoot | null;
  /** The widget on the way to the element that was focused last. */
  defaultFocusedChild: Widget | null = null;
  protected isRoot = false;

  /** Shown into its parent and not hidden since. It says nothing about the ancestors. */
  #visible = false;
  /** On the screen: visible, and so are all the ancestors. */
  #isShowing = false;
  readonly #children: Widget[] = [];
  #parentWidget: Widget | null = null;
  #hideOnDetach = false;
  #externallyManaged = false;
  #notificationDepth = 0;
  #invalidationsSuspended = 0;
  #invalidationsRequested = false;
  #defaultFocusedElement: HTMLElement | null = null;
  #cachedConstraints: Constraints | null = null;
  #constraints: Constraints | null = null;
  #pendingUpdate: PendingUpdate | null = null;

  /** An element given in place of the first flag becomes the widget's own, without a shadow root. */
  constructor(useShadowDom?: boolean | HTMLElement, delegatesFocus?: boolean, element?: HTMLElement) {
    const ownElement = useShadowDom instanceof HTMLElement ? useShadowDom : element;
    this.element = ownElement ?? document.createElement('div');
    if (useShadowDom === true && !this.element.shadowRoot) {
      this.element.classList.add('vbox', 'flex-auto');
      const shadowRoot = createShadowRootWithCoreStyles(this.element, {delegatesFocus});
      this.contentElement = document.createElement('div');
      shadowRoot.appendChild(this.contentElement);
    } else {
      this.contentElement = this.element;
    }
    this.shadowRoot = this.element.shadowRoot;
    this.contentElement.classList.add('widget');
    widgetsByElement.set(this.element, this);
  }

  static get(element: Node): Widget | undefined {
    return widgetsByElement.get(element);
  }

  static getOrCreateWidget(element: HTMLElement): Widget {
    return Widget.get(element) ?? (element instanceof WidgetElement ? element.createWidget() : new Widget(element));
  }

  // Hooks

  childWasDetached(_widget: Widget): void {}

  /** Called when the widget is on the screen, for parents before their children. */
  wasShown(): void {}

  /** Called while the widget is still on the screen, for children before their parents. */
  willHide(): void {}

  onResize(): void {}

  onLayout(): void {}

  onDetach(): void {}

  async ownerViewDisposed(): Promise<void> {}

  // The tree

  markAsRoot(): void {
    if (this.element.parentElement) {
      throw new Error('Attempt to mark as root attached node');
    }
    this.isRoot = true;
  }

  /** For an element that another component places and removes by itself, as the text editor does its decorations. */
  markAsExternallyManaged(): void {
    if (this.#parentWidget) {
      throw new Error('Attempt to mark widget as externally managed after insertion to the DOM');
    }
    this.#externallyManaged = true;
  }

  parentWidget(): Widget | null {
    return this.#parentWidget;
  }

  children(): Widget[] {
    return this.#children;
  }

  isShowing(): boolean {
    return this.#isShowing;
  }

  /** Widgets with frames, which would load anew, stay in the page when they are detached, and so do their ancestors. */
  setHideOnDetach(): void {
    this.#hideOnDetach = true;
  }

  shouldHideOnDetach(): boolean {
    if (!this.element.parentElement) {
      return false;
    }
    return this.#hideOnDetach || this.#children.some(child => child.shouldHideOnDetach());
  }

  /** Adds the widget to the tree and to the page. Showing it where it is already does nothing. */
  show(parentElement: Element | ShadowRoot, insertBefore?: Node | null, suppressOrphanWidgetError = false): void {
    if (!parentElement) {
      throw new Error('Attempt to attach widget with no parent element');
    }
    if (!this.isRoot) {
      const parentWidget = enclosingWidget(parentElement);
      if (parentWidget) {
        this.attach(parentWidget);
      } else if (suppressOrphanWidgetError) {
        this.isRoot = true;
        console.warn('A Widget has silently been marked as a root widget');
      } else {
        throw new Error('Attempt to attach widget to orphan node');
      }
    }
    this.showWidgetInternal(parentElement, insertBefore);
  }

  attach(parentWidget: Widget): void {
    if (this.#parentWidget === parentWidget) {
      return;
    }
    if (this.#parentWidget) {
      this.detach();
    }
    this.#parentWidget = parentWidget;
    parentWidget.#children.push(this);
    this.isRoot = false;
  }

  showWidget(): void {
    if (this.#visible) {
      return;
    }
    const {parentNode, nextSibling} = this.element;
    if (!parentNode) {
      throw new Error('Attempt to show widget that is not hidden using hideWidget().');
    }
    this.showWidgetInternal(parentNode as Element | ShadowRoot, nextSibling);
  }

  showWidgetInternal(parentElement: Element | ShadowRoot, insertBefore?: Node | null): void {
    const enclosing = enclosingWidget(parentElement);
    if (this.isRoot && enclosing) {
      throw new Error('Attempt to show root widget under another widget');
    }
    if (enclosing !== this.#parentWidget) {
      throw new Error('Attempt to show under node belonging to alien widget');
    }
    const isInPlace = this.element.parentNode === parentElement;
    if (this.#visible && isInPlace) {
      return;
    }
    const appears = !this.#visible && this.parentIsShowing();
    this.#visible = true;
    if (appears) {
      this.processWillShow();
    }
    this.element.classList.remove('hidden');
    if (!isInPlace) {
      // Template widgets inside connect while the element is inserted. This widget's own pass notifies them.
      this.#notificationDepth += appears ? 1 : 0;
      try {
        placeWidgetElement(this.element, parentElement, insertBefore ?? null, this.#externallyManaged);
      } finally {
        this.#notificationDepth -= appears ? 1 : 0;
      }
    }
    if (appears) {
      this.processWasShown();
    }
    if (this.#parentWidget && this.hasNonZeroConstraints()) {
      this.#parentWidget.invalidateConstraints();
    } else {
      this.processOnResize();
    }
  }

  hideWidget(): void {
    if (this.#visible) {
      this.hideWidgetInternal(false);
    }
  }

  hideWidgetInternal(removeFromDOM: boolean): void {
    this.#visible = false;
    if (this.parentIsShowing()) {
      this.processWillHide();
    }
    if (removeFromDOM) {
      removeWidgetElement(this.element);
      this.onDetach();
    } else {
      this.element.classList.add('hidden');
    }
    if (this.parentIsShowing()) {
      this.processWasHidden();
    }
    if (this.#parentWidget && this.hasNonZeroConstraints()) {
      this.#parentWidget.invalidateConstraints();
    }
  }

  detach(overrideHideOnDetach = false): void {
    if (this.#parentWidget || this.isRoot) {
      this.#leaveTree(overrideHideOnDetach || !this.shouldHideOnDetach());
    }
  }

  /**
   * For an element that templates and plain DOM code put anywhere and take away again: the widget joins the tree where
   * its element is now, or leaves it. The element itself stays untouched, since it may come back with what holds it.
   */
  followElement(): void {
    const {parentNode, isConnected} = this.element;
    const enclosing = enclosingWidget(parentNode);
    const isElsewhere = this.#parentWidget
      ? enclosing !== this.#parentWidget
      : this.isRoot && (enclosing || (this.#visible && !isConnected));
    if (isElsewhere) {
      this.#leaveTree(false);
      this.isRoot = false;
    }
    if (isConnected) {
      this.show(parentNode as Element | ShadowRoot, undefined, true);
    }
  }

  #leaveTree(removeFromDOM: boolean): void {
    if (this.#pendingUpdate) {
      cancelAnimationFrame(this.#pendingUpdate.frame);
      this.#pendingUpdate.resolve(true);
      this.#pendingUpdate = null;
    }
    if (this.#visible) {
      this.hideWidgetInternal(removeFromDOM);
    } else if (removeFromDOM) {
      removeWidgetElement(this.element);
    }
    const parent = this.#parentWidget;
    if (!parent) {
      if (!this.isRoot) {
        throw new Error('Removing non-root widget from DOM');
      }
      return;
    }
    const index = parent.#children.indexOf(this);
    if (index < 0) {
      throw new Error('Attempt to remove non-child widget');
    }
    parent.#children.splice(index, 1);
    if (parent.defaultFocusedChild === this) {
      parent.defaultFocusedChild = null;
    }
    parent.childWasDetached(this);
    this.#parentWidget = null;
  }

  detachChildWidgets(): void {
    for (const child of [...this.#children]) {
      child.detach();
    }
  }

  // Passes over the visible part of a subtree

  parentIsShowing(): boolean {
    return this.isRoot || Boolean(this.#parentWidget?.isShowing());
  }

  inNotification(): boolean {
    return this.#notificationDepth > 0 || Boolean(this.#parentWidget?.inNotification());
  }

  /** While a hook runs, no pass starts inside this widget. */
  notify(hook: () => void): void {
    ++this.#notificationDepth;
    try {
      hook.call(this);
    } finally {
      --this.#notificationDepth;
    }
  }

  callOnVisibleChildren(operation: (this: Widget) => void): void {
    for (const child of [...this.#children]) {
      if (child.#parentWidget === this && child.#visible) {
        operation.call(child);
      }
    }
  }

  processWillShow(): void {
    for (const child of [...this.#children]) {
      // If a template removed the element while this widget was off the page, there was no callback.
      if (child.element instanceof WidgetElement && enclosingWidget(child.element.parentNode) !== this) {
        child.followElement();
      }
    }
    this.callOnVisibleChildren(this.processWillShow);
    this.#isShowing = true;
  }

  processWasShown(): void {
    if (this.inNotification()) {
      return;
    }
    this.restoreScrollPositions();
    this.notify(this.wasShown);
    this.callOnVisibleChildren(this.processWasShown);
  }

  processWillHide(): void {
    if (this.inNotification()) {
      return;
    }
    this.storeScrollPositions();
    this.callOnVisibleChildren(this.processWillHide);
    this.notify(this.willHide);
    this.#isShowing = false;
  }

  processWasHidden(): void {
    this.callOnVisibleChildren(this.processWasHidden);
  }

  processOnResize(): void {
    if (this.inNotification() || !this.isShowing()) {
      return;
    }
    this.notify(this.onResize);
    this.callOnVisibleChildren(this.processOnResize);
  }

  // Scroll positions

  elementsToRestoreScrollPositionsFor(): Element[] {
    return [this.element];
  }

  storeScrollPositions(): void {
    for (const element of this.elementsToRestoreScrollPositionsFor()) {
      storedScrollPositions.set(element, {scrollLeft: element.scrollLeft, scrollTop: element.scrollTop});
    }
  }

  restoreScrollPositions(): void {
    for (const element of this.elementsToRestoreScrollPositionsFor()) {
      const position = storedScrollPositions.get(element);
      if (position) {
        Object.assign(element, position);
      }
    }
  }

  // Layout

  doResize(): void {
    if (this.isShowing() && !this.inNotification()) {
      this.callOnVisibleChildren(this.processOnResize);
    }
  }

  doLayout(): void {
    if (this.isShowing()) {
      this.notify(this.onLayout);
      this.doResize();
    }
  }

  calculateConstraints(): Constraints {
    return new Constraints();
  }

  constraints(): Constraints {
    if (this.#constraints) {
      return this.#constraints;
    }
    this.#cachedConstraints ??= this.calculateConstraints();
    return this.#cachedConstraints;
  }

  setMinimumAndPreferredSizes(width: number, height: number, preferredWidth: number, preferredHeight: number): void {
    this.#constraints = new Constraints(new Size(width, height), new Size(preferredWidth, preferredHeight));
    this.invalidateConstraints();
  }

  setMinimumSize(width: number, height: number): void {
    this.minimumSize = new Size(width, height);
  }

  get minimumSize(): Size {
    return this.constraints().minimum;
  }

  set minimumSize(size: Size) {
    this.#constraints = new Constraints(size);
    this.invalidateConstraints();
  }

  hasNonZeroConstraints(): boolean {
    const {minimum, preferred} = this.constraints();
    return Boolean(minimum.width || minimum.height || preferred.width || preferred.height);
  }

  /**
   * Between the two, the tree isn't laid out; a container that rearranges several children has one layout at the end.
   */
  suspendInvalidations(): void {
    ++this.#invalidationsSuspended;
  }

  resumeInvalidations(): void {
    --this.#invalidationsSuspended;
    if (!this.#invalidationsSuspended && this.#invalidationsRequested) {
      this.invalidateConstraints();
    }
  }

  /** Climbs as long as constraints change, and lays out the first widget whose own stay the same. */
  invalidateConstraints(): void {
    if (this.#invalidationsSuspended) {
      this.#invalidationsRequested = true;
      return;
    }
    this.#invalidationsRequested = false;
    const cached = this.#cachedConstraints;
    this.#cachedConstraints = null;
    if (!this.constraints().isEqual(cached) && this.#parentWidget) {
      this.#parentWidget.invalidateConstraints();
    } else {
      this.doLayout();
    }
  }

  // Focus

  setDefaultFocusedElement(element: HTMLElement | null): void {
    this.#defaultFocusedElement = element;
  }

  setDefaultFocusedChild(child: Widget): void {
    if (child.#parentWidget !== this) {
      throw new Error('Attempt to set non-child widget as default focused.');
    }
    this.defaultFocusedChild = child;
  }

  focus(): void {
    if (!this.isShowing()) {
      return;
    }
    if (this.#defaultFocusedElement) {
      if (!this.#defaultFocusedElement.hasFocus()) {
        this.#defaultFocusedElement.focus();
      }
      return;
    }
    const child = [this.defaultFocusedChild, ...this.#children]
      .filter(candidate => candidate !== null)
      .find(candidate => candidate.#visible);
    if (child) {
      child.focus();
      return;
    }
    let node = this.contentElement.traverseNextNode(this.contentElement);
    while (node && (node as Element).localName !== 'x-widget') {
      node = node.traverseNextNode(this.contentElement);
    }
    (node as XWidget | null)?.focus();
  }

  hasFocus(): boolean {
    return this.element.hasFocus();
  }

  // Styles and updates

  registerRequiredCSS(...styles: StyleText[]): void {
    for (const style of styles) {
      ThemeSupport.instance().appendStyle(this.shadowRoot ?? this.element, style);
    }
  }

  /** Draws the widget anew; `requestUpdate` calls it, at most once a frame. */
  performUpdate(): Promise<void> | void {}

  requestUpdate(): void {
    if (this.#pendingUpdate) {
      return;
    }
    const frame = requestAnimationFrame(() => void this.#update());
    this.#pendingUpdate = {...Promise.withResolvers<boolean>(), frame};
  }

  async #update(): Promise<void> {
    const {resolve, reject} = this.#pendingUpdate!;
    this.#pendingUpdate = null;
    try {
      await this.performUpdate();
      resolve(!this.#pendingUpdate);
    } catch (error) {
      reject(error);
    }
  }

  /** Settles after the next update: false when another one was requested while it ran. */
  get updateComplete(): Promise<boolean> {
    return this.#pendingUpdate?.promise ?? Promise.resolve(true);
  }

  printWidgetHierarchy(): void {
    const lines: string[] = [];
    const collect = (widget: Widget, indentation: string) => {
      const hasChildren = widget.#children.length > 0;
      lines.push(`${indentation}[${widget.element.className}]${hasChildren ? ' {' : ''}`);
      for (const child of widget.#children) {
        collect(child, `${indentation}    `);
      }
      if (hasChildren) {
        lines.push(`${indentation}}`);
      }
    };
    collect(this, '');
    console.log(lines.join('\n'));
  }
}

/** Lays its children out in a column. */
export class VBox extends Widget {
  constructor(useShadowDom?: boolean | HTMLElement, delegatesFocus?: boolean, element?: HTMLElement) {
    super(useShadowDom, delegatesFocus, element);
    this.contentElement.classList.add('vbox');
  }

  override calculateConstraints(): Constraints {
    let constraints = new Constraints();
    this.callOnVisibleChildren(function () {
      const child = this.constraints();
      constraints = constraints.widthToMax(child).addHeight(child);
    });
    return constraints;
  }
}

/** Lays its children out in a row. */
export class HBox extends Widget {
  constructor(useShadowDom?: boolean | HTMLElement) {
    super(useShadowDom);
    this.contentElement.classList.add('hbox');
  }

  override calculateConstraints(): Constraints {
    let constraints = new Constraints();
    this.callOnVisibleChildren(function () {
      const child = this.constraints();
      constraints = constraints.addWidth(child).heightToMax(child);
    });
    return constraints;
  }
}

/** @public */
export class VBoxWithResizeCallback extends VBox {
  readonly #resizeCallback: () => void;

  constructor(resizeCallback: () => void) {
    super();
    this.#resizeCallback = resizeCallback;
  }

  override onResize(): void {
    this.#resizeCallback();
  }
}

/** Focuses a widget; `restore` gives focus back to where it was, unless it has moved on meanwhile. */
export class WidgetFocusRestorer {
  #widget: Widget | null;
  #previous: HTMLElement | null;

  constructor(widget: Widget) {
    this.#widget = widget;
    this.#previous = deepActiveElement(widget.element.ownerDocument) as HTMLElement | null;
    widget.focus();
  }

  restore(): void {
    if (this.#widget?.hasFocus()) {
      this.#previous?.focus();
    }
    this.#widget = null;
    this.#previous = null;
  }
}

/** The class makes the given element its own, as `VBox` does. */
export type WidgetConstructor<T extends Widget> = new (element: HTMLElement) => T;

export interface WidgetConfig<T extends Widget> {
  widgetClass: WidgetConstructor<T>;
  widgetParams?: Partial<T>;
}

/** `<rorezuvu-widget .widgetConfig=${widgetConfig(EmptyWidget, {header: 'Nothing yet'})}>` */
export function widgetConfig<T extends Widget>(
  widgetClass: WidgetConstructor<T>,
  widgetParams?: NoInfer<Partial<T>>,
): WidgetConfig<T> {
  return {widgetClass, widgetParams};
}

/** Lets templates create widgets and set their properties. */
export class WidgetElement<T extends Widget = Widget> extends HTMLElement {
  #widgetClass?: WidgetConstructor<T>;
  #widgetParams?: Partial<T>;

  createWidget(): T {
    if (!this.#widgetClass) {
      throw new Error('No widgetClass defined');
    }
    const widget = new this.#widgetClass(this);
    Object.assign(widget, this.#widgetParams);
    widget.requestUpdate();
    return widget;
  }

  getWidget(): T | undefined {
    return Widget.get(this) as T | undefined;
  }

  /** New parameter values are passed to the widget. Its class can't change. */
  set widgetConfig({widgetClass, widgetParams}: WidgetConfig<T>) {
    const widget = this.getWidget();
    const keys = Object.keys(widgetParams ?? {}) as (keyof T)[];
    if (widget && keys.some(key => widgetParams![key] !== this.#widgetParams?.[key])) {
      Object.assign(widget, widgetParams);
      widget.requestUpdate();
    }
    this.#widgetClass = widgetClass;
    this.#widgetParams = widgetParams;
  }

  connectedCallback(): void {
    Widget.getOrCreateWidget(this).followElement();
  }

  disconnectedCallback(): void {
    // A move removes and reinserts an element at once. If it is still gone afterwards, its template has removed it.
    queueMicrotask(() => {
      if (!this.isConnected) {
        this.getWidget()?.followElement();
      }
    });
  }

  override appendChild<N extends Node>(child: N): N {
    return this.insertBefore(child, null);
  }

  override insertBefore<N extends Node>(child: N, before: Node | null): N {
    if (!(child instanceof HTMLElement) || child instanceof HTMLStyleElement || child.parentNode === this) {
      return super.insertBefore(child, before);
    }
    Widget.getOrCreateWidget(this);
    Widget.getOrCreateWidget(child).show(this, before);
    return child;
  }

  override removeChild<N extends Node>(child: N): N {
    const widget = Widget.get(child);
    if (!widget) {
      return super.removeChild(child);
    }
    widget.detach();
    return child;
  }

  override removeChildren(): void {
    for (const child of [...this.children]) {
      Widget.get(child)?.detach();
    }
    super.removeChildren();
  }
}
customElements.define('rorezuvu-widget', WidgetElement);

/** Hands the widget of the rendered element to the callback. */
export function widgetRef<T extends Widget>(
  type: abstract new (...args: never[]) => T,
  callback: (widget: T) => void,
): ReturnType<typeof Directives.ref> {
  return Directives.ref(element => {
    if (!(element instanceof HTMLElement)) {
      return;
    }
    const widget = Widget.getOrCreateWidget(element);
    if (!(widget instanceof type)) {
      throw new Error(`Expected an element with a widget of type ${type.name} but got ${element.constructor.name}`);
    }
    callback(widget);
  });
}
