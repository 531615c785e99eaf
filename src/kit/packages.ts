import type { Kit } from './types'

export const installPackage: Kit['installPackage'] = async () => ({ ok: false, reason: 'not yet' })

/** A browser hands no file to the system's installer. */
export async function openInstaller(_tempFilePath: string): Promise<boolean> {
  return false
}
