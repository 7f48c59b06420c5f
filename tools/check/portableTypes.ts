/*
 * Prints every portability error of the shared modules and fails on any.
 */
import { portabilityErrors, portableFiles } from './portableProgram'

const errors = portabilityErrors(portableFiles())
for (const error of errors) console.error(error)
process.exitCode = errors.length > 0 ? 1 : 0
