/**
 * Ciphers that only old files still use and the platform doesn't offer: 3DES, RC2 and RC4. They only read; nothing is
 * written with them. Load this file when one is needed.
 */

import { fromHex } from '../formats/bytes.ts';

export interface BlockCipher {
  /** In bytes. */
  blockSize: number;
  /** Decrypts the block at `from` of the input into the place at `to` of the output. */
  decryptBlock(input: Uint8Array, from: number, output: Uint8Array, to: number): void;
}

/** The plaintext without its PKCS#7 padding; null when the length or the padding doesn't fit, as after a wrong key. */
function cbcDecrypt(
  { blockSize, decryptBlock }: BlockCipher,
  iv: Uint8Array,
  data: Uint8Array,
): Uint8Array<ArrayBuffer> | null {
  if (iv.length !== blockSize || data.length === 0 || data.length % blockSize !== 0) return null;
  const output = new Uint8Array(data.length);
  for (let block = 0; block < data.length; block += blockSize) decryptBlock(data, block, output, block);
  for (let i = 0; i < blockSize; i++) output[i] ^= iv[i];
  for (let i = blockSize; i < data.length; i++) output[i] ^= data[i - blockSize];

  const padding = output[output.length - 1];
  if (padding === 0 || padding > blockSize) return null;
  for (let i = output.length - padding; i < output.length; i++) if (output[i] !== padding) return null;
  return output.subarray(0, output.length - padding);
}

/** The tables of the DES standard. Its bit numbers count from 1, the highest bit first. */
const DES_SBOXES = [
  'e4d12fb83a6c59070f74e2d1a6cb953841e8d62bfc973a50fc8249175b3ea06d',
  'f18e6b34972dc05a3d47f28ec01a69b50e7ba4d158c6932fd8a13f42b67c05e9',
  'a09e63f51dc7b428d709346a285ecbf1d6498f30b12c5ae71ad069874fe3b52c',
  '7de3069a1285bc4fd8b56f03472c1ae9a690cb7df13e52843f06a1d8945bc72e',
  '2c417ab6853fd0e9eb2c47d150fa3986421bad78f9c5630eb8c71e2d6f09a453',
  'c1af92680d34e75baf427c9561de0b389ef528c3704a1db6432c95fabe17608d',
  '4b2ef08d3c975a61d0b7491ae35c2f8614bdc37eaf6805926bd814a7950fe23c',
  'd2846fb1a93e50c71fd8a374c56b0e927b419ce206adf35821e74a8dfc90356b',
];
const DES_ROUND_PERMUTATION = [
  16, 7, 20, 21, 29, 12, 28, 17, 1, 15, 23, 26, 5, 18, 31, 10, 2, 8, 24, 14, 32, 27, 3, 9, 19, 13, 30, 6, 22, 11, 4, 25,
];
const DES_KEY_CHOICE = [
  57, 49, 41, 33, 25, 17, 9, 1, 58, 50, 42, 34, 26, 18, 10, 2, 59, 51, 43, 35, 27, 19, 11, 3, 60, 52, 44, 36, 63, 55,
  47, 39, 31, 23, 15, 7, 62, 54, 46, 38, 30, 22, 14, 6, 61, 53, 45, 37, 29, 21, 13, 5, 28, 20, 12, 4,
];
const DES_ROUND_KEY_CHOICE = [
  14, 17, 11, 24, 1, 5, 3, 28, 15, 6, 21, 10, 23, 19, 12, 4, 26, 8, 16, 7, 27, 20, 13, 2, 41, 52, 31, 37, 47, 55, 30,
  40, 51, 45, 33, 48, 44, 49, 39, 56, 34, 53, 46, 42, 50, 36, 29, 32,
];
const DES_KEY_SHIFTS = [1, 1, 2, 2, 2, 2, 2, 2, 1, 2, 2, 2, 2, 2, 2, 1];

/** Each S-box joined with the permutation after it: one word for each of its 64 inputs. */
const DES_ROUND_TABLES = DES_SBOXES.map((digits, box) =>
  Uint32Array.from({ length: 64 }, (_, input) => {
    const row = ((input >> 4) & 2) | (input & 1);
    const nibble = Number.parseInt(digits[16 * row + ((input >> 1) & 15)], 16);
    const before = (nibble << (28 - 4 * box)) >>> 0;
    return DES_ROUND_PERMUTATION.reduce((word, from) => (word << 1) | ((before >>> (32 - from)) & 1), 0) >>> 0;
  }),
);

/** Sixteen round keys of eight six-bit pieces. */
function desRoundKeys(key: Uint8Array): Uint8Array[] {
  const bits = DES_KEY_CHOICE.map((bit) => (key[(bit - 1) >> 3] >> (7 - ((bit - 1) & 7))) & 1);
  let left = bits.slice(0, 28);
  let right = bits.slice(28);
  return DES_KEY_SHIFTS.map((shift) => {
    left = [...left.slice(shift), ...left.slice(0, shift)];
    right = [...right.slice(shift), ...right.slice(0, shift)];
    const both = [...left, ...right];
    const pieces = new Uint8Array(8);
    DES_ROUND_KEY_CHOICE.forEach((bit, i) => {
      pieces[Math.floor(i / 6)] |= both[bit - 1] << (5 - (i % 6));
    });
    return pieces;
  });
}

/** The initial permutation as swaps of bits between the halves; backwards it is the final one. */
const DES_SWAPS: readonly { from: 0 | 1; shift: number; mask: number }[] = [
  { from: 0, shift: 4, mask: 0x0f0f0f0f },
  { from: 0, shift: 16, mask: 0x0000ffff },
  { from: 1, shift: 2, mask: 0x33333333 },
  { from: 1, shift: 8, mask: 0x00ff00ff },
  { from: 0, shift: 1, mask: 0x55555555 },
];
const DES_SWAPS_BACK = [...DES_SWAPS].reverse();

function swapBits(halves: Int32Array, swaps: typeof DES_SWAPS): void {
  for (const { from, shift, mask } of swaps) {
    const difference = ((halves[from] >>> shift) ^ halves[1 - from]) & mask;
    halves[1 - from] ^= difference;
    halves[from] ^= difference << shift;
  }
}

export function tripleDesCipher(key: Uint8Array): BlockCipher {
  const [first, second, third] = [0, 8, 16].map((start) => desRoundKeys(key.subarray(start, start + 8)));
  // 3DES encrypts, decrypts and encrypts again; this is the way back.
  const rounds = [...third.reverse(), ...second, ...first.reverse()];
  const halves = new Int32Array(2);
  return {
    blockSize: 8,
    decryptBlock(input, from, output, to) {
      for (let i = 0; i < 2; i++) {
        const at = from + 4 * i;
        halves[i] = (input[at] << 24) | (input[at + 1] << 16) | (input[at + 2] << 8) | input[at + 3];
      }
      swapBits(halves, DES_SWAPS);
      let [left, right] = halves;
      for (let round = 0; round < 48; round++) {
        const key = rounds[round];
        let mixed = left;
        for (let box = 0; box < 8; box++) {
          const turn = (4 * box + 5) & 31;
          mixed ^= DES_ROUND_TABLES[box][(((right << turn) | (right >>> (32 - turn))) & 63) ^ key[box]];
        }
        left = right;
        right = mixed;
        // Each of the three passes ends with its halves exchanged.
        if ((round & 15) === 15) [left, right] = [right, left];
      }
      halves[0] = left;
      halves[1] = right;
      swapBits(halves, DES_SWAPS_BACK);
      for (let i = 0; i < 8; i++) output[to + i] = halves[i >> 2] >>> (24 - 8 * (i & 3));
    },
  };
}

const RC2_TABLE = fromHex(
  'd978f9c419ddb5ed28e9fd794aa0d89dc67e37832b76538e624c6488448bfba2' +
    '179a59f587b34f1361456d8d09817d32bd8f40eb86b77b0bf09521225c6b4e82' +
    '54d66593ce60b21c7356c014a78cf1dc1275ca1f3bbee4d1423dd430a33cb626' +
    '6fbf0eda4669075727f21d9bbc944303f811c7f690ef3ee706c3d52fc8661ed7' +
    '08e8eade8052eef784aa72ac354d6a2a961ad2715a1549744b9fd05e0418a4ec' +
    'c2e0416e0f51cbcc2491af50a1f47039997c3a8523b8b47afc02365b25559731' +
    '2d5dfa98e38a92ae05df2910676cbac9d300e6cfe19ea82c6316013f58e289a9' +
    '0d38341bab33ffb0bb480c5fb9b1cd2ec5f3db47e5a59c770aa62068fe7fc1ad',
);

export function rc2Cipher(key: Uint8Array, effectiveBits: number): BlockCipher {
  const expanded = new Uint8Array(128);
  expanded.set(key);
  for (let i = key.length; i < 128; i++) expanded[i] = RC2_TABLE[(expanded[i - 1] + expanded[i - key.length]) & 0xff];
  const effectiveBytes = Math.ceil(effectiveBits / 8);
  const mask = 0xff >> (8 * effectiveBytes - effectiveBits);
  expanded[128 - effectiveBytes] = RC2_TABLE[expanded[128 - effectiveBytes] & mask];
  for (let i = 127 - effectiveBytes; i >= 0; i--)
    expanded[i] = RC2_TABLE[expanded[i + 1] ^ expanded[i + effectiveBytes]];
  const keys = Uint16Array.from({ length: 64 }, (_, i) => expanded[2 * i] | (expanded[2 * i + 1] << 8));

  const words = new Uint16Array(4);
  return {
    blockSize: 8,
    decryptBlock(input, from, output, to) {
      for (let i = 0; i < 4; i++) words[i] = input[from + 2 * i] | (input[from + 2 * i + 1] << 8);
      for (let next = 63; next >= 0; next--) {
        const i = next & 3;
        const shift = i === 3 ? 5 : i + 1;
        const before = words[(i + 3) & 3];
        const turned = (words[i] >> shift) | (words[i] << (16 - shift));
        words[i] = turned - keys[next] - (before & words[(i + 2) & 3]) - (~before & words[(i + 1) & 3]);
        if (next === 44 || next === 20) for (let j = 3; j >= 0; j--) words[j] -= keys[words[(j + 3) & 3] & 63];
      }
      for (let i = 0; i < 8; i++) output[to + i] = words[i >> 1] >> (8 * (i & 1));
    },
  };
}

/** 3DES-CBC with a key of 24 bytes; null when the padding doesn't fit, as after a wrong key. */
export function tripleDesCbcDecrypt(key: Uint8Array, iv: Uint8Array, data: Uint8Array): Uint8Array<ArrayBuffer> | null {
  return cbcDecrypt(tripleDesCipher(key), iv, data);
}

/** RC2-CBC, which weakens its key to `effectiveBits`; null when the padding doesn't fit, as after a wrong key. */
export function rc2CbcDecrypt(
  key: Uint8Array,
  iv: Uint8Array,
  data: Uint8Array,
  effectiveBits: number,
): Uint8Array<ArrayBuffer> | null {
  return cbcDecrypt(rc2Cipher(key, effectiveBits), iv, data);
}

/** RC4 with a key of 1 to 256 bytes; it encrypts and decrypts alike. */
export function rc4(key: Uint8Array, data: Uint8Array): Uint8Array<ArrayBuffer> {
  const state = Uint8Array.from({ length: 256 }, (_, i) => i);
  for (let i = 0, j = 0; i < 256; i++) {
    j = (j + state[i] + key[i % key.length]) & 0xff;
    [state[i], state[j]] = [state[j], state[i]];
  }
  const output = new Uint8Array(data.length);
  for (let n = 0, i = 0, j = 0; n < data.length; n++) {
    i = (i + 1) & 0xff;
    const first = state[i];
    j = (j + first) & 0xff;
    const second = state[j];
    state[i] = second;
    state[j] = first;
    output[n] = data[n] ^ state[(first + second) & 0xff];
  }
  return output;
}
