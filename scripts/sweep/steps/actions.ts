/** Each built-in action ends with a German reason, or with a file that qpdf finds no worse than its input. */

import { createBatchContext } from '../../../src/batch/batch-context.ts';
import { runAction } from '../../../src/batch/run-action.ts';
import { type BatchAction, BUILT_IN_ACTIONS } from '../../../src/batch/stored-actions.ts';
import { expectQpdfAccepts } from '../../judges/pdf-judges.ts';
import { lookAtOriginal } from '../document-look.ts';
import { NotApplicable, Refused, type SweepStep } from '../step.ts';

/**
 * An error text containing one of these whole words, in any case, counts as a reason worded for
 * the user. "Die Datei ist leer" becomes a Refused below, while "x is not a function" stays an
 * ordinary Error.
 */
const GERMAN = /\b(Datei|Dokument|nicht|nur)\b/i;
const MOST_PAGES_TO_RECOGNISE = 5;

function actionStep({ name, steps }: BatchAction, share: number): SweepStep {
  return {
    name: `action: ${name}`,
    endings: ['pdf'],
    share,
    async run(file) {
      const { pageCount } = await lookAtOriginal(file.bytes);
      // Only actions with an ocr step are held to the page limit: five pages still run, six end as
      // not applicable.
      if (pageCount > MOST_PAGES_TO_RECOGNISE && steps.some(({ id }) => id === 'ocr')) {
        throw new NotApplicable('too long to recognise in a sweep');
      }
      const context = createBatchContext();
      // One file goes in, so only the first result is read. The context is finished whether the
      // action succeeds or throws, and a failure may also arrive as a result with an error, which
      // the next line sorts.
      const [result] = await runAction([file], steps, context).finally(context.finish);
      if ('error' in result) throw GERMAN.test(result.error) ? new Refused(result.error) : new Error(result.error);
      await expectQpdfAccepts(result.bytes, { original: file.bytes });
    },
  };
}

/**
 * The actions are taken by position, so reordering BUILT_IN_ACTIONS would pair these constants and
 * shares with other actions.
 */
export const archiveAction = actionStep(BUILT_IN_ACTIONS[0], 0.005);
export const sendAction = actionStep(BUILT_IN_ACTIONS[1], 0.02);
export const draftAction = actionStep(BUILT_IN_ACTIONS[2], 0.02);
