/*
 * Mounts the rich text editor in a real browser and checks the runs it reports after key presses,
 * selections and calls on its handle. `show` returns one object whose `runs` each report replaces,
 * so a test acts first and reads `shown.runs` afterwards. What comes back has passed from runs to
 * HTML and through computed styles to runs again, so the expectations cover that conversion too.
 * `close` is shared: it belongs to the editor shown last and is called after each test.
 */
import { createRef } from 'react';
import { createRoot } from 'react-dom/client';
import { afterEach, expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import type { RichTextHandle } from './editor-operations.ts';
import { mergeRuns, type RichRun, runsText } from './rich-runs.ts';
import { RichTextEditor } from './rich-text-editor.tsx';

let close = () => {};
afterEach(() => close());

/**
 * The box starts focused, with `select` selected, or everything without it. At 12px and 1.5 pixels
 * per point the base size is 8 points, which the sizes expected below rest on.
 */
async function show(initial: RichRun[], select?: string) {
  const host = document.createElement('div');
  document.body.append(host);
  const root = createRoot(host);
  const editor = createRef<RichTextHandle>();
  const shown = { runs: initial, editor, box: host };
  const style = { font: '400 12px Arial', color: 'rgb(0, 0, 0)', whiteSpace: 'pre-wrap' } as const;
  root.render(
    <RichTextEditor
      ref={editor}
      initial={initial}
      scale={1.5}
      label="Text"
      lang="de"
      style={style}
      select={select}
      onChange={(runs) => {
        shown.runs = runs;
      }}
    />,
  );
  // React renders later than this call. The handle is there only once the box has been filled and
  // its first selection made.
  await expect.poll(() => editor.current).toBeTruthy();
  shown.box = host.firstElementChild as HTMLDivElement;
  close = () => {
    root.unmount();
    host.remove();
  };
  return shown;
}

/**
 * Each case has to survive without loss. The raised 5 points become 7.5px, only 0.3px from the
 * usual 12 × 0.65 = 7.8px and so within the tolerance of 0.4; the size comes back only because the
 * element carries its own.
 */
const cases: RichRun[][] = [
  [{ text: 'plain ' }, { text: 'bold', bold: true }],
  [{ text: '<b>&amp;' }, { text: 'größer', size: 12 }],
  [{ text: 'rot', color: [1, 0, 0], underline: true, strike: true }],
  [{ text: 'x' }, { text: '2', script: 'super', size: 5 }],
  [{ text: 'gelb', highlight: [1, 1, 0], family: 'mono', italic: true }],
  [{ text: 'eins' }, { text: '\n' }, { text: 'zwei' }],
];

test.each(cases.map((runs) => [runsText(runs), runs] as const))('%j comes back as it was shown', async (_, runs) => {
  // The extra run takes the typed character, so the runs under test stay untouched. Typing is
  // needed because nothing is reported before the first input.
  const shown = await show([...runs, { text: '!', size: 30 }]);
  getSelection()?.selectAllChildren(shown.box);
  getSelection()?.collapseToEnd();
  await userEvent.keyboard('?');
  expect(shown.runs.slice(0, -1)).toEqual(runs);
  expect(runsText(shown.runs)).toBe(`${runsText(runs)}!?`);
});

test('an operation changes the selected words, also after the focus has left them', async () => {
  const shown = await show([{ text: 'eins zwei drei' }], 'zwei');
  const other = document.createElement('input');
  document.body.append(other);
  other.focus();
  shown.editor.current?.setSize(20);
  shown.editor.current?.format('bold');
  // Gone before the check, so that a failure leaves no input behind for the next test.
  other.remove();
  expect(shown.runs).toEqual([{ text: 'eins ' }, { text: 'zwei', size: 20, bold: true }, { text: ' drei' }]);
});

test('without a selection the whole text changes and typing goes on at its end', async () => {
  const shown = await show([{ text: 'Hallo' }]);
  getSelection()?.collapseToStart();
  shown.editor.current?.format('italic');
  await userEvent.keyboard('!');
  expect(runsText(shown.runs)).toBe('Hallo!');
  expect(shown.runs.every(({ italic }) => italic)).toBe(true);
});

test('the key for zooming raises selected letters, and never the whole text', async () => {
  const shown = await show([{ text: 'm2' }]);
  getSelection()?.collapseToEnd();
  await userEvent.keyboard('{Control>}+{/Control}!');
  expect(mergeRuns(shown.runs)).toEqual([{ text: 'm2!' }]);
  // A run without a look is written without a span, so the first child is the text node itself,
  // and 1 to 2 covers the "2".
  const [letters] = shown.box.childNodes;
  getSelection()?.setBaseAndExtent(letters, 1, letters, 2);
  await userEvent.keyboard('{Control>}+{/Control}');
  expect(shown.runs).toMatchObject([{ text: 'm' }, { text: '2', script: 'super' }, { text: '!' }]);
});

test('the copied look lands on the words that are selected next', async () => {
  const shown = await show([{ text: 'Muster', bold: true, color: [0, 0, 1] }, { text: ' und Ziel' }], 'Muster');
  shown.editor.current?.copyFormat();
  // The walker meets "Muster" first and " und Ziel" second, where 5 to 9 covers "Ziel".
  const ziel = document.createTreeWalker(shown.box, NodeFilter.SHOW_TEXT);
  ziel.nextNode();
  const text = ziel.nextNode() as Text;
  getSelection()?.setBaseAndExtent(text, 5, text, 9);
  expect(shown.editor.current?.pasteFormat()).toBe(true);
  expect(shown.runs.at(-1)).toMatchObject({ text: 'Ziel', bold: true, color: [0, 0, 1] });
});

/**
 * Lines and highlights are read from the elements around a text as well, so a neutral style set
 * further inside would not remove them: the outer ones have to go.
 */
const STYLED: RichRun = {
  text: 'viel',
  underline: true,
  strike: true,
  highlight: [1, 1, 0],
  size: 20,
  color: [1, 0, 0],
};

test.each([
  ['marked and underlined text', STYLED],
  ['lowered text', { text: 'viel', script: 'sub' }],
] satisfies [string, RichRun][])(
  '%s becomes plain at once, by clearing it and by the look of plain words',
  async (_, run) => {
    const cleared = await show([{ text: 'So ' }, run, { text: ' Text' }], 'viel');
    cleared.editor.current?.clear();
    expect(mergeRuns(cleared.runs)).toEqual([{ text: 'So viel Text' }]);
    // The next `show` replaces `close`, and the first editor would stay on the page.
    close();
    const painted = await show([{ text: 'So ' }, run], 'So');
    painted.editor.current?.copyFormat();
    getSelection()?.selectAllChildren(painted.box.querySelector('span, sub')!);
    painted.editor.current?.pasteFormat();
    expect(mergeRuns(painted.runs)).toEqual([{ text: 'So viel' }]);
  },
);

test('raised text that was typed earlier is raised by as much after another change, and as large as before when it is not', async () => {
  const runs: RichRun[] = [{ text: 'm' }, { text: '2', script: 'super' }];
  const shown = await show(runs, '2');
  shown.editor.current?.format('bold');
  shown.editor.current?.format('bold');
  expect(shown.runs).toEqual(runs);
  shown.editor.current?.script('super');
  expect(mergeRuns(shown.runs)).toEqual([{ text: 'm2' }]);
});

// Compared without merging, so the three letters have to arrive as one run.
test('looks chosen before the first letter hold for what is typed then', async () => {
  const shown = await show([]);
  shown.editor.current?.setSize(20);
  shown.editor.current?.format('underline');
  shown.editor.current?.highlight('#ffff00');
  await userEvent.keyboard('neu');
  expect(shown.runs).toEqual([{ text: 'neu', size: 20, underline: true, highlight: [1, 1, 0] }]);
});

/** Presses keys as a person does; the box has its own list of what can be taken back. */
const undo = () => userEvent.keyboard('{Control>}z{/Control}');
const redo = () => userEvent.keyboard('{Control>}y{/Control}');

test('typing and formatting are taken back in order, and come again', async () => {
  const shown = await show([]);
  await userEvent.keyboard('Bitte bis Freitag zahlen');
  const text = () => runsText(shown.runs);
  const [words] = shown.box.childNodes;
  getSelection()?.setBaseAndExtent(words, 18, words, 24);
  shown.editor.current?.family('mono');
  shown.editor.current?.resize(1);
  const formatted = mergeRuns(shown.runs);
  expect(formatted).toEqual([{ text: 'Bitte bis Freitag ' }, { text: 'zahlen', family: 'mono', size: 9 }]);
  // One step for each operation, the family and the size; the typing before them stays.
  await undo();
  await undo();
  expect(mergeRuns(shown.runs)).toEqual([{ text: 'Bitte bis Freitag zahlen' }]);
  expect(getSelection()?.toString()).toBe('zahlen');
  await redo();
  await redo();
  expect(mergeRuns(shown.runs)).toEqual(formatted);
  await userEvent.keyboard('überweisen');
  expect(text()).toBe('Bitte bis Freitag überweisen');
  // Steps beyond the first change do nothing here, as no `onUndoBeyond` is given.
  for (let step = 0; step < 9; step++) await undo();
  expect(text()).toBe('');
  await redo();
  expect(text()).toMatch(/^Bitte/);
});

// If the line's end lay behind the blank, the second case would give "Randder Zeile".
test.each([
  ['{End} neu', 'Am Ende neu der Zeile'],
  ['{Shift>}{End}{/Shift}Rand', 'Rand der Zeile'],
])('%s in a line that wraps leaves the blank before the next one', async (keys, expected) => {
  const shown = await show([{ text: 'Am Ende der Zeile' }]);
  shown.box.style.width = '60px';
  getSelection()!.collapse(shown.box.querySelector('span')?.firstChild ?? shown.box.firstChild, 0);
  await userEvent.keyboard(keys);
  expect(runsText(shown.runs)).toBe(expected);
});

test('a double click that opens the editor selects the word and not all that typing would replace', async () => {
  const { box } = await show([{ text: 'Der Preis beträgt 48.500,00 € im Jahr' }]);
  expect(`${getSelection()}`).toHaveLength(37);
  const { left, top, width, height } = getSelection()!.getRangeAt(0).getBoundingClientRect();
  // The amount takes characters 18 to 27 of 37, so a place at 0.6 of the width falls inside it.
  const place = { clientX: left + width * 0.6, clientY: top + height / 2 };
  // A scripted event makes the browser select nothing by itself, so the word comes from the box's
  // own listener, which acts only while everything is selected.
  box.dispatchEvent(new MouseEvent('dblclick', { bubbles: true, ...place }));
  expect(`${getSelection()}`).toBe('48.500,00');
});

test('typing over everything keeps the look of its beginning', async () => {
  const shown = await show([{ text: 'Hallo', bold: true, size: 20 }, { text: ' Welt' }]);
  shown.editor.current?.selectAll();
  await userEvent.keyboard('neu');
  expect(shown.runs).toEqual([{ text: 'neu', bold: true, size: 20 }]);
});
