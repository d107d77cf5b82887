/*
 * Checks that the source of an image series fetches its picture itself and then shows it from a
 * blob address, with the login sent along when there is one.
 */
import { expect, it, vi } from 'vitest'
import { ViewMode } from 'src/core/viewer/viewer-sources'
import type { SessionStore } from '../session/session-store'
import { ViewerSrc } from './viewer-src'

it.each([undefined, { basic: 'Basic eA==' }])(
  'the picture of an archive’s series is fetched; login: %j',
  async srcAuth => {
    const ask = vi.fn<typeof fetch>(async () => new Response('picture'))
    vi.stubGlobal('fetch', ask)
    const url = 'https://archive.example/frames/1/rendered'
    const source = new ViewerSrc(
      {} as SessionStore,
      {
        ...{ id: 's', name: '', size: 0, type: 'application/dicom', viewMode: ViewMode.Dicom, createdAt: 0 },
        ...{ srcs: ['https://archive.example/i'], thumbSrc: url, dicomWadoMetadata: [1], srcAuth },
      } as never,
    )
    await vi.waitFor(() => expect(source.oThumbUrl).toMatch(/^blob:/))
    // Without a login the `&&` gives undefined, so the request carries no headers; with one, its
    // `basic` text goes out unchanged.
    expect(ask.mock.calls.map(([address, options]) => [address, options?.headers])).toEqual([
      [url, srcAuth && { Authorization: srcAuth.basic }],
    ])
    source.destroy()
  },
)
