/*
 * Lays out a main widget above a details pane and lets subclasses fill both. The lower pane
 * alternates between a placeholder and a JSON view, and both pass through `#setDetails`. None of
 * these methods calls `showBoth`, so a subclass or its user has to reveal the pane.
 */
import type {WrappableComponent} from '#ui/components/legacy_wrapper/LegacyWrapper.ts';
import {JSONView} from '#ui/legacy/components/source_frame/JSONView.ts';
import {SplitWidget} from '#ui/legacy/layout/SplitWidget.ts';
import {EmptyWidget} from '#ui/legacy/views/EmptyWidget.ts';
import type {Widget} from '#ui/legacy/widget/Widget.ts';
import * as VisualLogging from '#ui/visual_logging/visual_logging.ts';
import {asWidget} from './TemplateElement.ts';

/** A list above the details of its selected entry. The details are hidden until `showBoth`. */
export class DetailsSplit extends SplitWidget {
  constructor(jslogContext: string) {
    super(false, true);
    this.element.setAttribute('jslog', `${VisualLogging.pane(jslogContext)}`);
    this.hideSidebar();
  }

  protected setList(list: WrappableComponent, minimumHeight: number): void {
    const widget = asWidget(list);
    widget.setMinimumSize(0, minimumHeight);
    this.setMainWidget(widget);
  }

  protected showPlaceholder(title: string, description: string): void {
    this.#setDetails(new EmptyWidget(title, description), 80);
  }

  protected showJSON(value: unknown): void {
    this.#setDetails(JSONView.createViewSync(value), 40);
  }

  /**
   * The details are swapped as a whole widget, so the minimum size and the `jslog` attribute must
   * be set on each new one.
   */
  #setDetails(widget: Widget, minimumHeight: number): void {
    widget.setMinimumSize(0, minimumHeight);
    widget.element.setAttribute('jslog', `${VisualLogging.pane('details').track({resize: true})}`);
    this.setSidebarWidget(widget);
  }
}
