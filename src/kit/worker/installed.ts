import { FAILED, INSTALLED, PACKAGES, packageFiles, type InstalledPackage } from './names'

const records = () => caches.open(PACKAGES)

export async function installedPackage(): Promise<InstalledPackage | undefined> {
  return (await (await records()).match(INSTALLED))?.json()
}

export async function markInstalled(installed: InstalledPackage): Promise<void> {
  await (await records()).put(INSTALLED, new Response(JSON.stringify(installed)))
}

/** The version of the last package that installed but never brought the app up. */
export async function failedVersion(): Promise<string | undefined> {
  return (await (await records()).match(FAILED))?.text()
}

export async function markFailed(version: string): Promise<void> {
  await (await records()).put(FAILED, new Response(version))
  await (await records()).delete(INSTALLED)
  await dropFiles()
}

export async function dropFiles(except?: string): Promise<void> {
  for (const name of await caches.keys())
    if (name.startsWith(packageFiles('')) && name !== packageFiles(except ?? '')) await caches.delete(name)
}

/** Without the record the app starts from the server's files. The package's own go at that start: it may be running. */
export async function forgetPackage(): Promise<void> {
  await caches.delete(PACKAGES)
}

/**
 * The server has built the app anew, and that build replaces the package, or a package could keep every later build from
 * being seen. Until the build is kept the package may be all that starts without the server.
 */
export async function markOutdated(): Promise<void> {
  await (await records()).delete(FAILED)
  const current = await installedPackage()
  if (current) await markInstalled({ ...current, isOutdated: true })
}

export async function forgetOutdated(): Promise<void> {
  if ((await installedPackage())?.isOutdated) await forgetPackage()
}
