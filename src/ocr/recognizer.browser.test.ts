/*
 * Makes scans whose text and places are known, has them read, and compares the words with what was
 * printed. Many tests go from `scannedPdf` through one shared recognizer, and some write the words
 * into the PDF and read them back from there. Others start a worker of their own and hand a single
 * step a picture with lines, which the step changes in place. The shared recognizer is ended after
 * the last test, and spies are taken back after each, so a replaced `fetch` doesn't reach the next
 * one.
 */
import { afterAll, afterEach, expect, test, vi } from 'vitest';
import { runJudge } from '../../scripts/judges/judge.ts';
import { popplerText } from '../../scripts/judges/pdf-judges.ts';
import { stampHeaderFooter } from '../editing/marks/page-marks.ts';
import { createPdf, loadPdf, savePdf } from '../pdf/document.ts';
import { openRenderDocument } from '../pdf/render-document.ts';
import { checkFigures } from './figures/figures.ts';
import { readSingleDigits } from './figures/single-digits.ts';
import { createOcrWorker, type OcrWorker } from './ocr-worker.ts';
import { findLetters } from './picture/pale-ink.ts';
import { Recognizer } from './recognizer.ts';
import { uncertainWords } from './review/review.ts';
import { SCAN, scannedPdf } from './scan-fixture.ts';
import { addOcrTextLayers } from './text-layer.ts';
import { readLightLetters, readPassedOver } from './words/passed-over.ts';
import { type OcrPageResult, unreadNotice } from './words/words.ts';

/**
 * Three words in each line, so a page of them has six, the number some tests below expect. Each
 * line also has one ü, which another test spoils.
 */
const lines = ['Kündigung zum Monatsende', 'mit freundlichen Grüßen'];
/**
 * Shared by the tests that need German only. Tests with other languages make their own.
 */
const recognizer = new Recognizer(['deu']);
afterAll(() => recognizer.terminate());
afterEach(() => vi.restoreAllMocks());

/**
 * Writes the results into a PDF opened afresh from the bytes, which must open without a password.
 */
async function withLayer(bytes: Uint8Array, results: OcrPageResult[]) {
  const doc = await loadPdf(bytes);
  await addOcrTextLayers(doc, results);
  return savePdf(doc);
}

// The second run covers only pages 1 and 2, so the loop compares replaced layers and first ones by
// the same measure.
test('words lie where they are seen however the page is turned, and a second run replaces the first', async () => {
  const scan = await scannedPdf(([0, 90, 180, 270] as const).map((rotate) => ({ lines, rotate })));
  const once = await withLayer(scan, await recognizer.recognize(scan));
  // Pages with a text layer are passed over unless `includeText` asks for them.
  expect(await recognizer.recognize(once)).toEqual([]);
  const twice = await withLayer(once, await recognizer.recognize(once, { includeText: true, pageNumbers: [1, 2] }));
  const proxy = await openRenderDocument(twice);
  for (let pageNumber = 1; pageNumber <= 4; pageNumber++) {
    const page = await proxy.getPage(pageNumber);
    const items = (await page.getTextContent()).items.filter((item) => 'str' in item);
    // Compares words and their order, not the blanks. A first layer left in place would show its
    // words twice.
    expect(items.flatMap(({ str }) => str.match(/\S+/g) ?? []).join(' ')).toBe(lines.join(' '));
    // The first two numbers of the matrix give the direction in which the text runs, the last two
    // its start.
    const [a, b, , , x, y] = items[0].transform;
    const viewport = page.getViewport({ scale: 1 });
    // Takes the start and a point further along the text into the page as it is seen. There the
    // text has to run to the right and stay level, whatever the rotation.
    const [start, next] = [viewport.convertToViewportPoint(x, y), viewport.convertToViewportPoint(x + a, y + b)];
    expect(Math.hypot(start[0] - SCAN.left, start[1] - SCAN.top)).toBeLessThan(3);
    expect(next[0]).toBeGreaterThan(start[0]);
    expect(next[1]).toBeCloseTo(start[1]);
  }
  await proxy.loadingTask.destroy();
});

// Cropping moves the corner of the visible part to 20, 30. Places counted from that corner would
// be about 36 points off, far more than the 3 allowed.
test('an encrypted, cropped scan gets its words in its own coordinates', async () => {
  const cropped = await loadPdf(await scannedPdf([{ lines }]));
  cropped.getPage(0).setCropBox(20, 30, 350, 150);
  const args = ['--encrypt', 'geheim', 'geheim', '256', '--', 'a.pdf', 'b.pdf'];
  const bytes = (await runJudge('qpdf', args, { 'a.pdf': await savePdf(cropped) })).files['b.pdf'];
  const results = await recognizer.recognize(bytes, { password: 'geheim' });
  const [{ x0, baseline }] = results[0].words;
  // The baseline is counted from the bottom of the page and `SCAN.top` from its top, hence the
  // difference.
  expect(Math.hypot(x0 - SCAN.left, baseline - (SCAN.height - SCAN.top))).toBeLessThan(3);
  expect(await addOcrTextLayers(await loadPdf(bytes, 'geheim'), results)).toEqual({ words: 6, pages: 1 });
});

/**
 * The words in the order of the results, one blank between them, so that a word in two parts or in
 * the wrong place shows.
 */
const textOf = (results: OcrPageResult[]) => results.flatMap(({ words }) => words.map(({ text }) => text)).join(' ');

// The order of the words isn't compared here, only how many are known ones and where the first one
// lies.
test('a page that lay askew is read whole, and its words lie where they are seen', async () => {
  const text = 'Der Mieter übernimmt die laufenden Reparaturen der Räume und die Pflege der Böden.'.split(' ');
  const page = { width: 500, height: 500, left: 40, top: 60, size: 11 };
  // The sentence has 13 words, so a paragraph has 13 + 13 + 9 = 35 and five of them have 175. More
  // than 157.5 of them must be read, thus 158.
  const paragraph = [text.join(' '), text.toReversed().join(' '), text.slice(4).join(' '), ''];
  const scan = await scannedPdf([{ lines: Array(5).fill(paragraph).flat(), slant: 4 }], page);
  const [{ words }] = await recognizer.recognize(scan);
  expect(words.filter(({ text: word }) => text.includes(word)).length).toBeGreaterThan(0.9 * 5 * (3 * text.length - 4));
  // A 45th of a half turn is 4 degrees, the slant of the scan.
  const [cos, sin] = [Math.cos(Math.PI / 45), Math.sin(Math.PI / 45)];
  const [right, down] = [page.left - 250, page.top - 250];
  // Turns the start of the text around the middle of the page, 250, 250. From 40, 60 it comes to
  // about 53.8, 45.8, counted from the top.
  const [x, y] = [250 + right * cos - down * sin, 250 + right * sin + down * cos];
  expect(Math.hypot(words[0].x0 - x, 500 - words[0].baseline - y)).toBeLessThan(3);
});

// Read row by row, the first line on the left would run on into the first one on the right. The
// expected text has the whole left column before the right one.
test('a few lines in columns below a wide one are read column by column', async () => {
  const wide = 'Wenn nicht anders verordnet, morgens und abends eine Tablette mit einem Glas Wasser einnehmen.';
  const left = ['Der Verein plant nach den Ferien ein', 'buntes Fest auf der Wiese und sucht', 'dafür noch Helfer.'];
  const right = ['Die Apotheke prüft bis Ende Mai alle', 'alten Rezepte, damit jeder Patient', 'seine Tropfen erhält.'];
  const page = { width: 500, height: 200, left: 40, top: 60, size: 10 };
  // The tab puts both columns in one row of the scan.
  const rows = left.map((text, index) => `${text}\t${right[index]}`);
  const results = await recognizer.recognize(await scannedPdf([{ lines: [wide, '', ...rows] }], page));
  expect(textOf(results)).toBe([wide, ...left, ...right].join(' '));
});

// The words from the back must not be read, nor may they count as print left unread: the sheet is
// not partly illegible.
test('print on the back that shines through a thin sheet is no text of the sheet', async () => {
  const behind = ['Urkunde über 7.350 Anteile', 'ausgestellt am 13.09.2025', 'Sabine Ludemann, Vorsitz'];
  const [{ words, isPartlyIllegible }] = await recognizer.recognize(await scannedPdf([{ lines, behind }]));
  expect(words.map(({ text }) => text).join(' ')).toBe(lines.join(' '));
  expect(isPartlyIllegible).toBe(false);
});

// Scales the page with its picture, to 125 by 75 points or 2000 by 1200, so the print is far
// smaller or larger in points than usual.
test.each([0.25, 4])(
  'a sheet whose page is %s times as large is read whole, and its words lie where they are seen',
  async (factor) => {
    const sheet = { width: 500, height: 300, left: 40, top: 60, size: 11 };
    const text = [
      'Der Mieter übernimmt die laufenden Reparaturen der Räume',
      'und zahlt dafür 1.284,57 € bis zum 30.09.2026.',
    ];
    const scan = await loadPdf(await scannedPdf([{ lines: [...text, ...text, ...text] }], sheet));
    scan.getPage(0).scale(factor, factor);
    const results = await recognizer.recognize(await savePdf(scan));
    expect(textOf(results)).toBe([...text, ...text, ...text].join(' '));
    const [{ x0, baseline, size }] = results[0].words;
    // Dividing by the factor brings the place back to the unscaled sheet, so one tolerance serves
    // both sizes.
    expect(Math.hypot(x0 / factor - sheet.left, baseline / factor - (sheet.height - sheet.top))).toBeLessThan(3);
    // The size is only estimated from the print: between 7 and 15 will do for 11.
    expect(Math.abs(size / factor - sheet.size)).toBeLessThan(4);
  },
);

// Covers pale ink alone, pale ink next to black, and black ink on coloured paper. Where both inks
// are on a page, the black line is expected first.
test('pale letters are read too, also beside black ones and on coloured paper', async () => {
  const scan = await scannedPdf([
    { lines, ink: 'orange' },
    { lines, ink: 'gold' },
    { lines: ['Sehr geehrte Frau Weiß'], more: { lines, ink: 'orange' } },
    { lines, paper: 'yellow' },
    { lines: ['Sehr geehrte Frau Weiß'], more: { lines, ink: '#c4c4c4' } },
  ]);
  const results = await recognizer.recognize(scan);
  const text = lines.join(' ');
  // One text for each page, so a failure shows which ink or paper it was.
  expect(results.map((page) => textOf([page]))).toEqual([
    text,
    text,
    `Sehr geehrte Frau Weiß ${text}`,
    text,
    `Sehr geehrte Frau Weiß ${text}`,
  ]);
});

// Both pages show the same twenty lines, the second one slanted by 2 degrees, and are held to the
// same text. Any speck read as a sign would make it differ.
test('a photo with a shadow full of specks is read whole, also when the sheet lay askew', async () => {
  const page = { width: 420, height: 560, left: 40, top: 60, size: 12 };
  const text = ['Vollmilch 1,19', 'Butter mild 2,29', 'Tomaten Rispe 1,88', 'Kaffee gemahlen 8,49', 'Summe 13,85'];
  const shaded = { lines: [...text, ...text, ...text, ...text], isShaded: true };
  const scan = await scannedPdf([shaded, { ...shaded, slant: 2 }], page);
  const results = await recognizer.recognize(scan);
  expect(results.map((result) => textOf([result]))).toEqual(Array(2).fill(shaded.lines.join(' ')));
});

// The blank in the name is a free box and has to part two words, while the 22 signs of the account
// number must stay one word.
test('letters in boxes of their own are words, which a free box parts', async () => {
  const page = { width: 420, height: 200, left: 20, top: 60, size: 12 };
  const text = ['GÖTZ KRÜGER', 'DE02120300000000202051', '1284,57 EUR'];
  const scan = await scannedPdf([{ lines: text.flatMap((line) => [line, '']), box: 16 }], page);
  expect(textOf(await recognizer.recognize(scan))).toBe(text.join(' '));
});

// The comparison is exact: a raised 2 read as a plain one, or a µ read as a u, fails.
test('squares, cubes and a millionth keep their signs', async () => {
  const text = [
    'Estrich 12,4 m² und Kies 35 m³,',
    'Brennwert 11 kWh/m³ auf 78 m²',
    'Ferritin 17 µg/l und 92 µmol/l',
    'Peptid 40 pg/ml',
    'L-Thyroxin 75 µg morgens um acht',
  ];
  expect(textOf(await recognizer.recognize(await scannedPdf([{ lines: text }])))).toBe(text.join(' '));
});

// The text has to match exactly, so a piece of a line read as a sign fails as much as a word that
// is lost.
test('a table with lines around its cells is read whole', async () => {
  const rows = ['Wartung Heizung 137,00', 'Anfahrt Leipzig 45,00', 'Dichtung Pumpe 51,60', 'Montage Ventil 142,50'];
  const page = { width: 500, height: 300, left: 40, top: 60, size: 11 };
  const scan = await scannedPdf([{ lines: [...rows, ...rows], column: 120 }], page);
  expect(textOf(await recognizer.recognize(scan))).toBe([...rows, ...rows].join(' '));
});

// Allows a few wrong figures in such small print, but none that the review would not show.
test('small figures between the lines of a table keep their commas, or are offered for review', async () => {
  const row = ['3,1', '7,4', '0,8', '1,7', '12,5', '5,3', '1,3', '2,1', '38,6'];
  const page = { width: 400, height: 300, left: 40, top: 60, size: 6.5 };
  const scan = await scannedPdf([{ lines: Array(12).fill(row.join(' ')), column: 20 }], page);
  const results = await recognizer.recognize(scan);
  const doubtful = uncertainWords(results).map(({ word }) => word);
  // Finds the right figure by its place: word 22 has 22 % 9 = 4 and must be 12,5. This holds only
  // if no figure is lost or added, so the count of 108 is checked before the result is used.
  const wrong = results[0].words.filter(({ text }, index) => text !== row[index % row.length]);
  expect(results[0].words).toHaveLength(12 * row.length);
  // Compares the word objects themselves, not their texts, so a doubtful 1,7 doesn't excuse a
  // wrong one elsewhere.
  expect(wrong.filter((word) => !doubtful.includes(word))).toEqual([]);
  expect(wrong.length).toBeLessThan(5);
});

// The speck is 2 pixels wide and 4 high, and its box fits it exactly. The step has to come to an
// end without an error and keep the word.
test('a speck taken for a figure does not end the recognition', async () => {
  const image = { width: 100, height: 100, data: new Uint8Array(100 * 100).fill(255) };
  for (let y = 50; y < 54; y++) image.data.fill(0, y * 100 + 50, y * 100 + 52);
  const bbox = { x0: 50, y0: 50, x1: 52, y1: 54 };
  const life = new AbortController();
  const worker = await createOcrWorker(['deu'], undefined, life.signal);
  const words = [{ text: '1', confidence: 20, bbox }];
  // The worker ends with its signal, also if the step fails.
  await checkFigures(worker, image, [{ baseline: bbox, bbox, words }]).finally(() => life.abort());
  expect(words).toHaveLength(1);
});

/** What the engine read on the left of a receipt, with the rest as it passed it over. */
function readInPart(names: readonly string[], rest: readonly (readonly [text: string, x: number, y: number])[]) {
  // Starts out white and is filled from the canvas once everything is drawn.
  const image = { width: 900, height: 500, data: new Uint8Array(900 * 500).fill(255) };
  const canvas = new OffscreenCanvas(image.width, image.height);
  const context = canvas.getContext('2d')!;
  context.fillStyle = 'white';
  context.fillRect(0, 0, image.width, image.height);
  context.fillStyle = 'black';
  context.font = '40px sans-serif';
  const lines = names.map((text, row) => {
    const [x0, y] = [150, 100 + row * 100];
    context.fillText(text, x0, y);
    // From 32 pixels above the baseline to 10 below it. The first row, with its baseline at 100,
    // gets a box from 68 to 110.
    const bbox = { x0, y0: y - 32, x1: x0 + Math.ceil(context.measureText(text).width), y1: y + 10 };
    return { baseline: { ...bbox, y0: y, y1: y }, bbox, words: [{ text, confidence: 95, bbox }] };
  });
  // Drawn into the picture but not put into `lines`, so the step under test has to find it.
  for (const place of rest) context.fillText(...place);
  const { data } = context.getImageData(0, 0, image.width, image.height);
  // The canvas has four bytes for each pixel. Red serves as the gray, as the picture is drawn in
  // black on white: pixel 10 comes from byte 40.
  for (let at = 0; at < image.data.length; at++) image.data[at] = data[4 * at];
  // Gives the step a worker of its own and ends it in any case. The step changes `lines` in place,
  // so the texts are taken from there afterwards.
  const textsAfter = async (read: (worker: OcrWorker) => Promise<void>) => {
    const life = new AbortController();
    await read(await createOcrWorker(['deu'], undefined, life.signal)).finally(() => life.abort());
    return lines.map(({ words }) => words.map(({ text }) => text).join(' '));
  };
  // 300 pixels to the inch are about 4.17 to the point, which makes the 40 pixel font 9.6 points
  // high.
  return { image, lines, found: findLetters(image, 300 / 72), textsAfter };
}

// The two prices share a baseline with a name and must join its line. Nothing was read at 300, so
// the sum becomes a line of its own.
test('what the engine passes over, such as the prices on a receipt, is read by itself', async () => {
  const prices = [['2,85', 700, 100] as const, ['4,29', 700, 200] as const, ['Summe', 700, 300] as const];
  const { image, lines, found, textsAfter } = readInPart(['Roggenbrot', 'Butter'], prices);
  const texts = await textsAfter((worker) => readPassedOver(worker, image, lines, found.letters));
  expect(texts).toEqual(['Roggenbrot 2,85', 'Butter 4,29', 'Summe']);
});

// Digits at 50 lie left of the names, which start at 150, and those at 700 lie right of them, so
// they must be put in before and after. The box at 800 must add nothing.
test('single digits below each other are read, and boxes to tick are none', async () => {
  const digits = [1, 2, 3].map((digit) => [String(digit), 50, 100 * digit] as const);
  const more = [...digits, ['7', 700, 100] as const, ['4', 700, 200] as const, ['☐', 800, 100] as const];
  const { image, lines, found, textsAfter } = readInPart(['Montage', 'Anfahrt', 'Filter'], more);
  // Hands over the single signs only, not the letters in rows.
  const texts = await textsAfter((worker) => readSingleDigits(worker, image, lines, found.single));
  expect(texts).toEqual(['1 Montage 7', '2 Anfahrt 4', '3 Filter']);
});

// White letters on a dark ground, with a wrong word that lies over the middle of the name. The
// whole name has to take its place, not stand beside it.
test('the name on an X-ray is read, in place of what the engine made of it by chance', async () => {
  const [width, height] = [900, 700];
  const context = new OffscreenCanvas(width, height).getContext('2d')!;
  // The film is brightest in its middle and nearly black from 330 pixels outwards. The name starts
  // about 573 pixels from the middle, on the dark part.
  const film = context.createRadialGradient(450, 450, 50, 450, 450, 330);
  for (const [at, gray] of ['#ccc', '#666', '#080808'].entries()) film.addColorStop(at / 2, gray);
  context.fillStyle = film;
  context.fillRect(0, 0, width, height);
  context.fillStyle = 'white';
  context.font = '36px sans-serif';
  context.fillText('SCHÖNFELD ANNA', 30, 60);
  const { data } = context.getImageData(0, 0, width, height);
  // Takes the red of each pixel as its gray, which is right here as the colours drawn are grays.
  const image = { width, height, data: Uint8Array.from({ length: width * height }, (_, at) => data[4 * at]) };
  // Covers the name only from 90 to 250, though it starts at 30.
  const bbox = { x0: 90, y0: 30, x1: 250, y1: 64 };
  const lines = [{ baseline: bbox, bbox, words: [{ text: 'ÖNFEL', confidence: 75, bbox }] }];
  const life = new AbortController();
  const worker = await createOcrWorker(['deu'], undefined, life.signal);
  await readLightLetters(worker, image, lines, 300 / 72).finally(() => life.abort());
  expect(lines.map(({ words }) => words.map(({ text }) => text).join(' '))).toEqual(['SCHÖNFELD ANNA']);
});

// Reads the words back from the finished PDF, so the text layer too must keep letters of both
// scripts.
test('Greek and Bulgarian are read beside other languages, and can be found again', async () => {
  const foreign = ['μισθωτής ημέρα σύμβαση', 'Договорът влиза днес'];
  const scan = await scannedPdf(foreign.map((line) => ({ lines: [line] })));
  const many = new Recognizer(['deu', 'ita', 'ell', 'bul']);
  // This recognizer isn't the shared one, so the test ends it itself, also after a failure.
  const results = await many.recognize(scan).finally(() => many.terminate());
  expect((await popplerText(await withLayer(scan, results))).match(/\S+/g)).toEqual(foreign.join(' ').split(' '));
});

// Holds the limit from both sides: the page with 20 letters is read, the one with 21 is passed
// over as having text.
test('twenty letters are no text yet, twenty-one are', async () => {
  const doc = await createPdf();
  for (const count of [20, 21]) doc.addPage([200, 50]).drawText('x'.repeat(count), { x: 5, y: 20, size: 10 });
  expect((await recognizer.recognize(await savePdf(doc))).map(({ page }) => page)).toEqual([1]);
});

// The words of the footer alone have 25 letters, more than the 20 that still count as no text. The
// page is read all the same, so the footer must not count.
test('a scan with a long footer of the program is read, and only once', async () => {
  const doc = await loadPdf(await scannedPdf([{ lines }]));
  const empty = { left: '', center: '', right: '' };
  const footer = { ...empty, center: 'Belege für Dezember, Seite {seite} von {seiten}' };
  const look = { size: 9, margin: 20, color: [0, 0, 0] as const, startNumber: 1 };
  await stampHeaderFooter(doc, { ...look, header: empty, footer });
  const stamped = await savePdf(doc);
  const results = await recognizer.recognize(stamped);
  expect(results.map(({ page }) => page)).toEqual([1]);
  // The layer does count, so the page is not read again.
  expect(await recognizer.recognize(await withLayer(stamped, results))).toEqual([]);
});

// The few letters of its own don't keep a page from being read, but they can be seen in its
// picture as well and must not be added from there.
test('what a page shows as text already is not written a second time', async () => {
  const doc = await loadPdf(await scannedPdf([{ lines }, { lines: [], rotate: 90 }]));
  for (const page of doc.getPages()) page.drawText('Akte 12', { x: 40, y: 20, size: 14 });
  const bytes = await savePdf(doc);
  const results = await recognizer.recognize(bytes);
  // The second page has nothing but its own text. That must not be reported as unread.
  expect(unreadNotice(results)).toBeUndefined();
  const text = await popplerText(await withLayer(bytes, results));
  // Sorted, as only the number of each word matters: `Akte` and `12` once for each page, and no
  // more.
  expect(text.match(/\S+/g)?.sort()).toEqual([...lines.join(' ').split(' '), 'Akte', '12', 'Akte', '12'].sort());
});

// Where the page's own text matches the print, no word is added. Where it says something else, the
// six printed words are.
test.each([
  ['what one sees', 0, lines],
  ['other letters', 6, ['Xqzw pqy Vwkxz', 'kyx wqzzvxk Pqxzw']],
])(
  'a page whose own text holds %s is read when the person asks for it, and %i words are added',
  async (_, added, stored) => {
    const doc = await loadPdf(await scannedPdf([{ lines }]));
    for (const [index, line] of stored.entries()) {
      const y = SCAN.height - SCAN.top - index * SCAN.size * 1.5;
      // The dots bring each line to 28 signs, which is enough to count as text. It is laid over
      // the print, so faint that it hardly changes the picture.
      doc.getPage(0).drawText(line.padEnd(28, '.'), { x: SCAN.left, y, size: SCAN.size, opacity: 0.01 });
    }
    const [{ words }] = await recognizer.recognize(await savePdf(doc), { includeText: true });
    expect(words).toHaveLength(added);
  },
);

// The poor words must be gone from the result, not just joined by the right ones: the text read
// back has to match exactly.
test('the poor text of another program is replaced also where it is hidden without being marked as hidden', async () => {
  const doc = await loadPdf(await scannedPdf([{ lines }]));
  for (const [index, line] of lines.entries()) {
    const y = SCAN.height - SCAN.top - index * SCAN.size * 1.5;
    // Makes `Kiindigung` and `Griißen`, close to the print but wrong.
    const poor = line.replace('ü', 'ii');
    doc.getPage(0).drawText(poor, { x: SCAN.left, y, size: SCAN.size, opacity: 0 });
  }
  const bytes = await savePdf(doc);
  const read = await withLayer(bytes, await recognizer.recognize(bytes, { includeText: true }));
  expect((await popplerText(read)).match(/\S+/g)).toEqual(lines.join(' ').split(' '));
});

// Checks the words first, and then in the finished PDF that the text starts where the turned print
// does and runs in its direction.
test('a sheet that lies on its head or on its side is read, and its words run along their print', async () => {
  const text = ['Der Mieter übernimmt die laufenden', 'Reparaturen der Räume und die Pflege'];
  const slants = [0, 180, 90, 270];
  const sheet = { width: 400, height: 400, left: 40, top: 180, size: 18 };
  const scan = await scannedPdf(
    slants.map((slant) => ({ lines: text, slant })),
    sheet,
  );
  const results = await recognizer.recognize(scan);
  expect(results.map((result) => textOf([result]))).toEqual(slants.map(() => text.join(' ')));
  const proxy = await openRenderDocument(await withLayer(scan, results));
  for (const [index, slant] of slants.entries()) {
    const page = await proxy.getPage(index + 1);
    const [{ transform }] = (await page.getTextContent()).items.filter((item) => 'str' in item);
    const [a, b, , , x, y] = transform;
    const [cos, sin] = [Math.cos((slant * Math.PI) / 180), Math.sin((slant * Math.PI) / 180)];
    const [right, down] = [sheet.left - 200, sheet.top - 200];
    // Turns the start around the middle, 200, 200, and counts upwards as PDF does. With a slant of
    // 180 degrees, 40, 180 from the top becomes 360, 180 from the bottom.
    expect(Math.hypot(200 + right * cos - down * sin - x, 200 - right * sin - down * cos - y)).toBeLessThan(3);
    // Divided by its length, the direction no longer depends on the size of the letters. The sine
    // is negative as y runs upwards: at 90 degrees the text runs straight down.
    expect([a / Math.hypot(a, b), b / Math.hypot(a, b)]).toEqual([expect.closeTo(cos), expect.closeTo(-sin)]);
  }
  await proxy.loadingTask.destroy();
});

// Cancels while a page is under way, so there are finished pages, begun ones and workers without
// work, and checks what becomes of each.
test('a cancel in the middle keeps the finished pages and ends the workers', async () => {
  // Spying on the prototype catches the workers wherever they are made, and the spies remember
  // which worker each call was made on.
  const [post, terminate] = [vi.spyOn(Worker.prototype, 'postMessage'), vi.spyOn(Worker.prototype, 'terminate')];
  const cancel = new AbortController();
  const finished: number[] = [];
  const pages = Array.from({ length: 12 }, () => ({ lines }));
  const run = recognizer.recognize(await scannedPdf(pages), {
    signal: cancel.signal,
    onPage: ({ page }) => finished.push(page),
    // Waits for one finished page and then for a fifth of another: with one done, the fraction has
    // to pass 1.2 / 12 = 0.1.
    onProgress: ({ done, fraction }) => done > 0 && fraction > (done + 0.2) / pages.length && cancel.abort(),
  });
  await expect(run).rejects.toMatchObject({ name: 'AbortError' });
  expect(finished.length).toBeGreaterThan(0);
  expect(finished.length).toBeLessThan(pages.length);
  // Tells the two kinds of worker apart by a key in the messages they were sent. A set counts a
  // worker once, however many messages it got.
  const askedFor = (key: string) => new Set(post.mock.contexts.filter((_, index) => key in post.mock.calls[index][0]));
  const [engines, readers] = [askedFor('workerId'), askedFor('sheet')];
  // One for each sheet, so that its pixels don't hold the window.
  expect(readers.size).toBeGreaterThan(finished.length);
  const isEnded = (worker: unknown) => terminate.mock.contexts.includes(worker as Worker);
  // Polls, as workers may still be ending when the promise is rejected.
  await expect.poll(() => [...engines, ...readers].every(isEnded)).toBe(true);
  // Also those that were still waiting for their first sheet.
  const count = Math.min(4, Math.ceil(navigator.hardwareConcurrency / 2));
  // Eight processor threads give a count of 4, and two give 1. Without the readers, at least so
  // many ended workers must be left.
  expect(new Set(terminate.mock.contexts).size - readers.size).toBeGreaterThanOrEqual(count);
});

// The page in place of the data comes with a good status, so the status alone doesn't show that it
// is wrong. The text of the error is what the person gets to read.
test.each([
  ['no net', () => Promise.reject(new TypeError('Failed to fetch')), 'Die Sprache „Polnisch“ ließ sich nicht laden.'],
  [
    'the start page in its place',
    async () => new Response('<!doctype html>', { headers: { 'content-type': 'text/html' } }),
    'Die Sprache „Polnisch“ ließ sich nicht laden.',
  ],
  [
    'broken data',
    async () => new Response(new Uint8Array([0x1f, 0x8b, 1, 2, 3])),
    'Die Texterkennung hat nicht geklappt.',
  ],
])('a language that does not load is told in German and leaves no worker: %s', async (_, answer, message) => {
  // Made before `fetch` is replaced, so the false answer reaches only the recognizer.
  const scan = await scannedPdf([{ lines }]);
  const terminate = vi.spyOn(Worker.prototype, 'terminate');
  vi.spyOn(window, 'fetch').mockImplementation(answer);
  // The test never ends this recognizer, so the worker has to be ended by the failure itself.
  await expect(new Recognizer(['pol']).recognize(scan)).rejects.toThrow(message);
  expect(terminate).toHaveBeenCalled();
});
