/** The longest time for which a timer gets no turn meanwhile. It waits for all that is queued before it. */
export async function longestBlock(work: () => Promise<unknown>): Promise<number> {
  let last = performance.now();
  let longest = 0;
  const timer = setInterval(() => {
    longest = Math.max(longest, performance.now() - last);
    last = performance.now();
  });
  await work();
  clearInterval(timer);
  return Math.round(Math.max(longest, performance.now() - last));
}
