/*
 * Has every research tour checked on each of the screens.
 */
import { ResearchTours } from './researchTours'
import { sweep } from './sweep'

sweep(ResearchTours)
