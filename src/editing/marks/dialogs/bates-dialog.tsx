/** The dialog for Bates numbers. */

import { useState } from 'react';
import { LabelledChoice } from '../../../ui/controls/labelled-choice.tsx';
import { NumberField, typedNumber } from '../../../ui/controls/number-field.tsx';
import { TextField } from '../../../ui/controls/text-input.tsx';
import { notify } from '../../../ui/notify.ts';
import { MARK_SLOTS, type MarkSlot, SLOT_LABELS } from '../mark-tables.ts';
import { type BatesOptions, batesLabel, stampBates } from '../page-marks.ts';
import { stampCountOf } from '../stamp-count.ts';
import { writePageMarks } from '../write-page-marks.ts';
import { CoveredNote } from './covered-note.tsx';
import { MarkDialogFrame, type MarkDialogProps } from './mark-dialog-frame.tsx';
import { ReplaceExistingToggle } from './replace-existing-toggle.tsx';

/**
 * The values are also the keys under which the texts for CoveredNote are built, so they have to
 * stay the names of the two edges.
 */
const POSITIONS = [
  { value: 'header', label: 'Oben' },
  { value: 'footer', label: 'Unten' },
] as const;

const SLOTS = MARK_SLOTS.map((value) => ({ value, label: SLOT_LABELS[value] }));

/**
 * Serves as the field's max and again as the limit in the options, because the frame turns off
 * form validation and a larger number can still be typed.
 */
const MOST_DIGITS = 12;

/**
 * Keeps the settings as local state and derives one options object from them on every render. The
 * preview, the sample label, the note about covered text and the final write all take that object,
 * so they agree with each other.
 */
export function BatesDialog({ doc, onClose }: MarkDialogProps) {
  const [prefix, setPrefix] = useState('');
  const [suffix, setSuffix] = useState('');
  // Numbers are kept as typed text, so that a field can be empty or half filled while someone
  // edits it. They become numbers in the options below.
  const [start, setStart] = useState('1');
  const [digits, setDigits] = useState('6');
  const [position, setPosition] = useState<BatesOptions['position']>('footer');
  const [slot, setSlot] = useState<MarkSlot>('right');
  const [replace, setReplace] = useState(true);
  const count = stampCountOf(doc, 'Bates');

  // Digits are held between 1 and 12, so a typed 20 counts as 12. Replacing also needs a count
  // above 0: the toggle starts as true but is hidden without earlier marks, and CoveredNote skips
  // its search when told that marks are replaced.
  const options: BatesOptions = {
    prefix,
    suffix,
    start: typedNumber(start, 1, true),
    digits: Math.min(MOST_DIGITS, Math.max(1, typedNumber(digits, 6))),
    position,
    slot,
    size: 9,
    margin: 20,
    replace: count > 0 && replace,
  };
  const none = { left: '', center: '', right: '' };
  // The computed key has to come last, since it overrides one of the two empty edges. With footer
  // and right, the header stays empty and the footer holds the first page's label on the right.
  // That label stands in for the length of the number on every page.
  const texts = { header: none, footer: none, [position]: { ...none, [slot]: batesLabel(options, 0) } };
  // The dialog closes before the writing starts, so the outcome is told in a notification. The
  // callback hands over the first and last number during the write, and they are shown once it has
  // reported success.
  const confirm = async () => {
    onClose();
    let numbers = { first: '', last: '' };
    const isDone = await writePageMarks(doc.id, { label: 'Bates-Nummern', bates: options }, (written) => {
      numbers = written;
    });
    if (isDone) notify.ok(`Nummeriert von ${numbers.first} bis ${numbers.last}.`);
  };

  // The first page is previewed with the full options, as there is no choice of pages here. The
  // previewed document has as many pages as the real one.
  return (
    <MarkDialogFrame
      doc={doc}
      onClose={onClose}
      kind="Bates"
      count={count}
      title="Bates-Nummerierung"
      description="Eine fortlaufende Nummer auf jeder Seite, wie sie Kanzleien und Gerichte für Akten verwenden."
      removalLabel="Bates-Nummern entfernen"
      confirmLabel="Nummerieren"
      onConfirm={() => void confirm()}
      previewPage={0}
      options={options}
      apply={(loaded) => stampBates(loaded, options)}
    >
      <div className="grid grid-cols-2 gap-4">
        <TextField
          label="Präfix"
          placeholder="AKTE-…"
          autoComplete="off"
          value={prefix}
          onChange={({ target }) => setPrefix(target.value)}
        />
        <TextField
          label="Suffix"
          autoComplete="off"
          value={suffix}
          onChange={({ target }) => setSuffix(target.value)}
        />
        <NumberField label="Erste Nummer" min={0} value={start} onChange={setStart} />
        <NumberField label="Stellen" min={1} max={MOST_DIGITS} value={digits} onChange={setDigits} />
      </div>
      <div className="flex flex-wrap gap-4">
        <LabelledChoice label="Position" value={position} onChange={setPosition} options={POSITIONS} />
        <LabelledChoice label="Ausrichtung" value={slot} onChange={setSlot} options={SLOTS} />
      </div>
      <CoveredNote
        doc={doc}
        texts={{ ...texts, size: options.size, margin: options.margin }}
        replace={options.replace}
        remedy="Eine andere Position oder Ausrichtung"
      />
      <p className="text-label text-muted">
        Erste Seite: <strong className="font-semibold text-ink">{batesLabel(options, 0)}</strong>
      </p>
      <ReplaceExistingToggle count={count} what="Bates-Nummern" replace={replace} onChange={setReplace} />
    </MarkDialogFrame>
  );
}
