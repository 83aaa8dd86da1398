/** Paths lie below the folder: "messenger-media/thumbnail/1.jpg". */
export interface FileStore {
  /** Makes the folders of the path and replaces what was there. */
  write(path: string, content: Blob): Promise<void>
  read(path: string): Promise<Blob>
  /** Where the page can show the file from; nothing for a missing or empty one. */
  addressOf(path: string): Promise<string | null>
  /** Removes a file or a folder with everything in it. What is not there counts as removed. */
  remove(path: string): Promise<void>
}
