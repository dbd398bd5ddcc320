/*
 * Checks the shape of the treemap's nodes: how folders are joined while their bytes add up, and
 * how inline scripts are grouped.
 */
import {expect, test} from 'vitest';
import type {Script} from '#models/trace/handlers/ScriptsHandler.ts';
import {createTreemapData, makeScriptNode} from './Treemap.ts';

test('folders with one child are joined', () => {
  const sources = {
    'a/b/x.js': {resourceBytes: 1},
    'a/b/c/y.js': {resourceBytes: 2, duplicatedNormalizedModuleName: 'y'},
  };
  const children = [
    {name: 'x.js', resourceBytes: 1},
    {name: 'c/y.js', resourceBytes: 2, duplicatedNormalizedModuleName: 'y'},
  ];
  expect(makeScriptNode('app', 'app', sources).children).toEqual([{name: 'app/a/b', resourceBytes: 3, children}]);
});

test('the inline scripts of a frame share a node', () => {
  const scripts = ['  one()', 'two()'].map(content => ({url: 'page', frame: 'F', inline: true, content}) as Script);
  // The bytes are the lengths of the contents, 7 and 5. The two leading spaces count in the size
  // but are trimmed from the label.
  expect(createTreemapData({scripts}, new Map())).toMatchObject([
    {name: 'page', resourceBytes: 12, children: [{name: '(inline) one()…'}, {name: '(inline) two()…'}]},
  ]);
});
