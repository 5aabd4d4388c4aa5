// Large files of known size and digest, over connections that break.

export { DownloadError } from './DownloadError.ts'
export * from './Downloader.ts'
export { diskNeeded } from './diskNeeded.ts'
export { freeDiskBytes } from './freeDiskBytes.ts'
export { hashFileInto } from './hashFile.ts'
export { fileSize } from './PartialFile.ts'
export type { DownloadProgress } from './ProgressMeter.ts'
