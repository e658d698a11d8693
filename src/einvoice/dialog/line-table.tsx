/** The invoice's positions, with their amounts and the totals as one types. */

import { Plus, Trash2 } from 'lucide-react';
import type { KeyboardEvent } from 'react';
import { Button } from '../../ui/controls/button.tsx';
import { classes } from '../../ui/controls/classes.ts';
import { firstPress } from '../../ui/controls/first-press.ts';
import { IconButton } from '../../ui/controls/icon-button.tsx';
import { Select } from '../../ui/controls/select.tsx';
import { TextInput } from '../../ui/controls/text-input.tsx';
import type { Invoice } from '../invoice.ts';
import { formatMoney } from '../invoice-format.ts';
import { INVOICE_UNITS } from '../writing/invoice-tables.ts';
import { type ErrorOf, FULL } from './form-section.tsx';
import { type FormLine, newInvoiceLine } from './invoice-form.ts';

/**
 * Whole percentages, shown with a percent sign in the select. A select hands its value back as
 * text, so the row turns the choice into a number before it is stored.
 */
const VAT_RATES = [19, 7, 0];

/**
 * The caller owns the lines and the table keeps no state. `invoice.lines` needs an entry for each
 * of `lines` at the same index, as a row reads its net amount there without a check.
 */
interface LineTableProps {
  lines: FormLine[];
  /**
   * Gets the complete new list. The handlers build a copy and leave the old array as it was.
   */
  onChange: (lines: FormLine[]) => void;
  /** Built from these lines. */
  invoice: Invoice;
  /**
   * Decides on the header cell, the cell in each row and the tax rows of the totals together; if
   * one of the first two differed, the columns would shift.
   */
  withVat: boolean;
  /**
   * Asked with a path such as `lines.0.quantity`; the answer becomes the field's title and marks
   * it as invalid.
   */
  error: ErrorOf;
}

/** On a phone each position is a small form of two columns, where the cells name themselves. */
const NAMED =
  'max-sm:before:mb-1 max-sm:before:block max-sm:before:text-caption max-sm:before:text-muted max-sm:before:content-[attr(data-label)]';

/**
 * Takes all lines and an index instead of its own line, because each change has to hand back the
 * complete list.
 */
function LineRow({ lines, onChange, invoice, withVat, error, index }: LineTableProps & { index: number }) {
  const line = lines[index];
  const position = `Position ${index + 1}`;
  // The other lines stay the same objects, and the spread carries the line's `key` over, so React
  // keeps the row and the input keeps its focus while someone types.
  const change = (changes: Partial<FormLine>) => onChange(lines.with(index, { ...line, ...changes }));
  // Props that the three text inputs share. The position is part of the spoken name, "Menge
  // Position 2", as the same column recurs in each row. `|| undefined` leaves the attribute out of
  // a valid field.
  const typed = (field: 'name' | 'quantity' | 'unitPrice', label: string) => ({
    'aria-label': `${label} ${position}`,
    'aria-invalid': !!error(`lines.${index}.${field}`) || undefined,
    title: error(`lines.${index}.${field}`),
    autoComplete: 'off',
    value: line[field],
    // Stores the text as typed, so a half-written "12," isn't changed under the cursor.
    onChange: ({ target }: { target: HTMLInputElement }) => change({ [field]: target.value }),
  });
  return (
    <tr className="*:p-1 max-sm:grid max-sm:grid-cols-2 max-sm:items-end max-sm:border-b max-sm:border-line max-sm:py-2">
      <td className="text-muted tabular-nums max-sm:hidden">{index + 1}</td>
      <td data-label={position} className={classes(NAMED, 'max-sm:col-span-2')}>
        <TextInput {...typed('name', 'Bezeichnung')} />
      </td>
      <td data-label="Menge" className={NAMED}>
        <TextInput {...typed('quantity', 'Menge')} inputMode="decimal" styleClass="text-right" />
      </td>
      <td data-label="Einheit" className={NAMED}>
        <Select
          aria-label={`Einheit ${position}`}
          value={line.unit}
          onChange={({ target }) => change({ unit: target.value })}
        >
          {INVOICE_UNITS.map(({ value, label }) => (
            <option key={value} value={value}>
              {label}
            </option>
          ))}
        </Select>
      </td>
      <td data-label="Einzelpreis €" className={NAMED}>
        <TextInput
          {...typed('unitPrice', 'Einzelpreis')}
          inputMode="decimal"
          placeholder="0,00"
          styleClass="text-right"
        />
      </td>
      {withVat && (
        <td data-label="USt." className={NAMED}>
          <Select
            aria-label={`Umsatzsteuer ${position}`}
            value={line.vatRate}
            onChange={({ target }) => change({ vatRate: Number(target.value) })}
          >
            {VAT_RATES.map((rate) => (
              <option key={rate} value={rate}>
                {rate} %
              </option>
            ))}
          </Select>
        </td>
      )}
      <td data-label="Netto" className={classes(NAMED, 'text-right whitespace-nowrap tabular-nums max-sm:text-left')}>
        {formatMoney(invoice.lines[index].net)}
      </td>
      <td className="max-sm:col-start-2 max-sm:text-right">
        <IconButton
          size="sm"
          label={`${position} entfernen`}
          disabled={lines.length === 1}
          onClick={firstPress(() => onChange(lines.toSpliced(index, 1)))}
        >
          <Trash2 aria-hidden />
        </IconButton>
      </td>
    </tr>
  );
}

function Totals({ invoice: { totals, taxes }, withVat }: Pick<LineTableProps, 'invoice' | 'withVat'>) {
  // With 19 % and 7 % there are four rows: net, two taxes, gross. The sum must stay last, since
  // the bold style goes by position, and labels must differ, since they are the keys.
  const rows = [
    { label: 'Netto', amount: totals.taxBasis },
    ...(withVat ? taxes : []).map(({ rate, amount }) => ({ label: `Umsatzsteuer ${rate} %`, amount })),
    { label: 'Gesamt', amount: totals.gross },
  ];
  return (
    <dl className="ml-auto min-w-60 text-label tabular-nums sm:mr-11">
      {rows.map(({ label, amount }, index) => (
        <div
          key={label}
          className={classes('flex justify-between gap-6 py-0.5', index === rows.length - 1 && 'text-body font-bold')}
        >
          <dt>{label}</dt>
          <dd>{formatMoney(amount)}</dd>
        </div>
      ))}
    </dl>
  );
}

/** People press Enter after an amount, as in a spreadsheet: that would write the invoice with half its positions. */
function goOnWithEnter(event: KeyboardEvent<HTMLElement>): void {
  const { key, ctrlKey, metaKey, target, currentTarget } = event;
  // Listens on the table body for the inputs of all rows. Ctrl or Cmd with Enter passes through,
  // and buttons and selects keep their own use of the key.
  if (key !== 'Enter' || ctrlKey || metaKey || !(target instanceof HTMLInputElement)) return;
  event.preventDefault();
  // Inputs come in document order, three to a row: after the first price (index 2) follows the
  // name of the second position (index 3). After the last one there is none, so the focus stays.
  const inputs = [...currentTarget.querySelectorAll('input')];
  inputs[inputs.indexOf(target) + 1]?.focus();
}

/**
 * Rows are keyed by the line's own key, not by index: when a middle one is removed, the rows after
 * it keep their inputs. Each edit goes up through `onChange` and comes back as new `lines` and a
 * new `invoice`.
 */
export function LineTable(props: LineTableProps) {
  const { lines, onChange, withVat } = props;
  return (
    <div className={classes(FULL, 'flex flex-col gap-2')}>
      <div className="relative overflow-x-auto">
        <table className="w-full text-label max-sm:block sm:min-w-200">
          <thead className="max-sm:hidden">
            <tr className="text-left text-caption text-muted whitespace-nowrap *:px-3 *:font-semibold">
              <th className="w-8 px-1!">Nr.</th>
              <th>Bezeichnung</th>
              <th className="w-22 text-right">Menge</th>
              <th className="w-36">Einheit</th>
              <th className="w-28 text-right">Einzelpreis €</th>
              {withVat && <th className="w-24">USt.</th>}
              <th className="w-28 px-1! text-right">Netto</th>
              <td className="w-10" />
            </tr>
          </thead>
          <tbody className="max-sm:block" onKeyDown={goOnWithEnter}>
            {lines.map(({ key }, index) => (
              <LineRow key={key} {...props} index={index} />
            ))}
          </tbody>
        </table>
      </div>
      <div className="flex flex-wrap items-start gap-3">
        <Button size="sm" icon={<Plus aria-hidden />} onClick={() => onChange([...lines, newInvoiceLine()])}>
          Position hinzufügen
        </Button>
        <Totals invoice={props.invoice} withVat={withVat} />
      </div>
    </div>
  );
}
