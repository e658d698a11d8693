/*
 * Enters values through real typing and clicks, then walks back and forth with undoLast and
 * redoLast and compares what the form shows after each step. Entries in fields and changes of the
 * document have to share one order. A change of the document gives it a new version and draws the
 * pages anew, so the tests wait for the fields before they read or enter anything more. The
 * helpers read the view in `shown`, which one test replaces midway.
 */
import { PDFName } from '@cantoo/pdf-lib';
import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { documentStore, getDocument } from '../../../workspace/documents/document-store.ts';
import { editDocument } from '../../../workspace/documents/edit-document.ts';
import { contribute } from '../../../workspace/tools/contributed.ts';
import { redoLast, undoLast } from '../../undo-commands.ts';
import { A5, makePages, openTestDocument, type ShownView, showDocument, until } from '../../view-fixture.tsx';

let shown: ShownView;
afterEach(() => shown.close());

type Field = HTMLInputElement & HTMLSelectElement;

const LAYER = '.page[data-page-number] .annotationLayer';
const fields = (name: string) => [...shown.host.querySelectorAll<Field>(`${LAYER} [name="${name}"]`)];
/**
 * Undefined while the page isn't drawn, which lets until() wait for it.
 */
const field = (name: string) => fields(name)[0];

function entries() {
  // Without a ticked option the index is -1, so the empty form reads ' -1  false': no name, -1, no
  // place, not ticked.
  const chosen = fields('Anrede').findIndex(({ checked }) => checked);
  return [field('Name').value, chosen, field('Ort').value.trim(), field('Ja').checked].join(' ');
}

test('everything entered into a form is taken back in order, with the changes of the document in between', async () => {
  const bytes = await makePages([A5], (pdf) => {
    const form = pdf.getForm();
    const [page] = pdf.getPages();
    const at = (y: number, x = 40) => ({ x, y, width: 90, height: 20 });
    form.createTextField('Name').addToPage(page, at(500));
    const options = form.createRadioGroup('Anrede');
    for (const [index, option] of ['Frau', 'Herr'].entries())
      options.addOptionToPage(option, page, at(460, 40 + 99 * index));
    const place = form.createDropdown('Ort');
    place.setOptions(['Köln', 'Ulm']);
    place.addToPage(page, at(420));
    form.createCheckBox('Ja').addToPage(page, at(380));
    const reset = form.createButton('Leeren');
    reset.addToPage('Leeren', page, at(340));
    // One click on this button empties all fields, which has to count as a single step.
    reset.acroField.getWidgets()[0].dict.set(PDFName.of('A'), pdf.context.obj({ S: 'ResetForm' }));
  });
  const { id } = await openTestDocument(bytes);
  shown = await showDocument(getDocument(id)!);
  await until(() => field('Ja'));

  const seen = [entries()];
  const enter = async (step: () => Promise<unknown>) => {
    await step();
    seen.push(entries());
  };
  // Four letters are typed, but they make one step: undoing it leads from 'Weiß' straight to the
  // empty name.
  await enter(() => userEvent.type(field('Name'), 'Weiß'));
  await enter(() => userEvent.click(fields('Anrede')[1]));
  await enter(() => userEvent.click(fields('Anrede')[0]));
  // Not noted in `seen`, since the entries stay the same. The walk below has to pass over this
  // step.
  await editDocument(id, 'Leere Seite', (doc) => void doc.addPage());
  await until(() => shown.entry.viewer.pagesCount === 2 && field('Ja'));
  await enter(() => userEvent.selectOptions(field('Ort'), 'Ulm'));
  await enter(() => userEvent.click(field('Ja')));
  await enter(() => userEvent.click(shown.host.querySelector(`${LAYER} .pushButton a`)!));
  expect(seen).toEqual([
    ' -1  false',
    'Weiß -1  false',
    'Weiß 1  false',
    'Weiß 0  false',
    'Weiß 0 Ulm false',
    'Weiß 0 Ulm true',
    ' -1  false',
  ]);

  // Collects as many states as there were entries. A step that changes the version is the added
  // page: it gives no state, and the walk waits until the pages are drawn anew. Six states
  // therefore take seven steps.
  const walk = async (step: (id: string) => Promise<void>, pages: number) => {
    const states: string[] = [];
    while (states.length < seen.length - 1) {
      const { version } = getDocument(id)!;
      await step(id);
      if (getDocument(id)!.version === version) states.push(entries());
      else await until(() => shown.entry.viewer.pagesCount === pages && field('Ja'));
    }
    return states;
  };
  expect(await walk(undoLast, 1)).toEqual(seen.slice(0, -1).toReversed());
  expect(await walk(redoLast, 2)).toEqual(seen.slice(1));
});

async function openNameForm(): Promise<string> {
  const bytes = await makePages([A5], (pdf) => {
    const name = pdf.getForm().createTextField('Name');
    name.addToPage(pdf.getPages()[0], { x: 40, y: 500, width: 90, height: 20 });
  });
  const { id } = await openTestDocument(bytes);
  shown = await showDocument(getDocument(id)!);
  return id;
}

/** The number of pages and the name, once the view shows the document's present state. */
async function stateOf(id: string): Promise<string> {
  const { proxy } = getDocument(id)!;
  // After a step of the document the view may still show the previous proxy, and its field would
  // give an outdated name.
  await until(() => shown.entry.viewer.pdfDocument === proxy && shown.entry.viewer.pagesCount > 0 && field('Name'));
  return `${proxy.numPages} ${field('Name').value}`;
}

async function addPage(id: string): Promise<void> {
  await editDocument(id, 'Leere Seite', (doc) => void doc.addPage());
  await stateOf(id);
}

test('an entry is taken back before the step it followed, also from a view in the place of the pages', async () => {
  const id = await openNameForm();
  await addPage(id);
  await userEvent.type(field('Name'), 'Anna');
  // returnToPages clears a tool only if it is registered as a main view.
  contribute({ mainViews: { organize: async () => () => null } });
  documentStore.getState().patch(id, { tool: 'organize' });
  shown.leave();

  // Not awaited yet: the undo needs the pages back, and the next lines show them once the tool is
  // cleared.
  const undone = undoLast(id);
  await until(() => !getDocument(id)!.tool);
  shown = await showDocument(getDocument(id)!);
  await undone;
  // The name was entered after the page was added, so it goes first and both pages stay.
  expect([getDocument(id)!.proxy.numPages, field('Name').value]).toEqual([2, '']);
  await redoLast(id);
  expect(field('Name').value).toBe('Anna');
});

test('redo brings back what was undone last, and undo takes back what was redone last', async () => {
  const id = await openNameForm();
  await addPage(id);
  await addPage(id);
  await undoLast(id);
  await stateOf(id);
  await userEvent.type(field('Name'), 'Anna');
  // The undo before the typing leaves two pages and one page to redo. Two undos take back the
  // name, then a page. Three redos bring back that page, the name and at last the third page, so
  // the new entry hasn't discarded the step that was undone before it.
  const states = [await stateOf(id)];
  for (const step of [undoLast, undoLast, redoLast, redoLast, redoLast, undoLast, undoLast]) {
    await step(id);
    states.push(await stateOf(id));
  }
  expect(states).toEqual(['2 Anna', '2 ', '1 ', '2 ', '2 Anna', '3 Anna', '2 Anna', '2 ']);
});
