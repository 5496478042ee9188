/** Lets a class play its animation on the element and takes it off when that has ended. */
export function playClass(node: HTMLElement, name: string): void {
  const ended = ({ target }: AnimationEvent): void => {
    // Parts of the element have animations of their own.
    if (target !== node) return
    node.classList.remove(name)
    node.removeEventListener('animationend', ended)
  }
  node.addEventListener('animationend', ended)
  node.classList.add(name)
}
