/*
 * Follows one element through the life of the widget that wraps it, by a shared log that its
 * callbacks write to.
 */
import {expect, it} from 'vitest';
import {setUpPage} from '#testing/page.ts';
import {VBox, Widget} from '#ui/legacy/widget/Widget.ts';
import {legacyWrapper, WrappableComponent} from './LegacyWrapper.ts';

const log: string[] = [];

class Sample extends WrappableComponent {
  override async render(): Promise<void> {
    log.push(this.wrapper ? 'render' : 'render without a widget');
  }
  override wasShown = () => void log.push('shown');
  override willHide = () => void log.push('hide');
}
customElements.define('x-wrapped-sample', Sample);

it('an element lives as a widget', async () => {
  setUpPage();
  const component = new Sample();
  const widget = legacyWrapper(VBox, component, 'sample');
  expect([widget instanceof VBox, widget.getComponent(), component.wrapper]).toEqual([true, component, widget]);
  expect(widget.contentElement.contains(component)).toBe(true);
  expect(widget.element.getAttribute('jslog')).toBe('Pane; context: sample');
  widget.markAsRoot();
  widget.show(document.body);
  widget.requestUpdate();
  await widget.updateComplete;
  widget.detach();
  // The first render comes from the wrapper's constructor, the second from showing, the third from
  // the requested update. The log has to be compared before the next line, since wrapping another
  // `Sample` adds a further entry.
  expect(log).toEqual(['render', 'shown', 'render', 'render', 'hide']);
  expect(legacyWrapper(Widget, new Sample()).element.hasAttribute('jslog')).toBe(false);
});
