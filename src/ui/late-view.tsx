/**
 * Views whose code arrives when they are first shown; nothing stands in their place until then. React's own lazy
 * components would hold such a view back for up to 300 ms after its arrival, so that no fallback flickers.
 */

import { type ComponentType, useEffect, useState } from 'react';
import { PartBoundary } from './part-boundary.tsx';

/** A small part of the window. When it can't be loaded or shown, the window goes on without it. */
export function latePart<Props extends object>(load: () => Promise<ComponentType<Props>>): ComponentType<Props> {
  const View = lateView(load);
  return (props) => (
    <PartBoundary>
      <View {...props} />
    </PartBoundary>
  );
}

/** What can't be loaded fails while drawing, for the boundary around the view, and is tried again the next time. */
export function lateView<Props extends object>(load: () => Promise<ComponentType<Props>>): ComponentType<Props> {
  let arrived: ComponentType<Props> | undefined;
  // biome-ignore lint/correctness/noComponentHookFactories: called once for each view, when the program starts
  return function LateView(props: Props) {
    const [View, setView] = useState(() => arrived);
    useEffect(() => {
      if (View) return;
      const fail = (error: unknown) => () => {
        throw error;
      };
      load().then(
        (view) => {
          arrived = view;
          setView(() => view);
        },
        (error) => setView(() => fail(error)),
      );
    }, [View]);
    return View ? <View {...props} /> : null;
  };
}
