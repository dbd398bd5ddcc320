import {Session} from 'node:inspector';
import {afterEach} from 'vitest';
import {Connection} from '#core/protocol_client/Connection.ts';
import {ExecutionContext} from '#core/sdk/runtime/ExecutionContext.ts';
import {RuntimeModel} from '#core/sdk/runtime/RuntimeModel.ts';
import {Type} from '#core/sdk/target/Target.ts';
import {TargetManager} from '#core/sdk/target/TargetManager.ts';
import {Context} from '#ui/legacy/actions/Context.ts';
import './targets.ts';

/** A real engine to talk to: the one that runs the test. What the test puts on `globalThis` is there. */
class OwnProcess extends Connection {
  readonly #session = new Session();

  constructor() {
    super();
    this.#session.connect();
    this.#session.on('inspectorNotification', message => this.#deliver(message));
  }

  override sendRawMessage(text: string): void {
    const {id, method, params} = JSON.parse(text);
    if (method.startsWith('Debugger.')) {
      // A process can't pause itself, and would only send all its scripts.
      this.#deliver({id, result: {}});
      return;
    }
    this.#session.post(method, params, (error, result) => {
      this.#deliver(error ? {id, error: {code: -32000, message: error.message}} : {id, result});
    });
  }

  /** Never inside the call, as over a socket. */
  #deliver(message: object): void {
    const text = JSON.stringify(message);
    setImmediate(() => this.onMessage?.(text));
  }

  override async disconnect(): Promise<void> {
    this.#session.disconnect();
    this.release('force disconnect');
  }
}

let connection: OwnProcess | null = null;

afterEach(async () => {
  await connection?.disconnect();
  connection = null;
});

/** Selects the test's own context, as a user selects where the console evaluates. The models must be registered. */
export async function selectOwnContext(): Promise<ExecutionContext> {
  connection = new OwnProcess();
  Connection.setFactory(() => connection as OwnProcess);
  const target = TargetManager.instance().createTarget('main', '', Type.NODE, null);
  const model = target.model(RuntimeModel) as RuntimeModel;
  const context = model.defaultExecutionContext() ?? (await model.once('ExecutionContextCreated'));
  Context.instance().setFlavor(ExecutionContext, context);
  return context;
}
