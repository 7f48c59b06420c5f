import { attempt } from '@/utils/attempt'
import { callJava, mainActivity, readJavaField, type JavaObject } from '../androidBridge'

type PackageVerdict = 'ours' | 'foreign' | 'unknown'

/** `PackageManager.GET_SIGNATURES`, which every Android version honours for a package file too. */
const GET_SIGNATURES = 64

/** One text for all certificates of a package; empty when the bridge does not hand them over. */
function certificatesOf(packageInfo: JavaObject): string {
  const signatures = readJavaField<ArrayLike<JavaObject> | null>(packageInfo, 'signatures') ?? []
  const certificates = Array.from(signatures, signature => callJava<string>(signature, 'toCharsString'))
  return certificates.sort().join('')
}

function compare(filePath: string): PackageVerdict {
  const activity = mainActivity()
  const packageName = callJava<string>(activity, 'getPackageName')
  const manager = callJava(activity, 'getPackageManager')
  const installed = callJava<JavaObject | null>(manager, 'getPackageInfo', packageName, GET_SIGNATURES)
  if (!installed) return 'unknown'

  const systemPath = plus.io.convertLocalFileSystemURL(filePath)
  const offered = callJava<JavaObject | null>(manager, 'getPackageArchiveInfo', systemPath, GET_SIGNATURES)
  // Android answers null for a file that is no package or whose signature is broken.
  if (!offered || readJavaField(offered, 'packageName') !== packageName) return 'foreign'

  const ourCertificates = certificatesOf(installed)
  if (!ourCertificates) return 'unknown'
  return certificatesOf(offered) === ourCertificates ? 'ours' : 'foreign'
}

/** Whether a downloaded package has the name and the signing certificate of the installed app. */
export function compareWithInstalledApp(filePath: string): PackageVerdict {
  return attempt(() => compare(filePath)) ?? 'unknown'
}
