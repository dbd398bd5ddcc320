import {generateKeyPairSync, sign} from 'node:crypto';

/** @param {number} tag @param {...(Uint8Array | string)} parts */
function der(tag, ...parts) {
  const content = Buffer.concat(parts.map(part => Buffer.from(part)));
  const {length} = content;
  const size = length < 128 ? [length] : length < 256 ? [0x81, length] : [0x82, length >> 8, length & 255];
  return Buffer.from([tag, ...size, ...content]);
}

const [INTEGER, BIT_STRING, OBJECT_ID, TIME, SEQUENCE] = [2, 3, 6, 23, 48];
const ecdsaWithSHA256 = der(SEQUENCE, der(OBJECT_ID, Buffer.from('2a8648ce3d040302', 'hex')));

/** The options for a secure server whose certificate nobody has signed. The browser must be told to accept it. */
export function selfSigned() {
  const {privateKey, publicKey} = generateKeyPairSync('ec', {namedCurve: 'P-256'});
  const nobody = der(SEQUENCE);
  const validity = der(SEQUENCE, der(TIME, '000101000000Z'), der(TIME, '491231235959Z'));
  const spki = publicKey.export({type: 'spki', format: 'der'});
  const facts = der(SEQUENCE, der(INTEGER, '\x01'), ecdsaWithSHA256, nobody, validity, nobody, spki);
  const certificate = der(SEQUENCE, facts, ecdsaWithSHA256, der(BIT_STRING, '\0', sign('sha256', facts, privateKey)));
  return {
    key: privateKey.export({type: 'pkcs8', format: 'pem'}),
    cert: `-----BEGIN CERTIFICATE-----\n${certificate.toString('base64')}\n-----END CERTIFICATE-----`,
  };
}
