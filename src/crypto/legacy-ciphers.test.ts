/*
 * Holds the old ciphers to published vectors. The code under test only decrypts with 3DES and RC2,
 * so their vectors run from ciphertext to plaintext and call the block cipher directly, without
 * chaining or padding. RC4 is the same operation both ways and is checked by its ciphertext. The
 * last test covers what the CBC functions refuse.
 */
import { expect, test } from 'vitest';
import { fromHex, toHex } from '../formats/bytes.ts';
import {
  type BlockCipher,
  rc2CbcDecrypt,
  rc2Cipher,
  rc4,
  tripleDesCbcDecrypt,
  tripleDesCipher,
} from './legacy-ciphers.ts';

function decryptBlock(cipher: BlockCipher, block: string): string {
  const output = new Uint8Array(cipher.blockSize);
  cipher.decryptBlock(fromHex(block), 0, output, 0);
  return toHex(output);
}

test.each([
  // SP 800-67, appendix B ("The quick brown fox jump")
  ['a826fd8ce53b855f', '5468652071756663'],
  ['cce21c8112256fe6', '6b2062726f776e20'],
  ['68d5c05dd9b6b900', '666f78206a756d70'],
])('3DES gives the published plaintext of %s', (block, plain) => {
  // The three 8-byte parts differ, so passes in the wrong order would show.
  const key = fromHex('0123456789abcdef23456789abcdef01456789abcdef0123');
  expect(decryptBlock(tripleDesCipher(key), block)).toBe(plain);
});

// Lengths that aren't whole bytes exercise the mask in the key expansion: 63 bits keep seven bits
// of a byte (0x7f), 129 keep one (0x01).
test.each([
  // RFC 2268, section 5
  ['0000000000000000', 63, 'ebb773f993278eff', '0000000000000000'],
  ['ffffffffffffffff', 64, '278b27e42e2f0d49', 'ffffffffffffffff'],
  ['3000000000000000', 64, '30649edf9be7d2c2', '1000000000000001'],
  ['88', 64, '61a8a244adacccf0', '0000000000000000'],
  ['88bca90e90875a', 64, '6ccf4308974c267f', '0000000000000000'],
  ['88bca90e90875a7f0f79c384627bafb2', 64, '1a807d272bbe5db1', '0000000000000000'],
  ['88bca90e90875a7f0f79c384627bafb2', 128, '2269552ab0f85ca6', '0000000000000000'],
  ['88bca90e90875a7f0f79c384627bafb216f80a6f85920584c42fceb0be255daf1e', 129, '5b78d3a43dfff1f1', '0000000000000000'],
])('RC2 with key %s and %i bits gives the published plaintext', (key, bits, block, plain) => {
  expect(decryptBlock(rc2Cipher(fromHex(key), bits), block)).toBe(plain);
});

test('RC4 gives the published ciphertexts', () => {
  const encrypt = (key: string, text: string) =>
    toHex(rc4(new TextEncoder().encode(key), new TextEncoder().encode(text)));
  expect(encrypt('Key', 'Plaintext')).toBe('bbf316e8d940af0ad3');
  expect(encrypt('Secret', 'Attack at dawn')).toBe('45a01f645fc35b383552544b9bf5');
});

test('a wrong key is told by the padding, and a wrong length too', () => {
  const key = new Uint8Array(24);
  const iv = new Uint8Array(8);
  // 32 bytes are whole blocks, so this null comes from the padding; 31 bytes and empty data
  // already fail the length check.
  expect(tripleDesCbcDecrypt(key, iv, fromHex('00'.repeat(32)))).toBeNull();
  expect(tripleDesCbcDecrypt(key, iv, fromHex('00'.repeat(31)))).toBeNull();
  expect(rc2CbcDecrypt(key, iv, new Uint8Array(), 128)).toBeNull();
});
