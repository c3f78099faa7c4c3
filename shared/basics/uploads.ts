/**
 * Bounds for uploads: 5 MiB, and paths of 40 lowercase hex digits plus an extension.
 */
export const largestUpload = 5 * 1024 * 1024

export type UploadBucket = 'userdata' | 'discussions'

export const isUpload = (path: string) => /^uploads\/[0-9a-f]{40}\.[a-z0-9]+$/.test(path)
