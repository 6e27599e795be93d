-- Names that were typed for single lines. They belong to no voice, and lists show them beside those of the voices.
ALTER TABLE transcripts ADD COLUMN typed_names_json TEXT NOT NULL DEFAULT '[]';
UPDATE transcripts SET typed_names_json = typed.names
FROM (
  SELECT transcript_id, json_group_array(DISTINCT trim(line.value ->> 'speakerOverride')) AS names
  FROM transcript_contents, json_each(iif(json_valid(segments_json), segments_json, '[]')) AS line
  WHERE trim(line.value ->> 'speakerOverride') <> '' AND trim(coalesce(line.value ->> 'speakerOverrideLabel', '')) = ''
  GROUP BY transcript_id
) AS typed
WHERE id = typed.transcript_id;
