import { degrees } from '@cantoo/pdf-lib';
import { editDocument } from '../../../src/workspace/documents/edit-document.ts';
import { openDocumentBytes } from '../../../src/workspace/files/open-document.ts';
import { bigDocument } from '../big-document/document.ts';
import { pageStands, showProgram } from '../program-window.tsx';

/**
 * For each of five edits: the longest time for which a timer gets no turn, and the longest single task (0 below 50 ms).
 * A timer also waits for all that is queued before it; a click or a key only for the task that runs.
 */
export async function measure(): Promise<string> {
  showProgram();
  const id = (await openDocumentBytes('Bench.pdf', await bigDocument()))!;
  await pageStands(id);
  const blocks: number[] = [];
  const tasks: number[] = [];
  for (let edit = 0; edit < 5; edit++) {
    let last = performance.now();
    let longest = 0;
    const seen: PerformanceEntry[] = [];
    const observer = new PerformanceObserver((list) => seen.push(...list.getEntries()));
    observer.observe({ type: 'longtask' });
    const timer = setInterval(() => {
      longest = Math.max(longest, performance.now() - last);
      last = performance.now();
    });
    await editDocument(id, 'Seite drehen', (doc) => doc.getPage(0).setRotation(degrees(edit % 2 ? 0 : 180)));
    await pageStands(id);
    clearInterval(timer);
    blocks.push(Math.round(longest));
    // The running task is reported only once it has ended.
    await new Promise((done) => setTimeout(done));
    tasks.push(Math.max(0, ...[...seen, ...observer.takeRecords()].map(({ duration }) => duration)));
    observer.disconnect();
  }
  return `${blocks.join(', ')} ms; longest single task ${tasks.join(', ')} ms`;
}
