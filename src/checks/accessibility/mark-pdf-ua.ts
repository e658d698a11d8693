/** Marks a document as PDF/UA, after its fonts are what the mark promises: in the file, complete and readable as text. */

import type { PDFDocument } from '@cantoo/pdf-lib';
import { prepareForSaving } from '../../pdf/document.ts';
import { subsetFonts } from '../../pdf/fonts/subsets/subset-fonts.ts';
import { embedSubstituteFonts } from '../../pdf/fonts/substitute-fonts.ts';
import { claimPdfUa } from '../../pdf/metadata/xmp-claims.ts';
import { drawMissingLooks } from '../pdfa/fixed-looks.ts';
import { mendFonts } from '../pdfa/mend-fonts.ts';
import { missingAppearanceFonts } from '../pdfa/missing-fonts.ts';
import { unmarkRepeatedForms } from '../tagging/repeated-forms.ts';
import { completeUnicode } from './complete-unicode.ts';
import { tidyStructure } from './repair-structure.ts';

/** Fails with the names of the fonts that can't be mended. */
export async function markPdfUa(doc: PDFDocument): Promise<void> {
  const substitutions = await embedSubstituteFonts(doc);
  await drawMissingLooks(doc, (widget) => missingAppearanceFonts(doc, widget).length > 0);
  // The looks that were replaced would still be searched.
  await prepareForSaving(doc);
  if (substitutions.length > 0) await subsetFonts(doc, new Set(substitutions.map(({ to }) => to)));
  const faulty = await mendFonts(doc);
  if (faulty.length > 0)
    throw new Error(
      `Diese Schriften fehlen in der Datei oder sind fehlerhaft eingebettet: ${faulty.join(', ')}. PDF/UA verlangt vollständige Schriften; das Dokument bitte aus der Quelle neu erzeugen.`,
    );
  const unclear = await completeUnicode(doc);
  if (unclear.length > 0)
    throw new Error(
      `Bei diesen Schriften ist nicht zu erkennen, welche Zeichen sie zeigen: ${unclear.join(', ')}. Vorlesen lässt sich ihr Text nicht.`,
    );
  tidyStructure(doc);
  await unmarkRepeatedForms(doc);
  claimPdfUa(doc);
}
