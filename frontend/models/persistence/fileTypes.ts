/*
 * Derives a resource type and a MIME type from a path's extension alone, without reading the file.
 * Both functions look up the same constant sets, and both treat an unknown extension as text
 * rather than as binary data.
 */
import {ParsedURL} from '#core/common/resources/ParsedURL.ts';
import {ResourceType, resourceTypes} from '#core/common/resources/ResourceType.ts';

const extensions = (list: string): ReadonlySet<string> => new Set(list.split(' '));

const STYLE_SHEETS = extensions('css less sass scss styl');
const DOCUMENTS = extensions('asp aspx htm html jsp php phtml xhtml');
const IMAGES = extensions('apng avif bmp gif ico jpeg jpg jxl png svg tif tiff webp');
const SCRIPTS = extensions('c cc cjs coffee cpp cts dart go h java js jsx kt mjs mts py rs sh svelte ts tsx vue');
/**
 * The space at the end of the first string keeps "ttf" and "wasm" apart when the list is split.
 */
const BINARIES = extensions(
  '7z aac apk avi bin bz2 class dll dmg eot exe flac gz iso jar m4a mkv mov mp3 mp4 ogg otf pdf rar so tar ttf ' +
    'wasm wav webm woff woff2 xz zip',
);

/**
 * The sets hold lower-case names and their lookup is case-sensitive.
 */
const extensionOf = (path: string): string => ParsedURL.extractExtension(path).toLowerCase();

export function contentTypeOfPath(path: string): ResourceType {
  const extension = extensionOf(path);
  const types = [
    [STYLE_SHEETS, resourceTypes.Stylesheet],
    [DOCUMENTS, resourceTypes.Document],
    [IMAGES, resourceTypes.Image],
    [SCRIPTS, resourceTypes.Script],
    [BINARIES, resourceTypes.Other],
  ] as const;
  // No extension is in two sets, so the order of the pairs doesn't affect the result.
  return types.find(([known]) => known.has(extension))?.[1] ?? resourceTypes.Document;
}

/** For files that don't specify their own type. */
export function mimeTypeOfPath(path: string): string {
  const extension = extensionOf(path);
  const isBinary = BINARIES.has(extension) || IMAGES.has(extension);
  return ResourceType.mimeFromExtension(extension) ?? (isBinary ? 'application/octet-stream' : 'text/plain');
}
