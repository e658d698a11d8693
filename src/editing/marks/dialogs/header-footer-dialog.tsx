/** The dialog for headers and footers, and in a smaller form for page numbers. */

import { useState } from 'react';
import type { Rgb } from '../../../pdf/geometry/colors.ts';
import { textLoss } from '../../../ui/close-after-asking.ts';
import { NumberField, typedNumber } from '../../../ui/controls/number-field.tsx';
import { TextInput } from '../../../ui/controls/text-input.tsx';
import type { OpenDocument } from '../../../workspace/documents/document-store.ts';
import { addedTexts, dropHeader, type HeaderDraft, headerDraftStore } from '../header-draft.ts';
import { MARK_SLOTS, SLOT_LABELS } from '../mark-tables.ts';
import { type HeaderFooterOptions, hasPageNumber, type SlotTexts, stampHeaderFooter } from '../page-marks.ts';
import { stampCountOf } from '../stamp-count.ts';
import { writePageMarks } from '../write-page-marks.ts';
import { CoveredNote } from './covered-note.tsx';
import { MarkDialogFrame } from './mark-dialog-frame.tsx';
import { PageRangeField } from './page-range-field.tsx';
import { ReplaceExistingToggle } from './replace-existing-toggle.tsx';
import { usePageChoice } from './use-page-choice.ts';

/**
 * Shares from 0 to 1, here a dark blue of about 24, 34 and 54 on a scale to 255.
 */
const COLOR: Rgb = [0.094, 0.133, 0.212];

/**
 * Texts come from the parent and go back to it; the inputs keep no state of their own.
 */
interface SlotInputsProps {
  legend: string;
  texts: SlotTexts;
  /**
   * Gets the full set of slots with the edited one exchanged, so the caller can store it as it is.
   */
  onChange: (texts: SlotTexts) => void;
}

/**
 * Takes its slots from MARK_SLOTS, the same table that the search for covered text goes through.
 * The legend is part of each input's label, since the placeholders alone are the same for header
 * and footer.
 */
function SlotInputs({ legend, texts, onChange }: SlotInputsProps) {
  return (
    <fieldset className="min-w-0">
      <legend className="mb-1.5 text-label font-semibold">{legend}</legend>
      <div className="grid grid-cols-3 gap-2">
        {MARK_SLOTS.map((slot) => (
          <TextInput
            key={slot}
            aria-label={`${legend} ${SLOT_LABELS[slot]}`}
            placeholder={`${SLOT_LABELS[slot]}…`}
            autoComplete="off"
            value={texts[slot]}
            onChange={({ target }) => onChange({ ...texts, [slot]: target.value })}
          />
        ))}
      </div>
    </fieldset>
  );
}

/**
 * The texts live in headerDraftStore under the document's id, while size, margin, first number and
 * pages are local state and start afresh with each mounting. A draft of the kind pageNumbers hides
 * the header inputs and counts marks of another kind.
 */
export function HeaderFooterDialog({ doc, draft }: { doc: OpenDocument; draft: HeaderDraft }) {
  const { header, footer } = draft;
  const numbersOnly = draft.kind === 'pageNumbers';
  // Spreads the current draft first, so that a change of the footer keeps the header and the kind.
  const change = (texts: Partial<HeaderDraft>) => headerDraftStore.setState({ [doc.id]: { ...draft, ...texts } });
  // Closing means dropping the draft, and the typed texts go with it. The frame calls this for its
  // removal button too.
  const close = () => dropHeader(doc.id);
  const pageCount = doc.proxy.numPages;
  const [size, setSize] = useState('9');
  const [margin, setMargin] = useState('28');
  const [startNumber, setStartNumber] = useState('1');
  const [replace, setReplace] = useState(true);
  const choice = usePageChoice(pageCount);
  const kind = numbersOnly ? 'PageNumber' : 'HeaderFooter';
  const count = stampCountOf(doc, kind);

  // Built anew on each render from the draft and the typed fields. An unreadable page range leaves
  // pages undefined, which stands for all pages, so confirm has to check the range before these
  // options are written.
  const options: HeaderFooterOptions = {
    header,
    footer,
    size: typedNumber(size, 9),
    margin: typedNumber(margin, 28, true),
    startNumber: typedNumber(startNumber, 1),
    color: COLOR,
    pages: choice.pages,
    fileName: doc.name,
    replace: count > 0 && replace,
  };
  // Shows the first page that would be changed: for pages [2, 4] that is index 2. Without a
  // choice, or with an unreadable one, it is the first page of the document.
  const previewPage = choice.pages?.[0] ?? 0;
  const title = numbersOnly ? 'Seitenzahlen' : 'Kopf- und Fußzeile';
  // Both halves form one German sentence, place first and then the verb. For page numbers with a
  // number in the draft it reads "Oben werden nur Seitenzahlen ersetzt."
  const place = numbersOnly ? 'Oben' : 'Wo du oben oder unten nichts einträgst,';
  const stayingNote = `${place} ${hasPageNumber(draft) ? 'werden nur Seitenzahlen ersetzt' : 'bleiben sie'}.`;
  // A failed check stores the reason, shown through choice.error, and leaves the dialog open with
  // its draft. Dropping the draft before the write loses nothing, as the options of this render
  // already hold the texts.
  const confirm = () => {
    if (!choice.check()) return;
    close();
    void writePageMarks(doc.id, { label: title, headerFooter: options });
  };

  // Confirming needs at least one slot with more than blanks. The preview narrows the pages to the
  // one shown, while CoveredNote gets the full choice and looks through all of those pages.
  return (
    <MarkDialogFrame
      doc={doc}
      onClose={close}
      kind={kind}
      count={count}
      title={title}
      description="Platzhalter: {seite}, {seiten}, {datum}, {datei}."
      removalLabel={numbersOnly ? 'Seitenzahlen und Fußzeilen entfernen' : 'Kopf- und Fußzeilen entfernen'}
      confirmLabel="Hinzufügen"
      canConfirm={[header, footer].some((texts) => Object.values(texts).some((text) => text.trim()))}
      onConfirm={confirm}
      previewPage={previewPage}
      options={options}
      apply={(loaded) => stampHeaderFooter(loaded, { ...options, pages: [previewPage] })}
      error={choice.error}
      loss={textLoss(addedTexts(draft))}
    >
      {!numbersOnly && <SlotInputs legend="Kopfzeile" texts={header} onChange={(texts) => change({ header: texts })} />}
      <SlotInputs legend="Fußzeile" texts={footer} onChange={(texts) => change({ footer: texts })} />
      <div className="grid grid-cols-3 items-end gap-2 sm:gap-4">
        <NumberField label="Schriftgröße (pt)" min={5} max={36} value={size} onChange={setSize} />
        <NumberField label="Abstand zum Rand (pt)" min={0} max={200} value={margin} onChange={setMargin} />
        <NumberField label="Beginnen mit Nummer" min={1} value={startNumber} onChange={setStartNumber} />
      </div>
      <CoveredNote doc={doc} texts={options} replace={options.replace} remedy="Ein anderer Abstand zum Rand" />
      <PageRangeField value={choice.text} onChange={choice.setText} count={pageCount} />
      <ReplaceExistingToggle
        count={count}
        what="Kopf- oder Fußzeilen"
        staying={stayingNote}
        replace={replace}
        onChange={setReplace}
      />
    </MarkDialogFrame>
  );
}
