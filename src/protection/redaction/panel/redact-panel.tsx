/** The tool "Schwärzen": mark by hand or by search, choose the look, apply; and the way to sanitising. */

import { useState } from 'react';
import { pdfDocumentCache } from '../../../pdf/document-cache.ts';
import { Button } from '../../../ui/controls/button.tsx';
import { Hint } from '../../../ui/controls/hint.tsx';
import { LabelledChoice, SelectField } from '../../../ui/controls/labelled-choice.tsx';
import { Note } from '../../../ui/controls/note.tsx';
import { PanelSection } from '../../../ui/controls/panel-section.tsx';
import { SegmentedControl } from '../../../ui/controls/segmented-control.tsx';
import { TextInput } from '../../../ui/controls/text-input.tsx';
import { forPointer, isTouchScreen } from '../../../ui/taps.ts';
import { useLoaded } from '../../../ui/use-loaded.ts';
import { OnlyFields } from '../../../viewer/only-fields.tsx';
import { getDocument } from '../../../workspace/documents/document-store.ts';
import { rememberedChoice } from '../../../workspace/settings/remembered-choice.ts';
import type { DocumentProps } from '../../../workspace/tools/contributions.ts';
import { blackenedTextWarning } from '../../sanitising/blackened-text.ts';
import { SanitizeDialog } from '../../sanitising/sanitize-dialog.tsx';
import { REDACTION_FILLS, REDACTION_REASONS, shortReason } from '../redaction-marks.ts';
import { redactionMarksOf } from './mark-commands.ts';
import { ApplyFooter, MarksSection } from './marks-section.tsx';
import { SearchSection } from './search-section.tsx';
import { type MarkingMode, useMarking } from './use-marking.ts';

/**
 * `as const` keeps the values as the literals "text" and "area" instead of any string, so that
 * they fit MarkingMode.
 */
const MODES = [
  {
    value: 'text',
    label: 'Text',
    caption: forPointer(
      'Text mit der Maus auswählen; er wird sofort markiert.',
      'Text gedrückt halten und auswählen, dann auf „Schwärzung markieren“ tippen.',
    ),
  },
  {
    value: 'area',
    label: 'Bereich',
    caption: forPointer(
      'Einen Bereich aufziehen, auch über Bildern.',
      'Mit einem Finger einen Bereich aufziehen, auch über Bildern. Zwei Finger verschieben die Seite.',
    ),
  },
] as const;
const REASONS = REDACTION_REASONS.map((reason) => ({ value: reason, label: reason }));
/**
 * The key of each fill becomes its `value`, which is what "redact.fill" remembers. The colour
 * itself is looked up again at every render.
 */
const FILLS = Object.entries(REDACTION_FILLS).map(([value, fill]) => ({ value, ...fill }));

/** Asked for by its id: the panel keeps this while the document changes, and would keep its old bytes as well. */
const blackenedTextIn = (documentId: string) => async (signal: AbortSignal) => {
  // The document may be closed by the time this runs. Then there are no bytes, the result is
  // undefined and no warning is shown.
  const { bytes, password } = getDocument(documentId) ?? {};
  return bytes && blackenedTextWarning(await pdfDocumentCache(bytes, password), signal);
};

/**
 * The choices for reason, colour and text are joined into one `look`, which marking by hand and by
 * search both take for the marks they set. Marks that are there already keep theirs. The choices
 * are remembered beyond this panel, while the mode begins with "text" each time it is mounted.
 */
function RedactSections({ doc }: DocumentProps) {
  const [storedReason, setReason] = rememberedChoice('redact.reason', REDACTION_REASONS[0]);
  const [fillId, setFillId] = rememberedChoice('redact.fill', 'black');
  const [overlayKind, setOverlayKind] = rememberedChoice('redact.overlay', 'none');
  const [ownOverlay, setOwnOverlay] = rememberedChoice('redact.ownOverlay', '');
  const [mode, setMode] = useState<MarkingMode>('text');
  // What was remembered need not be in the list any more. The first reason then takes its place
  // for display and for new marks, while the stored value stays until another is chosen.
  const reason = REDACTION_REASONS.includes(storedReason) ? storedReason : REDACTION_REASONS[0];
  const fill = FILLS.find(({ value }) => value === fillId) ?? FILLS[0];
  // Built at every render, as two of the texts depend on what is chosen: the short form follows
  // the reason, and the person's own text is trimmed here, so "  § 5 IFG " becomes "§ 5 IFG". The
  // field below still shows it as typed.
  const overlays = [
    { value: 'none', label: 'Ohne Text', text: '' },
    { value: 'reason', label: `Grund in Kurzform (${shortReason(reason)})`, text: shortReason(reason) },
    { value: 'own', label: 'Eigener Text …', text: String(ownOverlay).trim() },
  ];
  // A remembered kind that is not in the list finds no entry and leaves the overlay undefined.
  const look = { reason, fill: fill.rgb, overlay: overlays.find(({ value }) => value === overlayKind)?.text };
  // The callback lets useMarking end the marking of areas by putting the mode back to "text"; the
  // switch below follows, as both read the same state.
  useMarking(doc.id, mode, look, () => setMode('text'));
  const { bytes, password } = doc;
  // Every edit that gives the document new bytes, marking included, has the marks read again.
  // Until that is done, `marks` lags behind the document, which is why useBlocked also looks at
  // the markings in work.
  const { value: marks, error } = useLoaded(() => redactionMarksOf({ bytes, password }), [bytes, password], {
    keep: true,
  });
  // Marking changes nothing about it, and applying gives the document another name.
  const { value: blackened } = useLoaded(blackenedTextIn(doc.id), [doc.id, doc.name]);
  // Made once and placed either first or last below, never in both. On a touch screen it changes
  // places when the count leaves 0 or returns to it, and React then mounts it anew: state kept
  // inside MarksSection would be lost at that moment.
  const marksSection = <MarksSection doc={doc} marks={marks} error={error} />;
  // A phone shows only the panel's beginning beside the page: what was marked by mistake is taken back there.
  const isFirst = isTouchScreen() && !!marks?.count;
  return (
    <>
      {isFirst && marksSection}
      <PanelSection>
        <Hint>
          Erst markieren, dann anwenden. Markierungen lassen sich speichern und prüfen; erst beim Anwenden wird der
          Inhalt entfernt.
        </Hint>
        {blackened && <Note tone="warn">{blackened}</Note>}
        <SelectField label="Grund" value={reason} onChange={setReason} options={REASONS} />
      </PanelSection>
      <PanelSection title="Markieren">
        <SegmentedControl label="Markieren" value={mode} onChange={setMode} options={MODES} />
        <Hint>{MODES.find(({ value }) => value === mode)?.caption}</Hint>
      </PanelSection>
      <SearchSection doc={doc} look={look} />
      <PanelSection title="Aussehen nach dem Anwenden">
        <LabelledChoice label="Füllfarbe" value={fill.value} onChange={setFillId} options={FILLS} />
        <SelectField label="Text auf der Schwärzung" value={overlayKind} onChange={setOverlayKind} options={overlays} />
        {overlayKind === 'own' && (
          <TextInput
            aria-label="Eigener Text auf der Schwärzung"
            placeholder="etwa: geschwärzt nach § 5 IFG"
            value={ownOverlay}
            onChange={({ target }) => setOwnOverlay(target.value)}
          />
        )}
        <Hint>Gilt für die Markierungen, die du ab jetzt setzt.</Hint>
      </PanelSection>
      {!isFirst && marksSection}
      <ApplyFooter doc={doc} marks={marks} />
    </>
  );
}

/**
 * The choice is made here so that the hooks of RedactSections, which read marks and listen for
 * marking, do not run at all for a document that is pure XFA. redactDocument refuses such a
 * document as well. Sanitising is offered for both kinds.
 */
export function RedactPanel({ doc }: DocumentProps) {
  // The dialog is mounted only while this is true, so it starts afresh each time it is opened.
  const [isSanitising, setSanitising] = useState(false);
  return (
    <>
      {doc.proxy.isPureXfa ? <OnlyFields /> : <RedactSections doc={doc} />}
      <PanelSection title="Bereinigen">
        <Hint>Metadaten, Skripte, Anlagen und ausgeblendete Ebenen vor der Weitergabe entfernen.</Hint>
        <Button size="sm" onClick={() => setSanitising(true)}>
          Dokument bereinigen
        </Button>
      </PanelSection>
      {isSanitising && <SanitizeDialog doc={doc} onClose={() => setSanitising(false)} />}
    </>
  );
}
