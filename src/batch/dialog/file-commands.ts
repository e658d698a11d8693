/** Where the files of a run come from and where its results go, and actions as files. */

import { baseName, uniqueNamer } from '../../formats/file-names.ts';
import { listWithMore } from '../../formats/list-text.ts';
import { createZipCollector } from '../../formats/zip.ts';
import { errorMessage } from '../../ui/error-message.ts';
import { pluralCount } from '../../ui/formats.ts';
import { MOST_NOTICES, notify } from '../../ui/notify.ts';
import { documentStore } from '../../workspace/documents/document-store.ts';
import { downloadBytes, offerDownload, readFileBytes } from '../../workspace/files/files.ts';
import { openDocumentBytes, reportUnreadable } from '../../workspace/files/open-document.ts';
import { detectConversionKind, looksLikePdf } from '../../workspace/files/open-files.ts';
import { pickFiles, pickFolder } from '../../workspace/files/pick-files.ts';
import { bytesAsFile } from '../../workspace/files/saving/bytes-for-saving.ts';
import { ActionFileError, readActionFile, serializeActionFile } from '../action-file.ts';
import type { BatchFile, BatchSuccess } from '../run-action.ts';
import type { BatchAction } from '../stored-actions.ts';

const TAKEN_FROM_FOLDERS = /\.(pdf|docx|xlsx|pptx|odt|ods|odp|html?|md|markdown)$/i;
/** Made by the system, or by Word while a file is open there. */
const HIDDEN = /^(\.|~\$|thumbs\.db$|desktop\.ini$)/i;
const OTHER_KIND = 'Aktionen nehmen PDF-, Office-, OpenDocument- und HTML-Dateien.';
const UNREADABLE = 'Die Datei ließ sich nicht lesen.';
/** Browsers hand over a dropped folder as if it were a file. */
const UNREADABLE_DROP = `${UNREADABLE} Ist es ein Ordner, nimm „Ordner wählen“.`;

interface Refused {
  name: string;
  reason: string;
}

/** The file as a PDF, unless it can't be read or converted. */
async function prepareFile(
  name: string,
  read: () => Promise<File>,
  unreadable = UNREADABLE,
): Promise<BatchFile | Refused> {
  try {
    const bytes = await read()
      .then(readFileBytes)
      .catch(() => Promise.reject(new Error(unreadable)));
    const kind = detectConversionKind(name);
    if (!kind && !/\.pdf$/i.test(name) && !looksLikePdf(bytes)) throw new Error(OTHER_KIND);
    if (!kind) return { name, bytes };
    const { convertToPdf } = await import('../../convert/convert-to-pdf.ts');
    let missing: string | undefined;
    const pdf = await convertToPdf(kind, bytes, baseName(name), (sentence) => {
      missing = sentence;
    });
    return { name: name.replace(/\.[^.]+$/, '.pdf'), bytes: pdf, source: bytes, missing };
  } catch (error) {
    return { name, reason: errorMessage(error, 'Die Datei ließ sich nicht umwandeln.') };
  }
}

/** Names the files that were refused. */
function withoutRefused(prepared: readonly (BatchFile | Refused)[]): BatchFile[] {
  const refused = prepared.filter((file) => 'reason' in file);
  if (refused.length > MOST_NOTICES) {
    const names = refused.map(({ name }) => name);
    notify.lasting(`${names.length} Dateien nicht übernommen: ${listWithMore(names, 20)}.`);
  } else for (const { name, reason } of refused) notify.error(`${name}: ${reason}`);
  return prepared.filter((file) => 'bytes' in file);
}

/** Gives `undefined` when the person cancels. */
export type FileSource = (signal: AbortSignal) => Promise<BatchFile[] | undefined>;

export const givenFiles =
  (files: readonly File[]): FileSource =>
  async () =>
    withoutRefused(await Promise.all(files.map((file) => prepareFile(file.name, async () => file, UNREADABLE_DROP))));

export const chosenFiles: FileSource = async (signal) => {
  const picked = await pickFiles({ kinds: ['pdf', 'office'] });
  return picked.length > 0 ? givenFiles(picked.map(({ file }) => file))(signal) : undefined;
};

/** Named by their paths, so that the results keep the folder's structure. */
export const filesOfFolder: FileSource = async (signal) => {
  const folder = await pickFolder(/./);
  if (!folder) return undefined;
  const listed = folder.files.filter(({ name }) => !HIDDEN.test(name));
  const prepared: (BatchFile | Refused)[] = [];
  for (const { path, read } of listed.filter(({ name }) => TAKEN_FROM_FOLDERS.test(name))) {
    signal.throwIfAborted();
    prepared.push(await prepareFile(path, read));
  }
  const files = withoutRefused(prepared);
  const others = listed.filter(({ name }) => !TAKEN_FROM_FOLDERS.test(name));
  if (files.length === 0) notify.info('In diesem Ordner liegen keine PDF-, Office-, OpenDocument- oder HTML-Dateien.');
  else if (others.length > 0) {
    const count = pluralCount(others.length, 'Datei', 'Dateien');
    const names = others.map(({ path }) => path);
    // A photo of a receipt among them would be missing from the results.
    notify.lasting(`${count} anderer Art nicht übernommen: ${listWithMore(names, 20)}.`);
  }
  return files;
};

export const filesOfOpenDocuments: FileSource = () =>
  Promise.all(
    documentStore
      .getState()
      .docs.map(async (doc) => ({ name: doc.name, bytes: await bytesAsFile(doc), isProtected: !!doc.protection })),
  );

/** True once they are on their way. */
export async function downloadResults(results: readonly BatchSuccess[]): Promise<boolean> {
  try {
    if (results.length === 1) {
      await downloadBytes(baseName(results[0].name), results[0].bytes);
      return true;
    }
    const unique = uniqueNamer([], String);
    const zip = createZipCollector();
    // A letter often lies beside its own PDF. That one keeps the name, or the letter's would replace it in the folder.
    const inOrder = results.toSorted((a, b) => Number(!!a.isConverted) - Number(!!b.isConverted));
    for (const { name, bytes } of inOrder) zip.add({ name: unique(name), bytes });
    await downloadBytes('Ergebnisse.zip', zip.finish());
    return true;
  } catch (error) {
    notify.error(errorMessage(error));
    return false;
  }
}

export async function openResults(results: readonly BatchSuccess[]): Promise<void> {
  for (const { name, bytes, confidential } of results) {
    const options = { dirty: true, confidential };
    await openDocumentBytes(baseName(name), bytes, options).catch((error) => reportUnreadable(name, error));
  }
}

export async function downloadAction(action: BatchAction): Promise<void> {
  const fileName = `${action.name}.json`;
  if (await offerDownload(fileName, serializeActionFile(action), 'application/json'))
    notify.ok(`„${action.name}“ als Datei gespeichert.`);
}

/** `undefined` when the person cancels or has been told what is wrong with the file. */
export async function pickAction(): Promise<BatchAction | undefined> {
  try {
    const [picked] = await pickFiles({ multiple: false, kinds: ['action'] });
    return picked && readActionFile(await picked.file.text(), picked.file.name.replace(/\.json$/i, ''));
  } catch (error) {
    notify.error(error instanceof ActionFileError ? error.message : UNREADABLE);
    return undefined;
  }
}
