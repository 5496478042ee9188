import { late } from '../../core/late'

const room = late(() => import('./fetch-file'))
export const loadDownloads = room.load

export const downloadWithProgress: typeof import('./fetch-file').fetchFile = async (...asked) => (await room.load()).fetchFile(...asked)
