/** The length of the header of the WAV files that we write. A file that is no longer holds no sound. */
export const WAV_HEADER_BYTES = 44
