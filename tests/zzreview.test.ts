/*
 * Times how a server copes when one inspector stops reading while another keeps pace, then how
 * long a fresh inspector waits for 81 messages. The laps are printed and compared with no limit.
 */
import {test} from 'vitest';
import {connectApp, Inspector, startServer} from './peers.ts';
test('t', async () => {
  const server = await startServer();
  const app = await connectApp(server);
  const slow = await new Inspector(server).open();
  await slow.ask('Network.enable');
  const quick = await new Inspector(server).open();
  await quick.ask('Runtime.enable');
  await quick.next(1);
  slow.socket.pause();
  // 4 << 20 is 4,194,304 characters, so the 80 rounds report 335,544,320 in all.
  const data = 'x'.repeat(4 << 20);
  let t = performance.now();
  const lap = (n: string) => { const now = performance.now(); console.log(n, Math.round(now - t)); t = now; };
  for (let i = 0; i < 80; i++) {
    app.report('websocket.frameSent', {socketId: i, data});
    app.log(i);
    await quick.next(1);
    if (i % 20 === 19) lap('sent ' + i);
  }
  slow.socket.resume();
  await slow.closed;
  lap('closed');
  const again = await new Inspector(server).open();
  again.send({id: 1, method: 'Network.enable'});
  await again.next(81);
  lap('replayed');
});
