/*
 * Brings the packages up to date, then runs the fixes' script.
 */
import { installPackages, runScript } from './install.mjs';

installPackages();
runScript('scripts/runFixes.ts');
