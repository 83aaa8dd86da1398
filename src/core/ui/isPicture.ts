/** Whether this device can draw the file: its name and type are only what somebody called it. */
export async function isPicture(file: Blob): Promise<boolean> {
  const image = new Image()
  image.src = URL.createObjectURL(file)
  try {
    await image.decode()
    return true
  } catch {
    return false
  } finally {
    URL.revokeObjectURL(image.src)
  }
}
