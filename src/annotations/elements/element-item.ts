/** What was put onto the pages and can be changed afterwards: own texts, comments and their kin, links. */

import type { OwnText } from '../../editing/own-text/own-text.ts';
import type { Rect } from '../../pdf/geometry/rect.ts';
import type { CommentItem } from '../comments/comment-item.ts';
import type { LinkInfo } from '../links/links.ts';
import type { Sheet } from './element-geometry.ts';

/** In the order of the filter. */
export const ELEMENT_KINDS = {
  text: 'Text',
  comment: 'Kommentare',
  markup: 'Markierungen',
  shape: 'Formen',
  stamp: 'Stempel',
  link: 'Links',
};

export type ElementKind = keyof typeof ELEMENT_KINDS;
type Subtype = CommentItem['subtype'];

/** Annotations of other subtypes are no elements. */
export const ELEMENT_KIND_BY_SUBTYPE: Partial<Record<Subtype, AnnotationElement['kind']>> = {
  Text: 'comment',
  FreeText: 'comment',
  Highlight: 'markup',
  Underline: 'markup',
  StrikeOut: 'markup',
  Squiggly: 'markup',
  Caret: 'markup',
  Square: 'shape',
  Circle: 'shape',
  Line: 'shape',
  Polygon: 'shape',
  PolyLine: 'shape',
  Ink: 'shape',
  Stamp: 'stamp',
};

export const RESIZABLE_SUBTYPES: ReadonlySet<Subtype> = new Set(['Square', 'Circle', 'Stamp', 'FreeText']);

interface ElementBase {
  /** Unique in the document. */
  key: string;
  /** 1-based. */
  page: number;
  label: string;
  /** Its text, or where it leads. */
  detail: string;
  /** Empty when it has none. */
  author: string;
  rect: Rect;
  /** "#rrggbb" */
  color: string | null;
  sheet: Sheet;
}

export interface TextElement extends ElementBase {
  kind: 'text';
  own: OwnText;
}

export interface AnnotationElement extends ElementBase, Pick<CommentItem, 'id' | 'subtype'> {
  kind: 'comment' | 'markup' | 'shape' | 'stamp';
  /** 0 to 1. */
  opacity: number;
}

export interface LinkElement extends ElementBase {
  kind: 'link';
  link: LinkInfo;
}

export type ElementItem = TextElement | AnnotationElement | LinkElement;

/** With the page, because the copies of a page hold the same ids. */
export const ownTextKey = ({ page, id }: OwnText): string => `t:${page}:${id}`;

export interface ElementFilter {
  /** None stands for all. */
  kinds: readonly ElementKind[];
  mine: boolean;
  search: string;
}

export function filterElements(
  elements: readonly ElementItem[],
  { kinds, mine, search }: ElementFilter,
  authorName: string,
): ElementItem[] {
  const me = authorName.trim();
  const wanted = search.trim().toLowerCase();
  return elements.filter(
    ({ kind, label, detail, author }) =>
      (kinds.length === 0 || kinds.includes(kind)) &&
      (!mine || kind === 'text' || (me !== '' && author === me)) &&
      `${label} ${detail} ${author}`.toLowerCase().includes(wanted),
  );
}
