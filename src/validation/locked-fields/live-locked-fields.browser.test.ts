import { afterEach, beforeAll, expect, test } from 'vitest';
import { loadPdf } from '../../pdf/document.ts';
import { promptStore } from '../../ui/prompt-store.ts';
import { openTestDocument, type ShownView, showDocument, until } from '../../viewer/view-fixture.tsx';
import { documentStore } from '../../workspace/documents/document-store.ts';
import { makeForm } from '../../workspace/documents/fixtures/form.ts';
import { contribute } from '../../workspace/tools/contributed.ts';
import { LiveLockedFields } from './live-locked-fields.ts';

beforeAll(() => contribute({ everyViewParts: [async () => LiveLockedFields] }));

let shown: ShownView;
afterEach(() => {
  shown.close();
  documentStore.setState({ docs: [], active: null });
});

const field = (name: string) => shown.host.querySelector<HTMLInputElement>(`.annotationLayer [name=${name}]`);

async function answer(choice: string): Promise<void> {
  const { title, resolve } = await until(() => promptStore.getState().confirm);
  expect(title).toBe('Gesperrte Felder ändern?');
  resolve(choice);
}

async function lockedForm(): Promise<Uint8Array> {
  const doc = await loadPdf(await makeForm({ certified: 1 }));
  const { context } = doc;
  const look = context.register(context.stream('', { Type: 'XObject', Subtype: 'Form', BBox: [0, 0, 80, 20] }));
  const button = { Type: 'Annot', Subtype: 'Widget', FT: 'Btn', Ff: 1 << 16, F: 4, Rect: [20, 100, 100, 120] };
  const ref = context.register(context.obj({ ...button, A: { S: 'ResetForm' }, AP: { N: look } }));
  doc.getPage(0).node.addAnnot(ref);
  return doc.save({ useObjectStreams: false });
}

test('locked fields take an entry, or are emptied, only after a question', async () => {
  shown = await showDocument(await openTestDocument(await lockedForm()));
  await until(() => field('name')?.readOnly);
  const box = field('post')!;
  box.click();
  await answer('cancel');
  expect(box.checked).toBe(true);
  shown.host.querySelector<HTMLElement>('.annotationLayer .pushButton a')!.click();
  await answer('cancel');
  expect(field('name')!.value).toBe('Ada');

  const press = (key: string) =>
    field('name')!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
  expect(press('Tab')).toBe(true);
  expect(press('x')).toBe(false);
  await answer('change');
  await until(() => document.activeElement === field('name') && !field('name')!.readOnly);
  box.click();
  expect(box.checked).toBe(false);
});
