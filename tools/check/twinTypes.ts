/**
 * Writes dist/types/twins.ts, which tsconfig.json includes. Callers are checked against the plain file but the web build
 * gives them its `.h5` twin, so that file makes the type checker demand that each twin can stand in.
 */
import { existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs'
import { inProject } from '../project'

const HEAD = `type StandsIn<Twin extends Plain, Plain> = Twin
type Props<Module> = Module extends { default: new (...args: never[]) => { $props: infer Given } } ? Given : object
`

const plainOf = (twin: string) => twin.replace('.h5.', '.')
const moduleOf = (file: string) => `typeof import('@/${file.replaceAll('\\', '/').replace(/\.ts$/, '')}')`

function demandsOn(twinFile: string): string[] {
  const [twin, plain] = [moduleOf(twinFile), moduleOf(plainOf(twinFile))]
  if (twinFile.endsWith('.ts')) return [`StandsIn<${twin}, ${plain}>`]
  // A component takes whatever its plain form is given, and knows each property and event by name.
  return [`StandsIn<Props<${plain}>, Props<${twin}>>`, `StandsIn<keyof Props<${plain}>, keyof Props<${twin}>>`]
}

const twins = readdirSync(inProject('src'), { recursive: true, encoding: 'utf8' }).filter(
  file => /\.h5\.(ts|vue)$/.test(file) && existsSync(inProject('src', plainOf(file))),
)
const demands = twins.flatMap(demandsOn).map((demand, index) => `export type Twin${index} = ${demand}\n`)

mkdirSync(inProject('dist/types'), { recursive: true })
writeFileSync(inProject('dist/types/twins.ts'), HEAD + demands.join(''))
