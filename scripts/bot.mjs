/*
 * Brings the packages up to date, then starts the bots' script.
 */
import { installPackages, runScript } from './install.mjs';

installPackages();
runScript('bots/run.ts');
