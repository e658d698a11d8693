/** Lines, areas and marked content as page operators. */

import {
  fill,
  lineTo,
  moveTo,
  PDFName,
  PDFOperator,
  PDFOperatorNames,
  type PDFPage,
  type PDFRef,
  rectangle,
  setFillingRgbColor,
  setLineWidth,
  setStrokingRgbColor,
  stroke,
} from '@cantoo/pdf-lib';
import type { Rgb } from '../geometry/colors.ts';

/** The colours of everything the program sets itself. */
export const INK = {
  ink: [0.094, 0.133, 0.212],
  muted: [0.349, 0.4, 0.478],
  ok: [0.024, 0.463, 0.278],
  bad: [0.706, 0.137, 0.094],
  warn: [0.54, 0.33, 0],
  link: [0.192, 0.333, 0.906],
  rule: [0.875, 0.894, 0.929],
} satisfies Record<string, Rgb>;

export type Tone = keyof typeof INK;

/** No reader sees more than a thousandth of a point, and the file stays small. */
export function rounded(value: number): number {
  return Math.round(value * 1000) / 1000;
}

export function line(from: [x: number, y: number], to: [x: number, y: number], width: number, color: Rgb) {
  return [
    setStrokingRgbColor(...color),
    setLineWidth(width),
    moveTo(rounded(from[0]), rounded(from[1])),
    lineTo(rounded(to[0]), rounded(to[1])),
    stroke(),
  ];
}

/** `x` and `y` are the lower left corner. */
export function area(x: number, y: number, width: number, height: number, color: Rgb) {
  return [setFillingRgbColor(...color), rectangle(...cornerAndSize(x, y, width, height)), fill()];
}

export function frame(x: number, y: number, width: number, height: number, lineWidth: number, color: Rgb) {
  return [
    setStrokingRgbColor(...color),
    setLineWidth(lineWidth),
    rectangle(...cornerAndSize(x, y, width, height)),
    stroke(),
  ];
}

function cornerAndSize(x: number, y: number, width: number, height: number): [number, number, number, number] {
  return [rounded(x), rounded(y), rounded(width), rounded(height)];
}

export function beginMarked(tag: string, id: number): PDFOperator {
  return PDFOperator.of(PDFOperatorNames.BeginMarkedContentSequence, [PDFName.of(tag), `<</MCID ${id}>>`]);
}

export function beginArtifact(properties?: string): PDFOperator {
  const tag = PDFName.of('Artifact');
  return properties
    ? PDFOperator.of(PDFOperatorNames.BeginMarkedContentSequence, [tag, properties])
    : PDFOperator.of(PDFOperatorNames.BeginMarkedContent, [tag]);
}

export function endMarked(): PDFOperator {
  return PDFOperator.of(PDFOperatorNames.EndMarkedContent);
}

/** A page, or something else that has fonts and pictures of its own. */
export interface DrawingArea extends Pick<PDFPage, 'pushOperators'> {
  readonly node: Pick<PDFPage['node'], 'newFontDictionary' | 'newXObject'>;
}

const names = new WeakMap<DrawingArea, Map<PDFRef, PDFName>>();

/** Each page names a font or picture once, however often it is drawn. */
export function resourceName(page: DrawingArea, kind: 'Font' | 'XObject', ref: PDFRef): PDFName {
  let known = names.get(page);
  if (!known) {
    known = new Map();
    names.set(page, known);
  }
  let name = known.get(ref);
  if (!name) {
    name = kind === 'Font' ? page.node.newFontDictionary('F', ref) : page.node.newXObject('Image', ref);
    known.set(ref, name);
  }
  return name;
}
