import '@vue/reactivity'

// Pinia's types give this interface the second parameter that it has only from Vue 3.5 on.
// Without it every getter of a store is silently typed `any`.
declare module '@vue/reactivity' {
  // eslint-disable-next-line @typescript-eslint/no-empty-object-type, @typescript-eslint/no-unused-vars
  interface WritableComputedRef<T, Written = T> {}
}
