/** The Android update service: a manifest, and the package that it names. */
import { Bytes, Refusal, type Routes } from './core/routes'

export function createAppUpdate({ routes }: { routes: Routes }) {
  let manifest: object = { enabled: false }
  let content: string | undefined

  routes.add('GET', 'app/updates/android', () => manifest)

  routes.add('GET', 'app/updates/android/package', () => {
    if (content === undefined) throw new Refusal(404, 'not_found')
    return new Bytes('application/vnd.android.package-archive', content)
  })

  return {
    /** Offers a package from now on. `fields` go into the manifest as they are. */
    publish(fields: object, packageContent: string): void {
      manifest = { apkUrl: '/api/app/updates/android/package', ...fields }
      content = packageContent
    },
  }
}
