import { FAILED, INSTALLED, PACKAGES, packageFiles, type InstalledPackage } from './names'

const records = () => caches.open(PACKAGES)

export async function installedPackage(): Promise<InstalledPackage | undefined> {
  return (await (await records()).match(INSTALLED))?.json()
}

export async function markInstalled(installed: InstalledPackage): Promise<void> {
  await (await records()).put(INSTALLED, new Response(JSON.stringify(installed)))
}

/** Returns the version of the last package that was installed but failed to start the app. */
export async function failedVersion(): Promise<string | undefined> {
  return (await (await records()).match(FAILED))?.text()
}

export async function markFailed(version: string): Promise<void> {
  await (await records()).put(FAILED, new Response(version))
  await (await records()).delete(INSTALLED)
  await deletePackageFiles()
}

export async function deletePackageFiles(except?: string): Promise<void> {
  for (const name of await caches.keys())
    if (name.startsWith(packageFiles('')) && name !== packageFiles(except ?? '')) await caches.delete(name)
}

/** Removes the record of the package, so that the app starts from the server's files. The package's files are deleted at that start, because the running app may still use them. */
export async function forgetPackage(): Promise<void> {
  await caches.delete(PACKAGES)
}

/**
 * Marks the package as outdated because the server has a newer build. Otherwise the package would hide all later builds. The
 * package stays until the new build is cached, because only the package can start without a network until then.
 */
export async function markOutdated(): Promise<void> {
  await (await records()).delete(FAILED)
  const current = await installedPackage()
  if (current) await markInstalled({ ...current, isOutdated: true })
}

export async function forgetOutdated(): Promise<void> {
  if ((await installedPackage())?.isOutdated) await forgetPackage()
}
