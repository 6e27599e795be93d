ALTER TABLE transcript_notes ADD COLUMN claimed_ranges_json TEXT NOT NULL DEFAULT '[]';
