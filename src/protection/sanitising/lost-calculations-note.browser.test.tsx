/*
 * Renders the note for two forms side by side, one with plain fields and one with a formula, and
 * checks that only the second shows its text.
 */
import { createRoot } from 'react-dom/client';
import { afterEach, expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { formula, makeForm } from '../../forms/fields/fields-fixture.ts';
import { openTestDocument } from '../../viewer/view-fixture.tsx';
import { LostCalculationsNote } from '../../workspace/tools/lost-calculations-note.tsx';

afterEach(() => document.body.replaceChildren());

test('only a form that calculates is said to lose that', async () => {
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  const [letter, order] = [
    await openTestDocument(await makeForm([{ name: 'a' }])),
    await openTestDocument(await makeForm([{ name: 'a' }, { name: 'Summe', rules: formula('a * 2') }])),
  ];
  root.render(
    <>
      <LostCalculationsNote doc={letter}>Brief.</LostCalculationsNote>
      <LostCalculationsNote doc={order}>Bestellung.</LostCalculationsNote>
    </>,
  );
  // Waiting for the note that must appear comes first, because the check for the missing one would
  // also pass on a page where nothing has been drawn yet.
  await expect.element(page.getByText(/rechnet dann nicht mehr .* Bestellung\.$/)).toBeVisible();
  expect(document.body.textContent).not.toContain('Brief');
  root.unmount();
});
