/*
 * Feeds tables of inputs to the static lookups, then checks what the shared type objects say about
 * themselves. Each address goes through both the MIME type lookup and the type lookup, because the
 * two follow different rules. Nothing needs setting up, as the types are constants.
 */
import {describe, expect, it} from 'vitest';
import {ResourceType, resourceTypes} from './ResourceType.ts';

describe('ResourceType', () => {
  it.each([
    ['', 'other'],
    ['text/html; charset=utf-8', 'document'],
    ['text/css', 'stylesheet'],
    ['image/svg+xml', 'image'],
    ['text/plain', 'script'],
    ['application/x-font-ttf', 'font'],
    ['application/octet-stream', 'other'],
    ['application/json', 'script'],
    ['video/mp4', 'other'],
  ])('finds the type of "%s"', (mimeType, name) => expect(ResourceType.fromMimeType(mimeType).name()).toBe(name));

  // The two results can disagree. For "a.JS" the MIME lookup lowercases the extension, while the
  // type lookup takes "JS" as it stands and returns null, which the optional call turns into
  // undefined. "toString" guards against finding members that plain objects inherit.
  it.each([
    ['http://h/a.JS?x', 'text/javascript', undefined],
    ['http://h/a.css', 'text/css', 'stylesheet'],
    ['http://h/app.component.html', 'text/x.angular', 'document'],
    ['http://h/a.mp4', 'video/mp4', 'media'],
    ['http://h/a.wasm', 'application/wasm', 'wasm'],
    ['file:///BUILD.gn', 'text/x-python', undefined],
    ['debugger:///VM4 a.css', 'text/javascript', 'stylesheet'],
    ['http://h/a.toString', undefined, undefined],
  ])('finds the MIME type and the type of %s', (url, mimeType, name) => {
    expect(ResourceType.mimeFromURL(url)).toBe(mimeType);
    expect(ResourceType.fromURL(url)?.name()).toBe(name);
  });

  it.each([
    ['application/vnd.api+json', 'application/json'],
    ['application/json; charset=utf-8', 'application/json'],
    ['text/xml', 'text/xml'],
  ])('simplifies %s', (type, simple) => expect(ResourceType.simplifyContentType(type)).toBe(simple));

  // Identity matters here: a stored name has to lead back to the same object, not to an equal
  // copy.
  it('finds stored names again, and treats mapped sources like their kind', () => {
    for (const type of Object.values(resourceTypes)) {
      expect(ResourceType.fromName(type.name())).toBe(type);
    }
    expect(ResourceType.fromName('nothing')).toBeNull();
    expect(resourceTypes.SourceMapScript.canonicalMimeType()).toBe('text/javascript');
    expect(resourceTypes.SourceMapScript.isDocumentOrScriptOrStyleSheet()).toBe(true);
    expect(resourceTypes.Image.canonicalMimeType()).toBe('');
  });

  it('searches the bodies of what apps fetch', () => {
    expect(resourceTypes.Fetch.isTextType() && resourceTypes.XHR.isTextType()).toBe(true);
  });
});
