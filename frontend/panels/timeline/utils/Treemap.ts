/*
 * Turns the scripts of a trace into trees of sizes and opens them in a separate viewer. Each
 * script with a URL becomes a node, split into its source folders where generated sizes are known,
 * and folders with a single child are then joined. Inline scripts are gathered by frame. Finally
 * the nodes are packed into the address of the viewer's window.
 */
import * as Base64 from '#core/common/resources/Base64.ts';
import {RorEzuvuLocale} from '#core/i18n/RorEzuvuLocale.ts';
import {getWithDefault} from '#core/platform/MapUtilities.ts';
import {normalizeSource, type ScriptDuplication} from '#models/trace/extras/ScriptDuplication.ts';
import {getScriptGeneratedSizes, type Script, type ScriptsData} from '#models/trace/handlers/ScriptsHandler.ts';

/** The page that draws treemaps, named by the build. While it is empty, none is offered. */
export const TREEMAP_VIEWER: string = import.meta.env['VITE_TREEMAP_VIEWER'] ?? '';

interface SourceData {
  resourceBytes: number;
  duplicatedNormalizedModuleName?: string;
}

/** In the viewer's format. */
export interface TreemapNode extends SourceData {
  name: string;
  children?: TreemapNode[];
}

function collapseChains(node: TreemapNode): void {
  // Each round takes over the only child's name, mark and children, so app, a and b become app/a/b
  // in two rounds. The node keeps its own bytes, which already include the child's. Without the
  // delete, a child that has no children would leave the old list in place and the loop would
  // never end.
  while (node.children?.length === 1) {
    const [{name, resourceBytes: _, ...rest}] = node.children;
    delete node.children;
    Object.assign(node, rest, {name: `${node.name}/${name}`});
  }
  node.children?.forEach(collapseChains);
}

/** A script, with its sources as a tree of their folders. */
export function makeScriptNode(
  scriptURL: string,
  sourceRoot: string,
  sources: Record<string, SourceData>,
): TreemapNode {
  const root: TreemapNode = {name: sourceRoot, resourceBytes: 0};
  for (const [path, {resourceBytes, ...mark}] of Object.entries(sources)) {
    let node = root;
    root.resourceBytes += resourceBytes;
    for (const name of path.replace(sourceRoot, '').split('/').filter(Boolean)) {
      const siblings = (node.children ??= []);
      // push returns the new length, so one less is the index of the node just added.
      node = siblings.find(child => child.name === name) ?? siblings[siblings.push({name, resourceBytes: 0}) - 1];
      node.resourceBytes += resourceBytes;
    }
    // The loop has ended on the file's own node, so the mark goes there, while the bytes were
    // added to every folder on the way.
    Object.assign(node, mark);
  }
  collapseChains(root);
  // A root that still has no name after the joining adds no level: its children then hang directly
  // under the script.
  return {...root, name: scriptURL, ...(root.name && {children: [root]})};
}

function nodeOfScript(script: Script, url: string, duplication: ScriptDuplication): TreemapNode {
  const sizes = getScriptGeneratedSizes(script);
  if (!sizes || 'errorMessage' in sizes) {
    return {name: url, resourceBytes: script.content?.length ?? 0};
  }
  const sources = [...sizes.files].map(([source, resourceBytes]): [string, SourceData] => {
    const name = normalizeSource(source);
    // The duplicates are looked up by normalized name, while the tree keeps the source's path as
    // it is. Spreading false adds nothing, so other files have no mark at all.
    return [source, {resourceBytes, ...(duplication.has(name) && {duplicatedNormalizedModuleName: name})}];
  });
  return makeScriptNode(url, url, {
    ...Object.fromEntries(sources),
    ...(sizes.unmappedBytes && {'(unmapped)': {resourceBytes: sizes.unmappedBytes}}),
  });
}

/** The inline scripts of a frame share one node. */
export function createTreemapData({scripts}: ScriptsData, duplication: ScriptDuplication): TreemapNode[] {
  const nodes: TreemapNode[] = [];
  const groups = new Map<string, TreemapNode>();
  for (const script of scripts) {
    const {url, inline, frame, content} = script;
    if (!url) {
      continue;
    }
    const node = nodeOfScript(script, url, duplication);
    if (inline) {
      // The group enters the result at the frame's first inline script and takes that script's URL
      // as its name. Later ones add to the same object.
      const group = getWithDefault(
        groups,
        frame,
        () => nodes[nodes.push({name: url, resourceBytes: 0, children: []}) - 1],
      );
      group.resourceBytes += node.resourceBytes;
      group.children?.push({...node, name: content ? `(inline) ${content.trimStart().slice(0, 15)}…` : '(inline)'});
    } else {
      nodes.push(node);
    }
  }
  return nodes;
}

/** The data travel in the fragment, which the viewer's server doesn't see. */
export async function openTreemap(
  nodes: TreemapNode[],
  mainDocumentUrl: string,
  windowNameSuffix: string,
): Promise<void> {
  const audits = {'script-treemap-data': {details: {type: 'treemap-data', nodes}}};
  const options = {
    lhr: {mainDocumentUrl, audits, configSettings: {locale: RorEzuvuLocale.instance().locale}},
    initialView: 'duplicate-modules',
  };
  const packed = new Blob([JSON.stringify(options)]).stream().pipeThrough(new CompressionStream('gzip'));
  const url = new URL(TREEMAP_VIEWER);
  url.hash = await Base64.encode(await new Response(packed).arrayBuffer());
  url.searchParams.set('gzip', '1');
  // Opening a window under a name already in use loads the treemap into that window, so the suffix
  // decides which treemaps replace each other.
  window.open(url, `treemap-${windowNameSuffix}`);
}
