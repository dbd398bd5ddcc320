/*
 * Shows the stack trace of the script that created the node in the DOMNode flavor, or a message if
 * there is none. A change of the flavor schedules an update, which fetches the trace and then
 * builds the content anew.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {DOMNode} from '#core/sdk/dom/DOMNode.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import {buildStackTracePreviewContents} from '#ui/legacy/components/utils/JSPresentationUtils.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {ThrottledWidget} from '#ui/legacy/widget/ThrottledWidget.ts';
import styles from './nodeWidgets.css?inline';

const UIStrings = {
  noStackTraceAvailable: 'No stack trace available',
} as const;
const str_ = i18n.registerUIStrings('panels/elements/sidebars/NodeStackTraceWidget', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

export const MaxLengthForLinks = 40;

/** Where a script created the selected node. */
export class NodeStackTraceWidget extends ThrottledWidget {
  readonly #noStack = this.contentElement.createChild('div', 'gray-info-message');
  readonly #stack = this.contentElement.createChild('div', 'stack-trace monospace scroller');
  readonly #linkifier = new Linkifier(MaxLengthForLinks);

  constructor() {
    super(true);
    this.registerRequiredCSS(styles);
    this.#noStack.textContent = i18nString(UIStrings.noStackTraceAvailable);
    Context.instance().addFlavorChangeListener(DOMNode, this.update, this);
    this.update();
  }

  override async doUpdate(): Promise<void> {
    const node = Context.instance().flavor(DOMNode);
    const stackTrace = await node?.creationStackTrace();
    // Clears the links of the previous trace before buildStackTracePreviewContents() adds those of
    // the next. This and the emptying below wait until the trace has arrived, so the old one stays
    // visible for as long as the request takes.
    this.#linkifier.reset();
    this.#noStack.classList.toggle('hidden', Boolean(stackTrace));
    this.#stack.replaceChildren();
    if (node && stackTrace) {
      this.#stack.append(
        buildStackTracePreviewContents(node.domModel().target(), this.#linkifier, {stackTrace}).element,
      );
    }
  }
}
