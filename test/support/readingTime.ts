/** The least a user needs to read what has come up. The app takes a faster press for the rest of a double click. */
export const readingTime = () => new Promise(resolve => setTimeout(resolve, 500))
