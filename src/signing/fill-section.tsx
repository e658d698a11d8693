/** Text, today's date, ticks and crosses for pages that have no form fields. */

import { CalendarDays, Check, Type, X } from 'lucide-react';
import { useState } from 'react';
import { Button } from '../ui/controls/button.tsx';
import { FormDialog } from '../ui/controls/form-dialog.tsx';
import { Hint } from '../ui/controls/hint.tsx';
import { SelectField } from '../ui/controls/labelled-choice.tsx';
import { PanelSection } from '../ui/controls/panel-section.tsx';
import { TextField } from '../ui/controls/text-input.tsx';
import { latePart } from '../ui/late-view.tsx';
import { rememberedChoice } from '../workspace/settings/remembered-choice.ts';
import { placeMarkByClick, placeTextByClick } from './fill-commands.ts';

/**
 * The dynamic import keeps the form profile code out of this module's static imports.
 */
const AutofillButton = latePart(async () => (await import('../forms/profile/autofill-button.tsx')).AutofillButton);

/**
 * `value` is what is remembered under `sign.date`, so a renamed key sends everyone who chose it
 * back to the first entry, which is the fallback. `sv-SE` is there for its year-month-day order
 * with hyphens.
 */
const DATE_FORMATS = [
  { value: 'medium', style: new Intl.DateTimeFormat('de-DE', { dateStyle: 'medium' }) },
  { value: 'short', style: new Intl.DateTimeFormat('de-DE', { day: '2-digit', month: '2-digit', year: 'numeric' }) },
  { value: 'long', style: new Intl.DateTimeFormat('de-DE', { dateStyle: 'long' }) },
  { value: 'iso', style: new Intl.DateTimeFormat('sv-SE') },
];
const SIZES = [8, 9, 10, 11, 12, 14, 16, 18];
/**
 * Has to be one of `SIZES`: it stands in for a remembered size that the list doesn't offer.
 */
const DEFAULT_SIZE = 11;

/**
 * `FillSection` mounts this only while it is asked for, so the field starts empty each time.
 */
function InsertTextDialog({ onClose, onSubmit }: { onClose: () => void; onSubmit: (text: string) => void }) {
  const [text, setText] = useState('');

  // The text stays available after `onClose`, because this closure holds it. Blank text never gets
  // this far through the button, since `canSubmit` tests the same trimmed value that is handed
  // over.
  const submit = () => {
    onClose();
    onSubmit(text.trim());
  };

  return (
    <FormDialog
      width="sm"
      title="Text einfügen"
      submitLabel="Auf Seite setzen"
      canSubmit={!!text.trim()}
      onSubmit={submit}
      onClose={onClose}
    >
      <TextField label="Text" autoComplete="off" value={text} onChange={({ target }) => setText(target.value)} />
    </FormDialog>
  );
}

/**
 * Format and size are remembered choices, and both are checked against the lists above before use.
 * The buttons only start a placing command for the document; "Text" first asks for its words in
 * the dialog and starts the command from there.
 */
export function FillSection({ documentId }: { documentId: string }) {
  const [formatKey, setFormatKey] = rememberedChoice('sign.date', 'medium');
  const [storedSize, setSize] = rememberedChoice('sign.size', DEFAULT_SIZE);
  const [asksForText, setAsksForText] = useState(false);
  const format = DATE_FORMATS.find(({ value }) => value === formatKey) ?? DATE_FORMATS[0];
  // Two of them look alike in most browsers.
  const dates = DATE_FORMATS.map(({ value, style }) => ({ value, label: style.format() })).filter(
    ({ label }, index, all) => all.findIndex((other) => other.label === label) === index,
  );
  // The remembered value may come from another list of sizes: 13 isn't offered and becomes 11,
  // while 12 is kept.
  const size = SIZES.includes(storedSize) ? storedSize : DEFAULT_SIZE;
  const buttons = [
    { label: 'Text', Icon: Type, run: () => setAsksForText(true) },
    {
      label: 'Datum',
      Icon: CalendarDays,
      // Formatted on the press, not while rendering, so a panel that stays open past midnight
      // still places the current day.
      run: () => placeTextByClick(documentId, 'Datum', format.style.format(), size),
    },
    { label: 'Häkchen', Icon: Check, run: () => placeMarkByClick(documentId, 'check') },
    { label: 'Kreuz', Icon: X, run: () => placeMarkByClick(documentId, 'cross') },
  ];
  // The date field finds its value by label, not by `formatKey`. If `short` is remembered but
  // looks like `medium`, `dates` has dropped `short`, and `medium` has to show as chosen. A match
  // exists because `dates` keeps the first entry of each label.
  return (
    <PanelSection title="Ausfüllen">
      <AutofillButton documentId={documentId} />
      <div className="grid grid-cols-2 gap-2">
        {buttons.map(({ label, Icon, run }) => (
          <Button key={label} size="sm" icon={<Icon aria-hidden />} onClick={run}>
            {label}
          </Button>
        ))}
      </div>
      <div className="grid grid-cols-[2fr_1fr] gap-2">
        <SelectField
          label="Datumsformat"
          value={dates.find(({ label }) => label === format.style.format())!.value}
          onChange={setFormatKey}
          options={dates}
        />
        <SelectField
          label="Größe"
          value={size}
          onChange={setSize}
          options={SIZES.map((value) => ({ value, label: `${value} pt` }))}
        />
      </div>
      <Hint>Text und Datum lassen sich danach in der Leiste „Elemente“ ändern, verschieben oder löschen.</Hint>
      {asksForText && (
        <InsertTextDialog
          onClose={() => setAsksForText(false)}
          onSubmit={(text) => placeTextByClick(documentId, 'Text einfügen', text, size)}
        />
      )}
    </PanelSection>
  );
}
