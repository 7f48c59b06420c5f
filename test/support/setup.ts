import { beforeEach } from 'vitest'
import { installFakePlatform } from './fakePlatform'
import { forgetPageHooks } from './pageHooks'

// Once for the modules that ask the platform while they load, then afresh for every test.
installFakePlatform()
beforeEach(() => {
  installFakePlatform()
  forgetPageHooks()
})
