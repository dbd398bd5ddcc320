/*
 * Checks the icon elements through computed styles, class names and the content of their shadow
 * roots. An icon has to be in the document before its mask can be read, whereas the button and the
 * source file icon render when their data is set and are read unconnected. The names of the
 * registry come from a virtual module.
 */
import {names} from 'virtual:images';
import {afterEach, describe, expect, it, vi} from 'vitest';
import {FileSourceIcon} from './FileSourceIcon.ts';
import {Icon} from './Icon.ts';
import {IconButton} from './IconButton.ts';

afterEach(() => document.body.replaceChildren());

describe('Icon', () => {
  // The computed value has the image variable already replaced, so it shows the address that is
  // really drawn.
  const mask = (icon: Icon): string => getComputedStyle(icon.shadowRoot!.querySelector('span')!).maskImage;
  const shown = (name: string): Icon => {
    const icon = Icon.create(name);
    document.body.append(icon);
    return icon;
  };

  // The third name contains a colon and parses as a URL, so it is used directly as an address,
  // with its quotes escaped. The others go through a variable of the registry, and the last, which
  // has none, is expected to end in an image of width 1.
  it.each([
    ['warning-filled', /\/Images\/warning-filled\.svg"\)$/],
    ['react_native/welcomeIcon', /\/Images\/react_native\/welcomeIcon\.svg"\)$/],
    ['data:image/svg+xml,<svg xmlns="a"/>', /^url\("data:image\/svg\+xml,<svg xmlns=\\"a\\"\/>"\)$/],
    ['no-such-name', /^url\("data:image\/svg.*width='1'/],
  ])('draws %s', (name, image) => {
    expect(mask(shown(name))).toMatch(image);
  });

  it('shows nothing once its name is gone', () => {
    const icon = shown('gear');
    icon.name = null;
    expect(mask(icon)).toContain("width='1'");
  });

  it('takes its colour and size before it refuses data without a name', () => {
    const icon = shown('gear');
    // The setter writes the styles first and checks the name last, so the refused data still turns
    // the colour red while the name stays 'gear'.
    expect(() => (icon.data = {iconName: '', color: 'red'} as never)).toThrow(
      'Misconfigured `iconName` or `iconPath`.',
    );
    expect(icon.data).toEqual({color: 'red', width: '20px', height: '20px', iconName: 'gear'});
    // Whatever is not given is reset: the colour goes back to empty and the height to 20px. The
    // path comes back as iconName, since both are kept in the name attribute.
    icon.data = {iconPath: 'https://a/b.svg', width: '14px'};
    expect(icon.data).toEqual({color: '', width: '14px', height: '20px', iconName: 'https://a/b.svg'});
  });
});

it('has a drawing for every name of the registry', async () => {
  const style = getComputedStyle(document.documentElement);
  const blank: string[] = [];
  const draw = async (name: string): Promise<void> => {
    const image = new Image();
    // Cuts the address out of its CSS wrapping: five characters for url, the bracket and the quote
    // in front, two for the quote and the bracket behind.
    image.src = style.getPropertyValue(`--image-file-${name}`).slice(5, -2);
    await image.decode();
    const canvas = new OffscreenCanvas(24, 24).getContext('2d')!;
    canvas.drawImage(image, 0, 0, 24, 24);
    // An untouched canvas is transparent black, so its bytes are all 0 and a single other value
    // proves that something was drawn.
    if (!canvas.getImageData(0, 0, 24, 24).data.some(Boolean)) {
      blank.push(name);
    }
  };
  await Promise.all(names.map(draw));
  // A fixed count, so adding or removing an image means changing this number too.
  expect(names).toHaveLength(287);
  expect(blank).toEqual(['empty']);
});

describe('IconButton', () => {
  // One group without a text, one with an empty text and one with a real one, to tell missing from
  // empty.
  const groups = [{iconName: 'info'}, {iconName: 'cross', text: ''}, {iconName: 'warning', text: '3'}];
  const render = (data: Partial<IconButton['data']>): ShadowRoot => {
    const element = new IconButton();
    element.data = {groups, leadingText: 'Issues', trailingText: 'more', ...data};
    return element.shadowRoot!;
  };
  const icons = (root: ShadowRoot): (string | null)[] =>
    [...root.querySelectorAll('rorezuvu-icon')].map(icon => icon.name);

  it('shows groups that have a text, and only the first icon when compact', () => {
    const whole = render({});
    expect(icons(whole)).toEqual(['cross', 'warning']);
    expect(whole.textContent).toBe('Issues3more');
    const compact = render({compact: true});
    expect(icons(compact)).toEqual(['cross']);
    // The group shown has an empty text, so only the zero-width space of the compact form is left.
    expect(compact.textContent).toBe('\u200B');
  });

  it('takes over clicks only with a handler', () => {
    const clickHandler = vi.fn();
    // dispatchEvent returns false once a listener has called preventDefault, so true means that
    // the click was left alone.
    const click = (root: ShadowRoot): boolean =>
      root.querySelector('button')!.dispatchEvent(new MouseEvent('click', {cancelable: true}));
    expect(click(render({}))).toBe(true);
    expect(click(render({clickHandler}))).toBe(false);
    expect(clickHandler).toHaveBeenCalledExactlyOnceWith();
  });
});

// The third case has the purple flag without hasDotBadge, and then no dot class is set at all.
it.each([
  [{contentType: 'script', hasDotBadge: true, isDotPurple: true}, 'dot purple script'],
  [{contentType: 'image', hasDotBadge: true}, 'dot green image'],
  [{isDotPurple: true}, ''],
])('a source file icon with %o has the classes "%s"', (data, classes) => {
  const icon = new FileSourceIcon('file-script');
  icon.data = data;
  expect(icon.shadowRoot!.querySelector('rorezuvu-icon')!.className).toBe(classes);
});
