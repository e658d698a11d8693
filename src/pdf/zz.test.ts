import { test } from 'vitest';
import { createPdf, loadPdf, savePdf } from './document.ts';
test('x', async () => {
  const doc = await createPdf();
  for (let i = 0; i < 100; i++) { const p = doc.addPage(); const s = doc.context.register(doc.context.stream(new Uint8Array(1e6).map((_, j) => (j * 7919 + i) % 251))); p.node.newXObject('I', s); }
  const b = await savePdf(doc);
  for (let i = 0; i < 3; i++) {
    let t = performance.now(); const d = await loadPdf(b); const l = performance.now() - t; t = performance.now(); await savePdf(d); console.log('load', l, 'save', performance.now() - t);
  }
}, 100000);
