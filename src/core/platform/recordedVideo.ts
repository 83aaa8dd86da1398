import { blobOf } from './base64'
import { CameraRecorder } from './cameraRecorder'
import { readNativeFile } from './files'

const type = 'video/mp4'

/** What the camera has recorded. Where the page cannot read its file, it comes over the bridge as one long text. */
export async function readRecordedVideo(path: string): Promise<Blob> {
  const file = await readNativeFile(path).catch(() => null)
  if (file?.size) return new Blob([file], { type })
  return blobOf((await CameraRecorder.readFile({ path })).base64, type)
}
