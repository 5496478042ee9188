// Builds of the app that ask: "2.0.2", with as many parts as their makers like.

const parts = (build: string): number[] => build.split('.').map(Number)

/** Whether a build is older than another; what names no build is older than any. */
export function olderThan(build: string | undefined, least: string): boolean {
  if (!least) return false
  if (!build || !/^\d+(\.\d+)*$/.test(build)) return true
  const [own, wanted] = [parts(build), parts(least)]
  const differs = wanted.findIndex((part, index) => part !== (own[index] ?? 0))
  return differs >= 0 && (own[differs] ?? 0) < wanted[differs]!
}
