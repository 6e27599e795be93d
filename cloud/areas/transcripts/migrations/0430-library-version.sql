-- A new value with every change that a list of recordings can show. A list that was read before needs no second reading
-- while the value stays.
CREATE TABLE library_version (
  id INTEGER PRIMARY KEY CHECK (id = 1),
  version TEXT NOT NULL
) STRICT;
INSERT INTO library_version (id, version) VALUES (1, hex(randomblob(8)));


CREATE TRIGGER session_insert_in_list AFTER INSERT ON work_sessions
BEGIN UPDATE library_version SET version = hex(randomblob(8)); END;
CREATE TRIGGER session_update_in_list AFTER UPDATE ON work_sessions
BEGIN UPDATE library_version SET version = hex(randomblob(8)); END;
CREATE TRIGGER session_delete_in_list AFTER DELETE ON work_sessions
BEGIN UPDATE library_version SET version = hex(randomblob(8)); END;

CREATE TRIGGER transcript_insert_in_list AFTER INSERT ON transcripts
BEGIN UPDATE library_version SET version = hex(randomblob(8)); END;
CREATE TRIGGER transcript_update_in_list AFTER UPDATE ON transcripts
BEGIN UPDATE library_version SET version = hex(randomblob(8)); END;
CREATE TRIGGER transcript_delete_in_list AFTER DELETE ON transcripts
BEGIN UPDATE library_version SET version = hex(randomblob(8)); END;

CREATE TRIGGER collection_insert_in_list AFTER INSERT ON collections
BEGIN UPDATE library_version SET version = hex(randomblob(8)); END;
CREATE TRIGGER collection_update_in_list AFTER UPDATE ON collections
BEGIN UPDATE library_version SET version = hex(randomblob(8)); END;
CREATE TRIGGER collection_delete_in_list AFTER DELETE ON collections
BEGIN UPDATE library_version SET version = hex(randomblob(8)); END;

CREATE TRIGGER member_insert_in_list AFTER INSERT ON collection_members
BEGIN UPDATE library_version SET version = hex(randomblob(8)); END;
CREATE TRIGGER member_update_in_list AFTER UPDATE ON collection_members
BEGIN UPDATE library_version SET version = hex(randomblob(8)); END;
CREATE TRIGGER member_delete_in_list AFTER DELETE ON collection_members
BEGIN UPDATE library_version SET version = hex(randomblob(8)); END;

CREATE TRIGGER recipient_insert_in_list AFTER INSERT ON transcript_recipients
BEGIN UPDATE library_version SET version = hex(randomblob(8)); END;
CREATE TRIGGER recipient_update_in_list AFTER UPDATE ON transcript_recipients
BEGIN UPDATE library_version SET version = hex(randomblob(8)); END;
CREATE TRIGGER recipient_delete_in_list AFTER DELETE ON transcript_recipients
BEGIN UPDATE library_version SET version = hex(randomblob(8)); END;

CREATE TRIGGER link_insert_in_list AFTER INSERT ON transcript_links
BEGIN UPDATE library_version SET version = hex(randomblob(8)); END;
CREATE TRIGGER link_update_in_list AFTER UPDATE ON transcript_links
BEGIN UPDATE library_version SET version = hex(randomblob(8)); END;
CREATE TRIGGER link_delete_in_list AFTER DELETE ON transcript_links
BEGIN UPDATE library_version SET version = hex(randomblob(8)); END;

CREATE TRIGGER notes_insert_in_list AFTER INSERT ON transcript_notes
BEGIN UPDATE library_version SET version = hex(randomblob(8)); END;
CREATE TRIGGER notes_update_in_list AFTER UPDATE ON transcript_notes
BEGIN UPDATE library_version SET version = hex(randomblob(8)); END;
CREATE TRIGGER notes_delete_in_list AFTER DELETE ON transcript_notes
BEGIN UPDATE library_version SET version = hex(randomblob(8)); END;

CREATE TRIGGER screenshot_insert_in_list AFTER INSERT ON screenshots
BEGIN UPDATE library_version SET version = hex(randomblob(8)); END;
CREATE TRIGGER screenshot_update_in_list AFTER UPDATE ON screenshots
BEGIN UPDATE library_version SET version = hex(randomblob(8)); END;
CREATE TRIGGER screenshot_delete_in_list AFTER DELETE ON screenshots
BEGIN UPDATE library_version SET version = hex(randomblob(8)); END;

CREATE TRIGGER user_insert_in_list AFTER INSERT ON users
BEGIN UPDATE library_version SET version = hex(randomblob(8)); END;
CREATE TRIGGER user_update_in_list AFTER UPDATE OF email, full_name, display_name, confirmed_at ON users
BEGIN UPDATE library_version SET version = hex(randomblob(8)); END;
CREATE TRIGGER user_delete_in_list AFTER DELETE ON users
BEGIN UPDATE library_version SET version = hex(randomblob(8)); END;

-- Such a name is the person's own. No better one is suggested.
ALTER TABLE work_sessions ADD COLUMN is_renamed INTEGER NOT NULL DEFAULT 0;
