-- A rename in the recordings gave the voice its person's new key, and left their link at the old one. The sample still has
-- the name under which it was given.
UPDATE voice_withdraw_links SET person_key = renamed.person_key
FROM voice_samples AS renamed
WHERE renamed.user_id = voice_withdraw_links.user_id
  AND renamed.person_key IS NOT NULL
  AND (renamed.withdraw_token_hash = token_hash OR lower(renamed.name) = voice_withdraw_links.person_key)
  AND NOT EXISTS (
    SELECT 1 FROM voice_samples AS kept
    WHERE kept.user_id = voice_withdraw_links.user_id AND kept.person_key = voice_withdraw_links.person_key
  )
  AND NOT EXISTS (
    SELECT 1 FROM person_aliases AS alias
    WHERE alias.user_id = voice_withdraw_links.user_id AND alias.key = voice_withdraw_links.person_key
  );
