/** Whether a tile stands right behind a word, and needs a distance to it. */
export const followsText = (place: Element): boolean => /\S$/.test(place.previousSibling?.nodeValue ?? '')
