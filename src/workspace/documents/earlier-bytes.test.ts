/*
 * Builds a PDF of about 14 MB, takes it through five edits and keeps every earlier state in a
 * history that is rebased on each new present file. Each entry also holds an independent copy made
 * by `slice`, against which the rebuilt bytes are compared at the end. The memory limit is checked
 * after the edits, after going back to the first state and after one more edit from there.
 */
import { expect, test } from 'vitest';
import { createPdf, modifyPdf, savePdf } from '../../pdf/document.ts';
import { basedOn, type EarlierBytes, ownBytes, wholeBytes } from './earlier-bytes.ts';

async function scan(): Promise<Uint8Array> {
  const doc = await createPdf();
  for (let page = 0; page < 14; page++) {
    const picture = new Uint8Array(1_000_000);
    // One call of `getRandomValues` fills at most 65,536 bytes, hence the portions.
    for (let at = 0; at < picture.length; at += 50_000) crypto.getRandomValues(picture.subarray(at, at + 50_000));
    doc.addPage().node.newXObject('Scan', doc.context.register(doc.context.stream(picture)));
  }
  return savePdf(doc);
}

const sum = (arrays: Iterable<Uint8Array>) => [...arrays].reduce((size, { length }) => size + length, 0);

test('earlier states of a scan take little memory and come back byte for byte, in any order', async () => {
  const steps = [
    ...Array(3).fill((bytes: Uint8Array) => modifyPdf(bytes, (doc) => void doc.addPage())),
    (bytes: Uint8Array) => modifyPdf(bytes, (doc) => [5, 4, 3, 2].forEach((page) => void doc.removePage(page))),
    (bytes: Uint8Array) => modifyPdf(bytes, (doc) => doc.setTitle('Akte')),
  ];
  let present = await scan();
  /** What each state was, besides what the history makes of it. */
  let history: { bytes: EarlierBytes; copy: Uint8Array }[] = [];
  const install = (next: Uint8Array) => {
    history = basedOn(next, [...history, { bytes: present.subarray(), copy: present.slice() }]);
    present = next;
  };
  for (const step of steps) install(await step(present));
  // The removed pages are all that the present file lacks, and all states before share them.
  const taken = () => sum(new Set(history.flatMap(({ bytes }) => ownBytes(bytes))));
  // Four removed pictures make 4,000,000 bytes, so 500,000 remain for everything else. One state
  // kept whole would already exceed this.
  expect(taken()).toBeLessThan(4_500_000);
  install(await wholeBytes(history[0].bytes));
  expect(taken()).toBeLessThan(4_500_000);
  install(await steps[4](present));
  expect(taken()).toBeLessThan(4_500_000);
  for (const { bytes, copy } of history) expect(Buffer.compare(await wholeBytes(bytes), copy)).toBe(0);
});
