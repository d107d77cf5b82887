import { type StackViewport, eventTarget } from '@cornerstonejs/core'
import {
  addTool,
  AngleTool,
  annotation,
  ArrowAnnotateTool,
  BaseTool,
  CircleROITool,
  EllipticalROITool,
  Enums,
  init,
  LengthTool,
  PanTool,
  PlanarFreehandROITool,
  RectangleROITool,
  ToolGroupManager,
  type Types,
  utilities,
  WindowLevelTool,
  ZoomTool,
} from '@cornerstonejs/tools'
import { bind } from 'src/core/base/decorators'
import { Environment } from 'src/core/environment/environment'
import { ViewerMouseTool as Tool } from 'src/core/viewer/viewer-tools'
import { measureOutline } from './outline'
import { type MeasurementTexts, writeAngle, writeLength, writeOutline, writeRegion } from './measurement-texts'

const { Events, MouseBindings, ChangeTypes } = Enums

type Drag = Types.EventTypes.MouseDragEventType

/** So little of a drag goes on by one image. */
const MIN_PX_PER_IMAGE = 2

/** Goes through a stack by a drag. Cornerstone's own would not know which images to load first. */
class ScrollTool extends BaseTool {
  static override toolName = 'Scroll'
  private rest = 0

  constructor(props: Types.PublicToolProps) {
    super(props, { supportedInteractionTypes: ['Mouse', 'Touch'], configuration: {} })
  }
  preMouseDownCallback = () => {
    this.rest = 0
    return false
  }
  mouseDragCallback = ({ detail: { element, deltaPoints } }: Drag) => {
    const { getCount, move } = this.configuration.stack as ToolUses
    const perImage = Math.max(MIN_PX_PER_IMAGE, element.offsetHeight / Math.max(getCount(), 8))
    this.rest += deltaPoints.canvas[1]
    const steps = Math.trunc(this.rest / perImage)
    this.rest -= steps * perImage
    if (steps) move(steps)
  }
  preTouchStartCallback = this.preMouseDownCallback
  touchDragCallback = this.mouseDragCallback
}

/** Two fingers always enlarge by parting, whichever way a mouse does it. */
class EnlargeTool extends ZoomTool {
  override _pinchCallback(event: Types.EventTypes.TouchDragEventType) {
    const { invert } = this.configuration
    this.configuration.invert = false
    super._pinchCallback(event)
    this.configuration.invert = invert
  }
}

/** Cornerstone would take the values of one kind of image for much smaller ones than devices write. */
class WindowTool extends WindowLevelTool {
  override getPTScaledNewRange(drag: Parameters<WindowLevelTool['getPTScaledNewRange']>[0]) {
    return this.getNewRange({ ...drag, voiLutFunction: undefined })
  }
}

type Outline = Parameters<PlanarFreehandROITool['updateClosedCachedStats']>[0]

/** Cornerstone would reckon the area by the sizes of the drawing, not by those in the patient, and leave the last side out. */
class OutlineTool extends PlanarFreehandROITool {
  override updateClosedCachedStats(outline: Outline) {
    super.updateClosedCachedStats(outline)
    const { points, imageData, calibratedScale, cachedStats, targetId } = outline
    const { scale, scaleY } = calibratedScale
    const corners = (points as unknown[]).map(point => {
      const [x, y] = imageData.worldToIndex(point) as number[]
      return [x / scale, y / scaleY] as const
    })
    Object.assign(cachedStats[targetId], measureOutline(corners))
  }
}

/** What the tools of a viewport need of those who show it. */
export type ToolUses = {
  getCount: () => number
  move: (steps: number) => void
  /** Answers with nothing to leave everything as it was. */
  askText: (current: string, answer: (text: string | null) => void) => void
}

type ToolClass = { toolName: string; new (props: Types.PublicToolProps): BaseTool }

type ToolRow<Texts> = readonly [tool: ToolClass, texts: Texts, configuration?: (uses: ToolUses) => object]

/** These measure nothing. */
type Silent = Tool.ZoomUpDown | Tool.MovePanImg | Tool.MoveStackScroll | Tool.CtrstWindowLevel | Tool.AntnArrow

/** Without texts of its own, Cornerstone would write each length as if it were true. */
const TOOLS: { readonly [T in Tool]: ToolRow<T extends Silent ? null : MeasurementTexts> } = {
  [Tool.ZoomUpDown]: [
    EnlargeTool,
    null,
    () => ({ invert: !Environment.isMobileApp, minZoomScale: 0.1, maxZoomScale: 64 }),
  ],
  [Tool.MovePanImg]: [PanTool, null],
  [Tool.MoveStackScroll]: [ScrollTool, null, stack => ({ stack })],
  [Tool.CtrstWindowLevel]: [WindowTool, null],
  [Tool.AntnFreehand]: [OutlineTool, writeOutline, () => ({ calculateStats: true })],
  [Tool.AntnArrow]: [
    ArrowAnnotateTool,
    null,
    ({ askText }) => ({
      shadow: true,
      preventHandleOutsideImage: false,
      arrowFirst: false,
      getTextCallback: (answer: (text: string | null) => void) => askText('', answer),
      changeTextCallback: ({ data }: { data: { label?: string } }, _: unknown, answer: (text: string | null) => void) =>
        askText(data.label ?? '', text => text && answer(text)), // it would take nothing for an empty text
    }),
  ],
  [Tool.AntnRectangle]: [RectangleROITool, writeRegion],
  [Tool.AntnCircle]: [CircleROITool, writeRegion],
  [Tool.AntnEllipse]: [EllipticalROITool, writeRegion],
  [Tool.AntnLength]: [LengthTool, writeLength],
  [Tool.AntnAngle]: [AngleTool, writeAngle],
}

init()
for (const [tool] of Object.values(TOOLS)) addTool(tool)

type MeasuredMark = { data: { cachedStats: object } }
/** What Cornerstone's tools for drawing have inside. */
type DrawingTool = BaseTool & {
  isDrawing?: boolean
  editData?: object | null
  cancel?(element: HTMLDivElement): void
  getTargetImageData(id: string): object | undefined
  _calculateCachedStats?(mark: MeasuredMark, ...where: unknown[]): void
  _throttledCalculateCachedStats?(mark: MeasuredMark, ...where: unknown[]): void
}

const MEASURE_EACH_MS = 100

/**
 * Cornerstone measures a moment after a hand has moved. When another image is there by then, it would take the size before for
 * the last one: what can't be measured now is measured when it is seen again.
 */
function measureWhatIsSeen(tool: DrawingTool) {
  const measure = tool._calculateCachedStats
  if (!measure) return
  const measureSeen: typeof measure = (mark, ...where) => {
    const isSeen = Object.keys(mark.data.cachedStats).some(id => tool.getTargetImageData(id))
    if (isSeen) measure.call(tool, mark, ...where)
  }
  tool._throttledCalculateCachedStats = utilities.throttle(measureSeen, MEASURE_EACH_MS) as typeof measure
}

/** Which tool each button of the mouse has; a finger has that of the main one. */
export type HeldTools = Readonly<Record<'primary' | 'secondary' | 'auxiliary', Tool | null>>

const BUTTONS = {
  primary: MouseBindings.Primary,
  secondary: MouseBindings.Secondary,
  auxiliary: MouseBindings.Auxiliary,
}

/** The tools under the pointer of one viewport. */
export class ImageTools {
  private readonly group = ToolGroupManager.createToolGroup(crypto.randomUUID())!
  private viewport: StackViewport | undefined
  private held: HeldTools = { primary: null, secondary: null, auxiliary: null }

  constructor(uses: ToolUses) {
    for (const [{ toolName }, getTextLines, configure] of Object.values(TOOLS)) {
      this.group.addTool(toolName, { ...(getTextLines && { getTextLines }), ...configure?.(uses) })
      this.group.setToolPassive(toolName) // so that what was drawn with it can be seen and moved
    }
    this.listTools().forEach(measureWhatIsSeen)
    this.assign(Tool.ZoomUpDown)
  }

  @bind hold(held: HeldTools) {
    const before = this.held
    this.held = held
    const names = Object.keys(BUTTONS) as (keyof HeldTools)[]
    const changed = names.filter(name => before[name] !== held[name]).flatMap(name => [before[name], held[name]])
    for (const tool of new Set(changed)) if (tool) this.assign(tool)
  }

  private assign(tool: Tool) {
    const [{ toolName }] = TOOLS[tool]
    const names = Object.keys(BUTTONS) as (keyof HeldTools)[]
    const buttons = names.filter(name => this.held[name] === tool).map(name => ({ mouseButton: BUTTONS[name] }))
    const bindings = tool === Tool.ZoomUpDown ? [...buttons, { numTouchPoints: 2 }] : buttons
    this.group.setToolPassive(toolName, { removeAllBindings: true })
    if (bindings.length) this.group.setToolActive(toolName, { bindings })
  }

  private listTools() {
    return Object.values(TOOLS).map(([{ toolName }]) => this.group.getToolInstance(toolName) as DrawingTool)
  }

  /** Somebody is in the middle of drawing something, or of moving it. */
  get isDrawing(): boolean {
    return this.listTools().some(({ isDrawing, editData }) => isDrawing || editData)
  }

  /** Ends what somebody is drawing: as long as Cornerstone waits for the rest of it, no tool of any viewport answers. */
  stop() {
    const { viewport } = this
    if (!viewport) return
    // Cornerstone's own way to do it looks for a mark on the shown image, where there may be none any more.
    for (const tool of this.listTools()) tool.cancel?.(viewport.element)
  }

  /** Answers what takes them off again, before the viewport is closed. */
  use(viewport: StackViewport) {
    this.viewport = viewport
    this.group.addViewport(viewport.id, viewport.renderingEngineId)
    return () => {
      this.stop()
      this.viewport = undefined
      this.group.removeViewports(viewport.renderingEngineId, viewport.id)
    }
  }

  /** On pictures without a scale the texts of measurements would mean nothing. */
  hideMeasurements() {
    annotation.config.style.setToolGroupToolStyles(this.group.id, {
      global: { textBoxVisibility: false } as object,
      [ArrowAnnotateTool.toolName]: { textBoxVisibility: true } as object,
    })
  }

  destroy() {
    ToolGroupManager.destroyToolGroup(this.group.id)
  }
}

type AnnotationDetail = {
  viewportId?: string
  changeType?: string
  annotation: { annotationUID?: string; metadata?: { referencedImageId?: string } }
}

function on(event: string, react: (id: string, detail: AnnotationDetail) => void) {
  const handle = ({ detail }: CustomEvent<AnnotationDetail>) => react(detail.annotation.annotationUID!, detail)
  eventTarget.addEventListener(event, handle as EventListener)
  return () => eventTarget.removeEventListener(event, handle as EventListener)
}

/** Somebody has finished drawing something, in whichever viewport. */
export const onAnnotationCompleted = (react: (id: string) => void) => on(Events.ANNOTATION_COMPLETED, react)

/** What is drawn on images, by id; `imageId` is the one that it lies on. `onChange` and `onRemove` hear of those in other viewports too. */
export function watchAnnotations(
  viewportId: string,
  listener: { onAdd(id: string, imageId?: string): void; onChange(id: string): void; onRemove(id: string): void },
) {
  const ends = [
    on(Events.ANNOTATION_ADDED, (id, { viewportId: drawnIn, annotation: { metadata } }) => {
      if (drawnIn === viewportId) listener.onAdd(id, metadata?.referencedImageId)
    }),
    on(Events.ANNOTATION_REMOVED, listener.onRemove),
    on(Events.ANNOTATION_MODIFIED, (id, { changeType }) => {
      if (changeType !== ChangeTypes.StatsUpdated) listener.onChange(id)
    }),
  ]
  return () => ends.forEach(end => end())
}

export const removeAnnotation = (id: string) => annotation.state.removeAnnotation(id)

const NEAR_PX = 5

/** What is drawn at a place of an element. */
export const findAnnotation = (element: HTMLDivElement, x: number, y: number, reach = NEAR_PX): string | null =>
  utilities.getAnnotationNearPoint(element, [x, y], reach)?.annotationUID ?? null

const [SHOWN, POINTED] = ['rgb(0, 255, 0)', 'rgb(255, 255, 0)']

/** How everything that is drawn on images looks; `lineWidth` in pixels. */
export function setAnnotationStyle(lineWidth: string) {
  const { style } = annotation.config
  const colors = Object.fromEntries(
    ['color', 'textBoxColor'].flatMap(name => [
      ...['', 'Locked', 'Selected'].map(state => [name + state, SHOWN]),
      [`${name}Highlighted`, POINTED],
    ]),
  )
  const styles = style.getDefaultToolStyles()
  style.setDefaultToolStyles({
    ...styles,
    global: { ...styles.global, ...colors, lineWidth, textBoxLinkLineWidth: lineWidth, shadow: true },
  })
}
