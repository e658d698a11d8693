/*
 * Checks when a properties draft counts as unsaved and what the form shows after saving. Both
 * tests open a real form document, read its properties and go through the draft functions without
 * drawing the panel.
 */
import { afterEach, expect, test } from 'vitest';
import { documentStore, getDocument } from '../../documents/document-store.ts';
import { makeForm } from '../../documents/fixtures/form.ts';
import { hasDraft, writeDrafts } from '../../documents/open-drafts.ts';
import { openDocumentBytes } from '../../files/open-document.ts';
import { readDocumentFacts } from './document-facts.ts';
import { draftProperties, propertyDraftStore, saveProperties, shownProperties } from './property-drafts.ts';

// Closes the documents, so that none stays open for the next test.
afterEach(() => documentStore.setState({ docs: [], active: null }));

async function openProperties() {
  const id = (await openDocumentBytes('Vertrag.pdf', await makeForm(), { tool: 'properties' }))!;
  const { properties } = await readDocumentFacts(getDocument(id)!.bytes);
  return { id, properties };
}

test('while a saved document is read again, the form shows what was saved, not what stood there before', async () => {
  const { id, properties } = await openProperties();
  const typed = { ...properties, title: 'Mietvertrag' };
  draftProperties(id, typed, properties);
  expect(await saveProperties(id, typed)).toBe(true);
  expect(hasDraft(id)).toBe(false);
  const shown = (isOutdated: boolean) =>
    shownProperties(propertyDraftStore.getState()[id], getDocument(id)!.version, properties, isOutdated);
  // The file is not read again here, so `properties` still holds the old title. With the flag set,
  // the written draft wins because its version matches; without it, what was read wins.
  expect([shown(true).title, shown(false).title]).toEqual(['Mietvertrag', properties.title]);
});

test('typing that was taken back leaves nothing to write', async () => {
  const { id, properties } = await openProperties();
  draftProperties(id, { ...properties, title: 'M' }, properties);
  expect(hasDraft(id)).toBe(true);
  // Equal to what the document holds, so the draft is removed and `writeDrafts` makes no new
  // version.
  draftProperties(id, properties, properties);
  await writeDrafts(id);
  expect(getDocument(id)).toMatchObject({ version: 0, dirty: false });
});
