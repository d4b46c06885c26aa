import { installPackages, runScript } from './install.mjs';

installPackages();
runScript('scripts/runChecks.ts');
