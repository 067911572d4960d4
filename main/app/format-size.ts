export function formatSize(bytes: number): string {
  const mebibytes = bytes / 1_048_576
  return mebibytes < 1024 ? `${mebibytes.toFixed(1)} MB` : `${(mebibytes / 1024).toFixed(2)} GB`
}
