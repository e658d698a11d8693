/** An e-invoice as a page to read, in the order of a printed one. */

import type { ReactNode } from 'react';
import { groupIban } from '../formats/iban.ts';
import { Hint } from '../ui/controls/hint.tsx';
import type { Invoice, InvoiceLine } from './invoice.ts';
import {
  accountLines,
  type Fact,
  lineRemarks,
  noticesOf,
  otherTerms,
  payeeLine,
  paymentReference,
  referenceFacts,
  representativeLine,
  supplyFacts,
  taxBases,
  termLines,
  totalRows,
} from './invoice-details.ts';
import {
  addressLines,
  formatInvoiceDate,
  formatMoney,
  formatPrice,
  formatQuantity,
  meansName,
  profileLabel,
  typeName,
  unitName,
} from './invoice-format.ts';

/**
 * Undefined and empty parts drop out before joining, so no stray commas appear: a name, no email
 * and a phone number give "name, phone". When nothing is left the result is empty, and InfoSection
 * then skips the line.
 */
const joinPresent = (parts: (string | undefined)[]) => parts.filter(Boolean).join(', ');

/**
 * Gives an empty text when the value is missing, so that a label never stands without its value.
 */
const labelled = (label: string, value: string | undefined) => (value ? `${label} ${value}` : '');

/**
 * One level below the h3 that InvoicePage sets for the invoice's title; a section using this
 * belongs inside that article.
 */
function Heading({ children }: { children: ReactNode }) {
  return <h4 className="text-caption font-semibold text-muted">{children}</h4>;
}

/**
 * The first of the lines is set in bold: the name, or whatever addressLines puts first when the
 * name is blank. Those lines arrive without blanks, whereas extra may hold empty texts, which are
 * filtered out here so that callers can list every candidate unconditionally.
 */
function InfoSection({ title, lines, extra }: { title: string; lines: readonly string[]; extra: readonly string[] }) {
  return (
    <section className="min-w-0 wrap-anywhere">
      <Heading>{title}</Heading>
      <div className="mt-1">
        {lines.map((line, index) => (
          <p key={index} className="first:font-semibold">
            {line}
          </p>
        ))}
      </div>
      <div className="mt-1.5 text-caption text-muted">
        {extra.filter(Boolean).map((line, index) => (
          <p key={index}>{line}</p>
        ))}
      </div>
    </section>
  );
}

/**
 * Facts without a value are skipped while rendering, so the helpers may return empty or undefined
 * entries. The labels serve as React keys, so a label added here or in supplyFacts or
 * referenceFacts must differ from all the others.
 */
function Facts({ invoice }: { invoice: Invoice }) {
  const facts: Fact[] = [
    ['Rechnungsdatum', formatInvoiceDate(invoice.issueDate)],
    ...supplyFacts(invoice),
    ['Fällig am', formatInvoiceDate(invoice.dueDate)],
    ['Leitweg-ID', invoice.buyerReference],
    ...referenceFacts(invoice),
  ];
  return (
    <dl className="mt-5 grid grid-cols-2 gap-x-6 gap-y-3 @xl:flex @xl:flex-wrap @xl:gap-x-10">
      {facts.map(
        ([label, value]) =>
          value && (
            <div key={label} className="min-w-0">
              <dt className="text-caption text-muted">{label}</dt>
              <dd className="font-bold tabular-nums wrap-anywhere">{value}</dd>
            </div>
          ),
      )}
    </dl>
  );
}

/** Numbers from bills of quantities, such as "01.02.0030", can't be read in pieces. */
const LONGEST_WHOLE_ID = 14;

/** Where the columns don't fit, what they hold stands below the name. */
const WIDE_CELL = 'hidden py-2.5 pl-4 text-right align-top whitespace-nowrap tabular-nums @xl:table-cell';

/**
 * Quantity, price and rate are rendered twice: in cells that only a wide article shows, and in a
 * paragraph below the name that only a narrow one shows. A change to one has to be made to the
 * other. The amount is the line's stated net, not a product worked out here; lineRemarks explains
 * where the two differ.
 */
function LineRow({ line, currency }: { line: InvoiceLine; currency: string }) {
  // Without a unit, unitName gives an empty text, and trimming removes the blank left behind: 3
  // becomes "3", while 2.5 with HUR becomes "2,5 Std.".
  const quantity = `${formatQuantity(line.quantity)} ${unitName(line.unit)}`.trim();
  const price = formatPrice(line.unitPrice, currency);
  // Compared with undefined because 0 is a real rate: it must show as "0 %", and a plain truth
  // test would hide it.
  const rate = line.vatRate === undefined ? '' : `${formatQuantity(line.vatRate)} %`;
  return (
    <tr className="border-b border-line">
      <td
        className={`py-2.5 pr-3 align-top text-muted tabular-nums ${line.id.length > LONGEST_WHOLE_ID ? 'max-w-16 wrap-anywhere' : 'whitespace-nowrap'}`}
      >
        {line.id}
      </td>
      <td className="w-full py-2.5 align-top wrap-anywhere">
        {line.name}
        {line.description && <Hint styleClass="whitespace-pre-line">{line.description}</Hint>}
        {lineRemarks(line, currency).map((text, index) => (
          <Hint key={index} styleClass="whitespace-pre-line">
            {text}
          </Hint>
        ))}
        <p className="text-caption text-muted tabular-nums @xl:hidden">
          {quantity} × {price}
          {rate && `, ${rate} USt.`}
        </p>
      </td>
      <td className={WIDE_CELL}>{quantity}</td>
      <td className={WIDE_CELL}>{price}</td>
      <td className={WIDE_CELL}>{rate}</td>
      <td className="py-2.5 pl-4 text-right align-top whitespace-nowrap tabular-nums">
        {formatMoney(line.net, currency)}
      </td>
    </tr>
  );
}

/**
 * The headings must keep the number and order of the cells in LineRow. Rows are keyed by position,
 * so lines that share an id don't collide.
 */
function LinesTable({ lines, currency }: Pick<Invoice, 'lines' | 'currency'>) {
  // Has to switch at the same width as WIDE_CELL; otherwise headings and cells would stand in
  // different columns.
  const wide = 'hidden pb-2 pl-4 text-right font-semibold @xl:table-cell';
  return (
    <table className="mt-8 w-full text-label">
      <thead className="border-b border-line-strong text-caption text-muted">
        <tr>
          <th className="pr-3 pb-2 text-left font-semibold">Pos.</th>
          <th className="pb-2 text-left font-semibold">Bezeichnung</th>
          <th className={wide}>Menge</th>
          <th className={wide}>Einzelpreis</th>
          <th className={wide}>USt.</th>
          <th className="pb-2 pl-4 text-right font-semibold">Betrag</th>
        </tr>
      </thead>
      <tbody>
        {lines.map((line, index) => (
          <LineRow key={index} line={line} currency={currency} />
        ))}
      </tbody>
    </table>
  );
}

/**
 * totalRows drops rows whose amount is undefined but keeps a charge of 0, so a copy with that 0
 * removed is passed on and the invoice itself stays unchanged. With a net of 100, tax of 19 and 50
 * prepaid, the rows run 100, 19, 119, -50 and 69.
 */
function Totals({ invoice }: { invoice: Invoice }) {
  const { totals } = invoice;
  // Many programs state surcharges of 0.
  const rows = totalRows({ ...invoice, totals: { ...totals, charges: totals.charges || undefined } });
  // A tax row's basis isn't shown here; taxBases states it further down when there are several
  // taxes.
  return (
    <dl className="mt-5 ml-auto text-label @md:max-w-80">
      {rows.map(({ label, amount, strong }, index) => (
        <div
          key={index}
          className={
            strong
              ? 'mt-1.5 flex justify-between gap-6 border-t border-line pt-2 text-body font-bold'
              : 'flex justify-between gap-6 py-0.5'
          }
        >
          <dt className={strong ? undefined : 'text-muted'}>{label}</dt>
          <dd className="whitespace-nowrap tabular-nums">{formatMoney(amount, invoice.currency)}</dd>
        </div>
      ))}
    </dl>
  );
}

function Payment({ invoice }: { invoice: Invoice }) {
  // This account gets the main line. accountLines leaves the same IBAN out of its alternatives, so
  // it isn't offered twice.
  const { iban, bic, accountName, meansCode } = invoice.payment;
  const terms = termLines(invoice);
  const [payee, reference] = [payeeLine(invoice), paymentReference(invoice)];
  const accounts = accountLines(invoice);
  // Empty for a missing code and also for code 1, which therefore doesn't bring up the section by
  // itself.
  const means = meansName(meansCode);
  // BIC and account name aren't tested, since they are shown only beside an IBAN.
  if (!iban && !means && !payee && !reference && terms.length === 0 && accounts.length === 0) return null;
  // The means stands either before the IBAN or, without one, on its own line. Accounts can be
  // keyed by their text because accountLines removes duplicates.
  return (
    <section className="mt-8 text-label wrap-anywhere">
      <Heading>Zahlung</Heading>
      {terms.length > 0 && <p className="mt-1 whitespace-pre-line">{terms.join('\n')}</p>}
      {payee && <p className="mt-1 font-semibold">{payee}</p>}
      {/* Who has allowed a direct debit mustn't pay a second time. */}
      {!iban && means && <p className="mt-1">{means}</p>}
      {iban && (
        <p className="mt-1">
          {means && `${means}: `}IBAN{' '}
          <span translate="no" className="font-semibold tabular-nums">
            {groupIban(iban)}
          </span>
          {bic && `, BIC ${bic}`}
          {accountName && `, ${accountName}`}
        </p>
      )}
      {accounts.map((text) => (
        <p key={text} className="mt-1">
          {text}
        </p>
      ))}
      {reference && <p className="mt-1">{reference}</p>}
    </section>
  );
}

/**
 * Line breaks inside a text are kept by whitespace-pre-line, which the notes from noticesOf rely
 * on.
 */
function Texts({ title, texts }: { title: string; texts: readonly string[] }) {
  // Without this an invoice with no notes would show a bare heading.
  if (texts.length === 0) return null;
  return (
    <section className="mt-8 text-label wrap-anywhere">
      <Heading>{title}</Heading>
      {texts.map((text, index) => (
        <p key={index} className="mt-1 whitespace-pre-line text-muted">
          {text}
        </p>
      ))}
    </section>
  );
}

/**
 * Each section derives its own texts from the same invoice and, apart from the totals, leaves
 * itself out when it has nothing to say. An unlisted type code still gives a title, such as
 * "Rechnung (Art 999)" before the number.
 */
export function InvoicePage({ invoice }: { invoice: Invoice }) {
  const { seller, buyer } = invoice;
  return (
    <article className="@container rounded-panel bg-surface p-5 shadow-page sm:p-10">
      <Hint>{profileLabel(invoice)}</Hint>
      <h3 className="text-2xl font-bold tracking-tight wrap-anywhere">
        {typeName(invoice.typeCode)} {invoice.number}
      </h3>
      <Facts invoice={invoice} />
      <div className="mt-7 grid gap-6 border-t border-line pt-6 text-label @md:grid-cols-2">
        <InfoSection
          title="Von"
          lines={addressLines(seller)}
          extra={[
            labelled('USt-IdNr.', seller.vatId),
            labelled('Steuernummer', seller.taxNumber),
            representativeLine(invoice),
            joinPresent([seller.contactName, seller.email, seller.phone]),
            seller.legalNotes ?? '',
          ]}
        />
        <InfoSection title="An" lines={addressLines(buyer)} extra={[labelled('USt-IdNr.', buyer.vatId)]} />
      </div>
      {invoice.lines.length > 0 && <LinesTable lines={invoice.lines} currency={invoice.currency} />}
      <Totals invoice={invoice} />
      <Payment invoice={invoice} />
      <Texts title="Hinweise" texts={noticesOf(invoice)} />
      <Texts title="Weitere Angaben" texts={[...taxBases(invoice), ...otherTerms(invoice)]} />
    </article>
  );
}
