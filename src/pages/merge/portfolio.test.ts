/*
 * Checks portfolios from both sides: the first test reads the attachments back with the app's own
 * code, the second lets poppler extract them and read the cover. Both compare with one table of
 * names and bytes, so a lost or overwritten file shows as a missing entry.
 */
import { expect, test } from 'vitest';
import { runJudge } from '../../../scripts/judges/judge.ts';
import { popplerText } from '../../../scripts/judges/pdf-judges.ts';
import { embeddedFileBytes, listEmbeddedFiles } from '../../pdf/attachments/embedded-files.ts';
import { loadPdf } from '../../pdf/document.ts';
import { buildPortfolio } from './portfolio.ts';

/**
 * 1536 bytes are 1.5 KB, which the cover rounds to "2 KB". Months count from 0, so 2 is March. The
 * unclosed bracket would end up inside a PDF string, where it needs escaping.
 */
const FILES = [
  { name: 'Rechnung.pdf', bytes: new Uint8Array(1536).fill(1), modified: new Date(2024, 2, 5) },
  { name: 'Rechnung.pdf', bytes: Uint8Array.of(2) },
  { name: 'Notiz (alt.txt', bytes: Uint8Array.of(3) },
];
const BY_NAME = { 'Rechnung.pdf': FILES[0].bytes, 'Rechnung 2.pdf': FILES[1].bytes, 'Notiz (alt.txt': FILES[2].bytes };

test('every file can be reached, also the second of one name', async () => {
  const doc = await loadPdf(await buildPortfolio(FILES, 'Portfolio'));
  const files = listEmbeddedFiles(doc).map((file) => [file.name, embeddedFileBytes(doc, file)]);
  expect(Object.fromEntries(files)).toEqual(BY_NAME);
});

test('poppler gets the same files out, and reads them on the cover', async () => {
  const bytes = await buildPortfolio(FILES, 'Portfolio');
  expect((await runJudge('pdfdetach', ['-saveall', 'a.pdf'], { 'a.pdf': bytes })).files).toMatchObject(BY_NAME);
  const text = await popplerText(bytes);
  for (const line of ['Portfolio mit 3 Dateien.', '2 KB · 05.03.2024', 'Rechnung 2.pdf']) expect(text).toContain(line);
});

test('a long list goes on over further pages', async () => {
  // Sixty files of one name also need sixty different names, or the list would come out shorter.
  const doc = await loadPdf(await buildPortfolio(new Array(60).fill(FILES[1]), 'Portfolio'));
  expect([doc.getPageCount(), listEmbeddedFiles(doc).length]).toEqual([3, 60]);
});
