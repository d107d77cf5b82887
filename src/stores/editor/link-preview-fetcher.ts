import { readForeign } from 'src/api/foreign-site'
import { getBase64FromBlob } from 'src/core/bytes/data-url'
import { MediaService } from 'src/storage/media-service'
import { AttachmentType } from 'src/core/media/file-types'
import { readPageFacts } from './page-facts'
import type { LinkPreviewData } from './tiles/link-tile'

const PAGE_LIMIT = 1024 * 1024
const PICTURE_LIMIT = 5 * 1024 * 1024

/** As small as a card shows it: whoever reads the message must not have to ask the site for it. */
async function fetchPicture(url: string | undefined): Promise<string | undefined> {
  const file = url ? await readForeign(url, PICTURE_LIMIT) : null
  if (!file || file.isCut) return undefined
  const address = URL.createObjectURL(file.content)
  try {
    const picture = await MediaService.getThumbnail(AttachmentType.Image, address)
    return picture ? await getBase64FromBlob(picture) : undefined
  } catch {
    return undefined
  } finally {
    URL.revokeObjectURL(address)
  }
}

export class LinkPreviewFetcher {
  /** What is known of a page: nothing but its address where it doesn't answer, or isn't one. */
  static async get(url: string): Promise<LinkPreviewData> {
    const page = await readForeign(url, PAGE_LIMIT)
    if (!page || (page.type && !/html/i.test(page.type))) return { url }
    const facts = readPageFacts(await page.content.arrayBuffer(), page.type, page.url)
    if (!facts) return { url }
    const [image, favicon] = await Promise.all([facts.image, facts.favicon].map(fetchPicture))
    return { url, ...facts, image, favicon }
  }
}
