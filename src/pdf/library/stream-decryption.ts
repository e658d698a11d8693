/** Decrypts streams with the platform's cipher: the library's own, in script, takes a minute for a file of scans. */

import type { PDFRawStream } from '@cantoo/pdf-lib';
import { platformCrypto } from '../../crypto/platform.ts';
import { breathe } from '../pause.ts';

export interface Cipher {
  decryptBlock(bytes: Uint8Array, last: boolean): Uint8Array;
  /** Only AES has round keys. */
  _key?: Uint8Array;
}

export type CreateCipher = () => Cipher;

/** Some browsers decrypt at once, in the window's own time. */
const BATCH_BYTES = 1_000_000;
const ROUND_KEYS_OF_AES_128 = 176;

const encrypted = new WeakMap<PDFRawStream, { key: Uint8Array<ArrayBuffer>; create: CreateCipher }>();

/** The round keys begin with the key itself. */
function aesKey({ _key: roundKeys }: Cipher): Uint8Array<ArrayBuffer> | undefined {
  return roundKeys?.slice(0, roundKeys.length === ROUND_KEYS_OF_AES_128 ? 16 : 32);
}

/** Leaves the stream encrypted until `decryptStream`. False for what the platform has no cipher for. */
export function decryptLater(stream: PDFRawStream, create: CreateCipher): boolean {
  const key = aesKey(create());
  if (key) encrypted.set(stream, { key, create });
  return !!key;
}

async function decryptAes(key: Uint8Array<ArrayBuffer>, bytes: Uint8Array): Promise<Uint8Array> {
  const cipher = await platformCrypto().importKey('raw', key, 'AES-CBC', false, ['decrypt']);
  const [iv, data] = [bytes.slice(0, 16), bytes.subarray(16) as Uint8Array<ArrayBuffer>];
  return new Uint8Array(await platformCrypto().decrypt({ name: 'AES-CBC', iv }, cipher, data));
}

export async function decryptStream(stream: PDFRawStream): Promise<void> {
  const lock = encrypted.get(stream);
  if (!lock) return;
  encrypted.delete(stream);
  const { contents } = stream;
  // The library also reads what the platform refuses: streams that were cut off or end without their padding.
  stream.contents = await decryptAes(lock.key, contents).catch(() => lock.create().decryptBlock(contents, true));
}

export async function decryptStreams(streams: readonly PDFRawStream[]): Promise<void> {
  for (let from = 0; from < streams.length; ) {
    await breathe();
    const batch: Promise<void>[] = [];
    for (let size = 0; from < streams.length && size < BATCH_BYTES; from++) {
      size += streams[from].contents.length;
      batch.push(decryptStream(streams[from]));
    }
    await Promise.all(batch);
  }
}
