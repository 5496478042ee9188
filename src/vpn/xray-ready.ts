/** The link reader and configuration builder, as soon as they are here. */
export async function xrayReady(): Promise<typeof import('./xray').XRAY> {
  return (await import('./xray')).XRAY
}
