/*
 * Registers four tests: two research tours on two phone builds.
 */
import { ResearchTours } from './researchTours'
import { PHONE_SCREENS } from './screens'
import { sweep } from './sweep'

sweep(ResearchTours, PHONE_SCREENS)
