/** The blocks of a Markdown text: paragraphs, headings, quotes, code, tables and lists. */

import { isEmbeddedPicture, readEmbeddedPicture } from '../embedded-picture.ts';
import type { FlowBlock, FlowCell } from '../flow-document.ts';
import { joinRunText, normalizeRuns } from '../flow-runs.ts';
import { readHtml } from '../html-reader.ts';
import { InlineText } from './inline-text.ts';
import { parseMarkdownInline } from './markdown-inline.ts';
import {
  atxHeading,
  closesFence,
  delimiterRow,
  fenceOpener,
  indentWidth,
  isBlankLine,
  isThematicBreak,
  listMarker,
  quotedText,
  removeIndent,
  setextLevel,
  splitTableRow,
  startsBlock,
} from './markdown-lines.ts';
import { DEEPEST, deeper, type MarkdownContext, parseMarkdownLink } from './markdown-link.ts';
import { parseMarkdownList } from './markdown-lists.ts';

/** No block, a paragraph, or the picture that it consists of. */
function markdownParagraphBlocks(source: string, context: MarkdownContext): FlowBlock[] {
  const text = source.trim();
  const link = text.startsWith('![') ? parseMarkdownLink(new InlineText(text), 1, context) : null;
  if (link?.end !== text.length || !link) {
    const runs = normalizeRuns(parseMarkdownInline(text, context));
    return runs.length > 0 ? [{ kind: 'paragraph', runs }] : [];
  }
  const runs = normalizeRuns(parseMarkdownInline(link.text, context));
  const picture = isEmbeddedPicture(link.url) ? readEmbeddedPicture(link.url.replace(/\s/g, '')) : null;
  if (picture) return [{ kind: 'image', ...picture, alt: joinRunText(runs) }];
  if (runs.length === 0) return [];
  const shown = [{ text: 'Bild: ', italic: true }, ...runs.map((run) => ({ ...run, italic: true }))];
  return [{ kind: 'paragraph', runs: normalizeRuns(shown) }];
}

const WEB_TABLE = /^ {0,3}<table[\s>]/i;

class BlockParser {
  private readonly lines: readonly string[];
  private readonly context: MarkdownContext;
  private readonly blocks: FlowBlock[] = [];
  private pending: string[] = [];
  private at = 0;
  private hasEndlessTable = false;

  constructor(lines: readonly string[], context: MarkdownContext) {
    this.lines = lines;
    this.context = context;
  }

  parse(): FlowBlock[] {
    while (this.at < this.lines.length) this.next(this.lines[this.at]);
    this.flush();
    return this.blocks;
  }

  private flush(): void {
    if (this.pending.length > 0) this.blocks.push(...markdownParagraphBlocks(this.pending.join('\n'), this.context));
    this.pending = [];
  }

  private addHeading(level: number, text: string): void {
    const runs = normalizeRuns(parseMarkdownInline(text, this.context));
    if (runs.length > 0) this.blocks.push({ kind: 'heading', level, runs });
  }

  private next(line: string): void {
    if (isBlankLine(line)) {
      this.flush();
      this.at++;
      return;
    }
    const heading = atxHeading(line);
    const setext = this.pending.length > 0 ? setextLevel(line) : null;
    const columns = line.includes('|') ? delimiterRow(this.lines[this.at + 1] ?? '') : null;
    if (fenceOpener(line)) this.fencedCode();
    else if (WEB_TABLE.test(line) && this.webTable()) return;
    else if (heading) {
      this.flush();
      this.addHeading(heading.level, heading.text);
      this.at++;
    } else if (setext) {
      this.addHeading(setext, this.pending.join('\n'));
      this.pending = [];
      this.at++;
    } else if (isThematicBreak(line)) {
      this.flush();
      this.blocks.push({ kind: 'rule' });
      this.at++;
    } else if (quotedText(line) !== null) this.quote();
    else if (columns) this.table(columns);
    else if (this.beginsList(line)) {
      this.flush();
      const { list, end } = parseMarkdownList(this.lines, this.at, this.context, parseMarkdownBlocks);
      this.blocks.push(list);
      this.at = end;
    } else if (indentWidth(line) >= 4 && this.pending.length === 0) this.indentedCode();
    else {
      this.pending.push(line);
      this.at++;
    }
  }

  /** Inside a paragraph only bullets and a 1 begin a list: "im Jahr\n1999. Danach" goes on. */
  private beginsList(line: string): boolean {
    const marker = listMarker(line);
    if (!marker || this.context.depth > DEEPEST) return false;
    return this.pending.length === 0 || (!!marker.rest.trim() && (marker.number ?? 1) === 1);
  }

  private fencedCode(): void {
    this.flush();
    const fence = fenceOpener(this.lines[this.at])!;
    const code: string[] = [];
    for (this.at++; this.at < this.lines.length && !closesFence(this.lines[this.at], fence); this.at++) {
      code.push(removeIndent(this.lines[this.at], fence.indent));
    }
    this.at++;
    if (!code.every(isBlankLine)) this.blocks.push({ kind: 'code', lines: code });
  }

  private indentedCode(): void {
    const code: string[] = [];
    for (; this.at < this.lines.length; this.at++) {
      const line = this.lines[this.at];
      if (indentWidth(line) < 4 && !isBlankLine(line)) break;
      code.push(removeIndent(line, 4));
    }
    while (isBlankLine(code.at(-1)!)) code.pop();
    this.blocks.push({ kind: 'code', lines: code });
  }

  private quote(): void {
    this.flush();
    const quoted: string[] = [];
    for (; this.at < this.lines.length; this.at++) {
      const line = this.lines[this.at];
      const text = quotedText(line);
      if (isBlankLine(line) || (text === null && startsBlock(line))) break;
      quoted.push(text ?? line);
    }
    const inner =
      this.context.depth > DEEPEST
        ? markdownParagraphBlocks(quoted.join('\n'), this.context)
        : parseMarkdownBlocks(quoted, deeper(this.context));
    for (const block of inner) {
      const isText = block.kind === 'paragraph' || block.kind === 'heading';
      this.blocks.push(isText ? { kind: 'quote', runs: block.runs } : block);
    }
  }

  /** A table written as on a web page, whose cells would run together as text. False when it never ends. */
  private webTable(): boolean {
    let open = 0;
    for (let end = this.at; !this.hasEndlessTable && end < this.lines.length; end++) {
      for (const [tag] of this.lines[end].matchAll(/<\/?table\b/gi)) open += tag[1] === '/' ? -1 : 1;
      if (open > 0) continue;
      this.flush();
      this.blocks.push(...readHtml(this.lines.slice(this.at, end + 1).join('\n')).blocks);
      this.at = end + 1;
      return true;
    }
    this.hasEndlessTable = true;
    return false;
  }

  private table(toTheRight: readonly boolean[]): void {
    this.flush();
    const cell = (text: string): FlowCell => ({ runs: normalizeRuns(parseMarkdownInline(text, this.context)) });
    const header = splitTableRow(this.lines[this.at]).map((text) => ({ ...cell(text), header: true }));
    const rows = [header];
    for (this.at += 2; this.at < this.lines.length; this.at++) {
      const line = this.lines[this.at];
      if (isBlankLine(line) || !line.includes('|') || startsBlock(line)) break;
      const texts = splitTableRow(line);
      const row = header.map((_, column): FlowCell => {
        return { ...cell(texts[column] ?? ''), ...(toTheRight[column] && { align: 'right' }) };
      });
      rows.push(row as typeof header);
    }
    this.blocks.push({ kind: 'table', rows });
  }
}

export function parseMarkdownBlocks(lines: readonly string[], context: MarkdownContext): FlowBlock[] {
  return new BlockParser(lines, context).parse();
}
