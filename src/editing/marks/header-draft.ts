/** The texts of headers and footers, or of page numbers, while their dialog is open. */

import { createDialogDraft } from '../../workspace/documents/dialog-draft.ts';
import type { HeaderKind } from './mark-tables.ts';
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

export const typedHeader = (draft: HeaderDraft) =>
  allTexts(draft) === allTexts(FRESH[draft.kind]) ? '' : allTexts(draft);

export const headerDraftStore = createDialogDraft('header', 'edit', typedHeader);

export const startHeader = (documentId: string, kind: HeaderKind) =>
  headerDraftStore.setState({ [documentId]: FRESH[kind] });

export const dropHeader = (documentId: string) => headerDraftStore.setState({ [documentId]: undefined });
