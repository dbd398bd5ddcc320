/*
 * Reads a faked stream in which the bytes of one character are spread over two chunks, then checks
 * that a failed read rejects while a failed close is only logged.
 */
import {expect, test, vi} from 'vitest';
import {SDKModel} from '#core/sdk/SDKModel.ts';
import {ProtocolFailure} from '#testing/ProtocolPeer.ts';
import {createTarget} from '#testing/targets.ts';
import {IOModel} from './IOModel.ts';

test('a stream is read to its end without splitting characters', async () => {
  SDKModel.registeredModels.clear();
  SDKModel.register(IOModel, {capabilities: 0, autostart: false});
  const {target, peer} = createTarget();
  const model = target.model(IOModel) as IOModel;
  // Three bytes in UTF-8. The first chunk ends after the first of them, so decoding each chunk by
  // itself would break the character.
  const euro = [...new TextEncoder().encode('€')];
  const chunks = [
    {data: btoa(String.fromCharCode(65, euro[0])), base64Encoded: true},
    {data: btoa(String.fromCharCode(euro[1], euro[2])), base64Encoded: true},
    {data: ' text'},
    {data: 'not used', eof: true},
  ];
  // Each read takes the next chunk. The one with eof ends the stream, and its data isn't part of
  // the text.
  peer.on('IO.read', () => chunks.shift());
  expect(await model.readToString('h')).toBe('A€ text');
  expect(peer.sent('IO.read')[0]).toEqual({handle: 'h', size: 4194304});

  const fail = () => {
    throw new ProtocolFailure('gone');
  };
  peer.on('IO.read', fail).on('IO.close', fail).on('IO.resolveBlob', {uuid: '7'});
  await expect(model.readToString('h')).rejects.toThrow('gone');
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  await model.close('h');
  expect(errors).toHaveBeenCalledWith('Could not close stream.');
  errors.mockRestore();
  expect(await model.resolveBlob('object')).toBe('blob:7');
});
