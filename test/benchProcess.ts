import './setup.ts';

// Runs the benchmark in the given file.
const { bench } = await import(process.argv[2] ?? '');
const rows = await bench();
process.send?.(rows, () => process.exit());
