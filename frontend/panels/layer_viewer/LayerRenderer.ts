/** Red, green and blue up to 255, and alpha up to 1. */
export type Color = readonly [number, number, number, number];

const VERTEX_SHADER = `
  attribute vec3 aVertexPosition;
  attribute vec2 aTextureCoord;
  attribute vec4 aVertexColor;
  uniform mat4 uPMatrix;
  varying vec2 vTextureCoord;
  varying vec4 vColor;
  void main() {
    gl_Position = uPMatrix * vec4(aVertexPosition, 1.0);
    vColor = aVertexColor;
    vTextureCoord = aTextureCoord;
  }`;

const FRAGMENT_SHADER = `
  precision mediump float;
  varying vec2 vTextureCoord;
  varying vec4 vColor;
  uniform sampler2D uSampler;
  void main() {
    gl_FragColor = texture2D(uSampler, vTextureCoord) * vColor;
  }`;

export const WHITE: Color = [255, 255, 255, 1];

/** Draws quadrangles with WebGL. Their vertices are x, y and z of four corners. */
export class LayerRenderer {
  readonly #gl: WebGLRenderingContext;
  readonly #program: WebGLProgram;
  /** Used where there is no image, so that one shader program draws everything. */
  readonly #white: WebGLTexture;

  /** Null where the browser has no WebGL. */
  static create(canvas: HTMLCanvasElement): LayerRenderer | null {
    const gl = canvas.getContext('webgl');
    return gl && new LayerRenderer(gl);
  }

  constructor(gl: WebGLRenderingContext) {
    this.#gl = gl;
    // Alpha is blended separately, or the background would show through where something translucent covers a layer.
    gl.blendFuncSeparate(gl.SRC_ALPHA, gl.ONE_MINUS_SRC_ALPHA, gl.ONE, gl.ONE_MINUS_SRC_ALPHA);
    gl.enable(gl.BLEND);
    gl.enable(gl.DEPTH_TEST);
    gl.depthFunc(gl.LEQUAL);
    this.#program = gl.createProgram();
    for (const [type, source] of [
      [gl.VERTEX_SHADER, VERTEX_SHADER],
      [gl.FRAGMENT_SHADER, FRAGMENT_SHADER],
    ] as const) {
      const shader = gl.createShader(type)!;
      gl.shaderSource(shader, source);
      gl.compileShader(shader);
      gl.attachShader(this.#program, shader);
    }
    gl.linkProgram(this.#program);
    gl.useProgram(this.#program);
    this.#bindAttribute('aTextureCoord', 2);
    gl.bufferData(gl.ARRAY_BUFFER, new Float32Array([0, 1, 1, 1, 1, 0, 0, 0]), gl.STATIC_DRAW);
    // This buffer stays bound. Each draw call fills it with its vertices.
    this.#bindAttribute('aVertexPosition', 3);
    this.#white = this.createTexture(new ImageData(new Uint8ClampedArray(4).fill(255), 1));
  }

  #bindAttribute(name: string, size: number): void {
    const gl = this.#gl;
    const location = gl.getAttribLocation(this.#program, name);
    gl.bindBuffer(gl.ARRAY_BUFFER, gl.createBuffer());
    gl.enableVertexAttribArray(location);
    gl.vertexAttribPointer(location, size, gl.FLOAT, false, 0, 0);
  }

  createTexture(image: TexImageSource): WebGLTexture {
    const gl = this.#gl;
    const texture = gl.createTexture();
    gl.bindTexture(gl.TEXTURE_2D, texture);
    gl.pixelStorei(gl.UNPACK_FLIP_Y_WEBGL, true);
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE, image);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, gl.LINEAR);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE);
    return texture;
  }

  deleteTexture(texture: WebGLTexture | null): void {
    this.#gl.deleteTexture(texture);
  }

  /** Clears the canvas. The projection maps to its pixels; a greater z is nearer. */
  begin(projection: DOMMatrix): void {
    const gl = this.#gl;
    const {width, height} = gl.canvas;
    const matrix = new DOMMatrix()
      .scale(1, -1, -1)
      .translate(-1, -1)
      .scale(2 / width, 2 / height, 1e-6)
      .multiply(projection);
    gl.uniformMatrix4fv(gl.getUniformLocation(this.#program, 'uPMatrix'), false, matrix.toFloat32Array());
    gl.viewport(0, 0, width, height);
    gl.clear(gl.COLOR_BUFFER_BIT | gl.DEPTH_BUFFER_BIT);
  }

  /** The colour tints the texture. */
  fill(vertices: readonly number[], color = WHITE, texture = this.#white): void {
    this.#draw(this.#gl.TRIANGLE_FAN, vertices, color, texture);
  }

  stroke(vertices: readonly number[], color: Color, width: number, isClosed = true): void {
    this.#gl.lineWidth(width);
    this.#draw(isClosed ? this.#gl.LINE_LOOP : this.#gl.LINE_STRIP, vertices, color, this.#white);
  }

  #draw(mode: number, vertices: readonly number[], [red, green, blue, alpha]: Color, texture: WebGLTexture): void {
    const gl = this.#gl;
    gl.bufferData(gl.ARRAY_BUFFER, new Float32Array(vertices), gl.DYNAMIC_DRAW);
    gl.vertexAttrib4f(gl.getAttribLocation(this.#program, 'aVertexColor'), red / 255, green / 255, blue / 255, alpha);
    gl.bindTexture(gl.TEXTURE_2D, texture);
    gl.drawArrays(mode, 0, 4);
  }
}
