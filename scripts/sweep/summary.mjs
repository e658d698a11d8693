/** Turns the sweep's results into its table, its lists and its verdict. */

const COLUMNS = ['done', 'refused', 'not applicable', 'unreadable', 'not tried', 'known', 'broken'];

/**
 * Sorting makes the order of steps, remarks and paths independent of the order in which results
 * arrive.
 */
const unique = (values) => [...new Set(values)].sort();
const count = (results, key, value) => results.filter((result) => result[key] === value).length;

function table(results) {
  const steps = unique(results.map(({ step }) => step));
  // The 0 keeps the width finite when there are no results, where `Math.max()` alone would give
  // `-Infinity`.
  const width = Math.max(0, ...steps.map(({ length }) => length));
  const heads = [...COLUMNS, 'seconds'];
  // Numbers are set flush right under their heading, so a column is as wide as its heading's text.
  const row = (name, cells) => [name.padEnd(width), ...cells.map((cell, at) => `${cell}`.padStart(heads[at].length))];
  const rows = steps.map((step) => {
    const own = results.filter((result) => result.step === step);
    const seconds = Math.round(own.reduce((sum, { milliseconds }) => sum + milliseconds, 0) / 1000);
    const done = own.filter(({ outcome, detail }) => outcome === 'done' && detail);
    // Remarks of finished runs are counted by wording: three times "agreed" gives "3 agreed".
    // Remarks that hold figures of their own mostly stand singly.
    const words = unique(done.map(({ detail }) => detail)).map((word) => `${count(done, 'detail', word)} ${word}`);
    // The remarks are added after the padded cells, so their length doesn't disturb the columns.
    return [...row(step, [...COLUMNS.map((outcome) => count(own, 'outcome', outcome)), seconds]), words.join(', ')];
  });
  return [row('', heads), ...rows].map((cells) => cells.join('  ').trimEnd());
}

/**
 * A result is `{ path, step, outcome, detail, milliseconds }`, an exception `{ file, step, reason }`. An exception
 * excuses that one failure, and fails the sweep once its file no longer breaks.
 */
export function summarise(allResults, exceptions, listAll) {
  const results = allResults
    .map((result) => {
      // Only the file's name is compared, not its folder, so files of the same name in two folders
      // share an exception.
      const known = exceptions.find(({ file, step }) => step === result.step && file === result.path.split('/').pop());
      // A step that wasn't tried says nothing about whether the file still breaks, so its
      // exception is left alone.
      if (!known || result.outcome === 'not tried') return result;
      if (result.outcome === 'broken') return { ...result, outcome: 'known', detail: known.reason };
      // Every other outcome lands here, a refusal included, not just `done`.
      return { ...result, outcome: 'broken', detail: 'no longer breaks: take it out of the known exceptions' };
    })
    .sort((a, b) => a.path.localeCompare(b.path));
  // The order is that of the printed list: broken files come last, right above the closing count.
  const listed = [...(listAll ? ['not applicable', 'unreadable', 'refused'] : []), 'known', 'broken'];
  const list = listed.flatMap((outcome) =>
    results
      .filter((result) => result.outcome === outcome)
      .map(({ path, step, detail }) => `${outcome.toUpperCase()} ${path}, ${step}: ${detail}`),
  );
  const filesWith = (...outcomes) =>
    unique(results.filter(({ outcome }) => outcomes.includes(outcome)).map(({ path }) => path));
  // One broken or known failure keeps a file out of the `ok` count, even if its other steps were
  // done. A file with known failures only is counted neither as ok nor as broken.
  const faulty = filesWith('broken', 'known');
  const ok = filesWith('done').filter((path) => !faulty.includes(path));
  const broken = filesWith('broken');
  // Each reason is noted once, however many files it kept from being tried.
  const missing = unique(results.flatMap(({ outcome, detail }) => (outcome === 'not tried' && detail) || []));
  const notes = missing.map((reason) => `Not tried: ${reason}`);
  return {
    lines: [...table(results), '', ...notes, ...list, `${ok.length} ok, ${broken.length} broken`],
    failed: broken.length > 0,
  };
}
