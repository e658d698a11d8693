/*
 * Checks the long document for accessibility and repairs what can be repaired, then saves it, all
 * with the program's own code. Each run starts from a copy of the file and a new proxy, and the
 * items found by the check decide what the repair is asked to do.
 */
import { readAccessibility } from '../../../src/checks/accessibility/accessibility-commands.ts';
import { isRepairable } from '../../../src/checks/accessibility/check-item.ts';
import { repairAccessibility } from '../../../src/checks/accessibility/repair-accessibility.ts';
import { savePdf } from '../../../src/pdf/document.ts';
import { loadPdfForChange } from '../../../src/pdf/document-cache.ts';
import { openRenderDocument } from '../../../src/pdf/render-document.ts';
import { longDocument } from '../first-page/document.ts';

export async function prepare() {
  const file = await longDocument();
  return async () => {
    // Nothing is known of these bytes from the run before.
    const bytes = file.slice();
    const proxy = await openRenderDocument(bytes);
    const { items } = await readAccessibility({ id: 'bench', bytes, proxy }, new AbortController().signal);
    const doc = await loadPdfForChange(bytes);
    const ids = items.filter(isRepairable).map(({ id }) => id);
    const counts = await repairAccessibility(doc, { name: 'Vertrag.pdf', proxy }, ids);
    // A repair that gives no counts fails here too, as undefined equals no number of pages.
    if (counts?.pages !== proxy.numPages) throw new Error('Not all pages were tagged.');
    await savePdf(doc);
    setTimeout(() => proxy.loadingTask.destroy());
  };
}
