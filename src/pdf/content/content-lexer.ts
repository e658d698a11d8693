/**
 * Tokens of PDF content bytes. Works in one forward pass on the bytes themselves and never fails: broken content gives
 * the best tokens it can, so that a page with a fault in it stays editable.
 */

export type ContentOperand =
  | { type: 'number'; value: number }
  /** `hex` only tells how it was written; strings are always written back in hex. */
  | { type: 'string'; bytes: Uint8Array; hex: boolean }
  /** One character per byte, without the slash. */
  | { type: 'name'; value: string }
  | { type: 'array'; items: ContentOperand[] }
  /** In order of appearance; a repeated key is kept, readers take the first. */
  | { type: 'dict'; entries: [key: string, value: ContentOperand][] }
  | { type: 'bool'; value: boolean }
  | { type: 'null' };

interface OperatorToken {
  op: string;
}

const REGULAR = 0;
const WHITESPACE = 1;
const DELIMITER = 2;

const BYTE_CLASS = new Uint8Array(256);
for (const byte of [0, 9, 10, 12, 13, 32]) BYTE_CLASS[byte] = WHITESPACE;
for (const char of '()<>[]{}/%') BYTE_CLASS[char.charCodeAt(0)] = DELIMITER;

/** -1 for a byte that is no hex digit. */
const HEX_VALUE = new Int8Array(256).fill(-1);
for (const char of '0123456789abcdefABCDEF') HEX_VALUE[char.charCodeAt(0)] = Number.parseInt(char, 16);

const CR = 13;
const LF = 10;
const BACKSLASH = 92;
const ESCAPES = new Map([...'nrtbf'].map((char, index) => [char.charCodeAt(0), [10, 13, 9, 8, 12][index]]));

/** Deeper brackets than this are read as stray bytes: nobody writes them, and each level costs a stack frame. */
const MAX_DEPTH = 100;

const SHORT_STRING = 64;
const STRING_BLOCK = 4096;

export function isRegularByte(byte: number): boolean {
  return BYTE_CLASS[byte] === REGULAR;
}

export function isOperator(token: ContentOperand | OperatorToken): token is OperatorToken {
  return 'op' in token;
}

export class ContentLexer {
  readonly data: Uint8Array;
  /** The current byte offset; callers may set it. */
  pos = 0;
  private depth = 0;
  private spare = new Uint8Array();

  constructor(data: Uint8Array) {
    this.data = data;
  }

  /** Moves over whitespace and comments. */
  skip(): void {
    const { data } = this;
    while (this.pos < data.length) {
      if (BYTE_CLASS[data[this.pos]] === WHITESPACE) this.pos++;
      else if (data[this.pos] === 37) {
        while (this.pos < data.length && data[this.pos] !== LF && data[this.pos] !== CR) this.pos++;
      } else return;
    }
  }

  literal(): ContentOperand {
    const { data } = this;
    const start = ++this.pos;
    let depth = 1;
    let plain = true;
    // Most strings hold no escape: their bytes are copied as they are.
    while (this.pos < data.length) {
      const byte = data[this.pos];
      if (byte === BACKSLASH) {
        plain = false;
        this.pos++;
      } else if (byte === 40) depth++;
      else if (byte === 41 && --depth === 0) break;
      this.pos++;
    }
    const end = Math.min(this.pos, data.length);
    this.pos = Math.min(end + 1, data.length);
    const raw = this.room(end - start);
    for (let i = start; i < end; i++) raw[i - start] = data[i];
    return { type: 'string', bytes: plain ? raw : unescapeLiteral(raw), hex: false };
  }

  hexString(): ContentOperand {
    const { data } = this;
    const start = this.pos + 1;
    const close = data.indexOf(62, start);
    const end = close < 0 ? data.length : close;
    this.pos = Math.min(end + 1, data.length);
    const bytes = this.room((end - start + 1) >> 1);
    let length = 0;
    let first = -1;
    for (let i = start; i < end; i++) {
      const byte = data[i];
      if (BYTE_CLASS[byte] === WHITESPACE) continue;
      if (first < 0) first = byte;
      else {
        bytes[length++] = hexPair(first, byte);
        first = -1;
      }
    }
    if (first >= 0) bytes[length++] = hexPair(first, 48);
    return { type: 'string', bytes: length < bytes.length ? bytes.subarray(0, length) : bytes, hex: true };
  }

  name(): ContentOperand {
    const { data } = this;
    let value = '';
    this.pos++;
    while (this.pos < data.length && BYTE_CLASS[data[this.pos]] === REGULAR) {
      const byte = data[this.pos++];
      if (byte === 35 && this.pos + 1 < data.length) {
        value += String.fromCharCode(hexPair(data[this.pos], data[this.pos + 1]));
        this.pos += 2;
      } else value += String.fromCharCode(byte);
    }
    return { type: 'name', value };
  }

  word(): string {
    const start = this.pos;
    this.passWord();
    return wordText(this.data, start, this.pos);
  }

  /** The next operand or operator; nothing at the end of the data. */
  next(): ContentOperand | OperatorToken | undefined {
    this.skip();
    const { data, pos } = this;
    if (pos >= data.length) return undefined;
    const nested = this.depth < MAX_DEPTH;
    switch (data[pos]) {
      case 40:
        return this.literal();
      case 47:
        return this.name();
      case 60:
        if (data[pos + 1] !== 60) return this.hexString();
        if (nested) return this.dict();
        break;
      case 91:
        if (nested) return this.array();
        break;
    }
    this.passWord();
    const number = readNumber(data, pos, this.pos);
    if (number !== undefined) return { type: 'number', value: number };
    const word = wordText(data, pos, this.pos);
    if (word === 'true' || word === 'false') return { type: 'bool', value: word === 'true' };
    return word === 'null' ? { type: 'null' } : { op: word };
  }

  /**
   * Called right after the operator `ID`: moves past the image's data and its `EI`. Where the length is known, an `EI`
   * that stands there counts: the data may hold another, and some programs put no blank before it.
   */
  skipInlineImage(length = 0): void {
    const { data } = this;
    const isEnd = (at: number) =>
      data[at] === 69 && data[at + 1] === 73 && (at + 2 >= data.length || BYTE_CLASS[data[at + 2]] === WHITESPACE);
    let known = this.pos + 1 + length;
    while (length > 0 && BYTE_CLASS[data[known]] === WHITESPACE) known++;
    if (length > 0 && isEnd(known)) {
      this.pos = known + 2;
      return;
    }
    for (let i = this.pos + 1; i + 1 < data.length; i++) {
      if (!isEnd(i) || BYTE_CLASS[data[i - 1]] !== WHITESPACE) continue;
      this.pos = i + 2;
      return;
    }
    this.pos = data.length;
  }

  /** An array of more than a few bytes costs more than reading the string that it is for, so long ones share a block. */
  private room(length: number): Uint8Array {
    if (length <= SHORT_STRING) return new Uint8Array(length);
    if (this.spare.length < length) this.spare = new Uint8Array(Math.max(length, STRING_BLOCK));
    const room = this.spare.subarray(0, length);
    this.spare = this.spare.subarray(length);
    return room;
  }

  private passWord(): void {
    const start = this.pos;
    while (this.pos < this.data.length && BYTE_CLASS[this.data[this.pos]] === REGULAR) this.pos++;
    if (this.pos === start) this.pos++;
  }

  private dict(): ContentOperand {
    const entries: [string, ContentOperand][] = [];
    this.pos += 2;
    this.depth++;
    while (true) {
      this.skip();
      if (this.data[this.pos] === 62 && this.data[this.pos + 1] === 62) {
        this.pos += 2;
        break;
      }
      const key = this.next();
      const value = this.next();
      if (!key || !value) break;
      if (!isOperator(key) && key.type === 'name' && !isOperator(value)) entries.push([key.value, value]);
    }
    this.depth--;
    return { type: 'dict', entries };
  }

  private array(): ContentOperand {
    const items: ContentOperand[] = [];
    this.pos++;
    this.depth++;
    while (true) {
      this.skip();
      if (this.data[this.pos] === 93) {
        this.pos++;
        break;
      }
      const item = this.next();
      if (!item) break;
      if (!isOperator(item)) items.push(item);
    }
    this.depth--;
    return { type: 'array', items };
  }
}

function unescapeLiteral(raw: Uint8Array): Uint8Array {
  const bytes = new Uint8Array(raw.length);
  let length = 0;
  let i = 0;
  while (i < raw.length) {
    if (raw[i] !== BACKSLASH) {
      bytes[length++] = raw[i++];
      continue;
    }
    i++;
    if (i >= raw.length) break;
    if (isOctal(raw[i])) {
      let value = 0;
      for (let digits = 0; digits < 3 && isOctal(raw[i]); digits++) value = value * 8 + raw[i++] - 48;
      bytes[length++] = value;
    } else if (raw[i] === CR) i += raw[i + 1] === LF ? 2 : 1;
    else if (raw[i] === LF) i++;
    else {
      bytes[length++] = ESCAPES.get(raw[i]) ?? raw[i];
      i++;
    }
  }
  return bytes.slice(0, length);
}

function isOctal(byte: number | undefined): boolean {
  return byte !== undefined && byte >= 48 && byte <= 55;
}

/** The value of a pair's leading hex digits: what follows a character that is none doesn't count. */
function hexPair(first: number, second: number): number {
  const high = HEX_VALUE[first];
  const low = HEX_VALUE[second];
  if (high < 0) return 0;
  return low < 0 ? high : high * 16 + low;
}

/** Plain decimals with an optional sign. Anything else, like "1e3" or "--2", is no number. */
function readNumber(data: Uint8Array, start: number, end: number): number | undefined {
  let i = start;
  const sign = data[i];
  if (sign === 43 || sign === 45) i++;
  let mantissa = 0;
  let digits = 0;
  let decimals = -1;
  for (; i < end; i++) {
    const byte = data[i];
    if (byte >= 48 && byte <= 57) {
      mantissa = mantissa * 10 + byte - 48;
      digits++;
      if (decimals >= 0) decimals++;
    } else if (byte === 46 && decimals < 0) decimals = 0;
    else return undefined;
  }
  if (digits === 0) return undefined;
  // Up to 15 digits both parts of the division are exact.
  if (digits > 15) return Number(wordText(data, start, end));
  const value = decimals > 0 ? mantissa / 10 ** decimals : mantissa;
  return sign === 45 ? -value : value;
}

const shortWords = new Map<number, string>();

/** Operators repeat by the thousand and are at most three bytes long: one text for each. */
function wordText(data: Uint8Array, start: number, end: number): string {
  if (end - start > 3) return latin1(data, start, end);
  let key = end - start;
  for (let i = start; i < end; i++) key = key * 256 + data[i];
  let word = shortWords.get(key);
  if (word === undefined) {
    word = latin1(data, start, end);
    shortWords.set(key, word);
  }
  return word;
}

function latin1(data: Uint8Array, start: number, end: number): string {
  let text = '';
  for (let i = start; i < end; i++) text += String.fromCharCode(data[i]);
  return text;
}
