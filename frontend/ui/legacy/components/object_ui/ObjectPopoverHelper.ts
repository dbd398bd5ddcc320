/*
 * Fills a popover with a value, or with a description and a link. A primitive is shown as plain
 * text; an object or function gets a title and a tree of its properties, or its custom preview if
 * it has one. The builders put the content into the popover they are given and return a helper,
 * which holds what has to be undone later. The caller keeps that helper and disposes it when the
 * popover is hidden.
 */
import * as i18n from '#core/i18n/i18n.ts';
import {trimEndWithMaxLength} from '#core/platform/StringUtilities.ts';
import {OverlayModel} from '#core/sdk/overlay/OverlayModel.ts';
import type {RemoteObject} from '#core/sdk/runtime/RemoteObject.ts';
import {Linkifier} from '#ui/legacy/components/utils/Linkifier.ts';
import {XLink} from '#ui/legacy/controls/XLink.ts';
import {Size} from '#ui/legacy/dom/Geometry.ts';
import type {GlassPane} from '#ui/legacy/overlays/GlassPane.ts';
import {CustomPreviewComponent} from './CustomPreviewComponent.ts';
import {ObjectPropertiesSection, standardViews} from './ObjectPropertiesSection.ts';
import objectPopoverStyles from './objectPopover.css?inline';
import objectValueStyles from './objectValue.css?inline';

const UIStrings = {
  learnMore: 'Learn more',
} as const;
const str_ = i18n.registerUIStrings('ui/legacy/components/object_ui/ObjectPopoverHelper', UIStrings);
const i18nString = i18n.getLocalizedString.bind(undefined, str_);

const MAX_DESCRIPTION_LENGTH = 10_000;

/** What a popover shows of a value. To be disposed when the popover is hidden. */
export class ObjectPopoverHelper {
  /**
   * Null where no property tree was built: for primitives, custom previews and descriptions.
   */
  readonly linkifier: Linkifier | null;
  /**
   * Remembers whether a node was highlighted for this popover, so that dispose() doesn't hide a
   * highlight that something else has set.
   */
  readonly #highlightsNode: boolean;

  constructor(linkifier: Linkifier | null, highlightsNode = false) {
    this.#highlightsNode = highlightsNode;
    this.linkifier = linkifier;
  }

  static async buildObjectPopover(result: RemoteObject, popover: GlassPane): Promise<ObjectPopoverHelper> {
    const description = trimEndWithMaxLength(result.description ?? '', MAX_DESCRIPTION_LENGTH);
    // Primitives return early: they need neither a linkifier nor the size limit below.
    if (result.type !== 'function' && result.type !== 'object') {
      popover.registerRequiredCSS(objectValueStyles, objectPopoverStyles);
      const value = popover.contentElement.createChild('span', 'object-popover-value').createChild('span', 'monospace');
      value.classList.add(`object-value-${result.type}`);
      // The quotes are added after the cut, so even a shortened text keeps its closing quote.
      value.textContent = result.type === 'string' ? `"${description}"` : description;
      return new ObjectPopoverHelper(null);
    }

    const isNode = result.subtype === 'node';
    if (isNode) {
      // This highlight lasts until dispose() is called on the returned helper.
      OverlayModel.highlightObjectAsDOMNode(result);
    }
    let linkifier = null;
    let content: HTMLElement;
    if (result.customPreview()) {
      const preview = new CustomPreviewComponent(result, standardViews);
      preview.expandIfPossible();
      content = preview.element;
    } else {
      popover.registerRequiredCSS(objectValueStyles, objectPopoverStyles);
      content = document.createElement('div');
      content.className = 'object-popover-content';
      const title = content.createChild('div', 'object-popover-title');
      if (result.type === 'function') {
        title.classList.add('source-code');
        // A function passes its full description, not the shortened one, since its heading is
        // derived from the source text.
        title.append(ObjectPropertiesSection.valueElementForFunctionDescription(result.description));
      } else {
        title.classList.add('monospace');
        title.createChild('span').textContent = description;
      }
      // Made here but owned by the returned helper, whose dispose() releases it. The section keeps
      // using it while rows are opened, so it must live as long as the popover is shown.
      linkifier = new Linkifier();
      const section = new ObjectPropertiesSection(result, '', linkifier, true);
      section.element.classList.add('object-popover-tree');
      // The title was already put above the tree, so the section does without its own.
      section.titleLessMode();
      content.append(section.element);
    }
    popover.setMaxContentSize(new Size(300, 250));
    popover.setSizeBehavior('SetExactSize');
    popover.contentElement.append(content);
    return new ObjectPopoverHelper(linkifier, isNode);
  }

  /** A popover for something other than a value. */
  static buildDescriptionPopover(description: string, link: string, popover: GlassPane): ObjectPopoverHelper {
    const box = document.createElement('div');
    box.className = 'object-popover-description-box';
    box.createChild('div').textContent = description;
    const learnMore = XLink.create(link, i18nString(UIStrings.learnMore), undefined, undefined, 'learn-more');
    box.createChild('div', 'object-popover-footer').append(learnMore);
    popover.registerRequiredCSS(objectPopoverStyles);
    popover.contentElement.append(box);
    return new ObjectPopoverHelper(null);
  }

  /**
   * Undoes what building has set up: the highlight in the page if the value was a node, and the
   * linkifier if there is one.
   */
  dispose(): void {
    if (this.#highlightsNode) {
      OverlayModel.hideDOMNodeHighlight();
    }
    this.linkifier?.dispose();
  }
}
