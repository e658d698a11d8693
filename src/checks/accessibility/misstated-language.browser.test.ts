/*
 * Runs small one-page documents through check and repair for the finding `lang`. Each case saves a
 * document with a stated language, opens the bytes for both libraries, compares the verdict and
 * then reads the language back from the repaired `doc`.
 */
import { expect, onTestFinished, test } from 'vitest';
import { loadPdf, savePdf } from '../../pdf/document.ts';
import { openRenderDocument } from '../../pdf/render-document.ts';
import { readDocumentLanguage } from '../catalog-readers.ts';
import { checkAccessibility } from './check-accessibility.ts';
import { documentOf, show } from './page-fixture.ts';
import { repairAccessibility } from './repair-accessibility.ts';

const TEXT = 'Der Vertrag ist mit dem Tag der Unterschrift, die auf der letzten Seite steht, bindend.';

// German text under en-US warns and becomes de-DE. Under de-CH it passes and keeps its region, as
// only the first two letters count. A span marked de-DE explains the German, so en-US stays.
test.each([
  ['en-US', show(TEXT, 50, 700), 'warn', 'de-DE'],
  ['de-CH', show(TEXT, 50, 700), 'pass', 'de-CH'],
  ['en-US', `/Span <</Lang (de-DE)>> BDC ${show(TEXT, 50, 700)} EMC`, 'pass', 'en-US'],
])('a German text in a document in %s: %s', async (stated, content, verdict, repaired) => {
  const source = await documentOf(content);
  source.setLanguage(stated);
  const bytes = await savePdf(source);
  const [doc, proxy] = await Promise.all([loadPdf(bytes), openRenderDocument(bytes)]);
  onTestFinished(() => proxy.loadingTask.destroy());
  const items = await checkAccessibility({ doc, proxy });
  expect(items.find(({ id }) => id === 'lang')?.verdict).toBe(verdict);
  await repairAccessibility(doc, { name: 'Vertrag.pdf', proxy }, ['lang']);
  expect(readDocumentLanguage(doc)).toBe(repaired);
});
