// Collects the frontend's texts into one file for each language. `node scripts/locales.mjs` names the texts that have no
// Chinese yet, the Chinese ones that belong to no text, and tables that are registered under a wrong path.
import {existsSync, readdirSync, readFileSync} from 'node:fs';
import {join, posix, resolve} from 'node:path';
import {fileURLToPath} from 'node:url';
import {parseSync} from 'vite';
import {shortPath} from './shortPath.mjs';

const frontend = fileURLToPath(new URL('../frontend', import.meta.url));
const folder = 'core/i18n/locales';
/** Tables that locale data knows by another path than their file's, because several files share one or did so before. */
const SHARED_TABLES = new Map([
  ['core/host/HostedModeFrontendHost', 'core/host/InspectorFrontendHost'],
  ['entrypoints/inspector_main/InspectorMainImpl', 'entrypoints/inspector_main/InspectorMain'],
  ['ui/legacy/components/cookie_table/cookieRows', 'ui/legacy/components/cookie_table/CookiesTable'],
  ['ui/legacy/toolbar/ToolbarToggle', 'ui/legacy/Toolbar'],
  ...['DataGridNode', 'announcements', 'contextMenu'].map(
    file =>
      /** @type {[string, string]} */ ([
        `ui/legacy/components/data_grid/${file}`,
        'ui/legacy/components/data_grid/DataGrid',
      ]),
  ),
]);

/** @typedef {Record<string, {message: string}>} LocaleData */
/** @typedef {Record<string, Record<string, string>>} FolderTexts what a strings.zh.json holds: texts by file and key */

/** Removes the backticks, which mark words that must not be translated. */
const withoutMarks = (/** @type {string} */ text) => text.replaceAll('`', '');

/**
 * @param {string} root
 * @returns {{locales: {'en-US': LocaleData, zh: LocaleData}, problems: string[]}} The problems name files below `root`.
 */
export function collectTexts(root = frontend) {
  /** @type {LocaleData} */
  const english = {};
  /** @type {LocaleData} */
  const chinese = {};
  /** @type {string[]} */
  const problems = [];
  const files = readdirSync(root, {recursive: true, encoding: 'utf8'}).map(file => file.replaceAll('\\', '/'));
  /** @type {Map<string, FolderTexts>} */
  const translations = new Map();
  for (const file of files.filter(file => posix.basename(file) === 'strings.zh.json')) {
    translations.set(posix.dirname(file), JSON.parse(readFileSync(join(root, file), 'utf8')));
  }
  /** @type {Set<string>} */
  const used = new Set();
  for (const file of files.filter(file => file.endsWith('.ts') && !file.endsWith('.test.ts')).sort()) {
    const source = readFileSync(join(root, file), 'utf8');
    if (!source.includes('registerUIStrings(')) {
      continue;
    }
    const own = file.slice(0, -'.ts'.length);
    for (const [path, texts] of readTables(file, source)) {
      if (![own, shortPath(own), SHARED_TABLES.get(own)].includes(path)) {
        problems.push(`${file}: registers its texts under another file's path`);
      }
      const folder = posix.dirname(file);
      const table = posix.basename(path);
      const translated = translations.get(folder)?.[table] ?? {};
      for (const [key, text] of Object.entries(texts)) {
        const name = `${path} | ${key}`;
        used.add(`${folder}/${table} | ${key}`);
        english[name] = {message: withoutMarks(text)};
        if (Object.hasOwn(translated, key)) {
          chinese[name] = {message: withoutMarks(translated[key])};
        } else {
          problems.push(`${folder}/strings.zh.json: no Chinese for ${table}.${key}, "${text}"`);
        }
      }
    }
  }
  const unused = [...translations].flatMap(([path, files]) =>
    Object.entries(files).flatMap(([file, texts]) =>
      Object.keys(texts)
        .filter(key => !used.has(`${posix.join(path, file)} | ${key}`))
        .map(key => `${path}/strings.zh.json: Chinese without a text for ${file}.${key}`),
    ),
  );
  return {locales: {'en-US': english, zh: chinese}, problems: [...problems, ...unused]};
}

/** @typedef {{type: string, [member: string]: any}} Node of the syntax tree */

/**
 * The text tables that a source file registers, by the path under which it does.
 * @param {string} file
 * @param {string} source
 * @returns {Map<string, Record<string, string>>}
 */
export function readTables(file, source) {
  const {program, errors} = parseSync(file, source);
  if (errors.length) {
    throw new Error(`${file}: ${errors[0].message}`);
  }
  /** @type {Map<string, Node>} */
  const constants = new Map();
  /** @type {Node[]} */
  const calls = [];
  visit(program, node => {
    if (node.type === 'VariableDeclarator' && node.id.type === 'Identifier' && node.init) {
      constants.set(node.id.name, node.init);
    }
    const callee = node.type === 'CallExpression' && (node.callee.property ?? node.callee);
    if (callee && callee.name === 'registerUIStrings') {
      calls.push(node);
    }
  });

  /** @type {(node: Node | undefined) => string | Record<string, string>} */
  const evaluate = node => {
    switch (node?.type) {
      case 'TSAsExpression':
      case 'TSSatisfiesExpression':
      case 'ParenthesizedExpression':
        return evaluate(node.expression);
      case 'Identifier':
        return evaluate(constants.get(node.name));
      case 'Literal':
        return String(node.value);
      case 'TemplateLiteral':
        return node.quasis
          .flatMap((/** @type {Node} */ quasi, /** @type {number} */ index) => [
            quasi.value.cooked,
            index < node.expressions.length ? evaluate(node.expressions[index]) : '',
          ])
          .join('');
      case 'BinaryExpression':
        return `${evaluate(node.left)}${evaluate(node.right)}`;
      case 'ObjectExpression':
        return Object.assign(
          {},
          ...node.properties.map((/** @type {Node} */ property) =>
            property.type === 'SpreadElement'
              ? evaluate(property.argument)
              : {[property.key.name ?? property.key.value]: evaluate(property.value)},
          ),
        );
      default:
        throw new Error(`${file}: a text table must consist of plain texts`);
    }
  };

  /** @type {Map<string, Record<string, string>>} */
  const tables = new Map();
  for (const {arguments: args} of calls) {
    const path = /** @type {string} */ (evaluate(args[0]));
    const table = /** @type {Record<string, string>} */ (evaluate(args[1]));
    tables.set(path, {...tables.get(path), ...table});
  }
  return tables;
}

/**
 * @param {unknown} node
 * @param {(node: Node) => void} callback
 */
function visit(node, callback) {
  if (typeof node !== 'object' || node === null) {
    return;
  }
  if ('type' in node) {
    callback(/** @type {Node} */ (node));
  }
  for (const child of Object.values(node)) {
    visit(child, callback);
  }
}

/**
 * Provides the locale data to built and served pages.
 * @returns {import('vite').Plugin}
 */
export function locales() {
  return {
    name: 'locales',
    config(config, {command}) {
      if (command !== 'build') {
        return undefined;
      }
      // Built scripts lie in a folder of their own, below the pages.
      const assets = config.build?.assetsDir ?? 'assets';
      return {define: {LOCALES_FOLDER: JSON.stringify(`${posix.relative(assets, folder)}/`)}};
    },
    configureServer(server) {
      server.middlewares.use((request, response, next) => {
        const locale = request.url?.match(/\/core\/i18n\/locales\/([\w-]+)\.json(?:\?|$)/)?.[1];
        if (!locale) {
          next();
          return;
        }
        const data = /** @type {Record<string, LocaleData>} */ (collectTexts().locales)[locale];
        response.statusCode = data ? 200 : 404;
        response.setHeader('Content-Type', 'application/json');
        response.end(JSON.stringify(data ?? {error: 'not_found'}));
      });
    },
    generateBundle() {
      for (const [locale, data] of Object.entries(collectTexts().locales)) {
        this.emitFile({type: 'asset', fileName: `${folder}/${locale}.json`, source: JSON.stringify(data)});
      }
    },
  };
}

if (process.argv[1] && existsSync(process.argv[1]) && resolve(process.argv[1]) === fileURLToPath(import.meta.url)) {
  const {problems} = collectTexts();
  if (problems.length) {
    console.error(problems.map(problem => `frontend/${problem}`).join('\n'));
    process.exitCode = 1;
  }
}
