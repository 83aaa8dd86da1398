export const carriesFiles = ({ dataTransfer }: DragEvent): boolean =>
  dataTransfer?.types.includes('Files') ?? false

/** Dropped where nobody takes it, a file would open in place of the messenger. */
export function refuseStrayFiles(): void {
  const refuse = (event: DragEvent) => {
    if (event.defaultPrevented || !carriesFiles(event)) return
    event.preventDefault()
    event.dataTransfer!.dropEffect = 'none'
  }
  // Where something new has just come under the pointer, `dragenter` is all there is before the drop.
  for (const type of ['dragenter', 'dragover', 'drop'] as const) addEventListener(type, refuse)
}
