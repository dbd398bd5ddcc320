/*
 * Exercises the widget tree in a real page: the order of its notices, the DOM operations it
 * refuses, layout, updates, focus, and the element that templates use to create widgets. `Logged`
 * writes a mark into the shared `log` for each notice, and `happened` returns the marks and
 * empties the log. An expectation therefore covers what came after the previous call, and a bare
 * `happened()` discards marks that don't matter. Every test gets a fresh root in the page, which
 * is detached afterwards.
 */
import {afterEach, beforeEach, describe, expect, it, vi} from 'vitest';
import {setUpPage} from '#testing/page.ts';
import {Size} from '#ui/legacy/dom/Geometry.ts';
import {Directives, html, render} from '#ui/lit/lit.ts';
import {HBox, VBox, Widget, WidgetFocusRestorer, widgetConfig, widgetRef} from './Widget.ts';

let log: string[] = [];

/**
 * The marks are + for shown, - for about to hide, ~ for resized and ! for updated. The overrides
 * don't call the base class, so the log is their whole effect.
 */
class Logged extends VBox {
  label = 'w';

  static named(label: string, parent?: Widget): Logged {
    const widget = new Logged();
    widget.label = label;
    // Setting the text replaces whatever the element contains, so it is done before any child is
    // shown inside. The label is set before showing too, or the first marks would carry the
    // default name.
    widget.element.textContent = label;
    if (parent) {
      widget.show(parent.contentElement);
    }
    return widget;
  }

  override wasShown(): void {
    log.push(`+${this.label}`);
  }

  override willHide(): void {
    log.push(`-${this.label}`);
  }

  override onResize(): void {
    log.push(`~${this.label}`);
  }

  override performUpdate(): void {
    log.push(`!${this.label}`);
  }
}

/** What happened since the last call. */
function happened(): string {
  const text = log.join(' ');
  log = [];
  return text;
}

let root: Widget;

beforeEach(() => {
  setUpPage();
  root = new VBox();
  // The body has no widget above it that could be the parent, so this one is made a root before it
  // is shown.
  root.markAsRoot();
  root.show(document.body);
  // Detaching the previous root may have left marks of its widgets.
  log = [];
});

// With `true` the element leaves the page even if a widget inside asked to be hidden rather than
// removed.
afterEach(() => root.detach(true));

describe('Widget', () => {
  it('tells parents first that they are shown, and children first that they are hidden', () => {
    const parent = Logged.named('parent');
    const child = Logged.named('child', parent);
    Logged.named('grandchild', child);
    // The parent is not in the page yet, so nobody has been told anything.
    expect(happened()).toBe('');
    parent.show(root.element);
    // The whole branch hears that it is shown before the first resize is told, and both go from
    // the top down.
    expect(happened()).toBe('+parent +child +grandchild ~parent ~child ~grandchild');
    parent.show(root.element);
    // Showing a widget again where it already is does nothing.
    expect(happened()).toBe('');
    child.hideWidget();
    expect(happened()).toBe('-grandchild -child');
    parent.detach();
    // The child and grandchild were told when the child was hidden, so only the parent is left to
    // tell.
    expect(happened()).toBe('-parent');
    expect(child.isShowing()).toBe(false);
    // A child hidden by `hideWidget` stays hidden when its parent comes back, which is why its
    // marks follow `~parent`.
    parent.show(root.element);
    child.showWidget();
    expect(happened()).toBe('+parent ~parent +child +grandchild ~child ~grandchild');
    // Showing under another parent moves the widget with its branch: it is hidden in the old place
    // first, then shown in the new one.
    child.show(root.element);
    expect(happened()).toBe('-grandchild -child +child +grandchild ~child ~grandchild');
    expect([parent.children(), child.parentWidget()]).toEqual([[], root]);
  });

  it('shows a child that its parent adds while it is told so once', () => {
    const parent = Logged.named('parent');
    const child = Logged.named('child');
    // The mock replaces the logging, so there is no `+parent`. The child shows itself in the
    // middle of the parent's notice, and the walk over the children that follows must not tell it
    // a second time.
    vi.spyOn(parent, 'wasShown').mockImplementation(() => child.show(parent.element));
    parent.show(root.element);
    expect(happened()).toBe('+child ~parent ~child');
  });

  it('refuses places that would tear the tree', () => {
    const parent = Logged.named('parent', root);
    const child = Logged.named('child', parent);
    const wrapper = root.element.appendChild(document.createElement('div'));
    const inside = Logged.named('inside');
    // The wrapper is no widget, so `inside` becomes a child of the root although its element lies
    // one level deeper.
    inside.show(wrapper);
    // The operations run in turn on the same tree, so a refused one must leave it as it was.
    const cases: [() => unknown, string][] = [
      [() => new Widget().show(null as never), 'Attempt to attach widget with no parent element'],
      [() => new Widget().show(document.createElement('div')), 'Attempt to attach widget to orphan node'],
      [() => root.show(parent.element), 'Attempt to show root widget under another widget'],
      [() => child.showWidgetInternal(root.element), 'Attempt to show under node belonging to alien widget'],
      [() => child.markAsRoot(), 'Attempt to mark as root attached node'],
      [() => root.setDefaultFocusedChild(child), 'Attempt to set non-child widget as default focused.'],
      [() => root.element.appendChild(child.element), 'Attempt to add widget via regular DOM operation.'],
      [() => root.element.insertBefore(child.element, wrapper), 'Attempt to add widget via regular DOM operation.'],
      [() => parent.element.removeChild(child.element), 'Attempt to remove element containing widget'],
      [() => root.element.removeChild(wrapper), 'Attempt to remove element containing widget'],
      [() => wrapper.removeChildren(), 'Attempt to remove element containing widget'],
    ];
    for (const [operation, message] of cases) {
      expect(operation).toThrow(message);
    }
    // Within the same parent, plain code may reorder.
    root.element.appendChild(parent.element);
    expect(root.element.lastElementChild).toBe(parent.element);
    // With its widget gone the wrapper is plain DOM, and removing it is allowed.
    inside.detach();
    root.element.removeChild(wrapper);
    expect(wrapper.isConnected).toBe(false);
  });

  it('leaves a widget that must not move in the page, hidden, and keeps scroll positions', () => {
    const parent = Logged.named('parent', root);
    const frame = Logged.named('frame', parent);
    // One such widget is enough to keep the elements of its ancestors in the page: it is the
    // parent that is detached below, and its element is hidden in place.
    frame.setHideOnDetach();
    frame.element.style.cssText = 'height: 20px; overflow: auto';
    // Without `flex: none` the content could shrink to the 20px box, and there would be nothing to
    // scroll.
    frame.element.innerHTML = '<div style="flex: none; height: 200px"></div>';
    frame.element.scrollTop = 50;
    parent.detach();
    expect(parent.element.checkVisibility()).toBe(false);
    expect(parent.element.parentElement).toBe(root.element);
    parent.show(root.element);
    expect(parent.element.checkVisibility()).toBe(true);
    expect(frame.element.scrollTop).toBe(50);
    parent.detach(true);
    expect(parent.element.parentElement).toBe(null);
  });

  it('folds the constraints of visible children, and lays out once for several changes', () => {
    const box = new VBox();
    box.show(root.element);
    const row = new HBox();
    row.show(box.element);
    const [first, second] = [Logged.named('first', row), Logged.named('second', box)];
    first.setMinimumAndPreferredSizes(10, 20, 15, 40);
    second.minimumSize = new Size(30, 5);
    // In a column the widths take the maximum and the heights add up: max(10, 30) by 20 + 5 is 30
    // by 25. The second child has no preferred size, so its minimum counts there as well: max(15,
    // 30) by 40 + 5 is 30 by 45.
    expect(box.constraints()).toMatchObject({minimum: {width: 30, height: 25}, preferred: {width: 30, height: 45}});
    second.hideWidget();
    // A hidden child drops out, which leaves the 10 by 20 of the first.
    expect(box.constraints().minimum).toMatchObject({width: 10, height: 20});
    const layout = vi.spyOn(root, 'onLayout');
    // The three changes that follow are held back, and resuming turns them into a single layout.
    root.suspendInvalidations();
    second.showWidget();
    second.setMinimumSize(50, 50);
    first.setMinimumSize(1, 1);
    expect(layout).not.toHaveBeenCalled();
    root.resumeInvalidations();
    expect(layout).toHaveBeenCalledOnce();
  });

  it('updates once a frame, and never once detached', async () => {
    const widget = Logged.named('w', root);
    happened();
    widget.requestUpdate();
    widget.requestUpdate();
    expect(await widget.updateComplete).toBe(true);
    expect(happened()).toBe('!w');
    // This update asks for another while it runs, so the first wait yields false and the next one
    // true. The mock logs nothing, so the single mark comes from the second run.
    vi.spyOn(widget, 'performUpdate').mockImplementationOnce(() => widget.requestUpdate());
    widget.requestUpdate();
    expect(await widget.updateComplete).toBe(false);
    expect(await widget.updateComplete).toBe(true);
    expect(happened()).toBe('!w');
    widget.requestUpdate();
    // Read before detaching, so this is the promise of an update that will not run. It must still
    // settle.
    const {updateComplete} = widget;
    widget.detach();
    expect(await updateComplete).toBe(true);
    // Waits past the frame in which the update would have come. A `!w` would show up in the log by
    // then.
    await new Promise(requestAnimationFrame);
    expect(happened()).toBe('-w');
  });

  it('gives focus back to the branch that had it last', () => {
    const branches = ['a', 'b'].map(label => {
      const outer = Logged.named(label, root);
      const inner = new VBox(true);
      inner.show(outer.element);
      // The input sits in the shadow tree of the inner widget, so focus has to be followed through
      // shadow roots.
      inner.setDefaultFocusedElement(inner.contentElement.createChild('input'));
      return inner;
    });
    const outside = document.body.appendChild(document.createElement('input'));
    // Nothing had focus before, so the first branch gets it.
    root.focus();
    expect(branches[0].hasFocus()).toBe(true);
    branches[1].focus();
    outside.focus();
    root.focus();
    expect(branches[1].hasFocus()).toBe(true);
    outside.focus();
    // Creating the restorer moves focus into the widget and remembers the input that had it.
    const restorer = new WidgetFocusRestorer(branches[0]);
    expect(branches[0].hasFocus()).toBe(true);
    restorer.restore();
    expect(document.activeElement).toBe(outside);
    const other = new WidgetFocusRestorer(branches[0]);
    // Focus has left the restorer's widget by the time of `restore`, which then must not pull it
    // back.
    branches[1].focus();
    other.restore();
    expect(branches[1].hasFocus()).toBe(true);
    // The input lies outside the root, so detaching the root would not remove it.
    outside.remove();
  });
});

describe('rorezuvu-widget', () => {
  const item = (label: string) =>
    html`<rorezuvu-widget .widgetConfig=${widgetConfig(Logged, {label})}></rorezuvu-widget>`;
  // Keyed by label, so a new order moves the existing elements instead of creating others.
  const draw = (labels: string[], container: HTMLElement | ShadowRoot = root.element) =>
    render(html`<div>${Directives.repeat(labels, label => label, item)}</div>`, container);

  it('lives as long as the template keeps it', async () => {
    draw(['a', 'b', 'c']);
    expect(happened()).toBe('+a ~a +b ~b +c ~c');
    expect(root.children()).toHaveLength(3);
    draw(['c', 'a']);
    // Removal takes effect a microtask later. An element that is merely moved is back in the page
    // by then, so only `b` reports that it is hidden.
    await Promise.resolve();
    expect(happened()).toBe('-b');
    // The template sets the `label` field but, unlike `named`, writes no text.
    expect(root.element.textContent).toBe('');
    // The tree keeps its own order, although the page now has `c` before `a`.
    expect(root.children().map(widget => (widget as Logged).label)).toEqual(['a', 'c']);
    // Copied, so that the widgets can still be reached once the root has let go of them.
    const widgets = root.children().slice();
    render(html`<p>Nothing</p>`, root.element);
    await Promise.resolve();
    expect(happened()).toBe('-c -a');
    expect(root.children()).toEqual([]);
    // The removed parent may be inserted again unchanged.
    root.element.append(...widgets.map(widget => widget.element));
    expect(happened()).toBe('+a ~a +c ~c');
  });

  it('gets new parameters, and says so when its widget is another one', async () => {
    const config = (label: string) =>
      html`<rorezuvu-widget .widgetConfig=${widgetConfig(Logged, {label})}></rorezuvu-widget>`;
    render(config('a'), root.element);
    const [widget] = root.children() as Logged[];
    await widget.updateComplete;
    // Drops the marks of the first drawing, including its update.
    happened();
    render(config('a'), root.element);
    await widget.updateComplete;
    render(config('b'), root.element);
    await widget.updateComplete;
    // Drawing `a` again changes no parameter and asks for no update, so the one mark belongs to
    // `b`.
    expect(happened()).toBe('!b');
    const found = vi.fn();
    // A plain element will do when any `Widget` is accepted, whereas the narrower `Logged` below
    // is refused.
    render(html`<div ${widgetRef(Widget, found)}></div>`, root.element.createChild('div'));
    expect(found.mock.calls[0][0]).toBeInstanceOf(Widget);
    expect(() => render(html`<div ${widgetRef(Logged, found)}></div>`, root.element.createChild('div'))).toThrow(
      'Expected an element with a widget of type Logged but got HTMLDivElement',
    );
  });

  it('is told once that it is shown when it was drawn off the page, and leaves when it was dropped there', () => {
    const parent = Logged.named('parent');
    const place = parent.element.createChild('div');
    draw(['a', 'b'], place);
    // The parent is off the page, so the new widgets wait and are told together with it.
    expect(happened()).toBe('');
    parent.show(root.element);
    expect(happened()).toBe('+parent +a +b ~parent ~a ~b');
    parent.detach();
    // `a` is dropped while nothing is shown, and must not come back with the parent.
    draw(['b'], place);
    happened();
    parent.show(root.element);
    expect(happened()).toBe('+parent +b ~parent ~b');
  });

  it('works right inside a shadow root, and as a root where there is no widget above', async () => {
    const host = root.element.createChild('div');
    render(item('inner'), host.attachShadow({mode: 'open'}));
    // The search for a parent goes from the shadow root to its host and finds the root widget.
    expect(root.children()).toHaveLength(1);
    happened();
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    const orphan = document.body.appendChild(document.createElement('div'));
    render(item('orphan'), orphan);
    expect(warn).toHaveBeenCalledWith('A Widget has silently been marked as a root widget');
    expect(happened()).toBe('+orphan ~orphan');
    // Plain DOM removal is enough here, and the hidden mark again comes a microtask later.
    orphan.remove();
    await Promise.resolve();
    expect(happened()).toBe('-orphan');
  });

  it('takes children that plain code adds as widgets', () => {
    render(item('outer'), root.element);
    const outer = root.children()[0];
    const child = document.createElement('div');
    // A plain element added to a widget that a template made becomes a child widget, where
    // ordinary widgets refuse elements that already are widgets.
    outer.element.appendChild(child);
    expect(Widget.get(child)?.parentWidget()).toBe(outer);
    const second = outer.element.appendChild(document.createElement('div'));
    // Moves `second` ahead of its sibling, which is allowed within the same parent.
    outer.element.insertBefore(second, child);
    expect([...outer.element.children]).toEqual([second, child]);
    outer.element.removeChild(second);
    outer.element.removeChild(child);
    // Removing the elements takes them out of the widget tree as well as out of the page.
    expect([outer.children(), child.isConnected]).toEqual([[], false]);
    outer.element.append('text');
    outer.element.appendChild(child);
    // Clears the text, which has no widget, together with the child, which has one.
    outer.element.removeChildren();
    expect([outer.children(), outer.element.childNodes.length]).toEqual([[], 0]);
  });
});
