/** The firmware that the build service makes, from the request until it is loaded. */

export interface CloudBuild {
  cloudTargetStatusText: string
}

export const createCloudBuild = (): CloudBuild => ({ cloudTargetStatusText: '' })
