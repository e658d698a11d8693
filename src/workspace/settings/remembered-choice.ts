/** The last choice made in a tool panel, so that its next use starts with it. */

import { useState } from 'react';
import { readStoredJson, writeStoredJson } from '../../formats/stored-json.ts';

const REMEMBER_PREFIX = 'parvela.remember.';

export function readRemembered<Value>(key: string, defaultValue: Value): Value {
  const stored = readStoredJson(REMEMBER_PREFIX + key);
  return stored === undefined ? defaultValue : (stored as Value);
}

export function writeRemembered(key: string, value: unknown): void {
  writeStoredJson(REMEMBER_PREFIX + key, value);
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
