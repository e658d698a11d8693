/**
 * Where artifacts and tagged content stand inside each other, the artifact gives way: what is read stays read. Marks lose
 * languages that there can't be.
 */

import type { PDFDict, PDFDocument } from '@cantoo/pdf-lib';
import { type ContentOp, parseContentOps } from '../../pdf/content/content-ops.ts';
import { serializeOperation } from '../../pdf/content/content-write.ts';
import { type ContentEdit, readPageContent, spliceContent } from '../../pdf/content/page-content.ts';
import { writePageContents } from '../../pdf/content/write-contents.ts';
import { dictAt, pdfName } from '../../pdf/objects/dict-entries.ts';
import { pageResources, rewriteForms } from '../../pdf/resources/stream-content.ts';
import { dropMisnamedLanguages, withoutMisnamedLanguage } from '../accessibility/mark-languages.ts';
import { opensArtifact, opensSequence } from '../marked-content.ts';
import { type ElementFinder, elementFinders } from '../tagged-content.ts';
import { drawnName } from './content-spans.ts';
import { drawsTagged } from './form-contents.ts';
import { artifactDropper, asContent } from './old-marks.ts';

/** An artifact that has a tag of its own keeps its place in the tree. */
function asTagged({ operands: [, properties], start, end }: ContentOp): ContentEdit {
  // The properties go over unchanged and only the name becomes Span: `/Artifact <</MCID 3>> BDC`
  // turns into `/Span <</MCID 3>> BDC`, so the id by which the tree finds this content still
  // holds. The closing EMC needs no edit.
  const operands = [{ type: 'name' as const, value: 'Span' }, properties];
  return { start, end, text: serializeOperation({ operator: 'BDC', operands }) };
}

/** What an artifact held becomes loose content, which gets its marks like any other. */
export async function untangleMarks(doc: PDFDocument): Promise<void> {
  dropMisnamedLanguages(doc);
  const elementsIn = elementFinders(doc);
  const dropArtifacts = artifactDropper(doc);

  const untangle = (ops: readonly ContentOp[], elementOf: ElementFinder, resources: PDFDict | undefined) => {
    // A stack of the sequences open at this point. Those that are neither tagged nor artifacts are
    // pushed too, since each EMC pops one entry, whatever it closes.
    const open: { op: ContentOp; isTagged: boolean; isArtifact: boolean }[] = [];
    // As a set, since an artifact around two tagged sequences is met twice but may be edited only
    // once.
    const crossed = new Set<ContentOp>();
    const takeArtifactsAround = () => {
      for (const { op, isArtifact } of open) if (isArtifact) crossed.add(op);
    };
    // With `/Artifact BMC /P <</MCID 0>> BDC … EMC EMC`, where id 0 has an element, the artifact
    // is pushed first; the P then finds it open and adds it to `crossed`. A form's content isn't
    // on this stack, so each Do is judged by the form it draws.
    for (const op of ops) {
      // Taken before this operation is pushed, so it speaks only of the sequences around it.
      const isInside = open.some(({ isTagged }) => isTagged);
      if (opensSequence(op)) {
        const isTagged = elementOf(op) !== undefined;
        const isArtifact = opensArtifact(op);
        if (isTagged) takeArtifactsAround();
        if (isArtifact && (isInside || isTagged)) crossed.add(op);
        open.push({ op, isTagged, isArtifact });
      } else if (op.operator === 'EMC') open.pop();
      else if (op.operator === 'Do' && isInside)
        dropArtifacts(dictAt(resources, 'XObject')?.get(pdfName(drawnName(op))));
      else if (op.operator === 'Do' && drawsTagged(doc, op, resources)) takeArtifactsAround();
    }
    const released = [...crossed].map((op) => (elementOf(op) ? asTagged(op) : asContent(op)));
    // Crossed openings are left out here because they have their edit already, and two edits of
    // the same bytes would clash.
    return [...released, ...ops.filter((op) => !crossed.has(op)).flatMap(withoutMisnamedLanguage)];
  };
  const changed = (content: Uint8Array, edits: ContentEdit[]) =>
    edits.length > 0 ? spliceContent(content, edits) : undefined;

  await writePageContents(async (write) => {
    for (const page of doc.getPages()) {
      const resources = pageResources(page);
      const content = readPageContent(doc, page);
      const untangled = changed(
        content,
        untangle(parseContentOps(content), elementsIn(page.node, resources), resources),
      );
      if (untangled) write(page, untangled);
    }
  });
  // Each form starts with an empty stack of its own.
  rewriteForms(doc, (content, resources, form) =>
    changed(content, untangle(parseContentOps(content), elementsIn(form, resources), resources)),
  );
}
