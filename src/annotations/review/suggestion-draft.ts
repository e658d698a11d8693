/** The change that is being proposed for a place in the text. */

import type { CaretInfo } from '../../viewer/selection/selection-caret.ts';
import type { PageQuads } from '../../viewer/selection/selection-quads.ts';
import { createDialogDraft } from '../../workspace/documents/dialog-draft.ts';

/**
 * The presence of `part` tells the two shapes apart: marked text with its wording, or a bare caret
 * place that has none.
 */
export type SuggestionPlace = { part: PageQuads; original: string } | { place: CaretInfo };

interface SuggestionDraft {
  at: SuggestionPlace;
  text: string;
}

const present = ({ at }: SuggestionDraft) => ('part' in at ? at.original : '');

/**
 * The callback gives an empty string while the text still equals what `startSuggestion` filled in.
 * An untouched replacement of "Haus" therefore counts as empty, just like an insertion without
 * text.
 */
export const suggestionDraftStore = createDialogDraft<SuggestionDraft>('suggestion', 'comment', (draft) =>
  draft.text === present(draft) ? '' : draft.text,
);

export const startSuggestion = (documentId: string, at: SuggestionPlace) =>
  suggestionDraftStore.setState({ [documentId]: { at, text: 'part' in at ? at.original : '' } });

export const dropSuggestion = (documentId: string) => suggestionDraftStore.setState({ [documentId]: undefined });
