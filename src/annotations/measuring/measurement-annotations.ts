/** Measurements as the standard annotations by which other programs know them. `appearances/` draws them. */

import { type PDFDict, type PDFDocument, type PDFRef, PDFString } from '@cantoo/pdf-lib';
import { dictAt, dictsAt, nameAt, numberAt } from '../../pdf/objects/dict-entries.ts';
import { textOf } from '../appearances/annotation-entries.ts';
import { drawMeasurement } from '../appearances/measurement.ts';
import { annotationFields, appendAnnotation } from '../builders/annotation-fields.ts';
import { removeThread } from '../builders/change-annotation.ts';
import { listPageAnnotations } from '../builders/find-annotation.ts';
import {
  MEASURE_COLOR,
  MEASURE_KINDS,
  MEASURE_TOOLS,
  type MeasureKind,
  type Measurement,
  type MeasureScale,
  SCALE_UNITS,
  scaleOfPoint,
  toUnitLength,
} from './measuring.ts';

function measureDictionary(doc: PDFDocument, scale: MeasureScale, userUnit = 1): PDFDict {
  const { ratio, unit } = scale;
  const format = (name: string, C: number) => [
    { U: PDFString.of(name), C, D: 100, RD: PDFString.of(','), RT: PDFString.of('.') },
  ];
  return doc.context.obj({
    Type: 'Measure',
    Subtype: 'RL',
    R: PDFString.of(`1 ${unit} = ${ratio} ${unit}`),
    X: format(unit, toUnitLength(userUnit, scale)),
    D: format(unit, 1),
    A: format(`${unit}2`, 1),
  });
}

export async function addMeasurementAnnotation(
  doc: PDFDocument,
  pageIndex: number,
  { kind, points, label }: Measurement,
  scale: MeasureScale,
  author?: string,
): Promise<PDFRef> {
  const { subtype, label: subject } = MEASURE_TOOLS[kind];
  const coordinates = points.flat();
  const shape = kind === 'distance' ? { L: coordinates, Cap: true, LE: ['None', 'None'] } : { Vertices: coordinates };
  const annot = doc.context.obj({
    Type: 'Annot',
    // The drawing sets the rectangle.
    ...annotationFields(subtype, [], { color: MEASURE_COLOR, author, contents: label, subject }),
    ...shape,
    IT: `${subtype}Dimension`,
    BS: { W: 1, S: 'S' },
    CA: kind === 'area' ? 1 : undefined,
    Measure: measureDictionary(doc, scale, numberAt(doc.getPage(pageIndex).node, 'UserUnit')),
  });
  await drawMeasurement(doc, annot, doc.getPage(pageIndex));
  return appendAnnotation(doc, pageIndex, annot);
}

export interface ListedMeasurement {
  /** Counts from 0. */
  page: number;
  /** Among the annotations of its page. */
  index: number;
  kind: MeasureKind;
  label: string;
  /** Undefined where the annotation doesn't say it, or in a unit that isn't offered here. */
  scale?: MeasureScale;
}

/** Of a measurement. Other programs may write the first length in one unit and the results in another. */
function readScale(annot: PDFDict, userUnit = 1): MeasureScale | undefined {
  const [format] = dictsAt(dictAt(annot, 'Measure') ?? annot, 'X');
  const [length, name] = [numberAt(format, 'C'), textOf(format, 'U')];
  const unit = SCALE_UNITS.find((known) => known === name);
  return length && unit ? scaleOfPoint(length / userUnit, unit) : undefined;
}

export function listMeasurements(doc: PDFDocument): ListedMeasurement[] {
  return doc.getPageIndices().flatMap((page) =>
    listPageAnnotations(doc, page).flatMap(({ dict }, index) => {
      const kind = MEASURE_KINDS.get(nameAt(dict, 'IT'));
      if (!kind) return [];
      const scale = readScale(dict, numberAt(doc.getPage(page).node, 'UserUnit'));
      return [{ page, index, kind, label: textOf(dict, 'Contents'), scale }];
    }),
  );
}

/** Those whose scale counts on a page: its own, as each sheet of a set of plans can have another, or else all. */
export function measuredNear(measured: readonly ListedMeasurement[], pageIndex: number): readonly ListedMeasurement[] {
  const onPage = measured.filter(({ page, scale }) => scale && page === pageIndex);
  return onPage.length > 0 ? onPage : measured;
}

/** Fails when another annotation has taken its position since it was listed. */
export function removeMeasurement(doc: PDFDocument, { page, index, kind, label }: ListedMeasurement): void {
  const annot = listPageAnnotations(doc, page)[index]?.dict;
  if (!annot || MEASURE_KINDS.get(nameAt(annot, 'IT')) !== kind || textOf(annot, 'Contents') !== label) {
    throw new Error('Die Messung ist nicht mehr an ihrer Stelle.');
  }
  removeThread(doc, page, annot);
}
