/** The texts of headers and footers, or of page numbers, while their dialog is open. */

import { createDialogDraft } from '../../workspace/documents/dialog-draft.ts';
import { type HeaderKind, MARK_SLOTS } from './mark-tables.ts';
import type { SlotTexts } from './page-marks.ts';

const NO_TEXTS: SlotTexts = { left: '', center: '', right: '' };

export interface HeaderDraft {
  kind: HeaderKind;
  header: SlotTexts;
  footer: SlotTexts;
}

/** What the dialog begins with. */
const FRESH: Record<HeaderKind, HeaderDraft> = {
  headerFooter: { kind: 'headerFooter', header: NO_TEXTS, footer: NO_TEXTS },
  pageNumbers: {
    kind: 'pageNumbers',
    header: NO_TEXTS,
    footer: { ...NO_TEXTS, center: 'Seite {seite} von {seiten}' },
  },
};

const allTexts = ({ header, footer }: HeaderDraft) => [header, footer].flatMap(Object.values).join('');

const typedHeader = (draft: HeaderDraft) => (allTexts(draft) === allTexts(FRESH[draft.kind]) ? '' : allTexts(draft));

/** What closing throws away. The text that the dialog begins with is quickly typed again, also where it was changed. */
export function addedTexts({ kind, header, footer }: HeaderDraft): string {
  const added = (texts: SlotTexts, fresh: SlotTexts) => MARK_SLOTS.map((slot) => texts[slot].slice(fresh[slot].length));
  return [...added(header, FRESH[kind].header), ...added(footer, FRESH[kind].footer)].join('');
}

export const headerDraftStore = createDialogDraft('header', 'edit', typedHeader);

export const startHeader = (documentId: string, kind: HeaderKind) =>
  headerDraftStore.setState({ [documentId]: FRESH[kind] });

export const dropHeader = (documentId: string) => headerDraftStore.setState({ [documentId]: undefined });
