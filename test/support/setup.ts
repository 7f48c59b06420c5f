import { beforeEach } from 'vitest'
import { installFakePlatform } from './fakePlatform'
import { forgetPageHooks } from './pageHooks'

// The simulated browser has none, and would complain at each request for one.
if (typeof HTMLCanvasElement !== 'undefined') HTMLCanvasElement.prototype.getContext = () => null

// Once for the modules that ask the platform while they load, then afresh for every test.
installFakePlatform()
beforeEach(() => {
  installFakePlatform()
  forgetPageHooks()
})
