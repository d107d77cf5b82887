/**
 * A plugin of the linter for the browser tests: what has been read once and may still change is neither expected nor
 * pressed. It follows values by their names through a file; it knows no types.
 */

/** They call what they are given again, until its answer holds: of `expect`, `vi` and e2e/waiting.ts. */
const REPEATING = /^(poll|waitFor|waitUntil|still)$/
/** What these answer stays as it is: values that have settled, pages, devices, events. */
const LASTING = /^(still|readStillBox|outcomeOf|open|enter|signIn|start|create|launch|newPage|mkdtemp|waitFor)(?![a-z])/
/** They tell at once how a page is at this moment. */
const MOMENTARY = /^(url|pages|workers|frames)$/
/** What a test may not go one way or the other by. */
const STATES = /^(is[A-Z]\w*|count)$/
/** Their addresses stay. */
const ADDRESSED = /^(request|worker|frame)$/
/** What moves or presses at a place: the methods of these, and the events that a test makes itself. */
const HANDS = /^(mouse|touchscreen)$/
const PUTTING = /^(push|unshift|add|set)$/

const MESSAGE =
  'This was read once and may still change: wait for it with `expect.poll`, `vi.waitFor` or e2e/waiting.ts. What can’t change any more says so by `outcomeOf`.'

const isFunction = node => /Function/.test(node.type)
const isCall = node => node.type === 'CallExpression'
/** `page.mouse` and `mouse` are `mouse`, `getPage()` is `getPage`. */
const nameOf = node => {
  if (isCall(node)) return nameOf(node.callee)
  return node.type === 'MemberExpression' ? String(node.property.name) : String(node.name)
}

const noSingleLook = {
  meta: {
    type: 'problem',
    docs: { description: 'Expect nothing that was read once and may still change.' },
    schema: [],
  },

  create(context) {
    const { sourceCode } = context

    const isGivenToRepeat = value =>
      isCall(value.parent) && value.parent.callee !== value && REPEATING.test(nameOf(value.parent))

    /** It stands in a function that is called again, whether that is written there or has a name. `seen`: who calls is known. */
    const isRepeated = (node, seen) => {
      for (let at = node; at; at = at.parent) {
        if (seen.has(at)) return false
        if (!isFunction(at)) continue
        if (isGivenToRepeat(at)) return true
        const variables = at.parent.type === 'VariableDeclarator' ? sourceCode.getDeclaredVariables(at.parent) : []
        if (variables.some(({ references }) => references.some(({ identifier }) => isGivenToRepeat(identifier))))
          return true
      }
      return false
    }

    const findVariable = name => {
      for (let scope = sourceCode.getScope(name); scope; scope = scope.upper) {
        const variable = scope.set.get(name.name)
        if (variable) return variable
      }
    }

    /** What a variable is given, as a whole or in part: `x = 1`, `x.push(1)`, `x.part = 1`. */
    const listValues = variable => [
      ...variable.defs.flatMap(({ type, node }) => (type === 'FunctionName' ? [node] : [])),
      ...variable.references.flatMap(({ identifier, writeExpr }) => {
        if (writeExpr) return [writeExpr]
        const { parent: part } = identifier
        if (part.type !== 'MemberExpression' || part.object !== identifier) return []
        if (part.parent.type === 'AssignmentExpression' && part.parent.left === part) return [part.parent.right]
        return isCall(part.parent) && part.parent.callee === part && PUTTING.test(nameOf(part))
          ? part.parent.arguments
          : []
      }),
    ]

    /** What an expression is made of, without names of fields and without functions, which run at another time. */
    const listParts = node =>
      (sourceCode.visitorKeys[node.type] ?? [])
        .filter(key => node.computed || (key !== 'property' && key !== 'key'))
        .flatMap(key => node[key])
        .filter(part => part && !isFunction(part))

    const listReturned = node =>
      node.type === 'ReturnStatement' ? [node.argument].filter(Boolean) : listParts(node).flatMap(listReturned)

    /** Whether all that a function answers, itself or by a promise, stays as it is. */
    const answersLast = (made, seen) => {
      const known = new Set(seen).add(made)
      const answers = made.body.type === 'BlockStatement' ? listReturned(made.body) : [made.body]
      return answers.every(answer => (isCall(answer) ? isLasting(answer, known) : !findLook(answer, known)))
    }

    /** Whether a promise answers something that stays as it is. */
    const isLasting = (promise, seen) => {
      const isKnown = isCall(promise) && LASTING.test(nameOf(promise))
      if (isKnown) return true
      const variable = findVariable(isCall(promise) ? promise.callee : promise)
      if (variable) {
        if (seen.has(variable)) return true
        const known = new Set(seen).add(variable)
        const values = listValues(variable)
        const isFine = value => (isFunction(value) ? answersLast(value, known) : isLasting(value, known))
        return values.length > 0 && values.every(isFine)
      }
      if (!isCall(promise) || promise.callee.type !== 'MemberExpression') return false
      const [given] = promise.arguments
      const { object } = promise.callee
      switch (nameOf(promise)) {
        // What a page does for a test and waits for itself is a deed; without `async` the test only looks.
        case 'evaluate':
          return /page$/i.test(nameOf(object)) && given.async === true
        case 'then':
        case 'catch':
          return isLasting(object, seen)
        // Of several, one waits for the event that the others bring about.
        case 'all':
          if (given?.type === 'ArrayExpression') return given.elements.some(one => isLasting(one, seen))
          if (!given || !isCall(given) || nameOf(given) !== 'map') return false
          return isFunction(given.arguments[0])
            ? answersLast(given.arguments[0], seen)
            : isLasting(given.arguments[0], seen)
        default:
          return false
      }
    }

    /** Where in an expression something comes from a single look, if it does. */
    const findLook = (node, seen = new Set()) => {
      if (isRepeated(node, seen)) return undefined
      if (node.type === 'AwaitExpression') return isLasting(node.argument, seen) ? undefined : node
      if (isCall(node) && !node.arguments.length && MOMENTARY.test(nameOf(node))) {
        return ADDRESSED.test(nameOf(node.callee.object ?? node.callee)) ? undefined : node
      }
      const variable = node.type === 'Identifier' ? findVariable(node) : undefined
      if (variable && seen.has(variable)) return undefined
      const known = variable ? new Set(seen).add(variable) : seen
      for (const part of variable ? listValues(variable).filter(value => !isFunction(value)) : listParts(node)) {
        const look = findLook(part, known)
        if (look) return look
      }
      return undefined
    }

    const check = parts => {
      const look = parts.map(part => findLook(part)).find(Boolean)
      if (look) context.report({ node: look, message: MESSAGE })
    }

    const isExpectation = ({ callee }) => {
      let start = callee
      while (start.object ?? start.callee) start = start.object ?? start.callee
      return start.name === 'expect' && nameOf(callee) !== 'poll'
    }

    return {
      IfStatement({ test }) {
        const look = findLook(test)
        if (look && STATES.test(nameOf(look.argument ?? look))) context.report({ node: look, message: MESSAGE })
      },
      // `for (const one of await locator.all())`: others may come.
      ForOfStatement({ right }) {
        if (right.type === 'AwaitExpression' && nameOf(right.argument) === 'all' && !right.argument.arguments.length)
          check([right])
      },
      CallExpression(node) {
        const { callee, arguments: given } = node
        const isEvent = nameOf(callee) === 'send' && String(given[0]?.value).startsWith('Input.')
        const isHand = callee.type === 'MemberExpression' && HANDS.test(nameOf(callee.object))
        if (isExpectation(node) || isHand || isEvent) check(given)
      },
    }
  },
}

export default { meta: { name: 'browser-tests' }, rules: { 'no-single-look': noSingleLook } }
