import { closeCalendarPopup, closeSelectPopup } from '@/components/popups/popupSlots'

/** The popups float above the screen: they would stay when the control that they belong to goes out of sight. */
export function closePopups(): void {
  closeSelectPopup()
  closeCalendarPopup()
}
