/** Applies the marks of an open document. From then on it is another document, with its own name and no file yet. */

import { sha256Hex } from '../../../crypto/digest.ts';
import { stripExtension } from '../../../formats/file-names.ts';
import { listWithMore } from '../../../formats/list-text.ts';
import { pdfDocumentCache } from '../../../pdf/document-cache.ts';
import { ONLY_FIELDS } from '../../../pdf/xfa/hidden-pages.ts';
import { createStore } from '../../../ui/create-store.ts';
import { pluralCount } from '../../../ui/formats.ts';
import { notify } from '../../../ui/notify.ts';
import { askConfirm, type ConfirmChoice } from '../../../ui/prompt-store.ts';
import { focusPages } from '../../../viewer/view-commands.ts';
import { documentStore, getDocument, type OpenDocument } from '../../../workspace/documents/document-store.ts';
import { runDocumentTask } from '../../../workspace/documents/document-task.ts';
import { currentBytes, replaceDocumentBytes } from '../../../workspace/documents/edit-document.ts';
import { writeDrafts } from '../../../workspace/documents/open-drafts.ts';
import { replaceSessionRecord } from '../../../workspace/documents/recovery/session.ts';
import { openDocumentBytes } from '../../../workspace/files/open-document.ts';
import { currentAuthor } from '../../../workspace/settings/settings.ts';
import { croppedWarning } from '../../sanitising/cropped-text.ts';
import { type RedactionReport, redactedAreas } from '../apply-redactions.ts';
import { redactBytes } from '../redact-bytes.ts';
import { describeReadable, describeRemains, writeRedactionLog } from '../redaction-log.ts';
import { wroteLostWords } from './typed-meanwhile.ts';
import { offerAgainWhenRedone, offerToForgetCopies } from './unredacted-copies.ts';

interface RedactionRun {
  text: string;
  /** 0 to 1. */
  progress: number;
  cancel: () => void;
}

/** By document. The run belongs to its document, not to the panel: it goes on while another tab is in front. */
export const redactionRunStore = createStore<Record<string, RedactionRun | undefined>>(() => ({}));

export const describeAreas = (areas: number, pages: number) =>
  `${pluralCount(areas, 'Bereich', 'Bereiche')} auf ${pluralCount(pages, 'Seite', 'Seiten')}`;

/** A field goes whole, with all that was typed into it, even if a mark only touches its edge. */
function describeRemoved(report: RedactionReport): string {
  const fields = pluralCount(report.fieldsRemoved, 'berührtes Formularfeld ist', 'berührte Formularfelder sind');
  const links = pluralCount(report.linksRemoved, 'Link', 'Links');
  return [
    `${describeAreas(redactedAreas(report), report.pages.length)} endgültig entfernt.`,
    report.linksRemoved > 0 && `Ebenso ${links} mit geschwärzten Wörtern in der Adresse.`,
    report.signaturesRemoved > 0 &&
      `Entfernt: ${pluralCount(report.signaturesRemoved, 'ungültig gewordene Signatur', 'ungültig gewordene Signaturen')}.`,
    report.fieldsRemoved > 0 && `${fields} als Ganzes entfernt.`,
    report.totals.length > 0 && `Bitte ${listWithMore(report.totals)} prüfen: Entfernte Felder zählten darin mit.`,
    report.hadClaims && 'Die Kennzeichen für PDF/A und PDF/UA sind entfallen.',
  ]
    .filter(Boolean)
    .join(' ');
}

/** Undefined when the person cancelled or closed the document. */
async function redactWithProgress({ id, name, password }: OpenDocument, bytes: Uint8Array, metadata: boolean) {
  const run = new AbortController();
  const cancel = () => run.abort();
  const show = (text: string, progress: number) => {
    if (!getDocument(id)) run.abort();
    run.signal.throwIfAborted();
    const shown = redactionRunStore.getState()[id];
    if (shown?.text !== text || shown.progress !== progress)
      redactionRunStore.setState({ [id]: { text, progress, cancel } });
  };
  const onPage = (done: number, total: number) => show(`Schwärzt Seite ${done + 1} von ${total}`, done / total);
  const onCheck = (progress: number) =>
    show('Sucht auf allen Seiten nach Resten des Geschwärzten', Math.floor(progress * 100) / 100);
  try {
    const result = await redactBytes(bytes, { password, fileName: name, metadata, onPage, onCheck });
    return run.signal.aborted || !getDocument(id) ? undefined : result;
  } catch (error) {
    if (!run.signal.aborted) throw error;
  } finally {
    redactionRunStore.setState({ [id]: undefined });
  }
}

const redactedName = (name: string) => `${stripExtension(name).replace(/ \(geschwärzt\)$/, '')} (geschwärzt).pdf`;

async function warnOfRemains(
  { id, name }: OpenDocument,
  report: RedactionReport,
  hasWrittenLostWords: boolean,
): Promise<void> {
  const [readable, remains] = [describeReadable(report), describeRemains(report)];
  const { masked } = report.readable;
  const isNameTelling = report.fileName !== name;
  const advice = [
    readable,
    masked.length > 0 && `Es geht um ${listWithMore(masked, 5)}.`,
    readable &&
      '„Suchen und markieren“ findet auch diese Stellen, Formen wie „Müllers“ aber nur in einer eigenen Zeile.',
    hasWrittenLostWords &&
      'Was du während des Schwärzens geschrieben hast, enthält geschwärzte Wörter. Ändere es, bevor du das Dokument weitergibst.',
    remains && `${remains} „Dokument bereinigen“ entfernt Anlagen, Kommentare, Skripte und Metadaten.`,
    isNameTelling && 'Der Dateiname enthält geschwärzte Wörter. Auch Exporte heißen danach.',
  ].filter(Boolean);
  if (advice.length === 0) return;
  const choices: ConfirmChoice[] = isNameTelling
    ? [
        { key: 'keep', label: 'Name behalten', variant: 'ghost' },
        { key: 'rename', label: 'Umbenennen', variant: 'primary' },
      ]
    : [{ key: 'ok', label: 'Verstanden', variant: 'primary' }];
  if ((await askConfirm('Vor der Weitergabe prüfen', advice.join(' '), choices)) !== 'rename') return;
  // Undone or saved under another name in the meantime, it has no such name any more.
  documentStore
    .getState()
    .patch(id, (now) => (now.name === redactedName(name) ? { name: redactedName(report.fileName) } : {}));
}

/** Marks cover only what is seen of a page, and only the pages that have one are drawn anew. */
async function warnOfCropped(bytes: Uint8Array): Promise<void> {
  const cropped = await pdfDocumentCache(bytes)
    .then((doc) => croppedWarning(doc.getPages()))
    .catch(() => undefined);
  if (cropped) notify.lasting(cropped);
}

export interface RedactChoices {
  metadata: boolean;
  log: boolean;
}

export async function redactDocument(id: string, { metadata, log }: RedactChoices): Promise<void> {
  // Saving would write it into the redacted document, where nobody looks for the redacted words any more.
  await writeDrafts(id);
  const done = await runDocumentTask(id, 'Schwärzen', async (record, { signal }) => {
    if (record.proxy.isPureXfa) throw new Error(ONLY_FIELDS);
    const before = await currentBytes(record);
    const result = await redactWithProgress(record, before, metadata);
    if (!result) return undefined;
    if (result.report.pages.length === 0) return void notify.info('Es gibt keine Markierungen zum Schwärzen.');
    const file = { name: redactedName(record.name), handle: undefined };
    await replaceDocumentBytes(id, result.bytes, 'Schwärzen', before, file);
    const written = wroteLostWords(id, result.bytes, result.report.lost).catch(() => false);
    offerAgainWhenRedone(record);
    signal.throwIfAborted();
    notify.ok(describeRemoved(result.report));
    // The button that asked for it has nothing left to do.
    if (document.activeElement === document.body) focusPages(id);
    // The copy kept against a crash is still the unredacted one.
    void replaceSessionRecord(id);
    return { ...result, record, before, hasWrittenLostWords: await written };
  });
  if (!done) return;
  const { record, report } = done;
  // Before the log, which takes a while: the document may go out in the meantime.
  const warned = Promise.all([warnOfRemains(record, report, done.hasWrittenLostWords), warnOfCropped(done.bytes)]);
  if (log) {
    await runDocumentTask(id, 'Schwärzungsprotokoll', async () => {
      const [hashBefore, hashAfter] = await Promise.all([done.before, done.bytes].map(sha256Hex));
      const bytes = await writeRedactionLog({
        author: currentAuthor(),
        date: new Date(),
        report,
        pageCount: done.pageCount,
        hashBefore,
        hashAfter,
        metadataRemoved: metadata,
        isProtected: !!record.protection,
      });
      await openDocumentBytes(`Schwärzungsprotokoll ${stripExtension(report.fileName)}.pdf`, bytes, {
        dirty: true,
        behind: true,
      });
    });
  }
  await offerToForgetCopies(record);
  await warned;
}
