import { userRouter } from '@cloud/areas/account/user-router'
import type { FilingSuggestionsReply, SuggestionsInbox } from '@shared/cloud/suggestions'
import { listFilingSuggestions, listTitleSuggestions } from './suggestions'

export const suggestionRoutes = userRouter()
  .get('/suggestions', (c) => {
    const titles = listTitleSuggestions(c.var.store, c.var.user.id)
    return c.json<SuggestionsInbox>({ titles, badge: titles.length })
  })

  .get('/projects/suggestions', (c) =>
    c.json<FilingSuggestionsReply>({ suggestions: listFilingSuggestions(c.var.store, c.var.user.id) }),
  )
