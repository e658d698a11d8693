import { expect, test } from 'vitest';
import { decodeLatin1, encodeLatin1 } from '../../formats/bytes.ts';
import { createPdf } from '../../pdf/document.ts';
import { rewrite } from './write-change.ts';

test('the first edit says that the text document in a PDF of LibreOffice goes', async () => {
  const pdf = await createPdf();
  pdf.addPage();
  const plain = decodeLatin1(await pdf.save({ useObjectStreams: false }));
  const at = plain.lastIndexOf('/Root');
  const hybrid = `${plain.slice(0, at)}/AdditionalStreams [/application#2fvnd.oasis.opendocument.text 1 0 R]\n${plain.slice(at)}`;
  const change = (bytes: Uint8Array) => rewrite({ bytes, change: () => {}, isPureXfa: false });
  const first = await change(encodeLatin1(hybrid));
  expect(first.lost).toEqual([expect.stringContaining('LibreOffice')]);
  expect((await change(first.bytes)).lost).toEqual([]);
});
