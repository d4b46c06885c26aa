import './setup.ts';

// Measures the one file that it is given.
const { bench } = await import(process.argv[2] ?? '');
const rows = await bench();
process.send?.(rows, () => process.exit());
