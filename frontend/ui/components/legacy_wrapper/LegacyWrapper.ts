import type {Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';

/** The base of custom elements that can be a widget's content. */
export class WrappableComponent<T extends Widget = Widget> extends HTMLElement {
  /** The widget that holds the element. */
  wrapper: T | null = null;

  async render(): Promise<void> {}

  wasShown(): void {}

  willHide(): void {}
}

/** Makes a widget of the class that holds the component and passes on to it when it is shown, hidden and updated. */
export function legacyWrapper<T extends Widget, Component extends WrappableComponent>(
  widgetClass: new (useShadowDom?: boolean) => T,
  component: Component,
  jslogContext?: string,
): T & {getComponent(): Component} {
  const Base: new (useShadowDom?: boolean) => Widget = widgetClass;
  class Wrapper extends Base {
    constructor() {
      super(true);
      component.wrapper = this;
      void component.render();
      this.contentElement.appendChild(component);
      if (jslogContext) {
        this.element.setAttribute('jslog', `${VisualLogging.pane().context(jslogContext)}`);
      }
    }

    override wasShown(): void {
      super.wasShown();
      component.wasShown();
      void component.render();
    }

    override willHide(): void {
      component.willHide();
      super.willHide();
    }

    override async performUpdate(): Promise<void> {
      await component.render();
    }

    getComponent(): Component {
      return component;
    }
  }
  return new Wrapper() as Widget as T & Wrapper;
}
