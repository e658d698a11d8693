/** Marks a document as PDF/UA, after its fonts are what the mark promises: in the file, complete and readable as text. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { prepareForSaving } from '../../pdf/document.ts';
import { subsetFonts } from '../../pdf/fonts/subsets/subset-fonts.ts';
import { embedSubstituteFonts } from '../../pdf/fonts/substitute-fonts.ts';
import { claimPdfUa } from '../../pdf/metadata/xmp-claims.ts';
import { readDocumentLanguage, textAt } from '../catalog-readers.ts';
import { drawMissingLooks } from '../pdfa/fixed-looks.ts';
import { mendFonts } from '../pdfa/mend-fonts.ts';
import { missingAppearanceFonts } from '../pdfa/missing-fonts.ts';
import { unmarkRepeatedForms } from '../tagging/repeated-forms.ts';
import { completeUnicode } from './complete-unicode.ts';
import { isLanguageTag } from './language-tag.ts';
import { lowerVersion, unmetDemands } from './mark-demands.ts';
import { dropMisnamedLanguages } from './mark-languages.ts';
import { tidyStructure } from './repair-structure.ts';
import { walkStructTree } from './struct-tree.ts';

/** Each text may name its language, but the title in the metadata has only the document's to go by. */
function nameLanguage(doc: PDFDocument): void {
  if (readDocumentLanguage(doc)?.trim()) return;
  const languages = walkStructTree(doc).elems.map(({ dict }) => textAt(dict, 'Lang') ?? '');
  const first = languages.find(isLanguageTag);
  if (first) doc.setLanguage(first);
}

/** Puts in order what the mark demands. Gives a sentence for what stays at fault. */
async function prepareForMark(doc: PDFDocument): Promise<string[]> {
  const substitutions = await embedSubstituteFonts(doc);
  await drawMissingLooks(doc, (widget) => missingAppearanceFonts(doc, widget).length > 0);
  // The looks that were replaced would still be searched.
  await prepareForSaving(doc);
  if (substitutions.length > 0) await subsetFonts(doc, new Set(substitutions.map(({ to }) => to)));
  const faults: string[] = [];
  const faulty = await mendFonts(doc);
  if (faulty.length > 0)
    faults.push(
      `Diese Schriften fehlen in der Datei oder sind fehlerhaft eingebettet: ${faulty.join(', ')}. PDF/UA verlangt vollständige Schriften; das Dokument bitte aus der Quelle neu erzeugen.`,
    );
  const unclear = await completeUnicode(doc);
  if (unclear.length > 0)
    faults.push(
      `Bei diesen Schriften ist nicht zu erkennen, welche Zeichen sie zeigen: ${unclear.join(', ')}. Vorlesen lässt sich ihr Text nicht.`,
    );
  nameLanguage(doc);
  tidyStructure(doc);
  dropMisnamedLanguages(doc);
  await unmarkRepeatedForms(doc);
  lowerVersion(doc);
  return faults;
}

/** For a document that is marked already: whatever can be put in order is. */
export async function mendMarked(doc: PDFDocument): Promise<void> {
  await prepareForMark(doc);
  claimPdfUa(doc);
}

/** Fails with what can't be put in order, such as the names of fonts. */
export async function markPdfUa(doc: PDFDocument): Promise<void> {
  const [fault] = await prepareForMark(doc);
  if (fault) throw new Error(fault);
  claimPdfUa(doc);
  const unmet = unmetDemands(doc);
  if (unmet.length > 0)
    throw new Error(`PDF/UA verlangt noch: ${unmet.join(', ')}. Das lässt sich hier nicht nachholen.`);
}
