/*
 * Runs the toolbar and a real text box together in a browser, with a small parent that keeps size
 * and weight for the whole text. One test leaves only a caret, so the toolbar's callbacks change
 * the parent; the other selects a word, so the change lands in the box's markup.
 */
import { useRef, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { RichTextHandle } from '../rich-text/editor-operations.ts';
import { RichTextEditor } from '../rich-text/rich-text-editor.tsx';
import { FormatToolbar } from './format-toolbar.tsx';

/**
 * The default selection [4, 4] is empty, just a caret behind "Name", and so counts as nothing
 * selected.
 */
function NewText({ selectAt = [4, 4] }: { selectAt?: [number, number] }) {
  const editor = useRef<RichTextHandle>(null);
  const [fontSize, setSize] = useState(11);
  const [isBold, setBold] = useState(false);
  return (
    <>
      <RichTextEditor
        ref={editor}
        initial={[{ text: 'Name und Ort' }]}
        selectAt={selectAt}
        scale={1}
        label="Text"
        lang="de"
        style={{ fontSize, fontWeight: isBold ? 700 : 400 }}
        onChange={() => {}}
      />
      <FormatToolbar
        editor={editor}
        color="#000000"
        onBold={() => setBold(!isBold)}
        onSize={(step) => setSize(fontSize + step)}
      />
    </>
  );
}

function show(selectAt?: [number, number]) {
  const host = document.body.appendChild(document.createElement('div'));
  const root = createRoot(host);
  // Registered before drawing, so the host is removed even if the test fails.
  onTestFinished(() => {
    root.unmount();
    host.remove();
  });
  root.render(<NewText selectAt={selectAt} />);
}

test('the toolbar shows a look that it gave to the whole text at once', async () => {
  // With only a caret, 'Größer' calls onSize(1), and 11 becomes 12.
  show();
  await page.getByRole('button', { name: 'Größer' }).click();
  await expect.element(page.getByLabelText('Schriftgröße in pt')).toHaveValue('12');
  const bold = page.getByRole('button', { name: 'Fett' });
  await bold.click();
  await expect.element(bold).toHaveAttribute('aria-pressed', 'true');
});

test.each(['Enter', 'Tab'])('a size that is typed and ended with %s goes to the selected word alone', async (key) => {
  show([0, 4]);
  await page.getByLabelText('Schriftgröße in pt').click();
  // Braces name a key: this types 18 and then presses Enter or Tab.
  await userEvent.keyboard(`18{${key}}`);
  const text = page.getByLabelText('Text', { exact: true });
  await expect.poll(() => text.element().innerHTML).toBe('<span style="font-size: 18px;">Name</span> und Ort');
});
