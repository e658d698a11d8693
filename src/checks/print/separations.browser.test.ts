/*
 * Renders the plates of small test pages and compares the percent of each ink at a chosen point. A
 * table of cases covers colour spaces, overprint, pictures, forms, annotations and layers, with
 * the expected plates written as one string, so missing or additional inks fail as well. The last
 * test compares the plates of overlapping bands with those of Ghostscript, which must be available
 * to run.
 */
import { expect, test } from 'vitest';
import { runJudge } from '../../../scripts/judges/judge.ts';
import { savePdf } from '../../pdf/document.ts';
import { byteToPercent } from './composite.ts';
import { type Builders, documentWith, type Parts, spotSpace } from './print-fixture.ts';
import { renderSeparations, type SeparationPlates } from './separations.ts';

const FILL = '0 0 100 100 re f';
/**
 * A picture fills the unit square, so this matrix stretches it over the same area as `FILL`.
 */
const WHOLE = '100 0 0 100 0 0 cm';

type Make = (build: Builders) => Parts;

/** Percent by ink at a share of the page's width, to the nearest five. */
function inksAt({ inks, width, height }: SeparationPlates, across = 0.5): string {
  // Takes the middle row: a plate of 100 by 100 pixels at 0.5 gives the index 50 * 100 + 50 =
  // 5050.
  const pixel = Math.floor(height / 2) * width + Math.floor(across * width);
  // Steps of five absorb small differences in rendering: 76 becomes 75 and 78 becomes 80.
  return inks.map(({ name, tint }) => `${name} ${Math.round(byteToPercent(tint[pixel]) / 5) * 5}`).join(', ');
}

const LAB = ['Lab', { WhitePoint: [0.96, 1, 0.82] }];
const resources = {
  ColorSpace: { 'Hks 7': spotSpace('HKS 7'), None: spotSpace('None'), All: spotSpace('All'), Lab: LAB },
  ExtGState: { Keep: { OP: true, OPM: 1 }, Over: { OP: true, OPM: 0 } },
};
const usual: Make = () => ({ resources });
const withImage =
  (samples: string, entries: object): Make =>
  ({ image }) => ({ resources: { XObject: { I: image(samples, { ...entries }) } } });
/**
 * Puts 50 % cyan under 80 % of the spot colour, which overprints and so leaves the cyan. `#20` is
 * the escaped space in the resource name; the plate is named after the colourant, `HKS 7`.
 */
const GROUND = `.5 0 0 0 k ${FILL} /Keep gs /Hks#207 cs .8 scn ${FILL}`;

const CASES: [name: string, content: string, make: Make, expected: string][] = [
  ['the black that content starts in', FILL, usual, 'Schwarz 100'],
  ['gray', `.25 g ${FILL}`, usual, 'Schwarz 75'],
  ['red', `1 0 0 rg ${FILL}`, usual, 'Cyan 0, Magenta 100, Gelb 100, Schwarz 0'],
  ['an empty page', '', usual, 'Cyan 0, Magenta 0, Gelb 0, Schwarz 0'],
  ['a space selected without a colour', `1 0 0 0 k ${FILL} /DeviceCMYK cs ${FILL}`, usual, 'Cyan 0, Schwarz 100'],
  ['a colour that knocks out', `.5 0 0 0 k ${FILL} /Hks#207 cs ${FILL}`, usual, 'Cyan 0, HKS 7 100'],
  ['overprint that keeps empty components', `${GROUND} 0 1 0 0 k ${FILL}`, usual, 'Cyan 50, Magenta 100, HKS 7 80'],
  [
    'overprint that keeps only spot colours',
    `${GROUND} /Over gs 0 1 0 0 k ${FILL}`,
    usual,
    'Cyan 0, Magenta 100, HKS 7 80',
  ],
  ['the colourant None', `.5 g ${FILL} /None cs ${FILL}`, usual, 'Schwarz 50'],
  [
    'the colourant All',
    `/Hks#207 cs ${FILL} /All cs .6 scn ${FILL}`,
    usual,
    'Cyan 60, Magenta 60, Gelb 60, Schwarz 60, HKS 7 60',
  ],
  ['Lab', `/Lab cs 70 0 0 sc ${FILL}`, usual, 'Cyan 0, Magenta 0, Gelb 0, Schwarz 30'],
  [
    'a white Lab picture',
    `${WHOLE} /I Do`,
    withImage('\xff\x80\x80', { ColorSpace: LAB, Decode: [0, 100, -128, 127, -128, 127] }),
    'Cyan 0, Magenta 0, Gelb 0, Schwarz 0',
  ],
  [
    'a CMYK picture',
    `${WHOLE} /I Do`,
    withImage('\x33\x66\x99\0', { ColorSpace: 'DeviceCMYK' }),
    'Cyan 20, Magenta 40, Gelb 60, Schwarz 0',
  ],
  [
    'an indexed inline picture',
    `${WHOLE} BI /W 1 /H 1 /BPC 8 /CS [/I /CMYK 0 <33000099>] ID \0 EI`,
    usual,
    'Cyan 20, Magenta 0, Gelb 0, Schwarz 60',
  ],
  [
    'a form in the colour and overprint of its page',
    `1 0 0 0 k ${FILL} /Keep gs 0 1 0 0 k /X Do`,
    ({ form }) => ({ resources: { ...resources, XObject: { X: form(FILL) } } }),
    'Cyan 100, Magenta 100',
  ],
  [
    'a stamp that prints and one that does not',
    FILL,
    ({ form }) => {
      // A flag value of 4 means that the annotation prints. The cyan stamp has 0, so no cyan plate
      // is expected, while the printing one knocks out the black below it.
      const stamp = (F: number, color: string) => ({
        Subtype: 'Stamp',
        F,
        Rect: [0, 0, 100, 100],
        AP: { N: form(`${color} k ${FILL}`) },
      });
      return { page: { Annots: [stamp(4, '0 1 0 0'), stamp(0, '1 0 0 0')] } };
    },
    'Magenta 100, Schwarz 0',
  ],
  [
    'a field that is left to readers to draw',
    '',
    () => ({
      page: { Annots: [{ Subtype: 'Widget', FT: 'Tx', F: 4, Rect: [0, 0, 100, 100], MK: { BG: [1, 0, 0] } }] },
    }),
    'Cyan 0, Magenta 100, Gelb 100, Schwarz 0',
  ],
  [
    'a layer that is switched off',
    `/OC /L BDC ${FILL} EMC`,
    ({ object }) => {
      // An object of its own, because the page's properties and the catalog's lists must refer to
      // the same layer.
      const L = object({ Type: 'OCG' });
      return { resources: { Properties: { L } }, catalog: { OCProperties: { OCGs: [L], D: { OFF: [L] } } } };
    },
    'Schwarz 0',
  ],
];

test.each(CASES)('the plates of %s', async (_, content, make, expected) => {
  expect(inksAt(await renderSeparations(await documentWith(content, make), 1))).toBe(expected);
});

test('the plates of CMYK with a spot colour and overprint are those that Ghostscript makes', async () => {
  // Each band starts 25 further right and covers the rest of the page, so four strips remain
  // visible, with the later bands lying over the earlier ones.
  const bands = ['.2 .4 .6 .1 k', '/Hks#207 cs .7 scn', '/Keep gs 0 0 0 .5 k', '/Over gs 0 .3 0 0 k'];
  const doc = await documentWith(bands.map((color, band) => `${color} ${band * 25} 0 100 100 re f`).join('\n'), usual);
  const bytes = await savePdf(doc);
  const plates = await renderSeparations(doc, 1);
  const spot = plates.inks[4];
  // The spot colour follows the four process inks. Its 70 % covers the page from 25 rightwards and
  // survives the overprinting bands, so the mean is 0.75 * 70 = 52.5.
  expect([spot.rgb[0] > 220, spot.rgb[2] < 80, spot.share]).toEqual([true, true, expect.closeTo(0.75 * 70, 0)]);
  // Saving again must give the same bytes, which shows that rendering left the source document
  // alone.
  expect(await savePdf(doc)).toEqual(bytes);

  // At 72 dpi one pixel is one point, so each plate has 100 by 100 samples.
  const args = ['-q', '-sDEVICE=tiffsep', '-sCompression=none', '-r72', '-o', 'a.tif', 'a.pdf'];
  const { files } = await runJudge('gs', args, { 'a.pdf': bytes });
  // The colourants are listed in the order of `plates.inks`, since they are paired by index.
  // Ghostscript writes 255 for no ink, so the samples are inverted to match `tint`.
  const inks = ['Cyan', 'Magenta', 'Yellow', 'Black', 'HKS 7'].map((colorant, index) => ({
    ...plates.inks[index],
    // Uncompressed, so the samples end the file.
    tint: files[`a(${colorant}).tif`].slice(-100 * 100).map((value) => 255 - value),
  }));
  const judged = { ...plates, width: 100, height: 100, inks };
  // One point in each of the four strips. Positions are shares of the width, so plates of
  // different sizes can be compared.
  for (const across of [0.1, 0.4, 0.6, 0.9]) expect(inksAt(plates, across)).toBe(inksAt(judged, across));
});
