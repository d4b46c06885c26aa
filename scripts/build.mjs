/*
 * Brings the packages up to date first, because the build script imports them.
 */
import { installPackages, runScript } from './install.mjs';

installPackages();
runScript('scripts/buildForHost.ts');
