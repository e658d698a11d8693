/** A PDF that carries files unchanged as attachments, behind a cover that lists them. */

import { uniqueNamer } from '../../formats/file-names.ts';
import { attachFile } from '../../pdf/attachments/embedded-files.ts';
import { prepareForSaving, WRITE_OPTIONS } from '../../pdf/document.ts';
import { pdfName } from '../../pdf/objects/dict-entries.ts';
import { breathe } from '../../pdf/pause.ts';
import { pdfText } from '../../pdf/pdf-strings.ts';
import { ReportWriter, type TextStyle } from '../../pdf/typesetting/report-page.ts';
import { formatMediumDate } from '../../ui/formats.ts';

interface PortfolioFile {
  name: string;
  bytes: Uint8Array;
  modified?: Date;
}

const PORTFOLIO_MARGIN = 56;
/** Kept free of the name for size and date. */
const DETAILS_WIDTH = 150;
const NAME: TextStyle = { size: 10.5, strong: true };
const DETAILS: TextStyle = { size: 9, tone: 'muted' };

/**
 * Rounds to whole KB but keeps one decimal for MB, with a German comma: 1536 gives "2 KB", 1572864
 * gives "1,5 MB". MB is the largest unit.
 */
function portfolioSizeText(bytes: number): string {
  if (bytes < 1024) return `${bytes} Byte`;
  if (bytes < 1024 ** 2) return `${Math.round(bytes / 1024)} KB`;
  return `${(bytes / 1024 ** 2).toFixed(1).replace('.', ',')} MB`;
}

function listFile(cover: ReportWriter, { name, bytes, modified }: PortfolioFile): void {
  const lines = cover.wrap(name, NAME, cover.right - cover.left - DETAILS_WIDTH);
  // Has to come before `cover.y` is read, since a page break moves it. The entry uses 14 per line
  // plus 18 for gaps, so the 15 per line plus 20 asked for here keep the name and its rule
  // together: 32 of 35 for one line.
  cover.ensure(15 * lines.length + 20);
  const baseline = cover.y - NAME.size;
  for (const [index, line] of lines.entries()) cover.line(line, cover.left, NAME, baseline - 14 * index);
  // Without a date its part is dropped together with the dot, and only the size is left.
  const details = [portfolioSizeText(bytes.length), formatMediumDate(modified)].filter(Boolean).join(' · ');
  const [detailsLine] = cover.wrap(details, DETAILS, cover.right);
  // Ends at the right margin, level with the first line of the name, however many lines that
  // takes.
  cover.line(detailsLine, cover.right - cover.width(details, DETAILS), DETAILS, baseline);
  cover.gap(14 * lines.length + 8);
  cover.rule({ thickness: 0.5 });
  cover.gap(10);
}

/**
 * The parameter is capitalised so that the shorthand gives the PDF key as it has to be written.
 */
const column = (Subtype: string, title: string, order: number) => ({
  Type: 'CollectionField',
  Subtype,
  N: pdfText(title),
  O: order,
  V: true,
});

/** A second "Rechnung.pdf" becomes "Rechnung 2.pdf". */
export async function buildPortfolio(files: readonly PortfolioFile[], title: string): Promise<Uint8Array> {
  const cover = await ReportWriter.create(title, { margin: PORTFOLIO_MARGIN, floor: PORTFOLIO_MARGIN });
  // The cover's own document also takes the attachments, so both end up in one file.
  const { doc } = cover;
  cover.cell(title, cover.left, { size: 20, strong: true });
  cover.gap(40);
  const count = files.length === 1 ? 'einer Datei' : `${files.length} Dateien`;
  cover.cell(`Portfolio mit ${count}. Die Dateien sind als Anlagen enthalten.`, cover.left, {
    size: 10,
    tone: 'muted',
  });
  cover.gap(36);

  const unique = uniqueNamer([], String);
  for (const file of files) {
    // The cover and the attachment share this name, so that a reader finds what the list promises.
    const name = unique(file.name);
    listFile(cover, { ...file, name });
    attachFile(doc, name, file.bytes, { date: file.modified, relationship: 'Unspecified' });
    await breathe();
  }

  // `S` in `Sort` has to be a key of `Schema`, here `FileName`. The entries lie in the document's
  // order only until a viewer sorts them by name.
  const collection = doc.context.obj({
    Type: 'Collection',
    View: 'D',
    Schema: {
      Type: 'CollectionSchema',
      FileName: column('F', 'Name', 0),
      Size: column('Size', 'Größe', 1),
      Modified: column('ModDate', 'Geändert', 2),
    },
    Sort: { Type: 'CollectionSort', S: 'FileName', A: true },
  });
  doc.catalog.set(pdfName('Collection'), collection);
  // Viewers that know no collections show the cover with the list of attachments beside it.
  doc.catalog.set(pdfName('PageMode'), pdfName('UseAttachments'));
  await prepareForSaving(doc);
  // The override stands after the spread, otherwise a value in `WRITE_OPTIONS` would win.
  return doc.save({ ...WRITE_OPTIONS, useObjectStreams: false });
}
