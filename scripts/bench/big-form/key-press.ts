/*
 * Times single key presses, first in a lone input and then in a field of the big form shown in the
 * program's window. Both rounds type and delete in turn and are summed up the same way. The empty
 * page has to come first, because it replaces the whole body.
 */
import { documentStore } from '../../../src/workspace/documents/document-store.ts';
import { openDocumentBytes } from '../../../src/workspace/files/open-document.ts';
import { pageStands, showProgram } from '../program-window.tsx';
import { bigForm } from './document.ts';

const KEYS = 60;

const pause = (milliseconds: number) => new Promise((done) => setTimeout(done, milliseconds));

async function field(name: string): Promise<HTMLInputElement> {
  // Looks every 10 ms until the viewer has drawn the field, without a time limit.
  for (; ; await pause(10)) {
    const input = document.querySelector<HTMLInputElement>(`.pdfViewer input[name="${name}"]`);
    if (input) return input;
  }
}

function summary(times: number[]): string {
  // Sorting a copy keeps times[0] the first key pressed. With 60 keys the figures are at indexes
  // 30, 54 and 59.
  const sorted = times.toSorted((a, b) => a - b);
  const figures = {
    middle: sorted[KEYS / 2],
    'nine of ten': sorted[KEYS * 0.9],
    longest: sorted[KEYS - 1],
    first: times[0],
  };
  return Object.entries(figures)
    .map(([name, time]) => `${name} ${time.toFixed(1)} ms`)
    .join(', ');
}

async function typeAndDelete(place: string, check?: (isTyped: boolean) => void): Promise<string> {
  const times: { busy: number; processor: number }[] = [];
  for (let key = 0; key < KEYS; key++) {
    // Even turns type a 5 and odd ones delete it, so each pair leaves the field as it was.
    times.push(await window.pressKey(key % 2 ? 'Backspace' : '5'));
    check?.(key % 2 === 0);
  }
  const clocks = ['busy', 'processor'] as const;
  return clocks.map((clock) => `\n  ${place}, ${clock}: ${summary(times.map((time) => time[clock]))}`).join('');
}

/** What the browser alone takes on this machine. */
function keyOnEmptyPage(): Promise<string> {
  document.body.innerHTML = '<input>';
  document.querySelector('input')!.focus();
  return typeAndDelete('one field on an empty page');
}

/** Real keys in the whole window, with the forms panel open; each changes the product beside the field. */
export async function measure(): Promise<string> {
  const bare = await keyOnEmptyPage();
  showProgram();
  const id = (await openDocumentBytes('Formular.pdf', await bigForm()))!;
  documentStore.getState().patch(id, { tool: 'forms' });
  await pageStands(id);
  const [amount, product] = [await field('a1'), await field('d1')];
  // Typing starts only once the product has become read-only, followed by two seconds of rest.
  while (!product.readOnly) await pause(10);
  await pause(2000);
  amount.focus();
  // The cursor stands behind the 2, so a 5 makes 25 and the product 25 * 2 * 2 = 100. Backspace
  // brings back 8.
  amount.setSelectionRange(1, 1);
  const here = await typeAndDelete('here', (isTyped) => {
    if (product.value !== (isTyped ? '100' : '8')) throw new Error(`The product shows "${product.value}".`);
  });
  return here + bare;
}
