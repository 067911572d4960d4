export { SecaoComponentesICA } from './SecaoComponentesICA'
