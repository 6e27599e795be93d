-- The summary is from before a trim that cut off words. Only the owner still reads it.
ALTER TABLE transcripts ADD COLUMN has_uncut_summary INTEGER NOT NULL DEFAULT 0;
UPDATE transcripts SET has_uncut_summary = 1
WHERE id IN (
  SELECT transcript_id FROM transcript_trims JOIN transcript_contents USING (transcript_id),
    json_each(iif(json_valid(segments_json), segments_json, '[]')) AS line
  WHERE line.value ->> 'start' < start_sec * 1000 OR line.value ->> 'end' > end_sec * 1000
);
