import { beforeEach, expect, test, vi } from 'vitest';

const system = { matches: false, addEventListener: (_type: string, follow: () => void) => (switchSystem = follow) };
let switchSystem: () => void;
let stored: string | null;
const root = { dataset: {} as Record<string, string> };

async function startWith(preference: string | null) {
  stored = preference;
  // Without the reset the import would give the module already loaded, with its old preference.
  vi.resetModules();
  return (await import('./theme-store.ts')).themeStore;
}

beforeEach(() => {
  system.matches = false;
  root.dataset = {};
  vi.stubGlobal('matchMedia', () => system);
  vi.stubGlobal('document', { documentElement: root, querySelector: () => null });
  vi.stubGlobal('localStorage', { getItem: () => stored, setItem: (_key: string, value: string) => (stored = value) });
});

test('only "system" follows the device', async () => {
  // A stored value that is not among THEMES counts as "system".
  const store = await startWith('sepia');
  expect(store.getState()).toMatchObject({ preference: 'system', scheme: 'light' });
  // Loading sets the state but leaves the page alone.
  expect(root.dataset).toEqual({});

  system.matches = true;
  switchSystem();
  expect(store.getState()).toMatchObject({ scheme: 'dark', resolved: 'dark' });
  expect(root.dataset.theme).toBe('dark');

  store.getState().set('light');
  // The device is still dark here, so "light" survives only because the listener returns early for
  // a fixed preference.
  switchSystem();
  expect(root.dataset.theme).toBe('light');
});

test('a choice is stored, and gray takes the images for dark grounds', async () => {
  const store = await startWith('light');
  store.getState().set('gray');
  expect(store.getState()).toMatchObject({ scheme: 'gray', resolved: 'dark' });
  expect((await startWith(stored)).getState().preference).toBe('gray');
});
