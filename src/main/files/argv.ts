/** Reads the command line: files to open, and the host's few switches. */

import { resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

const OPENABLE = /\.(pdf|png|jpe?g|txt|md|html?|docx|odt|xlsx|ods|pptx|odp|xml)$/i;

/** Some desktops of Linux name the files that one opens by address. */
function pathOf(argument: string): string {
  try {
    return argument.startsWith('file://') ? fileURLToPath(argument) : argument;
  } catch {
    // On another machine.
    return argument;
  }
}

/** Absolute: another start may have been made in another folder. `skip` leaves out what isn't the person's. */
export function filesFromArgv(argv: readonly string[], skip: number, folder: string): string[] {
  return argv
    .slice(skip)
    .filter((argument) => !argument.startsWith('-') && OPENABLE.test(argument))
    .map((file) => resolve(folder, pathOf(file)));
}

/** The value of `--name=value`. */
export function argument(argv: readonly string[], name: string): string | undefined {
  const start = `--${name}=`;
  return argv.find((text) => text.startsWith(start))?.slice(start.length);
}
