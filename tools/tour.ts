/**
 * Walks through the tours of test/everySize and keeps a picture of each view, with what is wrong in it.
 *
 *   npx tsx tools/tour.ts weixin /tmp/pictures "the chat"   one tour of the mini-program
 *   npx tsx tools/tour.ts native /tmp/pictures              every tour of the native app
 */
import { mkdirSync } from 'node:fs'
import path from 'node:path'
import { ChatTours } from '../test/everySize/chatTours'
import { ResearchTours } from '../test/everySize/researchTours'
import { PHONE_SCREENS, WEB_SCREENS } from '../test/everySize/screens'
import { SectionTours } from '../test/everySize/sectionTours'
import { openVisitor } from '../test/everySize/visitor'
import { layoutFaults } from '../test/harness/layoutFaults'

const [build, folder, ...wanted] = process.argv.slice(2)
const screen = [...WEB_SCREENS, ...PHONE_SCREENS].find(one => one.build === build && one.width === 390)!
mkdirSync(folder, { recursive: true })

for (const { name, start, views } of [...ChatTours, ...ResearchTours, ...SectionTours]) {
  if (wanted.length > 0 && !wanted.includes(name)) continue
  const visitor = await openVisitor(screen, start)
  for (const [index, [view, reach]] of Object.entries(views).entries()) {
    const failure = await reach(visitor).then(
      () => visitor.settle(),
      (error: Error) => [`not reached: ${error.message}`],
    )
    const file = `${build} ${name} ${index + 1} ${view}.png`.replaceAll(' ', '-')
    await visitor.screenshot(path.join(folder, file))
    console.log([file, ...(failure ?? []), ...(await layoutFaults(await visitor.drawn()))].join('\n  '))
  }
  console.log(`${name}: ${(await visitor.platformFaults()).join('\n  ')}`)
  await visitor.close().catch((error: Error) => console.log(error.message))
}
