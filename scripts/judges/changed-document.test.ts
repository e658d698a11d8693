import { expect, test } from 'vitest';
import { createPdf, savePdf } from '../../src/pdf/document.ts';
import { changeSoundly } from './changed-document.ts';
import { expectQpdfAccepts, popplerText, unpackedObjects } from './pdf-judges.ts';

async function twoPages(): Promise<Uint8Array> {
  const doc = await createPdf();
  for (const text of ['Eins', 'Zwei']) doc.addPage().drawText(text);
  return savePdf(doc);
}

test('a change passes on the page it names, and fails on another or on the number of pages', async () => {
  const before = await twoPages();
  await changeSoundly(before, (doc) => doc.getPage(1).drawText('Drei'), { pages: [1] });
  await expect(changeSoundly(before, (doc) => doc.getPage(0).drawText('Drei'), { pages: [1] })).rejects.toThrow();
  await expect(changeSoundly(before, (doc) => doc.removePage(1), { pages: [1] })).rejects.toThrow();
});

test('the judges read a sound file and refuse a damaged one', async () => {
  const sound = await twoPages();
  await expectQpdfAccepts(sound);
  expect((await popplerText(sound, 2)).trim()).toBe('Zwei');
  expect(await unpackedObjects(sound)).toContain('/Helvetica');
  const cut = sound.subarray(0, sound.length - 30);
  await expect(expectQpdfAccepts(cut, { original: sound })).rejects.toThrow('qpdf finds');
  await expectQpdfAccepts(cut, { original: cut });
});
