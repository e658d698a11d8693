/** The library's parser with the private fields and steps that the repairs take part in. */

import {
  type PDFContext,
  type PDFDict,
  type PDFHeader,
  type PDFHexString,
  type PDFName,
  type PDFObject,
  PDFObjectParser,
  PDFParser,
  type PDFRef,
  type PDFString,
} from '@cantoo/pdf-lib';

export interface ByteStream {
  readonly bytes: Uint8Array;
  offset(): number;
  moveTo(offset: number): void;
  slice(start: number, end: number): Uint8Array;
}

/** Reads single objects; the parsers of files and of object streams both build on it. */
export interface ObjectParser {
  readonly bytes: ByteStream;
  readonly context: PDFContext;
  skipWhitespaceAndComments(): void;
  parseObject(ref?: PDFRef): PDFObject;
  parseName(): PDFName;
  parseNumberOrRef(): PDFObject;
  parseString(ref?: PDFRef): PDFString | PDFHexString;
  parseHexString(ref?: PDFRef): PDFHexString;
  parseDict(ref?: PDFRef): PDFDict;
  parseDictOrStream(ref?: PDFRef): PDFObject;
  findEndOfStreamFallback(start: unknown): number;
}

export interface FileParser extends ObjectParser {
  parseDocument(): Promise<PDFContext>;
  parseHeader(): PDFHeader;
  parseIndirectObject(): Promise<PDFRef>;
  matchIndirectObjectHeader(): boolean;
  tryToParseInvalidIndirectObject(): PDFRef | undefined;
  maybeParseCrossRefSection(): object | undefined;
  maybeParseTrailerDict(): unknown;
  maybeParseTrailer(): unknown;
  skipJibberish(): void;
  maybeRecoverRoot(): void;
}

export const objectParser = PDFObjectParser.prototype as unknown as ObjectParser;
export const fileParser = PDFParser.prototype as unknown as FileParser;
