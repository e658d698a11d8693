/** Takes files through the steps of an action, one after the other. A file that fails does so alone. */

import { baseName } from '../formats/file-names.ts';
import { breathe } from '../pdf/pause.ts';
import { PdfError } from '../pdf/pdf-error.ts';
import { isSigned } from '../workspace/documents/file-marks.ts';
import { isEncrypted } from '../workspace/documents/plain-bytes.ts';
import { missingEndNotice } from '../workspace/files/open-notices.ts';
import { stepKind } from './action-steps.ts';
import type { BatchContext } from './batch-context.ts';
import type { StepConfig } from './step-config.ts';

export interface BatchFile {
  /** With the folders that lead to it from the chosen one. */
  name: string;
  /** Never changed. */
  bytes: Uint8Array;
  /** What `bytes` were converted from. */
  source?: Uint8Array;
  /** The sentence on what didn't get into `bytes` when they were converted. */
  missing?: string;
  /** Of an open document that is saved encrypted, which its bytes needn't show. */
  isProtected?: boolean;
}

export interface BatchProgress {
  /** Counted from 0, like `step`. */
  file: number;
  files: number;
  step: number;
  steps: number;
  label: string;
}

export interface BatchSuccess {
  name: string;
  bytes: Uint8Array;
  /** Sentences on what the result lacks that the original has. */
  notes: string[];
  /** Made from a file of another kind, whose name had another ending. */
  isConverted?: boolean;
  /** Made from a protected document. */
  confidential?: boolean;
}

export type BatchResult = BatchSuccess | { name: string; error: string };

const NAMES_PAGES = /\bSeiten? \d/;
/** Else people would turn the wrong sheets of the result. */
const OLD_NUMBERS = 'Diese Seitenzahlen gelten für das Original.';

export function failureText(error: unknown): string {
  if (error instanceof PdfError && (error.kind === 'password' || error.kind === 'encryption')) {
    return 'Die Datei ist geschützt. Erst öffnen und den Kennwortschutz entfernen.';
  }
  return (error instanceof Error ? error.message : String(error ?? '')) || 'Unbekannter Fehler.';
}

/** `said` is what the steps have told already. */
async function lossNotes(file: BatchFile, result: Uint8Array, said: readonly string[]): Promise<string[]> {
  const isRewritten = result !== file.bytes;
  const wasProtected = file.isProtected || (isRewritten && (await isEncrypted(file.bytes)));
  const notes = [missingEndNotice(file.bytes) ?? []].flat();
  if (isRewritten && isSigned(file.bytes)) {
    if (isSigned(result)) notes.push('Die Signaturen sind im Ergebnis ungültig. Bitte das Original mit aufbewahren.');
    else if (!said.some((note) => note.includes('Signaturen')))
      notes.push('Das Ergebnis hat keine Signaturen mehr. Bitte das Original mit aufbewahren.');
  }
  if (wasProtected && !(await isEncrypted(result))) notes.push('Das Ergebnis ist nicht mehr geschützt.');
  return notes;
}

/** Each result stands at its file's position. A cancel leaves none for the file it interrupts, or for those after it. */
export async function runAction(
  files: readonly BatchFile[],
  steps: readonly StepConfig[],
  context: BatchContext,
  onProgress?: (progress: BatchProgress) => void,
  isCancelled = () => false,
): Promise<BatchResult[]> {
  const results: BatchResult[] = [];
  for (const [fileIndex, file] of files.entries()) {
    const { name } = file;
    const notes: string[] = [];
    let { bytes } = file;
    try {
      for (const [step, config] of steps.entries()) {
        await breathe();
        if (isCancelled()) return results;
        const kind = stepKind(config.id);
        if (!kind) throw new Error(`Den Schritt „${config.id}“ kennt Parvela nicht.`);
        onProgress?.({
          file: fileIndex,
          files: files.length,
          step,
          steps: steps.length,
          label: `${name}: ${kind.label}`,
        });
        const earlier = notes.length;
        bytes = await kind.run(bytes, { ...kind.defaults, ...config }, context, baseName(name), (text) => {
          if (!notes.includes(text)) notes.push(text);
        });
        const dropsPages = config.id === 'blankPages' && notes.length > earlier;
        if (dropsPages && notes.slice(0, earlier).some((note) => NAMES_PAGES.test(note))) notes.push(OLD_NUMBERS);
      }
      results.push({
        name,
        bytes,
        notes: [...(file.missing ? [file.missing] : []), ...(await lossNotes(file, bytes, notes)), ...notes],
        isConverted: !!file.source,
        confidential: file.isProtected,
      });
    } catch (error) {
      if (isCancelled()) return results;
      results.push({ name, error: failureText(error) });
    }
  }
  return results;
}
