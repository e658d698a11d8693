/*
 * Prints what one page of a sample PDF holds: the start of its decoded content, its first text
 * runs and its fonts. The environment chooses: F names the file, P the page counted from 0, and N
 * how many bytes of content to show. Nothing is asserted, so the test fails only when something
 * throws.
 */
import { readFileSync } from 'node:fs';
import { test } from 'vitest';
import { loadPdf } from '../src/pdf/document.ts';
import { readPageRuns } from '../src/pdf/content/page-runs.ts';
import { decodeLatin1 } from '../src/crypto/bytes.ts';
import { PDFName, PDFDict } from '@cantoo/pdf-lib';
test('dump', async () => {
  const file = process.env.F!; const p = Number(process.env.P ?? 0);
  const t = performance.now();
  const doc = await loadPdf(new Uint8Array(readFileSync(`/work/shared/samples/pdf/${file}`)));
  console.log('load', performance.now() - t);
  const page = doc.getPage(p);
  const { content, runs, ops } = readPageRuns(doc, page);
  // Counted from the same start as the load time, so it includes the loading.
  console.log('runs', performance.now() - t, content.length, ops.length, runs.length);
  console.log(decodeLatin1(content.subarray(0, Number(process.env.N ?? 1500))));
  for (const r of runs.slice(0, 8)) console.log(r.index, r.font, r.info?.baseFont, r.fontSize, r.origin, r.end, r.advance, r.glyphs);
  const fonts = page.node.Resources()!.lookup(PDFName.of('Font')) as PDFDict;
  for (const k of fonts.keys().slice(0, 6)) { const f = fonts.lookup(k) as PDFDict; console.log(String(k), String(f).slice(0, 900)); 
   // A printed dictionary shows indirect entries as bare references. Looking these four up follows
   // the reference and prints what stands behind it.
   for (const e of ['DescendantFonts','Encoding','FontDescriptor','Widths']) { const v = f.lookup(PDFName.of(e)); if (v) console.log('   ', e, String(v).slice(0, 500)); } }
});
