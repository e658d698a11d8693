/** Protects the document with a password and opens it again with it. */

import { modifyPdf } from '../../../src/pdf/document.ts';
import { encryptWithPassword } from '../../../src/pdf/encryption/password-encryption.ts';
import { DEFAULT_PERMISSIONS } from '../../../src/pdf/encryption/protection-record.ts';
import { expectSameLook, lookAt, lookAtOriginal } from '../document-look.ts';
import type { SweepStep } from '../step.ts';

/**
 * The ß takes two bytes in UTF-8, so these 11 letters make 12 bytes, and a wrong encoding of the
 * password would show.
 */
const PASSWORD = 'Straßenbahn';

export const protectStep: SweepStep = {
  name: 'protect with a password',
  endings: ['pdf'],
  share: 0.25,
  async run({ bytes }) {
    const before = await lookAtOriginal(bytes);
    // An edit that changes nothing: the encryption gets the file as the program itself writes it.
    const plain = await modifyPdf(bytes, () => {});
    const permissions = DEFAULT_PERMISSIONS;
    const locked = await encryptWithPassword(plain, { userPassword: PASSWORD, ownerPassword: PASSWORD, permissions });
    // Opened with the password, the file must look as it did before.
    expectSameLook(before, await lookAt(locked, { password: PASSWORD, onlyFirstPicture: true }));
  },
};
