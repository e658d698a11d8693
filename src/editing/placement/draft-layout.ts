/** New text while it is being typed, and the form in which its layout is stored. */

import type { FontFamily } from '../../pdf/fonts/standard-fonts.ts';
import { DEFAULT_LEADING, type RichRun, type TextAlignment, type TextLayout } from '../rich-text/rich-runs.ts';

export interface TextDraft {
  text: string;
  family: FontFamily;
  bold: boolean;
  italic: boolean;
  /** Points. */
  size: number;
  /** "#rrggbb" */
  color: string;
  /** Points; text wraps inside. */
  width?: number;
  /** Line distance as a factor of the size. */
  leading: number;
  /** Only while some words look different. */
  runs?: RichRun[];
  align?: TextAlignment;
}

/** What differs from plain left-aligned text. */
export function layoutOfDraft({ width, leading, align }: Pick<TextDraft, 'width' | 'leading' | 'align'>): TextLayout {
  return {
    ...(width && { width: Math.round(width * 10) / 10 }),
    ...(Math.abs(leading - DEFAULT_LEADING) > 0.001 && { leading }),
    ...(align && { align }),
  };
}

export function sameJson(a: unknown, b: unknown): boolean {
  return JSON.stringify(a) === JSON.stringify(b);
}
