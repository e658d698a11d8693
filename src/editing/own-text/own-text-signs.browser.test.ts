import { expect, test } from 'vitest';
import { createPdf, savePdf } from '../../pdf/document.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { addOwnText } from './own-text.ts';
import { loadOwnTexts, ownTextAtPoint } from './own-text-hits.ts';

test.each(['☒', '☒ Ja, Müller'])(
  '"%s" is written with the fonts of the device, and can be changed again',
  async (text) => {
    const pdf = await createPdf();
    pdf.addPage([300, 300]);
    const font = { family: 'sans', bold: false, italic: false } as const;
    await addOwnText(pdf, 0, [50, 100], text, { font, size: 12, color: [0, 0, 0] });
    const bytes = await savePdf(pdf);
    expect(ownTextAtPoint(await loadOwnTexts({ bytes }, 1), [55, 104])?.text).toBe(text);
    const doc = await openRenderDocument(bytes);
    const { items } = await (await doc.getPage(1)).getTextContent();
    expect(items.map((item) => ('str' in item ? item.str : '')).join('')).toBe(text);
    await doc.loadingTask.destroy();
  },
);
