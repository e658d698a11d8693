/** Loads something into a view. An answer that comes too late is dropped, and a failure is never swallowed. */

import { type DependencyList, useEffect, useMemo, useState } from 'react';
import { errorMessage } from './error-message.ts';

export interface Loaded<Value> {
  /** Absent while loading and after a failure. */
  value?: Value;
  /** The sentence to show. */
  error?: string;
  loading: boolean;
}

interface LoadOptions {
  /** The value before stays while the next one loads, so that a list doesn't blink after each edit. */
  keep?: boolean;
}

/** Loads again when one of `inputs` changes. The signal is aborted then, and when the view goes. */
export function useLoaded<Value>(
  load: (signal: AbortSignal) => Value | Promise<Value>,
  inputs: DependencyList,
  { keep = false }: LoadOptions = {},
): Loaded<Value> {
  // biome-ignore lint/correctness/useExhaustiveDependencies: the caller names what the load depends on
  const request = useMemo(() => ({ load, key: {} }), inputs);
  // By its key alone: React keeps the answer before as well, and `load` would keep a whole old document with it.
  const [answer, setAnswer] = useState<{ key: object; value?: Value; error?: string }>();

  useEffect(() => {
    const { key } = request;
    const leaving = new AbortController();
    const { signal } = leaving;
    (async () => request.load(signal))().then(
      (value) => signal.aborted || setAnswer({ key, value }),
      (error) => {
        if (signal.aborted) return;
        console.error(error);
        setAnswer({ key, error: errorMessage(error) });
      },
    );
    return () => leaving.abort();
  }, [request]);

  if (answer?.key === request.key) return { value: answer.value, error: answer.error, loading: false };
  return { value: keep ? answer?.value : undefined, loading: true };
}
