/** Accessibility: the check against files whose verdict is known, and untagged files tagged and judged from outside. */

import { checkAccessibility } from '../../../src/checks/accessibility/check-accessibility.ts';
import type { CheckItem } from '../../../src/checks/accessibility/check-item.ts';
import { repairAccessibility } from '../../../src/checks/accessibility/repair-accessibility.ts';
import { hasStructTree } from '../../../src/checks/tagging/auto-tag.ts';
import { convertToPdf } from '../../../src/convert/convert-to-pdf.ts';
import { ConversionError } from '../../../src/convert/flow-document.ts';
import { withRenderDocument } from '../../../src/pages/with-render-document.ts';
import { loadPdf, savePdf } from '../../../src/pdf/document.ts';
import { openRenderDocument } from '../../../src/pdf/render-document.ts';
import { expectQpdfAccepts, popplerText } from '../../judges/pdf-judges.ts';
import { popplerStructure, readTaggedPage } from '../../judges/tagged-text.ts';
import { type DocumentLook, expectSamePage, lookAt, lookAtOriginal } from '../document-look.ts';
import { NotApplicable, Refused, type SweepStep } from '../step.ts';

const ENGINE = { open: openRenderDocument };

/** The finding for each test of the standard that the check makes, as the corpus numbers them in file names. */
const FINDINGS: [test: RegExp, id: string][] = [
  [/_5-t|_6\.1-|_7\.1-t(0[6-9]|12)|_7\.9-|_7\.18\.4-t02|_7\.18\.6|_7\.20-|_7\.21\.[3-6]/, 'ua-identification'],
  [/_6\.2-|_7\.1-t11/, 'tagged'],
  [/_7\.1-t0[123]/, 'ua-content'],
  [/_7\.1-t04/, 'ua-suspects'],
  [/_7\.1-t05/, 'ua-types'],
  [/_7\.1-t10/, 'title'],
  [/_7\.2-t(0[3-9]|1\d|2[0678]|3[6-9]|4[0-3])/, 'ua-nesting'],
  [/_7\.2-t(02|2[1-5]|3[0-4])/, 'lang'],
  [/_7\.3-t01/, 'alt'],
  [/_7\.4\.2-t01/, 'ua-headings'],
  [/_7\.4\.4-/, 'ua-heading-kinds'],
  [/_7\.5-/, 'ua-scope'],
  [/_7\.7-t01/, 'ua-formula'],
  [/_7\.10-/, 'ua-layers'],
  [/_7\.11-t01/, 'ua-files'],
  [/_7\.15-/, 'ua-xfa'],
  [/_7\.16-t01/, 'security'],
  [/_7\.18\.(1-t0[12]|2-|4-t01|5-t01|8-)/, 'ua-annotations'],
  [/_7\.18\.1-t03/, 'fields'],
  [/_7\.18\.3-/, 'tabs'],
  [/_7\.18\.5-t02/, 'links'],
];

/**
 * The check needs the file opened twice, as an editable document and in the rendering engine, so
 * both are made from the same bytes.
 */
async function findFailures(bytes: Uint8Array): Promise<CheckItem[]> {
  const doc = await loadPdf(bytes);
  const items = await withRenderDocument(ENGINE, bytes, (proxy) => checkAccessibility({ doc, proxy }));
  return items.filter(({ verdict }) => verdict === 'fail');
}

const describe = (items: CheckItem[]) => items.map(({ id, detail }) => `${id} (${detail})`).join(', ');

/**
 * Compares the check's verdict with the one in the file's expectations. A passing file must have
 * no failure outside WCAG; a failing one needs just the finding that belongs to its clause, and
 * other failures beside it don't count.
 */
export const checkStep: SweepStep = {
  name: 'accessibility: check',
  endings: ['pdf'],
  async run({ name, bytes, expected }) {
    if (!expected?.basis?.startsWith('PDF_UA')) throw new NotApplicable('no verdict on PDF/UA is known');
    // What only WCAG demands is no part of these verdicts.
    const failed = (await findFailures(bytes)).filter(({ rule }) => !rule.startsWith('WCAG'));
    if (expected.verdict === 'pass') {
      if (failed.length > 0) throw new Error(`differs: a passing file fails ${describe(failed)}`);
      return 'agreed: passes';
    }
    // The first matching row decides: a name with `_7.4.2-t01` asks for `ua-headings`. A clause
    // without a row is counted apart and is no failure.
    const wanted = FINDINGS.find(([test]) => test.test(name))?.[1];
    if (!wanted) return 'clause not checked';
    if (!failed.some(({ id }) => id === wanted)) throw new Error(`differs: nothing is found against ${expected.basis}`);
    return 'agreed: fails';
  },
};

/** What a source can lack, so that no converter can write it. */
const OF_THE_SOURCE = ['alt', 'text', 'ua-headings'];

export const officeStep: SweepStep = {
  name: 'accessibility: converted files',
  endings: ['docx', 'odt', 'pptx', 'xlsx'],
  share: 0.1,
  async run({ name, bytes }) {
    // A conversion that the program declines is a refusal; any other error goes on and is listed
    // as broken.
    const pdf = await convertToPdf(name.split('.').at(-1)!.toLowerCase(), bytes, name).catch((error) => {
      throw error instanceof ConversionError ? new Refused(error.message) : error;
    });
    const failed = await findFailures(pdf);
    // Only failures that the converter could have avoided break the step. What the source may lack
    // changes just the word that is counted.
    const own = failed.filter(({ id }) => !OF_THE_SOURCE.includes(id));
    if (own.length > 0) throw new Error(describe(own));
    return failed.length > 0 ? 'lacks what its source lacks' : 'passes';
  },
};

const JUDGED_PAGES = 3;
const LEAST_SHARE = 0.98;

/** Both readers cut words differently, so their letters are counted. */
function shareFound(wanted: string, found: string): number {
  // NFKC makes joined letters and their single ones equal; blanks and punctuation drop out, upper
  // and lower case stay distinct.
  const lettersOf = (text: string) => text.normalize('NFKC').match(/[\p{L}\p{N}]/gu) ?? [];
  const stock = new Map<string, number>();
  for (const letter of lettersOf(found)) stock.set(letter, (stock.get(letter) ?? 0) + 1);
  const letters = lettersOf(wanted);
  // Each wanted letter takes one from the stock, and one that pushes its count below zero is
  // missing: `anna` against `ana` lacks one n, so the share is 1 - 1/4 = 0.75. Order plays no
  // part. Without any wanted letters the share is 1.
  const missing = letters.filter((letter) => stock.set(letter, (stock.get(letter) ?? 0) - 1).get(letter)! < 0);
  return 1 - missing.length / (letters.length || 1);
}

/**
 * The engine ends a piece of text at every mark, and so guesses the blanks between words anew. Fonts get tables of their
 * letters, which spell joined ones such as "ﬀ" out.
 */
function withoutBlanks(look: DocumentLook): DocumentLook {
  const pages = new Map(
    [...look.pages].map(([number, page]) => [
      number,
      { ...page, text: page.text.normalize('NFKC').replace(/\s/g, '') },
    ]),
  );
  // A new record, because the look at an original is shared by all steps for the same bytes and
  // must keep its blanks.
  return { ...look, pages };
}

export const taggingStep: SweepStep = {
  name: 'accessibility: tag',
  endings: ['pdf'],
  share: 0.05,
  async run({ name, bytes }) {
    // Looking at the original comes first, so that a file the engine can't open ends as unreadable
    // before the program's own reader is tried.
    const look = withoutBlanks(await lookAtOriginal(bytes));
    const doc = await loadPdf(bytes);
    if (hasStructTree(doc)) throw new NotApplicable('has tags');
    await withRenderDocument(ENGINE, bytes, (proxy) => {
      if (proxy.isPureXfa) throw new NotApplicable('a dynamic form');
      // Changes `doc` in place; the save below writes the result. Only the `tagged` finding is
      // repaired, so a missing title or language stays as it was.
      return repairAccessibility(doc, { name, proxy }, ['tagged']);
    });
    const saved = await savePdf(doc);
    await expectQpdfAccepts(saved, { original: bytes });
    // Later pages have no picture here, and a picture that wasn't tried counts as equal: they are
    // compared by their text alone.
    const after = withoutBlanks(await lookAt(saved, { onlyFirstPicture: true }));
    // The engine smooths a few edges anew when a drawing stands inside a mark.
    for (const number of look.pages.keys()) expectSamePage(look, number, after, number, 0.0001);
    // Just the findings that tagging answers for; others may have been in the file before.
    const failed = (await findFailures(saved)).filter(({ id }) =>
      /^(tagged|ua-(content|types|cycles|nesting|headings|annotations))$/.test(id),
    );
    if (failed.length > 0) throw new Error(describe(failed));

    const pages = await withRenderDocument(ENGINE, saved, (proxy) =>
      Promise.all(
        Array.from({ length: Math.min(JUDGED_PAGES, proxy.numPages) }, (_, index) => readTaggedPage(proxy, index + 1)),
      ),
    );
    if (pages.some(({ ids }) => new Set(ids).size < ids.length)) throw new Error('a marked-content id stands twice');
    const wanted = pages.map(({ content }) => content).join('');
    // Nothing may be missing here, unlike with poppler below: the same engine reads both the
    // marked content and the tree, so a single letter outside the tree fails.
    if (shareFound(wanted, pages.flatMap(({ outline }) => outline).join('')) < 1)
      throw new Error('the engine finds text outside the tree');
    // What poppler can't read in the original says nothing about the tags.
    const readable = shareFound(wanted, await popplerText(bytes).catch(() => ''));
    // Measured against what poppler reads in the untagged original: if it finds 0.9 of the letters
    // there and 0.81 in the tree, the share is 0.9 and the step fails. When it reads nothing in
    // the original, the division is left out and its verdict with it.
    const share = readable === 0 ? 1 : shareFound(wanted, await popplerStructure(saved)) / readable;
    if (share < LEAST_SHARE) throw new Error(`pdfinfo finds ${Math.round(share * 100)} % of the text in the tree`);
    // The share of the letters on these pages that are content and not artifacts: 970 of content
    // beside 30 in artifacts give 0.97. That isn't an error, it only changes the word counted.
    const kept = shareFound(pages.map(({ artifacts }) => artifacts).join('') + wanted, wanted);
    if (readable === 0) return 'judged only by the engine';
    return kept < LEAST_SHARE ? 'with text in artifacts' : 'all text in the tree';
  },
};
