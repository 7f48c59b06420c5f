/*
 * After each test, ends the apps still open, failing on their misbehaviour.
 */
import { afterEach } from 'vitest'
import { closeOpenApps } from './openApps'

afterEach(closeOpenApps)
