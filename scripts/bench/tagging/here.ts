import { checkAccessibility } from '../../../src/checks/accessibility/check-accessibility.ts';
import { repairAccessibility } from '../../../src/checks/accessibility/repair-accessibility.ts';
import { loadPdf, savePdf } from '../../../src/pdf/document.ts';
import { openRenderDocument } from '../../../src/pdf/render-document.ts';
import { longDocument } from '../first-page/document.ts';

export async function prepare() {
  const bytes = await longDocument();
  return async () => {
    const [proxy, doc] = await Promise.all([openRenderDocument(bytes), loadPdf(bytes)]);
    const items = await checkAccessibility({ doc, proxy });
    await repairAccessibility(
      doc,
      { name: 'Vertrag.pdf', proxy },
      items.map(({ id }) => id),
    );
    setTimeout(() => proxy.loadingTask.destroy());
    return savePdf(doc);
  };
}
