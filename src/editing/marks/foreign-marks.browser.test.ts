import { type PDFDocument, PDFRawStream } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { removeStamps, type StampKind } from '../../pdf/content/stamp-markers.ts';
import { createPdf, loadPdf, savePdf } from '../../pdf/document.ts';
import { hasName } from '../../pdf/objects/dict-entries.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { addOwnText, deleteOwnText } from '../own-text/own-text.ts';
import { stampBates, stampHeaderFooter, stampWatermark } from './page-marks.ts';

const NAME = '😀 Hằng, محمد';
const NONE = { left: '', center: '', right: '' };
const LOOK = { size: 10, margin: 30, color: [0, 0, 0] } as const;
const font = { family: 'sans', bold: false, italic: false } as const;

const marked =
  (kind: StampKind, write: (doc: PDFDocument) => Promise<unknown>) =>
  async (doc: PDFDocument): Promise<(saved: PDFDocument) => void> => {
    await write(doc);
    return (saved) => void removeStamps(saved, kind);
  };

test.each([
  [
    'a header',
    marked('HeaderFooter', (doc) =>
      stampHeaderFooter(doc, {
        ...LOOK,
        header: NONE,
        footer: { ...NONE, left: '{datei}' },
        startNumber: 1,
        fileName: NAME,
      }),
    ),
  ],
  ['a watermark', marked('Watermark', (doc) => stampWatermark(doc, { ...LOOK, text: NAME, angle: 45, opacity: 0.3 }))],
  [
    'a Bates number',
    marked('Bates', (doc) =>
      stampBates(doc, { ...LOOK, prefix: NAME, suffix: '', start: 1, digits: 0, position: 'header', slot: 'left' }),
    ),
  ],
  [
    'a text',
    async (doc: PDFDocument) => {
      const id = await addOwnText(doc, 0, [50, 100], NAME, { font, size: 12, color: [0, 0, 0] });
      return (saved: PDFDocument) => void deleteOwnText(saved, 0, id);
    },
  ],
])('%s takes letters of all scripts, and leaves no picture of them when it goes', async (_, write) => {
  const doc = await createPdf();
  doc.addPage([400, 600]);
  const remove = await write(doc);
  const bytes = await savePdf(doc);
  const shown = await openRenderDocument(bytes);
  const { items } = await (await shown.getPage(1)).getTextContent();
  const text = items.map((item) => ('str' in item ? item.str : '')).join('');
  expect(text.replace(/\s/g, '')).toContain(NAME.replace(/\s/g, ''));
  await shown.loadingTask.destroy();

  const picturesIn = async (source: PDFDocument) =>
    (await loadPdf(await savePdf(source))).context
      .enumerateIndirectObjects()
      .filter(([, object]) => object instanceof PDFRawStream && hasName(object.dict, 'Subtype', 'Image')).length;
  const saved = await loadPdf(bytes);
  expect(await picturesIn(saved)).toBeGreaterThan(0);
  remove(saved);
  expect(await picturesIn(saved)).toBe(0);
});
