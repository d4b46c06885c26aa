export function startJobs(_: object) {
  return () => {};
}
