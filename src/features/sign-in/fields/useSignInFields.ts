import { reactive, ref } from 'vue'
import type { PhoneAccount } from '@/services/api/account/signInCalls'
import { CountryDialCodes, DEFAULT_COUNTRY_ROW } from './countryDialCodes'
import { fieldError, filterInput, type FieldTexts } from './fieldRules'
import type { FieldName, SignInView } from '../signInViews'

export type SignInFields = ReturnType<typeof useSignInFields>

const blankTexts = (): FieldTexts => ({ phone: '', code: '', password: '', confirmPassword: '', nickname: '' })

/** What the user has entered, and the error beside each field. */
export function useSignInFields(view: SignInView) {
  const texts = reactive(blankTexts())
  const errors = reactive(blankTexts())
  /** A row and not a dialling code, which two countries may share. */
  const countryRow = ref(DEFAULT_COUNTRY_ROW)

  const dialCode = () => CountryDialCodes[countryRow.value].code

  function account(): PhoneAccount {
    return { countryCode: dialCode().slice(1), phoneNumber: texts.phone }
  }

  function enter(field: FieldName, text: string) {
    texts[field] = filterInput(field, text)
    errors[field] = ''
  }

  function chooseCountry(row: number) {
    if (!CountryDialCodes[row]) return
    countryRow.value = row
    errors.phone = ''
  }

  /** Checks every one of the fields, so that all their errors show at once. */
  function check(...fields: FieldName[]): boolean {
    for (const field of fields) errors[field] = fieldError(field, texts, view, dialCode())
    return fields.every(field => !errors[field])
  }

  function leave(field: FieldName) {
    if (field === 'nickname') texts.nickname = texts.nickname.trim()
    // The code is left empty on the way to the button that sends it.
    else if (field !== 'code') check(field)
  }

  return { texts, errors, countryRow, account, enter, chooseCountry, check, leave }
}
