/**
 * What a file becomes on its way to a PDF: a flow of blocks without positions, or slides with positioned items. Readers
 * build these records, the renderers in `layout/` read them once.
 */

import type { StyledText } from '../pdf/typesetting/styled-text.ts';

export type FlowRun = StyledText;

export interface FlowCell {
  runs: FlowRun[];
  header?: boolean;
  align?: 'right';
  /** The number of columns it covers, when more than one. */
  span?: number;
  /** Goes on from the cell above: no line between the two. */
  joined?: boolean;
  /** Stand above the text. */
  pictures?: FlowImage[];
}

export type FlowAlign = 'center' | 'right';

export interface FlowParagraph {
  kind: 'paragraph';
  runs: FlowRun[];
  align?: FlowAlign;
  /** The next line of the paragraph before: no space between the two. */
  continues?: boolean;
  /** An entry of the table of contents, which ends in the number of a page. */
  contents?: boolean;
}

export interface FlowList {
  kind: 'list';
  ordered: boolean;
  items: FlowRun[][];
  /** The number of the first item, when it isn't 1. */
  start?: number;
  /** What the file itself prints before each item, where that is more than a number and a point. */
  labels?: (string | undefined)[];
  /** Per item: a task that is done or open, or no task. */
  done?: (boolean | undefined)[];
  /** Stand below an item's text. */
  pictures?: (FlowImage[] | undefined)[];
  nested?: (FlowList | undefined)[];
}

export interface FlowTable {
  kind: 'table';
  rows: FlowCell[][];
  /** Font size in points. */
  size?: number;
  /** Of the columns, in points, as the file has them. */
  widths?: number[];
  /** From a spreadsheet, whose empty cells nobody is meant to fill in. */
  sheet?: true;
}

/** "other" is whatever else the platform can show, such as GIF. */
export type ImageType = 'png' | 'jpg' | 'other';

/** What shows of a picture, and how it stands. */
export interface PictureView {
  /** Cut off at the left, top, right and bottom, as shares of the whole; less than 0 adds an empty margin. */
  cut: [left: number, top: number, right: number, bottom: number];
  /** Quarter turns clockwise, 0 to 3. */
  turns: number;
}

export interface Picture {
  bytes: Uint8Array;
  type: ImageType;
  /** Missing for a picture that shows as it is. */
  view?: PictureView;
}

export interface FlowImage extends Picture {
  kind: 'image';
  alt?: string;
  /** In points, where the file says so; never larger than the page. */
  width?: number;
}

export type FlowBlock =
  | { kind: 'heading'; level: number; runs: FlowRun[] }
  | FlowParagraph
  | { kind: 'quote'; runs: FlowRun[] }
  | { kind: 'code'; lines: string[] }
  | { kind: 'rule' }
  | { kind: 'pagebreak' }
  | FlowList
  | FlowTable
  | FlowImage;

export interface FlowDocument {
  title?: string;
  /** A language tag such as "de-DE". */
  lang?: string;
  landscape?: boolean;
  blocks: FlowBlock[];
}

/** Points from the slide's upper left corner, y downwards. */
export interface SlideBox {
  x: number;
  y: number;
  w: number;
  h: number;
}

/** The place of something with its sides swapped around its middle, as a quarter turn does. */
export function turnedBox({ x, y, w, h }: SlideBox): SlideBox {
  return { x: x + (w - h) / 2, y: y + (h - w) / 2, w: h, h: w };
}

export interface SlideParagraph {
  runs: FlowRun[];
  /** Font size in points. */
  size: number;
  /** Indent level from 0. */
  level: number;
  /** "•" or a number with a point. */
  bullet?: string;
  align?: FlowAlign;
}

export type SlideItem =
  | {
      kind: 'text';
      /** Before turning. */
      box: SlideBox;
      title?: boolean;
      anchor?: 'center' | 'bottom';
      /** Around the middle of its box, in degrees clockwise. */
      turned?: number;
      /** PowerPoint made it as small as its box needs. */
      shrunk?: boolean;
      paragraphs: SlideParagraph[];
    }
  | ({ kind: 'image'; box: SlideBox; alt: string } & Picture)
  | { kind: 'table'; box: SlideBox; rows: FlowCell[][]; widths?: number[] };

export interface Slide {
  items: SlideItem[];
  /** What stands behind them, such as the company's logo. */
  backdrop?: SlideItem[];
  /** An earlier slide has the same one, so that nobody needs to hear it again. */
  repeatsBackdrop?: boolean;
}

export interface SlideDeck {
  title?: string;
  lang?: string;
  /** Of every slide, in points. */
  width: number;
  height: number;
  slides: Slide[];
}

/** Why a file can't become a PDF, as the German sentence that the person reads. */
export class ConversionError extends Error {
  override readonly name = 'ConversionError';
}
