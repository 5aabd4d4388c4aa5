/**
 * Draws a mark into the icon of a window's page, from where the browser takes the window's own, for taskbars that have
 * no place for marks. Without a mark the plain icon comes back.
 */
export function badgeScript(icon: Uint8Array, badge: Uint8Array | null): string {
  const address = (png: Uint8Array): string =>
    JSON.stringify(`data:image/png;base64,${Buffer.from(png).toString('base64')}`)
  return `(async () => {
    const load = async source => {
      const image = new Image()
      image.src = source
      await image.decode()
      return image
    }
    const canvas = document.createElement('canvas')
    canvas.width = canvas.height = 128
    const pen = canvas.getContext('2d')
    pen.drawImage(await load(${address(icon)}), 0, 0, 128, 128)
    ${badge ? `pen.drawImage(await load(${address(badge)}), 64, 64, 64, 64)` : ''}
    document.querySelector('link[rel=icon]')?.remove()
    const link = document.createElement('link')
    link.rel = 'icon'
    link.href = canvas.toDataURL()
    document.head.append(link)
  })()`
}
