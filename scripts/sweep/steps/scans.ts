/** Text recognition beside Debian's tesseract, its text layer on any page, and a document compared with itself. */

import { DEFAULT_LANGUAGES } from '../../../src/ocr/languages.ts';
import { Recognizer } from '../../../src/ocr/recognizer.ts';
import { addOcrTextLayers } from '../../../src/ocr/text-layer.ts';
import {
  compareFormats,
  compareWords,
  openForComparing,
  readVersions,
} from '../../../src/pages/compare/compare-versions.ts';
import { withRenderDocument } from '../../../src/pages/with-render-document.ts';
import { modifyPdf } from '../../../src/pdf/document.ts';
import { runJudge } from '../../judges/judge.ts';
import { expectQpdfAccepts, popplerText } from '../../judges/pdf-judges.ts';
import { expectSamePage, lookAt, lookAtOriginal } from '../document-look.ts';
import { NotApplicable, type SweepStep } from '../step.ts';

/**
 * A word divided at a line end is joined first, so "exam-\nple" counts as "example". Signs split
 * words: "don't" gives "don" and "t". Text without letters or digits gives an empty list.
 */
const wordsOf = (text: string): string[] => text.replace(/-\n/g, '').match(/[\p{L}\p{N}]+/gu) ?? [];

/** How many words of the transcription the text holds, each as often as it stands there. */
function countFound(transcription: readonly string[], text: string): number {
  // The words still to be matched. A hit is taken out, so a word that stands once in the text
  // can't answer for two in the transcription.
  const left = wordsOf(text);
  // `splice` returns the removed word in an array, which is truthy, so the filter keeps the hit.
  // With "the the cat" transcribed and "the cat" in the text, the count is 2. Upper and lower case
  // must agree.
  return transcription.filter((word) => left.includes(word) && left.splice(left.indexOf(word), 1)).length;
}

/**
 * The recogniser is terminated whether recognition succeeds or throws, and `finally` hands on the
 * result or the error unchanged.
 */
async function recognizeFirstPage(bytes: Uint8Array) {
  const recognizer = new Recognizer();
  return recognizer.recognize(bytes, { pageNumbers: [1], includeText: true }).finally(() => recognizer.terminate());
}

export const transcriptionStep: SweepStep = {
  name: 'recognise a scan',
  endings: ['pdf', 'tif'],
  share: 0.75,
  async run({ name, bytes, expected, readNeighbour }) {
    // The transcription lies beside the scan under the same name: `page.tif` is looked up as
    // `page.txt`. It is only read when the expected verdict is `text`.
    const typed = expected?.verdict === 'text' && (await readNeighbour(name.replace(/\w+$/, 'txt')));
    if (!typed) throw new NotApplicable('no transcription');
    // A TIFF becomes a PDF first, because the text layer is added to a PDF and the same bytes
    // serve tesseract's picture below.
    const scan = name.endsWith('.pdf')
      ? bytes
      : (await runJudge('mutool', ['convert', '-o', 'a.pdf', 'a.tif'], { 'a.tif': bytes })).files['a.pdf'];
    const words = wordsOf(new TextDecoder().decode(typed));
    const results = await recognizeFirstPage(scan);
    const result = await modifyPdf(scan, (doc) => addOcrTextLayers(doc, results));
    await expectQpdfAccepts(result, { original: scan });
    // Tesseract reads pictures, so the page is drawn at 300 dpi in grey. The judge's output files
    // go straight into the next call, where `-singlefile` has made the name `a.pgm`.
    const { files } = await runJudge('pdftoppm', ['-r', '300', '-gray', '-singlefile', 'a.pdf', 'a'], {
      'a.pdf': scan,
    });
    const { stdout, status } = await runJudge('tesseract', ['a.pgm', '-', '-l', DEFAULT_LANGUAGES.join('+')], files);
    if (status !== 0) throw new Error("tesseract can't read the page");
    // Our words are read back from the saved PDF by poppler, so a misplaced or badly encoded text
    // layer lowers the score as much as poor recognition does.
    const [ours, theirs] = [countFound(words, await popplerText(result)), countFound(words, stdout)];
    const figures = `${ours} of ${words.length} words, tesseract ${theirs}`;
    // One percent of the words is the margin: of 200 words with 190 found by tesseract, 188 pass
    // and 187 fail.
    if (ours < theirs - words.length / 100) throw new Error(figures);
    return figures;
  },
};

export const textLayerStep: SweepStep = {
  name: 'recognise the first page',
  endings: ['pdf'],
  share: 0.005,
  async run({ bytes }) {
    const before = await lookAtOriginal(bytes);
    const results = await recognizeFirstPage(bytes);
    const words = results.flatMap((page) => page.words.map(({ text }) => text));
    if (words.length === 0) throw new NotApplicable('no word on the page');
    const result = await modifyPdf(bytes, (doc) => addOcrTextLayers(doc, results));
    await expectQpdfAccepts(result, { original: bytes });
    const after = await lookAt(result, { onlyFirstPicture: true });
    // The recognised words are cut up by the same rule as elsewhere, which drops punctuation that
    // poppler might set apart.
    const written = wordsOf(words.join(' '));
    const { stdout } = await runJudge('pdftotext', ['-raw', '-l', '1', 'a.pdf', '-'], { 'a.pdf': result });
    // This is a search for parts of the text: "art" is also found inside "party", and a repeated
    // word isn't counted off.
    const found = written.filter((word) => stdout.includes(word)).length;
    // Of 40 words at least 38 must be found.
    if (found < 0.95 * written.length) throw new Error(`poppler finds ${found} of ${written.length} words`);
    // Only the picture has to be the same.
    after.pages.get(1)!.text = before.pages.get(1)!.text;
    expectSamePage(before, 1, after, 1);
  },
};

export const compareStep: SweepStep = {
  name: 'compare with a saved copy',
  endings: ['pdf'],
  share: 0.05,
  async run({ bytes }) {
    await lookAtOriginal(bytes);
    // A copy saved with no edit should read the same, so a difference reported below comes from
    // saving or from comparing.
    const copy = await modifyPdf(bytes, () => {});
    const engine = { open: openForComparing };
    // The calls are nested so that both documents are still open while their texts are read.
    const texts = await withRenderDocument(engine, bytes, (before) =>
      withRenderDocument(engine, copy, (after) => readVersions([before, after])),
    );
    // Changed words come before changed formats, and the first one is enough to fail the step.
    const [change] = [...(await compareWords(texts, {})).changes, ...(await compareFormats(texts))];
    if (change) throw new Error(`${change.kind}: "${change.before}" became "${change.after}"`);
  },
};
