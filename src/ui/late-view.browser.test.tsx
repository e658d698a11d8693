/*
 * Checks how views that are loaded on demand fail, try again and appear. The roots are drawn into
 * divs that never join the document, the loads are made up by the tests, and the text of a div
 * tells the outcome. `flushSync` finishes a drawing before the next line runs, while results that
 * come through promises are polled for.
 */
import { Component, type ReactNode, useLayoutEffect } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { latePart, lateView } from './late-view.tsx';
import { toastStore } from './notify.ts';

class Boundary extends Component<{ children: ReactNode }> {
  override state = { error: '' };
  static getDerivedStateFromError = ({ message }: Error) => ({ error: message });
  override render() {
    return this.state.error || this.props.children;
  }
}

function OnDrawn({ act }: { act: () => void }) {
  useLayoutEffect(act);
  return null;
}

test('a view that could not be loaded tells its boundary, and comes the next time; then it is there at once', async () => {
  const host = document.createElement('div');
  const load = vi
    .fn<() => Promise<(props: { name: string }) => string>>()
    .mockRejectedValueOnce(new Error('Kein Netz'))
    .mockResolvedValue(({ name }) => `Hallo ${name}`);
  const Late = lateView(load);
  const show = (name: string) => {
    const root = createRoot(host, { onCaughtError: () => {} });
    flushSync(() =>
      root.render(
        <Boundary>
          <Late name={name} />
        </Boundary>,
      ),
    );
    return root;
  };

  const first = show('Anna');
  await expect.poll(() => host.textContent).toBe('Kein Netz');
  // The host takes one root at a time. The next mount starts with fresh state, so `load` runs
  // again after the failure.
  first.unmount();
  const second = show('Anna');
  await expect.poll(() => host.textContent).toBe('Hallo Anna');
  second.unmount();
  show('Bert').unmount();
  const third = show('Carla');
  // No polling: the view arrived earlier, so `flushSync` alone must bring it. Bert and Carla add
  // nothing to the two loads for Anna.
  expect(host.textContent).toBe('Hallo Carla');
  expect(load).toHaveBeenCalledTimes(2);
  third.unmount();
});

test('a part that fails goes alone', async () => {
  const host = document.createElement('div');
  // Loads well and throws on being drawn, so PartBoundary has to catch it.
  const Broken = latePart(async () => () => {
    throw new Error('Kaputt');
  });
  const root = createRoot(host, { onCaughtError: () => {} });
  root.render(
    <>
      Der Rest <Broken />
    </>,
  );
  await expect.poll(() => toastStore.getState().toasts).toHaveLength(1);
  expect(host.textContent).toBe('Der Rest ');
  root.unmount();
});

test('a view that arrives while a second one is being drawn shows in both places', async () => {
  let arrive: (view: () => string) => void = () => {};
  const arriving = new Promise<() => string>((resolve) => {
    arrive = resolve;
  });
  const Late = lateView(() => arriving);
  const first = createRoot(document.createElement('div'));
  flushSync(() => first.render(<Late />));
  const host = document.createElement('div');
  const second = createRoot(host);
  // OnDrawn resolves the promise in its layout effect, right after the commit, when this Late
  // already holds an empty state; its own effect must still bring the view.
  second.render(
    <>
      <Late />
      <OnDrawn act={() => arrive(() => 'Da')} />
    </>,
  );
  await expect.poll(() => host.textContent).toBe('Da');
  first.unmount();
  second.unmount();
});
