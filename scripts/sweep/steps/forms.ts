/** Forms of other programs: a new label changes nothing else, and a flattened page looks as before. */

import { listFields } from '../../../src/forms/fields/field-info.ts';
import { writeFieldProps } from '../../../src/forms/fields/field-props.ts';
import { acroFormOf } from '../../../src/forms/fields/form-fields.ts';
import { flattenForm } from '../../../src/forms/fields/remove-fields.ts';
import { loadPdf, modifyPdf } from '../../../src/pdf/document.ts';
import { pdfDocumentCache } from '../../../src/pdf/document-cache.ts';
import { flagAt } from '../../../src/pdf/objects/dict-entries.ts';
import { renderGrayByWidth } from '../../../src/pdf/raster/gray-page.ts';
import { openRenderDocument } from '../../../src/pdf/render-document.ts';
import { ONLY_FIELDS } from '../../../src/pdf/xfa/hidden-pages.ts';
import { expectQpdfAccepts, popplerText } from '../../judges/pdf-judges.ts';
import { expectSameLook, lookAt, lookAtOriginal } from '../document-look.ts';
import { NotApplicable, Refused, type SweepStep } from '../step.ts';

/**
 * The lone opening parenthesis has to be escaped in a literal PDF string, and the ä lies outside
 * ASCII, so both have to survive the saving.
 */
const LABEL = 'Neue Beschriftung (ä';
/** What the engine reports because of a label: the text, and that a button without an action now has a tooltip. */
const LABEL_ENTRIES = /,"alternativeText":"(\\.|[^"\\])*"|,"isTooltipOnly":(true|false)/g;

/**
 * The list is never empty when it is returned, so labelStep can use the first field without
 * asking.
 */
async function fieldsOf(bytes: Uint8Array) {
  await lookAtOriginal(bytes);
  const fields = listFields(await pdfDocumentCache(bytes));
  if (fields.length === 0) throw new NotApplicable('no fields');
  return fields;
}

export const labelStep: SweepStep = {
  name: 'change a field’s label',
  endings: ['pdf'],
  share: 0.25,
  async run({ bytes }) {
    const [first, ...others] = await fieldsOf(bytes);
    const saved = await modifyPdf(bytes, (doc) => writeFieldProps(doc, first.name, { label: LABEL }));
    // Comparing the JSON text covers the order of the fields and each of their listed properties.
    // Overriding `label` in the spread keeps the key in its place, which matters because the order
    // of keys counts too.
    if (JSON.stringify(listFields(await loadPdf(saved))) !== JSON.stringify([{ ...first, label: LABEL }, ...others])) {
      throw new Error('the list of fields changed');
    }
    const [before, after] = [await lookAtOriginal(bytes), await lookAt(saved, { onlyFirstPicture: true })];
    // Applied to both looks, because the original may have had labels of its own. Parts without
    // text stay undefined.
    const withoutLabels = (look: typeof before) => ({
      ...look,
      parts: Object.fromEntries(
        Object.entries(look.parts).map(([name, text]) => [name, text?.replace(LABEL_ENTRIES, '')]),
      ),
    });
    expectSameLook(withoutLabels(before), withoutLabels(after));
  },
};

/**
 * Opens and closes an engine document for each picture. The `finally` also runs when a dynamic
 * form is refused, which happens at the first picture and so before flattening is tried.
 */
async function pictureOf(bytes: Uint8Array, pageNumber: number): Promise<Uint8Array> {
  const proxy = await openRenderDocument(bytes);
  try {
    if (proxy.isPureXfa) throw new Refused(ONLY_FIELDS);
    return (await renderGrayByWidth(proxy, pageNumber, 400)).data;
  } finally {
    await proxy.loadingTask.destroy();
  }
}

/** Fields without a drawing of their own are set in another typeface than the engine's. */
const TOLERATED_SHARE = 0.003;

export const flattenStep: SweepStep = {
  name: 'flatten a form',
  endings: ['pdf'],
  share: 0.25,
  async run({ bytes }) {
    // Takes the page of the first field that has a place, and page 1 when none has one.
    const pageNumber = (await fieldsOf(bytes)).find(({ at }) => at)?.at?.page ?? 1;
    const before = await pictureOf(bytes, pageNumber);
    const saved = await modifyPdf(bytes, flattenForm);
    if (listFields(await loadPdf(saved)).length > 0) throw new Error('fields are left');
    const after = await pictureOf(saved, pageNumber);
    // The share of pixels whose gray changes by more than 48: from 200 to 150 counts, from 200 to
    // 160 doesn't. In a picture of 400 by 566 pixels, the tolerated share of 0.003 comes to 679
    // pixels.
    const share = before.filter((gray, index) => Math.abs(gray - after[index]) > 48).length / before.length;
    await expectQpdfAccepts(saved, { original: bytes });
    // "identical" means that no pixel passed the threshold of 48, not that the pictures are equal
    // to the byte.
    if (share <= TOLERATED_SHARE) return share === 0 ? 'identical' : 'nearly the same';
    if (!flagAt(acroFormOf(await pdfDocumentCache(bytes)), 'NeedAppearances')) {
      throw new Error(`page ${pageNumber} differs in ${(share * 100).toFixed(1)} % of its picture`);
    }
    // The file leaves the look of its fields to each reader, so only their words can be compared.
    const text = await popplerText(saved);
    // A word only has to occur somewhere in the new text, even within another word, and how often
    // doesn't matter. Empty pieces from the split are found in whatever text there is.
    const lost = (await popplerText(bytes)).split(/\s+/).find((word) => !text.includes(word));
    if (lost) throw new Error(`"${lost}" is lost`);
    return 'drawn anew with the same words';
  },
};
