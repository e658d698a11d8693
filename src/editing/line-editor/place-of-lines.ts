/** Where lines of a page stood, as a place for new text in their look. */

import { rgbToHex } from '../../pdf/geometry/colors.ts';
import type { TextLine } from '../../pdf/text/text-lines.ts';
import type { TextDraft } from '../placement/draft-layout.ts';
import { draftFor, type TextPlacement } from '../placement/text-placement.ts';
import type { TextStyle } from '../rich-text/rich-runs.ts';

interface OldLines extends Pick<TextPlacement, 'documentId' | 'page'> {
  lines: readonly TextLine[];
  paragraph: boolean;
  /** Points from the text's left edge to where its lines wrap. */
  room: number;
  style: TextStyle;
  /** How far the text was moved on the page, in points. */
  dx: number;
  dy: number;
  width?: number;
}

export function placeOfLines(edit: OldLines): [place: TextPlacement, draft: TextDraft] {
  const { documentId, page, lines, paragraph, room, style, dx, dy, width } = edit;
  const [{ origin, dir }] = lines;
  const place: TextPlacement = {
    documentId,
    page,
    x: origin[0] + dx,
    y: origin[1] + dy,
    size: style.size,
    cell: null,
    angle: (Math.atan2(dir[1], dir[0]) * 180) / Math.PI,
  };
  const look = { ...style.font, size: style.size, color: rgbToHex(style.color) };
  return [place, { ...draftFor(place), ...look, width: width ?? (paragraph && lines.length > 1 ? room : undefined) }];
}
