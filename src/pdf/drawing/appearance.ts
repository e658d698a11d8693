/** The drawn look of annotations: form XObjects and the paths they are made of. */

import {
  PDFOperatorNames as Ops,
  type PDFContentStream,
  type PDFDocument,
  PDFName,
  PDFNumber,
  PDFOperator,
  type PDFRef,
} from '@cantoo/pdf-lib';

/** How far a control point lies from the end of a quarter circle, as a share of the radius. */
const BEZIER_KAPPA = 0.5522847498;

const operator = (name: Ops, ...numbers: number[]) => PDFOperator.of(name, numbers.map(PDFNumber.of));
const move = (x: number, y: number) => operator(Ops.MoveTo, x, y);
const line = (x: number, y: number) => operator(Ops.LineTo, x, y);
const curve = (...points: number[]) => operator(Ops.AppendBezierCurve, ...points);
const close = () => operator(Ops.ClosePath);

export function ellipsePath(x1: number, y1: number, x2: number, y2: number): PDFOperator[] {
  const cx = (x1 + x2) / 2;
  const cy = (y1 + y2) / 2;
  const rx = (x2 - x1) / 2;
  const ry = (y2 - y1) / 2;
  const kx = rx * BEZIER_KAPPA;
  const ky = ry * BEZIER_KAPPA;
  return [
    move(cx - rx, cy),
    curve(cx - rx, cy + ky, cx - kx, cy + ry, cx, cy + ry),
    curve(cx + kx, cy + ry, cx + rx, cy + ky, cx + rx, cy),
    curve(cx + rx, cy - ky, cx + kx, cy - ry, cx, cy - ry),
    curve(cx - kx, cy - ry, cx - rx, cy - ky, cx - rx, cy),
    close(),
  ];
}

export function roundedRectPath(x: number, y: number, width: number, height: number, radius: number): PDFOperator[] {
  const k = radius * BEZIER_KAPPA;
  const right = x + width;
  const top = y + height;
  return [
    move(x + radius, y),
    line(right - radius, y),
    curve(right - radius + k, y, right, y + radius - k, right, y + radius),
    line(right, top - radius),
    curve(right, top - radius + k, right - radius + k, top, right - radius, top),
    line(x + radius, top),
    curve(x + radius - k, top, x, top - radius + k, x, top - radius),
    line(x, y + radius),
    curve(x, y + radius - k, x + radius - k, y, x + radius, y),
    close(),
  ];
}

interface AppearanceOptions {
  /** Written only below 1. */
  opacity?: number;
  /** A blend mode's name, such as "Multiply". */
  blend?: string;
  /** Resource names and the fonts or pictures they stand for. */
  Font?: Record<string, PDFRef>;
  XObject?: Record<string, PDFRef>;
  /** Further graphics states that the drawing names. */
  states?: Record<string, { ca: number }>;
}

/** Registers the drawing as a form and gives its reference, for the annotation's AP entry N. */
export function buildAppearanceStream(
  doc: PDFDocument,
  bbox: readonly number[],
  drawing: PDFOperator[],
  { opacity = 1, blend, Font, XObject, states }: AppearanceOptions = {},
): PDFRef {
  const { context } = doc;
  const faded = opacity < 1;
  const state = faded || blend ? { ...(faded && { CA: opacity, ca: opacity }), ...(blend && { BM: blend }) } : null;
  const useState = state ? [PDFOperator.of(Ops.SetGraphicsStateParams, [PDFName.of('GS0')])] : [];
  const form: PDFContentStream = context.formXObject(
    [operator(Ops.PushGraphicsState), ...useState, ...drawing, operator(Ops.PopGraphicsState)],
    {
      BBox: context.obj([...bbox]),
      Resources: context.obj({
        ...((state || states) && { ExtGState: { ...states, ...(state && { GS0: state }) } }),
        ...(Font && { Font }),
        ...(XObject && { XObject }),
      }),
    },
  );
  return context.register(form);
}

/** A form of finished content lines, without resources. */
export function addFormXObject(doc: PDFDocument, bbox: readonly number[], lines: readonly string[]): PDFRef {
  const { context } = doc;
  return context.register(
    context.flateStream(lines.join('\n'), { Type: 'XObject', Subtype: 'Form', BBox: [...bbox], Resources: {} }),
  );
}
