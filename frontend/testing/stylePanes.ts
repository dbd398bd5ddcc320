import {expect, onTestFinished, vi} from 'vitest';
import {page as browserPage} from 'vitest/browser';
import {deepActiveElement} from '#core/platform/DOMUtilities.ts';
import {DOMModel} from '#core/sdk/dom/DOMModel.ts';
import {DOMModelUndoStack} from '#core/sdk/dom/DOMModelUndoStack.ts';
import {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {registerModels} from '#core/sdk/registerModels.ts';
import {ComputedStyleModel} from '#panels/elements/ComputedStyleModel.ts';
import {ComputedStyleWidget} from '#panels/elements/computed/ComputedStyleWidget.ts';
import {StylesSidebarPane} from '#panels/elements/styles/StylesSidebarPane.ts';
import {ActionRegistry} from '#ui/legacy/actions/ActionRegistry.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {ShortcutRegistry} from '#ui/legacy/actions/ShortcutRegistry.ts';
import {Widget} from '#ui/legacy/widget/Widget.ts';
import {deepElements} from './appearance.ts';
import {createBindings} from './bindings.ts';
import {setUpPage} from './page.ts';
import {attachToPage} from './realTargets.ts';

/**
 * The Styles and Computed panes side by side, on the element "#t" of a real page with this style sheet. Whatever is
 * logged as an error fails the test.
 */
export async function openStylePanes(
  css: string,
  body = '<p id="t" class="a">text</p>',
  files: Record<string, string> = {},
) {
  await browserPage.viewport(900, 900);
  setUpPage({
    'active-keybind-set': 'rorEzuvuDefault',
    'user-shortcuts': [],
    'text-editor-indent': '    ',
    'show-css-property-documentation-on-hover': true,
  });
  ShortcutRegistry.instance({forceNew: true, actionRegistry: ActionRegistry.instance()});
  Context.instance({forceNew: true});
  registerModels();
  createBindings();
  DOMModelUndoStack.instance({forceNew: true});
  const errors = vi.spyOn(console, 'error');
  const {target, page} = await attachToPage({
    'index.html': `<!doctype html><link rel="stylesheet" href="a.css">${body}`,
    'a.css': css,
    ...files,
  });
  const domModel = target.model(DOMModel)!;
  const root = (await domModel.requestDocument())!;

  const model = new ComputedStyleModel();
  const pane = new StylesSidebarPane(model);
  const computed = new ComputedStyleWidget(model);
  const host = new Widget();
  host.markAsRoot();
  host.element.style.cssText = 'display: flex; width: 900px; height: 900px';
  host.show(document.body);
  const [wrapper, computedWrapper] = [pane, computed].map(() => {
    const wrapper = host.element.createChild('div', 'style-panes-wrapper');
    wrapper.style.cssText = 'flex: 1; overflow: auto';
    return wrapper;
  });
  pane.show(wrapper);
  onTestFinished(() => {
    host.detach();
    const logged = errors.mock.calls.map(String);
    errors.mockRestore();
    expect(logged).toEqual([]);
  });

  const select = async (selector: string): Promise<void> => {
    const node = domModel.nodeForId((await domModel.querySelector(root.id, selector))!);
    Context.instance().setFlavor(DOMNode, node);
    await expect.poll(() => pane.allSections()[0]?.matchedStyles.node()).toBe(node);
  };
  await select('#t');
  const cssModel = domModel.cssModel();
  const section = (header: string) => pane.allSections().find(each => each.headerText() === header)!;
  const rows = () => pane.allSections().flatMap(each => each.rows());
  return {
    page,
    pane,
    errors,
    select,
    section,
    rows,
    /** Not shown from the start: its values have the same labels as those of the Styles pane, by which tests click. */
    showComputed(): HTMLElement {
      computed.show(computedWrapper);
      return computed.element;
    },
    /** The first row of that name. */
    row: (name: string) => rows().find(({property}) => property.name === name)!,
    /** Waits until the page has exactly this text in its sheet, and all writing is done. */
    async expectSheet(text: string, file = 'a.css'): Promise<void> {
      const read = () =>
        cssModel.getStyleSheetText(
          cssModel.styleSheetHeaders().find(header => header.resourceURL().includes(file))!.id,
        );
      await expect.poll(read).toBe(text);
      await pane.runUserOperation(async () => {});
    },
    /** Waits until that text is being edited, or nothing is. */
    async expectEditing(text: string | undefined): Promise<void> {
      const editor = () => deepActiveElement(document)?.closest('[contenteditable]');
      await expect.poll(() => editor()?.textContent).toBe(text);
    },
    async undo(): Promise<void> {
      await DOMModelUndoStack.instance().undo();
    },
  };
}

/** The elements that match below this one, also inside shadow trees. */
export function deepQuery<T extends HTMLElement = HTMLElement>(root: Element, selector: string): T[] {
  return [...deepElements(root)].filter(element => element.matches(selector)) as T[];
}
