/*
 * Writes ARIA roles, states and relations onto elements, and speaks messages to screen readers.
 * Many of the exported functions come from small factories that fix an attribute or role and
 * return the function that writes it. Relations need ids, which are drawn from one counter for the
 * page. Announcements take turns in two hidden alert regions per container; the container is the
 * one that setModalAlertContainer named last, or the document body if that is null.
 */
import {trimEndWithMaxLength} from '#core/platform/StringUtilities.ts';

const MAX_ALERT_LENGTH = 10000;

let lastId = 0;

/** A page-wide unique id. All prefixes share one counter. */
export function nextId(prefix?: string): string {
  // The counter is raised before it is read, and the empty string keeps the result a string: a
  // first call with 'a' gives 'a1', a second one without a prefix gives '2'.
  return (prefix ?? '') + ++lastId;
}

/**
 * An id that is already there is kept, so that references to it stay valid. An empty id counts as
 * none.
 */
export function ensureId(element: Element): void {
  element.id ||= nextId('ariaElement');
}

/**
 * The control gets a new id even if it had one, so call this before anything else refers to it by
 * id. The "for" attribute is resolved within one tree, so both elements must be in the same
 * document or shadow root.
 */
export function bindLabelToControl(label: Element, control: Element): void {
  control.id = nextId('labelledControl');
  label.setAttribute('for', control.id);
}

// Roles

function marker(role: string, extra: Record<string, string> = {}): (element: Element) => void {
  return element => {
    element.setAttribute('role', role);
    for (const [name, value] of Object.entries(extra)) {
      element.setAttribute(name, value);
    }
  };
}

/**
 * The bounds fall back to 0 and 100 one by one: a min of 10 alone gives 10 and 100. The current
 * value isn't touched; setValueNow writes it.
 */
function rangeMarker(role: string): (element: Element, min?: number, max?: number) => void {
  return (element, min = 0, max = 100) => {
    element.setAttribute('role', role);
    element.setAttribute('aria-valuemin', String(min));
    element.setAttribute('aria-valuemax', String(max));
  };
}

/**
 * The alert role interrupts by default. With "polite" a screen reader first finishes what it is
 * saying.
 */
export const markAsAlert = marker('alert', {'aria-live': 'polite'});
export const markAsApplication = marker('application');
export const markAsButton = marker('button');
export const markAsCheckbox = marker('checkbox');
export const markAsCombobox = marker('combobox');
export const markAsComplementary = marker('complementary');
export const markAsGroup = marker('group');
export const markAsLink = marker('link');
export const markAsList = marker('list');
export const markAsListBox = marker('listbox');
export const markAsListitem = marker('listitem');
export const markAsMain = marker('main');
export const markAsMenu = marker('menu');
/**
 * ARIA has no role for a menu button; it is a button whose aria-haspopup tells of the menu.
 */
export const markAsMenuButton = marker('button', {'aria-haspopup': 'true'});
export const markAsMenuItem = marker('menuitem');
/** @public */
export const markAsMenuItemCheckBox = marker('menuitemcheckbox');
export const markAsMenuItemSubMenu = marker('menuitem', {'aria-haspopup': 'true'});
export const markAsModalDialog = marker('dialog', {'aria-modal': 'true'});
export const markAsNavigation = marker('navigation');
export const markAsOption = marker('option');
export const markAsPresentation = marker('presentation');
export const markAsProgressBar = rangeMarker('progressbar');
export const markAsRadioGroup = marker('radiogroup');
export const markAsSlider = rangeMarker('slider');
export const markAsStatus = marker('status');
export const markAsTab = marker('tab');
export const markAsTablist = marker('tablist');
export const markAsTabpanel = marker('tabpanel');
export const markAsTextBox = marker('textbox');
export const markAsTree = marker('tree');
export const markAsTreeitem = marker('treeitem');

export function markAsHeading(element: Element, level: number): void {
  element.setAttribute('role', 'heading');
  element.setAttribute('aria-level', String(level));
}

export function markAsMultiSelectable(element: Element): void {
  element.setAttribute('aria-multiselectable', 'true');
}

/**
 * An atomic region is read as a whole after a change, any other only in its changed part. Passing
 * false doesn't take off an aria-atomic that was set before.
 */
export function markAsPoliteLiveRegion(element: Element, isAtomic: boolean): void {
  element.setAttribute('aria-live', 'polite');
  if (isAtomic) {
    element.setAttribute('aria-atomic', 'true');
  }
}

export function hasRole(element: Element): boolean {
  return element.hasAttribute('role');
}

/**
 * Attributes that a marker wrote along with the role, such as aria-live or aria-haspopup, stay on
 * the element.
 */
export function removeRole(element: Element): void {
  element.removeAttribute('role');
}

// States

function setOrRemove(element: Element, attribute: string, value: string | null | undefined): void {
  // An empty string counts as no value too, so the attribute is taken off rather than left empty.
  if (value) {
    element.setAttribute(attribute, value);
  } else {
    element.removeAttribute(attribute);
  }
}

/**
 * Goes by truthiness: 0, '' and undefined all write the word "false". The attribute itself stays,
 * which for several states differs from having none.
 */
function flagSetter(attribute: string): (element: Element, value: unknown) => void {
  return (element, value) => element.setAttribute(attribute, String(Boolean(value)));
}

/**
 * Writes 0 and '' as they are, unlike setOrRemove.
 */
function valueSetter<T extends string | number>(attribute: string): (element: Element, value: T) => void {
  return (element, value) => element.setAttribute(attribute, String(value));
}

function remover(attribute: string): (element: Element) => void {
  return element => element.removeAttribute(attribute);
}

export const setLabel = valueSetter<string>('aria-label');
export const setDescription = valueSetter<string>('aria-description');
export const setHidden = flagSetter('aria-hidden');
export const setExpanded = flagSetter('aria-expanded');
/**
 * Without the attribute an element counts as not expandable, while "false" says that it is
 * collapsed.
 */
export const unsetExpandable = remover('aria-expanded');
export const setSelected = flagSetter('aria-selected');
export const clearSelected = remover('aria-selected');
export const setChecked = flagSetter('aria-checked');
export const setPressed = flagSetter('aria-pressed');
export const setDisabled = flagSetter('aria-disabled');
export const clearAutocomplete = remover('aria-autocomplete');
export const setLevel = valueSetter<number>('aria-level');
export const setSetSize = valueSetter<number>('aria-setsize');
export const setPositionInSet = valueSetter<number>('aria-posinset');
export const setValueNow = valueSetter<number>('aria-valuenow');
export const setAriaValueNow = valueSetter<string>('aria-valuenow');
export const setValueText = valueSetter<string | number>('aria-valuetext');
export const setAriaValueText = valueSetter<string>('aria-valuetext');

/** @public */
export function setCheckboxAsIndeterminate(element: Element): void {
  element.setAttribute('aria-checked', 'mixed');
}

export function setInvalid(element: Element, value: unknown): void {
  // A text is kept as it is, so 'spelling' or 'grammar' reach the attribute, and true becomes
  // "true".
  setOrRemove(element, 'aria-invalid', value ? String(value) : null);
}

export type PopupRole = 'false' | 'true' | 'menu' | 'listbox' | 'tree' | 'grid' | 'dialog';

export function setHasPopup(element: Element, value: PopupRole = 'false'): void {
  // An absent aria-haspopup means the same as "false", so the default removes it.
  setOrRemove(element, 'aria-haspopup', value === 'false' ? null : value);
}

export type AutocompleteMode = 'none' | 'inline' | 'list' | 'both';

export function setAutocomplete(element: Element, value: AutocompleteMode = 'none'): void {
  element.setAttribute('aria-autocomplete', value);
}

export function setPlaceholder(element: Element, placeholder: string | null): void {
  setOrRemove(element, 'aria-placeholder', placeholder);
}

export function setAriaValueMinMax(element: Element, min: string, max: string): void {
  element.setAttribute('aria-valuemin', min);
  element.setAttribute('aria-valuemax', max);
}

/**
 * Without a text, an earlier aria-valuetext stays. Screen readers prefer it to the number, so a
 * caller who has once given a text has to keep giving one.
 */
export function setProgressBarValue(element: Element, value: number, valueText?: string): void {
  setValueNow(element, value);
  if (valueText) {
    setValueText(element, valueText);
  }
}

/**
 * ARIA relations name other elements by id. The id must be ensured before it is read, since
 * setOrRemove would take an empty one for no value and drop the attribute.
 */
function setReference(element: Element, attribute: string, other: Element | null): void {
  if (other) {
    ensureId(other);
  }
  setOrRemove(element, attribute, other?.id);
}

export function setControls(element: Element, controlled: Element | null): void {
  setReference(element, 'aria-controls', controlled);
}

export function setActiveDescendant(element: Element, active: Element | null): void {
  // An id is looked up within one tree, so a reference into another shadow root finds nothing.
  // Detached elements pass, as their root changes once they are inserted. A failed check is only
  // logged, and the attribute is still set.
  console.assert(
    !active || !element.isConnected || !active.isConnected || element.getRootNode() === active.getRootNode(),
    'elements are not in the same shadow dom',
  );
  setReference(element, 'aria-activedescendant', active);
}

// Announcements

interface AlertElements {
  readonly one: HTMLElement;
  readonly two: HTMLElement;
  /**
   * True if region one was handed out last, false if it was two or if neither has been used yet.
   */
  alertToggle: boolean;
}

/**
 * The keys are weak, so a container that has left the page can be collected together with its
 * regions, although those point back to it.
 */
const alertElements = new WeakMap<HTMLElement, AlertElements>();
let modalContainer: HTMLElement | null = null;

/**
 * Screen readers hear only what lies inside a modal dialog while one is open; the dialog that is shown puts its content
 * here, and null once it has gone.
 */
export function setModalAlertContainer(container: HTMLElement | null): void {
  modalContainer = container;
}

function createAlertElement(container: HTMLElement): HTMLElement {
  const element = container.ownerDocument.createElement('div');
  // Moved out of sight rather than hidden: with display none it would drop out of the
  // accessibility tree and nothing would be read.
  Object.assign(element.style, {position: 'absolute', left: '-999em', width: '100em', overflow: 'hidden'});
  element.setAttribute('role', 'alert');
  element.setAttribute('aria-atomic', 'true');
  container.append(element);
  return element;
}

/**
 * Calling this ahead of the first message puts the empty regions into the page early. Screen
 * readers can miss a text in a live region that was inserted only just before.
 */
export function getOrCreateAlertElements(container: HTMLElement = document.body): AlertElements {
  let elements = alertElements.get(container);
  if (!elements) {
    elements = {one: createAlertElement(container), two: createAlertElement(container), alertToggle: false};
    alertElements.set(container, elements);
  }
  return elements;
}

/** The region for the next announcement. Two take turns, so that the same words said twice are heard twice. */
export function alertElementInstance(container: HTMLElement = document.body): HTMLElement {
  const elements = getOrCreateAlertElements(container);
  // The toggle starts as false, so the first call gives region one, the second two, the third one
  // again. The other region is emptied, which leaves only the latest message in the page.
  elements.alertToggle = !elements.alertToggle;
  const [next, last] = elements.alertToggle ? [elements.one, elements.two] : [elements.two, elements.one];
  last.textContent = '';
  return next;
}

/** Says something to a screen reader without moving the focus. */
export function alert(message: string): void {
  // The container is chosen at each message, so a dialog that opens or closes counts from the next
  // one on.
  alertElementInstance(modalContainer ?? document.body).textContent = trimEndWithMaxLength(message, MAX_ALERT_LENGTH);
}
