/** Turns the selected text, or the place that was clicked, into a proposed change. */

import { Replace, TextCursorInput } from 'lucide-react';
import { useEffect, useRef } from 'react';
import { textLoss } from '../../ui/close-after-asking.ts';
import { Button } from '../../ui/controls/button.tsx';
import { FormDialog } from '../../ui/controls/form-dialog.tsx';
import { Hint } from '../../ui/controls/hint.tsx';
import { PanelSection } from '../../ui/controls/panel-section.tsx';
import { TextField } from '../../ui/controls/text-input.tsx';
import { notify } from '../../ui/notify.ts';
import { forPointer } from '../../ui/taps.ts';
import { caretOnLetters, onLetters } from '../../viewer/selection/letter-quads.ts';
import { selectedViewerText } from '../../viewer/selection/selection.ts';
import { type CaretInfo, selectionCaret } from '../../viewer/selection/selection-caret.ts';
import { type PageQuads, selectionQuads } from '../../viewer/selection/selection-quads.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { currentAuthor } from '../../workspace/settings/settings.ts';
import type { DocumentProps } from '../../workspace/tools/contributions.ts';
import { editComments } from '../comments/comment-commands.ts';
import { textToInsert } from './suggested-line.ts';
import { dropSuggestion, type SuggestionPlace, startSuggestion, suggestionDraftStore } from './suggestion-draft.ts';
import { addInsertSuggestion, addReplaceSuggestion } from './suggestions.ts';

/**
 * `parts` holds selected text by page, `place` a caret. Replacing needs the first, inserting the
 * second.
 */
interface Snapshot {
  parts: PageQuads[];
  text: string;
  place: CaretInfo | null;
}

const NOTHING: Snapshot = { parts: [], text: '', place: null };

/** The last selection or caret in the pages: pressing a button takes both away. A new version's text may stand elsewhere. */
function useLastSelection(documentId: string, version: number) {
  // A ref and not state: the buttons read it when clicked, and a moving selection needs no new
  // rendering.
  const last = useRef(NOTHING);
  const take = () => {
    const [parts, place] = [selectionQuads(documentId), selectionCaret(documentId)];
    // An empty reading is ignored, which is what keeps the last one alive after the focus has left
    // the page.
    if (parts.length === 0 && !place) return;
    // Line breaks and runs of blanks become single blanks, so the text fits a one-line field.
    last.current = { parts, place, text: selectedViewerText(documentId).replace(/\s+/g, ' ').trim() };
  };
  // biome-ignore lint/correctness/useExhaustiveDependencies: begins anew with each document and version
  useEffect(() => {
    last.current = NOTHING;
    document.addEventListener('selectionchange', take);
    return () => document.removeEventListener('selectionchange', take);
  }, [documentId, version]);
  // The buttons call `take` on pointer down as well, while the selection still stands, in case the
  // last change was not yet taken.
  return { last, take };
}

/**
 * Writes the suggestion as a comment edit. The place is fitted to the letters inside the edit,
 * just before the annotation is added.
 */
function suggest(documentId: string, request: SuggestionPlace, typed: string) {
  const author = currentAuthor();
  // A function, so that the document is looked up when the edit runs and not when the dialog is
  // submitted. It must still be open then.
  const currentProxy = () => getDocument(documentId)!.proxy;
  if ('part' in request) {
    return editComments(documentId, 'Ersetzen vorschlagen', async (doc) => {
      // One part goes in, so the first result is the one wanted. Its page counts from 1, the
      // annotation's from 0.
      const [{ page, quads }] = await onLetters(currentProxy(), [request.part]);
      addReplaceSuggestion(doc, page - 1, quads, request.original, typed.trim(), author);
    });
  }
  const { page, height, before } = request.place;
  return editComments(documentId, 'Einfügen vorschlagen', async (doc) => {
    const point = await caretOnLetters(currentProxy(), request.place);
    // Typed right after "Hallo", "liebe " becomes " liebe"; after "Hallo " it stays as typed, and
    // the blanks are sorted out when the suggestion is applied.
    addInsertSuggestion(doc, page - 1, point, height, before, textToInsert(before, typed), author);
  });
}

/**
 * Open exactly as long as the store has a draft for this document; dropping the draft closes it.
 */
function SuggestionDialog({ documentId }: { documentId: string }) {
  const draft = suggestionDraftStore((drafts) => drafts[documentId]);
  if (!draft) return null;
  const { at: request, text } = draft;
  // The request is either a struck part or a caret place, and the presence of `part` tells them
  // apart.
  const replaces = 'part' in request;
  const close = () => dropSuggestion(documentId);
  return (
    <FormDialog
      width="sm"
      title={replaces ? 'Ersetzen vorschlagen' : 'Einfügen vorschlagen'}
      description={
        replaces ? `Statt „${request.original}“:` : `Nach „${request.place.before.trim() || 'dem Zeilenanfang'}“:`
      }
      submitLabel="Vorschlagen"
      canSubmit={text.trim() !== ''}
      loss={!replaces && textLoss(text)}
      onClose={close}
      onSubmit={() => {
        // Dropping the draft here loses nothing, as `request` and `text` were taken from it for
        // this rendering.
        close();
        getSelection()?.removeAllRanges();
        void suggest(documentId, request, text);
      }}
    >
      <TextField
        label={replaces ? 'Neuer Text' : 'Einzufügender Text'}
        autoComplete="off"
        value={text}
        // Whoever types at once means the new words, not the old ones with these behind them.
        onFocus={({ target }) => replaces && text === request.original && target.select()}
        onChange={({ target }) => suggestionDraftStore.setState({ [documentId]: { ...draft, text: target.value } })}
      />
    </FormDialog>
  );
}

export function SuggestChangeSection({ doc }: DocumentProps) {
  const { last, take } = useLastSelection(doc.id, doc.version);

  // Checks from the broadest to the narrowest: some text, then one page and one quad. Applying a
  // suggestion later looks for a single line, by the first quad alone. The field starts with the
  // old text, which is selected on focus.
  const replace = () => {
    const { parts, text } = last.current;
    if (parts.length === 0 || !text) notify.info('Erst den Text markieren, der ersetzt werden soll.');
    else if (parts.length > 1 || parts[0].quads.length > 1)
      notify.info('Bitte nur Text innerhalb einer Zeile markieren.');
    else startSuggestion(doc.id, { part: parts[0], original: text });
  };
  const insert = () => {
    const { parts, place } = last.current;
    // A selection rules out inserting even if a caret was found with it, since it would be unclear
    // which end is meant.
    if (place && parts.length === 0) startSuggestion(doc.id, { place });
    else
      notify.info(
        forPointer(
          'Erst an die Stelle im Text klicken, an der etwas eingefügt werden soll.',
          'Erst auf die Stelle im Text tippen, an der etwas eingefügt werden soll.',
        ),
      );
  };

  return (
    <PanelSection title="Änderung vorschlagen">
      <div className="grid grid-cols-2 gap-2">
        <Button size="sm" icon={<Replace aria-hidden />} onPointerDown={take} onClick={replace}>
          Ersetzen
        </Button>
        <Button size="sm" icon={<TextCursorInput aria-hidden />} onPointerDown={take} onClick={insert}>
          Einfügen
        </Button>
      </div>
      <Hint>
        Text markieren oder in den Text {forPointer('klicken', 'tippen')}, dann wählen. Vorschläge lassen sich in der
        Kommentarliste übernehmen.
      </Hint>
      <SuggestionDialog documentId={doc.id} />
    </PanelSection>
  );
}
