/** The dialog "Aktionen": steps on the left, files on the right, the run in the footer. */

import { useLeaving } from '../../ui/close-after-asking.ts';
import { Button } from '../../ui/controls/button.tsx';
import { Dialog } from '../../ui/controls/dialog.tsx';
import { ProgressBar } from '../../ui/controls/progress-bar.tsx';
import { dialogStore } from '../../ui/dialog-store.ts';
import type { BatchProgress } from '../run-action.ts';
import { givenFiles } from './file-commands.ts';
import { FilesSection } from './files-section.tsx';
import { StepsSection } from './steps-section.tsx';
import { RESULT_LOSS, useBatchFiles } from './use-batch-files.ts';
import { useEditedAction } from './use-edited-action.ts';

/**
 * `file` counts from 0, hence the `+ 1` in the text. The bar adds the share of the current file to
 * the finished ones: `file` 1 of 4 at step 1 of 2 gives (1 + 0.5) / 4 = 0.375.
 */
function RunProgress({ file, files, step, steps, label }: BatchProgress) {
  return (
    <div className="mr-2 flex min-w-0 flex-1 basis-64 flex-col gap-1.5">
      <p className="truncate text-caption text-muted">{`Datei ${file + 1} von ${files}: ${label}`}</p>
      <ProgressBar label="Fortschritt der Aktion" value={(file + step / steps) / files} />
    </div>
  );
}

const LIST_LOSS = { title: 'Gewählte Dateien verwerfen?', text: 'Die Liste ist danach wieder leer.' };

/**
 * Joins two independent states: the edited action supplies the steps, the batch holds the files,
 * the run and its results. They meet when `batch.run` is given the steps.
 */
export function ActionsDialog() {
  const edited = useEditedAction();
  const batch = useBatchFiles();
  const { entries, progress, adding } = batch;
  const { steps } = edited.current;
  const { close } = dialogStore.getState();
  const isReady = !progress && !adding.busy && entries.length > 0 && steps.length > 0;

  // One entry with a result is enough to make this false. From then on only `isUncollected`
  // decides whether the files are worth a question.
  const hasOnlyFiles = entries.length > 0 && entries.every(({ result }) => !result);
  // Results that were not collected outweigh the mere list, so at most one of the two is asked
  // about.
  const filesLoss = batch.isUncollected ? RESULT_LOSS : hasOnlyFiles && LIST_LOSS;
  // When files and action would both be lost, one question covers them: the title of the files'
  // loss, with both texts joined.
  const bothLoss = filesLoss && edited.loss && { ...filesLoss, text: `${filesLoss.text} ${edited.loss.text}` };
  // The combined loss must be tried first, or the question would name only half of it. With
  // nothing to lose the value is falsy.
  const leave = useLeaving(() => bothLoss || filesLoss || edited.loss, close);

  // The left button cancels during a run and leaves the dialog otherwise.
  const footer = (
    <>
      {progress && <RunProgress {...progress} />}
      <Button variant="ghost" onClick={progress ? batch.cancel : leave}>
        {progress ? 'Abbrechen' : 'Schließen'}
      </Button>
      <Button variant="primary" disabled={!isReady} onClick={() => batch.run(steps)}>
        {entries.length > 1 ? `Auf ${entries.length} Dateien anwenden` : 'Anwenden'}
      </Button>
    </>
  );
  // During a run the dialog ignores attempts to close it, so the run has to be cancelled first.
  // Dropped files are ignored then too, and also while others are still being added.
  return (
    <Dialog
      open
      onOpenChange={() => progress || leave()}
      width="xl"
      title="Aktionen"
      description="Schritte nacheinander auf viele Dateien anwenden. Alles läuft auf diesem Gerät."
      footer={footer}
      onDropFiles={(files) => progress || adding.busy || void batch.add(givenFiles(files))}
    >
      <div className="grid gap-x-8 gap-y-6 md:grid-cols-2">
        <StepsSection edited={edited} />
        <FilesSection batch={batch} />
      </div>
    </Dialog>
  );
}
