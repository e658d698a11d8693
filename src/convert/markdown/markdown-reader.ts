/** Reads a Markdown file as a flow document: front matter, link definitions, then its blocks. */

import type { FlowDocument } from '../flow-document.ts';
import { joinRunText, splitLineSeparators } from '../flow-runs.ts';
import { parseMarkdownBlocks } from './markdown-blocks.ts';
import { closesFence, type Fence, fenceOpener } from './markdown-lines.ts';
import { normalizeLabel } from './markdown-link.ts';

const LONGEST_FRONT_MATTER = 200;
const ENTRY = /^[\p{L}\p{N}_.-]+\s*:(?:\s|$)/u;
const BESIDE_ENTRIES = /^(\s|-|#|$)/;
const KNOWN_ENTRY = /^(title|titel|lang|language|sprache)\s*:\s*(\S.*)$/i;

interface FrontMatter {
  title?: string;
  lang?: string;
  /** How many lines it takes. */
  length: number;
}

/** Text between two rules looks alike, so every line must be one that front matter can have. */
function readFrontMatter(lines: readonly string[]): FrontMatter {
  const none = { length: 0 };
  if (lines[0]?.trim() !== '---') return none;
  const end = lines.slice(0, LONGEST_FRONT_MATTER).findIndex((line, at) => at > 0 && /^(---|\.\.\.)\s*$/.test(line));
  if (end < 0) return none;
  const entries = lines.slice(1, end);
  const isEntry = (line: string) => ENTRY.test(line) || KNOWN_ENTRY.test(line);
  if (!entries.some(isEntry) || !entries.every((line) => isEntry(line) || BESIDE_ENTRIES.test(line))) return none;
  const found: FrontMatter = { length: end + 1 };
  for (const line of entries) {
    const [, key, value] = KNOWN_ENTRY.exec(line) ?? [];
    if (!key) continue;
    const plain = value.trim().replace(/^(["'])(.*)\1$/, '$2');
    if (/^tit/i.test(key)) found.title = plain;
    else found.lang = plain;
  }
  return found;
}

/** "[^1]:" begins a footnote, which has to stay. */
const DEFINITION = /^ {0,3}\[(?!\^)([^\]]+)\]:\s*<?([^\s>]+)>?(?:\s+(?:"[^"]*"|'[^']*'|\([^)]*\)))?\s*$/;

/** Takes the link definitions out. Lines of code that look like one stay. */
function takeDefinitions(lines: readonly string[]): { refs: Map<string, string>; text: string[] } {
  const refs = new Map<string, string>();
  const text: string[] = [];
  let fence: Fence | null = null;
  for (const line of lines) {
    // Code inside lists and quotes is indented further.
    const plain = line.replace(/^[\s>]*/, '');
    if (fence) fence = closesFence(plain, fence) ? null : fence;
    else fence = fenceOpener(plain);
    const definition = fence ? null : DEFINITION.exec(line);
    if (!definition) text.push(line);
    else {
      const label = normalizeLabel(definition[1]);
      if (!refs.has(label)) refs.set(label, definition[2]);
    }
  }
  return { refs, text };
}

export function readMarkdown(source: string): FlowDocument {
  const lines = source
    .replace(/^\ufeff/, '')
    .replace(/\r\n?/g, '\n')
    .split('\n');
  const { title, lang, length } = readFrontMatter(lines);
  const { refs, text } = takeDefinitions(lines.slice(length));
  const blocks = splitLineSeparators(parseMarkdownBlocks(text, { refs, depth: 0 }));
  const heading = blocks.find((block) => block.kind === 'heading');
  return { title: title ?? (heading && joinRunText(heading.runs)), lang, blocks };
}
