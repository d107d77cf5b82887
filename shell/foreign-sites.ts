import { readForeign } from 'src/api/foreign-site'
import type { Handlers } from './channels'
import { fetchPublicSite } from './public-sites'

/** Sites that the page can't read by its policy: what a card of a link shows. */
export const createForeignSites = (fetchSite = fetchPublicSite) =>
  ({
    ReadForeignSite: async ({ url, limit }) => {
      if (!/^https?:\/\//i.test(url)) throw new Error('Address not allowed')
      const file = await readForeign(url, limit, fetchSite)
      return file && { ...file, content: Buffer.from(await file.content.arrayBuffer()).toString('base64') }
    },
  }) satisfies Partial<Handlers>
