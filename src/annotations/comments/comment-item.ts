/** What a comment is to the rest of the program, and how comments hang together as threads. */

import type { Rect } from '../../pdf/geometry/rect.ts';

/** Annotations of other subtypes are no comments. */
export const ANNOTATION_TYPE_LABELS = {
  Text: 'Notiz',
  FreeText: 'Textfeld',
  Highlight: 'Markierung',
  Underline: 'Unterstreichung',
  StrikeOut: 'Durchstreichung',
  Squiggly: 'Wellenlinie',
  Square: 'Rechteck',
  Circle: 'Ellipse',
  Line: 'Linie',
  Polygon: 'Vieleck',
  PolyLine: 'Linienzug',
  Ink: 'Zeichnung',
  Stamp: 'Stempel',
  Caret: 'Einfügemarke',
  FileAttachment: 'Dateianhang',
  Sound: 'Ton',
};

/** What reviewers set in programs that keep it as an answer with an English text of their own. */
const STATES: Record<string, string> = {
  Accepted: 'Angenommen',
  Rejected: 'Abgelehnt',
  Cancelled: 'Abgebrochen',
  Completed: 'Abgeschlossen',
  None: 'Ohne Status',
  Marked: 'Markiert',
  Unmarked: 'Nicht markiert',
};

export interface CommentItem {
  /** The rendering engine's; `findAnnotation` takes it. */
  id: string;
  /** 1-based. */
  page: number;
  subtype: keyof typeof ANNOTATION_TYPE_LABELS;
  /** Empty when absent, like `contents`. */
  author: string;
  contents: string;
  /** Last changed, else made. */
  date: Date | null;
  /** "#rrggbb" */
  color: string | null;
  rect: Rect;
  /** Of text markup, 8 numbers per line of text. */
  quadPoints?: number[];
  /** Of a line: the corners of the rectangle around it. Which end is the start only its dictionary tells. */
  lineCoordinates?: number[];
  /** Of a line: what its two ends look like, such as "OpenArrow". */
  lineEndings?: string[];
  replies: CommentItem[];
  /** The id of the annotation that this one answers. */
  inReplyTo?: string;
  /** Of the answer by which another program keeps "Accepted". */
  state?: string;
}

/** What people call it. */
export function commentLabel({ subtype, lineEndings = [] }: Pick<CommentItem, 'subtype' | 'lineEndings'>): string {
  const isArrow = subtype === 'Line' && lineEndings.some((ending) => ending.endsWith('Arrow'));
  return isArrow ? 'Pfeil' : ANNOTATION_TYPE_LABELS[subtype];
}

/** What people read of its text. */
export function commentText({ contents, state }: CommentItem): string {
  const text = contents.replace(/\r\n?/g, '\n');
  const isOnlyState = state && Object.hasOwn(STATES, state) && /^(\w+( set by .*)?)?$/.test(text);
  return isOnlyState && text.startsWith(text && state) ? STATES[state] : text;
}

/** Hangs replies under what they answer. One whose parent isn't listed, or that would close a circle, stays on top. */
export function buildThreads(items: readonly CommentItem[]): CommentItem[] {
  const byId = new Map(items.map((item) => [item.id, item]));
  const parents = new Map<CommentItem, CommentItem>();
  for (const item of items) {
    const parent = byId.get(item.inReplyTo ?? '');
    let above = parent;
    while (above && above !== item) above = parents.get(above);
    if (!parent || above) continue;
    parents.set(item, parent);
    parent.replies.push(item);
  }
  return items.filter((item) => !parents.has(item));
}

/** Each comment followed by its replies, depth first. */
export function inThreadOrder(threads: readonly CommentItem[]): CommentItem[] {
  return threads.flatMap((comment) => [comment, ...inThreadOrder(comment.replies)]);
}

/** The threads in which any comment has the text in its contents, its author or the name of its type. */
export function filterThreads(threads: readonly CommentItem[], filter: string): readonly CommentItem[] {
  const wanted = filter.trim().toLowerCase();
  const matches = (comment: CommentItem): boolean =>
    [commentText(comment), comment.author, commentLabel(comment)].some((text) => text.toLowerCase().includes(wanted)) ||
    comment.replies.some(matches);
  return wanted ? threads.filter(matches) : threads;
}

/** Their looks don't show what was written in them, unlike those of text boxes, stamps and measures. */
export const COMMENTS_TO_OPEN: readonly string[] = [
  'Text',
  'Highlight',
  'Underline',
  'Squiggly',
  'StrikeOut',
  'Caret',
  'Square',
  'Circle',
  'Ink',
];
