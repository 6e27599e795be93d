import { planned } from '../operations'

export const screenshotText = {
  register: planned.request('screenshot-text:register'),
  list: planned.request('screenshot-text:list'),
  search: planned.request('screenshot-text:search'),
}
