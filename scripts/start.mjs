import { installPackages, runScript } from './install.mjs';

installPackages();
runScript('dev-backend/start.ts');
