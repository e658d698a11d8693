/**
 * Alternative texts that are typed and not yet in the document. They outlast other edits and the panel, and saving or
 * closing the document writes them first.
 */

import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { createStore } from '../../ui/create-store.ts';
import { notify } from '../../ui/notify.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { editDocument } from '../../workspace/documents/edit-document.ts';
import { noteDraft, registerDraftEditor } from '../../workspace/documents/open-drafts.ts';
import { type FigureEntry, listFigures, setFigureAlts } from './figures.ts';

/** By the `ref` of their figures. */
type Drafts = Readonly<Record<string, string>>;

export const altTextStore = createStore<{ drafts: Record<string, Drafts | undefined> }>(() => ({ drafts: {} }));

const draftsOf = (id: string): Drafts => altTextStore.getState().drafts[id] ?? {};

function keepDrafts(id: string, texts: [ref: string, text: string][]): void {
  const { [id]: _, ...others } = altTextStore.getState().drafts;
  altTextStore.setState({ drafts: texts.length > 0 ? { ...others, [id]: Object.fromEntries(texts) } : others });
  noteDraft(id);
}

export function typeAltText(id: string, { ref, alt }: FigureEntry, text: string): void {
  const others = Object.entries(draftsOf(id)).filter(([other]) => other !== ref);
  keepDrafts(id, text === alt ? others : [...others, [ref, text]]);
}

/** Drafts for figures that have left the document don't count. */
export function changedAltTexts(figures: readonly FigureEntry[], drafts: Drafts = {}): Map<string, string> {
  return new Map(figures.filter(({ ref, alt }) => (drafts[ref] ?? alt) !== alt).map(({ ref }) => [ref, drafts[ref]]));
}

const isTyping = (id: string) => id in altTextStore.getState().drafts;

export async function saveAltTexts(id: string): Promise<void> {
  const record = getDocument(id);
  if (!record || !isTyping(id)) return;
  const typed = draftsOf(id);
  const changed = changedAltTexts(listFigures(await pdfDocumentCache(record.bytes, record.password)), typed);
  if (changed.size > 0) {
    if (!(await editDocument(id, 'Alternativtexte', (doc) => setFigureAlts(doc, changed)))) return;
    notify.ok(changed.size === 1 ? 'Ein Alternativtext gespeichert.' : `${changed.size} Alternativtexte gespeichert.`);
  }
  // What was typed while the edit ran is still a draft.
  keepDrafts(
    id,
    Object.entries(draftsOf(id)).filter(([ref, text]) => text !== typed[ref]),
  );
}

registerDraftEditor({
  name: 'altTexts',
  record: (id) => altTextStore.getState().drafts[id],
  reopen: (id, drafts) => keepDrafts(id, Object.entries(drafts as Drafts)),
  isTyping,
  write: saveAltTexts,
  discard: (id) => keepDrafts(id, []),
});
