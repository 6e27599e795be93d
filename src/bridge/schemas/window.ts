import * as z from 'zod'

export const snapPosition = z.enum(['left-half', 'right-half', 'left-third', 'right-third', 'full', 'restore'])
