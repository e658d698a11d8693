/*
 * Turns the first page of a big document five times and gives the longest block of the window for
 * each turn. The time right after opening is measured first and reported apart, so that its work
 * doesn't count as an edit's.
 */
import { degrees } from '@cantoo/pdf-lib';
import { delay } from '../../../src/pdf/pause.ts';
import { editDocument } from '../../../src/workspace/documents/edit-document.ts';
import { openDocumentBytes } from '../../../src/workspace/files/open-document.ts';
import { bigDocument } from '../big-document/document.ts';
import { longestBlock } from '../longest-block.ts';
import { pageStands, showProgram } from '../program-window.tsx';

export async function measure(): Promise<string> {
  showProgram();
  const id = (await openDocumentBytes('Bench.pdf', await bigDocument()))!;
  await pageStands(id);
  // The sidebar and the tools' parts follow the first page. That is the opening's work, and is told apart.
  const opening = await longestBlock(() => delay(500));
  const blocks: number[] = [];
  for (let edit = 0; edit < 5; edit++) {
    const turn = async () => {
      // Edits 0, 2 and 4 set 180 degrees, 1 and 3 set 0, so no edit repeats the angle of the one
      // before.
      await editDocument(id, 'Seite drehen', (doc) => doc.getPage(0).setRotation(degrees(edit % 2 ? 0 : 180)));
      // Part of the measured work, so a block while the page is drawn again counts too.
      await pageStands(id);
    };
    blocks.push(await longestBlock(turn));
  }
  return `${blocks.join(', ')} ms; right after opening, without an edit, ${opening} ms`;
}
