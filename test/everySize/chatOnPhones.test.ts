/*
 * Registers eight tests: four chat tours on two phone builds.
 */
import { ChatTours } from './chatTours'
import { PHONE_SCREENS } from './screens'
import { sweep } from './sweep'

sweep(ChatTours, PHONE_SCREENS)
