/** Java objects of the Android app, reached by name through the native bridge. Every call may throw. */
import { attempt } from '@/utils/attempt'

export type JavaObject = PlusAndroidInstanceObject

export function hasAndroidBridge(): boolean {
  const isAndroid = attempt(() => (plus.os?.name || 'android').toLowerCase() === 'android')
  return isAndroid === true && typeof plus.android?.runtimeMainActivity === 'function'
}

export function mainActivity(): JavaObject {
  return plus.android.runtimeMainActivity()
}

/** Calls a method of an object, or a static one when `target` is the name of a class. */
export function callJava<Result = JavaObject>(target: JavaObject | string, method: string, ...args: unknown[]): Result {
  // The bridge takes any number of arguments, which its declared type does not say.
  const bridge = plus.android as unknown as { invoke(...all: unknown[]): Result }
  return bridge.invoke(target, method, ...args)
}

export function readJavaField<Result>(target: JavaObject, field: string): Result {
  return plus.android.getAttribute(target, field)
}
