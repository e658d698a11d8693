/*
 * Renders the desktop part of the settings against a stand-alone bridge object that reports macOS,
 * and follows it until it is unmounted. The bridge has to be on `globalThis` before the section's
 * module loads, hence the import inside the test. The print dialog row goes through an
 * installation that works and a removal that fails; the update row is driven by `announce`, which
 * holds the callback that the row subscribed.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import type { DesktopBridge, UpdateState } from '../../preload/bridge.ts';
import { toastStore } from '../../ui/notify.ts';

test('print dialog and updates follow the host; macOS has no button for the default program', async () => {
  let announce: (state: UpdateState) => void = () => {};
  const end = vi.fn();
  const install = vi.fn(async () => ({ supported: true, installed: true }));
  const updates = {
    onState: (callback: typeof announce) => {
      announce = callback;
      return end;
    },
    check: vi.fn(),
    install: vi.fn(),
  };
  const bridge: Partial<DesktopBridge> = {
    platform: 'darwin',
    version: '1.1.0',
    defaults: { status: () => Promise.reject(new Error()), choose: vi.fn() },
    pdfService: {
      status: async () => ({ supported: true, installed: false }),
      install,
      remove: () => Promise.reject(new Error('Kein Zugriff.')),
    },
    updates,
  };
  // Read once, when the interface loads.
  Object.assign(globalThis, { parvelaDesktop: bridge });
  const { ProgramSection } = await import('./program-section.tsx');
  const root = createRoot(document.body.appendChild(document.createElement('div')));
  flushSync(() => root.render(<ProgramSection />));

  await expect.element(page.getByText('Parvela steht im Finder unter „Öffnen mit“.')).toBeVisible();
  await page.getByRole('button', { name: 'Einrichten' }).click();
  await page.getByRole('button', { name: 'Entfernen' }).click();
  await expect
    .poll(() => toastStore.getState().toasts.map(({ text }) => text))
    .toEqual(['„In Parvela öffnen“ steht jetzt im PDF-Menü jedes Druckdialogs.', 'Kein Zugriff.']);
  // The one button left is "Entfernen", as the removal failed. The macOS hint has no action, and
  // updates are still in the phase `off`, which offers none.
  expect(page.getByRole('button').elements()).toHaveLength(1);

  announce({ phase: 'available', version: '1.2.0' });
  await page.getByRole('button', { name: 'Laden und neu starten' }).click();
  // Called with no arguments: the click event must not reach the host.
  expect(updates.install).toHaveBeenCalledWith();
  announce({ phase: 'downloading', version: '1.2.0', percent: 37.6 });
  await expect.element(page.getByText('Fassung 1.2.0 wird geladen: 38 %.')).toBeVisible();

  flushSync(() => root.unmount());
  // `end` is what `onState` returned, so unmounting has ended the subscription.
  expect(end).toHaveBeenCalled();
});
