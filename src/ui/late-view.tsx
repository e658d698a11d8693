/**
 * Views whose code arrives when they are first shown; nothing stands in their place until then. React's own lazy
 * components would hold such a view back for up to 300 ms after its arrival, so that no fallback flickers.
 */

import { type ComponentType, useEffect, useState } from 'react';

/** A view that can't be loaded fails while drawing, for the boundary around it, and is tried again the next time. */
export function lateView<Props extends object>(load: () => Promise<ComponentType<Props>>): ComponentType<Props> {
  let arrived: ComponentType<Props> | undefined;
  // biome-ignore lint/correctness/noComponentHookFactories: called once for each view, when the program starts
  return function LateView(props: Props) {
    const [View, setView] = useState(() => arrived);
    useEffect(() => {
      if (arrived) return;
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
    }, []);
    return View ? <View {...props} /> : null;
  };
}
