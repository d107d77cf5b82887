import { t } from '../texts'
import type { ArchiveError } from './archive-request'

/** In words that whoever looks after the archive can use. */
export const describeFault = ({ fault, status }: ArchiveError, archive: string) =>
  t(`archive.${fault}`, { status, name: archive })
