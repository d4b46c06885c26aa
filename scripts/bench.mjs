/*
 * Brings the packages up to date, then runs the benchmark script.
 */
import { installPackages, runScript } from './install.mjs';

installPackages();
runScript('test/runBench.ts');
