export { breathe } from '../../pdf/pause.ts';
