/** "E-Rechnung erstellen": the whole invoice on one form. */

import { useEffect, useRef, useState } from 'react';
import { classes } from '../../ui/controls/classes.ts';
import { FormDialog } from '../../ui/controls/form-dialog.tsx';
import { Hint } from '../../ui/controls/hint.tsx';
import { LabelledChoice, SelectField } from '../../ui/controls/labelled-choice.tsx';
import { SegmentedControl } from '../../ui/controls/segmented-control.tsx';
import { TextField } from '../../ui/controls/text-input.tsx';
import { dialogStore } from '../../ui/dialog-store.ts';
import { formatMediumDate } from '../../ui/formats.ts';
import { notify } from '../../ui/notify.ts';
import { buildInvoice } from '../writing/build-invoice.ts';
import { checkInvoiceDraft, type DraftPayment, type DraftProblem } from '../writing/invoice-draft.ts';
import { INVOICE_TYPES, VAT_EXEMPTIONS } from '../writing/invoice-tables.ts';
import { createInvoice } from './create-invoice.ts';
import { dueDateByTerms } from './due-date.ts';
import { type ErrorOf, FormSection, FULL } from './form-section.tsx';
import {
  draftOf,
  FORMATS,
  goOnWithInvoice,
  type InvoiceForm,
  onInvoiceElsewhere,
  saveInvoiceDefaults,
  startInvoiceForm,
  VAT_TREATMENTS,
  withChanges,
  withFreeNumber,
} from './invoice-form.ts';
import { keepInvoice, keptInvoice } from './kept-invoice.ts';
import { LineTable } from './line-table.tsx';
import { PartyFields } from './party-fields.tsx';
import { type Settlement, settlementOf } from './settled-terms.ts';

/**
 * The sections keep no state of their own. `change` takes only the fields that differ and merges
 * them at the top level, so a nested value such as `payment` has to be handed over whole.
 */
interface SectionProps {
  form: InvoiceForm;
  change: (changes: Partial<InvoiceForm>) => void;
  error: ErrorOf;
}

type TextName = 'number' | 'issueDate' | 'deliveryDate' | 'dueDate' | 'orderReference' | 'buyerReference' | 'note';

/**
 * The input's `name` is the form's own key, because findWrongDates reads it back from the page to
 * tell which field a bad date belongs to.
 */
const bound = ({ form, change, error }: SectionProps, field: TextName) => ({
  name: field,
  value: form[field],
  error: error(field),
  autoComplete: 'off',
  onChange: ({ target }: { target: HTMLInputElement }) => change({ [field]: target.value }),
});

/** Without a last day, date fields take years of six digits; who types "26" as the year gets the year 26. */
const DATE = { type: 'date', min: '1900-01-01', max: '9999-12-31' };

/**
 * Keyed by the `name` that `bound` gives the input. A further date field needs an entry here, or
 * its message has no name to show.
 */
const DATE_NAMES: Partial<Record<string, string>> = {
  issueDate: 'Rechnungsdatum',
  deliveryDate: 'Leistungsdatum',
  dueDate: 'Fälligkeitsdatum',
};

/**
 * `value` is what the field gave at the time of the attempt; once the form holds another one, the
 * message no longer applies.
 */
interface WrongDate extends DraftProblem {
  field: TextName;
  value: string;
}

/** Half a date and the 31st of June stand in their field and give an empty value all the same. */
function findWrongDates(form: HTMLFormElement): WrongDate[] {
  // Asks the inputs themselves, since the form's state holds the same empty text for half a date
  // as for none.
  const inputs = [...form.querySelectorAll<HTMLInputElement>('input[type="date"]')];
  return inputs
    .filter(({ validity }) => !validity.valid)
    .map(({ name, value }) => ({
      field: name as TextName,
      value,
      text: `${DATE_NAMES[name]} ist kein gültiges Datum.`,
    }));
}

/**
 * Shown at the due date as well as at the IBAN, so the texts leave open which of the two they
 * mean.
 */
const SETTLED: Record<Settlement, string> = {
  paid: 'Steht nicht auf der Rechnung: Nach den Zahlungsbedingungen ist sie bezahlt.',
  credited: 'Steht nicht auf der Gutschrift, damit niemand überweist.',
  collected: 'Steht nicht auf der Rechnung: Nach den Zahlungsbedingungen wird abgebucht.',
};

/**
 * The first case that applies wins. An invoice to be collected keeps its due date in the draft, so
 * that settlement gives no hint here, though it does at the IBAN.
 */
function dueDateHint(form: InvoiceForm): string | undefined {
  const settlement = settlementOf(form);
  if (form.dueDate && settlement && settlement !== 'collected') return SETTLED[settlement];
  // ISO dates sort as text. With an empty invoice date the comparison is false, so nothing is
  // said.
  if (form.dueDate && form.dueDate < form.issueDate) return 'Das ist vor dem Rechnungsdatum.';
  // For an invoice of 2027-03-10 with "30 Tage netto" and 2027-03-24 in the field, this is 9
  // April; when both days agree, it is undefined and there is no hint.
  const byTerms = dueDateByTerms(form);
  return (
    byTerms &&
    `Nach den Zahlungsbedingungen wäre es der ${formatMediumDate(byTerms)}. Auf der Rechnung steht nur dein Datum.`
  );
}

function FactsSection(props: SectionProps) {
  const { form, change } = props;
  return (
    <FormSection title="Rechnung">
      <SelectField
        label="Art"
        options={INVOICE_TYPES}
        value={form.typeCode}
        onChange={(typeCode) => change({ typeCode })}
      />
      <TextField label="Nummer" spellCheck={false} {...bound(props, 'number')} />
      <TextField label="Rechnungsdatum" {...DATE} {...bound(props, 'issueDate')} />
      <TextField label="Leistungsdatum" {...DATE} {...bound(props, 'deliveryDate')} />
      <TextField label="Fällig am" hint={dueDateHint(form)} {...DATE} {...bound(props, 'dueDate')} />
      <TextField label="Bestellnummer" placeholder="Optional" {...bound(props, 'orderReference')} />
      <TextField
        label="Leitweg-ID oder Käuferreferenz"
        hint="Öffentliche Auftraggeber nennen ihre Leitweg-ID; für XRechnung ist sie Pflicht."
        styleClass={FULL}
        spellCheck={false}
        {...bound(props, 'buyerReference')}
      />
    </FormSection>
  );
}

function PaymentSection(props: SectionProps) {
  const { form, change, error } = props;
  // The same text goes into the invoice's notes in draftOf, so the hint shows what will be
  // printed.
  const exemption = VAT_EXEMPTIONS[form.vatCategory];
  const settlement = settlementOf(form);
  // Errors of these fields have the path `payment.iban` and the like, unlike the plain names in
  // `bound`.
  const paying = (field: keyof DraftPayment) => ({
    value: form.payment[field] ?? '',
    error: error(`payment.${field}`),
    autoComplete: 'off',
    // Spreads the old payment, as a bare `{ iban }` would drop the terms, the means code and the
    // rest.
    onChange: ({ target }: { target: HTMLInputElement }) =>
      change({ payment: { ...form.payment, [field]: target.value } }),
  });
  return (
    <FormSection title="Zahlung und Steuer">
      <div className={classes(FULL, 'flex flex-col gap-1.5')}>
        <LabelledChoice
          label="Besteuerung"
          options={VAT_TREATMENTS}
          value={form.vatCategory}
          onChange={(vatCategory) => change({ vatCategory })}
        />
        {exemption && <Hint>Die Rechnung nennt den Grund: „{exemption.text}“.</Hint>}
      </div>
      <TextField
        label="IBAN"
        hint={form.payment.iban && settlement && SETTLED[settlement]}
        styleClass={FULL}
        spellCheck={false}
        {...paying('iban')}
      />
      <TextField label="BIC" placeholder="Optional" spellCheck={false} {...paying('bic')} />
      <TextField label="Kontoinhaber" placeholder="Optional" {...paying('accountName')} />
      <TextField label="Zahlungsbedingungen" styleClass={FULL} {...paying('terms')} />
      <TextField
        label="Hinweis auf der Rechnung"
        placeholder="Optional, etwa ein Dank für den Auftrag"
        styleClass={FULL}
        {...bound(props, 'note')}
      />
    </FormSection>
  );
}

function FormatSection({ form, change }: SectionProps) {
  return (
    <FormSection title="Format" wide>
      <div className={classes(FULL, 'flex flex-col gap-1.5')}>
        <SegmentedControl
          label="Format"
          options={FORMATS}
          value={form.format}
          onChange={(format) => change({ format })}
        />
        <Hint>
          {form.format === 'zugferd'
            ? 'Ein PDF zum Lesen, in dem die strukturierten Daten stecken (PDF/A-3, Profil EN 16931). Passt für Geschäftskunden.'
            : 'Nur strukturierte Daten als XML, wie sie Behörden und öffentliche Auftraggeber verlangen.'}
        </Hint>
      </div>
    </FormSection>
  );
}

/**
 * Draft, problems and invoice are worked out from `form` at each render, so the line table and the
 * messages follow the typing. Submitting checks first, then creates the file, then remembers the
 * defaults, then closes.
 */
export function InvoiceDialog() {
  const element = useRef<HTMLFormElement>(null);
  // Also the mark of an untouched form: `form !== start` compares the objects themselves, not
  // their contents.
  const [start, setStart] = useState(() => startInvoiceForm());
  // A kept invoice comes back as a new object, so it differs from `start` and closing the dialog
  // asks before discarding it.
  const [form, setForm] = useState(() => {
    const kept = keptInvoice();
    return kept ? goOnWithInvoice(kept) : start;
  });
  // Stays true after the first failed attempt; from then on messages come and go with the typing.
  const [showProblems, setShowProblems] = useState(false);
  const [wrongDates, setWrongDates] = useState<WrongDate[]>([]);
  const [busy, setBusy] = useState(false);
  const close = () => {
    // Without this, the next opening would go on with the invoice that was just made or discarded.
    keepInvoice(undefined);
    dialogStore.getState().close();
  };
  useEffect(() => {
    // An untouched form isn't kept, so the next opening starts from the current defaults.
    if (form !== start) keepInvoice(form);
  }, [form, start]);
  // Subscribes anew whenever `start` is replaced, since the callback compares with the one it
  // closed over. The returned function ends the old subscription.
  useEffect(
    () =>
      onInvoiceElsewhere(() => {
        const next = withFreeNumber(start);
        setStart(next);
        // An untouched form has to become the very object that `start` becomes; an equal copy
        // would count as typed input and be kept.
        setForm((current) => (current === start ? next : withFreeNumber(current)));
      }),
    [start],
  );

  const isPdf = form.format === 'zugferd';
  // Both XRechnung formats share one profile, so switching between them leaves the checks as they
  // are.
  const profile = isPdf ? 'EN16931' : 'XRECHNUNG';
  const draft = draftOf(form);
  const problems = checkInvoiceDraft(draft, profile);
  const invoice = buildInvoice(draft, profile);
  // Half a date is recorded as an empty value; entering 2027-03-24 makes the form differ from it,
  // and the message goes without another attempt.
  const stillWrong = wrongDates.filter(({ field, value }) => form[field] === value);
  // One message for each wrong date: a field whose date is half typed would otherwise also be
  // reported as empty, and be counted twice.
  const others = problems.filter(({ field }) => !stillWrong.some((date) => date.field === field));
  const shown = showProblems ? [...stillWrong, ...others] : [];
  const error: ErrorOf = (path) => shown.find(({ field }) => field === path)?.text;
  // Builds on the latest state, so two changes before the next render don't overwrite each other.
  const change = (changes: Partial<InvoiceForm>) => setForm((current) => withChanges(current, changes));
  const section = { form, change, error };

  const create = async () => {
    // Dates are read from the page only now, whereas `problems` comes from the last render.
    const wrong = findWrongDates(element.current!);
    setWrongDates(wrong);
    if (problems.length > 0 || wrong.length > 0) {
      setShowProblems(true);
      // The fields are marked as invalid by the render that follows, so the search for the first
      // one waits for the next frame.
      requestAnimationFrame(() => element.current?.querySelector<HTMLElement>('[aria-invalid="true"]')?.focus());
      return;
    }
    setBusy(true);
    try {
      await createInvoice(invoice, form.format);
      // Only after the file was made: a failed attempt must not use up the number, and the form
      // stays open with its input.
      saveInvoiceDefaults(form);
      close();
    } catch (failure) {
      console.error(failure);
      notify.error(
        `Die E-Rechnung ließ sich nicht erstellen. ${failure instanceof Error ? failure.message : ''}`.trim(),
      );
    } finally {
      // After a failure too, or the button would stay locked and no second attempt be possible.
      setBusy(false);
    }
  };

  // `noValidate` keeps the browser from stopping the submit, so that `create` runs and shows its
  // own messages. A single problem is named at the foot of the form by its own text, several by
  // their count.
  return (
    <FormDialog
      width="xl"
      title="E-Rechnung erstellen"
      description="Als ZUGFeRD-PDF mit eingebetteten Daten oder als XRechnung, nach EN 16931."
      submitLabel={busy ? 'Erstellt …' : isPdf ? 'PDF erstellen' : 'XML erstellen'}
      canSubmit={!busy}
      error={shown.length > 1 ? `${shown.length} Angaben fehlen oder stimmen nicht.` : shown[0]?.text}
      noValidate
      formRef={element}
      onSubmit={create}
      loss={
        form !== start && { title: 'Angefangene Rechnung verwerfen?', text: 'Was du eingegeben hast, geht verloren.' }
      }
      onClose={close}
    >
      <div className="grid grid-cols-1 gap-x-8 gap-y-7 lg:grid-cols-2">
        <FactsSection {...section} />
        <FormSection title="Empfänger">
          <PartyFields prefix="buyer" party={form.buyer} onChange={(buyer) => change({ buyer })} error={error} />
        </FormSection>
        <FormSection title="Positionen" wide>
          <LineTable
            lines={form.lines}
            onChange={(lines) => change({ lines })}
            invoice={invoice}
            withVat={form.vatCategory === 'S'}
            error={error}
          />
        </FormSection>
        <FormSection title="Absender">
          <PartyFields prefix="seller" party={form.seller} onChange={(seller) => change({ seller })} error={error} />
        </FormSection>
        <PaymentSection {...section} />
        <FormatSection {...section} />
      </div>
    </FormDialog>
  );
}
