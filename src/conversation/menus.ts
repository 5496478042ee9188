// What is done with messages beyond reading and writing them. It comes after the first screen.
export { msgMenu } from './message-menu'
export { reactorsSheet } from './reactors'
