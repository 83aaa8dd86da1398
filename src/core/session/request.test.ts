import { expect, it, vi } from 'vitest'
import { sendRequest } from './request'

it('goes out while Safari still knows of the tap that it answers', async () => {
  const send = vi.spyOn(XMLHttpRequest.prototype, 'send').mockReturnValue()
  // What the browser answers itself, as it does a question for a cookie, is no longer part of the tap.
  vi.stubGlobal('cookieStore', { get: () => new Promise((resolve) => setTimeout(resolve, 0, null)) })
  void sendRequest({ url: '/first' })
  await vi.waitFor(() => expect(send).toHaveBeenCalledOnce())
  void sendRequest({ url: '/second' })
  for (let promises = 0; promises < 10; promises++) await null
  expect(send).toHaveBeenCalledTimes(2)
})
