// usage: node .pc/dump.mjs file page
import { register } from 'node:module';
