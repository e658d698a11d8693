/*
 * Checks that locked comments change only with the person's consent, in real documents opened from
 * bytes. Each test starts a command without awaiting it, polls the prompt store until the question
 * stands there, answers it and only then awaits the command. The first test locks the comment
 * itself, the second an answer that would go along with it. Results are read from the document as
 * it is after the command, through its current proxy or bytes.
 */
import type { PDFDocument } from '@cantoo/pdf-lib';
import { expect, test } from 'vitest';
import { ANNOT_FLAGS } from '../../pdf/annotations/annotation-look.ts';
import { loadPdf, modifyPdf } from '../../pdf/document.ts';
import { pdfText } from '../../pdf/pdf-strings.ts';
import { promptStore } from '../../ui/prompt-store.ts';
import { getDocument } from '../../workspace/documents/document-store.ts';
import { openDocumentBytes } from '../../workspace/files/open-document.ts';
import { setEntries } from '../appearances/annotation-entries.ts';
import { addReply } from '../builders/add-annotations.ts';
import { listPageAnnotations } from '../builders/find-annotation.ts';
import { BLUE, blankPages, COMMENT_KINDS, idsOn } from '../comment-fixture.ts';
import { deleteMeasurement } from '../measuring/measure-commands.ts';
import { listMeasurements } from '../measuring/measurement-annotations.ts';
import { acceptSuggestion } from '../review/apply-suggestion.ts';
import { listSuggestions } from '../review/suggestions.ts';
import { deleteComment, replyToComment, rewriteComments } from './comment-commands.ts';
import { listComments } from './list-comments.ts';

// The row with 4 sets a flag that is no lock, so a flag as such must not raise the question. The
// other rows each set one lock alone.
test.each([
  ['nothing', 4],
  ['everything', 64],
  ['its place', 128],
  ['its text', 512],
])('a comment with a lock on %s changes only after a question, once, and never on the page', async (lock, F) => {
  const bytes = await modifyPdf(await blankPages(), (doc) => {
    COMMENT_KINDS['text box'](doc);
    for (const { dict } of listPageAnnotations(doc, 0)) setEntries(dict, { F });
  });
  const id = (await openDocumentBytes('Plan.pdf', bytes))!;
  const listed = () => listComments(getDocument(id)!.proxy);
  const isLocked = lock !== 'nothing';
  // The engine's own view of the annotation has to agree: what is locked here must not be editable
  // on the page either.
  const [shown] = await (await getDocument(id)!.proxy.getPage(1)).getAnnotations();
  expect(shown.isEditable).toBe(!isLocked);

  const [comment] = await listed();
  // Awaited without an answer to any prompt, because replying leaves the locked comment itself
  // unchanged.
  await replyToComment(id, comment, 'Stimmt');
  // Refusing comes first. It must not count as consent, so the second round is asked again and
  // then changes the text from "Hallo" to "Neu".
  for (const answer of isLocked ? ['leave', 'change'] : []) {
    // Not awaited yet: the promise stays pending until the question below is answered.
    const changing = rewriteComments(id, [comment], 'Neu');
    await expect.poll(() => promptStore.getState().confirm?.body).toContain('von Anna auf Seite 1');
    promptStore.getState().confirm!.resolve(answer);
    await changing;
    expect((await listed())[0].contents).toBe(answer === 'change' ? 'Neu' : 'Hallo');
  }
  // No question is answered here. The consent given in the loop still holds for the same comment,
  // and the reply that goes with it is not locked. A second question would leave this line
  // waiting.
  await deleteComment(id, comment);
  expect(listPageAnnotations(await loadPdf(getDocument(id)!.bytes), 0)).toEqual([]);
});

/**
 * Takes the last annotation of the page, so it has to run straight after `addReply`. The reply is
 * hidden as well as locked, which shows that an answer nobody sees is asked about too. The name in
 * `T` is the one the question must mention.
 */
const lockReply = (doc: PDFDocument) => {
  const { dict } = listPageAnnotations(doc, 0).at(-1)!;
  setEntries(dict, { F: ANNOT_FLAGS.hidden | ANNOT_FLAGS.locked, T: pdfText('Jörg') });
};

/**
 * `id` names the open document that is changed. `doc` is a separate copy of the same bytes, used
 * only to find the measurement or the suggestion.
 */
const REMOVALS: Record<string, (id: string, doc: PDFDocument) => unknown> = {
  'a note': async (id) => deleteComment(id, (await listComments(getDocument(id)!.proxy))[0]),
  'a measurement': (id, doc) => deleteMeasurement(id, listMeasurements(doc)[0]),
  'a suggestion': (id, doc) => acceptSuggestion(id, listSuggestions(doc)[0]),
};
/**
 * "a note" has no entry here and falls back to the fixture of that name.
 */
const KINDS: Record<string, keyof typeof COMMENT_KINDS> = { 'a measurement': 'measurement', 'a suggestion': 'caret' };

test.each(Object.keys(REMOVALS))('%s goes with a locked answer only after a question', async (what) => {
  const bytes = await modifyPdf(await blankPages(), (doc) => {
    COMMENT_KINDS[KINDS[what] ?? 'note'](doc);
    addReply(doc, 0, idsOn(doc)[0], { color: BLUE, contents: 'Frist beachten!' });
    lockReply(doc);
  });
  const id = (await openDocumentBytes('Plan.pdf', bytes))!;
  const removing = REMOVALS[what](id, await loadPdf(bytes));
  // The chosen comment is not locked, only its answer, so the question speaks of a part and names
  // the author of that part.
  await expect.poll(() => promptStore.getState().confirm?.body).toContain('ein Teil von Jörg');
  promptStore.getState().confirm!.resolve('leave');
  // Also shows that leaving things as they are ends the command without a rejection.
  await removing;
  // Both the comment and its answer are still there.
  expect(idsOn(await loadPdf(getDocument(id)!.bytes))).toHaveLength(2);
});
