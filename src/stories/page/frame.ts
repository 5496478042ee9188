/** The 9:16 frame of the viewer and the maker, in pixels of the window. The style sheet's `--w` follows the same rule. */
export function storyFrame(): { width: number; height: number } {
  const width = Math.min(innerWidth, innerHeight * 9 / 16)
  return { width, height: width * 16 / 9 }
}
