/**
 * A protocol connection that shares nothing with the inspector's code. Through it a test acts as the target's own user
 * or program would, and learns what the target itself reports.
 */
export class Probe {
  #socket;
  #opened;
  #lastId = 0;
  /** @type {Map<number, (reply: {result?: unknown, error?: {message: string}}) => void>} */
  #waiting = new Map();

  /** @param {WebSocket} socket */
  constructor(socket) {
    this.#socket = socket;
    this.#opened = new Promise(resolve => {
      socket.onopen = resolve;
      socket.onerror = resolve;
    });
    socket.onmessage = ({data}) => {
      const reply = JSON.parse(data);
      this.#waiting.get(reply.id)?.(reply);
      this.#waiting.delete(reply.id);
    };
    socket.onclose = () => {
      for (const settle of this.#waiting.values()) {
        settle({error: {message: 'The connection closed'}});
      }
    };
  }

  /**
   * Rejects with the target's error.
   * @param {string} method
   * @param {object} [params]
   * @returns {Promise<any>}
   */
  async send(method, params = {}) {
    await this.#opened;
    if (this.#socket.readyState !== this.#socket.OPEN) {
      throw new Error(`${method}: the connection is closed`);
    }
    const id = ++this.#lastId;
    this.#socket.send(JSON.stringify({id, method, params}));
    return new Promise((resolve, reject) =>
      this.#waiting.set(id, ({result, error}) =>
        error ? reject(new Error(`${method}: ${error.message}`)) : resolve(result),
      ),
    );
  }

  /**
   * The value of an expression, awaited and copied; rejects with what it throws.
   * @param {string} expression
   * @returns {Promise<any>}
   */
  async evaluate(expression) {
    // Only promises are awaited: a paused target would never answer otherwise.
    let reply = await this.send('Runtime.evaluate', {expression, userGesture: true});
    const {objectId, subtype} = reply.result;
    if (objectId && !reply.exceptionDetails) {
      reply = await this.send('Runtime.callFunctionOn', {
        objectId,
        functionDeclaration: 'function() { return this; }',
        awaitPromise: subtype === 'promise',
        returnByValue: true,
      });
      this.send('Runtime.releaseObject', {objectId}).catch(() => {});
    }
    const {result, exceptionDetails} = reply;
    if (exceptionDetails) {
      throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
    }
    return result.value;
  }

  /** What is still unanswered stays so: a test may have left an evaluation paused. */
  close() {
    this.#waiting.clear();
    this.#socket.close();
  }
}
