// Safari keeps a page for a way back. Not all that it shows wakes up with it.

/** What was on its way was broken off, and nobody is told. */
function loadLostPictures(): void {
  const lost = [...document.querySelectorAll('img')].filter(
    (image) => image.src && image.complete && !image.naturalWidth,
  )
  const addresses = lost.map(({ src }) => src)
  // None may hold on to what was broken off, or the others with its address would get it again.
  lost.forEach((image) => (image.src = ''))
  lost.forEach((image, index) => (image.src = addresses[index]!))
}

/** What moves says that it plays, and stands still. What stands still is empty until it moves a little. */
function wakeFilms(): void {
  for (const film of document.querySelectorAll('video')) {
    if (film.paused) film.currentTime += 0.01
    else film.play().catch(() => {})
  }
}

export function wakeKeptPage(): void {
  addEventListener('pageshow', ({ persisted }) => {
    if (!persisted) return
    loadLostPictures()
    wakeFilms()
  })
}
