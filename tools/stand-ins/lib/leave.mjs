/** Ends the process once everything written has left it; a pipe may still hold some. @param {number} code */
export const leave = code => void process.stdout.write('', () => process.exit(code))
