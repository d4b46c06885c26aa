import { providePlainDevice } from './plainDevice.ts';

// Measures the one file that it is given.
const endDevice = providePlainDevice();
const { bench } = await import(process.argv[2] ?? '');
const rows = await bench();
endDevice();
process.send?.(rows, () => process.exit());
