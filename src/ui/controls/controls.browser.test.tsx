/*
 * Mounts the shared controls in a real browser and checks them as a person meets them: by key,
 * pointer, focus and accessible name. `show` draws into one root per test, so calling it again
 * updates what is there, and the focus can be followed through the change. Notices and questions
 * live in stores outside that root; the tests read them there and answer questions directly.
 * Handlers are mostly mocks that don't change the props, so a dialog that asks to be closed stays
 * open.
 */
import type { ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { hasWorkInDialog } from '../close-after-asking.ts';
import { FormDialog } from './form-dialog.tsx';
import '../look/theme.css';
import { notify, toastStore } from '../notify.ts';
import { promptStore } from '../prompt-store.ts';
import { Button } from './button.tsx';
import { Dialog } from './dialog.tsx';
import { firstPress } from './first-press.ts';
import { IconButton } from './icon-button.tsx';
import { Menu, MenuContent, MenuItem, MenuRadioItems, MenuTrigger } from './menu.tsx';
import { ProgressBar } from './progress-bar.tsx';
import { RunStatus } from './run-status.tsx';
import { SegmentedControl } from './segmented-control.tsx';
import { SidePanel } from './side-panel.tsx';
import { TextAreaField } from './text-area.tsx';
import { TextField } from './text-input.tsx';
import { ToastViewport } from './toasts.tsx';
import { TooltipProvider } from './tooltip.tsx';

let root: Root;
beforeEach(() => {
  root = createRoot(document.body.appendChild(document.createElement('div')));
});
// Unmounting comes first, so that effects clean up while their elements are still in the page.
// Emptying the body then also removes what was drawn outside the root's own element.
afterEach(() => {
  root.unmount();
  document.body.replaceChildren();
});

/**
 * With `flushSync` the page is up to date when this returns, so a test can look for elements in
 * the next line.
 */
function show(view: ReactNode) {
  flushSync(() => root.render(view));
}

test('a double click takes away one row, and not the next that moves up', async () => {
  // Each press draws the list again without its row. The key lets the other rows keep their
  // elements as they move up.
  const draw = (names: readonly string[]) =>
    show(
      names.map((name) => (
        <div key={name}>
          <Button onClick={firstPress(() => draw(names.filter((one) => one !== name)))}>{name}</Button>
        </div>
      )),
    );
  draw(['A', 'B', 'C', 'D']);
  const left = () =>
    page
      .getByRole('button')
      .elements()
      .map(({ textContent }) => textContent);
  // After the first click B lies where A was, and the second click hits it. Without `firstPress`
  // only C and D would be left.
  await userEvent.dblClick(page.getByRole('button', { name: 'A' }));
  expect(left()).toEqual(['B', 'C', 'D']);
  // A press by key right afterwards must count, though the one before it was ignored.
  page.getByRole('button', { name: 'B' }).element().focus();
  await userEvent.keyboard('{Enter}');
  expect(left()).toEqual(['C', 'D']);
});

test('Escape closes only the topmost of two dialogs, and focus stays inside it', async () => {
  const closeLower = vi.fn();
  const closeUpper = vi.fn();
  const lower = (
    <Dialog open onOpenChange={closeLower} title="Unten" footer={<Button>Fertig</Button>}>
      <TextField label="Name" />
    </Dialog>
  );
  show(lower);
  // The lower dialog must have taken the focus before the upper one opens, or the next checks
  // would not show that it moved.
  await expect.element(page.getByRole('textbox', { name: 'Name' })).toHaveFocus();
  show(
    <>
      {lower}
      <Dialog open onOpenChange={closeUpper} title="Oben" footer={<Button>Ja</Button>} />
    </>,
  );
  const upper = page.getByRole('dialog', { name: 'Oben' });
  // Without a description of its own, a dialog is described by its title.
  await expect.element(upper).toHaveAccessibleDescription('Oben');
  await expect.poll(() => upper.element().contains(document.activeElement)).toBe(true);
  // The lower dialog's field and button are still in the page, and Tab must not reach them.
  for (let press = 0; press < 4; press++) {
    await userEvent.tab();
    expect(upper.element().contains(document.activeElement)).toBe(true);
  }
  await userEvent.keyboard('{Escape}');
  expect(closeUpper).toHaveBeenCalledExactlyOnceWith(false);
  // As after a press on a notice that is gone by now.
  (document.activeElement as HTMLElement).blur();
  await userEvent.keyboard('{Escape}');
  // `open` stays true here, so the upper dialog is still there for the second Escape, which must
  // reach it even with the focus on nothing.
  expect(closeUpper).toHaveBeenCalledTimes(2);
  expect(closeLower).not.toHaveBeenCalled();
});

// `submits` counts both ways of confirming together: 2 means once by Enter and once by Strg+Enter.
// What destroys something can't be confirmed by either.
test.each([
  { when: 'it is ready', props: {}, submits: 2 },
  { when: 'something is missing', props: { canSubmit: false }, submits: 0 },
  { when: 'it would destroy something', props: { danger: true }, submits: 0 },
])(
  'Enter and Strg+Enter confirm only the topmost dialog, and only when they may: $when',
  async ({ props, submits }) => {
    const [submitLower, submitUpper] = [vi.fn(), vi.fn()];
    // The upper dialog is a child of the lower one, because React hands events up the component
    // tree even through portals. The lower one must not take the key for its own.
    show(
      <FormDialog title="Unten" submitLabel="Einfügen" onSubmit={submitLower} onClose={() => {}}>
        <FormDialog {...props} title="Oben" submitLabel="Speichern" onSubmit={submitUpper} onClose={() => {}}>
          <TextField label="Name" />
        </FormDialog>
      </FormDialog>,
    );
    await page.getByRole('textbox', { name: 'Name' }).click();
    // `{Control>}` holds the key down until `{/Control}` lets it go.
    await userEvent.keyboard('{Enter}{Control>}{Enter}{/Control}');
    expect(submitUpper).toHaveBeenCalledTimes(submits);
    expect(submitLower).not.toHaveBeenCalled();
  },
);

test('a press beside a dialog asks to close it, a press on a notice does not', async () => {
  const onOpenChange = vi.fn();
  show(
    <>
      <Dialog open onOpenChange={onOpenChange} title="Frage" />
      <ToastViewport />
    </>,
  );
  const run = vi.fn();
  flushSync(() => notify.error('Fehlgeschlagen', { label: 'Nochmal', run }));
  // The notice lies outside the dialog, so this press would close it if every press outside
  // counted. Using the action also takes the notice away.
  await page.getByRole('button', { name: 'Nochmal' }).click();
  expect(run).toHaveBeenCalledOnce();
  expect(toastStore.getState().toasts).toEqual([]);
  expect(onOpenChange).not.toHaveBeenCalled();

  // A point near the corner, away from the dialog. `force` skips the check whether something
  // covers the body, as an open dialog may.
  await userEvent.click(document.body, { position: { x: 5, y: 5 }, force: true });
  expect(onOpenChange).toHaveBeenCalledExactlyOnceWith(false);
});

test('Escape and leaving the program ask before they discard a long text, and not for a word', async () => {
  const close = vi.fn();
  show(
    <FormDialog title="Notiz" submitLabel="Setzen" onSubmit={() => {}} onClose={close}>
      <TextAreaField label="Text" />
    </FormDialog>,
  );
  const text = page.getByRole('textbox', { name: 'Text' });
  // These 45 characters are over the limit of 20 in `textLoss`; "Nein" with 4 is below it and may
  // go without a question.
  await text.fill('Diese Klausel bitte mit dem Vermieter klären.');
  await userEvent.keyboard('{Escape}');
  await expect.poll(() => promptStore.getState().confirm?.title).toBe('Geschriebenen Text verwerfen?');
  // Answers in place of a press on the button. `closeAfterAsking` closes only for "discard".
  promptStore.getState().confirm!.resolve('stay');
  expect(close).not.toHaveBeenCalled();
  expect(hasWorkInDialog()).toBe(true);
  // The dialog is asked anew each time, so shortening the text is enough to let the program be
  // left.
  await text.fill('Nein');
  expect(hasWorkInDialog()).toBe(false);
  await userEvent.keyboard('{Escape}');
  // Exactly once: a late close after the first question would be counted here too.
  await expect.poll(() => close).toHaveBeenCalledOnce();
});

test('Escape asks as well before it discards many short entries, but not for a word changed in what stood there', async () => {
  const close = vi.fn();
  show(
    <FormDialog title="Meine Daten" submitLabel="Speichern" onSubmit={() => {}} onClose={close}>
      <TextField label="Firma" defaultValue="Wohnungsbaugenossenschaft" />
      <TextField label="Name" />
      <TextField label="Straße" />
    </FormDialog>,
  );
  // The new name has 27 characters, more than the limit, but only two of them were added to what
  // stood there.
  await page.getByLabelText('Firma').fill('Wohnungsbaugenossenschaften');
  expect(hasWorkInDialog()).toBe(false);
  // 10 characters here and 11 in the street: each is below the limit of 20, together they are 21.
  await page.getByLabelText('Name').fill('Jörg Müßig');
  await page.getByLabelText('Straße').fill('Heideweg 17');
  await userEvent.keyboard('{Escape}');
  await expect.poll(() => promptStore.getState().confirm).not.toBeNull();
  promptStore.getState().confirm!.resolve('stay');
  expect(close).not.toHaveBeenCalled();
});

test('notices leave by themselves, errors later, and those that ask something not at all', async () => {
  // Must come before the notices are made, so that their time runs on the fake clock.
  vi.useFakeTimers();
  try {
    show(<ToastViewport />);
    flushSync(() => {
      notify.lasting('Neu laden?');
      // Six notices are sent and five stay. One "weg" has to go, while the lasting one, though the
      // oldest, remains.
      for (const text of ['weg', 'weg', 'weg', 'Gut']) notify.ok(text);
      notify.error('Schlecht');
    });
    const texts = () => toastStore.getState().toasts.map((toast) => toast.text);
    vi.advanceTimersByTime(4999);
    expect(texts()).toEqual(['Neu laden?', 'weg', 'weg', 'Gut', 'Schlecht']);
    // Exactly 5000 ms have passed: the good news goes, the error stays. It goes after 4000 more,
    // at 9000.
    vi.advanceTimersByTime(1);
    expect(texts()).toEqual(['Neu laden?', 'Schlecht']);
    vi.advanceTimersByTime(4000);
    expect(texts()).toEqual(['Neu laden?']);
  } finally {
    // Also when a check above fails; otherwise the tests after this one would wait on a clock that
    // stands still.
    vi.useRealTimers();
  }
});

test('a notice with a long list stays in the window and long enough to be read', async () => {
  vi.useFakeTimers();
  try {
    show(<ToastViewport />);
    flushSync(() => notify.ok('Nicht übernommen: Belege/IMG_20260114_123410.jpg. '.repeat(40)));
    const notice = document.querySelector('.pv-toast')!;
    // The text is long enough to push a notice that grows upwards out of the window, so its upper
    // edge is measured.
    expect(notice.getBoundingClientRect().top).toBeGreaterThan(0);
    // A one-word notice of this kind is gone after 5 seconds; the time has to grow with the text.
    vi.advanceTimersByTime(30_000);
    expect(notice.isConnected).toBe(true);
  } finally {
    vi.useRealTimers();
  }
});

test('a menu works by keyboard and gives the focus back', async () => {
  const rename = vi.fn();
  const zoom = vi.fn();
  show(
    <Menu>
      <MenuTrigger>
        <IconButton label="Mehr">…</IconButton>
      </MenuTrigger>
      <MenuContent>
        <MenuItem onSelect={rename}>Umbenennen</MenuItem>
        <MenuRadioItems
          value="1"
          onChange={zoom}
          options={[
            { value: '1', label: 'Ganz' },
            { value: '2', label: 'Doppelt' },
          ]}
        />
      </MenuContent>
    </Menu>,
  );
  const trigger = page.getByRole('button', { name: 'Mehr' });
  // Focused without a click, since a click would already open the menu.
  (trigger.element() as HTMLElement).focus();
  await userEvent.keyboard('{Enter}');
  await expect.element(page.getByRole('menuitem', { name: 'Umbenennen' })).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  expect(rename).toHaveBeenCalledOnce();
  // The chosen item vanishes with the menu, and without this the focus would be lost to the body.
  await expect.element(trigger).toHaveFocus();

  // The second round goes by pointer and picks the option that isn't set.
  await trigger.click();
  await page.getByRole('menuitemradio', { name: 'Doppelt' }).click();
  expect(zoom).toHaveBeenCalledExactlyOnceWith('2');
  await expect.element(page.getByRole('menu')).not.toBeInTheDocument();
});

test('a context menu opens at the pointer and tells its owner when it closes', async () => {
  const onOpenChange = vi.fn();
  // The owner holds `open`, and a span of one pixel at the pointer's place serves as the trigger.
  show(
    <Menu open modal onOpenChange={onOpenChange}>
      <MenuTrigger>
        <span className="fixed size-px" style={{ left: 120, top: 90 }} />
      </MenuTrigger>
      <MenuContent>
        <MenuItem>Kopieren</MenuItem>
      </MenuContent>
    </Menu>,
  );
  const menu = page.getByRole('menu');
  await expect.element(menu).toBeVisible();
  // Asked repeatedly, as the menu may get its place only after it appears. The pixel ends at 90 +
  // 1 = 91, and the menu starts 6 below that, at 97, flush with it on the left.
  await expect
    .poll(() => {
      const { left, top } = menu.element().getBoundingClientRect();
      return [Math.round(left), Math.round(top)];
    })
    .toEqual([120, 97]);
  await userEvent.keyboard('{Escape}');
  expect(onOpenChange).toHaveBeenCalledWith(false);
});

test('controls say what they are and how they stand', async () => {
  const onChange = vi.fn();
  show(
    <>
      <TextField label="Seiten" hint="Etwa 1-3" error="Zu viele" />
      <ProgressBar label="Leer" value={0} />
      <ProgressBar label="Offen" value={null} />
      <IconButton label="Suchen" />
      <IconButton label="Fett" active={false} />
      <SegmentedControl
        label="Anordnung"
        value="a"
        onChange={onChange}
        options={[
          { value: 'a', label: 'A' },
          { value: 'b', label: 'B' },
        ]}
      />
    </>,
  );
  await expect.element(page.getByRole('textbox', { name: 'Seiten' })).toBeInvalid();
  await expect.element(page.getByRole('alert')).toHaveTextContent('Zu viele');
  // The error takes the place of the hint instead of standing beside it.
  expect(document.body.textContent).not.toContain('Etwa 1-3');

  // Zero is a known progress and must be told; null means that it is unknown, and then there is no
  // value at all.
  await expect.element(page.getByRole('progressbar', { name: 'Leer' })).toHaveAttribute('aria-valuenow', '0');
  await expect.element(page.getByRole('progressbar', { name: 'Offen' })).not.toHaveAttribute('aria-valuenow');
  // Only a button that was given `active` is a toggle. False must still be told, or it would pass
  // for a plain button.
  await expect.element(page.getByRole('button', { name: 'Suchen' })).not.toHaveAttribute('aria-pressed');
  await expect.element(page.getByRole('button', { name: 'Fett' })).toHaveAttribute('aria-pressed', 'false');

  // "A" is already chosen, and pressing it is reported all the same.
  await page.getByRole('radio', { name: 'A' }).click();
  expect(onChange).toHaveBeenCalledExactlyOnceWith('a');
});

test('a tooltip comes with the pointer or the keyboard, and goes when its control is used', async () => {
  show(
    <TooltipProvider>
      <IconButton label="Drehen" shortcut="Strg+R" />
      <IconButton label="Teilen" />
    </TooltipProvider>,
  );
  const tip = page.elementLocator(document.body).getByText(/^(Drehen|Teilen)/);
  await userEvent.hover(page.getByRole('button', { name: 'Drehen' }));
  // Label and shortcut are joined here without a space, because the text of neighbouring elements
  // simply runs together.
  await expect.element(tip).toHaveTextContent('DrehenStrg+R');
  await userEvent.hover(page.getByRole('button', { name: 'Teilen' }));
  await expect.element(tip).toHaveTextContent(/^Teilen$/);
  await userEvent.click(page.getByRole('button', { name: 'Teilen' }));
  await expect.element(tip).not.toBeInTheDocument();
  // The click left the focus on "Teilen", so going back one step reaches "Drehen" by keyboard
  // alone.
  await userEvent.keyboard('{Shift>}{Tab}{/Shift}');
  await expect.element(tip).toHaveTextContent('DrehenStrg+R');
  await userEvent.keyboard('{Escape}');
  await expect.element(tip).not.toBeInTheDocument();
  // No pointer event tells that another window covers this one.
  await userEvent.hover(page.getByRole('button', { name: 'Drehen' }));
  await expect.element(tip).toBeInTheDocument();
  // Sent by hand, as the test can't put another window in front.
  window.dispatchEvent(new Event('blur'));
  await expect.element(tip).not.toBeInTheDocument();
});

test('whoever deletes rows of a panel by key goes on from the next one, the last and the panel itself', async () => {
  const list = (names: string[], disabled = false) => (
    <SidePanel title="Anlagen" onClose={vi.fn()}>
      <ul>
        {names.map((name) => (
          <li key={name}>
            <Button disabled={disabled}>{name}</Button>
          </li>
        ))}
      </ul>
    </SidePanel>
  );
  // `exact` is needed: names otherwise match in part and in any letter case, and "C" is also found
  // in "Seitenleiste schließen".
  const focused = (name: string) => expect.element(page.getByRole('button', { name, exact: true })).toHaveFocus();
  show(list(['A', 'B', 'C']));
  (page.getByRole('button', { name: 'B', exact: true }).element() as HTMLElement).focus();
  // While the document changes.
  show(list(['A', 'B', 'C'], true));
  // A disabled button loses the focus, and the browser may take a moment for it. Only after that
  // does the next step show that B gets it back.
  await expect.poll(() => document.activeElement).toBe(document.body);
  show(list(['A', 'B', 'C']));
  await focused('B');
  // B is gone and C follows it. Next C goes with nothing behind it, so A takes over; with no row
  // left it is the panel's close button.
  show(list(['A', 'C']));
  await focused('C');
  show(list(['A']));
  await focused('A');
  show(list([]));
  await focused('Seitenleiste schließen');
  // With the focus outside, a change in the panel must not pull it in.
  await userEvent.click(document.body);
  show(list(['D']));
  expect(document.activeElement).toBe(document.body);
});

test('while a panel makes way for the next check, the focus waits there, and Tab goes on with what comes', async () => {
  const draw = (content: ReactNode) =>
    show(
      <SidePanel title="Prüfung" onClose={vi.fn()}>
        {content}
      </SidePanel>,
    );
  // The different keys make React remove the button and not reuse its place.
  const findings = <Button key="findings">Beheben</Button>;
  draw(findings);
  (page.getByRole('button', { name: 'Beheben' }).element() as HTMLElement).focus();
  draw(<p key="waiting">Wird geprüft</p>);
  // The focus has gone to the area around the content, whose text is just this sentence.
  await expect.poll(() => document.activeElement?.textContent).toBe('Wird geprüft');
  draw(findings);
  // The area sees to its own place in the order of Tab with the next frame.
  await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
  // Area and button have the same text here, so this alone doesn't tell which has the focus. The
  // Tab that follows does: it reaches the button only if the area had it.
  expect(document.activeElement?.textContent).toBe('Beheben');
  await userEvent.keyboard('{Tab}');
  await expect.element(page.getByRole('button', { name: 'Beheben' })).toHaveFocus();
});

test('where the first of several buttons goes, the focus stays with the others, and Tab leads to the next', async () => {
  const draw = (names: string[]) =>
    show(
      <SidePanel title="Schutz" onClose={vi.fn()}>
        {names.map((name) => (
          <Button key={name}>{name}</Button>
        ))}
      </SidePanel>,
    );
  draw(['Entfernen', 'Ändern']);
  (page.getByRole('button', { name: 'Entfernen' }).element() as HTMLElement).focus();
  // These buttons aren't rows of a list, so the next one doesn't get the focus itself. The area
  // holds it, and Tab then leads to "Ändern".
  draw(['Ändern']);
  await expect.poll(() => document.activeElement?.textContent).toBe('Ändern');
  await userEvent.keyboard('{Tab}');
  await expect.element(page.getByRole('button', { name: 'Ändern' })).toHaveFocus();
});

test('a run that begins below a long list is seen', async () => {
  const draw = (busy: boolean) =>
    show(
      <div style={{ height: 200, overflow: 'auto' }}>
        <div style={{ height: 900 }} />
        <RunStatus run={{ busy, progress: 0.5, text: undefined, error: undefined, cancel: () => {} }} label="Läuft" />
      </div>,
    );
  // Drawn idle first, so that the run begins in a panel that is already there. Nothing here
  // scrolls, so the status has to bring itself into view.
  draw(false);
  draw(true);
  await expect.element(page.getByRole('progressbar', { name: 'Läuft' })).toBeInViewport();
});
