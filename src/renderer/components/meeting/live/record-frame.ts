/** The Record page's centred frame. It goes inside the element with the side padding, so that all edges line up. */
export const RECORD_FRAME = 'mx-auto w-full max-w-295 min-[1760px]:max-w-330'
