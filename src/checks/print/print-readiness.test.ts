/*
 * Builds tiny PDF pages from content written by hand, runs the whole print check on them and
 * compares verdict and German wording with what a table expects. Most cases differ only in their
 * operators and in the resources that a small helper supplies. Separate tests cover forms nested
 * so deeply that drawing each one would never end, the wording of page lists, and the green mark
 * for too much ink. The last two call their functions directly and need no document.
 */
import { expect, test } from 'vitest';
import { pageListText } from '../../formats/list-text.ts';
import { compositePlates } from './composite.ts';
import { type Builders, documentWith, helvetica, type Parts, spotSpace } from './print-fixture.ts';
import { checkPrintReadiness } from './print-readiness.ts';

/**
 * Paints in whatever fill colour is current, so a case sets its colour just before; `LINE` does
 * the same for strokes.
 */
const FILL = '0 0 9 9 re f';
const LINE = '0 0 m 9 9 l S';

type Make = (build: Builders) => Parts;

/**
 * The form has no resources of its own unless `entries` adds them, so names in it are looked up on
 * the page. Content with `/X Do` therefore makes the form draw itself, which the scan must
 * survive.
 */
const forms =
  (content: string, entries = {}): Make =>
  ({ form }) => ({ resources: { XObject: { X: form(content, entries) } } });
/**
 * Puts one colour space under the name S, to be selected by `/S cs` or merely to lie there unused.
 */
const spaces =
  (S: unknown[]): Make =>
  () => ({ resources: { ColorSpace: { S: S as string[] } } });
const picture =
  (Width: number, Height: number): Make =>
  ({ image, form }) => ({
    resources: {
      XObject: { I: image('', { Width, Height, ColorSpace: 'DeviceCMYK' }), X: form('144 0 0 144 0 0 cm /I Do') },
    },
  });
/**
 * The trim box leaves 10 points on each side. A bleed box from 2 reaches 8 points beyond it and is
 * too little; one from 1.5 reaches 8.5 and passes.
 */
const boxes =
  (BleedBox: number[]): Make =>
  () => ({ page: { TrimBox: [10, 10, 90, 90], BleedBox } });

/**
 * Each row gives the finding's id, the page content, the extras if needed, and a part of "verdict
 * detail". An id may appear in many rows, as each row gets a document of its own.
 */
const CASES: [id: string, content: string, make: Make | undefined, expected: string][] = [
  ['inks', `0 0 0 0 k ${FILL} 1 g ${FILL}`, undefined, 'ok Die Seite: nur Papierweiß.'],
  ['inks', `q 1 0 0 rg ${FILL} Q ${FILL}`, undefined, 'ok Die Seite: Schwarz, RGB (wird umgerechnet).'],
  ['inks', '0 1 0 0 K 3 Tr (recognised) Tj 1 Tr (outlined) Tj', undefined, 'ok Die Seite: Magenta.'],
  ['inks', `/S cs ${FILL} 0 0 1 0 K ${LINE}`, spaces(spotSpace('HKS 7')), 'ok Die Seite: Gelb, HKS 7.'],
  [
    'inks',
    `/S cs 1 0 1 scn ${FILL}`,
    spaces(['DeviceN', ['None', 'Cyan', 'Black'], 'DeviceCMYK', {}]),
    'ok Die Seite: Schwarz.',
  ],
  ['inks', '0 1 0 0 k /X Do 1 0 0 0 k /X Do', forms(`${FILL} /X Do`), 'ok Die Seite: Cyan, Magenta.'],
  [
    'inks',
    `/Pattern cs /P scn ${FILL}`,
    () => ({ resources: { Pattern: { P: { Shading: { ColorSpace: spotSpace('Gold') } } } } }),
    'ok Die Seite: Gold.',
  ],
  ['tac', `1 0 0 1 k ${FILL} 0 1 1 0 K ${LINE} /I Do`, picture(1, 1), 'ok Höchstens 200 % Farbe'],
  ['tac', '1 1 1 .4 k (a) Tj', undefined, 'warn Bis 340 % Farbe in Flächen und Text auf Seite 1.'],
  ['fonts', '/F 12 Tf', () => ({ resources: { Font: { F: helvetica() } } }), 'ok Alle Schriften'],
  [
    'fonts',
    '/F 12 Tf (a) Tj',
    () => ({ resources: { Font: { F: helvetica() } } }),
    'fail Nicht eingebettet: Helvetica.',
  ],
  [
    'resolution',
    '72 0 0 72 0 0 cm /I Do /I Do',
    picture(140, 300),
    'fail Bilder mit weniger als 150 ppi auf Seite 1, das niedrigste mit 140 ppi.',
  ],
  ['resolution', '72 0 0 72 0 0 cm /I Do', picture(249, 249), 'warn Bilder unter 250 ppi auf Seite 1.'],
  ['resolution', '.5 0 0 .5 0 0 cm /X Do /X Do', picture(300, 300), 'ok Alle 2 Bilder'],
  ['resolution', '.5 0 0 .5 0 0 cm /X Do', picture(72, 72), 'das niedrigste mit 72 ppi'],
  ['hairlines', `q .1 w Q ${LINE} .1 w 10 0 0 10 0 0 cm ${LINE}`, undefined, 'ok Keine Linien'],
  ['hairlines', '/X Do .1 0 0 .1 0 0 cm /X Do /X Do', forms(LINE), 'warn 2 Linien'],
  ['colors', '0 0 0 1 k /X Do', forms('1 0 0 RG'), 'warn Enthält RGB-Farben neben CMYK.'],
  ['colors', '', () => ({ resources: { ColorSpace: { DefaultRGB: ['CalRGB', {}] } } }), 'ok Nur Graustufen.'],
  ['spots', '', spaces(spotSpace('HKS 7')), 'warn HKS 7. Mit der Druckerei'],
  ['transparency', '', () => ({ resources: { ExtGState: { G: { ca: 0.18 } } } }), 'warn Enthält Transparenz.'],
  ['overprint', '/G gs', () => ({ resources: { ExtGState: { G: { op: true } } } }), 'warn Überdrucken auf Seite 1.'],
  ['trim', '', undefined, 'warn Kein Endformat (TrimBox) auf Seite 1.'],
  ['bleed', '', boxes([2, 2, 98, 98]), 'warn Kein Anschnitt'],
  ['bleed', '', boxes([1.5, 1.5, 98.5, 98.5]), 'ok Alle Seiten'],
  [
    'annotations',
    '',
    () => ({ page: { Annots: [{ Subtype: 'Link' }, { Subtype: 'Widget' }] } }),
    'warn 1 Kommentare oder Felder.',
  ],
  [
    'pdfx',
    '',
    () => ({ catalog: { OutputIntents: [{ S: 'GTS_PDFX' }] } }),
    'fail Die Ausgabebedingung hat keine Kennung. Das Farbprofil',
  ],
];

test.each(CASES)('%s of "%s" (%#)', async (id, content, make, expected) => {
  const item = (await checkPrintReadiness(await documentWith(content, make))).find((found) => found.id === id);
  // If no finding has the id, the text becomes "undefined undefined" and the comparison fails with
  // a readable message.
  expect(`${item?.verdict} ${item?.detail}`).toContain(expected);
});

// Ten levels of ten drawings make 10^10 lines. At equal scale each form is scanned once and its
// count multiplied, so the number is exact. Random scales almost never meet a kept state, so the
// limit on scans has to end the work and only the word is checked.
test.each([
  ['alike', () => 1, '10000000000 Linien'],
  ['in ever new sizes', Math.random, 'Linien'],
])('ten forms that each draw the next ten times %s come to an end', async (_, scale, expected) => {
  const doc = await documentWith('/X Do', ({ form }) => {
    // Width 0 stays a hairline at every scale, so the random sizes can't change what counts.
    let X = form(`0 w ${LINE}`);
    const drawTenTimes = () =>
      Array.from({ length: 10 }, () => `q ${scale().toFixed(4)} 0 0 1 0 0 cm /X Do Q`).join(' ');
    // Each round wraps the form before it and carries it in its own resources under the same name
    // X, so `/X Do` always means the next level down.
    for (let level = 0; level < 10; level++) X = form(drawTenTimes(), { Resources: { XObject: { X } } });
    return { resources: { XObject: { X } } };
  });
  expect((await checkPrintReadiness(doc)).find(({ id }) => id === 'hairlines')?.detail).toContain(expected);
});

// Covers a repeated page, pages out of order, and a seventh page that is replaced by "und
// weitere".
test('pages are named once, in order, and six at most', () => {
  expect(
    [
      [3, 3],
      [3, 1, 3],
      [1, 2, 3, 4, 5, 6, 7],
    ].map(pageListText),
  ).toEqual(['Seite 3', 'Seiten 1, 3', 'Seiten 1, 2, 3, 4, 5, 6 und weitere']);
});

test('the green mark begins above the limit and ignores hidden inks', () => {
  // Three inks at full tint add up to 300 percent on a single pixel.
  const inks = ['a', 'b', 'c'].map((name) => ({
    name,
    rgb: [255, 128, 0] as const,
    tint: Uint8Array.of(255),
    share: 100,
  }));
  // A string makes a set of its letters, which are the ink names: "ab" hides a and b and leaves c.
  const pixel = (hidden: string, limit?: number) => [
    ...compositePlates({ width: 1, height: 1, inks, converted: false }, new Set(hidden), limit),
  ];
  // At 300 the sum equals the limit and stays unmarked; at 290 it is green. Unmarked inks
  // multiply: three times 128/255 leaves 255 × 0.126 = 32 of green. With a and b hidden the sum is
  // 100, not above 100, and with all hidden the paper is white.
  expect([pixel('', 300), pixel('', 290), pixel('ab', 100), pixel('abc', 100)]).toEqual([
    [255, 32, 0, 255],
    [0, 230, 118, 255],
    [255, 128, 0, 255],
    [255, 255, 255, 255],
  ]);
});
