// Large files of known size and digest, over connections that break.

export * from './DownloadError.ts'
export * from './Downloader.ts'
export * from './diskNeeded.ts'
export * from './freeDiskBytes.ts'
export * from './hashFile.ts'
export { fileSize } from './PartialFile.ts'
export type { DownloadProgress } from './ProgressMeter.ts'
export { checkDownloadUrl, type DownloadFetch } from './requestFile.ts'
