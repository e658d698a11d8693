/** "Antworten sammeln": many returned copies of a form become one table. Works without an open document. */

import { FilePlus2, FolderOpen, Sheet } from 'lucide-react';
import { useCallback, useMemo, useState } from 'react';
import { writeXlsx, XLSX_TYPE } from '../../export/sheets/write-xlsx.ts';
import { csvText } from '../../formats/csv.ts';
import { listWithMore } from '../../formats/list-text.ts';
import { pdfDocumentCache } from '../../pdf/document-cache.ts';
import { useLeaving } from '../../ui/close-after-asking.ts';
import { Button } from '../../ui/controls/button.tsx';
import { Dialog } from '../../ui/controls/dialog.tsx';
import { Disclosure } from '../../ui/controls/disclosure.tsx';
import { EmptyState } from '../../ui/controls/empty-state.tsx';
import { Note } from '../../ui/controls/note.tsx';
import { RunStatus } from '../../ui/controls/run-status.tsx';
import { dialogStore } from '../../ui/dialog-store.ts';
import { errorMessage } from '../../ui/error-message.ts';
import { pluralCount } from '../../ui/formats.ts';
import { notify } from '../../ui/notify.ts';
import { useRun } from '../../ui/use-run.ts';
import { documentStore } from '../../workspace/documents/document-store.ts';
import { downloadBytes, readFileBytes } from '../../workspace/files/files.ts';
import { pickFiles, pickFolder } from '../../workspace/files/pick-files.ts';
import { listFieldNames } from '../fields/field-names.ts';
import { type NumberFields, numberFields } from '../rules/number-fields.ts';
import {
  describeFailure,
  type FormResponse,
  RESPONSE_FILE_PATTERN,
  readResponseFile,
  responsesSheet,
  responsesTable,
} from './responses.ts';
import { ResponsesTable } from './responses-table.tsx';

/** Whoever collects answers often has the form itself open. */
async function readOpenForms(): Promise<NumberFields[]> {
  const { docs } = documentStore.getState();
  const read = await Promise.allSettled(
    docs.map(async ({ bytes, password }) => numberFields(await pdfDocumentCache(bytes, password))),
  );
  return read.flatMap((one) => (one.status === 'fulfilled' ? one.value : []));
}

const FILES_NAMED = 5;

interface ReturnedFile {
  name: string;
  read: () => Promise<File>;
}

async function chooseFiles(): Promise<ReturnedFile[]> {
  const files = await pickFiles({ kinds: ['pdf', 'formdata'] });
  return files.map(({ file }) => ({ name: file.name, read: async () => file }));
}

async function chooseFolder(): Promise<ReturnedFile[]> {
  const folder = await pickFolder(RESPONSE_FILE_PATTERN);
  if (folder?.files.length === 0) notify.info(`In „${folder.name}“ liegen keine PDFs und keine Formulardaten.`);
  return folder?.files.map(({ path, read }) => ({ name: path, read })) ?? [];
}

/** True when it is saved. */
async function saveTable(rows: string[][], format: 'xlsx' | 'csv'): Promise<boolean> {
  try {
    if (format === 'csv') await downloadBytes('Antworten.csv', csvText(rows), 'text/csv;charset=utf-8');
    else {
      const workbook = await writeXlsx([responsesSheet(rows)], { title: 'Antworten', headers: [new Set([0])] });
      await downloadBytes('Antworten.xlsx', workbook, XLSX_TYPE);
    }
    notify.ok(`${pluralCount(rows.length - 1, 'Antwort', 'Antworten')} als Tabelle gespeichert.`);
    return true;
  } catch (error) {
    notify.error(errorMessage(error));
    return false;
  }
}

interface FileNoteProps {
  title: string;
  messages: readonly string[];
  children?: string;
}

function FileList({ messages }: { messages: readonly string[] }) {
  return (
    <ul>
      {messages.map((message, index) => (
        <li key={index}>{message}</li>
      ))}
    </ul>
  );
}

/** Whoever has to type in what a scanned form says must be able to find each of them. */
function FileNote({ title, messages, children }: FileNoteProps) {
  if (messages.length === 0) return null;
  const others = messages.slice(FILES_NAMED);
  return (
    <Note role="alert" tone="warn" title={title}>
      {children}
      <FileList messages={messages.slice(0, FILES_NAMED)} />
      {others.length > 0 && (
        <Disclosure summary={`und ${others.length} weitere`}>
          <FileList messages={others} />
        </Disclosure>
      )}
    </Note>
  );
}

/**
 * Whoever adds the totals up has to know that a phone has never calculated some of them, and whoever counts the ticks, that
 * some were only meant.
 */
function DoubtfulAnswers({ responses }: { responses: readonly FormResponse[] }) {
  const named = (namesOf: (response: FormResponse) => string[] | undefined) =>
    responses.flatMap((response) => {
      const names = namesOf(response) ?? [];
      return names.length > 0 ? `${response.file}: ${listFieldNames(names)}` : [];
    });
  return (
    <>
      <FileNote
        title="Berechnete Felder passen nicht zu den Einträgen"
        messages={named(({ uncalculated }) => uncalculated)}
      >
        Diese Formulare wurden in einem Programm ausgefüllt, das nicht rechnet. Die Tabelle hält fest, was in den
        Dateien steht.
      </FileNote>
      <FileNote
        title="Als angekreuzt gespeichert, aber leer zu sehen"
        messages={named(({ tickedUnseen }) => tickedUnseen)}
      >
        Ein anderes Programm hat diese Kästchen angekreuzt, ohne das Kreuz zu zeigen. In der Tabelle steht, was zu sehen
        ist. Frag im Zweifel nach.
      </FileNote>
      <FileNote
        title="Text über leeren Feldern fehlt in der Tabelle"
        messages={responses.flatMap(({ file, writtenOver = [] }) =>
          writtenOver.length > 0 ? `${file}: ${listWithMore(writtenOver)}` : [],
        )}
      >
        Hier wurde auf die Seite geschrieben statt in die Felder. Trag diese Antworten von Hand nach.
      </FileNote>
    </>
  );
}

const LIST_LOSS = { title: 'Gesammelte Antworten verwerfen?', text: 'Die Liste ist danach wieder leer.' };

export function ResponsesDialog() {
  const [responses, setResponses] = useState<readonly FormResponse[]>([]);
  const [openForms, setOpenForms] = useState<readonly NumberFields[]>([]);
  const [failures, setFailures] = useState<readonly string[]>([]);
  const reading = useRun();
  const isReading = reading.busy;

  const add = (files: readonly ReturnedFile[]) =>
    reading.start(async ({ signal, report }) => {
      const read: FormResponse[] = [];
      const failed: string[] = [];
      for (const [index, file] of files.entries()) {
        report(index / files.length);
        try {
          read.push(await readResponseFile(file.name, await readFileBytes(await file.read())));
        } catch (error) {
          failed.push(describeFailure(file.name, error));
        }
        signal.throwIfAborted();
      }
      if (read.some(({ numbers }) => !numbers)) setOpenForms(await readOpenForms());
      setResponses((before) => [...before, ...read]);
      setFailures((before) => [...before, ...failed]);
    });

  const rows = useMemo(() => responsesTable(responses, openForms), [responses, openForms]);
  const remove = useCallback((index: number) => setResponses((before) => before.toSpliced(index, 1)), []);
  const close = dialogStore.getState().close;
  const [savedRows, setSavedRows] = useState<string[][]>();
  const leave = useLeaving(() => responses.length > 0 && rows !== savedRows && LIST_LOSS, close);
  const save = async (format: 'xlsx' | 'csv') => {
    if (await saveTable(rows, format)) setSavedRows(rows);
  };
  const cannotSave = responses.length === 0 || isReading;

  return (
    <Dialog
      open
      onOpenChange={leave}
      title="Antworten sammeln"
      description="Ausgefüllte Formulare werden zu einer Tabelle: eine Zeile je Formular, eine Spalte je Feld. Als PDF oder als Formulardaten (XFDF, FDF, XML, JSON)."
      width="xl"
      footer={
        <>
          <Button variant="ghost" onClick={close}>
            Schließen
          </Button>
          <Button disabled={cannotSave} onClick={() => save('csv')}>
            Als CSV
          </Button>
          <Button variant="primary" disabled={cannotSave} onClick={() => save('xlsx')}>
            Als Excel speichern
          </Button>
        </>
      }
    >
      <div className="flex flex-col gap-4">
        <div className="flex flex-wrap items-center gap-2">
          <Button icon={<FilePlus2 aria-hidden />} disabled={isReading} onClick={async () => add(await chooseFiles())}>
            Dateien hinzufügen
          </Button>
          <Button
            icon={<FolderOpen aria-hidden />}
            disabled={isReading}
            onClick={async () => add(await chooseFolder())}
          >
            Ordner wählen
          </Button>
          <div className="min-w-48 flex-1 px-2 empty:hidden">
            <RunStatus run={reading} label="Wird gelesen …" />
          </div>
        </div>
        {responses.length > 0 ? (
          <>
            <p className="-mb-2 text-label font-semibold">
              {pluralCount(responses.length, 'Antwort', 'Antworten')} mit{' '}
              {pluralCount(rows[0].length - 1, 'Feld', 'Feldern')}
            </p>
            <ResponsesTable rows={rows} onRemove={remove} />
          </>
        ) : (
          <EmptyState
            framed
            icon={<Sheet aria-hidden />}
            title="Füge die ausgefüllten Formulare hinzu, einzeln oder als Ordner."
          />
        )}
        <DoubtfulAnswers responses={responses} />
        <FileNote title={`${pluralCount(failures.length, 'Datei', 'Dateien')} übersprungen`} messages={failures} />
      </div>
    </Dialog>
  );
}
