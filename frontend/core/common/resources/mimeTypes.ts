/** MIME types with the file extensions that stand for them. */
const EXTENSIONS: Readonly<Record<string, string>> = {
  'text/javascript': 'js mjs cjs',
  'text/jsx': 'jsx',
  'text/typescript': 'ts mts cts',
  'text/typescript-jsx': 'tsx',
  'application/json': 'json json5 jsonl map har webmanifest',
  'text/css': 'css',
  'text/x-less': 'less',
  'text/x-sass': 'sass',
  'text/x-scss': 'scss',
  'text/x-gss': 'gss',
  'text/html': 'html htm xhtml asp aspx jsp',
  'text/x.angular': 'component.html',
  'text/x.svelte': 'svelte',
  'text/x.vue': 'vue',
  'application/xml': 'xml xsl xslt xsd dtd plist',
  'text/plain': 'txt log text conf ini properties',
  'text/markdown': 'md markdown mdx',
  'text/csv': 'csv',
  'text/x-yaml': 'yaml yml',
  'text/x-toml': 'toml',
  'text/x-c++src': 'c cc cpp cxx h hh hpp hxx m mm ino',
  'text/x-coffeescript': 'coffee',
  'text/x-clojure': 'clj cljs cljc edn',
  'text/x-go': 'go',
  'text/x-java': 'java',
  'text/x-kotlin': 'kt kts',
  'text/x-python': 'py pyw gyp gypi',
  'text/x-ruby': 'rb',
  'text/x-rust': 'rs',
  'text/x-scala': 'scala',
  'text/x-sh': 'sh bash zsh',
  'text/x-sql': 'sql',
  'text/x-swift': 'swift',
  'application/vnd.dart': 'dart',
  'application/x-httpd-php': 'php php3 php4 php5 phtml',
  'application/wasm': 'wasm',
  'text/vtt': 'vtt',
  'image/apng': 'apng',
  'image/avif': 'avif',
  'image/bmp': 'bmp',
  'image/gif': 'gif',
  'image/heic': 'heic',
  'image/jpeg': 'jpg jpeg jfif',
  'image/png': 'png',
  'image/svg+xml': 'svg',
  'image/tiff': 'tif tiff',
  'image/vnd.microsoft.icon': 'ico',
  'image/webp': 'webp',
  'audio/aac': 'aac',
  'audio/flac': 'flac',
  'audio/mp4': 'm4a',
  'audio/mpeg': 'mp3',
  'audio/ogg': 'ogg oga opus',
  'audio/wav': 'wav',
  'audio/webm': 'weba',
  'video/mp4': 'mp4 m4v',
  'video/ogg': 'ogv',
  'video/quicktime': 'mov',
  'video/webm': 'webm',
  'font/collection': 'ttc',
  'font/otf': 'otf',
  'font/ttf': 'ttf',
  'font/woff': 'woff',
  'font/woff2': 'woff2',
  'application/vnd.ms-fontobject': 'eot',
  'application/webbundle': 'wbn',
  'application/pdf': 'pdf',
  'application/zip': 'zip',
  'application/gzip': 'gz',
};

/**
 * Turns the table round for lookups: "js mjs cjs" becomes three entries that all lead to
 * "text/javascript". The lists must be separated by single spaces, since a double space would add
 * an empty key and give a type to files without an extension. An extension listed under two MIME
 * types would go to the later one. Being a Map, it finds nothing for names such as "toString",
 * which a plain object would inherit.
 */
const mimeTypesByExtension = new Map(
  Object.entries(EXTENSIONS).flatMap(([mimeType, extensions]) =>
    extensions.split(' ').map(extension => [extension, mimeType] as const),
  ),
);

/** Files whose type follows from their whole name, not from their extension. */
const mimeTypesByFileName: ReadonlyMap<string, string> = new Map([
  ['BUILD.gn', 'text/x-python'],
  ['Gemfile', 'text/x-ruby'],
  ['Podfile', 'text/x-ruby'],
  ['Rakefile', 'text/x-ruby'],
  ['.babelrc', 'application/json'],
  ['.eslintrc', 'application/json'],
  ['.prettierrc', 'application/json'],
  ['.bashrc', 'text/x-sh'],
  ['.zshrc', 'text/x-sh'],
]);

/**
 * Expects the extension without its leading dot and in lower case, like the keys: "js" is found,
 * while ".js" and "JS" give undefined. Lowercasing is left to the caller, and mimeFromURL does it.
 */
export function mimeTypeOfExtension(extension: string): string | undefined {
  return mimeTypesByExtension.get(extension);
}

/**
 * Matches the complete name, case included, so "Gemfile" is found and "gemfile" is not. An
 * undefined result is normal for most files and sends mimeFromURL on to the extension.
 */
export function mimeTypeOfFileName(name: string): string | undefined {
  return mimeTypesByFileName.get(name);
}
