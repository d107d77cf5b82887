type Attributes = Readonly<Record<string, string | undefined>>

let page: Document | undefined

/** Of a page of their own: nothing in it runs or loads. Attributes without a value are left out. */
export function createElementMaker() {
  const home = (page ??= document.implementation.createHTMLDocument())
  return (tag: string, attributes: Attributes, ...children: readonly (Node | string | null)[]): HTMLElement => {
    const element = home.createElement(tag)
    for (const [name, value] of Object.entries(attributes)) if (value !== undefined) element.setAttribute(name, value)
    element.append(...children.filter(child => child !== null))
    return element
  }
}
