/** Turns the text of one Markdown block into styled runs. */

import type { FlowRun } from '../flow-document.ts';
import { LINE_BREAK, shifted } from '../flow-runs.ts';
import { webLink } from '../web-link.ts';
import { InlineText } from './inline-text.ts';
import { DEEPEST, deeper, type MarkdownContext, parseMarkdownLink } from './markdown-link.ts';

type Look = Omit<FlowRun, 'text'>;

const ESCAPABLE = /[!-/:-@[-`{-~]/;
const LETTER_OR_DIGIT = /[\p{L}\p{N}]/u;

const AUTOLINK = /<((?:https?|ftp|mailto):[^\s<>]*|[\w.+-]+@[\w-]+(?:\.[\w-]+)+)>/iy;
const ATTRIBUTE = String.raw`\s+[A-Za-z_:][\w.:-]*(?:\s*=\s*(?:[^\s"'=<>\x60]+|'[^']*'|"[^"]*"))?`;
const TAG = new RegExp(String.raw`<([A-Za-z][A-Za-z\d-]*)(?:${ATTRIBUTE})*\s*/?>|</([A-Za-z][A-Za-z\d-]*)\s*>`, 'y');
/** 10<sup>2</sup> must not become 102. */
const OFF_LINE = /<(sup|sub)>([^<>]{1,20})<\/\1>/y;
const BARE_ADDRESS = /(?:https?:\/\/|www\.)[^\s<]+/y;
const REFERENCE = /&(?:#(\d{1,7})|#[xX]([\da-fA-F]{1,6})|([A-Za-z]+));/y;

const NAMED: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', apos: "'", nbsp: '\u00a0', shy: '' };

function matchAt(pattern: RegExp, text: string, at: number): RegExpExecArray | null {
  pattern.lastIndex = at;
  return pattern.exec(text);
}

function referencedCharacter([, decimal, hex, name]: RegExpExecArray): string | undefined {
  if (name !== undefined) return Object.hasOwn(NAMED, name.toLowerCase()) ? NAMED[name.toLowerCase()] : undefined;
  const code = decimal === undefined ? Number.parseInt(hex, 16) : Number(decimal);
  const exists = code > 0 && code <= 0x10ffff && !(code >= 0xd800 && code <= 0xdfff);
  return exists ? String.fromCodePoint(code) : '\ufffd';
}

const isBlank = (character: string | undefined) => character === undefined || /\s/.test(character);

function closerFrom(source: InlineText, start: number, delimiter: string, count: number): number {
  const { text } = source;
  for (let at = start; at < text.length; ) {
    const character = text[at];
    if (character === '\\') at += 2;
    else if (character === '`') {
      const end = source.runEnd(at);
      const again = source.nextTicks(text.slice(at, end), end);
      at = again < 0 ? end : again + end - at;
    } else if (character === '[') {
      const close = source.matchingBracket(at);
      const end = close > 0 && text[close + 1] === '(' ? text.indexOf(')', close) : -1;
      at = end < 0 ? at + 1 : end;
    } else if (character !== delimiter) at++;
    else {
      const end = source.runEnd(at);
      const length = end - at;
      const insideWord = delimiter === '_' && LETTER_OR_DIGIT.test(text[end] ?? ' ');
      if (length >= count && !isBlank(text[at - 1]) && !insideWord) {
        if (length === count) return at;
        if (length === 3) return end - count;
      }
      at = end;
    }
  }
  return -1;
}

class InlineParser {
  private readonly source: InlineText;
  private readonly text: string;
  private readonly context: MarkdownContext;
  private readonly look: Look;
  private readonly runs: FlowRun[] = [];
  /** Finished lines of the open run. */
  private lines: string[] = [];
  private buffer = '';
  private at = 0;

  constructor(text: string, context: MarkdownContext, look: Look) {
    this.source = new InlineText(text);
    this.text = text;
    this.context = context;
    this.look = look;
  }

  parse(): FlowRun[] {
    while (this.at < this.text.length) {
      const character = this.text[this.at];
      if (!this.markup(character)) {
        this.buffer += character;
        this.at++;
      }
    }
    this.flush();
    return this.runs;
  }

  private flush(): void {
    const text = this.lines.join('') + this.buffer;
    if (text) this.runs.push({ text, ...this.look });
    this.lines = [];
    this.buffer = '';
  }

  private addInner(text: string, look: Look, end: number): true {
    this.flush();
    this.runs.push(...parseMarkdownInline(text, deeper(this.context), { ...this.look, ...look }));
    this.at = end;
    return true;
  }

  private addText(text: string, end: number): true {
    this.buffer += text;
    this.at = end;
    return true;
  }

  /** False when the character stands for itself. */
  private markup(character: string): boolean {
    const { text, at } = this;
    switch (character) {
      case '\\':
        if (text[at + 1] === '\n') return this.addText(LINE_BREAK, at + 2);
        return ESCAPABLE.test(text[at + 1] ?? '') && this.addText(text[at + 1], at + 2);
      case '\n':
        return this.lineEnd();
      case '`':
        return this.codeSpan();
      case '!':
      case '[':
        return this.link(character);
      case '<':
        return this.tagOrAddress();
      case 'h':
      case 'w':
        return this.bareAddress();
      case '&': {
        const reference = matchAt(REFERENCE, text, at);
        const found = reference ? referencedCharacter(reference) : undefined;
        return found !== undefined && this.addText(found, REFERENCE.lastIndex);
      }
      case '*':
      case '_':
      case '~':
        return this.emphasis(character);
    }
    return false;
  }

  private lineEnd(): true {
    const hard = this.buffer.endsWith('  ');
    let end = this.buffer.length;
    while (this.buffer[end - 1] === ' ') end--;
    this.lines.push(this.buffer.slice(0, end) + (hard ? LINE_BREAK : ' '));
    this.buffer = '';
    this.at++;
    while (this.text[this.at] === ' ') this.at++;
    return true;
  }

  private codeSpan(): true {
    const { text, at, source } = this;
    const start = source.runEnd(at);
    const ticks = text.slice(at, start);
    for (let close = source.nextTicks(ticks, start); close >= 0; close = source.nextTicks(ticks, close)) {
      const end = source.runEnd(close);
      if (end - close === ticks.length) {
        const content = text.slice(start, close).replaceAll('\n', ' ');
        const padded = content.length > 2 && content.startsWith(' ') && content.endsWith(' ');
        this.flush();
        this.runs.push({ text: padded ? content.slice(1, -1) : content, ...this.look });
        this.at = end;
        return true;
      }
      close = end;
    }
    return this.addText(ticks, start);
  }

  private link(character: string): boolean {
    const isImage = character === '!';
    if (isImage && this.text[this.at + 1] !== '[') return false;
    const link = parseMarkdownLink(this.source, this.at + (isImage ? 1 : 0), this.context);
    if (!link) return false;
    if (isImage) return this.addText(link.text, link.end);
    const address = webLink(link.url);
    return this.addInner(link.text, address ? { link: address } : {}, link.end);
  }

  private tagOrAddress(): boolean {
    const { text, at, source } = this;
    const address = matchAt(AUTOLINK, text, at)?.[1];
    if (address !== undefined) {
      const link = webLink(address.includes(':') ? address : `mailto:${address}`);
      this.flush();
      this.runs.push({ text: address.replace(/^mailto:/i, ''), ...this.look, ...(link && { link }) });
      this.at = AUTOLINK.lastIndex;
      return true;
    }
    if (text.startsWith('<!--', at)) {
      const end = source.unclosed.has('<!--') ? -1 : text.indexOf('-->', at + 4);
      if (end < 0) source.unclosed.add('<!--');
      return end > 0 && this.addText('', end + 3);
    }
    const raised = matchAt(OFF_LINE, text, at);
    if (raised) return this.addText(shifted(raised[2], raised[1] === 'sup' ? 1 : -1), OFF_LINE.lastIndex);
    const tag = matchAt(TAG, text, at);
    if (!tag) return false;
    return this.addText(/^br$/i.test(tag[1] ?? tag[2]) ? LINE_BREAK : '', TAG.lastIndex);
  }

  private bareAddress(): boolean {
    const { text, at, look } = this;
    if (look.link !== undefined || LETTER_OR_DIGIT.test(text[at - 1] ?? ' ')) return false;
    const found = matchAt(BARE_ADDRESS, text, at)?.[0];
    if (!found) return false;
    let end = found.length;
    while (end > 0 && /[.,:;"')\]!?*_~]/.test(found[end - 1])) end--;
    const address = found.slice(0, end);
    if (!/^(https?:\/\/|www\.)./.test(address)) return false;
    this.flush();
    this.runs.push({ text: address, ...look, link: address.startsWith('www.') ? `https://${address}` : address });
    this.at += end;
    return true;
  }

  private emphasis(delimiter: string): true {
    const { text, at, source } = this;
    const end = source.runEnd(at);
    const length = end - at;
    const literally = () => this.addText(text.slice(at, end), end);
    const most = delimiter === '~' ? 2 : 3;
    const opens =
      !isBlank(text[end]) &&
      length <= most &&
      !(delimiter === '_' && LETTER_OR_DIGIT.test(text[at - 1] ?? ' ')) &&
      !(delimiter === '~' && length !== 2);
    const key = `${delimiter}${length}`;
    if (!opens || source.unclosed.has(key) || this.context.depth > DEEPEST) return literally();
    const close = closerFrom(source, end, delimiter, length);
    if (close < 0) source.unclosed.add(key);
    if (close <= end) return literally();
    const look: Look =
      delimiter === '~'
        ? { strike: true }
        : { ...(length !== 2 && { italic: true }), ...(length > 1 && { bold: true }) };
    return this.addInner(text.slice(end, close), look, close + length);
  }
}

export function parseMarkdownInline(text: string, context: MarkdownContext, look: Look = {}): FlowRun[] {
  if (context.depth > DEEPEST) return [{ text, ...look }];
  return new InlineParser(text, context, look).parse();
}
