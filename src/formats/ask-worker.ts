/**
 * One request to a worker and its answer. Callers write `new Worker(new URL(…), { type: 'module' })` themselves,
 * because the build finds workers by that form.
 */

interface AskOptions {
  /** The sentence for the person when the worker doesn't load or throws. */
  failure: string;
  /** Ends the worker; the promise fails with the signal's reason. */
  signal?: AbortSignal;
  timeout?: { ms: number; message: string };
  /** Buffers of the request that are handed over instead of copied. */
  transfer?: Transferable[];
  /** Leaves a worker that answered running, for the next request. Every other worker is ended. */
  keepAlive?: boolean;
}

export async function askWorker<Answer>(worker: Worker, request: unknown, options: AskOptions): Promise<Answer> {
  const { failure, signal, timeout, transfer = [], keepAlive } = options;
  const settled = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  let keep = false;
  try {
    signal?.throwIfAborted();
    const answer = await new Promise<Answer>((resolve, reject) => {
      worker.onmessage = ({ data }) => resolve(data);
      worker.onerror = (cause) => reject(new Error(failure, { cause }));
      worker.onmessageerror = (cause) => reject(new Error(failure, { cause }));
      signal?.addEventListener('abort', () => reject(signal.reason), { signal: settled.signal });
      if (timeout) timer = setTimeout(() => reject(new Error(timeout.message)), timeout.ms);
      worker.postMessage(request, transfer);
    });
    keep = keepAlive === true;
    return answer;
  } finally {
    settled.abort();
    clearTimeout(timer);
    if (!keep) worker.terminate();
  }
}
