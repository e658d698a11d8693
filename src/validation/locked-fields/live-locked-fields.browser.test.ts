import { afterEach, beforeAll, expect, test } from 'vitest';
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
  expect(title).toBe('Gesperrtes Feld ändern?');
  resolve(choice);
}

test('locked fields take an entry only after a question', async () => {
  shown = await showDocument(await openTestDocument(await makeForm({ certified: 1 })));
  await until(() => field('name')?.readOnly);
  const box = field('post')!;
  box.click();
  await answer('cancel');
  expect(box.checked).toBe(true);

  const press = (key: string) =>
    field('name')!.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true }));
  expect(press('Tab')).toBe(true);
  expect(press('x')).toBe(false);
  await answer('change');
  await until(() => document.activeElement === field('name') && !field('name')!.readOnly);
  box.click();
  expect(box.checked).toBe(false);
});
