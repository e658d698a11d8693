/** The program's stamps: a word in a frame, with who stamped and when below it. */

import { type PDFDocument, type PDFRef, setFillingRgbColor, stroke } from '@cantoo/pdf-lib';
import { buildAppearanceStream, roundedRectPath } from '../../pdf/drawing/appearance.ts';
import { centeredRect, pageRotation } from '../../pdf/drawing/page-placement.ts';
import { embedAppFont } from '../../pdf/fonts/app-font.ts';
import { hexToRgb } from '../../pdf/geometry/colors.ts';
import type { Point } from '../../pdf/geometry/matrix.ts';
import { typeFor } from '../../pdf/typesetting/mixed-text.ts';
import { drawableText } from '../../pdf/typesetting/typesetter.ts';
import { formatDateTime } from '../../ui/formats.ts';
import { pen, textAt, uprightIn } from '../appearances/drawing.ts';
import { type AnnotationStyle, addAnnotation, annotationFields } from './annotation-fields.ts';

/**
 * `id` is what callers pass and what the annotation stores as its `Name`; `label` is drawn in
 * capitals and serves as the subject when the style has none.
 */
export const STAMP_PRESETS = [
  { id: 'Approved', label: 'Genehmigt', color: '#067647' },
  { id: 'Final', label: 'Erledigt', color: '#067647' },
  { id: 'Checked', label: 'Geprüft', color: '#2341C4' },
  { id: 'Draft', label: 'Entwurf', color: '#475366' },
  { id: 'Confidential', label: 'Vertraulich', color: '#B8243C' },
  { id: 'NotApproved', label: 'Abgelehnt', color: '#B42318' },
  { id: 'ForComment', label: 'Zur Prüfung', color: '#8A5300' },
] as const;

/** Points. */
const HEIGHT = 46;
const LABEL_SIZE = 18;
const SIGNED_SIZE = 7.5;

export async function addStampAnnotation(
  doc: PDFDocument,
  pageIndex: number,
  center: Point,
  presetId: string,
  style: Omit<AnnotationStyle, 'color'> & { date?: Date } = {},
): Promise<PDFRef> {
  const preset = STAMP_PRESETS.find(({ id }) => id === presetId);
  if (!preset) throw new Error('Diesen Stempel gibt es nicht.');
  const color = hexToRgb(preset.color);
  // Bold sets the label. Regular sets the line below it, and also the date alone when no font fits
  // the name.
  const [bold, regular] = await Promise.all([embedAppFont(doc, 'bold'), embedAppFont(doc)]);

  const label = preset.label.toUpperCase();
  const date = formatDateTime(style.date ?? new Date());
  // An empty author drops out together with its comma, so the line is then the date alone.
  const named = [drawableText(style.author ?? ''), date].filter(Boolean).join(', ');
  // Without fonts for its letters, a name would be a row of boxes. The comment itself still carries it.
  const type = typeFor(doc, regular, named);
  // Without a type for the whole line, only the date is drawn, in the regular font. Width and
  // encoding below must use this same pair, or the line would sit off centre.
  const [signed, font] = type ? [named, type.font] : [date, regular];
  const labelWidth = bold.widthOfTextAtSize(label, LABEL_SIZE);
  const signedWidth = font.widthOfTextAtSize(signed, SIGNED_SIZE);
  // The wider line decides, with 14 points on either side. A label of 100 and a signed line of 60
  // give 128: the label starts at 14, the other line at 34.
  const width = Math.max(labelWidth, signedWidth) + 28;

  const page = doc.getPage(pageIndex);
  const signedAt = { encoded: font.encodeText(signed), x: (width - signedWidth) / 2, y: 8 };
  // A line of mixed fonts brings its own operators and font resources. Any other line is one run
  // of text under the resource name `Signed`.
  const signature = type?.mixed?.draw([signedAt], SIGNED_SIZE, color) ?? {
    operators: textAt([signedAt.x, signedAt.y], signedAt.encoded, 'Signed', SIGNED_SIZE),
    resources: { Font: { Signed: regular.ref } },
  };
  const rect = centeredRect(page, center, width, HEIGHT);
  // The transform comes first, because all later coordinates count from the corner of the upright
  // stamp. The frame is 2 points thick and centred on its path, so an inset of 1 keeps its outer
  // edge within the box. The fill colour is for the letters that follow.
  const drawing = [
    uprightIn(rect, pageRotation(page)).transform,
    ...pen(color, 2),
    ...roundedRectPath(1, 1, width - 2, HEIGHT - 2, 6),
    stroke(),
    setFillingRgbColor(...color),
    ...textAt([(width - labelWidth) / 2, 20], bold.encodeText(label), 'Label', LABEL_SIZE),
    ...signature.operators,
  ];
  // `Font` is merged by hand: a plain `Font` after the spread would replace the fonts of the
  // signed line, and its letters would have no resource.
  const N = buildAppearanceStream(doc, rect, drawing, {
    opacity: style.opacity,
    ...signature.resources,
    Font: { ...signature.resources.Font, Label: bold.ref },
  });
  // With `||`, an empty subject falls back to the label as well, not just an absent one.
  const written = { ...style, color, subject: style.subject || preset.label };
  return addAnnotation(doc, pageIndex, annotationFields('Stamp', rect, written, { Name: preset.id, AP: { N } }));
}
