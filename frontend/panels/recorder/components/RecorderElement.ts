import {adoptStyles, type StyleText} from '#ui/components/helpers/adoptStyles.ts';
import {LitElement} from '#ui/lit/lit.ts';
import sharedStyles from './recorderElements.css?inline';

/** The base of the Recorder's elements: it renders again when one of its properties changes. */
export abstract class RecorderElement extends LitElement {
  static readonly sheets: readonly StyleText[] = [];

  protected override createRenderRoot(): HTMLElement | DocumentFragment {
    const root = super.createRenderRoot();
    const {sheets} = this.constructor as typeof RecorderElement;
    adoptStyles(root as ShadowRoot, sharedStyles, ...sheets);
    return root;
  }
}
