/*
 * Signs the large scan with the program's own code and then checks the signed file, both within
 * one run. The scan and the signer's identity are made beforehand. A run whose first signature
 * fails its integrity check throws.
 */
import { signPdf } from '../../../src/signing/digital/sign-pdf.ts';
import { makeHolder } from '../../../src/validation/fixtures/authorities.ts';
import { checkSignatures } from '../../../src/validation/signature-checks.ts';
import { largeScan } from './document.ts';

export async function prepare() {
  const [bytes, identity] = await Promise.all([largeScan(), makeHolder('Bench')]);
  return async () => {
    const signed = await signPdf(bytes, { identity, place: { page: 0, rect: [40, 40, 240, 104] } });
    const { signatures } = await checkSignatures(signed);
    if (!signatures[0].integrity.ok) throw new Error('The signature doesn’t hold.');
  };
}
