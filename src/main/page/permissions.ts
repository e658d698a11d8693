/** What a page of the program may ask of the system. */

const GRANTED = ['clipboard-read', 'clipboard-sanitized-write', 'fullscreen', 'fileSystem'];

export function isPermissionGranted(permission: string): boolean {
  return GRANTED.includes(permission);
}
