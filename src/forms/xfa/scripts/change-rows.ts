/**
 * Adds rows to an XFA form and takes them out. The rendering engine draws a row for each element in the form's data, so
 * the document is saved with another element, or without one, and opened again.
 */

import type { PDFDocumentProxy } from 'pdfjs-dist';
import { type DrawnNode, nameInForm } from '../../../pdf/xfa/xfa-inputs.ts';
import { notify } from '../../../ui/notify.ts';
import { runDocumentTask } from '../../../workspace/documents/document-task.ts';
import { currentBytes, replaceDocumentBytes } from '../../../workspace/documents/edit-document.ts';
import { saveEntries } from '../../../workspace/documents/pending-input.ts';
import { groupAround, namedChildren, type XfaNode } from './drawn-form.ts';
import type { RowChangeKind } from './parse-script.ts';
import type { XfaRows } from './rows.ts';

/** The groups from the top of the form down. It holds in the next version of the document too. */
type Address = { name: string; index: number }[];

export interface RowChange extends Pick<XfaRows, 'name' | 'repeats'> {
  kind: RowChangeKind;
  group: Address;
  /** Of the row to take out. */
  index: number;
}

export function addressOf(group: XfaNode): Address {
  const outer = groupAround(group);
  if (!outer) return group.name ? [{ name: group.name, index: 0 }] : [];
  return [...addressOf(outer), { name: group.name, index: namedChildren(outer, group.name).indexOf(group) }];
}

/** A group that goes on on the next page has a part on each. */
type Parts = DrawnNode[];

function groupsNamed(parts: Parts, name: string): Parts[] {
  const found = new Map<string | undefined, Parts>();
  const walk = ({ children = [] }: DrawnNode) => {
    for (const child of children) {
      if (!child) continue;
      const id = child.attributes?.id;
      if (nameInForm(child) === name) found.set(id, [...(found.get(id) ?? []), child]);
      else if (!nameInForm(child)) walk(child);
    }
  };
  parts.forEach(walk);
  return [...found.values()];
}

/** What the engine's worker has to do to which element of the data. Null when the form doesn't allow it. */
function entryFor(proxy: PDFDocumentProxy, change: RowChange): [key: string, entry: object] | null {
  const { kind, index, name, repeats } = change;
  let group: Parts | undefined = [proxy.allXfaHtml as DrawnNode];
  for (const step of change.group) group = group && groupsNamed(group, step.name)[step.index];
  const rows = groupsNamed(group ?? [], name);
  const keyOf = (parts: Parts | undefined) => parts?.map(({ attributes }) => attributes?.xfaData).find((key) => key);
  const isAllowed = kind === 'add' ? rows.length < repeats.most : rows.length > repeats.fewest;
  if (!isAllowed) return null;
  const row = keyOf(kind === 'add' ? rows.at(-1) : rows[index]);
  if (row) return [row, { rows: kind === 'add' ? { added: 1 } : { isRemoved: true } }];
  const around = keyOf(group);
  const isFirst = kind === 'add' && rows.length === 0 && repeats.element && around;
  if (!isFirst) throw new Error('Wo die Zeile in den Daten des Formulars steht, ist nicht zu finden.');
  return [around, { rows: { first: repeats.element } }];
}

const LABELS: Record<RowChangeKind, string> = { add: 'Zeile hinzufügen', remove: 'Zeile entfernen' };

/** `seen` is what the person saw when asking. */
export async function changeRows(id: string, seen: PDFDocumentProxy, change: RowChange): Promise<void> {
  const label = LABELS[change.kind];
  await runDocumentTask(id, label, async (record) => {
    const { proxy, bytes } = record;
    // With a double click, the next row stands there by now.
    if (change.kind === 'remove' && proxy !== seen) return;
    const entry = entryFor(proxy, change);
    if (!entry) {
      notify.info(change.kind === 'add' ? 'Mehr davon sieht das Formular nicht vor.' : 'Das muss im Formular bleiben.');
      return;
    }
    const previous = await currentBytes(record);
    const changed = await saveEntries(proxy, bytes, (waiting) => [...waiting, entry]);
    await replaceDocumentBytes(id, changed, label, previous);
  });
}
