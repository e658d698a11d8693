/** A writer for places that take a file only whole: it gathers what is written and hands it over when closed. */

import type { FileWriter } from './file-handle.ts';

export function chunkWriter(commit: (bytes: Uint8Array) => Promise<void>): FileWriter {
  const chunks: Uint8Array[] = [];
  return {
    write: async (bytes) => void chunks.push(bytes),
    async close() {
      if (chunks.length === 1) return commit(chunks[0]);
      const whole = new Uint8Array(chunks.reduce((length, chunk) => length + chunk.length, 0));
      let offset = 0;
      for (const chunk of chunks) {
        whole.set(chunk, offset);
        offset += chunk.length;
      }
      await commit(whole);
    },
    abort: async () => void chunks.splice(0),
  };
}
