export async function scanCode(): Promise<string | false> {
  return false
}
