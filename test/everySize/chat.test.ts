/*
 * Registers one test per chat tour and web screen: sixteen.
 */
import { WEB_SCREENS } from './screens'
import { ChatTours } from './chatTours'
import { sweep } from './sweep'

sweep(ChatTours, WEB_SCREENS)
