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
