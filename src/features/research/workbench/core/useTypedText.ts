import { computed, ref, watch } from 'vue'

/**
 * The text of a field whose owner stores it in another form. What was typed stays for as long as it means the stored
 * value: otherwise backspacing "0.0003" to "0.000" would leave "0".
 */
export function useTypedText(storedText: () => string, meansStored: (typed: string) => boolean) {
  const typed = ref<string | null>(null)

  function dropTyped() {
    typed.value = null
  }

  watch(storedText, () => {
    if (typed.value !== null && !meansStored(typed.value)) dropTyped()
  })

  return {
    text: computed(() => typed.value ?? storedText()),
    keepTyped: (text: string) => void (typed.value = text),
    dropTyped,
  }
}
