/** Runs in the browser: prepares one side of a measurement and gives the time of each run. */

import { toBase64 } from '../../src/formats/bytes.ts';
import { FIGURES } from './figures.ts';
import { MEASUREMENTS } from './measurements.ts';
import { PEERS } from './peers.ts';

declare global {
  interface Window {
    measurementNames?: string[];
    isLong?: (index: number) => boolean;
    figureNames?: string[];
    takeFigure?: (index: number) => Promise<string>;
    /** Bytes that all processes of the browser hold. */
    browserMemory(): Promise<number>;
    /**
     * A real key. Gives the milliseconds for which the window is busy until a brisk typist's next one, and how many of
     * them it had a processor: on a machine with other work these are fewer.
     */
    pressKey(key: string): Promise<{ busy: number; processor: number }>;
    prepareSide?: (index: number, side: 'here' | 'bare') => Promise<void>;
    runSide?: () => Promise<number>;
    peers?: { name: string; command: string[] }[];
    /** Gives the files for the other program, in Base64. */
    preparePeer?: (index: number) => Promise<string[]>;
  }
}

/** What a run leaves to do afterwards, such as reading on in its document, isn't part of the next one. */
const REST_MS = 400;

let run: (() => Promise<unknown>) | undefined;

window.measurementNames = MEASUREMENTS.map(({ name }) => name);

window.isLong = (index) => MEASUREMENTS[index].long === true;

window.figureNames = FIGURES.map(({ name }) => name);

window.takeFigure = async (index) => (await FIGURES[index].load()).measure();

window.prepareSide = async (index, side) => {
  run = await (await MEASUREMENTS[index][side]()).prepare();
};

window.peers = PEERS.map(({ name, command }) => ({ name, command }));

window.preparePeer = async (index) => {
  const work = await PEERS[index].load();
  const files = await work.files();
  run = () => work.run(files);
  return files.map(toBase64);
};

window.runSide = async () => {
  await new Promise((resolve) => setTimeout(resolve, REST_MS));
  const start = performance.now();
  await run?.();
  return performance.now() - start;
};
