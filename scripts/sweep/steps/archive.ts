/** PDF/A: the pre-check against files whose verdict is known, and every file converted and judged from outside. */

import { readConformanceClaims } from '../../../src/checks/conformance-claims.ts';
import { assessPdfA, makePdfA } from '../../../src/checks/pdfa/make-pdfa.ts';
import { precheckPdfABytes } from '../../../src/checks/pdfa/rules/precheck.ts';
import { parseXml } from '../../../src/formats/xml.ts';
import { readXmpText } from '../../../src/pdf/catalog-metadata.ts';
import { loadPdf, savePdf } from '../../../src/pdf/document.ts';
import { expectQpdfAccepts, fontsNotEmbedded } from '../../judges/pdf-judges.ts';
import { lookAtOriginal } from '../document-look.ts';
import { expectSamePicture } from '../poppler-look.ts';
import { NotApplicable, Refused, type SweepStep } from '../step.ts';

/** The rule of the pre-check for each test of the standard that it makes, as the corpus numbers them in file names. */
const RULES: [test: RegExp, rule: string][] = [
  [/6-1-2-t02/, 'header'],
  [/1b_6-1-10-t01/, 'lzw'],
  [/2b_6-1-3-t02/, 'encryption'],
  [/2b_6-2-11-4-1-t01/, 'fonts'],
  // Apart from links, whose flags it doesn't look at, and named actions.
  [/2b_6-3-2-t01-fail-(?!b)|2b_6-3-3-t01/, 'annotations'],
  [/1b_6-6-1-t01|2b_6-5-1-t01-fail-[a-m]/, 'actions'],
];

export const precheckStep: SweepStep = {
  name: 'pre-check PDF/A',
  endings: ['pdf'],
  async run({ name, bytes, expected }) {
    // Only files whose known verdict rests on a basis starting with PDF_A can be compared; without
    // one there is nothing to agree or differ with.
    if (!expected?.basis?.startsWith('PDF_A')) throw new NotApplicable('no verdict on PDF/A is known');
    const failed = (await precheckPdfABytes(bytes)).checks.filter(({ ok }) => !ok);
    if (expected.verdict === 'pass' && failed.length > 0) {
      throw new Error(`differs: a passing file fails ${failed.map(({ id, detail }) => `${id} (${detail})`)}`);
    }
    if (expected.verdict === 'pass') return 'agreed: passes';
    // The first pattern that matches the file name decides, so a name containing 2b_6-1-3-t02 asks
    // for the rule 'encryption'. A name that matches none is reported as not checked, not as a
    // difference.
    const rule = RULES.find(([test]) => test.test(name))?.[1];
    if (!rule) return 'clause not checked';
    // The mapped rule itself must have failed. Other failed checks don't count as having found the
    // fault.
    if (!failed.some(({ id }) => id === rule)) throw new Error(`differs: nothing is found against ${expected.basis}`);
    return 'agreed: fails';
  },
};

export const archiveStep: SweepStep = {
  name: 'convert to PDF/A',
  endings: ['pdf'],
  share: 0.05,
  async run({ bytes }) {
    await lookAtOriginal(bytes);
    const doc = await loadPdf(bytes);
    // The obstacles are asked for before makePdfA, which works on this same document. All of them
    // go into one refusal.
    const { blockers } = assessPdfA(doc);
    if (blockers.length > 0) throw new Refused(blockers.join(' '));
    const notes = await makePdfA(doc);
    const saved = await savePdf(doc);
    // The saved bytes are opened again, so that the XMP packet and the claim are read from the
    // file itself and not from the document in memory.
    const reopened = await loadPdf(saved);
    await expectQpdfAccepts(saved, { original: bytes });
    if (!parseXml(readXmpText(reopened))) throw new Error('the XMP packet is malformed');
    await expectSamePicture(bytes, saved);

    // The check 'claim' is left out because a missing claim is an allowed ending, handled below.
    // The other failures must each be explained.
    const failed = (await precheckPdfABytes(saved)).checks.filter(({ id, ok }) => !ok && id !== 'claim');
    // A failure counts as explained when its text occurs within one of the notes, so the wording
    // of the notes and of the pre-check must stay in step.
    const unsaid = failed.filter(({ text }) => !notes.some((note) => note.includes(text)));
    if (unsaid.length > 0) throw new Error(`the notes don't say that ${unsaid.map(({ id }) => id)} fails`);
    const isClaimed = readConformanceClaims(reopened).includes('PDF/A-2b');
    // A file may claim PDF/A-2b only if no other check fails, even when the notes mention the
    // failure.
    if (isClaimed && failed.length > 0) throw new Error('the claim and the pre-check disagree');
    // The conversion also looks into fonts.
    if (!isClaimed && notes.length === 0) throw new Error('nothing says why the claim is missing');
    // The ids are joined with commas, as in "without claim (fonts,lzw)". The brackets are empty
    // when only the notes give a reason.
    if (!isClaimed) return `without claim (${failed.map(({ id }) => id)})`;
    const missing = await fontsNotEmbedded(saved);
    if (missing.length > 0) throw new Error(`pdffonts misses ${missing}`);
    return 'claimed';
  },
};
