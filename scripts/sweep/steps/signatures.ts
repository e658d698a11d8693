/** Checks the signatures of real signers against what is known about them, and signs every file. */

import certificateFile from '../../../src/crypto/fixtures/rsa.pkcs12?url';
import { readPkcs12 } from '../../../src/crypto/pkcs12.ts';
import { PdfError } from '../../../src/pdf/pdf-error.ts';
import { SigningError } from '../../../src/signing/digital/byte-range.ts';
import { signPdf } from '../../../src/signing/digital/sign-pdf.ts';
import { readSignatures, type SignatureInfo } from '../../../src/validation/read-signatures.ts';
import { checkSignatures } from '../../../src/validation/signature-checks.ts';
import { writeSignatureReport } from '../../../src/validation/signature-report.ts';
import { classifySignature } from '../../../src/validation/signature-state.ts';
import { hasByteRange } from '../../../src/workspace/documents/file-marks.ts';
import { expectQpdfAccepts, pdfsigVerdicts } from '../../judges/pdf-judges.ts';
import { lookAt, lookAtOriginal } from '../document-look.ts';
import { NotApplicable, Refused, type SweepStep } from '../step.ts';

const isUnchanged = (signature: SignatureInfo) => classifySignature(signature) === 'intact';
/**
 * It asks only for `integrity`, so that a signature's timestamp can be passed as well as the
 * signature itself.
 */
const fails = ({ integrity }: Pick<SignatureInfo, 'integrity'>) => !integrity.ok;
/**
 * A signature that couldn't be checked also has `ok` false, so `fails` holds for it too. Rules
 * that want to spare it must ask for both.
 */
const isUnsupported = ({ integrity }: SignatureInfo) => !integrity.ok && !!integrity.unchecked;

/** What each verdict of an `expectations.tsv` asks of the signatures that were found. */
const VERDICTS: Record<string, ((signatures: SignatureInfo[]) => boolean) | undefined> = {
  // At least one signature must be found. Entries of another kind may fail, and so may signatures
  // in a format that isn't supported.
  intact: (found) =>
    found.length > 0 && !found.some((one) => one.kind === 'signature' && fails(one) && !isUnsupported(one)),
  // Finding no signature agrees too, since a damaged one may not be readable as a signature. An
  // unsupported format also counts as failing here.
  broken: (found) => found.length === 0 || found.some(fails),
  'changed-after-signing': (found) => !found.slice(0, 1).some(isUnchanged),
  'timestamp-broken': (found) => found.some((one) => fails(one.timestamp ?? one)),
  'not-covered': (found) => !found.some(isUnchanged),
};

export const checkSignaturesStep: SweepStep = {
  name: 'check signatures',
  endings: ['pdf'],
  // The report is written only to see that it doesn't throw; its content isn't judged. Both it and
  // the check run before the verdict is looked up, so files without a known verdict still exercise
  // them.
  async run({ name, bytes, expected }) {
    if (!hasByteRange(bytes)) throw new NotApplicable('not signed');
    await lookAtOriginal(bytes);
    const checked = await checkSignatures(bytes);
    await writeSignatureReport(name, bytes, checked);
    const { signatures } = checked;
    // A missing or unlisted verdict gives `undefined`, and the step then passes with a remark
    // instead of an agreement.
    const agrees = VERDICTS[expected?.verdict ?? ''];
    if (!agrees) return 'without a known verdict';
    if (agrees(signatures)) return signatures.some(isUnsupported) ? 'format not supported' : 'agreed';
    // For the error message, a signature whose integrity holds is named by its class, a failed one
    // by its reason.
    const found = signatures.map((one) => (one.integrity.ok ? classifySignature(one) : one.integrity.reason));
    throw new Error(`known as ${expected?.verdict}, found: ${found.join('; ') || 'none'}`);
  },
};

/**
 * Loaded once with the module and shared as a promise: each run awaits the same identity instead
 * of reading the file again.
 */
const identity = fetch(certificateFile).then(async (file) =>
  readPkcs12(new Uint8Array(await file.arrayBuffer()), 'geheim'),
);

/**
 * Only integrity counts here, not whether the document was changed after signing, because a
 * further signature is itself a later addition.
 */
const countValid = (signatures: SignatureInfo[]) => signatures.filter((one) => !fails(one)).length;

export const signStep: SweepStep = {
  name: 'sign',
  endings: ['pdf'],
  share: 0.08,
  async run({ bytes }) {
    const before = await lookAtOriginal(bytes);
    const place = { page: 0, rect: [40, 40, 240, 104] as [number, number, number, number] };
    // A signing error, or a PDF error of kind `append`, means that the program declined the file,
    // which is recorded as a refusal. Other errors go on as failures.
    const signed = await signPdf(bytes, { identity: await identity, reason: 'Geprüft', place }).catch((error) => {
      const isRefusal = error instanceof SigningError || (error instanceof PdfError && error.kind === 'append');
      throw isRefusal ? new Refused(error.message) : error;
    });
    const signatures = await readSignatures(signed);
    // The new signature is recognised by its revision reaching to the last byte of the file;
    // earlier ones end before it.
    const own = signatures.find(({ revisionLength }) => revisionLength === signed.length);
    if (!own || !isUnchanged(own)) throw new Error('the new signature doesn’t hold');
    // The number must grow: with two valid signatures before, three are needed now. One that had
    // already failed counts on neither side, so it isn't blamed on the new signature.
    if (countValid(signatures) <= countValid(await readSignatures(bytes)))
      throw new Error('an earlier signature broke');
    const after = await lookAt(signed, { onlyFirstPicture: true });
    // Page count and texts are compared, but not pictures, since the visible signature placed on
    // the first page changes how it looks.
    const texts = (look: typeof after) =>
      JSON.stringify([look.pageCount, [...look.pages.values()].map(({ text }) => text)]);
    if (texts(after) !== texts(before)) throw new Error('the pages changed');
    await expectQpdfAccepts(signed, { original: bytes });
    // A file without a byte range has no signature to show pdfsig and gets an empty list, so an
    // unsigned original starts from zero.
    const [earlier, now] = await Promise.all(
      [bytes, signed].map((file) => (hasByteRange(file) ? pdfsigVerdicts(file) : [])),
    );
    const valid = (verdicts: string[]) => verdicts.filter((verdict) => verdict === 'Signature is Valid.').length;
    // The same rule as above, judged by pdfsig: one valid signature before means at least two now.
    if (valid(now) <= valid(earlier)) throw new Error(`pdfsig finds: ${now.join(' ') || 'no signature'}`);
  },
};
