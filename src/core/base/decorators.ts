import { DebugSection, appDebug, report } from './debug'

type Method = (this: any, ...args: any[]) => any

/**
 * Traces each call while the debug views collect messages. Stands below the binding decorator and names the arguments
 * that are shown: `@actionBound @log('value') setName(value)`.
 */
export const log = (...argumentNames: string[]) => trace(argumentNames)

/** For a method that the debug views know under another name. */
export const logAs = (name: string, ...argumentNames: string[]) => trace(argumentNames, name)

function trace(argumentNames: string[], knownName?: string) {
  return <T extends Method>(method: T, context: ClassMethodDecoratorContext): T => {
    const name = knownName ?? String(context.name)
    if (context.kind !== 'method')
      throw new TypeError(`Only methods can be decorated with @log. <${name}> is not a method!`)
    return function (this: { _id?: string } | undefined, ...args: unknown[]) {
      if (!appDebug[DebugSection.DebugMessages]) return method.apply(this, args)
      const ctx = typeof this === 'function' ? undefined : this?._id
      report(DebugSection.DebugMessages, () => ({ ctx, method: `${name} >`, data: nameArguments(args, argumentNames) }))
      const result = method.apply(this, args)
      report(DebugSection.DebugMessages, () => ({ ctx, method: '<' }))
      return result
    } as T
  }
}

function nameArguments(args: unknown[], names: string[]) {
  if (!names.length) return undefined
  return Object.fromEntries(args.flatMap((value, i) => (names[i] ? [[names[i], value]] : [])))
}

/** One fixed callable per instance, so that a method can be handed out and later withdrawn by identity. */
export function bind<T extends Method>(method: T, context: ClassMethodDecoratorContext): void {
  const name = context.name
  if (context.kind !== 'method')
    throw new TypeError(`Only methods can be decorated with @bind. <${String(name)}> is not a method!`)
  context.addInitializer(function (this: unknown) {
    const self = this as Record<PropertyKey, T>
    Object.defineProperty(self, name, { value: self[name].bind(self), configurable: true, writable: true })
  })
}
