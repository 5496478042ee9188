import { Explained } from '../failures'
import { dropUrl, urlOf } from './file-address'

/** Refuses a file that this browser can't show: sent all the same, others would see a broken picture. */
export async function needPicture(file: File): Promise<void> {
  const picture = new Image()
  picture.src = urlOf(file)
  try {
    await picture.decode()
  } catch {
    throw new Explained('این فایل عکس نیست')
  } finally {
    dropUrl(file)
  }
}
