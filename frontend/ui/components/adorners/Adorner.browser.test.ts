/*
 * Exercises the badge in a real browser page, through its attributes, clicks and synthetic key
 * events. Each test starts from an empty body and mostly builds its badge with `badge`, which sets
 * the data before connecting the element, since the default label is applied on connection.
 */
import {beforeEach, describe, expect, it, vi} from 'vitest';
import {Adorner} from './Adorner.ts';

beforeEach(() => document.body.replaceChildren());

function badge(name = 'grid'): Adorner {
  const adorner = new Adorner();
  adorner.data = {name, content: Object.assign(document.createElement('span'), {textContent: name})};
  document.body.append(adorner);
  return adorner;
}

/**
 * The code and the key can differ, as for the Enter key of the number pad, whose code is
 * "NumpadEnter" but whose key is "Enter".
 */
const press = (element: Element, code: string, key = code): boolean =>
  element.dispatchEvent(new KeyboardEvent('keydown', {code, key, bubbles: true}));

describe('an adorner', () => {
  it('is labelled by its name unless it has a label', () => {
    const labelled = new Adorner();
    labelled.data = {name: 'grid'};
    labelled.setAttribute('aria-label', 'A grid');
    document.body.append(labelled);
    expect([badge().getAttribute('aria-label'), labelled.getAttribute('aria-label')]).toEqual(['grid', 'A grid']);
  });

  it('tells its action the state after the click', () => {
    const adorner = badge();
    const states: boolean[] = [];
    // Without an interaction the badge is no toggle yet, so even a forced state leaves no trace.
    adorner.toggle(true);
    expect(adorner.hasAttribute('aria-pressed')).toBe(false);
    adorner.addInteraction(() => states.push(adorner.isActive()), {
      isToggle: true,
      ariaLabelDefault: 'Show',
      ariaLabelActive: 'Hide',
    });
    adorner.click();
    expect(adorner.getAttribute('aria-label')).toBe('Hide');
    press(adorner, 'Space');
    // Changes nothing, as the badge compares codes: the click gives true, Space gives false, and
    // no third state follows.
    press(adorner, 'NumpadEnter', 'Enter');
    expect([states, adorner.getAttribute('aria-label')]).toEqual([[true, false], 'Show']);
  });

  it.each([false, true])('passes the key on: %s', shouldPropagateOnKeydown => {
    const adorner = badge();
    const heard = vi.fn();
    document.body.addEventListener('keydown', heard, {once: true});
    adorner.addInteraction(() => {}, {ariaLabelDefault: 'Show', shouldPropagateOnKeydown});
    press(adorner, 'Enter');
    expect(heard).toHaveBeenCalledTimes(shouldPropagateOnKeydown ? 1 : 0);
  });

  it('replaces its content, and gives a copy a content of its own', () => {
    const adorner = badge();
    adorner.data = {name: 'flex', content: document.createElement('i')};
    // The original must still hold its `<i>` afterwards; a copy that took over the same node would
    // leave it empty.
    const copy = adorner.cloneNode(true) as Adorner;
    expect([adorner.innerHTML, copy.innerHTML, copy.name]).toEqual(['<i></i>', '<i></i>', 'flex']);
  });
});
