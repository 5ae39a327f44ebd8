/*
 * Asks for a PNG or BMP file and decodes it through an Image element. The caller gets the size
 * first and can judge it before readPixels draws the picture on a canvas and copies out four bytes
 * for each pixel.
 */
import { fileAccess, unlessClosed } from '@/shell/files'
import { t } from '@/shell/i18n'
import type { Pixels } from './logo'

/** Lets the pilot choose a picture. Its pixels are only read on demand: it may be huge. */
export async function openPicture() {
  const type = t('fileSystemPickerFiles', { typeof: 'IMAGES' })
  const file = await unlessClosed(fileAccess.pickOpenFile(type, ['.png', '.bmp'], 'logo-file'))
  if (!file) return undefined

  const address = URL.createObjectURL(await fileAccess.readFileAsBlob(file))
  const image = new Image()
  try {
    await new Promise((resolve, reject) => {
      image.onload = resolve
      image.onerror = () => reject(new Error('That file holds no picture'))
      image.src = address
    })
  } finally {
    // Runs after a failure too, so that the blob is not kept alive. An image that has loaded no
    // longer needs its address.
    URL.revokeObjectURL(address)
  }
  const { naturalWidth: width, naturalHeight: height } = image
  return {
    width,
    height,
    readPixels(): Pixels {
      const context = Object.assign(document.createElement('canvas'), { width, height }).getContext(
        '2d',
      )
      if (!context) throw new Error('2D canvas context unavailable')
      context.drawImage(image, 0, 0)
      return context.getImageData(0, 0, width, height).data
    },
  }
}
