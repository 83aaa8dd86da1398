/** Whether this device can draw the file: its name and type are only what somebody called it. */
export async function canBeDrawn(file: Blob): Promise<boolean> {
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

/** The same for a file that others get as it is: the service hands out no SVG as a picture. */
export const isPicture = async (file: Blob): Promise<boolean> =>
  !/svg/i.test(file.type) && (await canBeDrawn(file))
