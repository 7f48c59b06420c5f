/*
 * Registers eight tests: two research tours on four web screens.
 */
import { WEB_SCREENS } from './screens'
import { ResearchTours } from './researchTours'
import { sweep } from './sweep'

sweep(ResearchTours, WEB_SCREENS)
