import {Throttler} from '#core/common/async/Throttler.ts';
import * as i18n from '#core/i18n/i18n.ts';
import {isEscKey} from '#core/platform/KeyboardUtilities.ts';
import {caseInsensetiveComparator} from '#core/platform/StringUtilities.ts';
import {DOMModel} from '#core/sdk/dom/DOMModel.ts';
import {DOMModelUndoStack} from '#core/sdk/dom/DOMModelUndoStack.ts';
import {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {ElementsTreeOutline} from '#panels/elements/tree/ElementsTreeOutline.ts';
import {currentPath} from '#panels/elements/tree/successors.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {CheckboxLabel} from '#ui/legacy/controls/CheckboxLabel.ts';
import * as ARIAUtils from '#ui/legacy/dom/ARIAUtils.ts';
import type {Suggestion, Suggestions} from '#ui/legacy/editing/SuggestBox.ts';
import {TextPrompt} from '#ui/legacy/editing/TextPrompt.ts';
import {Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {createPaneToggle} from './createPaneToggle.ts';
import styles from './toolbarPanes.css?inline';

const UIStrings = {
  addNewClass: 'Add new class',
  classesSAdded: 'Classes {PH1} added',
  classSAdded: 'Class {PH1} added',
  elementClasses: 'Element Classes',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/sidebars/ClassesPaneWidget', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

/** Whether each class is on. One that is switched off stays, so that it can be switched on again. */
const classStates = new WeakMap<DOMNode, Map<string, boolean>>();

const attributeOf = (node: DOMNode): string => node.getAttribute('class') ?? '';

function nodeClasses(node: DOMNode): Map<string, boolean> {
  if (!classStates.has(node)) {
    const names = attributeOf(node).split(/\s/).filter(Boolean);
    classStates.set(node, new Map(names.map(name => [name, true])));
  }
  return classStates.get(node)!;
}

const splitTextIntoClasses = (text: string): string[] => text.split(/[,\s]/).filter(Boolean);
const joinClasses = (names: Iterable<string>): string => [...new Set(names)].sort().join(' ');

function selectedElement(): DOMNode | null {
  const element = Context.instance().flavor(DOMNode)?.enclosingElementOrSelf();
  return element && !element.pseudoType() ? element : null;
}

/** The class names in the frame's style sheets and on its elements. */
async function getClassNames(node: DOMNode, typedWord: string): Promise<string[]> {
  const cssModel = node.domModel().cssModel();
  const sheets = cssModel.allStyleSheets().filter(sheet => sheet.frameId === node.frameId());
  const [used, ...declared] = await Promise.all([
    node.ownerDocument ? node.domModel().classNamesPromise(node.ownerDocument.id) : [],
    ...sheets.map(sheet => cssModel.getClassNames(sheet.id)),
  ]);
  // The typed text is already set as a class of the element, but must not be suggested.
  return [...new Set([...used.filter(name => !typedWord.startsWith(name)), ...declared.flat()])];
}

/** Completes the class names that the selected element's frame knows. */
export class ClassNamePrompt extends TextPrompt {
  #lookup: {frameId: string | null; names: Promise<string[]>} | null = null;

  constructor() {
    super();
    this.initialize((text, word, force) => this.#buildClassNameCompletions(text, word, force), ' ');
    this.setAutocompletionTimeout(0);
    this.disableDefaultSuggestionForEmptyInput();
    this.renderAsBlock();
  }

  /** Reports the first suggestion as a text change, too, so that the element gets the suggested class. */
  override applySuggestion(suggestion: Suggestion | null): void {
    super.applySuggestion(suggestion, true);
  }

  async #buildClassNameCompletions(text: string, word: string, force?: boolean): Promise<Suggestions> {
    if (!word || force) {
      this.#lookup = null;
    }
    const node = selectedElement();
    if (!node || (!word && !force && !text.trim())) {
      return [];
    }
    if (!this.#lookup || this.#lookup.frameId !== node.frameId()) {
      this.#lookup = {frameId: node.frameId(), names: getClassNames(node, word)};
    }
    return (await this.#lookup.names)
      .filter(name => !nodeClasses(node).get(name))
      .map(name => (word.startsWith('.') ? `.${name}` : name))
      .filter(name => name.startsWith(word))
      .sort()
      .map(name => ({text: name}));
  }
}

/** Switches the classes of the selected element, and adds new ones, which apply already while they are typed. */
export class ClassesPaneWidget extends Widget {
  readonly #prompt = new ClassNamePrompt();
  readonly #list: HTMLElement;
  readonly #throttler = new Throttler(0);
  readonly #pendingClasses = new Map<DOMNode, {text: string; isPreview: boolean}>();
  /** The attribute before the classes that are being typed. */
  #beforePreview: {node: DOMNode; text: string} | null = null;
  /** The classes that the element has only because they are being typed. */
  #previewed: string[] = [];
  /** The attribute value that the pane last wrote to each node. Any other value was set by somebody else. */
  readonly #written = new WeakMap<DOMNode, string>();
  readonly #onToggled: (isAnyEnabled: boolean) => void;
  #node = selectedElement();

  constructor(onToggled: (isAnyEnabled: boolean) => void) {
    super(true);
    this.#onToggled = onToggled;
    this.registerRequiredCSS(styles);
    this.contentElement.classList.add('styles-element-classes-pane');
    this.contentElement.setAttribute('jslog', `${VisualLogging.pane('elements-classes')}`);
    const input = this.contentElement.createChild('div', 'new-class-input monospace');
    this.setDefaultFocusedElement(input);
    this.#list = this.contentElement.createChild('div', 'styles-element-classes-container');
    this.#prompt.attach(input).addEventListener('keydown', event => this.#onKeyDown(event));
    this.#prompt.setPlaceholder(i18nString(UIStrings.addNewClass));
    this.#prompt.addEventListener('TextChanged', () => this.#installNodeClasses());

    Context.instance().addFlavorChangeListener(DOMNode, () => this.#onNodeSelected());
    for (const event of ['AttrModified', 'AttrRemoved'] as const) {
      TargetManager.instance().addModelListener(
        DOMModel,
        event,
        ({data}) => this.#onAttributeChanged(data),
        undefined,
        {scoped: true},
      );
    }
  }

  override wasShown(): void {
    this.update();
  }

  update(): void {
    if (!this.isShowing()) {
      return;
    }
    const classes = this.#node?.isRegistered() ? nodeClasses(this.#node) : new Map<string, boolean>();
    const boxes = [...classes.keys()].sort(caseInsensetiveComparator).map(name => {
      const box = CheckboxLabel.createWithStringLiteral(name, classes.get(name), undefined, 'element-class', true);
      box.classList.add('monospace');
      box.checkboxElement.addEventListener('click', () => {
        this.#toggleClass(name, box.checkboxElement.checked);
        this.#installNodeClasses();
      });
      return box;
    });
    this.#list.replaceChildren(...boxes);
  }

  #onNodeSelected(): void {
    const node = selectedElement();
    const isTyping = Boolean(this.#prompt.text());
    const isGone = this.#node?.isRegistered() === false;
    // If the page has made the element anew, and not the user selected another one, he can type on.
    const isSameElement = isGone && node?.path() === currentPath(this.#node!);
    if (isTyping && isGone && !isSameElement && this.contentElement.hasFocus()) {
      // What he is typing is for no other element. After a reload, the new one is selected in a moment.
      this.update();
      return;
    }
    if (isTyping && !isSameElement) {
      this.#prompt.setText('');
      this.#installNodeClasses();
    }
    this.#node = node;
    if (node && isTyping && isSameElement) {
      this.#readClasses(node);
      this.#installNodeClasses();
    }
    this.update();
  }

  /** Takes over the classes that the page has set, without those that are only being typed. */
  #readClasses(node: DOMNode): void {
    classStates.delete(node);
    for (const name of node === this.#node ? this.#previewed : []) {
      nodeClasses(node).delete(name);
    }
  }

  #onAttributeChanged({node, name}: {node: DOMNode; name: string}): void {
    if (name === 'class' && this.#written.get(node) !== attributeOf(node)) {
      this.#written.delete(node);
      this.#readClasses(node);
      if (node === this.#node) {
        this.update();
      }
    }
  }

  #onKeyDown(event: KeyboardEvent): void {
    const isEnter = event.key === 'Enter';
    if (event.isComposing || !(isEnter || (isEscKey(event) && this.#prompt.text().trim()))) {
      return;
    }
    event.consume(true);
    if (!isEnter || !this.#prompt.acceptAutoComplete()) {
      void this.#endTyping(isEnter);
    }
  }

  async #endTyping(isEnter: boolean): Promise<void> {
    if (this.#node?.isRegistered() === false) {
      // If the page has just made the element anew, the new one gets the classes.
      await ElementsTreeOutline.forDOMModel(this.#node.domModel())?.drawChanges();
    }
    const names = isEnter && this.#node?.isRegistered() ? splitTextIntoClasses(this.#prompt.text()) : [];
    this.#prompt.clearAutocomplete();
    this.#prompt.setText('');
    for (const name of names) {
      this.#toggleClass(name, true);
    }
    if (names.length) {
      ARIAUtils.alert(
        i18nString(names.length > 1 ? UIStrings.classesSAdded : UIStrings.classSAdded, {PH1: names.join(' ')}),
      );
      this.update();
    }
    this.#installNodeClasses();
  }

  #toggleClass(name: string, enabled: boolean): void {
    if (this.#node) {
      this.#onToggled([...nodeClasses(this.#node).set(name, enabled).values()].includes(true));
    }
  }

  #installNodeClasses(): void {
    const node = this.#node;
    if (!node?.isRegistered()) {
      if (!this.#prompt.text()) {
        this.#onNodeSelected();
      }
      return;
    }
    const enabled = [...nodeClasses(node)].filter(([, isOn]) => isOn).map(([name]) => name);
    const typed = splitTextIntoClasses(this.#prompt.textWithCurrentSuggestion());
    this.#previewed = typed.filter(name => !enabled.includes(name));
    this.#pendingClasses.set(node, {text: joinClasses([...enabled, ...typed]), isPreview: typed.length > 0});
    void this.#throttler.schedule(() => this.#flushPendingClasses());
  }

  async #flushPendingClasses(): Promise<void> {
    const pending = [...this.#pendingClasses];
    this.#pendingClasses.clear();
    for (const [node, {text, isPreview}] of pending) {
      await this.#write(node, text, isPreview);
    }
  }

  /** All previews and the classes that are added in the end are one step to undo. */
  async #write(node: DOMNode, text: string, isPreview: boolean): Promise<void> {
    const stack = DOMModelUndoStack.instance();
    if (isPreview && this.#beforePreview?.node !== node) {
      this.#beforePreview = {node, text: attributeOf(node)};
      await stack.closeMinorChanges();
    }
    const before = this.#beforePreview?.node === node ? this.#beforePreview.text : null;
    this.#beforePreview = isPreview ? this.#beforePreview : null;
    if (!isPreview && before !== null && joinClasses(splitTextIntoClasses(before)) === text) {
      this.#written.set(node, before);
      // Another edit in between has made the preview a step of its own.
      if (!(await stack.revertMinorChanges(node.domModel())) && attributeOf(node) !== before) {
        await node.setAttributeValuePromise('class', before);
      }
      return;
    }
    this.#written.set(node, text);
    if (text !== attributeOf(node)) {
      await node.setAttributeValuePromise('class', text, !isPreview);
    } else if (!isPreview) {
      await stack.closeMinorChanges();
    }
  }
}

let instance: ButtonProvider | undefined;

export class ButtonProvider {
  readonly #view: ClassesPaneWidget = new ClassesPaneWidget(isAnyEnabled => this.#button.setChecked(isAnyEnabled));
  readonly #button = createPaneToggle(i18nString(UIStrings.elementClasses), 'class', 'elements-classes', this.#view);

  static instance(): ButtonProvider {
    instance ??= new ButtonProvider();
    return instance;
  }

  item() {
    return this.#button;
  }
}
