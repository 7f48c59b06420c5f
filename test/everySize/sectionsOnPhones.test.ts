/*
 * Registers eight tests: four section tours on two phone builds.
 */
import { SectionTours } from './sectionTours'
import { PHONE_SCREENS } from './screens'
import { sweep } from './sweep'

sweep(SectionTours, PHONE_SCREENS)
