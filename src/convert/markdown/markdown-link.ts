/** Links of Markdown: with their address in parentheses, or by a label that is defined elsewhere. */

import type { InlineText } from './inline-text.ts';

export interface MarkdownContext {
  /** Addresses by label. */
  refs: ReadonlyMap<string, string>;
  /** How deep quotes, lists and emphasis are nested. */
  depth: number;
}

/** Deeper markup is taken as plain text. */
export const DEEPEST = 40;

export const deeper = (context: MarkdownContext): MarkdownContext => ({ ...context, depth: context.depth + 1 });

export function normalizeLabel(label: string): string {
  return label.trim().replace(/\s+/g, ' ').toLowerCase();
}

interface MarkdownLink {
  /** Not parsed yet. */
  text: string;
  url: string;
  /** The position after the link. */
  end: number;
}

const PLAIN = String.raw`[^\s()\\]|\\[^]`;
const INLINE_TARGET = new RegExp(
  String.raw`\(\s*(<[^>\n]*>|(?:${PLAIN}|\((?:${PLAIN})*\))*)(?:\s+(?:"(?:[^"\\]|\\[^])*"|'(?:[^'\\]|\\[^])*'|\([^()]*\)))?\s*\)`,
  'y',
);
const LABEL = /\[([^\]]*)\]/y;

export function parseMarkdownLink(source: InlineText, open: number, context: MarkdownContext): MarkdownLink | null {
  const close = source.matchingBracket(open);
  if (close < 0) return null;
  const text = source.text.slice(open + 1, close);
  INLINE_TARGET.lastIndex = close + 1;
  const inline = INLINE_TARGET.exec(source.text);
  if (inline) {
    const url = inline[1].replace(/^<|>$/g, '').replace(/\\([!-/:-@[-`{-~])/g, '$1');
    return { text, url, end: INLINE_TARGET.lastIndex };
  }
  LABEL.lastIndex = close + 1;
  const label = LABEL.exec(source.text);
  const url = context.refs.get(normalizeLabel(label?.[1].trim() ? label[1] : text));
  return url === undefined ? null : { text, url, end: label ? LABEL.lastIndex : close + 1 };
}
