/** Reads the command line: files to open, and the host's few switches. */

import { resolve } from 'node:path';

const OPENABLE = /\.(pdf|png|jpe?g|txt|md|html?|docx|odt|xlsx|ods|pptx|odp|xml)$/i;

/** Absolute: another start may have been made in another folder. `skip` leaves out what isn't the person's. */
export function filesFromArgv(argv: readonly string[], skip: number, folder: string): string[] {
  return argv
    .slice(skip)
    .filter((argument) => !argument.startsWith('-') && OPENABLE.test(argument))
    .map((file) => resolve(folder, file));
}

/** The value of `--name=value`. */
export function argument(argv: readonly string[], name: string): string | undefined {
  const start = `--${name}=`;
  return argv.find((text) => text.startsWith(start))?.slice(start.length);
}
