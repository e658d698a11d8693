/** A long run that a person starts from a view: busy, progress, error and cancel. `RunStatus` shows it. */

import { useCallback, useEffect, useRef, useState } from 'react';
import { errorMessage } from './error-message.ts';

/** Milliseconds between two drawings of the progress, however often it is reported. */
const REPORT_INTERVAL = 80;

export interface RunContext {
  /** Aborted by cancel, by the next run, and when the view goes. */
  signal: AbortSignal;
  /** `fraction` is 0 to 1, or null when the amount isn't known. */
  report: (fraction: number | null, text?: string) => void;
}

interface RunState {
  busy: boolean;
  /** 0 to 1, or null when the amount isn't known. */
  progress: number | null;
  /** What the run last said it is doing. */
  text?: string;
  /** Why the last run failed. */
  error?: string;
}

export interface Run extends RunState {
  /** Gives the task's result, or `undefined` when it failed or was cancelled. Never throws. */
  start: <Result>(task: (context: RunContext) => Result | Promise<Result>) => Promise<Result | undefined>;
  /** Also clears the error. */
  cancel: () => void;
}

const IDLE: RunState = { busy: false, progress: null };

export function useRun(): Run {
  const [state, setState] = useState(IDLE);
  const running = useRef<AbortController>(undefined);
  useEffect(() => () => running.current?.abort(), []);

  const cancel = useCallback(() => {
    running.current?.abort();
    setState(IDLE);
  }, []);

  const start = useCallback<Run['start']>(async (task) => {
    running.current?.abort();
    const controller = new AbortController();
    const { signal } = controller;
    running.current = controller;

    let latest: RunState = { busy: true, progress: null };
    let isDue = false;
    const show = (next: RunState) => {
      if (running.current === controller && !signal.aborted) setState(next);
    };
    const report: RunContext['report'] = (progress, text) => {
      latest = { busy: true, progress, text };
      if (isDue) return;
      isDue = true;
      setTimeout(() => {
        isDue = false;
        show(latest);
      }, REPORT_INTERVAL);
    };

    show(latest);
    try {
      const result = await task({ signal, report });
      show(IDLE);
      return signal.aborted ? undefined : result;
    } catch (error) {
      if (!signal.aborted) console.error(error);
      show({ ...IDLE, error: errorMessage(error) });
      return undefined;
    } finally {
      if (running.current === controller) running.current = undefined;
    }
  }, []);

  return { ...state, start, cancel };
}
