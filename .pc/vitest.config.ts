/*
 * Runs the tests of .pc in Node, without a DOM.
 */
import { defineConfig } from 'vitest/config';
export default defineConfig({ test: { include: ['.pc/*.test.ts'], environment: 'node' } });
