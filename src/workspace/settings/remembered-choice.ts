/** The last choice made in a tool panel, so that its next use starts with it. */

import { useState } from 'react';

const REMEMBER_PREFIX = 'parvela.remember.';

export function readRemembered<Value>(key: string, defaultValue: Value): Value {
  try {
    const stored = localStorage.getItem(REMEMBER_PREFIX + key);
    return stored === null ? defaultValue : JSON.parse(stored);
  } catch {
    return defaultValue;
  }
}

export function writeRemembered(key: string, value: unknown): void {
  try {
    localStorage.setItem(REMEMBER_PREFIX + key, JSON.stringify(value));
  } catch {
    // Without storage the panel keeps the choice as long as it is open.
  }
}

/** A hook: view state that starts with the remembered choice and remembers every change. */
export function rememberedChoice<Value>(key: string, defaultValue: Value): [Value, (value: Value) => void] {
  // biome-ignore lint/correctness/useHookAtTopLevel: a hook itself, to be called like one
  const [value, setValue] = useState(() => readRemembered(key, defaultValue));
  const choose = (next: Value) => {
    setValue(() => next);
    writeRemembered(key, next);
  };
  return [value, choose];
}
