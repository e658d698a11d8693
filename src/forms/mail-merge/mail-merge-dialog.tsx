/** The dialog "Serienausfüllen": which column fills which field, and what comes out. */

import { useMemo, useState } from 'react';
import { stripExtension } from '../../formats/file-names.ts';
import { listWithMore } from '../../formats/list-text.ts';
import { ZIP_TYPE } from '../../formats/zip.ts';
import { LOST_RESTRICTIONS } from '../../pages/lost-restrictions.ts';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { Button } from '../../ui/controls/button.tsx';
import { Checkbox } from '../../ui/controls/checkbox.tsx';
import { ErrorLine } from '../../ui/controls/error-line.tsx';
import { FormDialog } from '../../ui/controls/form-dialog.tsx';
import { Hint } from '../../ui/controls/hint.tsx';
import { LabelledChoice, SelectField } from '../../ui/controls/labelled-choice.tsx';
import { VirtualList } from '../../ui/controls/lists/virtual-list.tsx';
import { Note } from '../../ui/controls/note.tsx';
import { RunStatus } from '../../ui/controls/run-status.tsx';
import { Select } from '../../ui/controls/select.tsx';
import { errorMessage } from '../../ui/error-message.ts';
import { notify } from '../../ui/notify.ts';
import { useLoaded } from '../../ui/use-loaded.ts';
import { useRun } from '../../ui/use-run.ts';
import { losesRestrictions, type OpenDocument } from '../../workspace/documents/document-store.ts';
import { currentBytes } from '../../workspace/documents/edit-document.ts';
import { isSigned } from '../../workspace/documents/file-marks.ts';
import { offerDownload, readFileBytes } from '../../workspace/files/files.ts';
import { openDocumentBytes } from '../../workspace/files/open-document.ts';
import { collectFieldValues } from '../exchange/field-values.ts';
import { reportSkipped, reportUnfit } from '../exchange/form-data-commands.ts';
import { reportCut } from '../fields/cut-texts.ts';
import type { FieldInfo } from '../fields/field-info.ts';
import { listFieldNames } from '../fields/field-names.ts';
import { fieldTitle } from '../fields/field-tables.ts';
import type { FieldRules } from '../rules/field-rules.ts';
import { outdatedInDocument, reportOutdated } from '../rules/foreign-calculations.ts';
import { hiddenCells } from './hidden-cells.ts';
import {
  cellErrors,
  keptEntries,
  leftOut,
  matchColumns,
  mergeableFields,
  mergeFileNames,
  suggestNameColumn,
} from './merge-columns.ts';
import type { MergeTable } from './pick-merge-table.ts';
import { type FaultyEntries, type MailMergeOptions, runMailMerge } from './run-mail-merge.ts';

/**
 * The values are those of `MailMergeOptions['output']`, so the choice can hand them to `setOutput`
 * as they are. Without `as const` they would widen to plain strings and no longer fit that type.
 */
const OUTPUTS = [
  { value: 'zip', label: 'Einzelne PDFs (ZIP)' },
  { value: 'pdf', label: 'Ein PDF zum Drucken' },
] as const;

/**
 * An empty header cell is named by its place, counted from 1: `['Name', '']` gives "Name" and
 * "Spalte 2". Nothing is dropped or sorted, so an index into the titles is also an index into each
 * row.
 */
const columnTitles = ({ header }: MergeTable) => header.map((text, index) => text || `Spalte ${index + 1}`);

interface ColumnMappingRowProps {
  field: FieldInfo;
  table: MergeTable;
  /**
   * Index into the cells of a row, or -1 for a field that isn't to be filled.
   */
  column: number;
  onChange: (column: number) => void;
}

/**
 * The options are one more than the columns: "Nicht ausfüllen" stands at place 0 and gets the
 * value -1, so the first column, at place 1, gets 0. The select gives its value back as text,
 * hence the `Number`.
 */
function ColumnMappingRow({ field, table, column, onChange }: ColumnMappingRowProps) {
  const title = field.label ?? field.name;
  // Only the first row gives a sample. For column -1 this is undefined, and the cell may also be
  // empty; in both cases the kind of the field is shown in its place.
  const sample = table.rows[0][column];
  return (
    <div className="grid grid-cols-2 items-center gap-3 py-1">
      <div className="min-w-0">
        <p className="truncate text-label font-semibold" title={field.name}>
          {title}
        </p>
        <p className="truncate text-caption text-muted">{sample ? `z. B. ${sample}` : field.kind}</p>
      </div>
      <Select aria-label={title} value={column} onChange={({ target }) => onChange(Number(target.value))}>
        {['Nicht ausfüllen', ...columnTitles(table)].map((text, place) => (
          <option key={place} value={place - 1}>
            {text}
          </option>
        ))}
      </Select>
    </div>
  );
}

/**
 * Fields without a column are a neutral remark as long as every column is used. Once columns are
 * left over too, it becomes a warning, as the two may belong together. Columns left over alone,
 * with no field lacking one, are not mentioned.
 */
function LeftOut({ fields, columns }: ReturnType<typeof leftOut>) {
  if (fields.length === 0) return null;
  return (
    <Note tone={columns.length > 0 ? 'warn' : 'neutral'}>
      {`Ohne Spalte bleiben, wie sie sind: ${listWithMore(fields.map(fieldTitle))}.`}
      {columns.length > 0 && ` Nicht verwendete Spalten: ${listWithMore(columns)}.`}
    </Note>
  );
}

/**
 * The names are known only after the form has been loaded, so this note can appear a little after
 * the dialog itself.
 */
function KeptEntries({ fields }: { fields: readonly FieldInfo[] }) {
  if (fields.length === 0) return null;
  return (
    <Note tone="warn">
      {`Was hier schon eingetragen ist, steht auch in den neuen Formularen, wo die Tabelle nichts anderes sagt: ${listWithMore(fields.map(fieldTitle))}. „Zurücksetzen“ leert das Formular vorher.`}
    </Note>
  );
}

/** False when the archive didn't get out. The one PDF is as confidential as its form. */
async function handOut(
  file: Blob,
  count: number,
  { name, protection, confidential }: OpenDocument,
  output: MailMergeOptions['output'],
  onClose: () => void,
): Promise<boolean> {
  const base = stripExtension(name);
  // The archive is the only output that can leave the dialog open: it closes after the download
  // went through, whereas the one PDF closes it beforehand.
  if (output === 'zip') {
    // After that the person can try again, with the columns as they were chosen.
    if (!(await offerDownload(`${base} Serie.zip`, file, ZIP_TYPE))) return false;
    onClose();
    notify.ok(`${count} ausgefüllte Formulare als ZIP gespeichert.`);
    return true;
  }
  // From here on a failure can only be told in a notice, as the dialog is gone. The result is true
  // even then, so the caller still reports what was wrong with single rows.
  onClose();
  // `dirty` because the new document has not been saved as a file yet. Protection and
  // confidentiality are taken over from the form, since the filled copies hold at least as much.
  const options = { dirty: true, protection, confidential };
  // Reading the bytes and opening them are one async function, so that the one `catch` below
  // covers a failure of either.
  const open = async () => openDocumentBytes(`${base} Serie.pdf`, await readFileBytes(file), options);
  const report = (error: unknown) =>
    notify.error(`Das Serienausfüllen hat nicht geklappt. ${errorMessage(error, '')}`.trim());
  // A document that didn't open gets no message of success, even when nothing was thrown.
  if (await open().catch(report)) notify.ok(`${count} ausgefüllte Formulare in einem PDF.`);
  return true;
}

/** In one notice that stays: a run takes minutes, and which of many letters to look at can't be found out later. */
function reportFaults({ skipped, undrawn, cut, unfit, outdated, open }: FaultyEntries): void {
  // `say` also goes to the imported report functions, so their sentences and those built here land
  // in one list, in the order of the calls. A run without faults leaves it empty, and no notice
  // appears.
  const sentences: string[] = [];
  const say = (text: string) => sentences.push(text);
  reportSkipped(skipped, say);
  if (undrawn.length > 0)
    say(`Leer geblieben, weil Parvela die Zeichen nicht in die Seite schreiben kann: ${listFieldNames(undrawn)}.`);
  reportCut(cut, say);
  reportUnfit(unfit, say);
  reportOutdated(outdated, say);
  if (open.length > 0) say(`Nicht berechnet, weil ein Betrag dafür fehlt: ${listFieldNames(open)}.`);
  if (sentences.length > 0) notify.lasting(sentences.join(' '));
}

function NotCalculated({ names }: { names: readonly string[] }) {
  if (names.length === 0) return null;
  return (
    <Note tone="warn">
      {`Dieses Formular rechnet mit eigenen Skripten, die Parvela nicht ausführt. Richtig werden nur mit einer Spalte aus der Tabelle: ${listFieldNames(names)}.`}
    </Note>
  );
}

/**
 * In flat forms a hidden entry just isn't visible. In open forms it is still stored in its field
 * and goes out with the file, so only that text advises emptying the cell. Flat means the box was
 * ticked or the output is the one PDF.
 */
function HiddenCells({ names, isFlat }: { names: readonly string[]; isFlat: boolean }) {
  if (names.length === 0) return null;
  const list = `${listFieldNames(names)}. Andere Antworten in derselben Zeile blenden diese Felder aus.`;
  return (
    <Note tone="warn">
      {isFlat
        ? `In den Formularen nicht zu sehen: ${list}`
        : `Ausgeblendet, aber trotzdem in den Formularen: ${list} Soll ein Eintrag nicht mitgehen, leere seine Zelle.`}
    </Note>
  );
}

interface MailMergeDialogProps {
  doc: OpenDocument;
  fields: readonly FieldInfo[];
  rules: ReadonlyMap<string, FieldRules>;
  /**
   * Needs at least one row, as the samples beside the fields and the example of a file name are
   * taken from `rows[0]`.
   */
  table: MergeTable;
  onClose: () => void;
  onOtherTable: () => void;
}

/**
 * State is only what the person chooses: the columns, the source of the file names, the output and
 * flattening. All notes are derived from these, the table and the form, so they follow each change
 * of a column. `start` then runs the merge, hands out the file and reports the faults, in that
 * order.
 */
export function MailMergeDialog({ doc, fields, rules, table, onClose, onOtherTable }: MailMergeDialogProps) {
  // Both guesses are made once, on mounting. Another table passed to the same instance would keep
  // the old columns, so it needs a new mount. Later changes put a new `Map` in place: altering the
  // old one would neither render again nor refresh the memos that depend on it.
  const [mapping, setMapping] = useState(() => matchColumns(fields, table.header));
  const [nameColumn, setNameColumn] = useState(() => suggestNameColumn(fields, mapping));
  const [output, setOutput] = useState<MailMergeOptions['output']>('zip');
  // Counts for the archive only. The one PDF is flattened whatever this says, and its box isn't
  // offered then.
  const [flatten, setFlatten] = useState(false);
  const run = useRun();
  const { rows } = table;
  const base = stripExtension(doc.name);
  // The size of the map wouldn't do, as a field set to "Nicht ausfüllen" stays in it with -1. One
  // field with a column from 0 up is enough to submit.
  const isMapped = [...mapping.values()].some((column) => column >= 0);
  // Serves the notes only; the run reads the bytes anew. Until it is loaded, `form` and `entries`
  // are undefined and the lists made from them stay empty, which doesn't keep the person from
  // starting.
  const { value: form } = useLoaded(
    async () => pdfDocumentCache(await currentBytes(doc), doc.password),
    [doc.bytes, doc.password],
  );
  const entries = useMemo(() => form && collectFieldValues(form), [form]);
  // Fields with a column get their value from the table, so they are passed on as filled: a
  // mapping of `netto` to 0 and `steuer` to -1 gives `['netto']`. What still depends on a script
  // that isn't run is then named.
  const uncalculated = useMemo(() => {
    const filled = [...mapping].flatMap(([name, column]) => (column < 0 ? [] : name));
    return form ? outdatedInDocument(form, filled) : [];
  }, [form, mapping]);
  // The last argument tells which fields have a calculation among their rules, so that `leftOut`
  // can treat them apart from those that need a column.
  const left = leftOut(fields, mapping, table.header, (name) => Boolean(rules.get(name)?.calculation));
  const kept = entries ? keptEntries(left.fields, fields, mapping, rows, entries) : [];
  // Goes through all rows, so it is kept until one of its inputs changes. Switching the output or
  // the flattening renders the dialog again but leaves this list as it is.
  const hidden = useMemo(
    () => (entries ? hiddenCells(fields, rules, mapping, rows, entries) : []),
    [fields, rules, mapping, rows, entries],
  );
  // Gets the titles, not the bare header, so that a column without a name can still be pointed
  // out, as "Spalte 2".
  const errors = useMemo(() => cellErrors(mapping, columnTitles(table), rows), [mapping, table, rows]);
  const action = rows.length === 1 ? 'Ein Formular erstellen' : `${rows.length} Formulare erstellen`;

  // `result` is undefined after a failure or a cancelled run, and then the dialog just stays as it
  // was. Faults are reported only once the file has been handed out: if saving the archive didn't
  // succeed, the person tries again and would otherwise read about forms they don't have.
  const start = async () => {
    const options = { flatten, output, nameColumn, base, password: doc.password };
    const result = await run.start(async ({ signal, report }) => {
      // After 3 of 12 rows the bar gets 0.25 and the text "3 von 12".
      const onProgress = (done: number, all: number) => report(done / all, `${done} von ${all}`);
      try {
        // The `await` matters: with a bare `return` the promise would leave the `try` before it
        // rejects, and the `catch` below would never see the error.
        return await runMailMerge(await currentBytes(doc), mapping, rows, { ...options, signal, onProgress });
      } catch (error) {
        // Cancelling ends in a rejection as well, but the person asked for that, so it passes
        // without a notice.
        if (!signal.aborted) notify.error(`Das Serienausfüllen hat nicht geklappt. ${errorMessage(error)}`);
      }
    });
    if (!result) return;
    if (await handOut(result.file, rows.length, doc, output, onClose)) reportFaults(result);
  };

  // During a run the fieldset disables all controls inside it at once, so the columns can't change
  // beneath the run. The cancel button then stops the run in place of closing, which is why
  // `RunStatus` gets no button for that, and a request to close is ignored until the run has
  // ended.
  return (
    <FormDialog
      width="lg"
      title="Serienausfüllen"
      description={`Je Zeile aus „${table.name}“ ein ausgefülltes Formular: ${rows.length === 1 ? 'eine Zeile' : `${rows.length} Zeilen`}. Ordne jedem Feld die Spalte zu, aus der es kommt.`}
      aside={
        <Button variant="ghost" disabled={run.busy} onClick={onOtherTable}>
          Andere Tabelle
        </Button>
      }
      submitLabel={run.busy ? 'Wird ausgefüllt …' : action}
      canSubmit={!run.busy && isMapped}
      onSubmit={start}
      onCancel={run.busy ? run.cancel : onClose}
      onClose={() => run.busy || onClose()}
    >
      <fieldset disabled={run.busy} className="flex min-w-0 flex-col gap-4">
        <section
          aria-label="Zuordnung der Spalten"
          className="max-h-[35vh] overflow-y-auto rounded-panel border border-line px-3 py-1.5"
        >
          <VirtualList
            label="Felder"
            items={mergeableFields(fields)}
            keyOf={({ kind, name }) => kind + name}
            rowHeight={48}
          >
            {(field) => (
              <ColumnMappingRow
                field={field}
                table={table}
                column={mapping.get(field.name) ?? -1}
                onChange={(column) => setMapping(new Map(mapping).set(field.name, column))}
              />
            )}
          </VirtualList>
        </section>
        {errors.length > 0 && (
          <Note tone="warn">
            {`Fehler aus der Tabelle wie „#NV“ kämen so in die Formulare: ${listWithMore(errors)}. Berichtige sie dort und wähle die Tabelle neu.`}
          </Note>
        )}
        {table.hidden > 0 && (
          <Note tone="warn">
            {`${table.hidden === 1 ? 'Eine Zeile ist' : `${table.hidden} Zeilen sind`} in der Tabelle ausgeblendet, etwa durch einen Filter. Auch dafür entstehen Formulare.`}
          </Note>
        )}
        {table.otherSheets.length > 0 && (
          <Note tone="warn">
            {`Nur das erste Blatt der Tabelle wird gelesen. Ohne Formulare bleibt: ${listWithMore(table.otherSheets)}.`}
          </Note>
        )}
        {table.titles.length > 0 && (
          <Hint>{`Ohne die Zeile „${listWithMore(table.titles)}“ über den Namen der Spalten.`}</Hint>
        )}
        {table.totals.length > 0 && (
          <Hint>{`Ohne die Zeile „${listWithMore(table.totals)}“ am Ende der Tabelle.`}</Hint>
        )}
        {isMapped && <KeptEntries fields={kept} />}
        {isMapped && <LeftOut {...left} />}
        {isMapped && <NotCalculated names={uncalculated} />}
        {isMapped && <HiddenCells names={hidden} isFlat={flatten || output === 'pdf'} />}
        <ErrorLine>{!isMapped && 'Noch ist kein Feld einer Spalte zugeordnet.'}</ErrorLine>
        {losesRestrictions(doc) && <Note tone="warn">{LOST_RESTRICTIONS}</Note>}
        {isSigned(doc.bytes) && (
          <Note tone="warn">Die Signaturen des Dokuments gelten für die ausgefüllten Formulare nicht.</Note>
        )}
        <LabelledChoice label="Ergebnis" value={output} options={OUTPUTS} onChange={setOutput} />
        {output === 'zip' ? (
          <>
            <SelectField
              label="Dateinamen"
              hint={`Zum Beispiel „${mergeFileNames(base, [rows[0]], nameColumn)[0]}“.`}
              value={nameColumn}
              onChange={setNameColumn}
              options={[
                { value: -1, label: 'Laufende Nummer' },
                ...columnTitles(table).map((title, value) => ({ value, label: `Aus Spalte „${title}“` })),
              ]}
            />
            <Checkbox
              checked={flatten}
              onChange={setFlatten}
              hint="Die Werte werden fester Seiteninhalt und lassen sich nicht mehr ändern."
            >
              Felder abflachen
            </Checkbox>
            {doc.protection && (
              <Note tone="warn">
                Die Formulare in der ZIP-Datei sind nicht verschlüsselt. Als ein PDF behalten sie den Schutz.
              </Note>
            )}
          </>
        ) : (
          <Hint>Alle Formulare hintereinander, abgeflacht, damit sich die Felder nicht in die Quere kommen.</Hint>
        )}
        <RunStatus run={run} label="Fortschritt beim Ausfüllen" cancellable={false} />
      </fieldset>
    </FormDialog>
  );
}
