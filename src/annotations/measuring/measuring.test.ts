/*
 * Checks the arithmetic of measuring by worked numbers, and the annotations by writing them into
 * blank PDFs and listing them again. All geometry comes from one square, whose first two corners
 * also serve as the distance. Scales make the round trip through the measure dictionary, so they
 * are compared with `closeTo` and not exactly. The last test also has Poppler read the labels from
 * the changed file.
 */
import { expect, test } from 'vitest';
import { changeSoundly } from '../../../scripts/judges/changed-document.ts';
import { popplerText } from '../../../scripts/judges/pdf-judges.ts';
import { loadPdf } from '../../pdf/document.ts';
import { pointsOf, setEntries } from '../appearances/annotation-entries.ts';
import { listPageAnnotations } from '../builders/find-annotation.ts';
import { blankPages } from '../comment-fixture.ts';
import {
  addMeasurementAnnotation,
  listMeasurements,
  measuredNear,
  removeMeasurement,
} from './measurement-annotations.ts';
import {
  calibratedScale,
  DEFAULT_SCALE,
  formatScale,
  measure,
  otherRatios,
  parseLength,
  parseRatio,
} from './measuring.ts';

/**
 * Sides of 100 points: the open path is 300 points long, the area 10,000 square points.
 */
const SQUARE = pointsOf([50, 50, 150, 50, 150, 150, 50, 150]);

test('scales are calibrated, typed and applied to the open path', () => {
  // 100 points are 35.28 mm on paper, and 5400 mm / 35.28 mm is 153.07.
  expect(formatScale(calibratedScale(100, 5.4, 'm'))).toBe('1 : 153,07');
  expect(['1.000', '12,5', '0', 'x', ''].map(parseRatio)).toEqual([1000, 12.5, undefined, undefined, undefined]);
  // Unlike a ratio, a length may have decimals after grouped thousands.
  expect(['1.000', '1.234,5', '5,40', '-1', ''].map(parseLength)).toEqual([1000, 1234.5, 5.4, undefined, undefined]);
  // 300 points are 105.83 mm, times 100 is 1058.33 cm. Joining the path to its start would give
  // 1.411,11 cm.
  expect(measure('perimeter', SQUARE, { ratio: 100, unit: 'cm' }).label).toBe('1.058,33 cm');
});

test('a document says by which scale it was measured, unless that is the one that is set', async () => {
  const scale = { ratio: 50, unit: 'm' } as const;
  const doc = await loadPdf(await blankPages(0));
  // With two points to a unit, the written factor is doubled. If reading didn't divide by the user
  // unit again, the ratio would come back as 100.
  setEntries(doc.getPage(0).node, { UserUnit: 2 });
  await addMeasurementAnnotation(doc, 0, measure('distance', SQUARE.slice(0, 2), scale, 2), scale);
  const measured = listMeasurements(doc).map((measurement) => measurement.scale);
  expect(measured).toEqual([{ ratio: expect.closeTo(50), unit: 'm' }]);
  // The repeated ratio is named once, and the measurement without a scale is passed over.
  expect(otherRatios([...measured, ...measured, undefined], DEFAULT_SCALE)).toEqual([expect.closeTo(50)]);
  // 50 / 49.9 is off by 0.2 %, within the tolerance. The differing unit doesn't matter.
  expect(otherRatios(measured, { ratio: 49.9, unit: 'cm' })).toEqual([]);
});

test('each sheet of a set of plans is measured by its own scale', async () => {
  const doc = await loadPdf(await blankPages());
  for (const [page, ratio] of [50, 100].entries()) {
    const scale = { ratio, unit: 'm' } as const;
    await addMeasurementAnnotation(doc, page, measure('distance', SQUARE.slice(0, 2), scale), scale);
  }
  const warnedOf = (page: number) =>
    otherRatios(
      measuredNear(listMeasurements(doc), page).map(({ scale }) => scale),
      DEFAULT_SCALE,
    );
  // Page 0 has only 50, page 1 agrees with the default of 100. Page 2 has no measurements, so all
  // count, and the 100 among them silences the note.
  expect([0, 1, 2].map(warnedOf)).toEqual([[expect.closeTo(50)], [], []]);
});

test('a measurement is a standard annotation whose label other programs show', async () => {
  const { bytes, doc } = await changeSoundly(
    await blankPages(90),
    async (doc) => {
      await addMeasurementAnnotation(doc, 0, measure('distance', SQUARE.slice(0, 2), DEFAULT_SCALE), DEFAULT_SCALE);
      await addMeasurementAnnotation(doc, 0, measure('area', SQUARE, DEFAULT_SCALE), DEFAULT_SCALE);
    },
    { pages: [0] },
  );
  // One point is 0.35278 mm, at 1 : 100 thus 0.035278 m.
  expect(String(listPageAnnotations(doc, 0)[0].dict)).toMatch(/\/R \(1 m = 100 m\).*\/C 0\.03527/s);
  const [distance, area] = listMeasurements(doc);
  expect([distance.label, area.label]).toEqual(['3,53 m', '12,45 m²']);
  removeMeasurement(doc, distance);
  // The area has moved up to index 0, so the old entry meets another kind there and is refused.
  expect(() => removeMeasurement(doc, distance)).toThrow('nicht mehr');
  expect(listMeasurements(doc)).toEqual([{ ...area, index: 0 }]);
  expect(await popplerText(bytes)).toContain('12,45 m²');
});
