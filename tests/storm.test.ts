import {fork} from 'node:child_process';
import {once} from 'node:events';
import {expect, onTestFinished, test} from 'vitest';
import {Inspector, Reporter} from './peers.ts';
import {storm} from './storm.ts';

/** The whole run lasts ten minutes: STORM_SECONDS=600. */
const SECONDS = Number(process.env['STORM_SECONDS'] ?? 6);

test(
  'whatever others send, an app and its inspector go on, and the memory stays flat',
  async () => {
    const process = fork(new URL('../bench/server.mjs', import.meta.url), {
      stdio: ['ignore', 'inherit', 'ignore', 'ipc'],
    });
    onTestFinished(() => void process.kill());
    const [port] = await once(process, 'message');
    const memory = async () => {
      process.send('memory');
      return (await once(process, 'message'))[0] >> 20;
    };
    const server = {port: Number(port)};
    const app = await new Reporter(server).open();
    app.hello();
    await app.next(1);
    const inspector = await new Inspector(server).open();
    await inspector.ask('Runtime.enable');
    await inspector.next(1);

    let count = 0;
    const steady = setInterval(() => app.log(count++), 5);
    await storm(server.port, (SECONDS * 1000) / 2);
    const before = await memory();
    await storm(server.port, (SECONDS * 1000) / 2, 2);
    clearInterval(steady);
    const after = await memory();
    const logged = (await inspector.next(count)).map(({params}) => params.args[0].value);
    expect(logged).toEqual(Array.from({length: count}, (_, i) => i));
    console.log(`${before} MB half way, ${after} MB at the end`);
    expect(after).toBeLessThan(before * 1.5 + 100);
  },
  SECONDS * 1000 + 60_000,
);
