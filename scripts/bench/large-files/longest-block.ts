import { degrees } from '@cantoo/pdf-lib';
import { editDocument } from '../../../src/workspace/documents/edit-document.ts';
import { openDocumentBytes } from '../../../src/workspace/files/open-document.ts';
import { bigDocument } from '../big-document/document.ts';
import { pageStands, showProgram } from '../program-window.tsx';

/** The longest time for which the window takes no message, in each of five edits. */
export async function measure(): Promise<string> {
  showProgram();
  const id = (await openDocumentBytes('Bench.pdf', await bigDocument()))!;
  await pageStands(id);
  const blocks: number[] = [];
  for (let edit = 0; edit < 5; edit++) {
    let last = performance.now();
    let longest = 0;
    const timer = setInterval(() => {
      longest = Math.max(longest, performance.now() - last);
      last = performance.now();
    });
    await editDocument(id, 'Seite drehen', (doc) => doc.getPage(0).setRotation(degrees(edit % 2 ? 0 : 180)));
    await pageStands(id);
    clearInterval(timer);
    blocks.push(Math.round(longest));
  }
  return `${blocks.join(', ')} ms`;
}
