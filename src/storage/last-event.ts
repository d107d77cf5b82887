/*
 * Reduces a message to the event shown for it in the chat list. Calls, access requests and other
 * types are answered from the record's fields alone. An editor message has its HTML parsed and
 * walked for visible text until a preview is filled, and that text together with the kinds of its
 * files decides between text, one counted kind and multimedia.
 */
import { AttachmentType } from 'src/core/media/file-types'
import { Flow, getFlow } from 'src/core/html/flow'
import { keepNumbers, markParts, removeTurns } from 'src/core/html/number-order'
import { readLook } from 'src/core/html/plain-text'
import { TYPED_CODES, writeOutSymbols } from 'src/core/html/symbol-fonts'
import { ComAccessStage, type LastEvent, LastEventType, MessageType } from 'src/core/records/message-enums'
import type { FileRecord, MessageRecord } from './records'

/** So many characters are collected for a preview; the text that reaches them is kept whole. */
const SUMMARY_TEXT_LENGTH = 50

type Counted = LastEventType.Image | LastEventType.Audio | LastEventType.Video | LastEventType.File

/**
 * As a full `Record`, it makes the type check fail until a new attachment type gets its event. An
 * SVG counts as a file, not as an image.
 */
const FILE_EVENTS: Readonly<Record<AttachmentType, Counted>> = {
  [AttachmentType.Image]: LastEventType.Image,
  [AttachmentType.Svg]: LastEventType.File,
  [AttachmentType.Audio]: LastEventType.Audio,
  [AttachmentType.Video]: LastEventType.Video,
  [AttachmentType.PDF]: LastEventType.File,
  [AttachmentType.Zip]: LastEventType.File,
  [AttachmentType.MedicalImage]: LastEventType.File,
  [AttachmentType.Presentation]: LastEventType.File,
  [AttachmentType.Spreadsheet]: LastEventType.File,
  [AttachmentType.Text]: LastEventType.File,
  [AttachmentType.Known]: LastEventType.File,
  [AttachmentType.Unknown]: LastEventType.File,
}

/** More than enough for a preview in all but the strangest markup. */
const SUMMARY_SOURCE_LENGTH = 20_000

/**
 * Climbs to the root, since one hidden ancestor hides the text.
 */
const isSeen = (element: Element | null): boolean =>
  !element || (getFlow(element) !== Flow.Hidden && isSeen(element.parentElement))

/**
 * An inline element with a block or a line break somewhere inside is no longer inline, because the
 * line ends within it.
 */
const isInline = (node: Node): boolean =>
  node.nodeType === Node.TEXT_NODE ||
  (node.nodeName !== 'BR' && getFlow(node as Element) === Flow.Inline && [...node.childNodes].every(isInline))

/** Whether nothing parts it from the text before it. */
function followsInLine(node: Node): boolean {
  // A first child can only continue a line through its parent. In "1<b>0</b>" the 0 has no
  // sibling, but its inline parent follows the 1; at the start of a paragraph the answer is no.
  const { previousSibling, parentElement } = node
  if (previousSibling) return isInline(previousSibling)
  return !!parentElement && getFlow(parentElement) === Flow.Inline && followsInLine(parentElement)
}

/** A number that changes its look halfway is still one number. */
const goesOn = (text: string, { nodeValue, parentElement }: Node): boolean =>
  /[\u200e\u200f]$/.test(text) ||
  (/\d[.,]?$/.test(text) && (/^(SUP|SUB)$/.test(parentElement?.tagName ?? '') || /^[\d.,]/.test(nodeValue!)))

/** The text outside links. The parsed document is inert: nothing in it runs or loads. */
function collectText(html: string): string {
  const parsed = new DOMParser().parseFromString(html, 'text/html')
  // These calls work on the tree itself, so they must come before the walk that reads it.
  writeOutSymbols(parsed.body, TYPED_CODES)
  keepNumbers(parsed.body)
  const nodes = parsed.createTreeWalker(markParts(parsed.body), NodeFilter.SHOW_TEXT)
  let text = ''
  // The length is checked before a node is taken, so the last one may run far past the limit.
  while (text.length < SUMMARY_TEXT_LENGTH && nodes.nextNode()) {
    const node = nodes.currentNode
    if (node.parentElement?.tagName === 'A' || !isSeen(node.parentElement)) continue
    if (!node.nodeValue?.trim()) {
      if (/\d[.,]?$/.test(text)) text += ' ' // the next number is another one
      continue
    }
    // Both tests are needed. In "1<b>0</b></p><p>5" the 0 joins the 1 to make 10, while the 5 also
    // follows a digit but starts a new paragraph, so it gets a space.
    text += (goesOn(text, node) && followsInLine(node) ? '' : ' ') + readLook(node)
  }
  return removeTurns(text)
}

function getSummaryText(html: string): string {
  const beginning = collectText(html.slice(0, SUMMARY_SOURCE_LENGTH))
  // A short result from the cut source may only mean that the text comes late, so the whole is
  // parsed then. The usual long message is spared that cost.
  const isEnough = html.length <= SUMMARY_SOURCE_LENGTH || beginning.length >= SUMMARY_TEXT_LENGTH
  return isEnough ? beginning : collectText(html)
}

type SummarizedMessage = MessageRecord & { files?: Pick<FileRecord, 'attachmentType'>[] }

function buildEditorLastEvent({ eHtml = '', files }: SummarizedMessage): LastEvent {
  const text = getSummaryText(eHtml)
  // Without a list of files nothing is known about attachments, so even an empty text stays a text
  // event.
  if (!files) return { type: LastEventType.Text, data: { text } }
  const kinds = new Set(files.map(file => FILE_EVENTS[file.attachmentType]))
  // Beside text any file makes it mixed. Without text exactly one kind can be counted: PDF,
  // spreadsheet and SVG are three of one kind, two images and a PDF are mixed, and no file at all,
  // as with a lone link, is multimedia too.
  if (text ? kinds.size > 0 : kinds.size !== 1) return { type: LastEventType.Multimedia }
  // Empty only for a message with text and no files, which then falls to the text event.
  const [type] = kinds
  return type ? { type, data: { count: files.length } } : { type: LastEventType.Text, data: { text } }
}

/** What the chat list shows of a message. */
export function buildLastEvent(message: SummarizedMessage): LastEvent {
  const { senderId, cDuration = 0, cDeclined = false, caStage = ComAccessStage.New } = message
  switch (message.type) {
    case MessageType.Editor:
      return buildEditorLastEvent(message)
    case MessageType.Call:
      // A sender marks an incoming call. Without duration or refusal it was missed; an outgoing
      // call in the same state stays an `OutCall` of duration 0.
      if (senderId && !cDuration && !cDeclined) return { type: LastEventType.MissedCall }
      return {
        type: senderId ? LastEventType.InCall : LastEventType.OutCall,
        data: { duration: cDuration, declined: cDeclined },
      }
    case MessageType.ComAccess:
      return { type: LastEventType.ComAccess, data: { stage: caStage } }
    // Deleted messages end here too, with an empty preview.
    default:
      return { type: LastEventType.Text, data: { text: '' } }
  }
}
