/** Sanitises the document: its pages look as before, and qpdf and poppler find no script, file or metadata in it. */

import { modifyPdf } from '../../../src/pdf/document.ts';
import { DEFAULT_SANITIZE_OPTIONS, sanitizeDocument } from '../../../src/protection/sanitising/sanitize-document.ts';
import { runJudge } from '../../judges/judge.ts';
import { expectQpdfAccepts, unpackedObjects } from '../../judges/pdf-judges.ts';
import { lookAtOriginal } from '../document-look.ts';
import type { SweepStep } from '../step.ts';

/** As qpdf writes the entries of a dictionary. */
const LEFTOVERS = /^ +\/(S \/JavaScript|JS [(<\d]|EmbeddedFiles |Subtype \/FileAttachment|Thumb \d|PieceInfo )/m;

/** Who made a file, with what and when. What kind of file it is may stay, in one packet. */
const PERSONAL = /[\s<](dc|xmp|xap|xmpMM|xapMM|pdf|photoshop|exif|tiff):\w+/;

async function expectNoMetadata(bytes: Uint8Array, unpacked: string): Promise<void> {
  const packets = unpacked.match(/^ +\/Metadata \d/gm) ?? [];
  const { stdout } = await runJudge('pdfinfo', ['-meta', 'a.pdf'], { 'a.pdf': bytes });
  const entry = PERSONAL.exec(stdout)?.[0].trim();
  if (entry) throw new Error(`still in the metadata: ${entry}`);
  if (packets.length > (stdout.trim() ? 1 : 0)) throw new Error(`${packets.length} packets of metadata are left`);
}

async function pictures(bytes: Uint8Array): Promise<Uint8Array[]> {
  const { files } = await runJudge('pdftoppm', ['-gray', '-scale-to', '300', '-l', '3', 'a.pdf', 'a'], {
    'a.pdf': bytes,
  });
  return Object.keys(files)
    .sort()
    .map((name) => files[name]);
}

export const sanitiseStep: SweepStep = {
  name: 'sanitise',
  endings: ['pdf'],
  share: 0.05,
  async run({ bytes }) {
    await lookAtOriginal(bytes);
    const plain = await modifyPdf(bytes, () => {});
    let found = { attachments: 0, hiddenSections: 0 };
    const clean = await modifyPdf(bytes, (doc) => {
      found = sanitizeDocument(doc, DEFAULT_SANITIZE_OPTIONS);
    });
    const [before, after, unpacked] = await Promise.all([pictures(plain), pictures(clean), unpackedObjects(clean)]);
    const leftover = LEFTOVERS.exec(unpacked);
    if (leftover) throw new Error(`still in the file: ${leftover[1]}`);
    await expectNoMetadata(clean, unpacked);
    // The paper clips of attached files go from the page.
    const allowed = found.attachments > 0 ? 0.01 : 0;
    for (const [index, picture] of before.entries()) {
      const changed = picture.filter((gray, at) => !(Math.abs(gray - after[index]?.[at]) <= 8)).length;
      if (changed > allowed * picture.length) throw new Error(`page ${index + 1} looks different in ${changed} pixels`);
    }
    await expectQpdfAccepts(clean, { original: bytes });
    return found.hiddenSections > 0 ? 'with hidden layers' : undefined;
  },
};
