/** Runs in the browser: prepares one side of a measurement and gives the time of each run. */

import { MEASUREMENTS } from './measurements.ts';

declare global {
  interface Window {
    measurementNames?: string[];
    prepareSide?: (index: number, side: 'here' | 'bare') => Promise<void>;
    runSide?: () => Promise<number>;
  }
}

let run: (() => Promise<unknown>) | undefined;

window.measurementNames = MEASUREMENTS.map(({ name }) => name);

window.prepareSide = async (index, side) => {
  run = await (await MEASUREMENTS[index][side]()).prepare();
};

window.runSide = async () => {
  const start = performance.now();
  await run?.();
  return performance.now() - start;
};
