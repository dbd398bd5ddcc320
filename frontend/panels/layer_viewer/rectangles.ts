import type * as Protocol from '#core/protocol_client/protocol.ts';
import type {Layer} from '#core/sdk/layers/LayerTreeBase.ts';
import {
  crossProduct,
  multiplyVectorByMatrixAndNormalize,
  scalarProduct,
  subtract,
  Vector,
} from '#ui/legacy/dom/Geometry.ts';
import type {Color} from './LayerRenderer.ts';
import type {Selection} from './LayerViewHost.ts';

export interface Rectangle {
  selection: Selection;
  /** x, y and z of four corners. */
  vertices: number[];
  fillColor?: Color;
  texture?: WebGLTexture;
}

/** The corners of a rectangle in the layer's coordinates, or of the whole layer, placed by the layer's quad. */
export function verticesOnLayer(layer: Layer, z: number, rect?: Protocol.DOM.Rect): number[] {
  const quad = layer.quad();
  const [layerWidth, layerHeight] = [layer.width() || 1, layer.height() || 1];
  const {x, y, width, height} = rect ?? {x: 0, y: 0, width: layerWidth, height: layerHeight};
  const mix = (a: number, b: number, share: number): number => a + share * (b - a);
  return [
    [x, y],
    [x + width, y],
    [x + width, y + height],
    [x, y + height],
  ].flatMap(([left, top]) => {
    const [s, t] = [left / layerWidth, top / layerHeight];
    const along = (axis: number): number =>
      mix(mix(quad[axis], quad[2 + axis], s), mix(quad[6 + axis], quad[4 + axis], s), t);
    return [along(0), along(1), z];
  });
}

/** Much smaller than the distance between two planes. */
const SAME_PLANE = 1e-3;

/** The front-most rectangle at the point. Within one plane, the last one drawn wins. */
export function pickRectangle(
  rectangles: readonly Rectangle[],
  projection: DOMMatrix,
  x: number,
  y: number,
): Rectangle | null {
  let front: Rectangle | null = null;
  let frontZ = -Infinity;
  for (const rectangle of rectangles) {
    const v = rectangle.vertices;
    const corners = [0, 3, 6, 9].map(at =>
      multiplyVectorByMatrixAndNormalize(new Vector(v[at], v[at + 1], v[at + 2]), projection),
    );
    const normal = crossProduct(subtract(corners[1], corners[0]), subtract(corners[2], corners[1]));
    const z = (scalarProduct(normal, corners[0]) - normal.x * x - normal.y * y) / normal.z;
    const rays = corners.map(corner => subtract(new Vector(x, y, z), corner));
    if (
      z > frontZ - SAME_PLANE &&
      rays.every((ray, index) => scalarProduct(normal, crossProduct(ray, rays[(index + 1) % 4])) >= 0)
    ) {
      [front, frontZ] = [rectangle, z];
    }
  }
  return front;
}
