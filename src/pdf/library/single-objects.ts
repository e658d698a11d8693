/** Reads single objects at known places of a file, where the library only reads whole files from their start. */

import { PDFParser } from '@cantoo/pdf-lib';
import type { ReadObject } from './cross-references.ts';
import type { CipherSource } from './decryption-repairs.ts';
import type { ByteStream } from './parser.ts';
import { privateMember } from './patch.ts';
import './repairs.ts';

/** The objects belong to no document: their references lead nowhere. */
export function objectReader(bytes: Uint8Array, cipher?: CipherSource): ReadObject {
  const parser = Object.assign(PDFParser.forBytesWithOptions(bytes), { cipher });
  const stream = privateMember<ByteStream>(parser, 'bytes');
  return (offset, ref) => {
    stream.moveTo(offset);
    return { object: parser.parseObject(ref), end: stream.offset() };
  };
}
