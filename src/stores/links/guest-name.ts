/** Several guests of one invitation may choose the same name. */
export const generateSuffix = () => `-${crypto.randomUUID().split('-')[0]}`
