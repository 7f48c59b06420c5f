/*
 * Registers sixteen tests: four section tours on four web screens.
 */
import { WEB_SCREENS } from './screens'
import { SectionTours } from './sectionTours'
import { sweep } from './sweep'

sweep(SectionTours, WEB_SCREENS)
