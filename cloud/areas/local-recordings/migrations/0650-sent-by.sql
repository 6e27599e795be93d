-- Which recording on a computer the copy comes from: the same file has the same staging id on all of them.
ALTER TABLE local_recordings ADD COLUMN sent_by TEXT;
